// Small fragments: dots, accents, punctuation, and noise that looks like them. They are too small
// to say where a line is, so they are placed when the lines are known, and sorted out step by step.
#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "engine/lines/bar_cut.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/letters_by_column.h"
#include "engine/lines/line_grouping.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_passes.h"
#include "engine/lines/worn_dot.h"

namespace dorvane {
namespace {

constexpr int32_t kAccentReach = 2;  // rows that an accent may stand outside of its line's claim

bool StandsOverAny(const Fragment& accent, const LettersByColumn& letters) {
  const FragmentBox& box = accent.box;
  return letters.AnyOf(box.left, box.left, [&box](const Fragment& letter) {
    return letter.box.left <= box.left && box.right <= box.Across() / 2 + letter.box.right;
  });
}

struct Place {
  explicit Place(LineRecord& l) : line(&l), letters(l.main) {}

  FragmentList* TakeAsText(const Fragment& fragment) {
    letters.Add(fragment);
    return &line->main;
  }

  LineRecord* line;
  LettersByColumn letters;
};

// Underscores reach as far down as the next line may begin. They have places of their own right
// beside letters of their line, and hardly reach below these, while rules go on there.
bool IsUnderscoreOf(const LettersByColumn& line, const Fragment& fragment) {
  constexpr int32_t kFlatness = 4;
  const FragmentBox& box = fragment.box;
  if (box.Width() < kFlatness * box.Height()) return false;
  const auto is_within = [&box](const Fragment& letter, int32_t gap) {
    return std::max(letter.box.left - box.right, box.left - letter.box.right) <= gap;
  };
  const int32_t near = box.Width() / 4;
  return line.AnyOf(box.left - near, box.right + near, [&](const Fragment& letter) {
    return is_within(letter, near);
  }) && !line.AnyOf(box.left, box.right, [&](const Fragment& letter) {
    return is_within(letter, -near / 2);
  });
}

// Close behind a letter and on its baseline. The arm of a 7 may reach over it.
bool IsFullStopOf(const LettersByColumn& line, const Fragment& dot) {
  if (dot.box.Width() > 2 * dot.box.Height()) return false;
  const int32_t reach = 4 * dot.box.Width();
  const auto is_before = [&dot, reach](const Fragment& letter) {
    const int32_t gap = dot.box.left - letter.box.right;
    return gap > -letter.box.Width() / 2 && gap <= reach && 2 * gap <= letter.box.Height() &&
           std::abs(letter.box.bottom - dot.box.bottom) <= kAccentReach;
  };
  return line.AnyOf(dot.box.left - reach, dot.box.left, is_before);
}

// Right above the letter, as an accent is.
bool IsAccentOf(const Fragment& letter, const FragmentBox& accent) {
  const int32_t gap = letter.box.top - accent.bottom, overhang = accent.Width() / 2;
  return gap >= 0 && 3 * gap <= letter.box.Height() && 2 * accent.Width() <= letter.box.Height() &&
         accent.left >= letter.box.left - overhang && accent.right <= letter.box.right + overhang;
}

// A cell of one line stands between the lines of a cell of two beside it. There the dots of its i's
// and its accents lie among the rows of the line before, which has nothing near them.
bool IsMarkOfNextLine(const Fragment& mark, const LettersByColumn& line,
                      const LettersByColumn& next) {
  constexpr int32_t kNear = 4;  // times its letter
  const FragmentBox& box = mark.box;
  int32_t reach = 0;
  const bool has_letter = next.AnyOf(box.left, box.right, [&](const Fragment& letter) {
    const int32_t height = letter.box.Height();
    reach = kNear * height;
    return IsAccentOf(letter, box) ||
           IsDotOfStem(box, {letter.box, letter.pixel_count, letter.run_count}, height);
  });
  const int32_t left = box.left - reach, right = box.right + reach;
  return has_letter && !line.AnyOf(left, right, [=](const Fragment& letter) {
    return letter.box.right >= left && letter.box.left <= right;
  });
}

// The list of a line that is to take the fragment, or null.
FragmentList* FindPlace(EngineVector<Place>& places, const Fragment& fragment) {
  const int32_t centre = DeskewedCentre(fragment);
  const int32_t top = DeskewedRows(fragment).top;
  const auto place = std::ranges::find_if(
      places, [=](const Place& p) { return centre < p.line->claim.bottom - kAccentReach; });
  Place* const above = place == places.begin() ? nullptr : &*std::prev(place);
  if (above != nullptr && top <= above->line->claim.bottom + kAccentReach &&
      IsUnderscoreOf(above->letters, fragment)) {
    return above->TakeAsText(fragment);
  }
  // The dot of an i stands over letters of the next line.
  const bool may_be_of_next = place != places.end() && StandsOverAny(fragment, place->letters);
  if (above != nullptr && top <= above->line->text.bottom && !may_be_of_next &&
      IsFullStopOf(above->letters, fragment)) {
    return above->TakeAsText(fragment);
  }
  if (place == places.end()) return nullptr;
  Place* const next = std::next(place) == places.end() ? nullptr : &*std::next(place);
  if (next != nullptr && IsMarkOfNextLine(fragment, place->letters, next->letters)) {
    return next->TakeAsText(fragment);
  }
  LineRecord& line = *place->line;
  if (centre > line.claim.top) return &line.secondary;
  if (line.claim.top - centre > kAccentReach) return nullptr;
  return StandsOverAny(fragment, place->letters) ? place->TakeAsText(fragment) : &line.secondary;
}

// Whether a comma stands close behind a letter, and hangs down from its foot.
bool IsCommaBehind(const Fragment& letter, const Fragment& comma) {
  const RowRange letter_rows = DeskewedRows(letter), rows = DeskewedRows(comma);
  const int32_t half = letter_rows.Height() / 2;
  const int32_t gap = comma.box.left - letter.box.right;
  return rows.Height() < half && rows.top > letter_rows.top + half &&
         rows.top <= letter_rows.bottom + 1 && rows.bottom > letter_rows.bottom &&
         gap > -letter.box.Width() / 2 && gap <= half;
}

void TakeCommasBack(LineRecord& line, LineRecord& below) {
  constexpr int32_t kApart = 3;  // times its height from the letters of the line below
  const Fragment* before = nullptr;
  for (auto next = below.main.begin(); next != below.main.end();) {
    const auto place = next++;
    const Fragment& comma = **place;
    const int32_t apart = kApart * comma.box.Height();
    const bool is_alone = (before == nullptr || comma.box.left - before->box.right > apart) &&
                          (next == below.main.end() || (*next)->box.left - comma.box.right > apart);
    const auto letter =
        !is_alone ? line.main.end() : std::ranges::find_if(line.main, [&](const auto& fragment) {
          return IsCommaBehind(*fragment, comma);
        });
    if (letter == line.main.end()) {
      before = &comma;
    } else {
      line.main.splice(std::next(letter), below.main, place);
    }
  }
}

// --- Dense bands ---

// Rows of dots and dashed rules: many small fragments side by side.
class DenseBands {
 public:
  DenseBands(const LineRecord& line, int32_t least_width)
      : limit_(std::max(least_width, (line.right_x - line.left_x + 1) / 8)),
        rows_(DeskewedRows(line.secondary)) {
    const auto height = static_cast<size_t>(rows_.Height());
    widths_.resize(height);
    counts_.resize(height);
    for (const SmartFragmentPointer& fragment : line.secondary) {
      const RowRange rows = DeskewedRows(*fragment);
      for (int32_t row = rows.top; row <= rows.bottom; ++row) {
        widths_[Index(row)] += fragment->box.Width();
        ++counts_[Index(row)];
      }
    }
  }

