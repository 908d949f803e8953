// Records which regions stand directly above each other, and unites pictures that belong together.
#include <algorithm>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// The next picture that stands side by side with `picture`, null for none.
LAPicRgn* FindPartner(const LaPage& page, const LAPicRgn& picture) {
  constexpr int32_t kNear = 150;
  bool follows = false;
  for (LAPicRgn& other : page.regions.pictures) {
    if (&other == &picture) {
      follows = true;
      continue;
    }
    // Pictures before this one were compared with it when it was their turn, so just the later
    // ones count.
    if (!follows || other.merged || !LaEdgesAligned(picture, other)) continue;
    // Pictures that overlap have a gap below 0 and count as near.
    const int32_t gap = picture.Left() < other.Left() ? other.Left() - picture.Right()
                                                      : picture.Left() - other.Right();
    if (gap < kNear && LaGapClear(page, picture, other)) return &other;
  }
  return nullptr;
}

bool HasCaptionBelow(LaPage& page, const LAPicRgn& picture) {
  for (const LATextRgn& text : page.regions.texts) {
    if (LaCaptionBelow(page, picture, text)) return true;
  }
  return false;
}

// The pictures of a frame become one, as large as the frame: the largest that is still there.
void UniteFramed(LAFrameRgn& frame) {
  if (!frame.MostlyPicture()) return;
  LAPicRgn* owner = nullptr;
  for (LAPicRgn* picture : frame.pictures) {
    // On equal areas the first one stays the owner, and a picture that was merged before can't
    // become it.
    if (!picture->merged && (owner == nullptr || picture->Area() > owner->Area())) owner = picture;
  }
  if (owner == nullptr) return;
  for (LAPicRgn* picture : frame.pictures) {
    if (picture == owner) {
      BoxUnion(owner->box, frame.box);
    } else {
      LaUnitePictures(*owner, *picture);
    }
  }
}

}  // namespace

// Sets the flag on a region with groupable text both above and below it, less than 170 units away.
// For a region with the rows 400 to 450, a text that ends at 240 is 160 away and counts, while one
// that ends at 220 doesn't. The flag is never cleared here.
void LaBetweenFlags(LaPage& page) {
  constexpr int32_t kNear = 170;
  for (LATextRgn& region : page.regions.texts) {
    if (!region.IsGroupable()) continue;
    bool above = false, below = false;
    for (const LATextRgn& other : page.regions.texts) {
      if (&other == &region || !other.IsGroupable()) continue;
      above |= other.Bottom() <= region.Bottom() && region.Top() - other.Bottom() < kNear &&
               LaAbove(page, other, region, false);
      below |= region.Bottom() <= other.Bottom() && other.Top() - region.Bottom() < kNear &&
               LaAbove(page, region, other, false);
    }
    if (above && below) region.between_neighbours = true;
  }
}

void LaNeighbourPass(LaPage& page) {
  LaLinkNeighbours(LaFindTextBelow(page, true));
}

// Pairs come first, then the frames. The statistics are collected last, since uniting changes the
// boxes of pictures.
void LaGroupSideBySide(LaPage& page) {
  for (LAPicRgn& picture : page.regions.pictures) {
    if (picture.merged) continue;
    LAPicRgn* partner = FindPartner(page, picture);
    if (partner == nullptr) continue;
    // Two pictures that both have a caption below them stay separate; with one caption or none
    // they become one.
    if (!HasCaptionBelow(page, picture) || !HasCaptionBelow(page, *partner)) {
      LaUnitePictures(picture, *partner);
    }
    LaPicturePairZones(page, picture, *partner);
  }
  for (LAFrameRgn& frame : page.regions.frames) UniteFramed(frame);
  LaStatsCollectNonText(page);
}

// Without `join_zones`, a picture between the two leads to LaMergeRegionsOnly and gives false, so
// false alone doesn't mean that the pair was left as it was.
bool LaMergePair(LaPage& page, LATextRgn& a, LATextRgn& b) {
  if (page.options.join_zones || !LaPictureBetween(page, a, b)) {
    return LaMergeRegionInto(page.regions, a, b);
  }
  LaMergeRegionsOnly(page.regions, a, b);
  return false;
}

}  // namespace dorvane
