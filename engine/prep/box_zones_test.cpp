/*
 * Runs the passes over box zones on a blank page and compares the areas, boxes and refusal codes
 * that come out. Each test lays out zones with the fixture's Add, calls a pass, and then looks the
 * zones up again by their numbers. Coordinates are page pixels with both edges included, so a box
 * from 0 to 99 is 100 wide. The engine keeps zones, masks and the shape form as global state,
 * which the fixture sets up and clears away around every test.
 */
#include "engine/prep/box_zones.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int kRefusedPolygons = static_cast<int>(MergeRefusal::kPolygons);

// A page of 300 dots per inch without ink.
class BoxZones : public testing::Test {
 protected:
  BoxZones() : page_(Bitmap(1600, 1600)) {
    // ZonesMerge refuses everything with kPolygons unless zones are kept as boxes.
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    EXPECT_EQ(ZoningLabelTableReset(), 0);
  }
  ~BoxZones() override {
    // The masks outlive a test otherwise, and a later one would close gaps against zones that are
    // gone.
    BoxZoneMasksFree();
    ZoningLabelTableFree();
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }

  static int Add(RectList boxes, ZoneClass zone_class = ZoneClass::kText,
                 ZoneType type = ZoneType::kPlain) {
    return ZoneUpdate(kNewZone, {{ZoneProperty::kClass, zone_class}, {ZoneProperty::kType, type}},
                      std::move(boxes));
  }
  static bool Exists(int zone) { return ZoneCheck(zone) > 0; }
  static bool Covers(int zone, int x, int y) {
    return RectListContainsPoint(ZoneRectList(zone), x, y);
  }
  // Goes through a run shape instead of adding up the boxes, whose number and division the tests
  // using it leave open.
  static int64_t AreaOf(int zone) { return RunShapeArea(RectListToRunShape(ZoneRectList(zone))); }

  testkit::ZonedPage page_;
};

TEST_F(BoxZones, AMergedZoneCoversWhatLiesBetween) {
  // Only space with zone on both sides is filled. The L and the plus keep their open corners at
  // 50,000 pixels each, the U loses its inner gap and becomes a full square, and the short middle
  // line is filled up to 299 because longer lines lie above and below it.
  const struct {
    const char* name;
    Rect a, b, c;
    int64_t area;
  } kCases[] = {
      {"L", {0, 0, 99, 299}, {0, 200, 299, 299}, {0, 250, 99, 299}, 100 * 300 + 200 * 100},
      {"U", {0, 0, 99, 299}, {200, 0, 299, 299}, {0, 200, 299, 299}, 300 * 300},
      {"plus", {100, 0, 199, 299}, {0, 100, 299, 199}, {100, 100, 199, 199}, 5 * 100 * 100},
      {"lines", {0, 0, 299, 39}, {0, 80, 249, 119}, {0, 160, 299, 199}, 300 * 200}};
  for (const auto& c : kCases) {
    const int a = Add({c.a}), b = Add({c.b}), d = Add({c.c});
    // Zones that are named twice or don't exist count for nothing.
    EXPECT_EQ(ZonesMerge(std::vector{a, a, b, 99, d, b}, {}), a) << c.name;
    EXPECT_EQ(AreaOf(a), c.area) << c.name;
    EXPECT_FALSE(Exists(b) || Exists(d)) << c.name;
    // Only one existing zone is left in the list, so nothing is merged and the zone is still there
    // to be removed.
    EXPECT_EQ(ZonesMerge(std::vector{a, 99}, {}), 0);
    ZoneRemove(a);
  }
}

TEST_F(BoxZones, AMergedZoneKeepsOutOfOthers) {
  const int a = Add({{0, 0, 299, 99}}), b = Add({{0, 500, 299, 599}});
  const int between = Add({{100, 200, 199, 399}});
  // Of the other class, so the merged text may come right up to it at column 249, without the free
  // pixel that `between` gets.
  const int picture = Add({{250, 200, 349, 299}}, ZoneClass::kPicture);
  ASSERT_EQ(ZonesMergePair(a, b), a);
  EXPECT_FALSE(Covers(a, 99, 300) || Covers(a, 150, 199));  // a pixel stays free around it
  // Column 98 is the last before the free pixel at 99, and column 210 lies to the right of
  // `between`, below the picture.
  EXPECT_TRUE(Covers(a, 98, 300) && Covers(a, 210, 300));
  EXPECT_TRUE(Covers(a, 249, 250));
  EXPECT_FALSE(Covers(a, 250, 250));
  EXPECT_TRUE(Exists(between) && Exists(picture));
}

