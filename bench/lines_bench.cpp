// From the image of a full page of text to its blobs, beside Leptonica's extraction of the same
// page's components: `multiple` says how many times as long it takes.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "bench/full_page.h"
#include "engine/lines/next_line.h"
#include "engine/lines/zone_lines.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

double Seconds(auto&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double BestOf(int runs, auto&& work) {
  double best = 1e9;
  for (int i = 0; i < runs; ++i) best = std::min(best, Seconds(work));
  return best;
}

double LeptonicaSeconds() {
  const Bitmap& page = FullPage();
  PIX* pix = pixCreate(page.width(), page.height(), 1);
  {
    const PixelOrderScope order(page, PixelOrder::kLibrary);
    for (int y = 0; y < page.height(); ++y) {
      std::copy_n(page.Words(y), page.words_per_row(), pixGetData(pix) + y * pixGetWpl(pix));
    }
  }
  const double seconds = BestOf(20, [pix] {
    PIXA* parts = nullptr;
    BOXA* boxes = pixConnComp(pix, &parts, 8);
    boxaDestroy(&boxes);
    pixaDestroy(&parts);
  });
  pixDestroy(&pix);
  return seconds;
}

void PageToBlobs(benchmark::State& state) {
  testkit::ZonedPage page(BitmapClone(FullPage()));
  const int zone = page.AddPageZone();
  int lines = 0, blobs = 0;
  double best = 1e9;
  for (auto _ : state) {
    lines = blobs = 0;
    best = std::min(best, Seconds([&] {
                      ZoneLineIterStart(ZoneSourceSingle(zone));
                      BlobLine line;
                      while (NextLineBlobs(false, line) != NextLine::kNoMoreZones) {
                        lines += line.blobs != nullptr;
                        while (line.blobs != nullptr) {
                          BlobFree(std::exchange(line.blobs, line.blobs->next));
                          ++blobs;
                        }
                      }
                    }));
  }
  state.counters["lines"] = lines;
  state.counters["blobs"] = blobs;
  state.counters["best_ms"] = best * 1000;
  state.counters["multiple"] = best / LeptonicaSeconds();
}
BENCHMARK(PageToBlobs)->Unit(benchmark::kMillisecond)->MinTime(1);

}  // namespace
}  // namespace dorvane
