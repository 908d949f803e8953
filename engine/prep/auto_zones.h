// Automatic zoning proper: the masks of the page become zones.
//
// Each region of a mask is a zone at first, and the joins (zone_joins.h) put together what belongs
// together. Zones that were there before say where text may be found; they give way to what is
// found, but for pictures and those that the host has made.
#ifndef DORVANE_ENGINE_PREP_AUTO_ZONES_H_
#define DORVANE_ENGINE_PREP_AUTO_ZONES_H_

#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

// Which masks hold anything.
struct MasksFound {
  bool solid = false;
  bool text = false;
  bool h_rules = false;
  bool v_rules = false;
};

// Makes the page's zones from the masks. A page with too many regions is tried again with coarser
// masks. 0, or kPreprocessingFailed when even that doesn't help; then there are no new zones.
int AutoZoneClassesAndMasks(const PrepMaskParams& params, const MasksFound& found,
                            PrepBitmaps& bitmaps);

// Removes zones that only served to find others.
void ZonesTypeCleanup();

EngineVector<Rect> HorizontalRuleBoxes();

// Text keeps the blanks to be filled in that stand in its lines, and what underlines the last one.
// The rules are those that were found before the cleanup.
void ZonesTakeTheirRules(EngineVector<Rect> rules);

// Gives zones that layout analysis has seen their final types.
void ZonesTypeSettle();

// Turns zones and rules by half a turn, together with the page. Zones that stay are laid out anew.
enum class OldZones { kStay, kToBeReplaced };
void ZonesAfterRotate180(OldZones zones);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_AUTO_ZONES_H_
