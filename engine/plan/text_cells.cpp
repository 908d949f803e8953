#include "engine/plan/text_cells.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <optional>
#include <span>

#include "engine/lines/zone_lines.h"
#include "engine/runtime/median.h"
#include "engine/zones/letter_cells.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// The height that a tenth of the letters exceed: among many a few may be joined or cut.
int32_t HighOf(std::span<int32_t> heights) {
  const auto high = heights.begin() + std::ssize(heights) / 10;
  std::ranges::nth_element(heights, high, std::greater());
  return *high;
}

// An em, from the heights of letters, which change places. The dots of a leader may be far more
// than they are.
int32_t SizeOf(EngineVector<int32_t>& heights) {
  const int32_t high = HighOf(heights);
  const auto letters_end =
      std::ranges::partition(heights, [high](int32_t height) { return height > 3 * high; });
  const std::span<int32_t> letters(heights.begin(), letters_end.begin());
  return 4 * (letters.size() > 1 ? HighOf(letters) : high) / 3;
}

EngineVector<int32_t> HeightsOf(std::span<const Rect> letters) {
  EngineVector<int32_t> heights;
  heights.reserve(letters.size());
  for (const Rect& letter : letters) heights.push_back(letter.Height());
  return heights;
}

// Points and commas are low, those of typewriters half as high as digits, and a sign of money may
// reach above the digits.
bool IsFigure(EngineVector<int32_t>& heights) {
  std::ranges::partial_sort(heights, heights.begin() + std::min<ptrdiff_t>(2, std::ssize(heights)),
                            std::greater());
  const bool has_sign = heights.size() > 1 && 4 * heights[0] <= 5 * heights[1];
  const int32_t digit = heights[has_sign ? 1 : 0];
  return std::ranges::none_of(heights, [digit](int32_t height) {
    return 9 * height >= 5 * digit && 8 * height < 7 * digit;
  });
}

EngineVector<int32_t> HeightsOf(const FragmentList& letters) {
  EngineVector<int32_t> heights;
  heights.reserve(letters.size());
  for (const auto& letter : letters) heights.push_back(letter->box.Height());
  return heights;
}

// What is left of a rule between two columns: a thin stroke, higher than any bar in the text.
class RulePieces {
 public:
  explicit RulePieces(EngineVector<int32_t> heights) {
    if (heights.empty()) return;
    const auto capital = heights.begin() + std::ssize(heights) / 3;
    std::ranges::nth_element(heights, capital, std::greater());
    highest_ = 2 * *capital;
  }
  bool Hold(const Rect& letter) const {
    return letter.Height() > highest_ && 8 * letter.Width() < letter.Height();
  }

 private:
  int32_t highest_ = 0;
};

std::pair<int32_t, int32_t> PlaceOf(const Fragment* letter) {
  return {letter->box.top, letter->box.left};
}

// Parts a line at its wide gaps, and before the given letters, which are sorted by their places.
class CellMaker {
 public:
  CellMaker(int zone, const LineRecord& line, int32_t number,
            std::span<const Fragment* const> starts, TextCells& cells)
      : line_(line), cells_(cells) {
    EngineVector<int32_t> heights = HeightsOf(line.main);
    if (heights.empty()) return;
    const RulePieces rules(heights);
    letters_.reserve(heights.size());
    const PageRecord& page = CurrentPage();  // whose pixels need not be square
    const int32_t wide_gap =
        9 * SizeOf(heights) * page.x_resolution / std::max(8 * page.y_resolution, 1);
    auto word = line.word_starts.begin();
    for (auto fragment = line.main.begin(); fragment != line.main.end(); ++fragment) {
      const Rect& box = (*fragment)->box;
      const bool starts_word = word != line.word_starts.end() && *word == fragment;
      if (starts_word) ++word;
      if (rules.Hold(box)) continue;
      const int32_t gap = letters_.empty() ? 0 : WhiteBefore(box);
      const bool is_apart = !letters_.empty() &&
                            LetterCellsPart(letters_.back(), box).value_or(true) &&
                            (gap > wide_gap || (starts_word && IsOtherType(gap, fragment)) ||
                             IsAmong(starts, fragment->get()));
      if (letters_.empty() || is_apart) {
        cell_.ends_in_blank = is_apart && (!BlanksBefore(box).empty() || IsRuledBefore(box));
        Finish();
        cell_ = TextCell();
        cell_.zone = zone;
        cell_.line = number;
        cell_.source = &line;
        cell_.box = box;
        cell_.first_letter = fragment->get();
      }
      if (starts_word || letters_.empty()) words_.push_back(letters_.size());
      BoxUnion(cell_.box, box);
      if (words_.size() == 1) BoxUnion(cell_.first_word, box);
      letters_.push_back(box);
      if ((*fragment)->run_count > 0) {
        strokes_.push_back(static_cast<double>((*fragment)->pixel_count) / (*fragment)->run_count);
      }
    }
    Finish();
  }

