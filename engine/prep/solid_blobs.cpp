/*
 * Looks at the page's own ink under solid regions to tell dense text from real solids, and sorts
 * picture zones by the ink that a picture mask confirms. For a region, the lengths of black runs
 * are counted first, and then a profile of ink by row is searched for regular lines. Regions that
 * pass are copied into one of two masks, by how well they fill their boxes. The solid mask itself
 * is left as it is.
 */
#include "engine/prep/solid_blobs.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <span>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/int_profile.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/settings.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Peaks of a profile that follow one another closely, as lines of text do.
struct ProfileLines {
  int32_t count = 0;
  double contrast = 0;    // of peaks to the valleys before them, on average
  int64_t peak_sum = 0;   // of their highest values
  int64_t irregular = 0;  // ink of peaks that are too broad
};

// A peak starts above high and ends below low, so a dip between the two doesn't split it. With
// high 10 and low 5, the rows 0, 12, 8, 14, 3 are one peak of 14, closed at the 3. A peak still
// open at the last row isn't counted.
ProfileLines FindLines(std::span<const int32_t> profile, int64_t high, int64_t low, size_t widest) {
  ProfileLines lines;
  if (profile.size() < 2) return lines;
  bool is_in_peak = profile[0] > high;
  int32_t peak = profile[0], valley = profile[0];
  size_t valley_at = 0;
  for (size_t i = 1; i < profile.size(); ++i) {
    const int32_t value = profile[i];
    if (!is_in_peak) {
      if (value > high) {
        is_in_peak = true;
        peak = value;
      } else if (value < valley) {
        valley = value;
        valley_at = i;
      }
      continue;
    }
    if (value >= low) {
      peak = std::max(peak, value);
      continue;
    }
    // The width is taken from the lowest row before the peak to the row that closes it.
    if (i - valley_at <= widest) {
      lines.peak_sum += peak;
      // The first peak has no line above it, so its valley says nothing. One is added because
      // valleys may be empty: a peak of 40 after a valley of 3 gives 10.
      if (lines.count > 0) lines.contrast += static_cast<double>(peak) / (valley + 1);
      ++lines.count;
    } else {
      const auto mass = profile.subspan(valley_at, i - valley_at + 1);
      lines.irregular = std::accumulate(mass.begin(), mass.end(), lines.irregular);
    }
    is_in_peak = false;
    valley = value;
    valley_at = i;
  }
  // There is one contrast fewer than there are peaks; the 1 avoids a division by zero.
  lines.contrast /= std::max(lines.count - 1, 1);
  return lines;
}

// The page's ink below one region.
class BlobInk {
 public:
  // The profile has one entry for each page row under the region's box: a box with top 10 and
  // height 5 at a y shift of 2 covers rows 40 to 59, with 20 entries. The page is kept by
  // reference and must outlive this object.
  BlobInk(const PageRecord& page, const Bitmap& image, const RunShape& shape,
          const ReductionShifts& level2)
      : page_(page),
        region_(image, shape, {.x_shift = level2.x, .y_shift = level2.y}),
        profile_(static_cast<size_t>(shape.box.Height()) << level2.y),
        first_row_(shape.box.top << level2.y) {}