  template <typename Visit>
  void ForEach(Visit visit) const {
    for (int32_t row = rows_.top; row <= rows_.bottom; ++row) {
      if (!IsDense(row)) continue;
      const int32_t top = row;
      while (row < rows_.bottom && IsDense(row + 1)) ++row;
      visit(Widen({top, row}));
    }
  }

 private:
  static constexpr int32_t kLeastReach = 5;

  size_t Index(int32_t row) const { return static_cast<size_t>(row - rows_.top); }
  int32_t Width(int32_t row) const {
    return row < rows_.top || row > rows_.bottom ? 0 : widths_[Index(row)];
  }
  bool IsDense(int32_t row) const {
    constexpr int32_t kMany = 10;
    return (Width(row) > limit_ && counts_[Index(row)] > kMany) || Width(row) > 2 * limit_;
  }

  // A low band grows down the slopes on both sides; the last row of each slope isn't part of it,
  // and neither is an edge row without a slope.
  RowRange Widen(RowRange band) const {
    int32_t reach = band.Down();
    if (reach >= kLeastReach) return band;
    int32_t widest = 0;
    for (int32_t row = band.top; row <= band.bottom; ++row) widest = std::max(widest, Width(row));
    const auto follow = [&](int32_t row, int32_t step) {
      while (reach < kLeastReach && Width(row) > widest / 10 && Width(row + step) < Width(row)) {
        row += step;
        ++reach;
      }
      return row - step;
    };
    const int32_t top = follow(band.top, -1);
    return {top, follow(band.bottom, 1)};
  }

