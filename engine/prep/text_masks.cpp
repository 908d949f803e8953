#include "engine/prep/text_masks.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <numeric>
#include <span>
#include <utility>

#include "engine/bitmap/bitmap_depth.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/int_profile.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_filter.h"
#include "engine/prep/mask_steps.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

constexpr IpRunCounting kAllRuns = {.edge_runs = true};

// The greatest of scores[first] to scores[last], the last one among equals; `otherwise` when none
// is positive.
int BestLength(std::span<const int32_t> scores, int first, int last, int otherwise) {
  int best = otherwise;
  int32_t best_score = 1;
  for (int length = first; length <= last; ++length) {
    const int32_t score = scores[static_cast<size_t>(length)];
    if (score < best_score) continue;
    best = length;
    best_score = score;
  }
  return best;
}

// Keeps what is both in the mask and, at its place, in an image of a quarter of the size.
void KeepUnderBlocks(Bitmap& mask, const Bitmap& blocks) {
  BitmapCombineScaled(mask, blocks, 2, 2, RasterOpCode::kAnd);
}

// Where ink is tall, measured in rows that are halved first, which only solid ink outlives.
Bitmap MaskTall(const Bitmap& mask, int halvings, int least_height) {
  if (halvings == 0) return MaskAfter(MorphErodeVLine, mask, least_height);
  Bitmap halved(mask.width(), (mask.height() + 1) / 2);
  BitmapHalveHeight(mask, halved, RasterOpCode::kAnd);
  const Bitmap tall = MaskTall(halved, halvings - 1, least_height);
  Bitmap doubled = BitmapCloneBlank(mask);
  BitmapDoubleHeight(tall, doubled);
  BitmapFillMargins(doubled, false);
  return doubled;
}

// The fringe that a rule has left behind: pixels beside it without a neighbour across it. What is
// made of nothing else goes.
void RemoveFringe(Bitmap& ink, const Bitmap& thick_ink, const Bitmap& near_rules) {
  Bitmap fringe = BitmapClone(ink);
  MaskRemove(fringe, thick_ink);
  MaskKeep(fringe, near_rules);
  Bitmap others = BitmapClone(ink);
  MaskRemove(others, fringe);
  ink = MaskReached(others, ink, kEightConnected);
}

// Letters close up into lines that have a core, specks don't.
void KeepLinesWithCore(const PrepMaskParams& params, const PrepBitmaps& bitmaps, int closing_width,
                       const Strel& core, Bitmap& ink) {
  constexpr int kClosingHeight = 4, kCoreWidth = 3, kCoreHeight = 4, kRounds = 2;
  Bitmap lines = BitmapClone(ink);
  MaskAdd(lines, bitmaps.h_rule_mask);
  MaskAdd(lines, bitmaps.v_rule_mask);
  MorphCloseVLine(lines, lines, params.Down(kClosingHeight));
  MorphCloseLine(lines, lines, closing_width);
  Bitmap cores = MaskAfter(MorphErodeLine, lines, params.Across(kCoreWidth));
  MaskAdd(cores, MaskAfter(MorphErodeVLine, lines, params.Down(kCoreHeight)));
  MaskAdd(cores, MaskAfter(MorphErode, lines, core));
  MaskKeep(ink, MaskReached(cores, lines, kEightConnected, kRounds));
}

// How tall nearly all strokes of the page are, in pixels of level 1.
int StrokeHeight(const Bitmap& page_level1) {
  constexpr int kLongest = 15;
  std::array<int32_t, kLongest + 1> counts = {};
  BitmapColumnRunHistogram(page_level1, counts, kAllRuns);
  const int32_t enough = std::accumulate(counts.begin() + 1, counts.end(), 0) * int64_t{92} / 100;
  if (enough < 1) return 1;
  size_t height = 1;
  for (int32_t sum = counts[1]; sum < enough; sum += counts[height]) ++height;
  return static_cast<int>(height) + 1;
}

