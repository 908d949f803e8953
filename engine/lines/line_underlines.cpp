// Underlines join the letters of a word, or of a whole phrase, into one fragment. Finished lines
// know where theirs are, and take such fragments apart.
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "engine/fragments/fragment_shape.h"
#include "engine/lines/bar_cut.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/letters_by_column.h"
#include "engine/lines/line_passes.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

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
bool UnderlineSplitFragment(const LineBuilder& builder, Fragment& fragment, const LetterFeet& feet,
                            const UnderlineSizes& sizes, FragmentList& pieces,
                            FragmentList& rules) {
  const int64_t x_resolution = builder.params.x_resolution;
  const int64_t y_resolution = builder.params.y_resolution;
  FragmentVector bars = FragmentExtractLongRuns(fragment, sizes.rows, sizes.least_run);
  std::erase_if(bars, [&](const SmartFragmentPointer& bar) {
    const int32_t width = bar->box.Width();
    const int32_t rise =
        std::abs(builder.course.At(bar->box.right) - builder.course.At(bar->box.left));
    const int32_t height = bar->box.Height() - rise;
    return width < sizes.least_width || bar->box.bottom < sizes.reach ||
           width * y_resolution < height * x_resolution * sizes.flatness;
  });
  if (bars.empty()) return false;

  double thickness = 0;
  for (const SmartFragmentPointer& bar : bars) {
    thickness += static_cast<double>(bar->pixel_count) / bar->box.Width();
  }
  const int gap = static_cast<int>(thickness / static_cast<double>(bars.size()) + 2.0);

  const int32_t least_width = std::min(sizes.piece_width, gap - 1);
  std::ranges::move(TextWithoutBars(fragment, bars, feet, builder.query, least_width),
                    std::back_inserter(pieces));
  std::ranges::move(bars, std::back_inserter(rules));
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

// The baseline is that of the middle of the line; text that doesn't run level stands elsewhere
// towards the ends.
int32_t BaselineAt(const LineBuilder& builder, const LineRecord& line, int32_t column) {
  const LevelShift& course = builder.course;
  return line.references.baseline + course.At(line.box.MiddleX()) - course.At(column);
}

// An initial does, and has bars of its own there. Underlines lie closer to their letters.
bool ReachesLineBelow(const LineBuilder& builder, const LineRecord& line, const FragmentBox& box) {
  return box.bottom > BaselineAt(builder, line, box.MiddleX()) + line.references.x_height;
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

// The row on which the letters around a fragment stand. The course of a line may miss its ends by a
// pixel or two, and serifs that have grown together would lie below the baseline.
std::optional<int32_t> FootOfLettersAround(const LineBuilder& builder, const FragmentList& line,
                                           FragmentList::const_iterator place,
                                           int32_t widest_letter, int32_t least_height) {
  constexpr size_t kFewest = 3;
  const FragmentBox& box = (*place)->box;
  const int32_t reach = builder.params.x_resolution;
  EngineVector<int32_t> feet;
  const auto add = [&](const FragmentBox& other) {
    if (other.left > box.right + reach || other.right < box.left - reach) return false;
    if (other.Width() < widest_letter && other.Height() >= least_height) {
      feet.push_back(other.bottom + builder.course.At(other.MiddleX()));
    }
    return true;
  };
  for (auto next = std::next(place); next != line.end() && add((*next)->box);) ++next;
  for (auto next = place; next != line.begin() && add((*std::prev(next))->box);) --next;
  if (feet.size() < kFewest) return std::nullopt;
  return Median(feet) - builder.course.At(box.MiddleX());
}

// The underline of a short word is no wider than a letter may be. It is known by the letters that
// stand on it, at least two, and by the flat foot that it gives to those it touches. When it
// touches them all, it's what lies below the baseline all along a fragment too wide for a letter.
std::optional<UnderlineSizes> FindShortUnderline(const LineBuilder& builder, const LineRecord& line,
                                                 FragmentList::const_iterator place,
                                                 int32_t letter_width,
                                                 std::optional<LetterReferences>& references) {
  const int32_t x_height = line.references.x_height;
  const FragmentBox& box = (*place)->box;
  UnderlineSizes sizes = {.least_run = letter_width, .piece_width = x_height / 6, .flatness = 6};
  const LettersAlong letters = FindLettersAlong(line.main, place, x_height / 2);
  if (letters.count >= 2 && letters.lowest_foot - letters.highest_foot <= x_height / 4) {
    sizes.rows = {letters.highest_foot + 1, box.bottom};
    sizes.least_width = (letters.right - letters.left) * 3 / 4;
    return sizes;
  }
  // No word is so high with its underline, nor one that is hardly wider than a letter. It's the bar
  // of a large 4, as of a price beside its goods.
  const int32_t highest = box.Width() < box.Height() ? 2 * x_height : x_height * 5 / 2;
  if (box.Height() > highest) return std::nullopt;
  const int32_t widest_letter = letter_width * 3 / 2;
  if (box.Width() < widest_letter) return std::nullopt;
  if (!references) references = ReferencesOfLetters(builder, line, widest_letter);
  const auto [height, baseline_step] = *references;
  if (box.Height() < height) return std::nullopt;
  int32_t baseline = BaselineAt(builder, line, box.MiddleX()) + baseline_step;
  if (const auto foot =
          FootOfLettersAround(builder, line.main, place, widest_letter, x_height / 2)) {
    baseline = std::max(baseline, *foot);
  }
  sizes.rows = {baseline - x_height / 4, box.bottom};
  sizes.reach = baseline + std::max(x_height / 16, 1);
  sizes.least_width = box.Width() * 3 / 4;
  return sizes;
}

// The widest stretch of columns that have ink in these rows alone.
int32_t WidestStretchWithin(Fragment& fragment, const RowRange& rows) {
  const FragmentBox& box = fragment.box;
  EngineVector<bool> has_other(static_cast<size_t>(box.Width()));
  const RunShape& shape = FragmentGetShape(fragment);
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    if (rows.top <= y && y <= rows.bottom) continue;
    for (const ShapeRun& run : shape.Row(y)) {
      const auto first = has_other.begin() + (run.first - box.left);
      std::fill(first, first + (run.last - run.first + 1), true);
    }
  }
  int32_t widest = 0, width = 0;
  for (const bool is_other : has_other) {
    width = is_other ? 0 : width + 1;
    widest = std::max(widest, width);
  }
  return widest;
}

// A price that no longer holds is struck out. The stroke joins all its figures, halfway up, and
// sticks out at both ends. In coarse print, the bars of letters that touch may look the same. So do
// those of "4–4", but the dash has nothing above it, and is wider than a blank or a point.
std::optional<UnderlineSizes> FindShortStrike(const LineBuilder& builder, const LineRecord& line,
                                              Fragment& fragment) {
  constexpr int32_t kCoarse = 18;
  const FragmentBox& box = fragment.box;
  const int32_t x_height = line.references.x_height;
  if (x_height < kCoarse || box.Height() < x_height || 4 * box.Width() < 7 * box.Height()) {
    return std::nullopt;
  }
  const int32_t baseline = BaselineAt(builder, line, box.MiddleX());
  const RowRange rows = {baseline - x_height * 3 / 4, baseline - x_height / 4};
  if (WidestStretchWithin(fragment, rows) > x_height) return std::nullopt;
  return UnderlineSizes{.rows = rows,
                        .least_width = box.Width(),
                        .least_run = box.Width() * 3 / 4,
                        .piece_width = x_height / 6,
                        .flatness = 10};
}

void LineShortUnderlineSplit(LineBuilder& builder, LineRecord& line) {
  const int32_t letter_width =
      builder.params.x_resolution * line.references.x_height / builder.params.y_resolution;
  constexpr int32_t kNarrowestLetter = 3;
  if (letter_width < kNarrowestLetter) return;
  const LetterFeet feet(builder, line.main);
  FragmentList pieces;
  std::optional<LetterReferences> references;  // of the letters that are left
  bool is_initial = true;                      // or a number set like one
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    Fragment& fragment = **place;
    is_initial = is_initial && ReachesLineBelow(builder, line, fragment.box);
    if (is_initial || fragment.box.Width() < letter_width) continue;
    FragmentList bars;
    const auto is_split = [&](const std::optional<UnderlineSizes>& sizes) {
      return sizes && UnderlineSplitFragment(builder, fragment, feet, *sizes, pieces, bars);
    };
    if (!is_split(FindShortUnderline(builder, line, place, letter_width, references)) &&
        !is_split(FindShortStrike(builder, line, fragment))) {
      continue;
    }
    for (const SmartFragmentPointer& bar : bars) NoteAsRule(*bar, builder);
    line.rules.splice(line.rules.end(), bars);
    line.main.erase(place);
    references.reset();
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

  const LetterFeet feet(builder, line.main);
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
        UnderlineSplitFragment(builder, fragment, feet, own, pieces, line.rules)) {
      line.main.erase(place);
    }
  }
  if (pieces.empty()) return;
  line.main.splice(line.main.end(), pieces);
  FragmentListSortByLeft(line.main);
}

