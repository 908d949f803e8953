// The components of a full page of text as the engine keeps them, beside those that the image
// library finds (ipcore_components_bench.cpp).
#include <benchmark/benchmark.h>

#include "bench/full_page.h"
#include "engine/bitmap/components.h"
#include "engine/fragments/region_query.h"

namespace dorvane {
namespace {

// With records and shapes of their own.
void ComponentsWithShapes(benchmark::State& state) {
  size_t count = 0;
  for (auto _ : state) count = CcrExtract(FullPage(), {.with_shapes = true}).size();
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(ComponentsWithShapes)->Unit(benchmark::kMicrosecond);

// One fragment after the other, as whoever asks for a shape does it.
void ShapesOnDemand(benchmark::State& state) {
  const SpanAllocator allocator{.image = FullPage()};
  const RegionQuery query{.allocator = &allocator};
  const FragmentVector fragments = RegionQueryExtract(query);
  for (auto _ : state) {
    for (const SmartFragmentPointer& fragment : fragments) {
      benchmark::DoNotOptimize(RegionQueryFindShape(query, *fragment));
    }
  }
  state.counters["components"] = static_cast<double>(fragments.size());
}
BENCHMARK(ShapesOnDemand)->Unit(benchmark::kMicrosecond);

void FragmentsWithShapes(benchmark::State& state) {
  size_t count = 0;
  for (auto _ : state) count = BitmapExtractFragments(FullPage()).size();
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(FragmentsWithShapes)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
