// Pictures that were traced in pieces, and text in pictures: labels of a drawing belong to it,
// captions don't.
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/lines/zone_orientation_vote.h"
#include "engine/prep/join_passes.h"
#include "engine/prep/mask_steps.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

Rect Reduced(const Rect& box, int level) {
  const int x_shift = ZoningShiftX(level), y_shift = ZoningShiftY(level);
  return {box.left >> x_shift, box.top >> y_shift, box.right >> x_shift, box.bottom >> y_shift};
}

// A mask of half the map's size, its ink joined over gaps of up to four inches.
Bitmap HalvedAndClosed(const Bitmap& mask) {
  constexpr int32_t kWidestGap = 4;
  const PageRecord& page = CurrentPage();
  Bitmap closed = MaskReduced(mask);
  RunLengthCloseV(closed, closed, kWidestGap * (page.y_resolution >> ZoningShiftY(0)));
  RunLengthClose(closed, closed, kWidestGap * (page.x_resolution >> ZoningShiftX(0)));
  return closed;
}

// Where text is most likely a part of a picture.
Bitmap InsideOfPictures(const ZoneJoinMasks& masks) {
  Bitmap inside(ZoningMapWidthAt(0), ZoningMapHeightAt(0));
  if (masks.picture) {
    inside = HalvedAndClosed(masks.picture);
    MorphDilate(inside, inside, kStrelBox6x6);
    MorphDilate(inside, inside, kStrelBox6x6);
  }
  if (masks.solid) MaskAdd(inside, HalvedAndClosed(masks.solid));
  return inside;
}

class TextInPictures {
 public:
  TextInPictures(const ZoneJoinMasks& masks, const JoinScale& scale)
      : masks_(masks), scale_(scale), inside_(InsideOfPictures(masks)) {}

  // Whether so much of it is text that it's no picture to text in it.
  bool HoldsText(const Rect& box) const {
    const int64_t text = InkInBox(masks_.text, box), solid = InkInBox(masks_.solid, box);
    return text > int64_t{8} * scale_.x_inch * scale_.y_inch || 4 * text > solid;
  }

  // Pictures whose outline says little: thin frames, charts, and those that surround the whole
  // text. The outline of a chart also holds what was closed up between its lines.
  bool IsLoose(const TracedZone& picture) const {
    const int64_t confirmed = InkInBox(masks_.picture, picture.box());
    const int64_t area = confirmed > 0 ? confirmed : PolygonArea(picture.outline);
    return 10 * area < 6 * picture.box_area() || (picture.height() > scale_.text_height * 4 / 5 &&
                                                  picture.width() > scale_.text_width * 9 / 10);
  }

  // By place and size alone.
  bool IsCandidate(const TracedZone& text, const TracedZone& picture, bool is_loose) const {
    const int32_t x_inch = scale_.x_inch, y_inch = scale_.y_inch;
    const bool is_within = PolygonWithin(text.outline, picture.outline);
    if (is_within && (text.width() < x_inch / 2 || text.height() <= y_inch / 10)) return true;
    if (is_loose) return false;
    if (is_within) return true;

    if (text.zone_class == ZoneClass::kVerticalRule && text.height() > 3 * y_inch) return false;
    const int64_t overlap = PolygonBoundsOverlapArea(picture.outline, text.outline);
    if (10 * overlap <= 7 * text.box_area()) return false;
    const int64_t area = PolygonArea(text.outline), square_inch = int64_t{x_inch} * y_inch;
    return text.width() < x_inch / 2 || text.height() < y_inch / 8 ||
           (text.width() < x_inch && area < square_inch) ||
           (2 * area < text.box_area() && area < 10 * square_inch);
  }

  // True for lines of text that don't lie between parts of pictures.
  bool IsTextOfItsOwn(const TracedZone& text) const {
    const Rect box = Reduced(text.box(), 0);
    if (3 * RectCountInk(box, inside_) > RectArea(box)) return false;
    const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
    Bitmap shape(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
    PolygonFill(text.outline, shape, {.x_shift = x_shift, .y_shift = y_shift});
    OutlineShape outline = {BitmapToRunShape(shape), y_shift};
    if (outline.shape.IsEmpty()) return false;
    RunShapeExpandX(outline.shape, x_shift, 0, 0);
    const ZoneOrientation vote = ZoneOrientationVote(outline);
    return vote.ratio >= 76 && vote.confidence > 50;
  }

 private:
  // In pixels of the page.
  static int64_t InkInBox(const Bitmap& mask, const Rect& box) {
    if (!mask) return 0;
    return RectCountInk(Reduced(box, 1), mask) << (ZoningShiftX(1) + ZoningShiftY(1));
  }

  const ZoneJoinMasks& masks_;
  const JoinScale& scale_;
  const Bitmap inside_;
};

}  // namespace

void PictureZonesAbsorbPictures(const JoinScale& scale, ZoneUnion& joined) {
  TracedZones pictures = TracedZonesOf({ZoneClass::kPicture});
  SortByArea(pictures);
  for (auto picture = pictures.begin(); picture != pictures.end(); ++picture) {
    if (picture->is_gone || 3 * picture->width() >= 2 * scale.text_width) continue;
    for (auto piece = picture + 1; piece != pictures.end(); ++piece) {
      if (piece->is_gone) continue;
      const int64_t overlap = PolygonBoundsOverlapArea(picture->outline, piece->outline);
      if (overlap == 0) continue;
      if (PolygonWithin(piece->outline, picture->outline) ||
          100 * overlap >= 75 * piece->box_area()) {
        joined.Join(*piece, *picture);
      }
    }
  }
}

void PictureZonesAbsorbText(const ZoneJoinMasks& masks, const JoinScale& scale, ZoneUnion& joined) {
  TracedZones pictures = TracedZonesOf({ZoneClass::kPicture});
  if (pictures.empty()) return;
  TracedZones texts =
      TracedZonesOf({ZoneClass::kText, ZoneClass::kHorizontalRule, ZoneClass::kVerticalRule});
  const TextInPictures test(masks, scale);
  for (TracedZone& picture : pictures) {
    if (test.HoldsText(picture.box())) continue;
    const bool is_loose = test.IsLoose(picture);
    for (TracedZone& text : texts) {
      if (text.is_gone || PolygonBoundsOverlapArea(picture.outline, text.outline) == 0) continue;
      if (!test.IsCandidate(text, picture, is_loose)) continue;
      OrthoPolygon both = PolygonMerge(text.outline, picture.outline, MergeAxis::kHeight);
      if (test.HoldsText(both.bounds) || test.IsTextOfItsOwn(text)) continue;
      joined.Join(text, picture, std::move(both));
    }
  }
}

}  // namespace dorvane
