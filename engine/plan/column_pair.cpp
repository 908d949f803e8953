#include "engine/plan/column_pair.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/plan/column_rules.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

constexpr double kNarrowestGutter = 0.2;  // in letter sizes

class ColumnFinder {
 public:
  ColumnFinder(const BoxedRows& rows, const PageOfColumns& page)
      : rows_(rows.rows),
        boxes_(rows.boxes),
        text_(rows.box),
        size_(page.letter_size),
        slope_(page.slope),
        pictures_(page.pictures),
        holes_(page.holes) {}

  std::optional<GutterCourse> Follow(size_t row, const Gutter& gap, LinesAtGutter lines) const {
    GutterCourse found = {row, row, Upright(gap, rows_[row]), {}, {}, {}};
    Gutter& gutter = found.gutter;
    if (gutter.right - gutter.left < kNarrowestGutter * size_ ||
        !Pass(gutter, rows_[row], lines, found.starts)) {
      return std::nullopt;
    }
    const auto end_at = [&](size_t upper, size_t next) -> std::string_view {
      const std::string_view end = EndBetween(upper, Leaning(gutter, rows_[upper]));
      return !end.empty() || Pass(gutter, rows_[next], lines, found.starts) ? end : "a line across";
    };
    while (found.first_row > 0 && found.above.empty()) {
      found.above = end_at(found.first_row - 1, found.first_row - 1);
      found.first_row -= found.above.empty();
    }
    while (found.last_row + 1 < rows_.size() && found.below.empty()) {
      found.below = end_at(found.last_row, found.last_row + 1);
      found.last_row += found.below.empty();
    }
    return found;
  }

  ColumnPair ColumnsAlong(GutterCourse course) const {
    ColumnPair found;
    found.first_row = course.first_row;
    found.last_row = course.last_row;
    found.starts = std::move(course.starts);
    std::string_view &above = found.gutter.above, &below = found.gutter.below;
    above = course.above;
    below = course.below;
    LeaveOthersOut(course.gutter, found);
    if (above.empty()) above = "no text";
    if (below.empty()) below = "no text";
    Share(course.gutter, found);
    return found;
  }

 private:
  int32_t WhiteAbove(size_t row) const { return boxes_[row].top - boxes_[row - 1].bottom; }

  // Whether a row at the end of columns is read across, as it stands so far from them: the menu of
  // a web page, the foot of a magazine.
  bool IsAcross(const Gutter& upright, size_t row, size_t next, int32_t distance) const {
    const Gutter gutter = Leaning(upright, rows_[row]);
    const auto right = std::ranges::find_if(
        rows_[row], [&gutter](const TextCell& cell) { return cell.box.left >= gutter.right; });
    if (right == rows_[row].begin() || right == rows_[row].end()) return false;
    const size_t lower = std::max(row, next);
    return WhiteAbove(lower) > distance * LetterSize(rows_[row]) &&
           !HasHoleBetween(boxes_[lower - 1].bottom, boxes_[lower].top);
  }

  // Whether the parts of a row follow each other at one distance, as those of a menu do. The last
  // one may stand by itself at the right edge. Many columns stand as evenly, but have more lines,
  // and words of justified lines may, but these end where their columns do.
  bool IsMenu(std::span<const TextCells> rows, const Gutter& gutter) const {
    constexpr size_t kFewestParts = 4;
    constexpr size_t kNextRows = 3;
    const TextCells& row = rows[0];
    const auto has_many_parts = [&row](const TextCells& next) {
      return 2 * next.size() > row.size();
    };
    const bool is_over_both =
        row.front().box.right <= gutter.left && row.back().box.left >= gutter.right;
    if (row.size() < kFewestParts || !is_over_both ||
        std::ranges::any_of(rows.subspan(1, std::min(kNextRows, rows.size() - 1)),
                            has_many_parts)) {
      return false;
    }
    EngineVector<int32_t> gaps;
    for (size_t i = 1; i < row.size(); ++i) gaps.push_back(row[i].box.left - row[i - 1].box.right);
    if (gaps.size() >= kFewestParts) gaps.pop_back();
    const auto [narrowest, widest] = std::ranges::minmax(gaps);
    const auto end_before = [](const TextCells& cells, int32_t column) {
      int32_t end = 0;
      for (const TextCell& cell : cells) {
        if (cell.box.MiddleX() < column) end = std::max(end, cell.box.right);
      }
      return end;
    };
    const TextCells text = CellsOf(rows.subspan(1));
    const auto ends_with_text = [&](int32_t column) {
      return std::abs(end_before(row, column) - end_before(text, column)) <= size_;
    };
    return 3 * (widest - narrowest) <= size_ &&
           !(ends_with_text((gutter.left + gutter.right) / 2) && ends_with_text(kMaxPageSide));
  }

