/*
 * Shrinks the ink of a strip to cores that hold the speckle element, grows them back within the
 * old ink for a few rounds, and writes what was reached over the strip's rows in the page. Ink
 * without a core near enough is lost as a speck. Unless the constructor has settled the state, the
 * first strip given to Clean is tested, and its answer stands for the strips after it.
 */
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

// Eroding by a single pixel changes nothing, so there would be no specks to find.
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
  // SolidMaskBuild uses up both of its images, so it gets copies and the caller's stay whole.
  Bitmap solid_copy = CopyWithMargins(solid);
  Bitmap ink_copy = CopyWithMargins(ink);
  const bool found =
      SolidMaskBuild(solid_copy, ink_copy, params, SolidOutline::kSmoothed, pictures);
  return found ? std::move(pictures) : Bitmap();
}

// One part in 2000 is enough. Where a picture fills the strip, no paper is left to tell by.
bool HasManySpecks(Bitmap specks, const Bitmap& pictures, const ReductionShifts& shifts) {
  int64_t area = int64_t{specks.width()} * specks.height();
  if (pictures) {
    // A picture's pixel stands for many of the page: with shifts of 2 and 2 it takes 16 from the
    // area.
    area -= BitmapCountPixels(pictures) << (shifts.x + shifts.y);
    BitmapCombineScaled(specks, pictures, shifts.x, shifts.y, RasterOpCode::kAndNot);
  }
  const int64_t count = BitmapCountPixels(specks);
  // In a strip of 200,000 pixels outside pictures, 100 pixels of specks are enough. Without the
  // test for zero, a strip that's all picture would pass with no specks, as its area is 0.
  return count > 0 && count * 2000 >= area;
}

}  // namespace

SpeckleFilter::SpeckleFilter(const PageRecord& page, const PrepMaskParams& params)
    : page_(page), params_(params), state_(State::kToBeTested) {
  // The element is asked first: with a single pixel even a worn page stays as it is.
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
  // Near the lower end of the page there are fewer rows to add, and none below the last strip.
  const int32_t below = std::clamp(page_.height - first_row - row_count, 0, kPageMarginRows);
  Bitmap rows = CopyWithMargins(PageRows(page_, first_row - above, above + row_count + below));
  const auto own_rows = [&](Bitmap& image) {
    return BitmapCrop(image, image.margins().top + above, row_count);
  };
  Bitmap cores = BitmapCloneBlank(rows);
  MorphErode(rows, cores, params_.speckle_element);
  const auto kept_after = [&](int rounds) {
    return BitmapReached(cores, rows, ReconstructMode::kEightConnected, rounds);
  };
  constexpr int kRounds = 4;

  const ReductionShifts& level1 = params_.resolution.shifts;
  const ReductionShifts level2 = {level1.x + 1, level1.y + 1};
  Bitmap pictures;
  // Pictures are looked for only when the test has to leave them out or their ink is to be spared.
  if (state_ == State::kToBeTested || params_.spares_pictures) {
    pictures = FindPictures(solid, ink, params_);
  }
  if (state_ == State::kToBeTested) {
    const auto has_many_after = [&](int rounds) {
      Bitmap specks = BitmapClone(rows);
      RasterOp(kept_after(rounds), specks, RasterOpCode::kAndNot);
      return HasManySpecks(own_rows(specks), pictures, level2);
    };
    // One round leaves hardly more than specks, and on most pages that's too little already.
    state_ = has_many_after(1) && has_many_after(kRounds) ? State::kOn : State::kOff;
  }
  if (state_ == State::kOff) return false;

  Bitmap kept = kept_after(kRounds), own_kept = own_rows(kept);
  if (pictures && params_.spares_pictures) {
    // The old ink comes back wherever a picture is, since the fine dots of a halftone would go as
    // specks.
    Bitmap in_pictures = BitmapClone(own_rows(rows));
    BitmapCombineScaled(in_pictures, pictures, level2.x, level2.y, RasterOpCode::kAnd);
    RasterOp(in_pictures, own_kept, RasterOpCode::kOr);
  }
  // Only the strip's own rows are written. Those added above and below served as surroundings.
  Bitmap strip = PageRows(page_, first_row, row_count);
  BitmapCopyWords(own_kept, strip);
  return true;
}

}  // namespace dorvane