// --- Underlines of typewriters ---

// A typewriter makes an underline stroke by stroke, one for each character. They may not meet, but
// touch the letters above them.
class UnderlineStrokes {
 public:
  UnderlineStrokes(LineBuilder& builder, LineRecord& line)
      : builder_(builder), line_(line), tolerance_(StrayRows(line)) {}

  void Take() {
    if (!Measure()) return;
    FindStretches();
    if (!stretches_.empty()) CutStretches();
  }

  // How far strokes stray from their row.
  static int32_t StrayRows(const LineRecord& line) {
    return std::max(line.references.x_height / 8, 1);
  }

 private:
  bool IsLetter(const FragmentBox& box) const {
    return 2 * box.Height() >= line_.references.x_height;
  }

  // The bars of "±" and "≤" stand on the baseline, where letters do that have a stroke below them,
  // and are as wide as what they carry.
  bool IsFootOfSign(const FragmentBox& box, const LettersAlong& letters) const {
    return letters.count == 1 && std::abs(letters.left - box.left) <= tolerance_ &&
           std::abs(letters.right - box.right) <= tolerance_ &&
           letters.lowest_foot < BaselineAt(builder_, line_, box.MiddleX()) - tolerance_;
  }

  // Strokes show alone below blanks and some letters. False without any.
  bool Measure() {
    constexpr int32_t kFlatness = 3;
    EngineVector<int32_t> letter_widths, tops, bottoms, widths;
    for (const SmartFragmentPointer& fragment : line_.main) {
      if (IsLetter(fragment->box)) letter_widths.push_back(fragment->box.Width());
    }
    if (letter_widths.empty()) return false;
    const int32_t letter_width = Median(letter_widths);
    for (auto place = line_.main.begin(); place != line_.main.end(); ++place) {
      const FragmentBox& box = (*place)->box;
      const int32_t middle = box.MiddleX();
      if (IsLetter(box) || box.Width() < kFlatness * box.Height() ||
          4 * box.Width() < 3 * letter_width || box.Width() > 2 * letter_width ||
          box.bottom < BaselineAt(builder_, line_, middle) - tolerance_) {
        continue;
      }
      const LettersAlong letters =
          FindLettersAlong(line_.main, place, line_.references.x_height / 2);
      if (letters.count > 0 && letters.lowest_foot >= box.top) continue;
      if (IsFootOfSign(box, letters)) continue;
      const int32_t level = builder_.course.At(middle);
      tops.push_back(box.top + level);
      bottoms.push_back(box.bottom + level);
      widths.push_back(box.Width());
    }
    if (tops.empty()) return false;
    rows_ = {Median(tops), Median(bottoms)};
    least_run_ = Median(widths) * 3 / 4;
    return true;
  }

