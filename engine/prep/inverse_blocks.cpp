/*
 * Finds dark blocks with white letters on them, and fills small white dots in such blocks.
 * FindLongStrokes looks at level 2 for dense ink around stacks of long black runs, takes each
 * region into a small image, and tests it: no large white hole, compact and dark, white parts that
 * form lines of letters. Regions that pass make up inverse_block_mask. InverseBlocksFillDots works
 * on the page at full size and takes a mask of blocks together with the shifts that lead to its
 * level.
 */
#include "engine/prep/inverse_blocks.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/box_chains.h"
#include "engine/bitmap/box_strips.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/runtime/median.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

Bitmap RunsClosed(const Bitmap& mask, int longest) {
  Bitmap closed = BitmapCloneBlank(mask);
  RunLengthClose(mask, closed, longest);
  return closed;
}

// Deals lines of white components out to letters and the rest, and counts the lines by their
// letters.
class WhiteLetterLines {
 public:
  WhiteLetterLines(const CcrResult& components, const PageRecord& page)
      : components_(components), page_(page) {}

  // Called by BoxChainsFind with the lines it fits. One with a median height under 1/32 inch goes
  // into neither group, so it speaks neither for nor against the block.
  void Take(const BaselineFit& line, BoxGroups& groups) {
    if (line.median_height * 32 < page_.y_resolution) return;
    BoxIds letters;
    if (IsRegular(line)) {
      for (const int32_t id : line.ids) {
        (IsLetter(line.table, id) ? letters : groups.rest).push_back(id);
      }
    } else {
      groups.rest.insert(groups.rest.end(), line.ids.begin(), line.ids.end());
    }
    // Lines of nine letters or more share the last place. A lone letter is no line, so it goes to
    // the rest below and counts against the block.
    if (!letters.empty()) ++lines_[std::min(letters.size(), lines_.size() - 1)];
    BoxIds& target = letters.size() == 1 ? groups.rest : groups.fitted;
    target.insert(target.end(), letters.begin(), letters.end());
  }

  bool HasWord() const {
    constexpr size_t kWord = 4;
    return std::any_of(lines_.begin() + kWord, lines_.end(), [](int count) { return count > 0; });
  }

 private:
  const Rect& BoxOf(int32_t id) const { return components_[static_cast<size_t>(id)].box; }

  bool IsRegular(const BaselineFit& line) const {
    const auto n = static_cast<int64_t>(line.ids.size());
    const int64_t median = line.median_height;
    if (n < 2) return false;
    int64_t deviation = 0;
    EngineVector<int32_t> gaps;
    for (size_t i = 0; i < line.ids.size(); ++i) {
      const int64_t difference = BoxOf(line.ids[i]).Height() - median;
      deviation += difference * difference;
      if (i == 0) continue;
      gaps.push_back(BoxOf(line.ids[i]).left - BoxOf(line.ids[i - 1]).right - (i > 1));
    }
    // The first part lets heights deviate by 0.6 of the median in the mean square. With a median
    // of 20, heights of 20, 24 and 16 give 800 <= 10800 and pass; 20, 20 and 50 give 22500 and
    // fail.
    return 25 * deviation <= 9 * n * median * median && 2 * int64_t{Median(gaps)} <= 3 * n * median;
  }

  bool IsLetter(const BoxChainTable& table, int32_t id) const {
    const CcrObject& component = components_[static_cast<size_t>(id)];
    // A letter has few runs for its height, under 240 at 30 rows, and contains nothing larger than
    // a tenth of an inch either way.
    return component.run_count < 8 * component.box.Height() &&
           std::ranges::all_of(table.entries[static_cast<size_t>(id)].contained,
                               [&](int32_t inner) {
                                 return BoxOf(inner).Height() <= page_.y_resolution / 10 &&
                                        BoxOf(inner).Width() <= page_.x_resolution / 10;
                               });
  }

  const CcrResult& components_;
  const PageRecord& page_;
  std::array<int, 10> lines_ = {};
};

// A part of level 2, with white around it. A page may hold hundreds of dark regions, and each is
// looked at in an image of its own size.
class Cutout {
 public:
  // Begins at an even place, so that halving is exact: a box from column 37 gives left_ 20, which
  // is 10 at level 3. Near the page's edge left_ and top_ are negative.
  explicit Cutout(const Rect& box)
      : box_(box), left_(EvenBelow(box.left) - kRoom), top_(EvenBelow(box.top) - kRoom) {}

