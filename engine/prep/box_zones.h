// Passes over zones of boxes, at the end of automatic zoning and for layout analysis: joining,
// splitting, and settling who owns what where zones overlap. Zones of polygons are left alone.
#ifndef DORVANE_ENGINE_PREP_BOX_ZONES_H_
#define DORVANE_ENGINE_PREP_BOX_ZONES_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/rect_list.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Where there are zones, for the passes that look for blank space. Without the masks, gaps within
// zones stay.
void BoxZoneMasksCreate();
void BoxZoneMasksFree();

// To be called with the boxes of a zone that has grown.
void BoxZoneMasksAdd(std::span<const Rect> boxes);

// --- Joining ---

// Pictures take in the gaps in pictures that lie within half an inch.
void PictureZonesAbsorbBlankZones();

// Makes zones simpler where there's nothing between their boxes. With `check_touch` a zone stays as
// it was if it would come to touch another one.
void ZonesMergeBlankGaps(bool check_touch);

// Why zones were not merged. Nothing has changed then.
enum class MergeRefusal : int {
  kOtherClass = -1,
  kOtherInversion = -2,
  kFallsApart = -3,  // other zones lie between them
  kPolygons = -4,
  kNotMergeable = -5,  // frames, tables and pictures of the host
};

struct MergeOptions {
  bool takes_rules = false;        // text takes in rules that lie across it
  bool must_be_connected = false;  // refused when other zones would cut the result in two
};

// Merges zones into the first one, which then covers the area between them as far as it's free of
// others. Returns its number or a MergeRefusal; 0 when there are fewer than two zones.
int ZonesMerge(std::span<const int> zones, const MergeOptions& options);

// Merges `other` into `zone`, as layout analysis wants it.
int ZonesMergePair(int zone, int other);

// --- Settling ---

// Pictures of the host win over all others and stay as they are. Otherwise text wins over pictures,
// and among zones of a class the one with the higher number. A pixel of space stays between them,
// and a zone of which nothing is left goes. True when any two touched.
bool ZonesResolveOverlaps();

// Makes a zone of each part of a text or picture zone that falls apart, but for pictures of the
// host. True when any did.
bool ZonesSplitDisconnected();

// Joins boxes where the area of a zone is simpler than they say.
void ZoneBoxListsNormalize();

// Gives a zone the area around its old box and a new one, as far as no other zone has it. What is
// left may be in pieces: the largest counts. 0, or an error for a zone that can't be changed so.
int ZoneReshapeAvoidingOthers(int zone, const Rect& box);

// Draws zones of type kSolidPicture into a mask of the label map's size, and removes them. True
// when there were any.
bool PictureZonesType14ToMask(Bitmap& mask);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_BOX_ZONES_H_