  RowRange RowsAt(int32_t column) const {
    const int32_t level = builder_.course.At(column);
    return {rows_.top - level, rows_.bottom - level};
  }

  bool IsStroke(const FragmentBox& box) const {
    const RowRange rows = RowsAt(box.MiddleX());
    return box.Width() > 2 * box.Height() && std::abs(box.top - rows.top) <= tolerance_ &&
           std::abs(box.bottom - rows.bottom) <= tolerance_;
  }

  // Whether the letter has grown together with its stroke.
  bool HoldsStroke(Fragment& letter) const {
    const RowRange rows = RowsAt(letter.box.MiddleX());
    return letter.box.bottom >= rows.bottom - tolerance_ &&
           !FragmentExtractLongRuns(letter, rows, least_run_).empty();
  }

  // Nearly all letters of an underlined phrase have a stroke. Elsewhere, an i has a foot like one.
  void FindStretches() {
    constexpr int kFewest = 3, kMostMissing = 4;  // one of so many
    ShapeRun stretch = {};
    int strokes = 0, missing = 0, missing_last = 0;
    const auto end_stretch = [&] {
      missing -= missing_last;
      if (strokes >= kFewest && kMostMissing * missing <= strokes) stretches_.push_back(stretch);
      strokes = missing = missing_last = 0;
    };
    LettersByColumn free_strokes;
    for (const SmartFragmentPointer& fragment : line_.main) {
      if (IsStroke(fragment->box)) free_strokes.Add(*fragment);
    }
    for (auto place = line_.main.begin(); place != line_.main.end(); ++place) {
      const FragmentBox& box = (*place)->box;
      if (!IsLetter(box)) continue;
      const int32_t middle = box.MiddleX(), width = box.Width();
      const auto is_own = [=](const Fragment& stroke) {
        return std::abs(stroke.box.MiddleX() - middle) < width;
      };
      if (free_strokes.AnyOf(middle - width, middle + width, is_own) || HoldsStroke(**place)) {
        if (strokes++ == 0) stretch.first = box.left;
        stretch.last = box.right;
        missing_last = 0;
      } else if (strokes > 0) {
        ++missing;
        if (++missing_last == 2) end_stretch();
      }
    }
    end_stretch();
  }