  // The date line of a newspaper, a running head or the menu of a web page may stand as close above
  // columns as their own headings. The first two are set to both edges of the page and far apart.
  // Some parts begin where no column does, as the headline of several columns may, too.
  bool IsHead(std::span<const TextCells> rows, const Gutter& gutter) const {
    constexpr int32_t kLeastGap = 3, kWidestIndent = 4;  // in letter sizes
    constexpr size_t kNextLines = 3;
    const TextCells& head = rows[0];
    const TextCells text = CellsOf(rows.subspan(1));
    const Rect page = BoundsOf(text);
    const auto is_close = [this](const TextCell& a, const TextCell& b) {
      return b.box.left - a.box.right < kLeastGap * size_;
    };
    // Below a column's first line beside an inset, more of them begin there.
    const auto is_within_column = [&](const TextCell& part) {
      EngineVector<int32_t> starts;
      for (const TextCell& cell : text) {
        if (starts.size() < kNextLines && cell.box.left <= part.box.right &&
            cell.box.right >= part.box.left) {
          starts.push_back(cell.box.left);
        }
      }
      return !starts.empty() && part.box.left - Median(starts) > kWidestIndent * size_;
    };
    const bool is_spread = head.size() > 1 && head[0].box.left <= page.left + size_ &&
                           head.back().box.right >= page.right - size_ &&
                           std::ranges::adjacent_find(head, is_close) == head.end();
    const auto has_none_below = [&text](const TextCell& part) {
      return std::ranges::none_of(text, [&part](const TextCell& cell) {
        return cell.box.left <= part.box.right && cell.box.right >= part.box.left;
      });
    };
    const bool is_menu = IsMenu(rows, gutter);
    return std::any_of(std::next(head.begin()), head.end(), [&](const TextCell& part) {
      return (is_spread || is_menu) &&
             ((!IsLarge(part, size_) && is_within_column(part)) || has_none_below(part));
    });
  }

  // On a skewed page gutters lean. They are kept as they would be at the top of the page.
  Gutter Leaning(const Gutter& gutter, const TextCells& row, int direction = 1) const {
    const int32_t shift = direction * static_cast<int32_t>(std::lround(slope_ * row[0].box.top));
    return {gutter.left - shift, gutter.right - shift};
  }
  Gutter Upright(const Gutter& gutter, const TextCells& row) const {
    return Leaning(gutter, row, -1);
  }

  // The part of a space within the cell that lies in the gutter.
  static WordSpace WidestSpace(const TextCell& cell, const Gutter& gutter) {
    WordSpace widest = {{0, 0}, nullptr};
    for (const auto& [gap, next_letter] : SpacesIn(cell)) {
      const Gutter common = {std::max(gap.left, gutter.left), std::min(gap.right, gutter.right)};
      if (common.right - common.left > widest.gap.right - widest.gap.left) {
        widest = {common, next_letter};
      }
    }
    return widest;
  }

