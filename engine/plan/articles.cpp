#include "engine/plan/articles.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

class ArticleFinder {
 public:
  ArticleFinder(std::span<const TextCells> rows, int32_t letter_size, double slope)
      : rows_(rows), size_(letter_size), slope_(slope) {}

  // Two columns that go on may have headings of their own at one height, but never beside an
  // article of several columns.
  size_t FindNext() const {
    EngineVector<size_t> starts;
    for (size_t i = 0; i < rows_.size(); ++i) {
      if (!HeadingsAt(i).empty()) starts.push_back(i);
    }
    bool are_sure = false;
    for (size_t i = 0; i < starts.size() && !are_sure; ++i) {
      are_sure = CountColumns(starts[i], i + 1 < starts.size() ? starts[i + 1] : rows_.size()) > 2;
    }
    const auto next = std::ranges::find_if(starts, [](size_t start) { return start > 0; });
    return are_sure && next != starts.end() ? *next : 0;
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

  bool IsHeading(const TextCell& cell) const { return 5 * cell.size >= 6 * size_; }

  // From left to right, if there are several and nothing but white is above and between them.
  TextCells HeadingsAt(size_t row) const {
    constexpr size_t kRowsAbove = 4;
    TextCells heads = Beside(row);
    if (!std::ranges::all_of(heads, [this](const TextCell& cell) { return IsHeading(cell); })) {
      return {};
    }
    const int32_t largest = std::ranges::max(heads, {}, &TextCell::size).size;
    const auto is_close_below = [&](const TextCell& upper) {
      const bool is_name = 5 * upper.size >= 6 * largest;  // of the newspaper
      return !is_name && std::ranges::any_of(heads, [&](const TextCell& head) {
        return Level(head, head.box.top) - Level(upper, upper.box.bottom) <= 3 * size_ / 4;
      });
    };
    const size_t above = std::min(kRowsAbove, row);
    if (std::ranges::any_of(CellsOf(rows_.subspan(row - above, above)), is_close_below)) return {};
    JoinWords(heads);
    return heads.size() > 1 ? heads : TextCells();
  }

  // What stands beside a row, with it. Of headings that begin at one height, the larger have lower
  // baselines.
  TextCells Beside(size_t row) const {
    constexpr size_t kNextRows = 3;
    int32_t bottom = INT32_MIN;
    for (const TextCell& cell : rows_[row]) {
      bottom = std::max(bottom, Level(cell, cell.box.bottom));
    }
    TextCells beside;
    for (const TextCell& cell :
         CellsOf(rows_.subspan(row, std::min(kNextRows, rows_.size() - row)))) {
      if (Level(cell, cell.box.top) <= bottom) beside.push_back(cell);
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

  // Of prose, below the headings of a row.
  ptrdiff_t CountColumns(size_t start, size_t end) const {
    const TextCells heads = HeadingsAt(start);
    EngineVector<TextCells> texts(heads.size());
    for (const TextCell& cell : CellsOf(rows_.subspan(start, end - start))) {
      const auto is_right = [&](const TextCell& head) {
        return head.box.left - size_ > cell.box.left;
      };
      const auto next = std::ranges::find_if(heads, is_right);
      if (next != heads.begin() && !IsHeading(cell)) {
        texts[static_cast<size_t>(next - heads.begin() - 1)].push_back(Upright(cell));
      }
    }
    ptrdiff_t count = 0;
    for (const TextCells& text : texts) {
      for (const TextCells& column : PartsBetween(FindGutters(text, size_ / 2), text)) {
        count += !column.empty() && TextColumn(column).is_running;
      }
    }
    return count;
  }

  const std::span<const TextCells> rows_;
  const int32_t size_;
  const double slope_;
};

}  // namespace

size_t FindNextArticles(std::span<const TextCells> rows, int32_t letter_size, double slope) {
  return ArticleFinder(rows, letter_size, slope).FindNext();
}

}  // namespace dorvane
