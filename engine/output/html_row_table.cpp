#include "engine/output/html_row_table.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

int32_t LineHeight(const DocLine& line) {
  return std::max(DocFontOrDefault(line.main_font).line_height, 0);
}

int32_t DistanceOf(const DocLine& a, const DocLine& b) {
  return std::abs(a.baseline - b.baseline);
}

// To the next line that isn't beside it, in the table or behind it.
int32_t DistanceBelow(const DocLine& line) {
  constexpr int32_t kNothingBelow = 100'000;
  for (const DocLine* next = DocLineNext(line); next != nullptr; next = DocLineNext(*next)) {
    const int32_t distance = DistanceOf(*next, line);
    if (4 * distance >= 3 * LineHeight(line)) return distance;
  }
  return kNothingBelow;
}

bool HasFigures(std::span<const DocChar> text) {
  return std::ranges::any_of(
      text, [](const DocChar& character) { return CharClassTest(character.code, kDigit); });
}

// A heading may stand where its block has no column, as a word over narrow figures does. A blank
// between words parts no cells, wherever a column begins.
bool PartsCells(const WhiteMarkup& white, const DocLine& line, bool begins_column) {
  constexpr int32_t kWiderThanBlank = 4;  // quarter characters
  if ((white.tab_flags & (kWideWhite | kVeryWideWhite)) != 0) return true;
  return begins_column &&
         ToQuarterChars(white.end - white.start, line.main_font) >= kWiderThanBlank;
}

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
    const int next = BlockColumnAtWhite(&white, line, block);
    if (!PartsCells(white, line, next > column)) continue;
    column = std::max(column, next);
    cells_.back().right = white.start;
    add(&white, white.end);
  }
  const int count = static_cast<int>(cells_.size() - first);
  int32_t end = line.last_position + 1;
  for (size_t i = cells_.size(); i-- > first;) {
    Cell& cell = cells_[i];
    const int32_t start = cell.white != nullptr ? cell.white->position : line.first_position;
    cell.has_figures = HasFigures(ZoneCharacters(*line.zone, start, end - 1));
    end = start;
    cell.cells_in_row = count;
    cell.right = std::max(cell.right, cell.left + 1);  // also on pages told with odd places
  }
  if (FindColumns() || first == 0) return true;
  cells_.resize(StartOfNextTable(first));
  FindColumns();
  return false;
}

// `row` is the first that can't share columns with all those above. Some of them may belong to it,
// as its headings do: they go with it when a wider gap stands above them than below.
size_t HtmlRowTable::StartOfNextTable(size_t row) const {
  const auto distance_above = [this](size_t cell) {
    return DistanceOf(*cells_[cell].line, *cells_[cell - 1].line);
  };
  size_t start = row;
  HtmlRowTable next;
  for (size_t i = row;;) {
    i -= static_cast<size_t>(cells_[i - 1].cells_in_row);
    if (i == 0) return start;
    next.cells_.assign(cells_.begin() + static_cast<ptrdiff_t>(i), cells_.end());
    if (!next.FindColumns()) return start;
    if (5 * distance_above(i) > 6 * distance_above(start)) start = i;
  }
}