  int32_t left() const { return left_; }
  int32_t top() const { return top_; }

  Bitmap From(const Bitmap& level2) const { return Copy(level2, 0); }
  Bitmap FromLevel3(const Bitmap& level3) const { return Copy(level3, 1); }

  // Takes back only the box, so what grew into the margin is dropped. With OR, blocks whose boxes
  // overlap this one are kept.
  void AddTo(Bitmap& level2, const Bitmap& part) const {
    BitmapBlit(part, box_.left - left_, box_.top - top_, box_.Width(), box_.Height(), level2,
               box_.left, box_.top, kIpBlitOr);
  }

 private:
  static constexpr int32_t kRoom = 16;  // for morphology

  // Level 3 has the part without remainder.
  static constexpr int32_t EvenBelow(int32_t place) { return place & ~1; }

  Bitmap Copy(const Bitmap& source, int shift) const {
    const int32_t width = EvenBelow(box_.right + kRoom + 2) - left_;
    const int32_t height = EvenBelow(box_.bottom + kRoom + 2) - top_;
    const Rect box = {box_.left >> shift, box_.top >> shift, box_.right >> shift,
                      box_.bottom >> shift};
    Bitmap part(width >> shift, height >> shift);
    BitmapCopyRect(source, box.left, box.top, box.Width(), box.Height(), part,
                   box.left - (left_ >> shift), box.top - (top_ >> shift));
    return part;
  }

  Rect box_;
  int32_t left_, top_;  // what the part's first pixel shows
};

class InverseBlockSearch {
 public:
  InverseBlockSearch(const Bitmap& page, const PrepMaskParams& params, const PrepBitmaps& bitmaps)
      : image_(page),
        page_(CurrentPage()),
        bitmaps_(bitmaps),
        x_shift_(params.resolution.shifts.x + 1),
        y_shift_(params.resolution.shifts.y + 1),
        x_resolution_(page_.x_resolution >> x_shift_),
        y_resolution_(page_.y_resolution >> y_shift_) {}

  // The mask has the size of level 2 and is blank when nothing is found. If within is given, it
  // limits the ink that regions are made of.
  Bitmap Find(const Bitmap* within) {
    const Bitmap regions = DarkRegions(within);
    Bitmap blocks = BitmapCloneBlank(regions);
    const RunShape shape = BitmapToRunShape(regions);
    if (shape.IsEmpty()) return blocks;
    white_ = MaskInverse(MaskReduced(bitmaps_.page_level1_strict, 4));
    Bitmap coarse(regions.width() / 2, regions.height() / 2);
    BitmapScaleXY(bitmaps_.page_level1_strict, coarse, 1, 1);
    const Bitmap coarse_white = MaskInverse(coarse);

    Bitmap done = BitmapCloneBlank(regions);
    for (const CcrObject& component :
         CcrExtract({image_, shape, {.x_shift = x_shift_, .y_shift = y_shift_}},
                    {.least_width = 2 * page_.x_resolution / 3,
                    .least_height = page_.y_resolution / 10})) {
      PrepCheckAbort();
      const Rect& box = component.box;
      const Cutout cutout({box.left >> x_shift_, box.top >> y_shift_, box.right >> x_shift_,
                           box.bottom >> y_shift_});
      const Bitmap region = RegionOf(component, cutout, regions, done);
      if (!BitmapIsEmpty(region) && !HasLargeHole(region, cutout.FromLevel3(coarse_white)) &&
          IsDark(region, cutout) && HoldsWhiteText(region, cutout)) {
        cutout.AddTo(blocks, region);
      }
      // Added whether it passed or not: a region may hold several components, and RegionOf takes
      // out what is in done when a later one makes up enough of it.
      cutout.AddTo(done, region);
    }
    return blocks;
  }