// The typical white on the page, and the lengths that follow from it.
struct Spacing {
  explicit Spacing(const Bitmap& white) : column(RunModeV(white)), row(RunModeH(white)) {}

  int column;  // along columns: between lines and in letters
  int row;     // along rows: between letters and in them

  int WideLetterGap() const { return std::max(row, 2); }
  int LetterGap() const { return row <= 5 ? row - 1 : row <= 8 ? row - 2 : 7; }
  int WordGap() const { return row == 2 ? 3 : row; }
  int LineGap() const { return column + 1; }
  int TextHeight() const { return 3 * (row + column); }
};

// The page without its strokes, but for what is thin in horizontal direction.
Bitmap PaperOf(const PrepMaskParams& params, const Bitmap& ink) {
  constexpr int kStroke = 3, kRounds = 2;
  const Bitmap bars = MaskAfter(MorphOpenLine, ink, params.Across(kStroke));
  Bitmap strokes = BitmapClone(ink);
  MaskRemove(strokes, MaskReached(bars, ink, kFourConnected, kRounds));
  MaskAdd(strokes, bars);
  return MaskInverse(strokes);
}

// Finds what parts the text of a page, step by step. All images have the size of the ink.
class TextSeparators {
 public:
  TextSeparators(const PrepMaskParams& params, const Bitmap& ink, Bitmap paper,
                 const Bitmap& v_rules, const Bitmap* solid)
      : params_(params),
        ink_(ink),
        paper_(std::move(paper)),
        v_rules_(v_rules),
        solid_(solid),
        gaps_(paper_),
        blocks_((ink.width() + 3) / 4, (ink.height() + 3) / 4) {
    BitmapScaleXY(ink, blocks_, 1, 1);
  }

  const Spacing& spacing() const { return gaps_; }

  // Answers what no text mask may hold.
  Bitmap Find() {
    const Bitmap white = WhiteWithinBlocks();
    SplitByDirection(white);
    const Bitmap loose_gaps = BitmapClone(column_gaps_);
    KeepUnderBlocks(column_gaps_, MaskAfter(MorphDilate, blocks_, StrelHLine(2)));
    CleanLineGaps();
    CleanColumnGaps(loose_gaps);
    return Combine();
  }

 private:
  // White that is taller than a gap between lines, or wide, inside the large blocks of the page.
  Bitmap WhiteWithinBlocks() {
    constexpr int kWide = 30, kGap = 6, kFarGap = 20;
    Bitmap white = MaskAfter(MorphOpenVLine, paper_, 2);
    Bitmap tall = MaskAfter(MorphOpenVLine, white, gaps_.LineGap());
    Bitmap wide = MaskAfter(MorphOpenLine, tall, params_.Across(kWide));
    MorphDilateLine(wide, wide, 3 * gaps_.WordGap());
    MaskAdd(tall, wide);
    MaskKeep(white, tall);

    Bitmap large_blocks((blocks_.width() + 1) / 2, (blocks_.height() + 1) / 2);
    BitmapScale(blocks_, large_blocks, 1);
    MorphCloseLine(blocks_, blocks_, params_.Down(kGap));
    MorphCloseVLine(blocks_, blocks_, params_.Across(kGap));
    MorphCloseLine(large_blocks, large_blocks, params_.Across(kFarGap));
    MorphCloseVLine(large_blocks, large_blocks, params_.Down(kFarGap));
    BitmapCombineScaled(white, large_blocks, 3, 3, RasterOpCode::kAnd);
    return white;
  }

