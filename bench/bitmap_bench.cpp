// Reconstruction on a page of text: from one pixel in every eleventh row and column to the whole
// letters it meets. The plain version goes from pixel to pixel.
#include <benchmark/benchmark.h>

#include <string>
#include <utility>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

const Bitmap& Page() {
  static const Bitmap page = [] {
    std::string text;
    for (int i = 0; i < 700; ++i) text += "Some words of an ordinary page. ";
    return testkit::BitmapFromPage(testkit::DrawPage(testkit::kA4, {{.runs = {{text}}}}).image);
  }();
  return page;
}

Bitmap Marker(const Bitmap& page) {
  Bitmap marker = BitmapCloneBlank(page);
  for (int y = 0; y < page.height(); y += 11) {
    for (int x = 0; x < page.width(); x += 11) BitSpanSet(marker.Row(y), x, x);
  }
  return marker;
}

void FloodFill(const Bitmap& marker, Bitmap& mask, Bitmap& output) {
  std::vector<std::pair<int, int>> pending;
  for (int y = 0; y < marker.height(); ++y) {
    for (int x = 0; x < marker.width(); ++x) {
      if (BitmapGetPixel(marker, x, y)) pending.emplace_back(x, y);
      while (!pending.empty()) {
        const auto [px, py] = pending.back();
        pending.pop_back();
        if (px < 0 || py < 0 || px >= mask.width() || py >= mask.height()) continue;
        if (!BitmapGetPixel(mask, px, py)) continue;
        BitSpanClear(mask.Row(py), px, px);
        BitSpanSet(output.Row(py), px, px);
        for (int dy = -1; dy <= 1; ++dy) {
          for (int dx = -1; dx <= 1; ++dx) pending.emplace_back(px + dx, py + dy);
        }
      }
    }
  }
}

// `reconstruct` takes marker, mask and output.
template <typename Reconstruct>
void Run(benchmark::State& state, const Bitmap& page, Reconstruct reconstruct) {
  const Bitmap marker = Marker(page);
  for (auto _ : state) {
    state.PauseTiming();
    Bitmap seeds = BitmapClone(marker), mask = BitmapClone(page), output = BitmapCloneBlank(page);
    state.ResumeTiming();
    reconstruct(seeds, mask, output);
    benchmark::DoNotOptimize(output.Words(0));
  }
}

void ReconstructPlainest(benchmark::State& state) {
  Run(state, Page(), FloodFill);
}
BENCHMARK(ReconstructPlainest)->Unit(benchmark::kMicrosecond);

void ReconstructByWords(benchmark::State& state) {
  Run(state, Page(), [](Bitmap& marker, Bitmap& mask, Bitmap& output) {
    MorphReconstruct(marker, mask, output, ReconstructMode::kEightConnected, 4);
  });
}
BENCHMARK(ReconstructByWords)->Unit(benchmark::kMicrosecond);

void ReconstructByRuns(benchmark::State& state) {
  Bitmap page(Page().width(), Page().height(), kNoMargins);
  BitmapCopyWords(Page(), page);
  Run(state, page, [](Bitmap& marker, Bitmap& mask, Bitmap& output) {
    MorphReconstruct(marker, mask, output, ReconstructMode::kEightConnected, 4);
  });
}
BENCHMARK(ReconstructByRuns)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