  const int32_t limit_;
  RowRange rows_;
  EngineVector<int32_t> widths_;
  EngineVector<int32_t> counts_;
};

void MarkDottedBands(LineRecord& line, int32_t least_width) {
  if (line.secondary.empty()) return;
  DenseBands(line, least_width).ForEach([&line](RowRange band) {
    const bool meets_text = band.bottom >= line.text.top && band.top <= line.text.bottom;
    if (meets_text) return;
    for (SmartFragmentPointer& fragment : line.secondary) {
      const int32_t centre = DeskewedCentre(*fragment);
      if (centre >= band.top && centre <= band.bottom) {
        fragment->word_class = FragmentClass::kStacked;
      }
    }
  });
}

// --- Text or not ---

// Small fragments in the upper and in the lower rows of the claim: two lines of very small print.
// Accents above and dots below, as Vietnamese has them, are fewer than the letters between them.
bool HasTwoRows(const LineRecord& line) {
  constexpr int kFewest = 13;
  const int32_t quarter = (line.claim.Down() + 2) / 4;
  int upper = 0, lower = 0;
  for (const SmartFragmentPointer& fragment : line.secondary) {
    if (fragment->word_class == FragmentClass::kStacked) continue;
    const int32_t centre = DeskewedCentre(*fragment);
    upper += centre < line.claim.top + quarter;
    lower += centre > line.claim.bottom - quarter;
  }
  return upper >= kFewest && lower >= kFewest && upper + lower > std::ssize(line.main);
}

void PromoteSecondary(LineRecord& line, int32_t least_size) {
  for (auto next = line.secondary.begin(); next != line.secondary.end();) {
    const auto fragment = next++;
    const FragmentBox& box = (*fragment)->box;
    if ((*fragment)->word_class == FragmentClass::kStacked ||
        std::max(box.Height(), box.Width()) < least_size ||
        !RangeMostlyCovered(line.claim, DeskewedRows(**fragment))) {
      continue;
    }
    line.main.splice(line.main.end(), line.secondary, fragment);
  }
  FragmentListSortByLeft(line.main);
}

// Specks far from any other fragment, and those low in the line.
void DemoteIsolated(LineRecord& line, uint32_t speck_pixels) {
  constexpr int32_t kFarWidths = 20;
  const auto demote = [&line](FragmentList::iterator fragment) {
    line.secondary.splice(line.secondary.end(), line.main, fragment);
  };
  const Fragment* previous = nullptr;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto fragment = next++;
    if (next == line.main.end()) break;
    const Fragment& speck = **fragment;
    if (speck.pixel_count < speck_pixels) {
      const int32_t near = kFarWidths * speck.box.Width();
      const bool has_neighbour =
          (previous != nullptr && speck.box.left - previous->box.right <= near) ||
          (*next)->box.left - speck.box.right <= near;
      if (!has_neighbour) demote(fragment);
    }
    previous = &speck;
  }

  // By rows of the page: where the text is skewed, specks may stay.
  const int32_t low = line.claim.bottom - line.claim.Down() / 4;
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto fragment = next++;
    const Fragment& speck = **fragment;
    if (speck.pixel_count < speck_pixels && speck.box.top >= 1 && speck.box.bottom >= low) {
      demote(fragment);
    }
  }
  FragmentListSortByLeft(line.secondary);
}

// --- After the line has its references ---

// Whether the fragment is the point of a number, by what stands on both sides of it.
bool IsPointWithin(const LineRecord& line, FragmentList::const_iterator place) {
  const auto next = std::next(place);
  return place != line.main.begin() && next != line.main.end() &&
         PartsFigures((*place)->box, (*place)->pixel_count, (*std::prev(place))->box, (*next)->box,
                      line.references);
}

struct SpeckSize {
  int32_t height;
  int32_t width;
  int32_t mean_run;