TEST_F(BoxZones, ZonesThatDoNotSuitEachOtherAreNotMerged) {
  const auto code = [](MergeRefusal refusal) { return static_cast<int>(refusal); };
  const int a = Add({{0, 0, 99, 99}}), b = Add({{0, 200, 99, 299}});
  // As wide as both zones: with its free pixel it takes rows 129 to 151 out of the joined area and
  // leaves two pieces, which ZonesMergePair doesn't accept.
  const int wall = Add({{0, 130, 99, 150}});
  EXPECT_EQ(ZonesMergePair(a, b), code(MergeRefusal::kFallsApart));
  ZoneRemove(wall);
  ZoneSetInt(b, ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  EXPECT_EQ(ZonesMergePair(a, b), code(MergeRefusal::kOtherInversion));
  ZoneSetInt(b, ZoneProperty::kInversion, ZoneInversion::kNormal);
  EXPECT_EQ(ZonesMergePair(a, Add({{0, 400, 9, 409}}, ZoneClass::kPicture)),
            code(MergeRefusal::kOtherClass));
  // The table shares the class and inversion of `a`, so its type alone is the reason for the
  // refusal.
  EXPECT_EQ(ZonesMergePair(a, Add({{0, 500, 9, 509}}, ZoneClass::kText, ZoneType::kTable)),
            code(MergeRefusal::kNotMergeable));
  // Comes last, since from here on ZonesMerge refuses before it looks at any zone.
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
  EXPECT_EQ(ZonesMergePair(a, b), kRefusedPolygons);
  // None of the refused merges has changed the two zones.
  EXPECT_EQ(ZoneGetBox(a), (Rect{0, 0, 99, 99}));
  EXPECT_EQ(ZoneGetBox(b), (Rect{0, 200, 99, 299}));
}

TEST_F(BoxZones, TextTakesInRulesThatLieAcrossIt) {
  // The two lines of text span 200 to 499. The first rule is too wide for the test of the common
  // span, but its edges add up to 709 against 699, so it's centred well enough. For the second the
  // sums are 1329 and 699, much too far apart. The third doesn't overlap the bounds, which end at
  // row 199.
  const struct {
    Rect rule;
    bool is_taken;
  } kCases[] = {{{160, 150, 549, 153}, true},    // centred, 30 percent wider
                {{480, 150, 849, 153}, false},   // begins where the text ends
                {{200, 400, 499, 403}, false}};  // below it
  for (const auto& c : kCases) {
    const int a = Add({{200, 100, 499, 139}}), b = Add({{200, 160, 499, 199}});
    // Not named in the merge below, which has to find it by walking the text zones.
    const int rule = Add({c.rule}, ZoneClass::kText, ZoneType::kHorizontalRule);
    ASSERT_EQ(ZonesMergePair(a, b), a);
    EXPECT_EQ(Exists(rule), !c.is_taken) << c.rule.left;
    EXPECT_EQ(ZoneGetType(a), ZoneType::kPlain);
    // A rule that wasn't taken would otherwise still be there in the next case.
    ZonesRemoveAll();
  }
}

TEST_F(BoxZones, SharedPixelsGoToText) {
  const int first = Add({{100, 100, 299, 299}}), second = Add({{250, 250, 399, 399}});
  const int picture = Add({{0, 0, 149, 149}, {800, 0, 899, 99}}, ZoneClass::kPicture);
  const int hidden = Add({{300, 300, 350, 350}}, ZoneClass::kPicture);
  const int apart = Add({{0, 800, 99, 899}});
  EXPECT_TRUE(ZonesResolveOverlaps());
  // The text zone with the higher number keeps all its pixels.
  EXPECT_EQ(AreaOf(second), 150 * 150);
  // The overlap is 50 pixels each way, from 250 to 299, and the pixel of space makes it 51. The
  // picture loses as much to `first`, from 99 to 149, while its second box stays whole.
  EXPECT_EQ(AreaOf(first), 200 * 200 - 51 * 51);
  EXPECT_EQ(AreaOf(picture), 150 * 150 - 51 * 51 + 100 * 100);
  // Lies entirely within `second`, so nothing is left of it.
  EXPECT_FALSE(Exists(hidden));
  EXPECT_EQ(AreaOf(apart), 100 * 100);
  // The space left by the first pass keeps the zones from touching, so a second pass finds nothing
  // to do.
  EXPECT_FALSE(ZonesResolveOverlaps());
}

TEST_F(BoxZones, PartsThatDoNotTouchBecomeZones) {
  // The boxes meet only at a corner, from (99, 99) to (100, 100), which is enough to hold them
  // together.
  const int whole = Add({{0, 0, 99, 99}, {100, 100, 199, 199}});
  EXPECT_FALSE(ZonesSplitDisconnected());

  // Rows 100 to 102 are free between the first two boxes, while the third borders on the second at
  // column 600. That makes two parts of three boxes.
  const int zone = Add({{500, 0, 599, 99}, {500, 103, 599, 199}, {600, 150, 649, 199}});
  ZoneSetInt(zone, ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  EXPECT_TRUE(ZonesSplitDisconnected());
  EXPECT_EQ(ZoneRectList(whole).size(), 2u);
  EXPECT_EQ(ZoneGetBox(zone), (Rect{500, 0, 599, 99}));
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 3);
  // Counts on the new zone getting the next number after the one it was split from.
  const int part = zone + 1;
  EXPECT_EQ(ZoneGetBox(part), (Rect{500, 103, 649, 199}));
  EXPECT_EQ(ZoneGetInt(part, ZoneProperty::kInversion),
            static_cast<int32_t>(ZoneInversion::kWhiteOnBlack));
}

TEST_F(BoxZones, BoxesSayNoMoreThanTheAreaNeeds) {
  // Two halves side by side, a box hidden inside the first, and a strip along the foot: together a
  // plain rectangle.
  const int zone = Add({{0, 0, 49, 99}, {50, 0, 99, 99}, {20, 20, 30, 30}, {0, 100, 99, 120}});
  ZoneBoxListsNormalize();
  EXPECT_EQ(ZoneRectListCopy(zone), (RectList{{0, 0, 99, 120}}));
}

TEST_F(BoxZones, AReshapedZoneKeepsOutOfOthers) {
  const int zone = Add({{0, 0, 99, 99}});
  Add({{200, 0, 249, 399}}, ZoneClass::kPicture);
  // The old and new boxes together span 0 to 599 by 0 to 199. With a pixel of space the picture
  // takes columns 199 to 250, which leaves 199 columns on the left and 349 on the right.
  EXPECT_EQ(ZoneReshapeAvoidingOthers(zone, {50, 50, 599, 199}), 0);
  // The picture cuts it in two, of which the larger one counts.
  EXPECT_EQ(ZoneRectListCopy(zone), (RectList{{251, 0, 599, 199}}));
  // No zone has this number; below, the zone is refused because the host made it.
  EXPECT_LT(ZoneReshapeAvoidingOthers(77, {0, 0, 9, 9}), 0);
  ZoneSetFlags(zone, ZoneFlag::kMadeByHost);
  EXPECT_LT(ZoneReshapeAvoidingOthers(zone, {0, 0, 9, 9}), 0);
}

TEST_F(BoxZones, GapsWithNothingInThemClose) {
  // The zone's lower box is shorter, so closing has to fill rows 40 to 59 and the corner from
  // column 300 on as well. Each case is run without and with `check_touch`.
  const struct {
    Rect other;
    bool closes, closes_apart;
  } kCases[] = {{{800, 0, 899, 99}, true, true},
                {{320, 50, 399, 99}, false, false},  // lies in the gap
                {{400, 0, 499, 20}, true, false}};   // touches the zone
  for (const auto& c : kCases) {
    for (const bool apart : {false, true}) {
      const int zone = Add({{0, 0, 399, 39}, {0, 60, 299, 99}});
      Add({c.other});
      // The masks show the zones as they are at this moment, so they are made after both have been
      // added.
      BoxZoneMasksCreate();
      ZonesMergeBlankGaps(apart);
      const bool has_closed = ZoneRectListCopy(zone) == RectList{{0, 0, 399, 99}};
      EXPECT_EQ(has_closed, apart ? c.closes_apart : c.closes) << c.other.left << " " << apart;
      ZonesRemoveAll();
    }
  }
}

TEST_F(BoxZones, PicturesTakeInTheGapsBesideThem) {
  const int picture = Add({{0, 0, 299, 299}}, ZoneClass::kPicture);
  // Half an inch is 150 pixels here, so the picture reaches to column 449 and meets this gap at
  // 400, but not the one at 900.
  const int gap = Add({{400, 0, 499, 299}}, ZoneClass::kBlank, ZoneType::kPictureGap);
  const int far = Add({{900, 0, 999, 299}}, ZoneClass::kBlank, ZoneType::kPictureGap);
  // Near enough to the picture, but not of type kPictureGap, so it must stay.
  const int blank = Add({{0, 400, 299, 499}}, ZoneClass::kBlank);
  PictureZonesAbsorbBlankZones();
  // The space between picture and gap, columns 300 to 399, now belongs to the picture too.
  EXPECT_EQ(ZoneGetBox(picture), (Rect{0, 0, 499, 299}));
  EXPECT_FALSE(Exists(gap));
  EXPECT_TRUE(Exists(far) && Exists(blank));
}

TEST_F(BoxZones, SolidPicturesBecomeInkOfAMask) {
  Bitmap mask(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
  EXPECT_FALSE(PictureZonesType14ToMask(mask));
  // A caption may begin in the cells at its edges.
  const int zone = Add({{76, 80, 162, 122}}, ZoneClass::kPicture, ZoneType::kSolidPicture);
  EXPECT_TRUE(PictureZonesType14ToMask(mask));
  // Only cells that the zone covers completely are drawn. With cells of 8 pixels, columns 80 to
  // 159 and rows 80 to 119 are such, which gives cells 10 to 19 and 10 to 14; the partly covered
  // ones at 9, 20 and 15 stay free.
  EXPECT_EQ(BitmapInkBounds(mask), (Rect{10, 10, 19, 14}));
  EXPECT_FALSE(Exists(zone));
}

}  // namespace
}  // namespace dorvane
