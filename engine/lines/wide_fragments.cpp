// Text and the bars that touch it: rules, underlines, the edges of tables and boxes. A bar joins a
// whole phrase into one fragment. Two passes take such fragments apart, one over the zone's
// fragments before there are lines, and one over finished lines, which know where an underline is.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <optional>
#include <utility>

#include "engine/lines/bar_cut.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/line_passes.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/run_graph.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

constexpr int32_t kLeastPieceWidth = 3;

// The pieces of a fragment that has been redrawn.
FragmentVector ExtractPieces(const Bitmap& image, const Fragment& whole, const RegionQuery& owner,
                             int32_t least_width) {
  const SpanAllocator allocator{.image = image, .left = whole.box.left, .top = whole.box.top};
  const RegionQuery query{
      .allocator = &allocator, .connectivity = IpConnectivity::kEight, .owner = &owner};
  return RegionQueryExtract(query, FragmentShapes::kAtOnce, [&](Fragment& piece) {
    if (piece.box.Width() < least_width) return ExtractAnswer::kDrop;
    piece.type = FragmentType::kRebuiltPiece;
    piece.is_component = false;
    piece.row_offset = whole.row_offset;
    return ExtractAnswer::kKeep;
  });
}

void FileRuleSegment(const Fragment& bar, const LineBuilder& builder) {
  const FragmentBox& box = bar.box;
  const int32_t width = box.Width();
  const int32_t row = (box.top + box.bottom + 1) / 2;
  const double slope = std::tan(builder.skew * std::numbers::pi / 180);
  const auto rise = static_cast<int32_t>(slope * width / 2);
  RuleSegmentFile({.x0 = box.left,
                   .y0 = row + rise,
                   .x1 = box.right,
                   .y1 = row - rise,
                   .thickness = (static_cast<int32_t>(bar.pixel_count) + width / 2) / width,
                   .zone_id = static_cast<uint16_t>(builder.zone_id)});
}

template <typename List>
void MoveToEnd(FragmentVector& fragments, List& list) {
  list.insert(list.end(), std::make_move_iterator(fragments.begin()),
              std::make_move_iterator(fragments.end()));
}

// False when the fragment is to stay whole. Where the serifs of a word touch, they look like the
// underline of a short one; only its line can tell.
bool SplitWideFragment(LineBuilder& builder, Fragment& fragment, const BarSizes& sizes,
                       RunGraph& graph) {
  const int32_t least_width = std::max(sizes.bar_run, builder.params.x_resolution * 2 / 5);
  if (fragment.box.Width() < least_width || !WideFragmentHasBar(fragment, sizes) ||
      !WideFragmentAnalyse(fragment, sizes, graph)) {
    return false;
  }
  FragmentVector bars = RunListExtract(RunGraphShape(graph, RunLabel::kBar), builder.query);
  if (bars.empty()) return false;
  FragmentVector text =
      ExtractPieces(CutBarsOut(fragment, bars), fragment, builder.query, kLeastPieceWidth);
  for (const SmartFragmentPointer& bar : bars) FileRuleSegment(*bar, builder);
  MoveToEnd(bars, builder.rules);
  MoveToEnd(text, builder.working);
  return true;
}

// A frame, or the grid of a table: little ink, in few strokes, that reaches around text. Where the
// page lies straight its rules are no part of the zone; those that are askew have to be told by
// this.
bool IsFrame(const Fragment& fragment, const FragmentList& others, const LineBuildParams& params) {
  constexpr int kFewestInside = 5;
  constexpr int kStrokesPerInch = 5;  // across; lines of text that run together have more
  const FragmentBox& box = fragment.box;
  const int64_t area = int64_t{box.Width()} * box.Height();
  if (box.Width() < params.x_resolution || box.Height() < params.y_resolution / 4 ||
      int64_t{fragment.pixel_count} * 10 > area ||
      int64_t{fragment.run_count} * params.x_resolution > kStrokesPerInch * area) {
    return false;
  }
  int inside = 0;
  for (const SmartFragmentPointer& other : others) {
    const FragmentBox& part = other->box;
    inside += box.left < part.left && part.right < box.right && box.top < part.top &&
              part.bottom < box.bottom && part.Height() >= params.min_text_height;
    if (inside >= kFewestInside) return true;
  }
  return false;
}

void TakeFramesOut(LineBuilder& builder) {
  for (auto next = builder.working.begin(); next != builder.working.end();) {
    const auto fragment = next++;
    if (!IsFrame(**fragment, builder.working, builder.params)) continue;
    builder.rules.splice(builder.rules.end(), builder.working, fragment);
  }
}

// How an underline of a line looks.
struct UnderlineSizes {
  RowRange rows = {};       // where it lies
  int32_t least_width = 0;  // of the whole bar,
  int32_t least_run = 0;    // and of each of its runs
  int32_t piece_width = 0;  // the most that is asked of a piece of text
  int32_t reach = 0;        // the row that it must reach
  int32_t flatness = 20;    // how much wider than high it is
};