 private:
  // Where ink is dense, around long black runs that lie close together.
  Bitmap DarkRegions(const Bitmap* within) const {
    Bitmap runs = BitmapCloneBlank(bitmaps_.page_level2);
    MorphErodeRunsH(bitmaps_.page_level2, runs, std::max(2 * x_resolution_ / 3, 1));
    if (BitmapIsEmpty(runs)) return runs;
    Bitmap stacks = BitmapCloneBlank(runs);
    // Runs up to half an inch apart grow together, and stacks lower than a tenth of an inch are
    // then removed, so a single thin rule starts no region.
    RunLengthCloseV(runs, stacks, x_resolution_ / 2);
    MorphOpenVLine(stacks, stacks, x_resolution_ / 10);
    MaskKeep(runs, stacks);

    const Bitmap& level1 = bitmaps_.page_level1;
    Bitmap gaps = MaskGaps(level1, GapDirection::kHorizontal, x_resolution_ / 4, RasterOpCode::kOr);
    MaskAdd(gaps, MaskGaps(level1, GapDirection::kVertical, y_resolution_ / 4, RasterOpCode::kOr));
    MorphClose(gaps, gaps, kStrelBox4x4);
    Bitmap ink = MaskReduced(level1, 2);
    MaskRemove(ink, gaps);
    if (within != nullptr) MaskKeep(ink, *within);
    // Grown by a pixel to take in the edges, then held to where level 1 has ink, so that it
    // doesn't spill onto the white around it.
    Bitmap regions = MaskAfter(MorphDilate, MaskReached(runs, ink, kEightConnected), kStrelBox3x3);
    MaskKeep(regions, MaskReduced(level1));
    return regions;
  }

  // The region that a component of the page lies in, without those that have been looked at.
  Bitmap RegionOf(const CcrObject& component, const Cutout& cutout, const Bitmap& regions,
                  const Bitmap& done) const {
    const Bitmap room = cutout.From(regions);
    Bitmap seed = BitmapCloneBlank(room);
    RectDraw({component.seed_x, component.seed_y, component.seed_x, component.seed_y}, seed,
             FromPage(cutout));
    Bitmap region = MaskReached(seed, room, kEightConnected);
    // For a component with at least a fifth of the region's area, short gaps and holes are filled.
    // The letters have to be part of the region, as HoldsWhiteText looks for white only inside it.
    if (component.pixel_count * int64_t{5} >= AreaOnPage(region)) {
      region = MaskAfter(BitmapFillHoles, RunsClosed(region, x_resolution_ / 16),
                         HoleFill::kFourConnectedInk);
      MaskRemove(region, cutout.From(done));
    }
    return region;
  }

  // How boxes of the page land in the cutout, and shapes of the cutout on the page.
  DrawPlace FromPage(const Cutout& cutout) const {
    return {.x0 = cutout.left(), .y0 = cutout.top(), .x_shift = -x_shift_, .y_shift = -y_shift_};
  }
  ShapeScale ToPage(const Cutout& cutout) const {
    return {.x_shift = x_shift_,
            .y_shift = y_shift_,
            .x_offset = cutout.left(),
            .y_offset = cutout.top()};
  }

  int64_t AreaOnPage(const Bitmap& region) const {
    return BitmapCountPixels(region) << (x_shift_ + y_shift_);
  }

  // A frame around white space.
  bool HasLargeHole(const Bitmap& region, const Bitmap& coarse_white) const {
    Bitmap holes = MaskReduced(region);
    MaskKeep(holes, coarse_white);
    // Something is left only where a white rectangle of three eighths of an inch each way fits in.
    // With 100 dots per inch at level 2 that's 18 pixels of level 3.
    MorphErodeLine(holes, holes, x_resolution_ / 2 * 9 / 24);
    MorphErodeVLine(holes, holes, y_resolution_ / 2 * 9 / 24);
    return !BitmapIsEmpty(holes);
  }

  // Compact, and more than half of it ink.
  bool IsDark(const Bitmap& region, const Cutout& cutout) const {
    Bitmap hull = BitmapCloneBlank(region);
    RunLengthCloseV(region, hull, y_resolution_);
    // The hull closes gaps of up to an inch, first down, then across. The region has to cover nine
    // tenths of it, so a dark U with a wide space between its arms is refused.
    const int64_t hull_area = BitmapCountPixels(RunsClosed(hull, x_resolution_));
    if (hull_area * 90 > BitmapCountPixels(region) * 100) return false;
    // The offsets are multiplied out because left() and top() may be negative.
    const int64_t ink = RunShapeCountInk(BitmapToRunShape(region), image_,
                                         {.x0 = -(cutout.left() * (1 << x_shift_)),
                                          .y0 = -(cutout.top() * (1 << y_shift_)),
                                          .x_shift = x_shift_,
                                          .y_shift = y_shift_});
    return ink * 100 >= AreaOnPage(region) * 56;
  }

