// From the image of a full page of text to its blobs.
#include <benchmark/benchmark.h>

#include <utility>

#include "bench/full_page.h"
#include "engine/lines/next_line.h"
#include "engine/lines/zone_lines.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Sets the page up once as a single zone; each pass then restarts the line iterator there, takes
// lines until the zones run out, and frees and counts their blobs.
void PageToBlobs(benchmark::State& state) {
  testkit::ZonedPage page(BitmapClone(FullPage()));
  const int zone = page.AddPageZone();
  int lines = 0, blobs = 0;
  for (auto _ : state) {
    lines = blobs = 0;
    ZoneLineIterStart(ZoneSourceSingle(zone));
    BlobLine line;
    while (NextLineBlobs(false, line) != NextLine::kNoMoreZones) {
      lines += line.blobs != nullptr;
      while (line.blobs != nullptr) {
        // The next link is read and made the new head before the old head is freed.
        BlobFree(std::exchange(line.blobs, line.blobs->next));
        ++blobs;
      }
    }
  }
  state.counters["lines"] = lines;
  state.counters["blobs"] = blobs;
}
BENCHMARK(PageToBlobs)->Unit(benchmark::kMillisecond)->MinTime(1);

}  // namespace
}  // namespace dorvane