// Adds what is left of the letters to `pieces` and the bars to the line's rules. False when there
// is no underline in the fragment.
bool UnderlineSplitFragment(const LineBuilder& builder, Fragment& fragment,
                            const UnderlineSizes& sizes, FragmentList& pieces,
                            FragmentList& rules) {
  const int64_t x_resolution = builder.params.x_resolution;
  const int64_t y_resolution = builder.params.y_resolution;
  const double slope = std::abs(std::tan(builder.skew * std::numbers::pi / 180));
  FragmentVector bars = FragmentExtractLongRuns(fragment, sizes.rows, sizes.least_run);
  std::erase_if(bars, [&](const SmartFragmentPointer& bar) {
    const int32_t width = bar->box.Width();
    const int32_t height = bar->box.Height() - static_cast<int32_t>(slope * width);
    return width < sizes.least_width || bar->box.bottom < sizes.reach ||
           width * y_resolution < height * x_resolution * sizes.flatness;
  });
  if (bars.empty()) return false;

  double thickness = 0;
  for (const SmartFragmentPointer& bar : bars) {
    thickness += static_cast<double>(bar->pixel_count) / bar->box.Width();
  }
  const int gap = static_cast<int>(thickness / static_cast<double>(bars.size()) + 2.0);

  FragmentVector found = ExtractPieces(CutBarsOut(fragment, bars), fragment, builder.query,
                                       std::min(sizes.piece_width, gap - 1));
  MoveToEnd(found, pieces);
  MoveToEnd(bars, rules);
  return true;
}

// The letters whose middle lies within the columns of a fragment of their line, and that end above
// its foot: a g reaches through its underline.
struct LettersAlong {
  void Add(const FragmentBox& letter) {
    ++count;
    left = std::min(left, letter.left);
    right = std::max(right, letter.right);
    highest_foot = std::min(highest_foot, letter.bottom);
    lowest_foot = std::max(lowest_foot, letter.bottom);
  }

  int count = 0;
  int32_t left = INT32_MAX, right = INT32_MIN;
  int32_t highest_foot = INT32_MAX, lowest_foot = INT32_MIN;
};

LettersAlong FindLettersAlong(const FragmentList& line, FragmentList::const_iterator place,
                              int32_t least_height) {
  const FragmentBox& box = (*place)->box;
  LettersAlong letters;
  const auto add = [&](const FragmentBox& other) {
    const int32_t middle = other.MiddleX();
    if (middle < box.left || middle > box.right) return false;
    if (other.Height() >= least_height && other.bottom < box.bottom) letters.Add(other);
    return true;
  };
  for (auto next = std::next(place); next != line.end() && add((*next)->box);) ++next;
  for (auto next = place; next != line.begin() && add((*std::prev(next))->box);) --next;
  return letters;
}

// The baseline is that of the middle of the line; skewed text stands elsewhere towards the ends.
int32_t BaselineAt(const LineBuilder& builder, const LineRecord& line, int32_t column) {
  const double slope = std::tan(builder.skew * std::numbers::pi / 180);
  const int32_t middle = line.box.MiddleX();
  return line.references.baseline + static_cast<int32_t>(slope * (middle - column));
}

// In a row of underlined numbers most fragments end at their underlines, and so do the references
// of the line. Its letters that stand alone know better.
struct LetterReferences {
  int32_t height;
  int32_t baseline_step;  // from the line's baseline, 0 or upwards
};

LetterReferences ReferencesOfLetters(const LineBuilder& builder, const LineRecord& line,
                                     int32_t widest_letter) {
  constexpr size_t kFewest = 3;
  const int32_t x_height = line.references.x_height;
  EngineVector<int32_t> heights, steps;
  for (const SmartFragmentPointer& fragment : line.main) {
    const FragmentBox& box = fragment->box;
    if (box.Width() >= widest_letter || 2 * box.Height() < x_height) continue;
    heights.push_back(box.Height());
    steps.push_back(box.bottom - BaselineAt(builder, line, box.MiddleX()));
  }
  if (steps.size() < kFewest) return {x_height, 0};
  return {std::min(Median(heights), x_height), std::min(Median(steps), 0)};
}

// The underline of a short word is no wider than a letter may be. It is known by the letters that
// stand on it, at least two, and by the flat foot that it gives to those it touches. When it
// touches them all, it's what lies below the baseline all along a fragment too wide for a letter.
std::optional<UnderlineSizes> FindShortUnderline(const LineBuilder& builder, const LineRecord& line,
                                                 FragmentList::const_iterator place,
                                                 int32_t letter_width) {
  const int32_t x_height = line.references.x_height;
  const FragmentBox& box = (*place)->box;
  UnderlineSizes sizes = {.least_run = letter_width, .piece_width = x_height / 6, .flatness = 6};
  const LettersAlong letters = FindLettersAlong(line.main, place, x_height / 2);
  if (letters.count >= 2 && letters.lowest_foot - letters.highest_foot <= x_height / 4) {
    sizes.rows = {letters.highest_foot + 1, box.bottom};
    sizes.least_width = (letters.right - letters.left) * 3 / 4;
    return sizes;
  }
  const int32_t widest_letter = letter_width * 3 / 2;
  if (box.Width() < widest_letter) return std::nullopt;
  const LetterReferences references = ReferencesOfLetters(builder, line, widest_letter);
  if (box.Height() < references.height) return std::nullopt;
  const int32_t baseline = BaselineAt(builder, line, box.MiddleX()) + references.baseline_step;
  sizes.rows = {baseline - x_height / 4, box.bottom};
  sizes.reach = baseline + std::max(x_height / 16, 1);
  sizes.least_width = box.Width() * 3 / 4;
  return sizes;
}

