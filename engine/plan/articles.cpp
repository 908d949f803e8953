#include "engine/plan/articles.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

class ArticleFinder {
 public:
  ArticleFinder(std::span<const TextCells> rows, int32_t letter_size, double slope)
      : rows_(rows), size_(letter_size), slope_(slope) {}

  // Columns that go on may have headings of their own at one height, but never beside an article of
  // several columns.
  size_t FindNext() const {
    EngineVector<size_t> starts;
    for (size_t i = 0; i < rows_.size(); ++i) {
      if (BeginArticles(i)) starts.push_back(i);
    }
    bool is_any_wide = false;
    for (size_t i = 0; i < starts.size() && !is_any_wide; ++i) {
      is_any_wide = IsOneWide(starts[i], i + 1 < starts.size() ? starts[i + 1] : rows_.size());
    }
    const auto next = std::ranges::find_if(starts, [](size_t start) { return start > 0; });
    return is_any_wide && next != starts.end() ? *next : 0;
  }

 private:
  // Where the edge of a cell would stand at the left of the page.
  int32_t Level(const TextCell& cell, int32_t edge) const {
    return edge - static_cast<int32_t>(std::lround(slope_ * cell.box.MiddleX()));
  }

  bool IsHeading(const TextCell& cell) const { return 5 * cell.size >= 6 * size_; }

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
      if (Level(cell, cell.box.top) < bottom) beside.push_back(cell);
    }
    std::ranges::sort(beside, {}, [](const TextCell& cell) { return cell.box.left; });
    return beside;
  }

  // Whether nothing but headings stands there, below white.
  bool BeginArticles(size_t row) const {
    constexpr size_t kRowsAbove = 4;
    const TextCells heads = Beside(row);
    if (heads.size() < 2 ||
        !std::ranges::all_of(heads, [this](const TextCell& cell) { return IsHeading(cell); })) {
      return false;
    }
    const size_t above = std::min(kRowsAbove, row);
    return std::ranges::none_of(
        CellsOf(rows_.subspan(row - above, above)), [&](const TextCell& upper) {
          return std::ranges::any_of(heads, [&](const TextCell& head) {
            return Level(head, head.box.top) - Level(upper, upper.box.bottom) <= size_;
          });
        });
  }

  // Whether several columns of prose stand below one of the headings.
  bool IsOneWide(size_t start, size_t end) const {
    const TextCells heads = Beside(start), text = CellsOf(rows_.subspan(start, end - start));
    for (size_t i = 0; i < heads.size(); ++i) {
      const int32_t left = heads[i].box.left - size_;
      const int32_t right = i + 1 < heads.size() ? heads[i + 1].box.left - size_ : INT32_MAX;
      TextCells own;
      for (const TextCell& cell : text) {
        if (cell.box.left >= left && cell.box.left < right && !IsHeading(cell)) own.push_back(cell);
      }
      if (own.empty()) continue;
      const auto is_prose = [](const TextCells& column) {
        return !column.empty() && TextColumn(column).is_running;
      };
      if (std::ranges::count_if(PartsBetweenGutters(own), is_prose) > 1) return true;
    }
    return false;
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
