/*
 * Runs the passes that join traced zones, in an order where later passes build on the zones that
 * earlier ones left. The joins are noted in one ZoneUnion, and the label map is changed from it
 * once at the end. The label table must exist before the full run.
 */
#include "engine/prep/zone_joins.h"

#include <utility>

#include "engine/prep/join_passes.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {

void ZoneOutlinesSimplify(ZoneClass zone_class) {
  const PageRecord& page = CurrentPage();
  for (const TracedZone& traced : TracedZonesOf({zone_class})) {
    OrthoPolygon outline =
        PolygonSimplifySteps(traced.outline, page.x_resolution / 2, page.y_resolution / 2);
    ZoneUpdate(traced.zone, {}, std::move(outline.points));
  }
}

void SmallTextZonesJoinNeighbour() {
  // Without a label table there is nothing to do. Empty masks stand for no rules, and the joins
  // noted here aren't carried into the label map.
  if (ZoningLabelTable() == nullptr) return;
  ZoneUnion joined;
  SmallTextZonesJoinNeighbour(Bitmap(), false, JoinScale(), joined);
}

void ZoneOverlapResolve(const ZoneJoinMasks& masks) {
  LabelEquivTable& table = *ZoningLabelTable();
  const JoinScale scale;
  ZoneUnion joined;
  ZoneOutlinesSimplify(ZoneClass::kText);
  ZoneOutlinesSimplify(ZoneClass::kHorizontalRule);
  ZoneOutlinesSimplify(ZoneClass::kVerticalRule);
  PictureZonesAbsorbPictures(scale, joined);
  PictureZonesAbsorbText(masks, scale, joined);
  // Pictures are simplified after they have absorbed others, so that the inlets left by those
  // joins are closed too.
  ZoneOutlinesSimplify(ZoneClass::kPicture);
  PrepCheckAbort();

  ZonesMergeByClass(scale, joined);
  ZonesMergeOverlapping(scale, joined);
  TextZonesAbsorbContained(scale, joined);
  if (masks.h_rules && !masks.is_worn && !BitmapIsEmpty(masks.h_rules)) {
    ZonesJoinVertical(scale, table, joined);
  }
  SmallTextZonesJoinNeighbour(masks.v_rules, masks.is_worn, scale, joined);
  // The joins since the first such pass may have made zones that now contain others, so it runs
  // again.
  TextZonesAbsorbContained(scale, joined);
  joined.Relabel(table);
}

}  // namespace dorvane