 private:
  static bool IsAmong(std::span<const Fragment* const> letters, const Fragment* letter) {
    const auto there = std::ranges::equal_range(letters, PlaceOf(letter), {}, PlaceOf);
    return std::ranges::find(there, letter) != there.end();
  }

  // What is to be filled in between the cell and a letter, from left to right.
  EngineVector<std::pair<int32_t, int32_t>> BlanksBefore(const Rect& letter) const {
    EngineVector<std::pair<int32_t, int32_t>> blanks;
    for (const auto& rule : line_.rules) {
      const FragmentBox& box = rule->box;
      if (box.left > cell_.box.right && box.right < letter.left) {
        blanks.emplace_back(box.left, box.right);
      }
    }
    std::ranges::sort(blanks);
    return blanks;
  }

  // The same where the search for the page's rules has already taken the blanks.
  bool IsRuledBefore(const Rect& letter) const {
    const int32_t size = cell_.box.Height();
    return std::ranges::any_of(RuleLinesHorizontal(), [&](const RuleLine& rule) {
      return std::min(rule.x0, rule.x1) > cell_.box.right &&
             std::max(rule.x0, rule.x1) < letter.left && rule.y0 > cell_.box.MiddleY() &&
             3 * (rule.y0 - cell_.box.bottom) < size;
    });
  }

  // The widest white there: a blank is none.
  int32_t WhiteBefore(const Rect& letter) const {
    int32_t widest = 0, end = cell_.box.right;
    for (const auto& [left, right] : BlanksBefore(letter)) {
      widest = std::max(widest, left - end);
      end = std::max(end, right);
    }
    return std::max(widest, letter.left - end);
  }

  // Whether other type begins there, as beside a quotation: lines of small letters have narrower
  // gaps between columns. Headings of both sizes may stand closer still, with a rule between them.
  bool IsOtherType(int32_t gap, FragmentList::const_iterator letter) const {
    constexpr ptrdiff_t kFewestLetters = 2, kFewestOfHeading = 3;
    EngineVector<int32_t> before = HeightsOf(std::span(letters_).subspan(words_.back())), after;
    auto next = std::ranges::find(line_.word_starts, letter);
    const auto end = ++next != line_.word_starts.end() ? *next : line_.main.end();
    for (; letter != end; ++letter) after.push_back((*letter)->box.Height());
    const ptrdiff_t fewest = std::min(std::ssize(before), std::ssize(after));
    if (fewest < kFewestLetters) return false;
    const auto [smaller, larger] = std::minmax({SizeOf(before), SizeOf(after)});
    const bool are_marks = 4 * smaller < larger;
    return !are_marks && 2 * smaller <= larger &&
           8 * gap > (fewest < kFewestOfHeading ? 9 : 6) * smaller;
  }

  static constexpr int kFewestDots = 5;  // of a leader; three stand for words left out
  static bool IsDot(const Rect& letter, int32_t size) {
    return 3 * std::max(letter.Width(), letter.Height()) < size;
  }

  bool HoldsLeader() const {
    return std::search_n(letters_.begin(), letters_.end(), kFewestDots, cell_.size, IsDot) !=
           letters_.end();
  }

  // A leader joins what stands on both sides of it. Where its other end became a line of its own,
  // it would fill the gap between two columns. True when there was one.
  bool DropOpenLeader() {
    const auto is_dot = [this](const Rect& letter) { return IsDot(letter, cell_.size); };
    const auto text_end = std::find_if_not(letters_.rbegin(), letters_.rend(), is_dot).base();
    if (text_end == letters_.begin() || letters_.end() - text_end < kFewestDots) return false;
    letters_.erase(text_end, letters_.end());
    while (words_.back() >= letters_.size()) words_.pop_back();
    cell_.box = {};
    for (const Rect& letter : letters_) BoxUnion(cell_.box, letter);
    return true;
  }

  // Where a line goes through several columns, only the gaps between these may have been taken for
  // spaces.
  static constexpr ptrdiff_t kManyLetters = 16;  // in a word
  void FindWords() {
    words_ = {0};
    cell_.first_word = letters_.front();
    int32_t end = letters_.front().right;
    for (size_t i = 1; i < letters_.size(); ++i) {
      if (4 * (letters_[i].left - end) >= cell_.size) words_.push_back(i);
      if (words_.size() == 1) BoxUnion(cell_.first_word, letters_[i]);
      end = std::max(end, letters_[i].right);
    }
  }

  // In place of an amount: how large it would be, the letters beside it tell.
  bool IsDash() const {
    const Rect& mark = letters_.front();
    return letters_.size() == 1 && 2 * mark.Height() < mark.Width() &&
           mark.Height() < line_.references.median_height;
  }

