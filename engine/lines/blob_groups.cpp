/*
 * Remembers the places of discarded blobs as a short list of boxes that is shared by the whole
 * module. A chain is walked from left to right, its blobs are gathered into groups, and each
 * finished group is filed, where it may swallow or join boxes already known. Later questions only
 * test a box against that list, which stays until it is freed.
 */
#include "engine/lines/blob_groups.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

RectList g_groups;  // the newest first

// At a resolution of 300 this is 10 pixels.
int32_t Margin() {
  return CurrentResolution().x / 30;
}

// Sides are measured from pixel to pixel here, so that a dot has none.
int64_t Extent(const Rect& box) {
  return int64_t{box.Across()} * box.Down();
}
bool IsSmall(const Rect& box) {
  return box.Across() < Margin() && box.Down() < Margin();
}

bool Contains(const Rect& outer, const Rect& inner) {
  return RectIntersection(outer, inner) == inner;
}

bool IsNoise(const Blob& blob) {
  constexpr int64_t kThinnest = 11;  // pixels of the box to one of ink
  // Half the resolution, so at 300 a blob that begins in the first 150 columns is noise.
  const int32_t edge = CurrentResolution().x / 2;
  return (blob.flags & kBlobClosedByFlush) != 0 || blob.box.left < edge ||
         blob.box.right > CurrentPage().width - edge ||
         ((blob.flags & kBlobSplitPiece) != 0 &&
          RectArea(blob.box) / std::max(blob.pixel_count, 1u) >= kThinnest);
}

// The lower one lies in the zone, and the upper one sticks out of it.
bool IsPartedByZone(const Rect& upper, const Rect& lower, const Rect& zone) {
  const int32_t gap = CurrentResolution().x / 10;
  return upper.top < lower.top && lower.left < zone.right - gap && lower.right > zone.left + gap &&
         (upper.left < zone.left || upper.right > zone.right);
}

// Joining is refused if it would take in much more white than either box holds. Two boxes of 300
// each stay apart if their union has 1200, since 3 * 300 <= 1200 - 300. In a union of 1000 they
// may join, unless a zone's edge parts them.
bool StayApart(const Rect& group, const Rect& known) {
  Rect both = group;
  BoxUnion(both, known);
  const int64_t all = Extent(both), of_group = Extent(group), of_known = Extent(known);
  if (3 * of_known <= all - of_group || 3 * of_group <= all - of_known) return true;
  for (const int zone : ZoneWalk(kEveryZone)) {
    if (ZoneGetClass(zone) == ZoneClass::kParked) continue;
    const Rect box = ZoneGetBox(zone);
    if (IsPartedByZone(known, group, box) || IsPartedByZone(group, known, box)) return true;
  }
  return false;
}

// Groups that lie close together become one.
void BlobGroupFile(Rect group) {
  Rect nearby = RectGrown(group, Margin(), Margin());
  for (size_t i = 0; i < g_groups.size();) {
    const Rect known = g_groups[i];
    if (!RectsOverlap(nearby, known)) {
      ++i;
      continue;
    }
    // Returning here loses nothing: a known box that the group has absorbed lies within the group,
    // and so within this one too.
    if (Contains(known, group)) return;
    const bool is_within = Contains(group, known);
    if (!is_within && !IsSmall(group) && !IsSmall(known) && StayApart(group, known)) {
      ++i;
      continue;
    }
    g_groups.erase(g_groups.begin() + static_cast<ptrdiff_t>(i));
    // The next box has moved into this place, so the index stays. The group hasn't grown and needs
    // no new pass.
    if (is_within) continue;
    BoxUnion(group, known);
    // From here on the margin is gone, and boxes must overlap the grown group itself to join it.
    nearby = group;
    // The larger group may now reach boxes that were passed over, so the search starts again. It
    // ends because each restart has removed a box.
    i = 0;
  }
  g_groups.insert(g_groups.begin(), group);
}

}  // namespace

// Takes over the chain and frees every blob in it, noise or not.
void FilterAndGroupBlobs(Blob* chain) {
  const int32_t widest_gap = CurrentResolution().x / 9;
  Rect group;
  while (chain != nullptr) {
    Blob* const blob = std::exchange(chain, chain->next);
    if (!IsNoise(*blob)) {
      // The gap is measured from the rightmost column so far, which works only if the chain is
      // sorted by left edge. At 300 more than 33 columns part two groups.
      if (!group.IsEmpty() && blob->box.left - group.right > widest_gap) {
        BlobGroupFile(std::exchange(group, {}));
      }
      BoxUnion(group, blob->box);
    }
    BlobFree(blob);
  }
  if (!group.IsEmpty()) BlobGroupFile(group);
}

bool BlobGroupNear(const Blob& first) {
  Rect box;
  for (const Blob* blob = &first; blob != nullptr; blob = blob->next) BoxUnion(box, blob->box);
  // Only the box of the whole chain is tested, so a group between two distant blobs counts as
  // near.
  return RectListOverlapsRect(g_groups, RectGrown(box, Margin(), Margin()));
}

void BlobGroupsFree() {
  VectorFree(g_groups);
}

}  // namespace dorvane
