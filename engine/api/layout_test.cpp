// Layout analysis at the end of automatic zoning: drawn pages are read in order, and it is known
// what belongs to their margins and pictures.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "engine/api/acquisition.h"
#include "engine/document/zone_layout.h"
#include "engine/prep/prep_options.h"
#include "engine/runtime/settings.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/zoning_pages.h"
#include "testkit/zoning_score.h"

namespace dorvane {
namespace {

using enum PrepOption;
using testkit::TrueChar;
using testkit::ZoningPage;

constexpr int kDpi = 200;

class Layout : public testkit::ZoningTest {
 protected:
  static void FindZones(const ZoningPage& page) {
    // Tests call this for several pages in a row, so the page before and its zones have to go
    // first.
    EndPage();
    ZonesRemoveAll();
    // A failing ASSERT leaves this function but not the test that called it, which goes on with
    // whatever zones there are.
    ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(page.page.image), page.page.dpi), 0);
    constexpr PrepOption kZoning =
        kFindZones | kTestResolution | PrepOption::kFindPictures | kFindInverted;
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(kZoning)), 0);
  }

  // The first text zone in the walk that holds the middle of the box, or 0 where there is none.
  static int ZoneAt(const Rect& box) {
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      if (RectListContainsPoint(ZoneRectList(zone), box.MiddleX(), box.MiddleY())) {
        return zone;
      }
    }
    return 0;
  }

  // The zone of each block of text: the one that has most of it.
  static std::map<int, int> ZonesOfBlocks(const ZoningPage& page) {
    std::map<int, std::map<int, int>> counts;
    for (const TrueChar& character : page.page.chars) {
      // Characters outside the text zones are counted under 0, so a block that was mostly missed
      // gets 0 for its zone.
      ++counts[character.block][ZoneAt(character.box)];
    }
    std::map<int, int> zones;
    for (const auto& [block, characters] : counts) {
      // With 2 characters in no zone, 17 in zone 4 and 1 in zone 5, the block belongs to zone 4.
      // On a tie the lowest number wins, as the map is sorted and max_element keeps the first.
      zones[block] = std::max_element(characters.begin(), characters.end(), [](auto& a, auto& b) {
                       return a.second < b.second;
                     })->first;
    }
    return zones;
  }
};

TEST_F(Layout, DrawnPagesAreReadInOrder) {
  for (const ZoningPage& page : testkit::DrawLayoutPages(kDpi)) {
    SCOPED_TRACE(page.name);
    FindZones(page);
    int order = 0;
    for (const auto& [block, zone] : ZonesOfBlocks(page)) {
      const int place = ZoneGetInt(zone, ZoneProperty::kOutputOrder);
      // The map yields the blocks by rising number, which is the order they are to be read in.
      // Equal places are allowed, since several blocks may share a zone.
      EXPECT_GE(place, order) << "block " << block;
      order = place;
      const bool is_caption = std::ranges::find(page.captions, block) != page.captions.end();
      EXPECT_EQ(ZoneLayoutOf(zone).kind == DocZoneKind::kCaption, is_caption) << "block " << block;
    }
  }
}

// Fine images part the paragraphs of both columns into pieces of a few lines.
TEST_F(Layout, ColumnsInPiecesStayColumns) {
  const ZoningPage page = std::move(testkit::DrawZoningPages(400)[3]);
  FindZones(page);
  const std::map<int, int> zones = ZonesOfBlocks(page);
  // The two blocks stand in different columns, so one zone holding most of both would mean that
  // the columns were joined.
  EXPECT_NE(zones.at(1), zones.at(2));
}

// Zones are cut once more after the analysis.
TEST_F(Layout, ColumnsBelowAHeadingStandSideBySide) {
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across with their shoes in their hands. Nobody paid, nobody "
      "asked, and old Marten sat on the landing and counted them all the same.";
  ZoningPage page;
  // Two columns with a gap of 20 between them, a heading below, and two more columns under that.
  // The blocks are numbered in this order, from 0.
  page.page = testkit::DrawPage({.width = 420, .height = 300, .margin = 20, .dpi = kDpi},
                                {{.runs = {{kText}}, .width = 180},
                                 {.runs = {{kText}}, .left = 200, .width = 180},
                                 {.runs = {{"Ferry times", {.points = 16}}}, .top = 120},
                                 {.runs = {{kText}}, .top = 150, .width = 180},
                                 {.runs = {{kText}}, .left = 200, .top = 150, .width = 180}});
  FindZones(page);
  const std::map<int, int> zones = ZonesOfBlocks(page);
  // The heading, block 2, counts as a first column of its own. Three groups are expected, {0, 1},
  // {2} and {3, 4}, and the flag for a group's start belongs to the leftmost block of each.
  for (const auto& [block, column] : std::map<int, int>{{0, 0}, {1, 1}, {2, 0}, {3, 0}, {4, 1}}) {
    SCOPED_TRACE(block);
    const ZoneLayout* const layout = kZoneLayout.Get(zones.at(block));
    ASSERT_NE(layout, nullptr);
    EXPECT_EQ(layout->column_index, column);
    EXPECT_EQ((layout->layout_flags & kGroupStart) != 0, column == 0);
  }
}

TEST_F(Layout, HeadersFootersAndCaptionsAreKnown) {
  SettingSet(Setting::kAutoZonePrecheck, 0);  // a page with a single column stays in pieces
  for (const ZoningPage& page : testkit::DrawLayoutPages(kDpi)) {
    if (page.footers.empty()) continue;
    SCOPED_TRACE(page.name);
    FindZones(page);
    // Not const, since operator[] is used on it: a block that is missing from the map gives zone 0
    // instead of an exception.
    std::map<int, int> zones = ZonesOfBlocks(page);
    for (const int block : page.headers) {
      EXPECT_EQ(ZoneGetType(zones[block]), ZoneType::kHeader) << "block " << block;
    }
    for (const int block : page.footers) {
      EXPECT_EQ(ZoneGetType(zones[block]), ZoneType::kFooter) << "block " << block;
    }
    for (size_t i = 0; i < page.captions.size(); ++i) {
      const ZoneLayout& layout = *kZoneLayout.Get(zones[page.captions[i]]);
      EXPECT_EQ(layout.kind, DocZoneKind::kCaption);
      // Captions and pictures are paired by index. The column that the layout gives the caption
      // must cover some of its own picture.
      EXPECT_GT(testkit::AreaIn(layout.column_number, page.pictures[i]), 0) << "its picture";
    }
  }
}

// Which one that is, only the whole analysis finds out.
TEST_F(Layout, APictureIsAsWideAsItsColumn) {
  ZoningPage page = std::move(testkit::DrawLayoutPages(kDpi)[2]);
  const Rect column = page.pictures[0];
  const int32_t side = column.Width() / 8;
  // An eighth of the picture is blanked at either side. Of a width of 400, 300 are left, and the
  // zone found must be wider than 350 to pass, so it has to reach beyond what is still drawn.
  page.page.image.Fill({column.left, column.top, column.left + side, column.bottom}, false);
  page.page.image.Fill({column.right - side, column.top, column.right, column.bottom}, false);
  FindZones(page);
  // Stays 0, and fails the test, when no picture zone touches the place.
  int32_t width = 0;
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    const Rect box = ZoneGetBox(zone);
    if (RectsOverlap(box, column)) width = box.Width();
  }
  EXPECT_GT(width, column.Width() - side);
}

}  // namespace
}  // namespace dorvane
