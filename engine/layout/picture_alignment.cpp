// Makes pictures and their captions as wide as the columns they stand in, as far as there is free
// space, and pictures side by side equally high.
#include <algorithm>

#include "engine/layout/layout_passes.h"

namespace dorvane {
namespace {

// Grows the zone of a picture.
void CoverWithZone(LaPage& page, const LAPicRgn& picture, const Rect& box) {
  // Changes the zone only, not the region, so later steps still see the picture as it was. The
  // union means that a zone can grow but never shrink, even if the box passed in is smaller on
  // some side.
  LaCallbackTable* callbacks = page.regions.callbacks;
  if (callbacks == nullptr) return;
  Rect zone = callbacks->PictureBox(picture.id);
  if (zone.IsEmpty()) return;
  BoxUnion(zone, box);
  callbacks->SetPictureBox(picture.id, zone);
}

LAPicRgn* PictureOf(const LaPage& page, const LATextRgn& caption) {
  return caption.aux ? page.regions.pictures.Find(caption.aux->picture) : nullptr;
}

// Moves only the left edge of a caption that begins right of its picture and ends beyond it. With
// a caption from 300, a picture from 200 and free space from 240, the caption begins at 240.
void AlignCaptions(LaPage& page) {
  for (LATextRgn& caption : page.regions.texts) {
    if (caption.subtype != TextRegionSubtype::kCaption) continue;
    const LAPicRgn* picture = PictureOf(page, caption);
    if (picture == nullptr || caption.across.start >= caption.Left() ||
        caption.Right() <= picture->Right() || picture->Left() >= caption.Left()) {
      continue;
    }
    caption.box.left = std::max(caption.across.start, picture->Left());
    if (page.regions.callbacks != nullptr) {
      page.regions.callbacks->SetZoneBox(caption.id, caption.box);
    }
  }
}

// Each side grows by itself, to the edge of the column or of the free space, whichever comes
// first. A picture from 150 to 480 in a column from 100 to 500, with space from 120 to 600,
// becomes 120 to 500. One that shares less than 40 with the column isn't drawn into it.
void AlignPicture(LaPage& page, const LAPicRgn& picture, const LaRegionGroup::Column& column) {
  constexpr int32_t kLeastShared = 40;
  const Rect& box = picture.saved_box;
  const LaExtent& space = picture.saved_across;
  Rect wider = box;
  if (column.left < box.left && space.start < box.left && box.left <= column.right - kLeastShared) {
    wider.left = std::max(column.left, space.start);
  }
  if (column.right > box.right && space.end > box.right &&
      box.right >= column.left + kLeastShared) {
    wider.right = std::min(column.right, space.end);
  }
  if (wider != box) CoverWithZone(page, picture, wider);
}

}  // namespace

// Has to run before LaAlignToBands and LaPicturePairZones, which measure by the saved boxes.
void LaSavePictureGeometry(LaPage& page) {
  for (LAPicRgn& picture : page.regions.pictures) picture.SaveGeometry();
}

void LaAlignToBands(LaPage& page) {
  constexpr int32_t kMargin = 30;
  AlignCaptions(page);
  for (const LaRegionGroup& group : page.groups) {
    // A picture must reach 30 into the group: between 100 and 400 it has to touch 130 to 370.
    const int32_t top = group.top + kMargin;
    const int32_t bottom = std::max(group.bottom - kMargin, 0);
    for (const LAPicRgn& picture : page.regions.pictures) {
      if (picture.saved_box.top > bottom || picture.saved_box.bottom < top) continue;
      for (const LaRegionGroup::Column& column : group.columns) {
        AlignPicture(page, picture, column);
      }
    }
  }
}

// The picture that begins lower is raised to the top of the other, as far as its own free space
// goes. Side by side, the right one grows leftwards until 25 remain between them: next to a right
// edge of 200 it may begin at 225.
void LaPicturePairZones(LaPage& page, LAPicRgn& first, LAPicRgn& second) {
  constexpr int32_t kBetween = 25;
  Rect a = first.saved_box, b = second.saved_box;
  if (a.top < b.top) {
    b.top = std::max(a.top, second.down.start);
  } else if (a.top > b.top) {
    a.top = std::max(b.top, first.down.start);
  }
  if (a.bottom > b.bottom) b.bottom = std::min(a.bottom, second.down.end);
  if (a.right + kBetween < b.left) {
    b.left = std::max(a.right + kBetween, second.across.start);
  } else if (b.right + kBetween < a.left) {
    a.left = std::max(b.right + kBetween, first.across.start);
  }
  CoverWithZone(page, first, a);
  CoverWithZone(page, second, b);
}

}  // namespace dorvane