  // Whether headings that stand side by side have become one line, with such white between them.
  // That of narrow type is still far wider than the spaces between its words.
  static bool MayBeHeadings(const TextCell& cell, const WordSpace& white) {
    constexpr double kNarrowest = 0.4;  // in letter sizes
    constexpr size_t kFewestSpaces = 4;
    if (white.gap.right - white.gap.left >= kNarrowestGap * cell.size) return true;
    EngineVector<int32_t> spaces;
    int32_t own = 0;
    for (const auto& [gap, next_letter] : SpacesIn(cell)) {
      spaces.push_back(gap.right - gap.left);
      if (next_letter == white.next_letter) own = spaces.back();
    }
    return spaces.size() >= kFewestSpaces && own >= kNarrowest * cell.size &&
           own >= 2 * Median(spaces);
  }

  // Takes what the row covers out of the gutter. False if too little of it is left.
  bool Pass(Gutter& gutter, const TextCells& row, LinesAtGutter lines,
            EngineVector<const Fragment*>& starts) const {
    const double narrowest = kNarrowestGutter * size_;
    Gutter rest = Leaning(gutter, row);
    const Fragment* start = nullptr;
    for (const TextCell& cell : row) {
      if (cell.box.right <= rest.left || cell.box.left >= rest.right) continue;
      const auto [left, right] = ColumnsOf(cell);
      if (right <= rest.left || left >= rest.right) continue;
      // Headings that stand side by side may have letters as large as the gutter is wide.
      const bool is_large = IsLarge(cell, size_);
      const WordSpace space =
          is_large || lines == LinesAtGutter::kParted ? WidestSpace(cell, rest) : WordSpace();
      const int32_t width = space.gap.right - space.gap.left;
      if (is_large && MayBeHeadings(cell, space)) {
        rest = space.gap;
        start = space.next_letter;
        continue;
      }
      const bool is_left = left - rest.left <= rest.right - right;
      const Gutter outside = is_left ? Gutter{right, rest.right} : Gutter{rest.left, left};
      if (outside.right - outside.left >= narrowest) {
        rest = outside;
        continue;
      }
      if (lines == LinesAtGutter::kWhole || is_large || width < narrowest) return false;
      rest = space.gap;
      start = space.next_letter;
    }
    gutter = Upright(rest, row);
    if (start != nullptr) starts.push_back(start);
    return true;
  }

  bool HasHoleBetween(int32_t top, int32_t bottom) const {
    return std::ranges::any_of(holes_, [top, bottom](const Rect& hole) {
      return hole.top >= top && hole.bottom <= bottom;
    });
  }

  // Whether the left column goes on by itself below a blank band, as beside a figure: with prose,
  // or no further down than its parts stand apart. Those of a ticket tell whether small print is
  // its own, where these are near.
  bool GoesOnBelow(size_t next, const Gutter& gutter) const {
    constexpr size_t kNear = 4;
    const auto is_left = [&gutter](const TextCell& cell) {
      return 2 * cell.box.right <= gutter.left + gutter.right;
    };
    const TextCells rest = CellsOf(std::span(rows_).subspan(next));
    if (!std::ranges::all_of(rest, is_left)) return false;
    const bool is_foot = IsFoot(next);
    if (!is_foot && TextColumn(rest).is_running) return true;
    int32_t top = boxes_[next].top, gap = 0;
    size_t lines = is_foot ? kNear : next;
    for (size_t i = next; i > 0 && lines > 0; --i) {
      const TextCell& first = rows_[i - 1][0];
      if (first.box.left >= gutter.right) continue;
      if (!is_left(first)) return false;
      const int32_t own = top - first.baseline;  // some letters reach below it
      if (gap > 0 && 8 * own >= 7 * gap && !HasHoleBetween(first.box.bottom, top)) return true;
      if (gap == 0) gap = own;
      top = first.box.top;
      --lines;
    }
    return false;
  }