  // White that lies belongs to the gaps between lines, white that stands to those between columns.
  void SplitByDirection(const Bitmap& white) {
    const RunLengthMap heights = BitmapColumnRunLengthMap(white);
    Bitmap open = BitmapClone(white);
    if (solid_ != nullptr) {
      MaskRemove(open, MaskAfter(MorphErodeVLine, *solid_, 2 * gaps_.LineGap() + 1));
    }
    MaskRemove(open, v_rules_);
    const RunLengthMap widths = BitmapRowRunLengthMap(open);
    line_gaps_ = BitmapCloneBlank(white);
    column_gaps_ = BitmapCloneBlank(white);
    RunLengthMapCompareRatio(widths, heights, 10, 8, line_gaps_);
    RunLengthMapCompareRatio(heights, widths, 2, 1, column_gaps_);
    constexpr int kSolidEdge = 5;
    if (solid_ != nullptr) {
      MaskRemove(column_gaps_, MaskAfter(MorphErodeLine, *solid_, params_.Across(kSolidEdge)));
    }
  }

  void CleanLineGaps() {
    constexpr int kBreak = 3, kLeast = 30, kReach = 5;
    MorphCloseLine(line_gaps_, line_gaps_, params_.Across(kBreak));
    MorphOpenLine(line_gaps_, line_gaps_, params_.Across(kLeast));
    MorphOpenVLine(line_gaps_, line_gaps_, 2);
    Bitmap high = MaskAfter(MorphOpenVLine, line_gaps_, gaps_.LineGap());
    MorphDilateLine(high, high, 3 * gaps_.WordGap());
    MaskKeep(high, line_gaps_);
    line_gaps_ =
        MaskAfter(MorphDilate, MaskReached(high, line_gaps_, kHorizontalRun), StrelHLine(kReach));
  }

  // Gaps between columns are as tall as some lines; those between words aren't.
  void CleanColumnGaps(const Bitmap& loose_gaps) {
    const int height = gaps_.TextHeight(), word_gap = gaps_.WordGap();
    Bitmap& gaps = column_gaps_;
    MorphOpenVLine(gaps, gaps, height / 2);
    const Bitmap tall = MaskAfter(MorphOpenVLine, gaps, height);
    MorphOpenLine(gaps, gaps, 2 * word_gap);
    MaskAdd(gaps, tall);

    constexpr int kBeside = 6;
    Bitmap near = BitmapClone(loose_gaps);
    KeepUnderBlocks(near, MaskAfter(MorphDilate, blocks_, StrelHLine(params_.Down(kBeside))));
    MaskAdd(gaps, MaskReached(MaskTall(near, 2, height), near, kVerticalRun));

    const int letter_gap = gaps_.LetterGap(), wide_letter_gap = gaps_.WideLetterGap();
    if (letter_gap < 2) {
      MorphOpenLine(gaps, gaps, wide_letter_gap);
    } else {
      MorphOpenLine(gaps, gaps, letter_gap);
      gaps = MaskReached(MaskAfter(MorphOpenLine, gaps, wide_letter_gap), gaps, kEightConnected);
    }
    MorphCloseVLine(gaps, gaps, gaps_.LineGap());
    const Bitmap closed = MaskAfter(MorphCloseVLine, gaps, 2 * height);
    Bitmap sure = MaskAfter(MorphOpenLine, closed, 2 * word_gap);
    Bitmap narrow = BitmapClone(closed);
    MaskRemove(narrow, sure);
    MaskAdd(sure, MaskTall(narrow, 1, height));
    gaps = MaskReached(sure, gaps, kEightConnected);

    // Within a block, not at its sides.
    constexpr int kFromSide = 20;
    Bitmap inner = BitmapClone(gaps);
    KeepUnderBlocks(inner, MaskAfter(MorphErodeLine, blocks_, params_.Across(kFromSide)));
    inner_gaps_ = MaskReached(MaskTall(inner, 2, height - 3), gaps, kVerticalRun);
  }