  void Finish() {
    if (letters_.empty()) return;
    EngineVector<int32_t> heights = HeightsOf(letters_);
    cell_.size = IsDash() ? 4 * line_.references.median_height / 3 : SizeOf(heights);
    for (const Rect& letter : letters_) {
      cell_.longest = std::max({cell_.longest, letter.Width(), letter.Height()});
    }
    cell_.stroke = strokes_.empty() ? 0 : Median(strokes_);
    strokes_.clear();
    cell_.holds_leader = HoldsLeader();
    if (DropOpenLeader()) heights = HeightsOf(letters_);
    if (std::ssize(letters_) > kManyLetters * std::ssize(words_)) FindWords();
    cell_.words = static_cast<int32_t>(words_.size());
    cell_.is_figure = IsFigure(heights);
    cell_.is_date = IsDate();
    cell_.begins_with_number = IsNumber(0);
    cell_.holds_number = HoldsNumber();
    cell_.baseline = BaselineOf(letters_);
    cell_.slope = Slope();
    cell_.ends_in_colon = EndsInColon();
    cell_.ends_in_stop = !cell_.ends_in_colon && EndsInStop();
    cell_.ends_in_reference = EndsInReference();
    cells_.push_back(cell_);
    letters_.clear();
    words_.clear();
  }

  // Brackets and some letters go below it, most marks but the dots of a leader stay above, as the
  // raised figure of "m²" does.
  int32_t BaselineOf(std::span<const Rect> letters) const {
    EngineVector<int32_t> bottoms;
    for (size_t i = 0; i < letters.size(); ++i) {
      const Rect &letter = letters[i], &before = letters[i > 0 ? i - 1 : 0];
      const bool is_raised = letter.Height() <= before.Height() && letter.bottom < before.MiddleY();
      if (4 * letter.Height() > cell_.size && !is_raised) bottoms.push_back(letter.bottom);
    }
    if (bottoms.empty()) {
      for (const Rect& dot : letters) bottoms.push_back(dot.bottom);
    }
    const auto low = bottoms.begin() + std::ssize(bottoms) / 4;
    std::ranges::nth_element(bottoms, low);
    return *low;
  }

  double Slope() const {
    const std::span<const Rect> letters(letters_);
    const size_t half = letters.size() / 2;
    if (half == 0) return 0;
    return 2.0 * (BaselineOf(letters.last(half)) - BaselineOf(letters.first(half))) /
           cell_.box.Width();
  }

  // A number behind a comma, as "York, 12" has one and "York 12, 45".
  bool EndsInReference() const {
    if (words_.size() < 2) return false;
    const std::span<const Rect> word = std::span(letters_).subspan(words_.back());
    const Rect &mark = letters_[words_.back() - 1], &digit = word.front();
    const bool is_low = 2 * mark.Height() < digit.Height() && mark.bottom > digit.bottom;
    if (!is_low || 2 * digit.Height() <= cell_.size) return false;
    EngineVector<int32_t> heights = HeightsOf(word);
    return IsFigure(heights);
  }

  // Whether a word's letters are as high as one another, and higher than an x, but for marks.
  bool IsNumber(size_t word) const {
    const size_t end = word + 1 < words_.size() ? words_[word + 1] : letters_.size();
    EngineVector<int32_t> heights =
        HeightsOf(std::span(letters_).subspan(words_[word], end - words_[word]));
    std::erase_if(heights, [this](int32_t height) { return 2 * height < cell_.size; });
    const auto is_high = [this](int32_t height) { return 8 * height > 5 * cell_.size; };
    return !heights.empty() && std::ranges::all_of(heights, is_high) && IsFigure(heights);
  }
  bool HoldsNumber() const {
    for (size_t i = 0; i < words_.size(); ++i) {
      if (IsNumber(i)) return true;
    }
    return false;
  }

  // A few words that end in a year, or the time from one hour to another. Their words tell little:
  // beside a 1 white is as wide as a narrow space.
  bool IsDate() const {
    constexpr size_t kDigits = 4, kMostWords = 8, kMostLettersOfTimes = 10;
    if (words_.size() < 2 || words_.size() > kMostWords) return false;
    EngineVector<Rect> letters;
    for (const Rect& letter : letters_) {
      if (!IsDot(letter, cell_.size)) letters.push_back(letter);
    }
    if (letters.size() <= kDigits) return false;
    const auto are_digits = [this](std::span<const Rect> some) {
      EngineVector<int32_t> heights = HeightsOf(some);
      return std::ranges::all_of(heights,
                                 [this](int32_t height) { return 2 * height > cell_.size; }) &&
             IsFigure(heights);
    };
    const std::span<const Rect> year = std::span(letters).last(kDigits);
    if (!are_digits(year)) return false;
    if (letters.size() <= kMostLettersOfTimes && are_digits(std::span(letters).first(kDigits))) {
      return true;
    }
    // Unlike the last letters of a word in capitals they stand apart, and at one distance.
    const int32_t space = year.front().left - letters[letters.size() - kDigits - 1].right;
    const auto is_narrow = [this](const Rect& digit) { return 3 * digit.Width() < cell_.size; };
    EngineVector<int32_t> distances;
    for (size_t i = 1; i < kDigits; ++i) {
      const Rect &digit = year[i - 1], &next = year[i];
      distances.push_back(next.MiddleX() - digit.MiddleX());
      const bool is_beside_1 = is_narrow(digit) || is_narrow(next);
      if (!is_beside_1 && 2 * space <= 3 * (next.left - digit.right)) return false;
    }
    const auto [closest, widest] = std::ranges::minmax(distances);
    return 5 * (widest - closest) <= cell_.size && 8 * space >= cell_.size;
  }