  // Whether each column goes on with a heading of its own, as articles do that stand one below the
  // other. One heading may have more lines, or begin a little higher.
  bool HaveOwnHeadings(size_t next, const Gutter& gutter) const {
    bool is_left = false, is_right = false;
    for (; next < rows_.size(); ++next) {
      bool is_heading = false;
      for (const TextCell& cell : rows_[next]) {
        if (!IsLarge(cell, size_)) continue;
        const bool is_over_both = cell.box.left < gutter.left && cell.box.right > gutter.right;
        if (is_over_both && !MayBeHeadings(cell, WidestSpace(cell, gutter))) return false;
        is_left |= is_over_both || cell.box.MiddleX() < gutter.left;
        is_right |= is_over_both || cell.box.MiddleX() >= gutter.left;
        is_heading = true;
      }
      if (!is_heading) break;
    }
    return is_left && is_right;
  }

  // The longest line tells: there may be specks above it, or beside it.
  static int32_t SizeOf(const TextCells& lines) {
    const auto width = [](const TextCell& cell) { return cell.box.Width(); };
    return std::ranges::max(lines, {}, width).size;
  }

  // A few lines in smaller print, from the first one on, below all columns.
  bool IsFoot(size_t first) const {
    constexpr size_t kMostRows = 3;
    const int32_t size =
        std::max(SizeOf(rows_[first]), SizeOf(CellsOf(std::span(rows_).subspan(first))));
    return rows_.size() - first <= kMostRows &&
           6 * size <= 5 * std::min(size_, SizeOf(rows_[first - 1]));
  }

  // Pictures that touch may be one that was found in pieces.
  bool IsAcross(const Rect& picture, const Gutter& gutter, int32_t play) const {
    Rect whole = picture;
    for (const Rect& box : pictures_) {
      const int32_t gap = std::max(box.left - whole.right, whole.left - box.right);
      if (3 * gap <= play && std::abs(box.top - picture.top) <= play &&
          std::abs(box.bottom - picture.bottom) <= play) {
        BoxUnion(whole, box);
      }
    }
    return whole.left < gutter.left && whole.right > gutter.right;
  }

  // Whether one stands between two lines, above or below both columns.
  bool HasPictureAcross(int32_t top, int32_t bottom, const Gutter& gutter) const {
    return std::ranges::any_of(pictures_, [&](const Rect& box) {
      return box.top > top - size_ && box.bottom < bottom + size_ && IsAcross(box, gutter, size_);
    });
  }

  // How much of the rows between two lines a picture fills that stands in one of the columns.
  int32_t PictureIn(const Rect& columns, int32_t top, int32_t bottom, const Gutter& gutter) const {
    int32_t most = 0;
    for (const Rect& box : pictures_) {
      if (box.left >= columns.right || box.right <= columns.left) continue;
      const int32_t common = std::min(box.bottom, bottom) - std::max(box.top, top);
      if (common > most && !IsAcross(box, gutter, size_)) most = common;
    }
    return most;
  }

  // Whether text begins with one. Of headings side by side, the larger may stand a little lower.
  bool HasHeading(size_t first) const {
    constexpr size_t kRows = 2;
    const std::span<const TextCells> text = std::span(rows_).subspan(first);
    const TextCells head = CellsOf(text.first(std::min(kRows, text.size())));
    return std::ranges::any_of(head, [this](const TextCell& cell) { return IsLarge(cell, size_); });
  }

  // The widest white through both columns between two heights.
  int32_t WidestBand(int32_t top, int32_t bottom) const {
    int32_t widest = 0;
    for (size_t i = 1; i < boxes_.size(); ++i) {
      widest =
          std::max(widest, std::min(boxes_[i].top, bottom) - std::max(boxes_[i - 1].bottom, top));
    }
    return widest;
  }