  // At 300 dpi strokes are runs of 2 to 37 pixels and bars those of 37 and more. Strokes need a
  // fifth of the ink, and bars may have up to a fifth of what strokes have. Only then are lines
  // looked for, first with the runs up to 37 and then with the shortest lengths left out step by
  // step. A region without ink finds no lines and is no text.
  bool IsTextStack() {
    const int32_t x_resolution = page_.x_resolution, longest = x_resolution / 8;
    IntProfile runs(static_cast<size_t>(std::max(x_resolution / 2, 1)));
    CountRuns(runs);
    Fill(1, longest);
    const int64_t all = Weighted(runs, 0, runs.size() - 1);
    const int64_t strokes = Weighted(runs, x_resolution / 140, longest);
    const int64_t bars = Weighted(runs, longest, runs.size() - 1);
    if (strokes * 5 < all || bars * 5 > strokes) return false;
    ProfileLines lines = Lines();
    if (LooksLikeText(lines)) return !IsScreen(1);

    // Without the grains of a rough print the lines may show.
    const Lengths grains = GrainLengths(runs);
    for (int32_t length = grains.first; length <= grains.last; ++length) {
      // Both are needed from before Fill, which overwrites the total.
      const int64_t old_total = total_, old_peaks = lines.peak_sum;
      Fill(length + 1, longest);
      lines = Lines();
      // Gives up when the peaks' share of the ink falls, since what was dropped then belonged to
      // the lines. From peaks of 100 in 1000 to 80 in 900: 900 * 100 > 1000 * 80.
      if (total_ * old_peaks > old_total * lines.peak_sum) return false;
      if (LooksLikeText(lines)) return !IsScreen(length + 1);
    }
    return false;
  }

 private:
  static constexpr double kClearContrast = 4.0;

  struct Lengths {
    int32_t first, last;
  };

  template <typename Visit>
  void VisitRuns(Visit visit) const {
    for (int32_t y = region_.bounds().top; y <= region_.bounds().bottom; ++y) {
      region_.VisitRuns(y, InkColour::kBlack, [&](IpRun run) { visit(y, run.Length()); });
    }
  }

  void CountRuns(IntProfile& runs) const {
    VisitRuns([&](int32_t, int32_t length) {
      // The last entry takes the longer runs too, and Weighted then counts them with that entry's
      // length.
      ++runs[std::min(static_cast<size_t>(length), runs.size() - 1)];
    });
  }

  // The ink of each row, as far as its runs have these lengths.
  void Fill(int32_t shortest, int32_t longest) {
    std::ranges::fill(profile_, 0);
    VisitRuns([&](int32_t y, int32_t length) {
      if (length >= shortest && length <= longest) {
        profile_[static_cast<size_t>(y - first_row_)] += length;
      }
    });
    total_ = std::accumulate(profile_.begin(), profile_.end(), int64_t{0});
  }

  // Ink in runs of first to last pixels, both included: three runs of 4 add 12. The products are
  // 64 bits wide, as a large region could exceed 32.
  static int64_t Weighted(std::span<const int32_t> runs, size_t first, size_t last) {
    int64_t sum = 0;
    for (size_t i = first; i <= last && i < runs.size(); ++i) sum += int64_t(i) * runs[i];
    return sum;
  }

  ProfileLines Lines() const {
    const int64_t mean = total_ / static_cast<int64_t>(profile_.size());
    // A peak rises above the mean row and ends below half of it. Peaks broader than half an inch
    // are irregular.
    return FindLines(profile_, mean, mean / 2, static_cast<size_t>(page_.y_resolution / 2));
  }

  // The dots of a screen stand in lines, too, but closer than the smallest letters.
  bool LooksLikeText(const ProfileLines& lines) const {
    const int64_t rows = static_cast<int64_t>(profile_.size()), y_resolution = page_.y_resolution;
    const int64_t smallest_letter = SettingGet(Setting::kSmallestCharacter);
    // The first condition caps the number of lines by the smallest letter: on 600 rows at 300 dpi,
    // a setting of 6 allows 24. There must also be at least five and more than two to the inch,
    // with high peaks, clear valleys and less than half the ink in broad peaks.
    return lines.count * smallest_letter * y_resolution <= 72 * rows && lines.count >= 5 &&
           lines.count * y_resolution > 2 * rows && y_resolution * lines.peak_sum > 2 * total_ &&
           lines.contrast > kClearContrast && total_ > 2 * lines.irregular;
  }