// The fullest rows tell the columns best. False when a cell is left without one.
bool HtmlRowTable::FindColumns() {
  columns_.clear();
  EngineVector<const Cell*> order;
  for (const Cell& cell : cells_) order.push_back(&cell);
  std::ranges::stable_sort(
      order, [](const Cell* a, const Cell* b) { return a->cells_in_row > b->cells_in_row; });
  for (const Cell* cell : order) AddToColumns(*cell);
  for (size_t i = 1; i < columns_.size();) {
    if (AreOne(columns_[i - 1], columns_[i])) {
      columns_[i - 1].right = columns_[i].right;
      columns_.erase(columns_.begin() + static_cast<ptrdiff_t>(i));
    } else {
      ++i;
    }
  }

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

// Headings may stand beside their figures instead of above them. What is all above the other's text
// is part of its column, too, when another cell is as wide as both.
bool HtmlRowTable::AreOne(const Column& left, const Column& right) const {
  struct Text {
    int32_t top = std::numeric_limits<int32_t>::max(), bottom = 0;
    bool has_figures = false, has_words = false;
  };
  Text texts[2];
  bool is_bridged = false;
  int32_t height = 0;
  for (const Cell& cell : cells_) {
    const auto is_in = [&cell](const Column& column) {
      return cell.left < column.right && column.left < cell.right;
    };
    const bool is_in_right = is_in(right);
    if (is_in(left) == is_in_right) {
      is_bridged = is_bridged || is_in_right;
      continue;
    }
    Text& text = texts[is_in_right];
    text.top = std::min(text.top, cell.line->baseline);
    text.bottom = std::max(text.bottom, cell.line->baseline);
    (cell.has_figures ? text.has_figures : text.has_words) = true;
    height = std::max(height, LineHeight(*cell.line));
  }
  const bool is_left_above = texts[0].top < texts[1].top;
  const Text &above = texts[!is_left_above], &below = texts[is_left_above];
  if (4 * (int64_t{below.top} - above.bottom) <= 3 * height) return false;
  return is_bridged || (!above.has_figures && !below.has_words);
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

void HtmlRowTable::JoinLinesOfRows() {
  for (size_t i = 0; i < cells_.size(); i += lines_.back().cells.size()) {
    const std::span<Cell> cells(&cells_[i], static_cast<size_t>(cells_[i].cells_in_row));
    lines_.push_back({.line = cells_[i].line, .cells = cells});
  }
  const int32_t row_distance = DistanceOfRows();
  EngineVector<const Cell*> row;  // the lowest line of each of its cells
  for (size_t i = 0; i < lines_.size(); ++i) {
    Line& line = lines_[i];
    const EngineVector<const Cell*> places = PlacesIn(row, line);
    line.continues_row = !places.empty() && ContinuesRow(i, places, row_distance);
    if (!line.continues_row) row.clear();
    for (size_t k = 0; k < line.cells.size(); ++k) {
      Cell& cell = line.cells[k];
      const Cell* const place = line.continues_row ? places[k] : nullptr;
      if (place == nullptr) {
        row.push_back(&cell);
      } else {
        cell.first_column = place->first_column;
        cell.last_column = place->last_column;
        *std::ranges::find(row, place) = &cell;
      }
    }
  }
}

// The cell of the row that each one of the line would go on with; null for those beside them. None
// when the line has no room there.
EngineVector<const HtmlRowTable::Cell*> HtmlRowTable::PlacesIn(std::span<const Cell* const> row,
                                                               const Line& line) {
  EngineVector<const Cell*> places;
  if (row.empty()) return places;
  for (const Cell& cell : line.cells) {
    const auto place = std::ranges::find_if(row, [&cell](const Cell* other) {
      return other->last_column >= cell.first_column && other->first_column <= cell.last_column;
    });
    const bool is_free = place == row.end();
    const bool has_room = cell.first_column <= cell.last_column &&
                          (is_free || ((*place)->first_column <= cell.first_column &&
                                       (*place)->last_column >= cell.last_column &&
                                       std::ranges::find(places, *place) == places.end()));
    if (!has_room) return {};
    places.push_back(is_free ? nullptr : *place);
  }
  return places;
}

// Beside a cell of two lines, the row's others may stand halfway between them. Lines below one
// another in a cell are closer than rows, or nothing else stands beside the lower one.
bool HtmlRowTable::ContinuesRow(size_t index, std::span<const Cell* const> places,
                                int32_t row_distance) const {
  const Line& line = lines_[index];
  const int32_t height = LineHeight(*line.line), distance = DistanceAbove(index);
  if (4 * distance < 3 * height) {
    int32_t in_cell = 0;
    for (const Cell* const place : places) {
      if (place != nullptr) in_cell = std::max(in_cell, DistanceOf(*line.line, *place->line));
    }
    return 2 * in_cell <= 3 * height && 10 * in_cell < 9 * DistanceBelow(*line.line);
  }
  if (2 * distance > 3 * height || std::ranges::count(places, nullptr) > 0) return false;
  const bool is_close = 20 * distance < 17 * row_distance;
  if (line.cells.size() > 1)
    return is_close && std::ranges::none_of(line.cells, &Cell::has_figures);
  const Cell& cell = line.cells.front();
  const bool is_below = cell.first_column > 0 && 2 * std::abs(cell.left - places[0]->left) < height;
  return is_close || is_below;
}

int32_t HtmlRowTable::DistanceAbove(size_t line) const {
  return DistanceOf(*lines_[line].line, *lines_[line - 1].line);
}

// Of those that have several cells.
int32_t HtmlRowTable::DistanceOfRows() const {
  EngineVector<int32_t> distances;
  for (size_t i = 1; i < lines_.size(); ++i) {
    if (lines_[i].cells.size() > 1) distances.push_back(DistanceAbove(i));
  }
  return distances.empty() ? 0 : Median(distances);
}

bool HtmlRowTable::ContinuesRow(const DocLine& line) const {
  const auto found = std::ranges::find(lines_, &line, &Line::line);
  return found != lines_.end() && found->continues_row;
}

const HtmlRowTable::Cell* HtmlRowTable::CellBehind(const WhiteMarkup* white,
                                                   const DocLine& line) const {
  const auto cell = std::ranges::find_if(cells_, [&](const Cell& other) {
    return other.line == &line && other.white == white && other.first_column <= other.last_column;
  });
  return cell != cells_.end() ? &*cell : nullptr;
}

}  // namespace dorvane
