/*
 * Draws pages with and without frames, and checks that erasing the frames brings back the very
 * letters of the plain page and gives boxed zones the right type. Each page becomes the current
 * one through a ZonedPage, on which the zones, their lines and the frames are then found.
 */
#include "engine/prep/page_ornaments.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/lines/zone_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Corners are inclusive, so the strokes are 4 pixels thick. They overlap at the corners, which
// does no harm when filled.
std::vector<Rect> Frame(const Rect& box) {
  constexpr int32_t kStroke = 3;
  return {{box.left, box.top, box.right, box.top + kStroke},
          {box.left, box.bottom - kStroke, box.right, box.bottom},
          {box.left, box.top, box.left + kStroke, box.bottom},
          {box.right - kStroke, box.top, box.right, box.bottom}};
}

// What would be read: each letter's place and how much ink it has.
std::vector<std::pair<Rect, uint32_t>> Letters() {
  // The ink count also reveals a letter that lost or gained pixels within an unchanged box.
  std::vector<std::pair<Rect, uint32_t>> letters;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    for (const LineRecord& line : BuildZoneLines(zone)) {
      for (const auto& letter : line.main) letters.emplace_back(letter->box, letter->pixel_count);
    }
  }
  return letters;
}

TEST(PageOrnaments, AreTakenOutOfThePageAndTextStays) {
  const Bitmap text = testkit::BitmapFromPage(
      testkit::DrawPage({.width = 200, .height = 120, .margin = 20, .dpi = 300},
                        {{.runs = {{"LO 0D - 1\nLO 0D - 1\nLO 0D - 1\nLO 0D - 1"}}}})
          .image);
  // The expected letters come from a copy of the text without ornament, read through the same
  // zone.
  const auto letters_of = [&text](const Rect& zone) {
    const testkit::ZonedPage page(BitmapClone(text));
    page.AddZone(zone);
    return Letters();
  };
  // 200 by 120 points at 300 dpi are 833 by 500 pixels. The zone of the first line takes in only
  // the left side of the last frame: its top ends at 73, above 80, its bottom starts at 127, below
  // 125, and its right side at 397, beyond 390.
  constexpr Rect kWhole = {0, 0, 832, 499}, kFirstLine = {50, 80, 390, 125};
  const struct {
    const char* name;
    std::vector<Rect> ornament;
    Rect zone;
  } kCases[] = {{"text alone", {}, kWhole},
                {"a tick box", Frame({600, 100, 632, 132}), kWhole},
                {"a side of a box", Frame({60, 70, 400, 130}), kFirstLine}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const auto letters = letters_of(c.zone);
    Bitmap drawn = BitmapClone(text);
    for (const Rect& part : c.ornament) RowsFillBox(drawn, part);
    const testkit::ZonedPage page(std::move(drawn));
    page.AddZone(c.zone);
    if (!c.ornament.empty()) {
      // The ornament must disturb the letters first, or its removal would show nothing.
      EXPECT_NE(Letters(), letters);
    }
    PageEraseOrnaments(FindPageFrames());
    EXPECT_EQ(Letters(), letters);
  }
}

TEST(PageOrnaments, TheTextOfABoxIsNoTable) {
  constexpr Rect kBox = {100, 100, 600, 200};
  for (const bool is_grid : {false, true}) {
    Bitmap drawn(800, 300);
    for (const Rect& part : Frame(kBox)) RowsFillBox(drawn, part);
    // This bar parts the box into two holes, which makes it a grid.
    if (is_grid) RowsFillBox(drawn, {350, kBox.top, 353, kBox.bottom});
    // Some ink of its own, without which the zone would be blank after the erasure and be removed.
    RowsFillBox(drawn, {150, 130, 155, 160});
    const testkit::ZonedPage page(std::move(drawn));
    const int zone = page.AddZone({90, 90, 610, 210});
    ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kTable}});
    const BoxedTexts texts = PageEraseOrnaments(FindPageFrames());
    EXPECT_EQ(ZoneGetType(zone), is_grid ? ZoneType::kTable : ZoneType::kPlain);
    // Nothing has joined the zone, so its box is unchanged and it becomes framed. For the grid the
    // list is empty.
    BoxedTextsBecomeFramed(texts);
    EXPECT_EQ(ZoneGetType(zone), is_grid ? ZoneType::kTable : ZoneType::kFramed);
  }
}

}  // namespace
}  // namespace dorvane