  // Whether a blank band is no wider than white within one column, beside which the other one goes
  // on: both may have some at one height by chance, as the parts of a side column and the text of a
  // CV do. That above small print at the foot of a page is no such white.
  bool IsWithinColumns(size_t upper, const Gutter& gutter) const {
    constexpr int32_t kWidest = 5;  // in letter sizes
    const int32_t band = WhiteAbove(upper + 1);
    if (band > kWidest * size_ || IsFoot(upper + 1)) return false;
    const auto is_across = [&gutter](const TextCells& row) {
      return std::ranges::any_of(row, [&gutter](const TextCell& cell) {
        return cell.box.left < gutter.left && cell.box.right > gutter.right;
      });
    };
    const auto has_such_white = [&](const TextColumn& column) {
      for (ptrdiff_t i = 1; i < column.size(); ++i) {
        const int32_t end = column.lines[i - 1].box.bottom, next = column.lines[i].box.top;
        if (8 * (next - end) >= 7 * band && 2 * WidestBand(end, next) <= band) return true;
      }
      return false;
    };
    const auto middle = rows_.begin() + static_cast<ptrdiff_t>(upper) + 1;
    const auto first = std::find_if(std::reverse_iterator(middle), rows_.rend(), is_across).base();
    const auto end = std::find_if(middle, rows_.end(), is_across);
    const auto sides_between = [&gutter](auto from, auto to) {
      return PartsBetween({gutter}, CellsOf({from, to}));
    };
    // A title may stand above one of them alone.
    if (std::ranges::any_of(sides_between(first, middle), &TextCells::empty) ||
        std::ranges::any_of(sides_between(middle, end), &TextCells::empty)) {
      return false;
    }
    EngineVector<TextColumn> columns;
    for (TextCells& side : sides_between(first, end)) columns.emplace_back(std::move(side));
    return std::ranges::any_of(columns, &TextColumn::is_running) &&
           std::ranges::any_of(columns, has_such_white);
  }

  // Whether neither column goes on below some white, as below an address and the data beside it.
  // Nothing more stands in the right one, and beside the left one another begins, or a line reaches
  // over both: what a letter begins with may be too short for that. What follows far more white
  // further down tells nothing: that ends the columns there.
  bool HasOthersBelow(size_t next, const Gutter& gutter) const {
    if (rows_[next - 1].back().box.left < gutter.right) return false;
    const EngineVector<TextCells> sides =
        PartsBetween({gutter}, CellsOf(std::span(rows_).first(next)));
    const auto may_go_on = [](const TextCells& side) {
      return side.empty() || TextColumn(side).is_running;
    };
    const int32_t end = BoundsOf(sides[0]).right;
    bool has_other = false;
    for (size_t row = next; row < rows_.size() && WhiteAbove(row) <= 2 * WhiteAbove(next); ++row) {
      const Rect& last = rows_[row].back().box;
      if (last.left >= gutter.right) return false;
      has_other |= last.left > end;
      if (last.left <= end && last.right > gutter.right) {
        return has_other || (row > next && std::ranges::none_of(sides, may_go_on));
      }
    }
    return has_other;
  }

  // Whether a heading by itself leads text across both columns. It may be too short to cross the
  // gutter.
  bool LeadsTextAcross(size_t row, const Gutter& gutter) const {
    if (rows_[row].size() > 1 || !IsHeading(rows_[row][0], size_) || row + 1 == rows_.size()) {
      return false;
    }
    const Rect& text = boxes_[row + 1];
    return text.left < gutter.left && text.right > gutter.right &&
           WhiteAbove(row) > std::max(WhiteAbove(row + 1), size_);
  }

  // How much white above a row ends the columns. Headings within these have more space above them,
  // a line by itself needs less, small print below all columns less still, and a heading of what
  // follows none. But below text the right column may go on a little above the left one.
  int32_t LeastWhiteAbove(size_t row, const Gutter& gutter) const {
    if (IsFoot(row)) return SizeOf(rows_[row]);
    if (LeadsTextAcross(row, gutter)) return 0;
    const TextCells& own = rows_[row];
    const bool is_last = row + 1 == rows_.size();
    const bool goes_on_first = !is_last && AreOfOneSize(rows_[row - 1][0], own[0]) &&
                               own[0].box.left >= gutter.right &&
                               rows_[row + 1][0].box.left < gutter.right;
    if (own.size() == 1 && !goes_on_first) return 2 * size_;
    const bool is_heading = !is_last && WhiteAbove(row + 1) > size_;
    return (is_heading ? 4 : 3) * size_;
  }