  // A dot on the baseline, perhaps before a quotation mark.
  bool EndsInStop() const {
    if (letters_.size() < 2) return false;
    const auto is_stop = [this](const Rect& mark) {
      return IsDot(mark, cell_.size) && 8 * std::abs(mark.bottom - cell_.baseline) <= cell_.size;
    };
    return is_stop(letters_.back()) || is_stop(letters_[letters_.size() - 2]);
  }

  // Two dots, one above the other.
  bool EndsInColon() const {
    EngineVector<Rect> dots;
    for (const FragmentList* fragments : {&line_.main, &line_.secondary}) {
      for (const auto& fragment : *fragments) {
        const Rect& box = fragment->box;
        if (3 * std::max(box.Height(), box.Width()) < cell_.size &&
            box.right >= cell_.box.right - cell_.size / 4 &&
            box.left <= cell_.box.right + cell_.size / 2) {
          dots.push_back(box);
        }
      }
    }
    return dots.size() == 2 && dots[0].left <= dots[1].right && dots[1].left <= dots[0].right;
  }

  const LineRecord& line_;
  TextCells& cells_;
  TextCell cell_;
  EngineVector<Rect> letters_;
  EngineVector<double> strokes_;
  EngineVector<size_t> words_;  // where they start among the letters
};

bool HoldsText(int zone) {
  const ZoneType type = ZoneGetType(zone);
  return type != ZoneType::kVerticalRule && type != ZoneType::kHorizontalRule &&
         type != ZoneType::kTableCell;
}

int32_t MedianOf(EngineVector<int32_t> values) {
  return values.empty() ? 0 : Median(values);
}

TextCells LinesOf(TextCells cells) {
  std::ranges::sort(cells, {},
                    [](const TextCell& cell) { return std::pair(cell.line, cell.box.left); });
  TextCells lines;
  int32_t widest = 0;  // tells best how large the letters are
  for (const TextCell& cell : cells) {
    if (lines.empty() || lines.back().line != cell.line) {
      lines.push_back(cell);
      widest = cell.box.Width();
      continue;
    }
    TextCell& line = lines.back();
    if (cell.box.Width() > widest) {
      widest = cell.box.Width();
      line.size = cell.size;
    }
    Rect both = line.box;
    BoxUnion(both, cell.box);
    line.baseline = static_cast<int32_t>(std::lround(line.BaselineAt(both.MiddleX())));
    line.box = both;
    line.words += cell.words;
    line.is_figure = line.is_figure && cell.is_figure;
    line.is_date = cell.is_date;
    line.holds_number |= cell.holds_number;
    line.ends_in_colon = cell.ends_in_colon;
    line.ends_in_stop = cell.ends_in_stop;
    line.ends_in_reference = cell.ends_in_reference;
    line.ends_in_blank = cell.ends_in_blank;
    line.holds_leader |= cell.holds_leader;
  }
  std::ranges::stable_sort(lines, {}, [](const TextCell& line) { return line.box.top; });
  return lines;
}

bool AreSideBySide(const TextCell& a, const TextCell& b) {
  return (a.box.right < b.box.left || b.box.right < a.box.left) &&
         8 * std::abs(a.BaselineAt(b.box.MiddleX()) - b.baseline) <= std::min(a.size, b.size);
}

// Justified prose may have gaps so wide that parts of a line are in zones of their own. False if
// there are none.
bool JoinParts(const TextCells& lines, TextCells& cells) {
  EngineVector<std::pair<int32_t, int32_t>> joined;  // numbers of parts, and of their beginnings
  int32_t start = lines.empty() ? 0 : lines.front().line;
  for (size_t i = 1; i < lines.size(); ++i) {
    if (AreSideBySide(lines[i - 1], lines[i])) {
      joined.emplace_back(lines[i].line, start);
    } else {
      start = lines[i].line;
    }
  }
  std::ranges::sort(joined);
  for (TextCell& cell : cells) {
    const auto part =
        std::ranges::lower_bound(joined, cell.line, {}, &std::pair<int32_t, int32_t>::first);
    if (part != joined.end() && part->first == cell.line) cell.line = part->second;
  }
  return !joined.empty();
}

