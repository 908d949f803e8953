#include "engine/lines/side_by_side.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <span>
#include <utility>

#include "engine/lines/vote_steps.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

struct Letter {
  RowRange rows;
  int32_t left;
  int32_t right;
};
using Letters = std::span<Letter>;

// Without those that look like pieces of vertical rules, which reach from line to line.
EngineVector<Letter> LettersOf(const FragmentList& fragments, const LineBuildParams& params) {
  EngineVector<Letter> letters;
  for (const SmartFragmentPointer& fragment : fragments) {
    const FragmentBox& box = fragment->box;
    if (box.Height() < params.min_text_height || box.Height() > params.max_text_height) continue;
    const bool may_be_rule = box.Height() > 5 * box.Width();
    if (may_be_rule) continue;
    letters.push_back({DeskewedRows(*fragment), box.left, box.right});
  }
  return letters;
}

// The letters above the first empty row. They must be ordered by their tops.
Letters FirstStretch(Letters letters) {
  int32_t bottom = letters.front().rows.bottom;
  size_t count = 1;
  while (count < letters.size() && letters[count].rows.top <= bottom) {
    bottom = std::max(bottom, letters[count++].rows.bottom);
  }
  return letters.first(count);
}

RowRange RowsOf(Letters letters) {
  RowRange rows = letters.front().rows;
  for (const Letter& letter : letters) {
    rows = {std::min(rows.top, letter.rows.top), std::max(rows.bottom, letter.rows.bottom)};
  }
  return rows;
}

// Whether a band holds the dots and accents over the letters of a short line.
bool AreMarksOver(const ProfileBand& letters, const ProfileBand& above) {
  return 2 * above.rows.Height() < letters.rows.Height() && 2 * above.peak < letters.peak;
}

// The two pieces of a broken letter, one close over the other.
bool AreOneLetter(Letters letters) {
  if (letters.size() != 2) return false;
  const Letter &a = letters.front(), &b = letters.back();
  const RowRange rows = RowsOf(letters);
  const int32_t white = rows.Height() - a.rows.Height() - b.rows.Height();
  return a.left <= b.right && b.left <= a.right && 8 * white < rows.Height();
}

EngineVector<ProfileBand> LinesOf(Letters letters, RowRange rows) {
  if (AreOneLetter(letters)) return {{.rows = RowsOf(letters)}};
  EngineVector<uint32_t> profile(static_cast<size_t>(rows.Height()));
  for (const Letter& letter : letters) {
    for (int32_t row = letter.rows.top; row <= letter.rows.bottom; ++row) {
      profile[static_cast<size_t>(row - rows.top)] +=
          static_cast<uint32_t>(letter.right - letter.left + 1);
    }
  }
  EngineVector<ProfileBand> lines;
  for (const ProfileBand& band : ProfileBands(profile, rows.top)) {
    if (!lines.empty() && AreMarksOver(band, lines.back())) lines.pop_back();
    lines.push_back(band);
  }
  return lines;
}

// Whether a line of one side stands beside one of the other. Tails and accents may reach into the
// next row of a table, but large type that reaches as far fills the gap between two small lines.
bool StandsBeside(const ProfileBand& line, const ProfileBand& other) {
  const int32_t height = line.rows.Height(), other_height = other.rows.Height();
  const bool is_large = 2 * height > 3 * other_height;
  const int32_t least_part = is_large ? 10 : 3;
  return least_part * RangeOverlapLength(line.rows, other.rows) > std::min(height, other_height);
}

// Whether it reaches into both, but has its middle in the white between them, as a cell beside one
// of two lines does.
bool StandsBetween(const ProfileBand& line, const ProfileBand& above, const ProfileBand& below) {
  const int32_t middle = (line.rows.top + line.rows.bottom) / 2;
  return line.rows.top < above.rows.bottom && middle > above.rows.bottom &&
         middle < below.rows.top && line.rows.bottom > below.rows.top;
}

