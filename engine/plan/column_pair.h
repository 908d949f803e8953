// Two columns side by side, found from a gap between the cells of one row. It's followed up and
// down for as long as text keeps out of it, until a line lies across it, or white space, a heading
// or the foot of the page tells that the columns end.
#ifndef DORVANE_ENGINE_PLAN_COLUMN_PAIR_H_
#define DORVANE_ENGINE_PLAN_COLUMN_PAIR_H_

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "engine/plan/column_judge.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// A gutter that was looked at, with the rows that it goes through.
struct PlanGutter {
  Rect box;
  bool parts_columns = false;
  ColumnReason reason;
  std::string_view above, below;  // what ended it there
};

struct ColumnPair {
  size_t height = 0;  // rows of the shorter column
  size_t first_row = 0, last_row = 0;
  PlanGutter gutter;
  TextCells left, right;
  EngineVector<const Fragment*> starts;  // of the right column, in lines that go on into it
  TextCells noted_lines;                 // as ColumnVerdict has them
};

// What the rows don't tell.
struct PageOfColumns {
  int32_t letter_size;
  double slope;  // of its text
  std::span<const Rect> pictures;
  std::span<const Rect> holes;  // past which columns go on
};

// In letter sizes: narrower gaps are those between words.
inline constexpr double kNarrowestGap = 0.7;

// Whether a gutter may lie in the spaces between words.
enum class LinesAtGutter { kWhole, kParted };

// Rows with their boxes, which each gutter asks for.
struct BoxedRows {
  explicit BoxedRows(const EngineVector<TextCells>& text);

  const EngineVector<TextCells>& rows;
  EngineVector<Rect> boxes;
  Rect box;  // of all
};

// How far text keeps out of a gutter. The gaps of many rows lead to the same one.
struct GutterCourse {
  size_t first_row = 0, last_row = 0;
  Gutter gutter = {0, 0};         // as it would be at the top of the page
  std::string_view above, below;  // as PlanGutter has them
  EngineVector<const Fragment*> starts;

  friend bool operator==(const GutterCourse&, const GutterCourse&) = default;
};

// Goes up and down from a gap in a row. Nothing, if text lies in it there.
std::optional<GutterCourse> FollowGutter(const BoxedRows& rows, size_t row, const Gutter& gap,
                                         LinesAtGutter lines, const PageOfColumns& page);
// The columns at both sides. Their height is 0, if there are none.
ColumnPair ColumnsAlong(const BoxedRows& rows, GutterCourse course, const PageOfColumns& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_COLUMN_PAIR_H_
