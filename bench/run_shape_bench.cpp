// The union of run shapes on a page of text, beside the plainest version that is correct: a new
// shape whose rows hold the sorted and joined runs of both.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "engine/bitmap/image_library.h"
#include "engine/bitmap/run_shape.h"
#include "ipcore/ip_components.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// One shape for each component of an A4 page at 300 dpi.
const std::vector<RunShape>& Letters() {
  // Built on the first call only and kept until the program ends, so the benchmarks share one set
  // of shapes and may hold references to it.
  static const std::vector<RunShape> letters = [] {
    std::string text;
    for (int i = 0; i < 80; ++i)
      text += "The quick brown fox jumps over the lazy dog, 0123456789. ";
    const auto page = testkit::DrawPage(testkit::kA4, {{.runs = {{text}}}});
    testkit::PackedImage image = page.image.ToPacked();
    std::vector<RunShape> shapes;
    IpCcExtractImage(EngineIpContext(), image.Buffer(), image.stride, {0, image.width - 1},
                     {.row_count = image.height, .with_runs = true},
                     [&shapes](const IpFoundComponent& component) {
                       RunShape& shape = shapes.emplace_back();
                       for (int32_t y = 0; y < component.height; ++y) {
                         // Entries y and y + 1 of rows bound the runs of row y: with rows 0, 2, 3,
                         // row 0 has runs 0 and 1, and row 1 has run 2. Row numbers count from the
                         // component's top, which is added to get rows of the page.
                         for (uint32_t i = component.rows[y]; i < component.rows[y + 1]; ++i) {
                           RunShapeAppend(shape, component.top + y, component.runs[i]);
                         }
                       }
                       return IpNext::kGoOn;
                     });
    return shapes;
  }();
  return letters;
}

// Walks each row of the box around both shapes and builds the result from nothing, so even a tiny
// second shape costs a pass over the whole first one. It relies on Row giving no runs for a row
// outside that shape's own box.
void PlainUnion(RunShape& shape, const RunShape& other) {
  Rect box = shape.box;
  BoxUnion(box, other.box);
  RunShape both;
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    EngineVector<ShapeRun> row;
    for (const ShapeRun& run : shape.Row(y)) row.push_back(run);
    for (const ShapeRun& run : other.Row(y)) row.push_back(run);
    // Runs of the two shapes may overlap or come out of order: 4 to 9 followed by 2 to 5 must
    // become the single run 2 to 9 before it is appended.
    RunsSortMerge(row);
    for (const ShapeRun& run : row) RunShapeAppend(both, y, run);
  }
  // Replaced only after the last row, since the loop still reads the old runs of shape.
  shape = std::move(both);
}

template <void Union(RunShape&, const RunShape&)>
void BM_LettersToPage(benchmark::State& state) {
  const std::vector<RunShape>& letters = Letters();
  for (auto _ : state) {
    RunShape page;
    // The page grows with each letter, so this measures many unions of a large shape with a small
    // one.
    for (const RunShape& letter : letters) Union(page, letter);
    benchmark::DoNotOptimize(page.runs.data());
  }
  state.counters["shapes"] = static_cast<double>(letters.size());
}
BENCHMARK(BM_LettersToPage<RunShapeUnion>)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_LettersToPage<PlainUnion>)->Unit(benchmark::kMillisecond);

template <void Union(RunShape&, const RunShape&)>
void BM_PageWithPage(benchmark::State& state) {
  RunShape page;
  // Built with RunShapeUnion whichever version is measured, and before the timing, so both
  // versions get the same input.
  for (const RunShape& letter : Letters()) RunShapeUnion(page, letter);
  RunShape moved = page;
  RunShapeExpandX(moved, 0, 5, 2);
  for (auto _ : state) {
    // Union writes into its first argument, so each round needs a new copy. The copy is timed too,
    // but costs both versions the same.
    RunShape both = page;
    Union(both, moved);
    benchmark::DoNotOptimize(both.runs.data());
  }
  state.counters["runs"] = static_cast<double>(page.runs.size());
}
BENCHMARK(BM_PageWithPage<RunShapeUnion>)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_PageWithPage<PlainUnion>)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace dorvane