// Long cells tell how their zone runs, or the page if it has too few: one that was struck out, or
// has a figure raised at its end, seems to run elsewhere. The course of a zone's lines doesn't
// tell, where lines of different texts stand side by side in it.
void ShareSlopes(TextCells& cells) {
  constexpr size_t kFewest = 3;
  const auto slope_of = [](std::span<const TextCell> some, size_t fewest) -> std::optional<double> {
    constexpr int32_t kLong = 6;
    EngineVector<double> slopes;
    for (const TextCell& cell : some) {
      if (cell.box.Width() > kLong * cell.size) slopes.push_back(cell.slope);
    }
    if (slopes.size() < fewest) return std::nullopt;
    return Median(slopes);
  };
  const double of_page = slope_of(cells, 1).value_or(0);
  for (auto first = cells.begin(); first != cells.end();) {
    const int zone = first->zone;
    const auto end = std::find_if(first, cells.end(),
                                  [zone](const TextCell& cell) { return cell.zone != zone; });
    const double slope = slope_of({first, end}, kFewest).value_or(of_page);
    for (; first != end; ++first) first->slope = slope;
  }
}

// A line of the zone may hold cells of two rows that stand half a line apart.
void NumberRows(TextCells& cells) {
  int32_t lines = 0;
  for (auto first = cells.begin(); first != cells.end();) {
    const auto end = std::find_if(first, cells.end(), [line = first->line](const TextCell& cell) {
      return cell.line != line;
    });
    for (auto cell = first; cell != end; ++cell) {
      const auto before = std::find_if(
          std::reverse_iterator(cell), std::reverse_iterator(first), [cell](const TextCell& other) {
            return 5 * std::abs(other.BaselineAt(cell->box.MiddleX()) - cell->baseline) <=
                   2 * std::min(other.size, cell->size);
          });
      cell->line = before.base() != first ? before->line : lines++;
    }
    first = end;
  }
}

// As most of the text has it, by width: specks may be more than words.
int32_t SizeOfText(const TextCells& cells) {
  EngineVector<std::pair<int32_t, int32_t>> widths;  // of each size
  int64_t width = 0;
  for (const TextCell& cell : cells) {
    widths.emplace_back(cell.size, cell.box.Width());
    width += cell.box.Width();
  }
  std::ranges::sort(widths);
  for (const auto& [size, of_cell] : widths) {
    if ((width -= 2 * of_cell) <= 0) return size;
  }
  return 0;
}

}  // namespace

TextCells FindTextCells() {
  TextCells cells;
  int32_t lines = 0;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!HoldsText(zone)) continue;
    for (const LineRecord& line : BuildZoneLines(zone)) {
      const bool is_of_marks = line.letters_beside != nullptr;  // and no small print
      if (!is_of_marks) CellMaker(zone, line, lines++, {}, cells);
    }
  }
  const int32_t size = SizeOfText(cells);
  // The name of a newspaper is as large as a drawing, but has many letters.
  const auto is_name = [size](const TextCell& cell) {
    return cell.size > 4 * size && cell.box.Width() >= 4 * cell.size;
  };
  TextCells names;
  std::ranges::copy_if(cells, std::back_inserter(names), is_name);
  std::erase_if(cells, [&](const TextCell& cell) {
    // Its last line may be a single word.
    const auto goes_on = [&cell](const TextCell& name) {
      const int32_t white = cell.box.top - name.box.bottom;
      const bool is_below = 2 * std::abs(white) <= name.size && cell.box.left < name.box.right &&
                            cell.box.right > name.box.left;
      return 3 * std::min(cell.size, name.size) > 2 * std::max(cell.size, name.size) &&
             (is_below || AreSideBySide(cell, name));
    };
    const bool is_drawing =
        cell.size > 4 * size && !is_name(cell) && std::ranges::none_of(names, goes_on);
    // What is left of a rule is thinner than any dash.
    const bool is_hairline =
        20 * cell.box.Height() < size || 8 * cell.box.Width() <= cell.box.Height();
    const bool is_dust = !cell.holds_leader && 4 * cell.longest < size;
    return 2 * std::max(cell.box.Height(), cell.box.Width()) < size || is_hairline || is_dust ||
           is_drawing;
  });
  ShareSlopes(cells);
  NumberRows(cells);
  return cells;
}

