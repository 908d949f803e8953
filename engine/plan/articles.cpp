#include "engine/plan/articles.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/plan/column_judge.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

class ArticleFinder {
 public:
  ArticleFinder(std::span<const TextCells> rows, int32_t letter_size, double slope)
      : rows_(rows), size_(letter_size), slope_(slope), stroke_(StrokeOf(rows)) {}

  // Two columns that go on may have headings of their own at one height, but never beside an
  // article of several columns.
  EngineVector<size_t> Find() const {
    EngineVector<size_t> starts;
    for (size_t i = 0; i < rows_.size(); ++i) {
      if (!StartsAt(i).empty()) starts.push_back(i);
    }
    bool are_sure = false;
    for (size_t i = 0; i < starts.size() && !are_sure; ++i) {
      are_sure = CountColumns(starts[i], i + 1 < starts.size() ? starts[i + 1] : rows_.size()) > 2;
    }
    if (!are_sure) return {};
    std::erase(starts, 0);
    return starts;
  }

 private:
  // Where the edge of a cell would stand at the left of the page.
  int32_t Level(const TextCell& cell, int32_t edge) const {
    return edge - static_cast<int32_t>(std::lround(slope_ * cell.box.MiddleX()));
  }

  // Where it would stand on a page that isn't skewed, whose gutters don't lean.
  TextCell Upright(TextCell cell) const {
    const auto shift = static_cast<int32_t>(std::lround(slope_ * cell.box.top));
    cell.box.left += shift;
    cell.box.right += shift;
    return cell;
  }

  static double StrokeOf(std::span<const TextCells> rows) {
    EngineVector<double> strokes = {0};
    for (const TextCells& row : rows) {
      for (const TextCell& cell : row) strokes.push_back(cell.stroke);
    }
    return Median(strokes);
  }

  // In larger type than the text, or in bold.
  bool IsHeading(const TextCell& cell) const {
    return 5 * cell.size >= 6 * size_ ||
           (8 * cell.size >= 7 * size_ && 4 * cell.stroke > 5 * stroke_);
  }

  static bool IsBelow(const TextCell& cell, const TextCell& upper) {
    return cell.box.MiddleY() > upper.box.MiddleY() && cell.box.left <= upper.box.right &&
           cell.box.right >= upper.box.left;
  }

  // What begins side by side at a row, from left to right, if there are several and nothing but
  // white is above and between them. Beside a heading may stand what is none, as the title of a box
  // or a column that goes on, but with more white above it than a paragraph has.
  TextCells StartsAt(size_t row) const {
    constexpr size_t kRowsAbove = 4, kRowsBelow = 8;
    TextCells starts = Beside(row);
    const int32_t largest = std::ranges::max(starts, {}, &TextCell::size).size;
    const Rect all = BoundsOf(starts);
    const size_t above = std::min(kRowsAbove, row);
    const TextCells upper = CellsOf(rows_.subspan(row - above, above));
    // Of the newspaper, or what else leads them all.
    const auto is_name = [&](const TextCell& cell) {
      return 5 * cell.size >= 6 * largest && 2 * cell.box.Width() > all.Width();
    };
    const auto has_white_above = [&](const TextCell& start) {
      return std::ranges::none_of(upper, [&](const TextCell& cell) {
        const bool needs_more = !IsHeading(start) && IsBelow(start, cell);
        const int32_t white = Level(start, start.box.top) - Level(cell, cell.box.bottom);
        return !is_name(cell) && 4 * white <= (needs_more ? 6 : 3) * size_;
      });
    };
    const auto is_led = [&](const TextCell& start) { return IsLed(start, row); };
    if (!std::ranges::all_of(starts, has_white_above) || std::ranges::any_of(starts, is_led)) {
      return {};
    }
    JoinWords(starts);
    const TextCells lower = CellsOf(rows_.subspan(row, std::min(kRowsBelow, rows_.size() - row)));
    const bool has_heading = std::ranges::any_of(
        starts, [&](const TextCell& start) { return IsHeading(start) && LeadsText(start, lower); });
    return starts.size() > 1 && has_heading ? starts : TextCells();
  }

  // Whether what begins there is part of an article: nothing but a picture may stand between it and
  // a heading above. The name of a newspaper leads none.
  bool IsLed(const TextCell& start, size_t row) const {
    while (row > 0) {
      for (const TextCell& cell : rows_[--row]) {
        const bool may_be_dirt = cell.box.Width() < 2 * size_;  // in a picture
        if (may_be_dirt || !IsBelow(start, cell)) continue;
        return IsHeading(cell) && cell.size >= start.size &&
               (row > 0 || start.box.top - cell.box.bottom < 2 * start.size);
      }
    }
    return false;
  }

  // The price below an item, as large as a heading, leads none.
  static bool LeadsText(const TextCell& heading, const TextCells& lower) {
    return std::ranges::any_of(lower, [&heading](const TextCell& cell) {
      return IsBelow(cell, heading) && cell.box.top - heading.box.bottom < 2 * heading.size;
    });
  }

  // What stands beside a row, with it, but for the further lines of a heading. Of headings that
  // begin at one height, the larger have lower baselines. How large one is, its largest line tells.
  TextCells Beside(size_t row) const {
    constexpr size_t kNextRows = 4;
    int32_t bottom = INT32_MIN;
    for (const TextCell& cell : rows_[row]) {
      bottom = std::max(bottom, Level(cell, cell.box.bottom));
    }
    TextCells near = CellsOf(rows_.subspan(row, std::min(kNextRows, rows_.size() - row)));
    std::ranges::sort(near, {}, [this](const TextCell& cell) { return Level(cell, cell.box.top); });
    TextCells beside;
    for (const TextCell& cell : near) {
      const auto upper = std::ranges::find_if(
          beside, [&cell](const TextCell& other) { return IsBelow(cell, other); });
      if (upper == beside.end()) {
        if (Level(cell, cell.box.top) <= bottom) beside.push_back(cell);
      } else if (cell.box.top - upper->box.bottom <= size_) {
        upper->size = std::max(upper->size, cell.size);
      }
    }
    return beside;
  }

  // A large heading may have been parted between its words, above a gutter.
  static void JoinWords(TextCells& heads) {
    std::ranges::sort(heads, {}, [](const TextCell& cell) { return cell.box.left; });
    TextCells whole;
    for (const TextCell& head : heads) {
      if (!whole.empty() && 2 * (head.box.left - whole.back().box.right) < head.size) {
        BoxUnion(whole.back().box, head.box);
      } else {
        whole.push_back(head);
      }
    }
    heads = std::move(whole);
  }

  // Of prose, from one row to another.
  ptrdiff_t CountColumns(size_t start, size_t end) const {
    constexpr ptrdiff_t kFewestLines = 3;
    TextCells text;
    for (const TextCell& cell : CellsOf(rows_.subspan(start, end - start))) {
      if (!IsHeading(cell)) text.push_back(Upright(cell));
    }
    return std::ranges::count_if(ColumnsIn(text), [](const TextColumn& column) {
      ptrdiff_t words = 0;
      for (const TextCell& line : column.lines) words += line.words;
      return column.size() >= kFewestLines && words >= 2 * column.size() && !column.holds_figures &&
             3 * column.CountLinesOfProse() >= 2 * column.size();
    });
  }

  const std::span<const TextCells> rows_;
  const int32_t size_;
  const double slope_;
  const double stroke_;  // of most letters
};

}  // namespace

EngineVector<size_t> FindArticles(std::span<const TextCells> rows, int32_t letter_size,
                                  double slope) {
  return ArticleFinder(rows, letter_size, slope).Find();
}

}  // namespace dorvane