  // Takes the gaps together with the white that leads from one to the next.
  Bitmap Combine() {
    constexpr int kReach = 30, kHoleGap = 6;
    const Bitmap strokes = MaskInverse(paper_);
    const Bitmap cores = MaskAfter(MorphErodeVLine, inner_gaps_, 3 * gaps_.LineGap());
    MaskRemove(paper_, cores);
    const Strel reach = StrelHLine(params_.Across(kReach));

    Bitmap ends = BitmapClone(inner_gaps_);
    MaskRemove(ends, MaskAfter(MorphDilate, cores, reach));
    Bitmap links = MaskReached(MaskAfter(MorphDilateVLine, strokes, 3), ends, kFourConnected);

    Bitmap beyond = MaskAfter(MorphDilateVLine, inner_gaps_, 2 * gaps_.LineGap());
    MaskRemove(beyond, MaskAfter(MorphDilate, inner_gaps_, reach));
    Bitmap both = BitmapClone(ends);
    MaskAdd(both, beyond);
    Bitmap extensions = MaskReached(ends, both, kFourConnected);
    MaskKeep(extensions, beyond);
    KeepUnderBlocks(extensions, MaskAfter(MorphErode, blocks_, kStrelBox3x3));
    MaskAdd(links, extensions);

    Bitmap separators = MaskAfter(MorphDilateVLine, MaskReached(links, paper_, kHorizontalRun), 3);
    MaskAdd(separators, MaskAfter(MorphDilate, line_gaps_, StrelHLine(gaps_.WideLetterGap())));
    MaskAdd(separators, column_gaps_);
    MaskRemove(separators, ink_);
    Bitmap holes = BitmapCloneBlank(separators);
    BitmapFillHoles(separators, holes, HoleFill::kFourConnectedInk);
    MaskRemove(holes, separators);
    // Holes with ink are the text itself.
    MaskRemove(holes, MaskReached(ink_, holes, kFourConnected));
    MorphCloseLine(holes, holes, params_.Across(kHoleGap));
    MaskAdd(separators, holes);
    return separators;
  }

  const PrepMaskParams& params_;
  const Bitmap& ink_;
  Bitmap paper_;  // everything but thick strokes
  const Bitmap& v_rules_;
  const Bitmap* const solid_;
  const Spacing gaps_;
  Bitmap blocks_;  // the ink at a quarter of the size, closed
  Bitmap line_gaps_, column_gaps_;
  Bitmap inner_gaps_;  // those of the column gaps that have text on both sides
};

// Parts of the text mask that are made of long strokes when the page is seen from its side: lines
// of text that stand by themselves.
Bitmap LongLines(const PrepMaskParams& params, const PrepBitmaps& bitmaps, int word_gap) {
  constexpr int kLeastHeight = 6, kGreatestWidth = 80, kCore = 20, kNearRule = 3;
  const int stroke = std::max(StrokeHeight(bitmaps.page_level1) - 1, 1);
  const Bitmap turned = BitmapSelectLongRunComponents(
      BitmapRotate90Cw(bitmaps.text_mask), BitmapRotate90Cw(bitmaps.page_level1),
      {.least_mean_run = 90 * stroke,
       .longest_run = 4 * stroke,
       .least_height = params.Across(kLeastHeight),
       .greatest_width = params.Down(kGreatestWidth),
       .connectivity = IpConnectivity::kFour});
  const Bitmap selected = BitmapRotate90Ccw(turned);
  const Bitmap joined = MaskAfter(MorphCloseLine, selected, word_gap);
  Bitmap lines =
      MaskReached(MaskAfter(MorphErodeLine, joined, params.Across(kCore)), joined, kFourConnected);
  MaskRemove(lines, bitmaps.v_rule_mask);
  Bitmap beside_rules = MaskAfter(MorphDilateVLine, bitmaps.h_rule_mask, kNearRule);
  MaskRemove(beside_rules, selected);
  MaskRemove(lines, beside_rules);
  return lines;
}

}  // namespace

