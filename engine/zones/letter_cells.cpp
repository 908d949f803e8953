/*
 * Finds rows of printed boxes that take one letter each, and tells from them whether two letters
 * stand apart. LetterCellsFind comes first: it empties and fills g_store, which all the functions
 * share. TickBoxesKeep then keeps the boxes that are no cells, so it depends on that result. The
 * questions look letters up by their middle and tick marks by overlap, which holds only while
 * boxes and page lie the same way; hence LetterCellsRotate180.
 */
#include "engine/zones/letter_cells.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

struct Cell {
  Rect box;
  int32_t field;  // cells of one field stand close together; a date has three
};
struct CellStore {
  EngineVector<Cell> cells;  // row by row, in order
  EngineVector<Rect> ticks;
};
CellStore g_store;

// Boxes of one row are alike but for the thickness of rules.
bool AreAlike(int32_t a, int32_t b) {
  // 30 and 35 are alike, as 2 + 3 allow a difference of 5; 30 and 36 are not.
  return std::abs(a - b) <= 2 + std::max(a, b) / 10;
}

int32_t WhiteBeside(const Rect& left, const Rect& right) {
  // Edges are inclusive: between 10 and 14 lie 3 columns. Boxes that overlap give a negative
  // number.
  return right.left - left.right - 1;
}

bool AreInOneRow(const Rect& a, const Rect& b) {
  return AreAlike(a.Width(), b.Width()) && AreAlike(a.Height(), b.Height()) &&
         4 * std::abs(a.top - b.top) <= a.Height();
}

bool IsRightAbove(const Rect& upper, const Rect& lower) {
  const int32_t white = lower.top - upper.bottom - 1;
  return AreAlike(upper.Width(), lower.Width()) && AreAlike(upper.Height(), lower.Height()) &&
         4 * std::abs(upper.left - lower.left) <= upper.Width() && white >= 0 &&
         8 * white <= upper.Height();
}

// No column between its left and right end is white. Pieces of the frame may lie near its sides.
bool HoldsOneLetterAtMost(const Rect& cell, const Bitmap& page) {
  const Rect inside = RectGrown(cell, -cell.Width() / 8, -cell.Height() / 8);
  int changes = 0;
  bool was_ink = false;
  for (int32_t x = inside.left; x <= inside.right; ++x) {
    const bool is_ink = RectCountInk({x, inside.top, x, inside.bottom}, page) > 0;
    changes += is_ink != was_ink ? 1 : 0;
    was_ink = is_ink;
  }
  // White, ink, white makes two changes. A second letter behind a gap brings the third where its
  // ink begins.
  return changes <= 2;
}

// Those that go on to the right from `first`, which is one of them.
EngineVector<Rect> RowFrom(const Rect& first, std::span<const Rect> boxes) {
  EngineVector<Rect> row = {first};
  for (const Rect& box : boxes) {
    const Rect& last = row.back();
    const int32_t white = WhiteBeside(last, box);
    // Each box is measured against the last one taken. `first` comes by again among the boxes, but
    // its white is negative, so it isn't taken twice.
    if (AreInOneRow(last, box) && white > 0 && 2 * white <= 3 * last.Width()) row.push_back(box);
  }
  return row;
}

// As the boxes for one number do, and those of a table that have others between them don't.
bool StandClose(const EngineVector<Rect>& row) {
  int32_t white = 0;
  for (size_t i = 1; i < row.size(); ++i) white += WhiteBeside(row[i - 1], row[i]);
  return 2 * white < row[0].Width();
}

void KeepRow(const EngineVector<Rect>& row) {
  int32_t least = row.front().Width();
  for (size_t i = 1; i < row.size(); ++i) least = std::min(least, WhiteBeside(row[i - 1], row[i]));
  int32_t field = g_store.cells.empty() ? 0 : g_store.cells.back().field + 1;
  for (size_t i = 0; i < row.size(); ++i) {
    // With a width of 30 and gaps of 4, 4 and 16, the least is 4, and 5 * 12 > 30 begins a field
    // behind the third gap. A gap of 10 wouldn't.
    const bool is_next = i > 0 && 5 * (WhiteBeside(row[i - 1], row[i]) - least) > row[i].Width();
    field += is_next ? 1 : 0;
    g_store.cells.push_back({row[i], field});
  }
}

