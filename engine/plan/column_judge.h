// What two texts that stand side by side are to each other: columns, which are read one after the
// other, or parts of a table, which is read row by row.
//
// Both look alike from afar. What tells them apart is what a column goes on with: the text of
// columns runs on from one to the next, so they are all of one kind and set as close as other text.
// The cells of a row belong to each other: they stand on one line, and numbers, labels and words
// have columns of their own. Such signs are added up, each with a price that was fitted to pages
// whose columns are known.
#ifndef DORVANE_ENGINE_PLAN_COLUMN_JUDGE_H_
#define DORVANE_ENGINE_PLAN_COLUMN_JUDGE_H_

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/plan/text_cells.h"

namespace dorvane {

// The columns of some text, by most of its rows: a few lines may reach over several, and belong to
// none, but no more than `most_across`: a column of as few lines isn't found.
EngineVector<TextColumn> ColumnsIn(const TextCells& text, ptrdiff_t most_across = PTRDIFF_MAX);

// Speaks for the cells of a row where its weight is above 0, and for columns below.
struct ColumnSign {
  std::string_view name;
  double value;
  double price = 0;

  double Weight() const { return value * price; }
};

struct ColumnReason {
  std::string_view what;                 // "notes beside their entries"; nothing where signs tell
  std::array<ColumnSign, 3> signs = {};  // those that weighed most
};

struct ColumnVerdict {
  bool are_columns;
  ColumnReason reason;
  TextCells noted_lines;  // where columns are parted, see FindNotedEntries
};

class ColumnJudge {
 public:
  explicit ColumnJudge(const TextCells& page);

  // Of all text on both sides of a gutter; there may be further columns on each. For one that goes
  // through the page see GoesThroughPage().
  ColumnVerdict Judge(const TextCells& left, const TextCells& right, bool is_through) const;

  // Whether the page is the slip of a till.
  bool IsOfSlip() const { return is_slip_; }

  // Whether nearly all of the page stands beside the gutter, and more than dirt on either side.
  bool GoesThroughPage(const TextCells& left, const TextCells& right) const {
    return 5 * (left.size() + right.size()) > 4 * page_size_ &&
           5 * std::min(left.size(), right.size()) > page_size_;
  }

 private:
  // What stands on both sides of a gutter, the columns next to it, and that which rows begin with.
  // Specks and page numbers are no columns.
  struct Sides {
    const TextColumn &table, &other_side;
    const TextColumn &a, &b;
    const TextColumn& first;
    std::span<const TextColumn* const> columns;
    size_t middle;  // of the first column at the right
  };

  static bool AreApart(const Sides& sides);
  static bool HaveCommonLines(const Sides& sides);
  bool HaveRows(const Sides& sides) const;
  EngineVector<ColumnSign> SignsOf(const Sides& sides) const;
  // How much further its lines are apart than those of running text.
  double Looseness(const TextColumn& column) const {
    return column.size() > 1 ? std::log(std::clamp(column.pitch / text_pitch_, 0.6, 2.7)) : 0;
  }

  double text_pitch_;  // how close the lines of running text are set on this page
  size_t page_size_;   // in cells
  int32_t letter_size_;
  bool is_slip_;  // of a till
};

// Gets the columns next to each gutter that signs tell of, so that their prices can be fitted. Null
// otherwise.
using ColumnWitness = void (*)(const TextColumn& left, const TextColumn& right,
                               std::span<const ColumnSign> signs);
void SetColumnWitness(ColumnWitness witness);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_COLUMN_JUDGE_H_
