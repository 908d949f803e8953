/*
 * Counts how often a page asks its watch, then stops the same page at each of these looks in turn.
 */
#include "pagescan/scan_watch.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include "pagescan/page_scan.h"

namespace dorvane {
namespace {

int g_looks = 0, g_last_look = 0;

// Wherever it's stopped, a page ends there.
TEST(ScanWatch, StopsAPageAtEachStep) {
  const auto scan = [] {
    const PixPointer grey(pixCreate(400, 300, 8));
    pixSetAllArbitrary(grey.get(), 230);
    pixSetPixel(grey.get(), 200, 150, 40);
    g_looks = 0;
    MakePageScan(PixPointer(pixClone(grey.get())));
  };
  // In the first scan g_last_look is 0 and the count starts at 1, so nothing stops it.
  SetScanWatch([] { return ++g_looks != g_last_look; });
  scan();
  const int looks = g_looks;
  EXPECT_GT(looks, 5);
  for (g_last_look = 1; g_last_look <= looks; ++g_last_look) {
    EXPECT_THROW(scan(), ScanStopped);
    EXPECT_EQ(g_looks, g_last_look);
  }
  SetScanWatch(nullptr);
  scan();
}

}  // namespace
}  // namespace dorvane