  // What ends the columns between two rows; empty if they go on.
  std::string_view EndBetween(size_t upper, const Gutter& gutter) const {
    const size_t lower = upper + 1;
    if ((IsRuleAcross(rows_, upper) && HasHeading(lower)) || AreFramedApart(rows_, upper)) {
      return "a rule";
    }
    const int32_t end = boxes_[upper].bottom, next = boxes_[lower].top;
    if (HasHoleBetween(end, next)) return {};
    // A page number may stand so close below that columns would take it in. Lines of two narrow
    // columns may have become one.
    const Rect& first = rows_[lower][0].box;
    if (rows_[lower].size() == 1 && first.MiddleX() > gutter.left &&
        first.MiddleX() < gutter.right && 4 * first.Width() < 3 * boxes_[upper].Width()) {
      return "a line in the gutter";
    }
    if (HaveOwnHeadings(lower, gutter) && !HasPictureAcross(end, next, gutter)) return {};
    const int32_t white = next - end - PictureIn(text_, end, next, gutter);
    if (white > size_ && HasOthersBelow(lower, gutter)) return "other text";
    const bool go_on = white <= LeastWhiteAbove(lower, gutter) || IsWithinColumns(upper, gutter) ||
                       GoesOnBelow(lower, gutter);
    return go_on ? std::string_view() : "a blank band";
  }

  // How many rows above columns are a title of all, or its authors: they stand in the middle, which
  // may be within one of three columns, and further from these than lines of a column do. A
  // headline that's wider than a column needn't.
  size_t CountTitles(size_t first, size_t last) const {
    const auto is_headline = [&](size_t row) {
      const Rect box = boxes_[row];
      return std::ranges::all_of(rows_[row],
                                 [this](const auto& cell) { return IsLarge(cell, size_); }) &&
             std::ranges::any_of(
                 FindGutters(CellsOf(std::span(rows_).subspan(row + 1, last - row))),
                 [&box](const Gutter& gap) {
                   return box.left < gap.left && box.right > gap.right;
                 });
    };
    size_t next = first + 1;
    while (next < last && 2 * (WhiteAbove(next) - WhiteAbove(next + 1)) <= size_ &&
           !is_headline(next - 1)) {
      ++next;
    }
    if (next >= last) return 0;
    Rect title, columns;
    for (size_t i = first; i <= last; ++i) BoxUnion(i < next ? title : columns, boxes_[i]);
    const bool is_in_middle = std::abs(title.MiddleX() - columns.MiddleX()) <= size_;
    return is_in_middle && 3 * title.Width() < 2 * columns.Width() ? next - first : 0;
  }

  // How many rows hold the next lines of a headline across the gutter, which may be too short to
  // reach over it.
  size_t CountLinesOfHeadline(const Gutter& gutter, size_t first, size_t last) const {
    if (first == 0) return 0;
    const Gutter above = Leaning(gutter, rows_[first - 1]);
    const auto is_across = [&above](const TextCell& cell) {
      return cell.box.left < above.left && cell.box.right > above.right;
    };
    const auto headline = std::ranges::find_if(rows_[first - 1], is_across);
    if (headline == rows_[first - 1].end() || !IsLarge(*headline, size_)) return 0;
    const TextCell* line = &*headline;
    size_t next = first;
    for (; next < last && rows_[next].size() == 1; ++next) {
      const TextCell& cell = rows_[next][0];
      if (!IsLarge(cell, size_) || !AreOfOneSize(*line, cell) ||
          cell.box.top - line->box.bottom > line->size || cell.box.left > headline->box.right ||
          cell.box.right < headline->box.left) {
        break;
      }
      line = &cell;
    }
    return next - first;
  }