const Cell* CellOf(const Rect& letter) {
  const auto found = std::ranges::find_if(g_store.cells, [&letter](const Cell& cell) {
    const auto& [left, top, right, bottom] = cell.box;
    return left <= letter.MiddleX() && letter.MiddleX() <= right && top <= letter.MiddleY() &&
           letter.MiddleY() <= bottom;
  });
  return found == g_store.cells.end() ? nullptr : &*found;
}

}  // namespace

void LetterCellsFind(std::span<const Rect> boxes, const Bitmap& page) {
  constexpr size_t kFewest = 4, kFewestBesideOthers = 3;
  LetterCellsFree();
  EngineVector<Rect> left;  // not in a row so far, from left to right
  for (const Rect& box : boxes) {
    if (4 * box.Width() <= 5 * box.Height()) left.push_back(box);
  }
  // RowFrom only goes to the right, so the first box must be the leftmost of those that remain.
  std::ranges::sort(left, {}, &Rect::left);
  EngineVector<EngineVector<Rect>> short_rows;
  while (left.size() >= kFewestBesideOthers) {
    const EngineVector<Rect> row = RowFrom(left.front(), left);
    // All boxes are asked, also those too wide for a cell or already in another row.
    const bool is_of_table = std::ranges::any_of(row, [&boxes](const Rect& cell) {
      return std::ranges::any_of(boxes, [&cell](const Rect& box) {
        return IsRightAbove(cell, box) || IsRightAbove(box, cell);
      });
    });
    const auto holds_letter = [&page](const Rect& cell) {
      return HoldsOneLetterAtMost(cell, page);
    };
    if (row.size() >= kFewestBesideOthers && !is_of_table &&
        std::ranges::all_of(row, holds_letter)) {
      if (row.size() >= kFewest) {
        KeepRow(row);
      } else {
        // Three boxes count only beside a longer row of the same size, and that may stand further
        // right, so they wait until all rows are known.
        short_rows.push_back(row);
      }
    }
    // The row has at least its first box, so the list gets shorter at every turn and the loop
    // ends, whether the row was kept or not.
    std::erase_if(left,
                  [&row](const Rect& box) { return std::ranges::find(row, box) != row.end(); });
  }
  for (const EngineVector<Rect>& row : short_rows) {
    const bool has_others = std::ranges::any_of(g_store.cells, [&row](const Cell& cell) {
      return AreAlike(cell.box.Width(), row[0].Width()) &&
             AreAlike(cell.box.Height(), row[0].Height());
    });
    if (has_others && StandClose(row)) KeepRow(row);
  }
}

void LetterCellsFree() {
  g_store = {};
}

std::optional<bool> LetterCellsPart(const Rect& left, const Rect& right) {
  const Cell *cell = CellOf(left), *next = CellOf(right);
  if (cell == nullptr || next == nullptr) return std::nullopt;
  // All cells lie in one vector, so the distance is 1 for neighbours and 2 with an empty cell
  // between, which parts the letters. Rows never share a field.
  return cell->field != next->field || std::abs(next - cell) > 1;
}

void TickBoxesKeep(std::span<const Rect> boxes) {
  g_store.ticks.clear();
  for (const Rect& box : boxes) {
    if (CellOf(box) == nullptr) g_store.ticks.push_back(box);
  }
}

bool StandsInTickBox(const Rect& mark) {
  return std::ranges::any_of(g_store.ticks,
                             [&mark](const Rect& box) { return RectsOverlap(box, mark); });
}

void LetterCellsRotate180() {
  const int32_t right = CurrentPage().width - 1, bottom = CurrentPage().height - 1;
  const auto turn = [=](Rect& box) {
    // On a page 100 wide, 10 to 19 becomes 80 to 89. The cells keep their order and now run from
    // right to left, which the abs in LetterCellsPart allows for.
    box = {right - box.right, bottom - box.bottom, right - box.left, bottom - box.top};
  };
  for (Cell& cell : g_store.cells) turn(cell.box);
  std::ranges::for_each(g_store.ticks, turn);
}

}  // namespace dorvane
