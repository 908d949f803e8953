/*
 * Sets up a page with seven zones and reads back what the engine got: their order, outlines and
 * lexicon sets. It then frees the filters and repeats the call with constraints switched off. The
 * data folder must be set before the engine starts, and the languages before the zones, since
 * filters depend on the code page and on the page's lexicon set.
 */
#include "host/zones.h"

#include <gtest/gtest.h>

#include "engine/classify/lexicon_sets.h"
#include "engine/zones/zone_table.h"
#include "host/engine_start.h"
#include "host/language_setup.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "testkit/read_page.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

int LexiconSetOfZone(int zone) {
  return ZoneGetInt(zone, ZoneProperty::kLexiconSet);
}

TEST(ZonesTest, EngineZonesAreThoseOfTheHost) {
  const testkit::TemporaryFolder data;
  testkit::WriteSmallData(data);
  SetHostDataFolder(data.Path(""));
  ASSERT_EQ(EnsureEngineStarted(), HostResult::kOk);
  HostPage page(testkit::ScanOf(testkit::PageImage(500, 400), 300));
  page.EnableLanguage(HostLanguage::kEnglish);
  ASSERT_TRUE(DVN_SetUpLanguages(page));

  const uint32_t digits = page.AddCharacterSet(u"0123456789"),
                 letters = page.AddCharacterSet(u"'ab\u0416\u2013");  // also in other forms
  // Two overlapping rectangles: the outline keeps both, and its box spans 100 to 199 across and
  // 100 to 299 down.
  const HostRect corner[] = {{100, 100, 200, 150}, {100, 140, 130, 300}};
  page.AddZone({0, 0, 90, 90})->type = kZoneTypePicture;
  page.AddZone(corner);
  page.AddZone({300, 0, 400, 20}, digits | letters);
  page.AddZone({300, 20, 400, 40}, letters);
  page.AddZone({300, 40, 400, 60}, letters);
  page.AddZone({300, 40, 400, 60}, page.AddCharacterSet(u"\u0416"));
  CZone* plain = page.AddZone({300, 60, 400, 80});
  // Without rectangles the zone falls back to its box.
  plain->rectangle_count = 0;

  ASSERT_EQ(SetRegionIntoDorvane(page.Handle(), page), HostResult::kOk);
  std::vector<int> zones;
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) zones.push_back(zone);
  ASSERT_EQ(zones.size(), 6u);
  EXPECT_EQ(ZoneGetInt(zones[0], ZoneProperty::kOutputOrder), 1);
  const ZoneOutline* outline = ZoneGetOutline(zones[0]);
  EXPECT_EQ(outline->box, (Rect{100, 100, 199, 299}));
  EXPECT_EQ(outline->boxes, (RectList{{100, 100, 199, 149}, {100, 140, 129, 299}}));
  EXPECT_EQ(ZoneGetBox(zones[5]), (Rect{300, 60, 399, 79}));

  EXPECT_EQ(LexiconSetOfZone(zones[0]), PageLexiconSetId());
  // The quote and the dash come with their other forms, and 0x0416 is left out. The literal is
  // split because a hex escape would take the digits behind it as its own.
  EXPECT_EQ(LexiconSetCharFilter(LexiconSetOfZone(zones[1])),
            "'\x91\x92"
            "0123456789ab\x96-");
  EXPECT_EQ(LexiconSetCharFilter(LexiconSetOfZone(zones[2])),
            "'\x91\x92"
            "ab\x96-");
  EXPECT_EQ(LexiconSetOfZone(zones[2]), LexiconSetOfZone(zones[3]));
  EXPECT_EQ(LexiconSetLanguageSet(LexiconSetOfZone(zones[2])),
            LexiconSetLanguageSet(PageLexiconSetId()));
  EXPECT_EQ(LexiconSetCharFilter(LexiconSetOfZone(zones[4])), "\x01");  // none of them
  FreeZoneFilters();
  EXPECT_EQ(LexiconSetCharFilter(LexiconSetOfZone(zones[2])), "");

  // The zones made so far still name the freed sets, so they must go before the second walk.
  ZonesRemoveAll();
  SetHostSetting("sts_DvnEnableConstraints", 0);
  EXPECT_EQ(SetRegionIntoDorvane(page.Handle(), page), HostResult::kOk);
  // Put back before the checks, so that it's restored even if one of them fails.
  SetHostSetting("sts_DvnEnableConstraints", 1);
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    EXPECT_EQ(LexiconSetOfZone(zone), PageLexiconSetId());
  }
  ZonesRemoveAll();
  StopEngine();
}

}  // namespace
}  // namespace dorvane
