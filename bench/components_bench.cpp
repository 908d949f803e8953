// The components of a full page of text and their statistics, beside the plainest version that is
// correct (a flood fill, pixel by pixel) and beside Leptonica.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/bitmap/component_stats.h"
#include "engine/bitmap/components.h"
#include "engine/fragments/region_query.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// A4 at 300 dpi.
const testkit::PageImage& Page() {
  static const testkit::PageImage page = [] {
    std::string text;
    while (text.size() < 8000) text += "The quick brown fox jumps over the lazy dog, twice a day. ";
    return testkit::DrawPage(testkit::kA4, {{.runs = {{text}}}}).image;
  }();
  return page;
}

const Bitmap& PageBitmap() {
  static const Bitmap page = testkit::BitmapFromPage(Page());
  return page;
}

CcRecord RecordOf(const Rect& box, int64_t ink) {
  return {box.left, box.top, box.Width(), box.Height(), static_cast<int32_t>(ink)};
}

CcRecords PlainRecords(testkit::PageImage page) {
  CcRecords records;
  std::vector<Point> open;
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      if (!page.Get(x, y)) continue;
      Rect box = {x, y, x, y};
      int64_t ink = 0;
      page.Set(x, y, false);
      open.push_back({x, y});
      while (!open.empty()) {
        const Point at = open.back();
        open.pop_back();
        BoxUnion(box, {at.x, at.y, at.x, at.y});
        ++ink;
        for (int dy = -1; dy <= 1; ++dy) {
          for (int dx = -1; dx <= 1; ++dx) {
            if (!page.Get(at.x + dx, at.y + dy)) continue;
            page.Set(at.x + dx, at.y + dy, false);
            open.push_back({at.x + dx, at.y + dy});
          }
        }
      }
      records.push_back(RecordOf(box, ink));
    }
  }
  return records;
}

void Statistics(benchmark::State& state, CcRecords (*collect)()) {
  CcStats stats;
  for (auto _ : state) stats = CcStatsCompute(collect());
  state.counters["components"] = stats.count;
  state.counters["mean_ink"] = static_cast<double>(stats.mean.ink);
}
BENCHMARK_CAPTURE(Statistics, engine, [] {
  return CcStatsCollectList(PageBitmap());
})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Statistics, plain, [] {
  return PlainRecords(Page());
})->Unit(benchmark::kMicrosecond);

// A picture in grey: a dot of 2 x 2 pixels in every 5 x 5.
const testkit::PageImage& Halftone() {
  static const testkit::PageImage halftone = [] {
    testkit::PageImage dots(Page().width, Page().height);
    for (int y = 0; y < dots.height; ++y) {
      for (int x = 0; x < dots.width; ++x) dots.Set(x, y, x % 5 < 2 && y % 5 < 2);
    }
    return dots;
  }();
  return halftone;
}
BENCHMARK_CAPTURE(Statistics, engine_halftone, [] {
  static const Bitmap halftone = testkit::BitmapFromPage(Halftone());
  return CcStatsCollectList(halftone);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Statistics, plain_halftone, [] {
  return PlainRecords(Halftone());
})->Unit(benchmark::kMillisecond);

PIX* LeptonicaPage() {
  static PIX* const pix = [] {
    const testkit::PackedImage image = Page().ToPacked();
    PIX* page = pixCreate(image.width, image.height, 1);
    std::copy(image.words.begin(), image.words.end(), pixGetData(page));
    return page;
  }();
  return pix;
}

CcRecords LeptonicaRecords() {
  PIXA* parts = nullptr;
  BOXA* boxes = pixConnComp(LeptonicaPage(), &parts, 8);
  NUMA* inks = pixaCountPixels(parts);
  CcRecords records;
  for (int i = 0; i < boxaGetCount(boxes); ++i) {
    int x = 0, y = 0, width = 0, height = 0, ink = 0;
    boxaGetBoxGeometry(boxes, i, &x, &y, &width, &height);
    numaGetIValue(inks, i, &ink);
    records.push_back(RecordOf({x, y, x + width - 1, y + height - 1}, ink));
  }
  numaDestroy(&inks);
  boxaDestroy(&boxes);
  pixaDestroy(&parts);
  return records;
}
BENCHMARK_CAPTURE(Statistics, leptonica, LeptonicaRecords)->Unit(benchmark::kMicrosecond);

// With records and shapes of their own.
void ComponentsWithShapes(benchmark::State& state) {
  size_t count = 0;
  for (auto _ : state) count = CcrExtract(PageBitmap(), {.with_shapes = true}).size();
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(ComponentsWithShapes)->Unit(benchmark::kMicrosecond);

// One fragment after the other, as whoever asks for a shape does it.
void ShapesOnDemand(benchmark::State& state) {
  const SpanAllocator allocator{.image = PageBitmap()};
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
  for (auto _ : state) count = BitmapExtractFragments(PageBitmap()).size();
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(FragmentsWithShapes)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
