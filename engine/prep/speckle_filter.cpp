#include "engine/prep/speckle_filter.h"

#include <algorithm>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/solid_mask.h"

namespace dorvane {
namespace {

bool IsPoint(const Strel& element) {
  return element.width == 1 && element.height == 1;
}

Bitmap CopyWithMargins(const Bitmap& rows) {
  Bitmap copy(rows.width(), rows.height());
  BitmapCopyWords(rows, copy);
  return copy;
}

// The solid regions of a strip, at half the working resolution; no bitmap when there are none.
Bitmap FindPictures(const Bitmap& solid, const Bitmap& ink, const PrepMaskParams& params) {
  Bitmap pictures(2 * ink.width(), 2 * ink.height());
  Bitmap solid_copy = CopyWithMargins(solid);
  Bitmap ink_copy = CopyWithMargins(ink);
  const bool found =
      SolidMaskBuild(solid_copy, ink_copy, params, SolidOutline::kSmoothed, pictures);
  return found ? std::move(pictures) : Bitmap();
}

// One part in 2000 is enough. Where a picture fills the strip, no paper is left to tell by.
bool HasManySpecks(const Bitmap& specks, const Bitmap& pictures, const ReductionShifts& shifts) {
  int64_t area = int64_t{specks.width()} * specks.height();
  if (pictures) area -= BitmapCountPixels(pictures) << (shifts.x + shifts.y);
  const int64_t count = BitmapCountPixels(specks);
  return count > 0 && count * 2000 >= area;
}

}  // namespace

SpeckleFilter::SpeckleFilter(const PageRecord& page, const PrepMaskParams& params)
    : page_(page), params_(params), state_(State::kToBeTested) {
  if (IsPoint(params.speckle_element)) {
    state_ = State::kOff;
  } else if (params.is_worn) {
    state_ = State::kOn;
  }
}

bool SpeckleFilter::Clean(int32_t first_row, int32_t row_count, const Bitmap& solid,
                          const Bitmap& ink) {
  if (state_ == State::kOff) return false;

  // With some rows above and below, so that letters are whole where the strips meet.
  const int32_t above = std::min(first_row, kPageMarginRows);
  const int32_t below = std::clamp(page_.height - first_row - row_count, 0, kPageMarginRows);
  Bitmap specks = CopyWithMargins(PageRows(page_, first_row - above, above + row_count + below));
  Bitmap cores = BitmapCloneBlank(specks);
  MorphErode(specks, cores, params_.speckle_element);
  Bitmap kept = BitmapCloneBlank(specks);
  constexpr int kRounds = 4;
  MorphReconstruct(cores, specks, kept, ReconstructMode::kEightConnected, kRounds);

  Bitmap own_specks = BitmapCrop(specks, specks.margins().top + above, row_count);
  Bitmap own_kept = BitmapCrop(kept, kept.margins().top + above, row_count);
  const ReductionShifts& level1 = params_.resolution.shifts;
  const ReductionShifts level2 = {level1.x + 1, level1.y + 1};
  Bitmap pictures;
  if (state_ == State::kToBeTested || params_.spares_pictures) {
    pictures = FindPictures(solid, ink, params_);
  }
  if (pictures) {
    Bitmap in_pictures = BitmapClone(own_specks);
    BitmapCombineScaled(in_pictures, pictures, level2.x, level2.y, RasterOpCode::kAnd);
    RasterOp(in_pictures, own_specks, RasterOpCode::kAndNot);
    if (params_.spares_pictures) RasterOp(in_pictures, own_kept, RasterOpCode::kOr);
  }
  if (state_ == State::kToBeTested) {
    state_ = HasManySpecks(own_specks, pictures, level2) ? State::kOn : State::kOff;
  }
  if (state_ == State::kOff) return false;
  Bitmap strip = PageRows(page_, first_row, row_count);
  BitmapCopyWords(own_kept, strip);
  return true;
}

}  // namespace dorvane