  bool HoldsWhiteText(const Bitmap& region, const Cutout& cutout) const {
    const Bitmap inner = MaskAfter(MorphErodeLine, region, 5);
    Bitmap white = cutout.From(white_);
    MaskKeep(white, inner);
    const int64_t inch = int64_t{page_.x_resolution} * page_.y_resolution;
    // In square inches. The image is at level 3, where a pixel is four of level 2, hence the 4 on
    // top of AreaOnPage.
    const int64_t white_area =
        AreaOnPage(MaskAfter(MorphClose, MaskReduced(white), kStrelBox6x6)) * 4 / inch;

    int64_t specks = 0;
    const CcrResult components = WhiteComponents(inner, cutout, specks);
    const auto count = static_cast<int64_t>(components.size());
    if (count == 0) return false;
    EngineVector<Rect> boxes;
    for (const CcrObject& component : components) boxes.push_back(component.box);
    const Rect box = BitmapInkBounds(region), on_page = OnPage(box, cutout);
    BoxGroups groups;
    int64_t weight = 100;
    // Lines are fitted only to a moderate number of boxes. Too many, or too many for their area,
    // are judged by profiles instead: 500 boxes on 12 square inches go that way, since 500 > 40 *
    // 12.
    if (count <= 1000 && !(white_area >= 11 && count > 200 && count > 40 * white_area)) {
      WhiteLetterLines lines(components, page_);
      groups = BoxChainsFind(
          boxes, page_.x_resolution, page_.y_resolution,
          [&lines](const BaselineFit& line, BoxGroups& into) { lines.Take(line, into); });
      if (!lines.HasWord()) return false;
    } else {
      const auto variation = BoxStripProfiles(
          boxes, on_page, ProjectionScaleOf(page_.x_resolution, page_.y_resolution),
          page_.x_resolution);
      if (!variation || (variation->difference < 35 && variation->sharpness < 80)) return false;
      // Here nothing was sorted into letters and rest. All boxes count as fitted, and the
      // sharpness of the profile weighs them in place of the 100.
      weight = variation->sharpness;
      for (int32_t i = 0; i < count; ++i) groups.fitted.push_back(i);
      specks = 0;
    }

    const GroupImages images = BoxGroupImages(components, groups, FromPage(cutout), white);
    const auto area_of = [this](const Bitmap& image) {
      return BitmapCountPixels(MaskAfter(MorphErodeVLine, RunsClosed(image, x_resolution_ / 8), 3));
    };
    // Twice the area by the sum of the sides, in inches. A block of 600 by 200 pixels at 200 dots
    // per inch gives 240000 / 160000, or 1, so the rest weighs three times; for large blocks it's
    // five times at most.
    const int64_t thickness = 2 * RectArea(on_page) /
                              (int64_t{on_page.Height()} * page_.x_resolution +
                               int64_t{on_page.Width()} * page_.y_resolution);
    const int64_t others = area_of(images.rest) * std::min<int64_t>(thickness + 2, 5) + specks / 8;
    if (area_of(images.fitted) * weight <= others * 100) return false;
    // A few letters on a small block may be chance, so such a block has to pass IsFullBlock as
    // well.
    return groups.fitted.size() >= 20 || IsLarge(box) || IsFullBlock(region, box, on_page);
  }

  Rect OnPage(const Rect& box, const Cutout& cutout) const {
    return {(box.left + cutout.left()) << x_shift_, (box.top + cutout.top()) << y_shift_,
            ((box.right + cutout.left() + 1) << x_shift_) - 1,
            ((box.bottom + cutout.top() + 1) << y_shift_) - 1};
  }