  // Where the dots of a screen run into each other they look like bars, and the rows of what is
  // left like lines. Between lines of text there is no ink at all.
  bool IsScreen(int32_t shortest) {
    // This time long runs are included, so ink between the lines shows up as low contrast. It
    // overwrites profile_ and total_, so it has to be the last question asked of a filling.
    Fill(shortest, page_.width);
    return Lines().contrast <= kClearContrast;
  }

  // Up to where short runs are one group of lengths.
  Lengths GrainLengths(std::span<const int32_t> runs) const {
    const auto limit = static_cast<size_t>(page_.x_resolution / 70);
    const int64_t short_runs =
        std::accumulate(runs.begin(), runs.begin() + std::min(limit + 1, runs.size()), int64_t{0});
    // With 50, 80, 30, 10, 20, 20, 20 and 20 runs of lengths 1 to 8 at 560 dpi, a tenth of the 250
    // is passed at length 1. Length 4 has less than a fifth of the 80, so the grains are 1 to 3.
    Lengths lengths = {0, 0};
    int64_t sum = 0;
    int32_t most = 0;
    for (size_t i = 1; i < limit; ++i) {
      sum += runs[i];
      most = std::max(most, runs[i]);
      if (sum <= short_runs / 10) continue;
      if (lengths.first == 0) lengths.first = static_cast<int32_t>(i);
      if (int64_t{runs[i]} * 5 < most) break;
      // Counts that rise again belong to the next group, the strokes.
      if (i > 1 && runs[i] != most && runs[i] > runs[i - 1]) break;
      lengths.last = static_cast<int32_t>(i);
    }
    // From 1 to 0 is an empty range, so the caller's loop doesn't run.
    return lengths.first > 0 ? lengths : Lengths{1, 0};
  }

  const PageRecord& page_;
  const ImageRegion region_;
  IntProfile profile_;
  const int32_t first_row_;
  // The sum of profile_. Fill renews both together, and Lines and LooksLikeText rely on their
  // agreeing.
  int64_t total_ = 0;
};

}  // namespace

TextBlobs SplitSolidBlobs(const PageRecord& page, const Bitmap& solid_mask,
                          const ReductionShifts& level2) {
  TextBlobs blobs;
  const Bitmap image = PageRows(page, 0, page.height);
  for (const CcrObject& object : CcrExtract(solid_mask, {.with_shapes = true})) {
    if (!BlobInk(page, image, object.shape, level2).IsTextStack()) continue;
    // More than 90 percent: a box of 20 by 10 needs 181 pixels.
    const bool is_full = int64_t{object.pixel_count} * 100 > RectArea(object.box) * 90;
    Bitmap& target = is_full ? blobs.full : blobs.loose;
    // Made when the first region needs it, so that a mask without regions stays without memory.
    if (!target) target = BitmapCloneBlank(solid_mask);
    RunShapeDraw(object.shape, target);
  }
  return blobs;
}

void PictureZoneTypes(const Bitmap& solid_mask, const Bitmap& picture_mask,
                      const ReductionShifts& level2) {
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    Bitmap solid = BitmapCloneBlank(solid_mask);
    ZonePaint(zone, solid, {.x_shift = level2.x, .y_shift = level2.y});
    // The copy is taken while solid still holds the whole zone; the next step cuts that down to
    // the solid mask.
    Bitmap confirmed = BitmapClone(solid);
    MaskKeep(solid, solid_mask);
    if (picture_mask) {
      MaskKeep(confirmed, picture_mask);
    } else {
      BitmapClear(confirmed);
    }
    // More than an eighth: 800 solid pixels need 101 confirmed ones. A zone with neither stays
    // unconfirmed.
    const bool is_confirmed = BitmapCountPixels(confirmed) * 8 > BitmapCountPixels(solid);
    ZoneUpdate(zone, {{ZoneProperty::kType, is_confirmed ? ZoneType::kPictureConfirmed
                                                         : ZoneType::kPictureUnconfirmed}});
  }
}

}  // namespace dorvane
