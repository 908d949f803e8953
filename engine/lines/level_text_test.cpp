/*
 * Draws a page of text, skews or bends it, and reads it back line by line to see that the letters
 * of each line arrive level. Each case makes its page a zone and starts the shared line iterator
 * on it, so the iterator has to be emptied before the page goes.
 */
#include "engine/lines/level_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <utility>

#include "engine/lines/next_line.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Letters that all end on the baseline, so their bottoms tell how level they stand.
TEST(LevelText, IsWhatSkewedAndBentLinesBecome) {
  std::string text;
  for (int i = 0; i < 120; ++i) text += "xen unarm vex ";
  const testkit::TextPage straight =
      testkit::DrawPage({.width = 420, .height = 300, .margin = 50}, {{.runs = {{text}}}});
  const struct {
    const char* what;
    testkit::Wear wear;
    bool is_moved;
  } cases[] = {{"skewed", {.skew = 3}, true},
               {"falling", {.skew = -2}, true},
               {"bent", {.curve = 50}, true},
               {"hardly skewed", {.skew = 0.5}, true},
               {"level", {}, false}};
  for (const auto& [what, wear, is_moved] : cases) {
    const testkit::ZonedPage page(testkit::Worn(straight, wear, 1).image);
    // Gives the zone on the first call and 0 on later ones, which ends the iteration.
    ZoneLineIterStart([zone = page.AddPageZone()]() mutable { return std::exchange(zone, 0); });
    int lines = 0;
    for (BlobLine line; NextLineBlobs(false, line) == NextLine::kLine; ++lines) {
      EXPECT_EQ(!line.references.level.IsNone(), is_moved) << what;
      int32_t highest = INT32_MAX, lowest = 0;
      int64_t ink = 0;
      for (const Blob* blob = line.blobs; blob != nullptr; blob = blob->next) {
        if (blob->box.Height() > 12) {  // others have broken off a letter
          highest = std::min(highest, blob->box.bottom);
          lowest = std::max(lowest, blob->box.bottom);
        }
        for (const Span& span : blob->spans) ink += span.last - span.first + 1;
        // Run lengths less the blob's own count leave 0 only if levelling has neither dropped ink
        // nor doubled it.
        ink -= blob->pixel_count;
      }
      EXPECT_LE(lowest - highest, 6) << what << ", line " << lines;
      EXPECT_NEAR(line.references.baseline, (lowest + highest) / 2, 4) << what;
      EXPECT_EQ(ink, 0) << "no ink gets lost";
      BlobFreeChain(line.blobs);
    }
    // Without lines, the checks within the loop would pass unseen.
    EXPECT_GT(lines, 10) << what;
    ZoneLineIterStart({});
  }
}

}  // namespace
}  // namespace dorvane
