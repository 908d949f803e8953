// Underlines join the letters of a word, or of a whole phrase, into one fragment. Finished lines
// know where theirs are, and take such fragments apart.
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "engine/lines/bar_cut.h"
#include "engine/lines/fragment_split.h"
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
  constexpr int32_t kNarrowestLetter = 3;
  if (letter_width < kNarrowestLetter) return;
  const LetterFeet feet(builder, line.main);
  FragmentList pieces;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    Fragment& fragment = **place;
    if (fragment.box.Width() < letter_width) continue;
    const auto sizes = FindShortUnderline(builder, line, place, letter_width);
    FragmentList bars;
    if (!sizes || !UnderlineSplitFragment(builder, fragment, feet, *sizes, pieces, bars)) continue;
    for (const SmartFragmentPointer& bar : bars) FileAsRule(*bar, builder);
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

// A typewriter makes an underline stroke by stroke, one below each letter, and they may not meet.
struct UnderlineStrokes {
  // The middle one, where the line runs level.
  int32_t top = 0, bottom = 0;
  int32_t width = 0;
};

// None where fewer than three letters have a stroke of their own.
std::optional<UnderlineStrokes> FindUnderlineStrokes(const LineBuilder& builder,
                                                     const LineRecord& line) {
  constexpr size_t kFewest = 3;
  constexpr int32_t kFlatness = 3;
  const int32_t x_height = line.references.x_height;
  EngineVector<int32_t> tops, bottoms, widths;
  for (auto place = line.main.begin(); place != line.main.end(); ++place) {
    const FragmentBox& box = (*place)->box;
    if (box.Width() < kFlatness * box.Height() || box.Width() > 2 * x_height) continue;
    const LettersAlong letters = FindLettersAlong(line.main, place, x_height / 2);
    if (letters.count == 0 || letters.lowest_foot >= box.top) continue;
    const int32_t level = builder.course.At(box.MiddleX());
    tops.push_back(box.top + level);
    bottoms.push_back(box.bottom + level);
    widths.push_back(box.Width());
  }
  if (tops.size() < kFewest) return std::nullopt;
  return UnderlineStrokes{Median(tops), Median(bottoms), Median(widths)};
}

void LineTakeUnderlineStrokes(const LineBuilder& builder, LineRecord& line) {
  const std::optional<UnderlineStrokes> strokes = FindUnderlineStrokes(builder, line);
  if (!strokes) return;
  const int32_t tolerance = std::max(line.references.x_height / 8, 1);
  UnderlineSizes sizes = {.least_width = strokes->width * 3 / 4,
                          .least_run = strokes->width * 3 / 4,
                          .piece_width = line.references.x_height / 6,
                          .flatness = 3};
  FragmentVector free_letters;
  std::ranges::copy_if(line.main, std::back_inserter(free_letters), [&](const auto& fragment) {
    const FragmentBox& box = fragment->box;
    return box.bottom + builder.course.At(box.MiddleX()) < strokes->top;
  });
  const LetterFeet feet(builder, free_letters);
  FragmentList pieces, bars;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    const FragmentBox& box = (*place)->box;
    const int32_t level = builder.course.At(box.MiddleX());
    sizes.rows = {strokes->top - tolerance - level, strokes->bottom + tolerance - level};
    sizes.reach = strokes->top - level;
    if (box.top >= sizes.rows.top && box.bottom <= sizes.rows.bottom) {
      bars.splice(bars.end(), line.main, place);
    } else if (UnderlineSplitFragment(builder, **place, feet, sizes, pieces, bars)) {
      line.main.erase(place);
    }
  }
  for (const SmartFragmentPointer& bar : bars) FileAsRule(*bar, builder);
  line.rules.splice(line.rules.end(), bars);
  line.main.splice(line.main.end(), pieces);
  FragmentListSortByLeft(line.main);
}

// Underlines stop before a g and go on behind it. What is left over of them between two such
// letters may be shorter than any underline, but it lies in the rows of the piece beside it.
void LineTakeUnderlineRests(const LineBuilder& builder, LineRecord& line) {
  const int32_t widest_gap =
      2 * builder.params.x_resolution * line.references.x_height / builder.params.y_resolution;
  const int32_t tolerance = std::max(line.references.x_height / 8, 1);
  const auto continues = [&](const FragmentBox& rest, const FragmentBox& bar) {
    const int32_t gap = std::max(rest.left - bar.right, bar.left - rest.right);
    return 0 < gap && gap <= widest_gap && std::abs(rest.top - bar.top) <= tolerance &&
           std::abs(rest.bottom - bar.bottom) <= tolerance;
  };
  const auto is_rest = [&](const SmartFragmentPointer& fragment) {
    return std::ranges::any_of(line.rules, [&](const SmartFragmentPointer& bar) {
      return continues(fragment->box, bar->box);
    });
  };
  for (auto rest = std::ranges::find_if(line.main, is_rest); rest != line.main.end();
       rest = std::ranges::find_if(line.main, is_rest)) {
    FileAsRule(**rest, builder);
    line.rules.splice(line.rules.end(), line.main, rest);
  }
}

}  // namespace

void LineUnderlinePass(LineBuilder& builder) {
  for (LineRecord& line : builder.lines) {
    LineUnderlineSplit(builder, line);
    LineShortUnderlineSplit(builder, line);
    LineTakeUnderlineStrokes(builder, line);
    LineTakeUnderlineRests(builder, line);
  }
}

}  // namespace dorvane