  bool Holds(const Fragment& fragment) const {
    const uint32_t runs = fragment.run_count;
    const int32_t mean = runs == 0 ? 0 : static_cast<int32_t>(fragment.pixel_count / runs);
    return fragment.box.Height() <= height && fragment.box.Width() <= width && mean <= mean_run;
  }
};

void ClearSpeck(LineRecord& line, FragmentList::iterator place) {
  Fragment& speck = **place;
  speck.type = FragmentType::kNone;
  speck.word_class = FragmentClass::kNone;
  speck.side_mark = false;
  LineMoveFragmentToSecondary(line, place);
}

// Specks are smaller than the strokes of the line. Tiny ones go wherever they are, others only when
// they stand far above or below the letters.
void ClearSpecks(LineRecord& line, const LineBuildParams& params) {
  const LineReferences& references = line.references;
  const int32_t stroke = references.median_stroke_width_by_count;
  if (stroke <= 1) return;
  const int32_t x = params.x_resolution;
  const int32_t y = params.y_resolution;
  const int32_t stroke_height = stroke * y / x;
  const SpeckSize small = {std::min(y / 100, stroke_height), std::min(x / 100, stroke), stroke - 2};
  const SpeckSize tiny = {std::min(y / 140, stroke_height - 1), std::min(x / 140, stroke - 1),
                          std::min(stroke - 2, references.stroke_width_2_percent)};
  const int32_t highest = references.baseline - static_cast<int32_t>(references.x_height * 1.3333);
  const int32_t lowest = references.baseline + static_cast<int32_t>(references.x_height * 0.3333);
  // The baseline is that of the middle of the line. Towards the ends, skewed text stands elsewhere.
  const auto middle = std::next(line.main.begin(), static_cast<ptrdiff_t>(line.main.size() / 2));
  const int32_t middle_offset = (*middle)->row_offset;
  const LettersByColumn letters(line.main);
  for (auto next = line.main.begin(); next != line.main.end();) {
    const auto place = next++;
    Fragment& fragment = **place;
    const int32_t shift = fragment.row_offset - middle_offset;
    const bool is_outside =
        fragment.box.bottom + shift < highest || fragment.box.top + shift > lowest;
    if (!tiny.Holds(fragment) && !(is_outside && small.Holds(fragment))) continue;
    if (!IsDotOfAny(fragment, letters, references.x_height) && !IsPointWithin(line, place)) {
      ClearSpeck(line, place);
    }
  }
}

// What is less than the dots of the text and stands in columns of its own would be read as a mark,
// and hide that a word ends there. Leaders may have finer dots, but many of them.
void ClearStraySpecks(LineRecord& line) {
  constexpr int32_t kLeastGap = 3;
  constexpr size_t kFewestOfLeader = 5;
  EngineVector<FragmentList::iterator> specks;
  int32_t right = line.box.left - kLeastGap;  // of what stands before the fragment
  for (auto place = line.main.begin(); place != line.main.end(); ++place) {
    const FragmentBox& box = (*place)->box;
    const auto next = std::next(place);
    const bool is_apart = box.left - right >= kLeastGap &&
                          (next == line.main.end() || (*next)->box.left - box.right >= kLeastGap);
    const uint32_t ink = (*place)->pixel_count;
    const bool is_full_stop = place != line.main.begin() &&
                              IsWornFullStop(box, ink, (*std::prev(place))->box, line.references);
    const bool parts_words =
        place != line.main.begin() && next != line.main.end() &&
        PartsWords(box, ink, (*std::prev(place))->box, (*next)->box, line.references);
    if (is_apart && !is_full_stop && !parts_words && !IsPointWithin(line, place) &&
        IsLessThanADot(box, ink, line.references)) {
      specks.push_back(place);
    }
    right = std::max(right, box.right);
  }
  if (specks.size() >= kFewestOfLeader) return;
  for (const FragmentList::iterator speck : specks) ClearSpeck(line, speck);
}