TextCells PartedCells(const TextCells& cells, std::span<const Fragment* const> starts) {
  EngineVector<const Fragment*> sorted(starts.begin(), starts.end());
  std::ranges::sort(sorted, {}, PlaceOf);
  const auto first_from = [&sorted](int32_t row) {
    return std::ranges::lower_bound(sorted, std::pair(row, 0), {}, PlaceOf);
  };
  TextCells parted;
  for (const TextCell& cell : cells) {
    const auto first = first_from(cell.box.top), end = first_from(cell.box.bottom + 1);
    const bool is_parted = std::any_of(first, end, [&cell](const Fragment* start) {
      return start != cell.first_letter && RectIntersection(start->box, cell.box) == start->box;
    });
    if (!is_parted) {
      parted.push_back(cell);
      continue;
    }
    TextCells parts;
    CellMaker(cell.zone, *cell.source, cell.line, sorted, parts);
    for (TextCell& part : parts) {
      if (part.box.left < cell.box.left || part.box.right > cell.box.right) continue;
      part.slope = cell.slope;
      parted.push_back(std::move(part));
    }
  }
  return parted;
}

namespace {

bool IsDot(const Rect& letter, const TextCell& cell) {
  return 3 * std::max(letter.Width(), letter.Height()) < cell.size;
}

// Short ones are no larger than dots, but stand higher.
bool IsHyphen(FragmentList::const_iterator letter, const TextCell& cell) {
  if (letter == cell.source->main.begin()) return false;
  const Rect &box = (*letter)->box, &before = (*std::prev(letter))->box;
  const int32_t gap = box.left - before.right;
  return 2 * box.Width() >= 3 * box.Height() && 6 * gap <= cell.size && gap >= 0 &&
         box.top > before.top && box.bottom < before.bottom;
}

// Dirt, unlike the marks that stand on the baseline. Those keep close to a letter, or are many.
bool IsSpeck(FragmentList::const_iterator letter, const TextCell& cell) {
  const Rect& box = (*letter)->box;
  // Letters that are as high as the rule between two columns are wider.
  if (10 * box.Width() < cell.size && 10 * box.Height() > 9 * cell.size) return true;
  if (!IsDot(box, cell) || IsHyphen(letter, cell)) return false;
  const int32_t baseline = static_cast<int32_t>(std::lround(cell.BaselineAt(box.MiddleX())));
  if (box.top > baseline || 8 * (baseline - box.bottom) > cell.size) return true;
  const FragmentList& letters = cell.source->main;
  const auto is_near = [&](const Rect& other) {
    const int32_t gap = std::max(box.left - other.right, other.left - box.right);
    return 4 * gap <= cell.size || IsDot(other, cell);
  };
  const auto next = std::next(letter);
  return !(letter != letters.begin() && is_near((*std::prev(letter))->box)) &&
         !(next != letters.end() && is_near((*next)->box));
}

}  // namespace

Gutter ColumnsOf(const TextCell& cell) {
  Gutter columns = {cell.box.right, cell.box.left};
  const FragmentList& letters = cell.source->main;
  const auto is_of_cell = [&](FragmentList::const_iterator letter) {
    const Rect& box = (*letter)->box;
    return box.left >= cell.box.left && box.right <= cell.box.right && !IsSpeck(letter, cell);
  };
  // Only the outermost letters need a closer look.
  for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
    const int32_t left = (*letter)->box.left;
    if (left < columns.left && is_of_cell(letter)) columns.left = left;
  }
  for (auto letter = letters.end(); letter != letters.begin();) {
    const int32_t right = (*--letter)->box.right;
    if (right > columns.right && is_of_cell(letter)) columns.right = right;
  }
  return columns;
}

EngineVector<WordSpace> SpacesIn(const TextCell& cell) {
  EngineVector<WordSpace> spaces;
  const auto& starts = cell.source->word_starts;
  auto word = starts.begin();
  const Fragment* start = nullptr;  // of a word, or a speck before it
  int32_t end = 0;
  const FragmentList& letters = cell.source->main;
  for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
    const Rect& box = (*letter)->box;
    const bool starts_word = word != starts.end() && *word == letter;
    if (starts_word) ++word;
    if (box.left < cell.box.left || box.right > cell.box.right) continue;
    const bool is_apart = end != 0 && 5 * (box.left - end) >= cell.size;
    if ((starts_word || is_apart) && start == nullptr) start = letter->get();
    if (IsSpeck(letter, cell)) continue;
    if (start != nullptr && end != 0 && box.left > end) spaces.push_back({{end, box.left}, start});
    start = nullptr;
    end = std::max(end, box.right);
  }
  return spaces;
}

int32_t LetterSize(const TextCells& cells) {
  EngineVector<int32_t> sizes;
  for (const TextCell& cell : cells) sizes.push_back(cell.size);
  return MedianOf(std::move(sizes));
}

TextCells CellsOf(std::span<const TextCells> rows) {
  TextCells cells;
  for (const TextCells& row : rows) cells.insert(cells.end(), row.begin(), row.end());
  return cells;
}

// A word without high letters, as wide spaces may set it apart, is larger than it measures. A mark
// of quotation tells how large.
bool AreOfOneSize(const TextCell& a, const TextCell& b) {
  const auto& [smaller, larger] = std::minmax(
      a, b, [](const TextCell& one, const TextCell& other) { return one.size < other.size; });
  const int32_t size = std::max(smaller.size, 4 * (smaller.baseline - smaller.box.top) / 3);
  return 3 * larger.size <= (smaller.is_figure ? 6 : 4) * size;
}