  // The white components of the page within a region that may be letters. Smaller ones count as
  // specks, once in each pixel of the region.
  CcrResult WhiteComponents(const Bitmap& region, const Cutout& cutout, int64_t& specks) const {
    Bitmap speck_image = BitmapCloneBlank(region);
    const int32_t least = std::min(page_.x_resolution, page_.y_resolution) / 10;
    const RunShape shape = BitmapToRunShape(region);
    CcrResult components = CcrExtract(
        {image_, shape, ToPage(cutout)}, {.white = true}, [&](const IpFoundComponent& component) {
          const int32_t width = component.width, height = component.height;
          if (width < page_.x_resolution / 32 && height < page_.y_resolution / 32) {
            const int32_t x = component.left, y = component.top;
            RectDraw({x, y, x, y}, speck_image, FromPage(cutout));
            return false;
          }
          // Long thin pieces are more likely rules than letters: at 300 dots per inch one of 200
          // by 10 is dropped, as 200 > 150 and 10 < 30. From a tenth of an inch in thickness they
          // stay.
          if (width > 15 * height && height < least) return false;
          return height <= 15 * width || width >= least;
        });
    specks = BitmapCountPixels(speck_image);
    return components;
  }

  bool IsLarge(const Rect& box) const {
    constexpr int32_t kFine = 1000;
    // Three inches wide or about 0.37 inch high is enough. At 1000 dots per inch or more, any
    // block counts as large.
    return box.Width() >= 3 * x_resolution_ || y_resolution_ * 10 <= box.Height() * 27 ||
           page_.x_resolution >= kFine || page_.y_resolution >= kFine;
  }

  // With its letters filled, a small block has hardly any gaps left.
  bool IsFullBlock(const Bitmap& region, const Rect& box, const Rect& on_page) const {
    Bitmap ink = MaskPart(image_, on_page);
    BitmapCombineScaled(ink, MaskPart(region, box), x_shift_, y_shift_, RasterOpCode::kAnd);
    const Bitmap filled = MaskAfter(BitmapFillHoles, ink, HoleFill::kFourConnectedInk);
    const int64_t area = BitmapCountPixels(filled);
    const int64_t closed = BitmapCountPixels(
        RunsClosed(filled, std::min(2 * on_page.Width() / 3, page_.x_resolution / 3)));
    // The filled ink has to make up 86 of 100 pixels after closing. Without the test for 0, a
    // block with no ink would pass as 0 >= 0.
    return area != 0 && area * 100 >= closed * 86;
  }

  const Bitmap& image_;
  const PageRecord& page_;
  const PrepBitmaps& bitmaps_;
  // Members are set in the order of declaration, and the resolutions are worked out from page_ and
  // these shifts, so both have to stand before them.
  const int x_shift_, y_shift_;                // to level 2,
  const int32_t x_resolution_, y_resolution_;  // and what it has
  Bitmap white_;                               // of level 2, where nearly all of the page is white
};

}  // namespace

// Returns false and leaves inverse_block_mask as it was when no block is found. The search reads
// page_level1, page_level1_strict and page_level2, so they have to be filled in beforehand.
bool FindLongStrokes(const Bitmap& page, const PrepMaskParams& params, const Bitmap* within,
                     PrepBitmaps& bitmaps) {
  Bitmap blocks = InverseBlockSearch(page, params, bitmaps).Find(within);
  if (BitmapIsEmpty(blocks)) return false;
  bitmaps.inverse_block_mask = std::move(blocks);
  return true;
}

// The shifts have to lead from the page to the level of blocks, not to level 1. The lower of the
// page's two resolutions sets the stroke: 3 by 3 at 300 dots per inch.
void InverseBlocksFillDots(const Bitmap& blocks, const ReductionShifts& level2, Bitmap& page) {
  constexpr int32_t kFine = 450, kMedium = 250;
  const int32_t resolution = std::min(CurrentPage().x_resolution, CurrentPage().y_resolution);
  const Strel& letter_stroke = resolution >= kFine     ? kStrelBox5x5
                               : resolution >= kMedium ? kStrelBox3x3
                                                       : kStrelBox2x2;
  Bitmap ink(page.width(), page.height());  // with margins
  BitmapCopyWords(page, ink);
  Bitmap white = MaskInverse(ink);
  // The blocks' edges, too.
  BitmapCombineScaled(white, MaskAfter(MorphDilate, blocks, kStrelBox3x3), level2.x, level2.y,
                      RasterOpCode::kAnd);
  // White that the stroke fits into somewhere is kept whole as a letter, thin parts included. Only
  // dots and hairlines are left in white, and they turn black: at 300 dots per inch a lone spot of
  // 2 by 2 is filled.
  MaskRemove(white,
             MaskReached(MaskAfter(MorphErode, white, letter_stroke), white, kFourConnected));
  MaskAdd(ink, white);
  BitmapCopyWords(ink, page);
}

}  // namespace dorvane