  bool IsInStretch(const FragmentBox& box) const {
    const int32_t margin = 2 * least_run_;  // a full stop has a stroke, too
    return std::ranges::any_of(stretches_, [&](const ShapeRun& stretch) {
      return box.MiddleX() >= stretch.first - margin && box.MiddleX() <= stretch.last + margin;
    });
  }

  void CutStretches() {
    UnderlineSizes sizes = {.least_width = least_run_,
                            .least_run = least_run_,
                            .piece_width = line_.references.x_height / 6,
                            .flatness = 3};
    FragmentVector free_letters;
    std::ranges::copy_if(line_.main, std::back_inserter(free_letters), [&](const auto& fragment) {
      return fragment->box.bottom < RowsAt(fragment->box.MiddleX()).top;
    });
    const LetterFeet feet(builder_, free_letters);
    FragmentList pieces, bars;
    for (auto next = line_.main.begin(); next != line_.main.end();) {
      const auto place = next++;
      const FragmentBox& box = (*place)->box;
      if (!IsInStretch(box)) continue;
      if (IsStroke(box)) {
        bars.splice(bars.end(), line_.main, place);
        continue;
      }
      // A letter that stands on its stroke shows where it ends.
      const RowRange rows = RowsAt(box.MiddleX());
      const int32_t stray = box.bottom - rows.bottom;
      const int32_t shift = std::abs(stray) <= tolerance_ ? stray : 0;
      sizes.rows = {rows.top + shift, rows.bottom + shift};
      if (UnderlineSplitFragment(builder_, **place, feet, sizes, pieces, bars)) {
        line_.main.erase(place);
      }
    }
    for (const SmartFragmentPointer& bar : bars) NoteAsRule(*bar, builder_);
    line_.rules.splice(line_.rules.end(), bars);
    line_.main.splice(line_.main.end(), pieces);
    FragmentListSortByLeft(line_.main);
  }

  LineBuilder& builder_;
  LineRecord& line_;
  const int32_t tolerance_;
  RowRange rows_;  // of the middle stroke, where the line runs level
  int32_t least_run_ = 0;
  EngineVector<ShapeRun> stretches_;  // of underlined letters
};

// --- Rests ---

// Underlines stop before a g and go on behind it. What is left over of them between two such
// letters may be shorter than any underline, but it lies in the rows of the piece beside it. The
// dots of a colon before a blank to be filled in may do so, too, but they stand on the baseline.
void LineTakeUnderlineRests(LineBuilder& builder, LineRecord& line) {
  const int32_t widest_gap =
      2 * builder.params.x_resolution * line.references.x_height / builder.params.y_resolution;
  const int32_t tolerance = UnderlineStrokes::StrayRows(line);
  const auto continues = [&](const FragmentBox& rest, const FragmentBox& bar) {
    const int32_t gap = std::max(rest.left - bar.right, bar.left - rest.right);
    return 0 < gap && gap <= widest_gap && StandAlike(rest, bar, tolerance);
  };
  const auto is_rest = [&](const SmartFragmentPointer& fragment) {
    const FragmentBox& box = fragment->box;
    const bool is_dot = box.Width() <= 2 * box.Height() &&
                        box.MiddleY() <= BaselineAt(builder, line, box.MiddleX());
    if (is_dot) return false;
    return std::ranges::any_of(
        line.rules, [&](const SmartFragmentPointer& bar) { return continues(box, bar->box); });
  };
  for (auto rest = std::ranges::find_if(line.main, is_rest); rest != line.main.end();
       rest = std::ranges::find_if(line.main, is_rest)) {
    NoteAsRule(**rest, builder);
    line.rules.splice(line.rules.end(), line.main, rest);
  }
}

}  // namespace

void LineUnderlinePass(LineBuilder& builder) {
  for (LineRecord& line : builder.lines) {
    LineUnderlineSplit(builder, line);
    LineShortUnderlineSplit(builder, line);
    UnderlineStrokes(builder, line).Take();
    LineTakeUnderlineRests(builder, line);
  }
}

}  // namespace dorvane