int RunModeH(const Bitmap& image) {
  constexpr size_t kLongest = 15;
  std::array<int32_t, kLongest + 1> counts = {}, scores = {};
  BitmapRunHistogram(image, counts, 1, kAllRuns);
  counts[1] = counts[3];
  counts[kLongest] = counts[kLongest - 2];
  for (size_t i = 2; i + 2 <= kLongest; ++i) scores[i] = counts[i - 1] + counts[i] + counts[i + 1];
  return BestLength(scores, 2, kLongest - 2, kLongest);
}

int RunModeV(const Bitmap& image) {
  constexpr size_t kLongest = 18;
  std::array<int32_t, kLongest + 1> counts = {};
  BitmapColumnRunHistogram(image, counts, kAllRuns);
  counts[2] += counts[1] / 10;
  counts[1] = counts[3];
  counts[kLongest] = counts[kLongest - 2];
  IntProfile depths = ProfileValleyDepths(std::span(counts).subspan(1));
  depths.insert(depths.begin(), 0);
  depths[2] = depths[2] * 2 / 3;
  return BestLength(depths, 2, kLongest - 1, kLongest);
}

void TextCandidatesClean(const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  constexpr int kNear = 3, kThick = 2;
  Bitmap& ink = bitmaps.page_level2_text;
  if (!BitmapIsEmpty(bitmaps.h_rule_mask)) {
    RemoveFringe(ink, MaskAfter(MorphOpenVLine, ink, kThick),
                 MaskAfter(MorphDilateVLine, bitmaps.h_rule_mask, kNear));
  }
  if (!BitmapIsEmpty(bitmaps.v_rule_mask)) {
    RemoveFringe(ink, MaskAfter(MorphOpenLine, ink, kThick),
                 MaskAfter(MorphDilate, bitmaps.v_rule_mask, StrelHLine(kNear)));
  }

  constexpr int kLetterGap = 6;
  const int closing_width = params.Across(kLetterGap);
  KeepLinesWithCore(params, bitmaps, closing_width, kStrelBox2x2, ink);
  KeepLinesWithCore(params, bitmaps, 2 * closing_width, kStrelBox3x3, ink);
}

bool TextMaskBuild(const PrepMaskParams& params, SolidRegionsOnPage solid_regions,
                   PrepBitmaps& bitmaps) {
  const Bitmap& ink = bitmaps.page_level2_text;
  const Bitmap &h_rules = bitmaps.h_rule_mask, &v_rules = bitmaps.v_rule_mask;
  if (BitmapIsEmpty(ink)) return false;
  const Bitmap* const solid =
      solid_regions == SolidRegionsOnPage::kSome ? &bitmaps.solid_mask : nullptr;
  TextSeparators separators(params, ink, PaperOf(params, ink), v_rules, solid);
  const Spacing& spacing = separators.spacing();

  constexpr int kLetterGap = 10, kLineGap = 6;
  Bitmap text = MaskAfter(MorphCloseLine, ink,
                          std::max(params.Across(kLetterGap), spacing.WideLetterGap() + 1));
  MorphCloseVLine(text, text, std::max(params.Down(kLineGap), spacing.LineGap()));
  MaskRemove(text, separators.Find());
  Bitmap crossings = BitmapClone(h_rules);
  MaskKeep(crossings, v_rules);
  if (!BitmapIsEmpty(crossings)) MaskRemove(text, h_rules);
  MaskRemove(text, v_rules);
  if (solid != nullptr) MaskRemove(text, *solid);
  bitmaps.text_mask = BitmapCloneBlank(text);
  MorphCompound(text, bitmaps.text_mask, 2, SmoothingGroups::kSecond, 1);
  MaskRemove(bitmaps.text_mask, v_rules);

  bitmaps.text_line_mask = LongLines(params, bitmaps, 4 * spacing.WordGap());
  MaskAdd(bitmaps.text_mask, bitmaps.text_line_mask);
  return true;
}

}  // namespace dorvane
