/*
 * Makes the reduced images of a page, strip by strip, so that each strip passes through all steps
 * before the next begins. Level 1 comes from the page and both level 3 images from level 1, which
 * fixes their order. The speckle filter then looks at the strip together with its level 3 images,
 * and if it returns true, level 1 is built once more, followed by the others where rebuilds_all_
 * is set. The strict level 1 and level 2 are made only if the caller supplied a bitmap for the
 * former.
 */
#include "engine/prep/page_levels.h"

#include <array>
#include <cassert>

#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/speckle_filter.h"

namespace dorvane {
namespace {

// How many of four pixels must be ink, for each halving.
struct Thresholds {
  // Only the first count entries are in use; the rest are zero.
  std::array<int, 4> of;
  int count;

  // Left implicit so that the recipes can be written as nested braces: {3, 4} means two halvings,
  // the first with 3 and the second with 4.
  template <typename... Numbers>
  constexpr Thresholds(Numbers... numbers) : of{numbers...}, count(sizeof...(numbers)) {}
};

void Reduce(const Bitmap& source, Bitmap& destination, const Thresholds& t) {
  switch (t.count) {
    case 1:
      BitmapScale(source, destination, t.of[0]);
      return;
    case 2:
      BitmapScaleXY(source, destination, t.of[0], t.of[1]);
      return;
    case 3:
      BitmapScaleXYThreshold(source, destination, t.of[0], t.of[1], t.of[2]);
      return;
    default:
      BitmapScaleXYThreshold2(source, destination, t.of[0], t.of[1], t.of[2], t.of[3]);
  }
}

// The finer the page, the more of a block has to be ink, lest the reduced images clog up.
struct Recipe {
  // Level 2 takes one halving more than level 1, and level 3 two more, counted from level 1. From
  // 300 dots per inch, level 1 has 75.
  Thresholds level1, level1_strict, level2;  // from the page
  Thresholds level3, level3_solid;           // from level 1
};
constexpr Recipe kFrom600 = {{1, 1, 1}, {3, 3, 4}, {3, 3, 2, 2}, {2, 3}, {4, 4}};
constexpr Recipe kFrom300 = {{1, 1}, {3, 4}, {3, 2, 2}, {2, 3}, {4, 4}};
constexpr Recipe kFrom200 = {{1}, {4}, {2, 2}, {2, 4}, {4, 4}};

// Pages that are read at their own resolution in one direction at least. Their level 1 is halved in
// the other, if at all, and level 2 made from that.
constexpr Thresholds kCoarseLevel2 = {2}, kCoarseLevel3 = {1, 3}, kCoarseLevel3Solid = {2, 4};

// Copies a strip, or halves it in one direction.
void ReduceCoarse(const Bitmap& strip, Bitmap& level1, const ReductionShifts& shifts,
                  RasterOpCode code) {
  // At most one direction is halved, and only once. A halving joins two pixels instead of four, so
  // kOr and kAnd take the place of the thresholds 1 and 4.
  assert(shifts.x + shifts.y <= 1);
  if (shifts.x == 1) {
    BitmapReduce(strip, level1, code);
  } else if (shifts.y == 1) {
    BitmapHalveHeight(strip, level1, code);
  } else {
    BitmapCopyWords(strip, level1);
  }
}

class LevelBuilder {
 public:
  LevelBuilder(const PageRecord& page, const PrepMaskParams& params, PrepBitmaps& bitmaps)
      : page_(page), shifts_(params.resolution.shifts), bitmaps_(bitmaps), filter_(page, params) {
    // Where this is false, only level 1 is built again after the filter.
    rebuilds_all_ = !params.spares_pictures && !IsCoarse();
  }

  void Build(int32_t first_row, int32_t row_count) {
    const auto rows_of = [&](Bitmap& image, int level) {
      // Level 1 has shifts_.y halvings in height and each further level one more. With a shift of
      // 2, a row of level 1 stands for 4 rows of the page and one of level 3 for 16.
      return ReducedRows(image, shifts_.y + level - 1, first_row, row_count);
    };
    Strip strip = {.page = PageRows(page_, first_row, row_count),
                   .level1 = rows_of(bitmaps_.page_level1, 1),
                   .level3 = rows_of(bitmaps_.page_level3, 3),
                   .level3_solid = rows_of(bitmaps_.page_level3_solid, 3)};
    if (bitmaps_.page_level1_strict) {
      strip.level1_strict = rows_of(bitmaps_.page_level1_strict, 1);
      strip.level2 = rows_of(bitmaps_.page_level2, 2);
    }
    {
      const PixelOrderScope order(strip.page, PixelOrder::kLibrary);
      BuildLevel1(strip);
      BuildOthers(strip);
    }
    if (!filter_.Clean(first_row, row_count, strip.level3_solid, strip.level3)) return;
    BuildLevel1(strip);
    if (rebuilds_all_) BuildOthers(strip);
  }

 private:
  // Views of the rows that belong together.
  struct Strip {
    Bitmap page;
    Bitmap level1, level3, level3_solid;
    Bitmap level1_strict = {}, level2 = {};  // if they are wanted
  };

  bool IsCoarse() const { return shifts_.x == 0 || shifts_.y == 0; }
  const Recipe& FineRecipe() const {
    // Reached only for pages that are halved in both directions, so the shift is at least 1.
    return shifts_.x == 1 ? kFrom200 : shifts_.x == 2 ? kFrom300 : kFrom600;
  }

  void BuildLevel1(Strip& strip) const {
    if (IsCoarse()) {
      ReduceCoarse(strip.page, strip.level1, shifts_, RasterOpCode::kOr);
    } else {
      Reduce(strip.page, strip.level1, FineRecipe().level1);
    }
  }

  void BuildOthers(Strip& strip) const {
    const bool is_coarse = IsCoarse();
    // Reads the strip's level 1, so BuildLevel1 has to run first.
    Reduce(strip.level1, strip.level3, is_coarse ? kCoarseLevel3 : FineRecipe().level3);
    Reduce(strip.level1, strip.level3_solid,
           is_coarse ? kCoarseLevel3Solid : FineRecipe().level3_solid);
    if (!strip.level1_strict) return;
    if (is_coarse) {
      ReduceCoarse(strip.page, strip.level1_strict, shifts_, RasterOpCode::kAnd);
      // Level 2 reads the strict level 1 of the line above, whereas finer pages make both from the
      // page itself.
      Reduce(strip.level1_strict, strip.level2, kCoarseLevel2);
    } else {
      Reduce(strip.page, strip.level1_strict, FineRecipe().level1_strict);
      Reduce(strip.page, strip.level2, FineRecipe().level2);
    }
  }

  const PageRecord& page_;
  const ReductionShifts shifts_;
  PrepBitmaps& bitmaps_;
  SpeckleFilter filter_;
  bool rebuilds_all_ = false;
};

}  // namespace

void PageLevelsBuild(const PageRecord& page, const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  LevelBuilder builder(page, params, bitmaps);
  // One row of level 3 covers 1 << (y + 2) rows of the page, 16 for a shift of 2. A strip that
  // began in between would split such a row.
  PrepStripWalk(page.height, 1 << (params.resolution.shifts.y + 2),
                [&](int32_t first_row, int32_t row_count) { builder.Build(first_row, row_count); });
}

}  // namespace dorvane