// Accents, dots and punctuation: what stands close to the ink of the text.
void CollectMarks(LineRecord& line) {
  // Noise can make a line of thousands of letters and as many marks, so each box is fetched once.
  struct Letter {
    FragmentBox box;
    Fragment* fragment;
  };
  EngineVector<Letter> letters;
  for (const SmartFragmentPointer& letter : line.main)
    letters.push_back({letter->box, letter.get()});

  const int32_t stroke_reach = 2 * line.references.median_stroke_width;
  auto nearest = letters.begin();
  for (auto next = line.secondary.begin(); next != line.secondary.end();) {
    const auto fragment = next++;
    if ((*fragment)->word_class == FragmentClass::kStacked) continue;
    const FragmentBox& box = (*fragment)->box;
    const int32_t reach = stroke_reach + std::max(box.Height(), box.Width()) / 2;
    const int64_t limit = int64_t{reach} * reach;
    const int32_t x = box.MiddleX();
    const int32_t y = box.MiddleY();
    while (nearest != letters.end() && nearest->box.right + reach < box.left) ++nearest;
    for (auto letter = nearest; letter != letters.end() && letter->box.left < box.right + reach;
         ++letter) {
      if (letter->box.bottom + reach < y || letter->box.top - reach > y) continue;
      if (FragmentPointDistance(*letter->fragment, x, y, limit, limit) > limit) continue;
      line.marks.splice(line.marks.end(), line.secondary, fragment);
      break;
    }
  }
  FragmentListSortByLeft(line.marks);
}

// The dash of a headline is as wide as a short blank that is to be filled in, but it doesn't lie
// where the letters stand.
bool IsDash(const Fragment& bar, const LineRecord& line) {
  constexpr int32_t kWidest = 3;  // of the x-height
  const RowRange rows = DeskewedRows(bar);
  const FragmentBox& box = bar.box;
  return line.has_reference_rows && box.Width() <= kWidest * line.x_height_rows &&
         rows.top > line.mean_line_row &&
         4 * (line.baseline_row - rows.bottom) > line.x_height_rows &&
         std::ranges::none_of(line.main, [&box](const SmartFragmentPointer& letter) {
           return letter->box.left <= box.right && letter->box.right >= box.left;
         });
}

}  // namespace

void LineBuilderAssignSmall(LineBuilder& builder) {
  EngineVector<Place> places(builder.lines.begin(), builder.lines.end());
  bool is_any_placed = false;
  for (auto next = builder.working.begin(); next != builder.working.end();) {
    const auto fragment = next++;
    if ((*fragment)->box.Height() >= builder.params.min_text_height) continue;
    FragmentList* const place = FindPlace(places, **fragment);
    if (place == nullptr) continue;
    place->splice(place->end(), builder.working, fragment);
    is_any_placed = true;
  }
  if (!is_any_placed) return;
  for (LineRecord& line : builder.lines) {
    FragmentListSortByLeft(line.main);
    FragmentListSortByLeft(line.secondary);
  }
  LineBuilderMeasureLines(builder);
}

void LineBuilderTakeCommasBack(LineBuilder& builder) {
  LineRecord* above = nullptr;
  for (LineRecord& line : builder.lines) {
    if (above != nullptr) TakeCommasBack(*above, line);
    above = &line;
  }
  builder.lines.remove_if([](const LineRecord& line) { return line.main.empty(); });
}

void LineSortSmall(LineRecord& line, const LineBuildParams& params) {
  MarkDottedBands(line, params.y_small_size);
  line.has_two_rows = HasTwoRows(line);
  PromoteSecondary(line, line.has_two_rows ? params.min_text_height : params.y_small_size);
  DemoteIsolated(line, static_cast<uint32_t>(2 * params.y_small_size));
}

void LineBuilderAttachRules(LineBuilder& builder) {
  for (auto next = builder.rules.begin(); next != builder.rules.end();) {
    const auto rule = next++;
    const RowRange rows = DeskewedRows(**rule);
    const auto line = std::ranges::find_if(
        builder.lines, [&rows](const LineRecord& l) { return l.claim.bottom >= rows.top; });
    if (line == builder.lines.end()) continue;
    if (IsDash(**rule, *line)) {
      ForgetAsRule(**rule, builder);
      line->main.splice(line->main.end(), builder.rules, rule);
      FragmentListSortByLeft(line->main);
      continue;
    }
    const int32_t quarter = line->band.Height() / 4;
    const bool is_inside =
        line->band.top + quarter < rows.top && rows.bottom < line->band.bottom - quarter;
    if (is_inside || line->claim.top < rows.top) {
      line->rules.splice(line->rules.end(), builder.rules, rule);
    }
  }
  for (LineRecord& line : builder.lines) FragmentListSortByLeft(line.rules);
}

void LineCleanNoiseAndMarks(LineRecord& line, const LineBuildParams& params) {
  ClearSpecks(line, params);
  ClearStraySpecks(line);
  FragmentListSortByLeft(line.secondary);
  CollectMarks(line);
}

}  // namespace dorvane
