// Makes a grid of the cells of each table: which rows and columns a cell covers, and where the
// lines between the columns are.
#include <algorithm>

#include "engine/layout/layout_passes.h"

namespace dorvane {
namespace {

constexpr int32_t kOwnLine = 85;  // edges further apart are two lines
constexpr int32_t kNearLine = 25;
constexpr int32_t kCellMargin = 18;

// The edges of cells along one axis, sorted, each with the number of the grid line it belongs to.
struct GridLines {
  void Add(int32_t edge) {
    const auto place = std::lower_bound(edges.begin(), edges.end(), edge);
    if (place == edges.end() || *place != edge) edges.insert(place, edge);
  }

  // Numbers the lines; `begins_line`(start, i) tells whether edge i begins a new one.
  template <typename Test>
  void Number(Test begins_line) {
    lines.assign(edges.size(), 0);
    int32_t start = edges[0];
    for (size_t i = 1; i < edges.size(); ++i) {
      const bool begins = begins_line(start, i);
      lines[i] = lines[i - 1] + (begins ? 1 : 0);
      if (begins) start = edges[i];
    }
  }

  int32_t Count() const { return std::max(lines.back(), 1); }

  // The line nearest to an edge, at most the last one.
  int32_t LineAt(int32_t edge) const {
    size_t i = 0;
    while (i + 1 < edges.size() && edge > edges[i] && edge - edges[i] >= edges[i + 1] - edge) ++i;
    return std::min(lines[i], Count());
  }

  EngineVector<int32_t> edges;
  EngineVector<int32_t> lines;
};

class TableGrid {
 public:
  TableGrid(LaRegionStore& store, LATableRgn& table) : store_(store), table_(table) {
    for (LACellRgn& cell : store.cells) {
      if (cell.table_id == table.id) cells_.push_back(&cell);
    }
  }

  void Run(int32_t reference_left) {
    if (cells_.empty()) return;
    FindLines();
    table_.columns = columns_.Count();
    table_.rows = rows_.Count();
    for (LACellRgn* cell : cells_) {
      cell->first_row = rows_.LineAt(cell->Top());
      cell->last_row = std::max(rows_.LineAt(cell->Bottom()) - 1, 0);
      cell->first_column = columns_.LineAt(cell->Left());
      cell->last_column = std::max(columns_.LineAt(cell->Right()) - 1, 0);
    }
    SeparateCells();
    PlaceColumnLines(reference_left);
    OrderCells();
  }

 private:
  void FindLines() {
    int32_t least_height = kLaFar, least_width = kLaFar;
    for (const LACellRgn* cell : cells_) {
      least_height = std::min(least_height, cell->Height() - 1);
      least_width = std::min(least_width, cell->Width() - 1);
      columns_.Add(cell->Left());
      columns_.Add(cell->Right());
      rows_.Add(cell->Top());
      rows_.Add(cell->Bottom());
    }
    const auto has_cell = [this](int32_t start, int32_t end, int32_t Rect::*first,
                                 int32_t Rect::*last) {
      return std::any_of(cells_.begin(), cells_.end(), [&](const LACellRgn* cell) {
        return cell->box.*first >= start - kCellMargin && cell->box.*last <= end + kCellMargin;
      });
    };
    rows_.Number([&](int32_t start, size_t i) {
      const int32_t edge = rows_.edges[i];
      if (edge >= start + kOwnLine && edge >= rows_.edges[i - 1] + kNearLine) return true;
      return edge >= start + std::max(least_height - kCellMargin, 0) &&
             has_cell(start, edge, &Rect::top, &Rect::bottom);
    });
    columns_.Number([&](int32_t start, size_t i) {
      const int32_t edge = columns_.edges[i];
      if (edge >= start + kOwnLine) return true;
      if (edge < start + least_width && edge >= columns_.edges[i - 1] + kNearLine) return false;
      return has_cell(start, edge, &Rect::left, &Rect::right);
    });
  }

  // Cells that would cover each other get rows of their own.
  void SeparateCells() {
    for (size_t i = 0; i < cells_.size(); ++i) {
      for (size_t j = i + 1; j < cells_.size(); ++j) {
        LACellRgn& a = *cells_[i];
        LACellRgn& b = *cells_[j];
        if (a.last_row < b.first_row || b.last_row < a.first_row ||
            a.last_column < b.first_column || b.last_column < a.first_column) {
          continue;
        }
        const int32_t row = std::max(a.first_row, b.first_row);
        const int32_t added = std::min(a.last_row, b.last_row) - row + 1;
        LACellRgn& lower = a.Top() >= b.Top() ? a : b;
        table_.rows += added;
        lower.first_row += added;
        lower.last_row += added;
        for (LACellRgn* other : cells_) {
          if (other == &a || other == &b) continue;
          if (other->first_row >= row) other->first_row += added;
          if (other->last_row >= row) other->last_row += added;
        }
      }
    }
  }

  void PlaceColumnLines(int32_t reference_left) {
    table_.column_bounds.clear();
    int32_t base = 0;
    for (int32_t line = 0; line <= table_.columns; ++line) {
      int64_t sum = 0;
      int32_t count = 0;
      for (size_t i = 0; i < columns_.edges.size(); ++i) {
        if (columns_.lines[i] != line) continue;
        sum += columns_.edges[i];
        ++count;
      }
      int32_t place = line == 0 ? 0 : table_.column_bounds.back() + 1;
      if (count > 0) place = static_cast<int32_t>((count / 2 + sum) / count);
      if (line == 0) base = std::min(reference_left, place);
      table_.column_bounds.push_back(place - base);
    }
  }

  // Row by row. Of cells at the same place the later one comes first.
  void OrderCells() {
    EngineVector<LACellRgn*> ordered(cells_.rbegin(), cells_.rend());
    std::stable_sort(ordered.begin(), ordered.end(), [](const LACellRgn* a, const LACellRgn* b) {
      return std::pair(a->first_row, a->first_column) < std::pair(b->first_row, b->first_column);
    });
    store_.ordered_cells.insert(store_.ordered_cells.end(), ordered.begin(), ordered.end());
  }

  LaRegionStore& store_;
  LATableRgn& table_;
  EngineVector<LACellRgn*> cells_;
  GridLines rows_;
  GridLines columns_;
};

}  // namespace

void LaTablePass(LaPage& page) {
  int32_t reference_left = 1;  // a table outside all columns keeps that of the table before
  for (LATableRgn* table : page.regions.tables) {
    const LaRegionGroup* group = page.Group(table->group);
    if (group != nullptr && table->column >= 0 &&
        table->column < static_cast<int32_t>(group->columns.size())) {
      reference_left = group->columns[table->column].left;
    }
    TableGrid(page.regions, *table).Run(reference_left);
  }
}

}  // namespace dorvane