void LineShortUnderlineSplit(const LineBuilder& builder, LineRecord& line) {
  const int32_t letter_width =
      builder.params.x_resolution * line.references.x_height / builder.params.y_resolution;
  if (letter_width < kLeastPieceWidth) return;
  FragmentList pieces;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    Fragment& fragment = **place;
    if (fragment.box.Width() < letter_width) continue;
    const auto sizes = FindShortUnderline(builder, line, place, letter_width);
    FragmentList bars;
    if (!sizes || !UnderlineSplitFragment(builder, fragment, *sizes, pieces, bars)) continue;
    for (const SmartFragmentPointer& bar : bars) FileRuleSegment(*bar, builder);
    line.rules.splice(line.rules.end(), bars);
    line.main.erase(place);
  }
  if (pieces.empty()) return;
  line.main.splice(line.main.end(), pieces);
  FragmentListSortByLeft(line.main);
}

void LineUnderlineSplit(const LineBuilder& builder, LineRecord& line) {
  constexpr int64_t kLargestArea = 2'000'000;
  const int32_t x_resolution = builder.params.x_resolution;
  const int32_t y_resolution = builder.params.y_resolution;
  const LineReferences& references = line.references;
  const int32_t x_height = references.x_height;
  const UnderlineSizes sizes = {
      .rows = {references.top, references.bottom},
      .least_width = std::max(x_resolution, x_resolution * x_height * 5 / y_resolution),
      .least_run = x_resolution * x_height / y_resolution,
      .piece_width = x_height / 6};

  FragmentList pieces;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    Fragment& fragment = **place;
    const int64_t width = fragment.box.Width();
    const int64_t height = fragment.box.Height();
    UnderlineSizes own = sizes;
    own.rows.top = std::min(BaselineAt(builder, line, fragment.box.left),
                            BaselineAt(builder, line, fragment.box.right)) -
                   x_height / 3;
    if (width > sizes.least_width && width * y_resolution > height * x_resolution * 4 &&
        width * height < kLargestArea &&
        UnderlineSplitFragment(builder, fragment, own, pieces, line.rules)) {
      line.main.erase(place);
    }
  }
  if (pieces.empty()) return;
  line.main.splice(line.main.end(), pieces);
  FragmentListSortByLeft(line.main);
}

// Underlines stop before a g and go on behind it. What is left over of them between two such
// letters may be shorter than any underline, but it lies in the rows of the piece beside it.
void LineTakeUnderlineRests(const LineBuilder& builder, LineRecord& line) {
  const int32_t widest_gap =
      2 * builder.params.x_resolution * line.references.x_height / builder.params.y_resolution;
  const auto continues = [&](const FragmentBox& rest, const FragmentBox& bar) {
    const int32_t gap = std::max(rest.left - bar.right, bar.left - rest.right);
    return 0 < gap && gap <= widest_gap && std::abs(rest.top - bar.top) <= 1 &&
           std::abs(rest.bottom - bar.bottom) <= 1;
  };
  const auto is_rest = [&](const SmartFragmentPointer& fragment) {
    return std::ranges::any_of(line.rules, [&](const SmartFragmentPointer& bar) {
      return continues(fragment->box, bar->box);
    });
  };
  for (auto rest = std::ranges::find_if(line.main, is_rest); rest != line.main.end();
       rest = std::ranges::find_if(line.main, is_rest)) {
    FileRuleSegment(**rest, builder);
    line.rules.splice(line.rules.end(), line.main, rest);
  }
}

}  // namespace

void WideFragmentPass(LineBuilder& builder) {
  const BarSizes sizes = BarSizesFor(builder.params.y_resolution);
  RunGraph graph;
  for (SmartFragmentPointer& place : builder.source) {
    SmartFragmentPointer fragment = std::move(place);
    if (!SplitWideFragment(builder, *fragment, sizes, graph)) {
      builder.working.push_back(std::move(fragment));
    }
  }
  builder.source.clear();
  TakeFramesOut(builder);
}

void LineUnderlinePass(LineBuilder& builder) {
  for (LineRecord& line : builder.lines) {
    LineUnderlineSplit(builder, line);
    LineShortUnderlineSplit(builder, line);
    LineTakeUnderlineRests(builder, line);
  }
}

}  // namespace dorvane
