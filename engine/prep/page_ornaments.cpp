/*
 * Erases frames from the current page image and brings the text zones into line with what is left.
 * Erasure comes first, because the test for blank zones counts the remaining ink, and lines built
 * earlier are dropped as they may hold erased ink. The list of boxed texts goes back to the
 * caller, who hands it to BoxedTextsBecomeFramed once zones have had their chance to join.
 */
#include "engine/prep/page_ornaments.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// A zone without a shape doesn't count as blank, and is kept.
bool IsBlank(int zone) {
  RunShape built;
  const ZoneShape own = ZoneGetRunShape(zone, built);
  return own.shape != nullptr &&
         RunShapeCountInk(*own.shape, PageView(CurrentPage()), {.y_shift = own.row_shift}) == 0;
}

// Zoning takes a box for a table. Without its rules, the text in it is like any other.
BoxedTexts TreatBoxesAsText(const PageFrames& frames) {
  BoxedTexts texts;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const ZoneType type = ZoneGetType(zone);
    if (type != ZoneType::kTable && type != ZoneType::kFramed) continue;
    bool has_box = false, has_grid = false;
    for (const PageFrame& frame : frames) {
      if (!RectsOverlap(frame.ink.box, ZoneGetBox(zone))) continue;
      (RunShapeHoleCount(frame.ink) == 1 ? has_box : has_grid) = true;
    }
    if (!has_box || has_grid) continue;
    ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
    texts.push_back({zone, ZoneGetBox(zone)});
  }
  return texts;
}

}  // namespace

BoxedTexts PageEraseOrnaments(const PageFrames& frames) {
  if (frames.empty()) return {};
  ErasePageFrames(frames);
  const BoxedTexts texts = TreatBoxesAsText(frames);
  ZoneLinesResetAll();
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    // Zones of the host stay even when blank.
    if (!ZoneIsOfHost(zone) && IsBlank(zone)) ZoneRemove(zone);
  }
  return texts;
}

void BoxedTextsBecomeFramed(const BoxedTexts& texts) {
  for (const auto& [zone, box] : texts) {
    // A zone that has grown or changed its type since is left as it is.
    if (ZoneGetType(zone) == ZoneType::kPlain && ZoneGetBox(zone) == box) {
      ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kFramed}});
    }
  }
}

}  // namespace dorvane