Rect BoundsOf(const TextCells& cells) {
  Rect bounds;
  for (const TextCell& cell : cells) BoxUnion(bounds, cell.box);
  return bounds;
}

EngineVector<Gutter> FindGutters(const TextCells& cells) {
  return FindGutters(cells, LetterSize(cells));
}

EngineVector<Gutter> FindGutters(const TextCells& cells, int32_t narrowest) {
  EngineVector<std::pair<int32_t, int32_t>> covered;
  for (const TextCell& cell : cells) covered.emplace_back(cell.box.left, cell.box.right);
  std::ranges::sort(covered);
  EngineVector<Gutter> gutters;
  int32_t end = covered.empty() ? 0 : covered[0].second;
  for (const auto& [left, right] : covered) {
    if (left - end > narrowest) gutters.push_back({end + 1, left - 1});
    end = std::max(end, right);
  }
  return gutters;
}

EngineVector<TextCells> PartsBetweenGutters(const TextCells& cells) {
  return PartsBetween(FindGutters(cells), cells);
}

EngineVector<TextCells> PartsBetween(const EngineVector<Gutter>& gutters, const TextCells& cells) {
  EngineVector<TextCells> parts(gutters.size() + 1);
  for (const TextCell& cell : cells) {
    const auto is_left = [&cell](const Gutter& gutter) { return gutter.right <= cell.box.left; };
    parts[static_cast<size_t>(std::ranges::count_if(gutters, is_left))].push_back(cell);
  }
  return parts;
}

TextColumn::TextColumn(TextCells all)
    : cells(std::move(all)), lines(LinesOf(cells)), letter_size(LetterSize(cells)) {
  constexpr double kLongLine = 15, kShortestOpen = 9, kShortestProse = 5, kWidestPitch = 3;
  constexpr ptrdiff_t kFewestOpen = 10;  // lines without an end
  if (JoinParts(lines, cells)) lines = LinesOf(cells);
  for (const TextCell& line : lines) BoxUnion(box, line.box);
  EngineVector<int32_t> pitches;
  ptrdiff_t figures = 0, dates = 0, references = 0, full = 0, led = 0, blanks = 0, stops = 0;
  int64_t width = 0;
  for (auto line = lines.begin(); line != lines.end(); ++line) {
    figures += line->is_figure || line->is_date;
    dates += line->is_date;
    references += line->ends_in_reference;
    led += line->holds_leader;
    blanks += line->ends_in_blank;
    stops += line->ends_in_stop && HasRoom(line - lines.begin());
    width += line->box.Width();
    const auto next = std::next(line);
    if (next == lines.end()) break;
    pitches.push_back(next->box.bottom - line->box.bottom);
    full += IsFull(line - lines.begin());
  }
  pitch = static_cast<double>(MedianOf(std::move(pitches))) / letter_size;
  length = static_cast<double>(width) / static_cast<double>(letter_size * size());
  holds_figures = 4 * figures >= 3 * size();
  holds_references = 5 * references > size();  // worn digits aren't known as such
  holds_blanks = 2 * blanks > size();
  is_of_cells = IsOfCells();
  runs_on = !is_of_cells && 2 * full >= size();
  // Other short lines may be full by chance, but have no stops at their ends. A paragraph may be
  // longer than its column.
  const bool is_prose = HoldsProse() && length >= kShortestProse &&
                        (stops > 0 || (length >= kShortestOpen && size() >= kFewestOpen &&
                                       10 * CountLinesOfProse() >= 9 * size()));
  is_running = size() >= 3 && pitch <= kWidestPitch && !is_of_cells && !StartsAlike() &&
               2 * led < size() && (length >= kLongLine || (is_prose && 4 * dates < 3 * size()));
  is_flush_right = !is_running && IsFlushRight();
}

ptrdiff_t TextColumn::CountLinesOfProse() const {
  ptrdiff_t count = 0;
  for (ptrdiff_t i = 0; i < size(); ++i) count += !HasRoom(i) || lines[i].ends_in_stop;
  return count;
}

bool TextColumn::HoldsProse() const {
  constexpr ptrdiff_t kFewestLines = 3;
  ptrdiff_t words = 0;
  for (const TextCell& line : lines) words += line.words;
  return size() >= kFewestLines && 2 * words >= 3 * size() && !is_of_cells && !holds_figures &&
         3 * CountLinesOfProse() >= 2 * size();
}