  // Rows at the ends that aren't the columns' own.
  void LeaveOthersOut(const Gutter& gutter, ColumnPair& found) const {
    size_t &first = found.first_row, &last = found.last_row;
    first += CountLinesOfHeadline(gutter, first, last);
    // The name of the newspaper may stand above its date, and a rule between them.
    constexpr size_t kMostRowsOfName = 4;
    const auto is_large = [this](const TextCell& cell) { return IsLarge(cell, size_); };
    const size_t top = first;
    bool is_name = true;  // so far
    for (size_t row = top; row < last && (is_name || row <= top + kMostRowsOfName); ++row) {
      const auto below_name = std::span(rows_).subspan(row, last - row + 1);
      const bool is_below_name = is_name || IsRuleAcross(rows_, row - 1);
      if (is_below_name && IsHead(below_name, Leaning(gutter, rows_[row]))) {
        first = row + 1;
        found.gutter.above = "a row of its own";
        if (!is_name) break;
      } else {
        is_name = is_name && std::ranges::all_of(rows_[row], is_large);
      }
    }
    while (first < last && IsAcross(gutter, first, first + 1, 2)) {
      ++first;
      found.gutter.above = "a row of its own";
    }
    while (first < last && IsAcross(gutter, last, last - 1, last + 1 == rows_.size() ? 1 : 2)) {
      --last;
      found.gutter.below = "a row of its own";
    }
    while (const size_t titles = CountTitles(first, last)) {
      first += titles;
      found.gutter.above = "a title";
    }
  }

  // Each cell goes to its column.
  void Share(const Gutter& upright, ColumnPair& found) const {
    size_t left_rows = 0, right_rows = 0;
    for (size_t i = found.first_row; i <= found.last_row; ++i) {
      const size_t left_before = found.left.size(), right_before = found.right.size();
      bool is_both = false;
      const Gutter gutter = Leaning(upright, rows_[i]);
      for (const TextCell& cell : rows_[i]) {
        const bool is_left = cell.box.left + cell.box.right < gutter.left + gutter.right;
        (is_left ? found.left : found.right).push_back(cell);
        is_both |= cell.box.left < gutter.left && cell.box.right > gutter.right;
      }
      left_rows += is_both || found.left.size() > left_before;
      right_rows += is_both || found.right.size() > right_before;
    }
    found.height = std::min(left_rows, right_rows);
    Rect text = BoundsOf(found.left);
    BoxUnion(text, BoundsOf(found.right));
    const Gutter gutter = Leaning(upright, rows_[(found.first_row + found.last_row) / 2]);
    found.gutter.box = {gutter.left, text.top, gutter.right, text.bottom};
  }

  const TextRows& rows_;
  const std::span<const Rect> boxes_;  // of the rows
  const Rect text_;
  const int32_t size_;
  const double slope_;
  const std::span<const Rect> pictures_;
  const std::span<const Rect> holes_;
};

}  // namespace

BoxedRows::BoxedRows(const EngineVector<TextCells>& text) : rows(text) {
  boxes.reserve(rows.size());
  for (const TextCells& row : rows) BoxUnion(box, boxes.emplace_back(BoundsOf(row)));
}

std::optional<GutterCourse> FollowGutter(const BoxedRows& rows, size_t row, const Gutter& gap,
                                         LinesAtGutter lines, const PageOfColumns& page) {
  return ColumnFinder(rows, page).Follow(row, gap, lines);
}

ColumnPair ColumnsAlong(const BoxedRows& rows, GutterCourse course, const PageOfColumns& page) {
  return ColumnFinder(rows, page).ColumnsAlong(std::move(course));
}

}  // namespace dorvane