// Whether a line of one side stands beside two of the other.
bool MeetsTwoLines(const EngineVector<ProfileBand>& lines,
                   const EngineVector<ProfileBand>& others) {
  return std::ranges::any_of(lines, [&others](const ProfileBand& line) {
    const auto is_between = [&line](const ProfileBand& above, const ProfileBand& below) {
      return StandsBetween(line, above, below);
    };
    return std::ranges::adjacent_find(others, is_between) != others.end() ||
           std::ranges::count_if(
               others, [&line](const ProfileBand& other) { return StandsBeside(line, other); }) > 1;
  });
}

// The middles of the gaps that run down between the letters and are wider than the blanks of the
// largest type, the widest first. They must be ordered by their left sides.
EngineVector<int32_t> FindGaps(Letters letters) {
  struct Gap {
    int32_t width, middle;
  };
  int32_t widest_blank = 0;
  for (const Letter& letter : letters) widest_blank = std::max(widest_blank, letter.rows.Height());
  EngineVector<Gap> gaps;
  int32_t right = letters.front().right;
  for (const Letter& letter : letters) {
    const int32_t width = letter.left - right;
    if (width > widest_blank) gaps.push_back({width, (letter.left + right) / 2});
    right = std::max(right, letter.right);
  }
  std::ranges::stable_sort(gaps, std::greater(), &Gap::width);
  EngineVector<int32_t> middles;
  for (const Gap& gap : gaps) middles.push_back(gap.middle);
  return middles;
}

// The middle of the gap between large letters, which all stand at one end, and small type, whose
// blanks are narrower. An initial stands nearer to its word. They must be ordered by their left
// sides.
std::optional<int32_t> FindChangeOfSize(Letters letters) {
  constexpr int kFewestSmall = 4;  // others are marks, as a colon is
  int32_t tallest = 0;
  for (const Letter& letter : letters) tallest = std::max(tallest, letter.rows.Height());
  const auto is_large = [tallest](const Letter& letter) {
    return 5 * letter.rows.Height() > 2 * tallest;
  };
  const bool starts_large = is_large(letters.front());
  const auto second = std::ranges::find(letters, !starts_large, is_large);
  const Letters before(letters.begin(), second), behind(second, letters.end());
  const Letters small = starts_large ? behind : before;
  if (std::ssize(small) < kFewestSmall ||
      std::ranges::find(behind, starts_large, is_large) != behind.end()) {
    return std::nullopt;
  }
  int32_t right = 0, height = 0;
  for (const Letter& letter : before) right = std::max(right, letter.right);
  for (const Letter& letter : small) height = std::max(height, letter.rows.Height());
  if (behind.front().left - right <= height) return std::nullopt;
  return (behind.front().left + right) / 2;
}

// What stands between two wide gaps of a line.
struct Cell {
  int32_t right;
  int32_t baseline;  // deskewed
  int32_t height;    // of its letters
  size_t letters;    // as high as others
  size_t row;
};

// Without those that hold but marks, which stand anywhere.
EngineVector<Cell> CellsOf(const LineRecord& line) {
  const auto height_of = [](std::span<const SmartFragmentPointer> letters) {
    int32_t height = 0;
    for (const SmartFragmentPointer& letter : letters)
      height = std::max(height, letter->box.Height());
    return height;
  };
  const FragmentVector letters(line.main.begin(), line.main.end());
  const std::span all(letters);
  const int32_t size = height_of(all);
  EngineVector<Cell> cells;
  for (size_t first = 0, end; first < all.size(); first = end) {
    end = first + 1;
    while (end < all.size() && 2 * (all[end]->box.left - all[end - 1]->box.right) < 3 * size) ++end;
    const std::span cell = all.subspan(first, end - first);
    const int32_t height = height_of(cell);
    if (2 * height < size) continue;
    EngineVector<int32_t> bottoms;
    for (const SmartFragmentPointer& letter : cell) {
      if (2 * letter->box.Height() > height) bottoms.push_back(DeskewedRows(*letter).bottom);
    }
    cells.push_back({cell.back()->box.right, Median(bottoms), height, bottoms.size(), 0});
  }
  return cells;
}