// As the rows of a table are, whose gaps stand below one another. Those of justified prose don't.
bool TextColumn::IsOfCells() const {
  if (2 * std::ssize(cells) <= 3 * size()) return false;
  TextCells sorted = cells;
  std::ranges::sort(sorted, {},
                    [](const TextCell& cell) { return std::pair(cell.line, cell.box.left); });
  EngineVector<std::pair<int32_t, int>> edges;  // of gaps
  for (size_t i = 1; i < sorted.size(); ++i) {
    if (sorted[i].line != sorted[i - 1].line) continue;
    edges.emplace_back(sorted[i - 1].box.right, 1);
    edges.emplace_back(sorted[i].box.left, -1);
  }
  std::ranges::sort(edges);
  ptrdiff_t gaps = 0, most = 0;
  for (const auto& [column, change] : edges) most = std::max(most, gaps += change);
  return 2 * most > size();
}

// Numbers of as many digits are as wide as one another; the first words of prose differ. Above them
// may stand a heading.
bool TextColumn::StartsAlike() const {
  constexpr ptrdiff_t kFewestBelowHeading = 3;
  const auto first = lines.begin() + (size() > kFewestBelowHeading ? 1 : 0);
  return size() > 1 && std::all_of(first, lines.end(), [&](const TextCell& line) {
           return 4 * std::abs(line.first_word.Width() - first->first_word.Width()) <= letter_size;
         });
}

// Justified prose ends at the right edge, too. But it keeps to the left edge, where only the line
// after a short one is indented, and its lines begin with different words.
bool TextColumn::IsFlushRight() const {
  const auto is_near = [this](int32_t a, int32_t b) { return 4 * std::abs(a - b) <= letter_size; };
  bool is_ragged = false;
  for (ptrdiff_t i = 1; i < size(); ++i) {
    const TextCell &above = lines[i - 1], &line = lines[i];
    if (!is_near(above.box.right, line.box.right)) return false;
    const bool may_end_indent = i == 1 && line.box.left < above.box.left;
    is_ragged |= !may_end_indent && !is_near(above.box.left, line.box.left);
  }
  return is_ragged || StartsAlike();
}

// For the next word.
bool TextColumn::HasRoom(ptrdiff_t line) const {
  return line + 1 >= size() ||
         lines[line].box.right + letter_size / 4 + lines[line + 1].first_word.Width() <= box.right;
}

bool TextColumn::IsFull(ptrdiff_t line) const {
  constexpr int32_t kFewestWords = 3;
  return lines[line].words >= kFewestWords && !HasRoom(line);
}

// A word without tall letters looks smaller than it is.
bool TextColumn::HasRowWith(const TextCell& line) const {
  return std::ranges::any_of(lines, [&](const TextCell& own) {
    const auto [smaller, larger] =
        std::minmax(std::max(own.size, letter_size), std::max(line.size, letter_size));
    return 5 * std::abs(own.BaselineAt(line.box.MiddleX()) - line.baseline) <= 2 * smaller &&
           5 * smaller >= 3 * larger;
  });
}

ptrdiff_t TextColumn::CountRowsWith(const TextColumn& other) const {
  return std::ranges::count_if(lines, [&](const TextCell& line) { return other.HasRowWith(line); });
}

int32_t ClosestPitch(const TextColumn& column) {
  EngineVector<int32_t> pitches;
  // A dash that's alone in its line stands above the baseline.
  const auto is_dash = [&column](const TextCell& line) {
    return 2 * line.size < column.letter_size;
  };
  for (ptrdiff_t i = 1; i < column.size(); ++i) {
    const TextCell &above = column.lines[i - 1], &line = column.lines[i];
    const int32_t pitch = line.baseline - above.baseline;
    if (pitch >= column.letter_size && !is_dash(above) && !is_dash(line)) pitches.push_back(pitch);
  }
  if (pitches.empty()) return INT32_MAX;
  const auto closest = pitches.begin() + std::ssize(pitches) / 5;
  std::ranges::nth_element(pitches, closest);
  return *closest;
}

double SlopeOf(const TextCells& cells) {
  EngineVector<double> slopes;
  for (const TextCell& cell : cells) slopes.push_back(cell.slope);
  return Median(slopes);
}

EngineVector<TextCells> PlanRows(TextCells cells) {
  constexpr double kSameRow = 0.45;
  if (cells.empty()) return {};
  const int32_t size = LetterSize(cells);
  const double slope = SlopeOf(cells);
  const auto level = [slope](const TextCell& cell) {
    return cell.baseline - slope * cell.box.MiddleX();
  };
  std::ranges::stable_sort(cells, {}, level);
  EngineVector<TextCells> rows;
  for (const TextCell& cell : cells) {
    const bool is_new =
        rows.empty() || level(cell) - level(rows.back()[rows.back().size() / 2]) >= kSameRow * size;
    if (is_new) rows.emplace_back();
    rows.back().push_back(cell);
  }
  for (TextCells& row : rows) {
    std::ranges::sort(row, {}, [](const TextCell& cell) { return cell.box.left; });
  }
  return rows;
}

}  // namespace dorvane
