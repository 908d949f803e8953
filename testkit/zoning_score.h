// How well the engine's zones suit a drawn page. A program that includes this links the engine.
#ifndef DORVANE_TESTKIT_ZONING_SCORE_H_
#define DORVANE_TESTKIT_ZONING_SCORE_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <set>

#include "engine/bitmap/rect_list.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "testkit/engine_fixture.h"
#include "testkit/zoning_pages.h"

namespace dorvane::testkit {

// An engine whose zones consist of boxes, as automatic zoning makes them.
class ZoningTest : public EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  }
  void TearDown() override {
    ZonesRemoveAll();
    EngineSessionTest::TearDown();
  }
};

struct ZoningScore {
  int characters = 0;
  int lost = 0;              // characters in no text zone,
  int in_pictures = 0;       // and in pictures
  int joined = 0;            // columns that share a zone with another one
  int missed_pictures = 0;   // those of which most is in no picture zone
  int text_in_pictures = 0;  // text zones that lie mostly in a picture
  int missed_inverted = 0;

  bool IsGood() const {
    return characters > 0 && lost * 500 <= characters && in_pictures == 0 && joined == 0 &&
           missed_pictures == 0 && text_in_pictures == 0 && missed_inverted == 0;
  }
};

inline std::ostream& operator<<(std::ostream& out, const ZoningScore& score) {
  return out << score.lost << " of " << score.characters << " characters lost, "
             << score.in_pictures << " in pictures, " << score.joined << " columns joined, "
             << score.missed_pictures << " pictures missed, " << score.text_in_pictures
             << " zones in pictures, " << score.missed_inverted << " inverted areas missed";
}

inline int64_t AreaIn(int zone, const Rect& box) {
  int64_t area = 0;
  for (const Rect& part : ZoneRectList(zone)) {
    const Rect common = RectIntersection(part, box);
    if (!common.IsEmpty()) area += RectArea(common);
  }
  return area;
}

// Of the page's zones, which have boxes.
inline ZoningScore ScoreZones(const ZoningPage& page) {
  ZoningScore score;
  std::map<int, std::set<int>> columns_of_zones;
  const std::set<int> columns(page.columns.begin(), page.columns.end());
  for (const TrueChar& character : page.page.chars) {
    ++score.characters;
    const int x = character.box.MiddleX();
    const int y = character.box.MiddleY();
    bool is_found = false, is_in_picture = false;
    for (const int zone : ZoneWalk(kEveryZone)) {
      const ZoneClass zone_class = ZoneGetClass(zone);
      if (!RectListContainsPoint(ZoneRectList(zone), x, y)) continue;
      is_in_picture |= zone_class == ZoneClass::kPicture;
      if (zone_class != ZoneClass::kText) continue;
      is_found = true;
      if (columns.contains(character.block)) columns_of_zones[zone].insert(character.block);
    }
    score.lost += !is_found;
    score.in_pictures += is_in_picture;
  }
  for (const auto& [zone, shared] : columns_of_zones) {
    score.joined += static_cast<int>(shared.size()) - 1;
  }
  for (const Rect& picture : page.pictures) {
    int64_t covered = 0;
    for (const int zone : ZoneWalk(ZoneClass::kPicture)) covered += AreaIn(zone, picture);
    score.missed_pictures += covered * 10 < RectArea(picture) * 8;
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      score.text_in_pictures += AreaIn(zone, picture) * 2 > ZoneArea(zone);
    }
  }
  for (const Rect& area : page.inverted) {
    int64_t covered = 0;
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      if (ZoneGetInt(zone, ZoneProperty::kInversion) == 1) covered += AreaIn(zone, area);
    }
    score.missed_inverted += covered * 10 < RectArea(area) * 8;
  }
  return score;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ZONING_SCORE_H_
