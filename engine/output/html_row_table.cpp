#include "engine/output/html_row_table.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/document/document_queries.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

int64_t Spread(EngineVector<int32_t>& values) {
  const int32_t median = Median(values);
  int64_t spread = 0;
  for (const int32_t value : values) spread += std::abs(value - median);
  return spread;
}

}  // namespace

bool HtmlRowTable::AddRow(const DocLine& line, const LineBlock& block) {
  const size_t first = cells_.size();
  int column = std::max(BlockColumnAtWhite(nullptr, line, block), 0);
  const auto add = [&](const WhiteMarkup* white, int32_t left) {
    cells_.push_back({.line = &line,
                      .white = white,
                      .left = left,
                      .right = line.right,
                      .kind = block.columns[static_cast<size_t>(column)].kind});
  };
  add(nullptr, line.left);
  for (const WhiteMarkup& white : line.whites) {
    // A heading may stand where its block has no column, as a word over narrow figures does.
    const int next = BlockColumnAtWhite(&white, line, block);
    if (next <= column && (white.tab_flags & (kWideWhite | kVeryWideWhite)) == 0) continue;
    column = std::max(column, next);
    cells_.back().right = white.start;
    add(&white, white.end);
  }
  const int count = static_cast<int>(cells_.size() - first);
  for (size_t i = first; i < cells_.size(); ++i) {
    cells_[i].cells_in_row = count;
    cells_[i].right =
        std::max(cells_[i].right, cells_[i].left + 1);  // also on pages told with odd places
  }
  if (FindColumns() || first == 0) return true;
  cells_.resize(first);
  FindColumns();
  return false;
}

// The fullest rows tell the columns best. False when a cell is left without one.
bool HtmlRowTable::FindColumns() {
  columns_.clear();
  EngineVector<const Cell*> order;
  for (const Cell& cell : cells_) order.push_back(&cell);
  std::ranges::stable_sort(
      order, [](const Cell* a, const Cell* b) { return a->cells_in_row > b->cells_in_row; });
  for (const Cell* cell : order) AddToColumns(*cell);

  const Cell* before = nullptr;
  bool have_columns = true;
  for (Cell& cell : cells_) {
    const Range range = ColumnsOf(cell);
    const bool is_in_row = before != nullptr && before->line == cell.line;
    cell.first_column = is_in_row ? std::max(range.first, before->last_column + 1) : range.first;
    cell.last_column = range.last;
    have_columns = have_columns && cell.first_column <= cell.last_column;
    before = &cell;
  }
  for (int i = 0; i < std::ssize(columns_); ++i) columns_[static_cast<size_t>(i)].kind = KindOf(i);
  return have_columns;
}

HtmlRowTable::Range HtmlRowTable::ColumnsOf(const Cell& cell) const {
  const auto first = std::ranges::find_if(
      columns_, [&](const Column& column) { return column.right > cell.left; });
  const auto last = std::find_if(first, columns_.end(),
                                 [&](const Column& column) { return column.left >= cell.right; });
  return {.first = static_cast<int>(first - columns_.begin()),
          .last = static_cast<int>(last - columns_.begin()) - 1};
}

// Text across several columns leaves them as they are.
void HtmlRowTable::AddToColumns(const Cell& cell) {
  const auto [first, last] = ColumnsOf(cell);
  if (last < first) {
    columns_.insert(columns_.begin() + first, {.left = cell.left, .right = cell.right});
  } else if (first == last) {
    Column& column = columns_[static_cast<size_t>(first)];
    column.left = std::min(column.left, cell.left);
    column.right = std::max(column.right, cell.right);
  }
}

// The edge that most cells share. When several do, as the first cell has it.
TabKind HtmlRowTable::KindOf(int column) const {
  EngineVector<int32_t> lefts, rights, centres;
  TabKind kind = TabKind::kLeft;
  for (const Cell& cell : cells_) {
    if (cell.first_column != column || cell.last_column != column) continue;
    if (lefts.empty()) kind = cell.kind == TabKind::kDecimal ? TabKind::kRight : cell.kind;
    lefts.push_back(cell.left);
    rights.push_back(cell.right);
    centres.push_back((cell.left + cell.right) / 2);
  }
  if (lefts.size() < 2) return kind;
  const std::array<std::pair<TabKind, int64_t>, 3> spreads = {
      {{TabKind::kLeft, Spread(lefts)},
       {TabKind::kRight, Spread(rights)},
       {TabKind::kCentre, Spread(centres)}}};
  const auto least = std::ranges::min_element(spreads, {}, [kind](const auto& spread) {
    return std::pair(spread.second, spread.first != kind);
  });
  return least->first;
}

const HtmlRowTable::Cell* HtmlRowTable::CellBehind(const WhiteMarkup* white,
                                                   const DocLine& line) const {
  const auto cell = std::ranges::find_if(cells_, [&](const Cell& other) {
    return other.line == &line && other.white == white && other.first_column <= other.last_column;
  });
  return cell != cells_.end() ? &*cell : nullptr;
}

}  // namespace dorvane