// Whether the lines on both sides of a gap stand at different heights, up to the next gaps. The
// letters must be ordered by their left sides.
bool HasOtherLinesBeside(Letters letters, int32_t gap, const EngineVector<int32_t>& gaps,
                         RowRange rows) {
  int32_t first = letters.front().left, end = letters.back().left + 1;
  for (const int32_t other : gaps) {
    if (other < gap) first = std::max(first, other);
    if (other > gap) end = std::min(end, other);
  }
  const auto from = [letters](int32_t column) {
    return std::ranges::lower_bound(letters, column, {}, &Letter::left);
  };
  const EngineVector<ProfileBand> left_lines = LinesOf({from(first), from(gap)}, rows);
  const EngineVector<ProfileBand> right_lines = LinesOf({from(gap), from(end)}, rows);
  return MeetsTwoLines(left_lines, right_lines) || MeetsTwoLines(right_lines, left_lines);
}

}  // namespace

EngineVector<FragmentList> TakeRowsApart(LineRecord& line) {
  EngineVector<Cell> cells = CellsOf(line);
  if (cells.size() < 2) return {};
  const auto [lowest, highest] = std::ranges::minmax(cells, {}, &Cell::height);
  const bool is_of_one_type = 2 * highest.height <= 3 * lowest.height;
  if (!is_of_one_type) return {};
  size_t rows = 0;
  for (auto cell = cells.begin(); cell != cells.end(); ++cell) {
    const auto same = std::find_if(cells.begin(), cell, [&](const Cell& other) {
      return 2 * std::abs(cell->baseline - other.baseline) < highest.height;
    });
    cell->row = same != cell ? same->row : rows++;
  }
  // The dashes of a drawing stand one by one.
  for (size_t row = 0; row < rows; ++row) {
    const auto holds_word = [row](const Cell& cell) { return cell.row == row && cell.letters > 2; };
    if (rows < 2 || std::ranges::none_of(cells, holds_word)) return {};
  }
  EngineVector<FragmentList> parts(rows);
  for (FragmentList* const fragments : {&line.main, &line.secondary, &line.marks, &line.rules}) {
    while (!fragments->empty()) {
      const int32_t left = fragments->front()->box.left;
      const auto cell =
          std::ranges::find_if(cells, [left](const Cell& c) { return left <= c.right; });
      FragmentList& part = parts[cell != cells.end() ? cell->row : cells.back().row];
      part.splice(part.end(), *fragments, fragments->begin());
    }
  }
  return parts;
}

EngineVector<SideBySide> FindSidesBySide(const FragmentList& fragments,
                                         const LineBuildParams& params) {
  EngineVector<SideBySide> found;
  EngineVector<Letter> letters = LettersOf(fragments, params);
  std::ranges::sort(letters, {}, [](const Letter& letter) { return letter.rows.top; });
  std::optional<int32_t> bottom_above;
  for (Letters rest(letters); !rest.empty();) {
    const Letters stretch = FirstStretch(rest);
    rest = rest.subspan(stretch.size());
    const RowRange rows = RowsOf(stretch);
    const std::optional<int32_t> above = std::exchange(bottom_above, rows.bottom);
    std::ranges::sort(stretch, {}, &Letter::left);
    EngineVector<int32_t> columns = FindGaps(stretch);
    if (columns.empty()) {
      if (const std::optional<int32_t> change = FindChangeOfSize(stretch)) {
        columns.push_back(*change);
      }
    }
    // Beside a form with fields of its own, the widest gap may be one between these.
    const auto column = std::ranges::find_if(columns, [&](int32_t middle) {
      return HasOtherLinesBeside(stretch, middle, columns, rows);
    });
    if (column == columns.end()) continue;
    // Accents may stand outside of the letters' rows. So near, no letter has its middle, but full
    // stops of the line above have.
    const int32_t margin = params.min_text_height / 2 - 1;
    RowRange reach = {rows.top - margin, rows.bottom + margin};
    if (above) reach.top = std::max(reach.top, (*above + rows.top) / 2 + 1);
    if (!rest.empty()) {
      reach.bottom = std::min(reach.bottom, (rows.bottom + rest.front().rows.top) / 2);
    }
    found.push_back({reach, *column});
  }
  return found;
}

}  // namespace dorvane
