#include "engine/plan/boxed_text.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/row_bond.h"
#include "engine/plan/split_columns.h"
#include "engine/runtime/ruled_rows.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

class BoxJudge {
 public:
  BoxJudge(const TextCells& cells, const Rect& box) : size_(LetterSize(cells)), box_(box) {
    for (const TextCell& cell : cells) {
      const Rect common = RectIntersection(cell.box, box);
      const bool is_inside = 2 * RectArea(common) > RectArea(cell.box);
      is_crossed_ |= !common.IsEmpty() && (is_inside ? !IsWithin(cell) : common.Width() > size_);
      (is_inside ? text_ : others_).push_back(cell);
    }
  }

  // With nothing beside it, below or above the columns that it reaches over.
  bool IsAcross() const {
    return HoldsRows() && !HasTextBeside() && !IsPartOfColumns() &&
           (AreColumns(Near(true, kColumns)) || AreColumns(Near(false, kColumns)));
  }

  // The text goes on at its side, and below it. An article in a frame is one of the page's, and has
  // columns like the others.
  bool IsInset() const {
    return HoldsRows() && HasTextBeside() &&
           (HasTextAround() || (AreColumns(Near(true, kColumns)) &&
                                AreColumns(Near(false, kColumns)) && !AreColumns(text_)));
  }

  // Whether it's a table below which all columns go on. What holds lines of text may be a row of
  // articles.
  bool IsAmongColumns() const {
    constexpr double kLongestEntry = 8;  // in letter sizes
    return std::ranges::all_of(
               PartsBetweenGutters(text_),
               [](const TextCells& part) { return TextColumn(part).length < kLongestEntry; }) &&
           GoOnBelow(BoundsOf(text_), others_, size_);
  }

  const TextCells& text() const { return text_; }
  const TextCells& others() const { return others_; }

 private:
  // In letter sizes. Columns above a box may end some lines apart.
  static constexpr int32_t kNear = 6, kColumns = 12;

  // Whether its lines follow those above it, or those below it follow them, as closely as in a
  // paragraph: where the paper is darker from one place to another, the columns are still the same.
  bool IsPartOfColumns() const {
    const Rect text = BoundsOf(text_);
    const auto is_next_line = [&](const TextCell& cell) {
      const int32_t white = std::max(text.top - cell.box.bottom, cell.box.top - text.bottom);
      return !IsBeside(cell) && white < size_;
    };
    return std::ranges::any_of(others_, is_next_line) && AreColumns(text_);
  }

  bool HoldsRows() const {
    constexpr ptrdiff_t kFewest = 2;
    return !is_crossed_ && !others_.empty() && !text_.empty() &&
           TextColumn(text_).size() >= kFewest;
  }

  bool HasTextBeside() const {
    constexpr ptrdiff_t kFewestLines = 2;
    TextCells beside;
    std::ranges::copy_if(others_, std::back_inserter(beside),
                         [this](const TextCell& cell) { return IsBeside(cell); });
    return !beside.empty() && TextColumn(beside).size() >= kFewestLines;
  }

  bool IsWithin(const TextCell& cell) const {
    const Rect grown = RectGrown(box_, size_, size_);
    return RectIntersection(cell.box, grown) == cell.box;
  }

  bool IsBeside(const TextCell& cell) const {
    return cell.box.MiddleY() > box_.top && cell.box.MiddleY() < box_.bottom;
  }

  // Lines of the text above or below the box, so many letter sizes from it.
  TextCells Near(bool is_above, int32_t reach) const {
    TextCells near;
    for (const TextCell& cell : others_) {
      const int32_t gap = is_above ? box_.top - cell.box.bottom : cell.box.top - box_.bottom;
      if (gap > -size_ && gap < reach * size_ && cell.box.right > box_.left &&
          cell.box.left < box_.right) {
        near.push_back(cell);
      }
    }
    return near;
  }

  // Several of prose, below their headings.
  bool AreColumns(TextCells cells) const {
    // Addresses are narrower than other columns, and shorter than those of a newspaper.
    constexpr int32_t kNarrow = 12, kNarrowest = 6;  // in letter sizes
    constexpr ptrdiff_t kFewestLines = 2, kFewestNarrow = 6, kFewestRunning = 4;
    // Nor is the caption of a picture that reaches further a line of theirs.
    std::erase_if(cells, [this](const TextCell& cell) {
      return IsLarge(cell, size_) || cell.box.left < box_.left - kNear * size_ ||
             cell.box.right > box_.right + kNear * size_;
    });
    const EngineVector<TextCells> parts = PartsBetweenGutters(cells);
    return parts.size() > 1 && std::ranges::all_of(parts, [this](const TextCells& part) {
             const TextColumn column(part);
             const bool is_narrow = column.box.Width() < kNarrow * size_;
             const ptrdiff_t fewest = !is_narrow       ? kFewestLines
                                      : column.runs_on ? kFewestRunning
                                                       : kFewestNarrow;
             return column.size() >= fewest && column.box.Width() >= kNarrowest * size_ &&
                    2 * column.CountLinesOfProse() >= column.size();
           });
  }

  // Whether the rows of the box begin or end with that column, as those of a programme do with
  // their times. Such are as wide as one another, like lines of prose.
  bool GoesOnInRows(const TextColumn& column) const {
    const RowBond bond = RowBondOf(column, TextColumn(text_));
    return bond == RowBond::kSure || bond == RowBond::kEachLine;
  }

  // Whether lines beside the box belong to a column that reaches over it.
  bool HasTextAround() const {
    constexpr ptrdiff_t kFewestLines = 3;
    constexpr int32_t kLeastReach = 2, kFarthest = 4;  // in letter sizes
    for (const bool is_left : {true, false}) {
      TextCells beside;
      for (const TextCell& cell : others_) {
        const bool is_there =
            is_left ? cell.box.right < box_.left + size_ : cell.box.left > box_.right - size_;
        if (is_there && IsBeside(cell)) beside.push_back(cell);
      }
      if (beside.empty()) continue;
      beside = is_left ? PartsBetweenGutters(beside).back() : PartsBetweenGutters(beside).front();
      const TextColumn column(beside);
      if (column.size() < kFewestLines || !column.runs_on || GoesOnInRows(column)) continue;
      const auto is_over_both = [&](const TextCell& line) {
        // One that begins or ends far from there goes through other columns, too.
        const int32_t beyond =
            is_left ? column.box.left - line.box.left : line.box.right - column.box.right;
        return !IsLarge(line, size_) && line.box.left < column.box.right - 2 * size_ &&
               line.box.right > column.box.left + 2 * size_ && beyond < kFarthest * size_ &&
               std::min(line.box.right, box_.right) - std::max(line.box.left, box_.left) >
                   kLeastReach * size_;
      };
      if (std::ranges::any_of(Near(true, kNear), is_over_both) ||
          std::ranges::any_of(Near(false, kNear), is_over_both)) {
        return true;
      }
    }
    return false;
  }

  const int32_t size_;
  const Rect box_;
  TextCells text_, others_;
  bool is_crossed_ = false;
};

// Boxes side by side are parts of a form, or of a page of boxes: text doesn't run around either.
bool HasBoxBeside(const Rect& box, std::span<const Rect> boxes) {
  return std::ranges::any_of(boxes, [&box](const Rect& other) {
    const int32_t common = std::min(box.bottom, other.bottom) - std::max(box.top, other.top);
    return 2 * common > box.Height() && (other.right < box.left || other.left > box.right);
  });
}

// A picture that is as wide as a box, and touches it, stands within its frame.
void AddPictures(RectList& boxes, int32_t letter_size) {
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    const Rect picture = ZoneGetBox(zone);
    for (Rect& box : boxes) {
      if (std::abs(picture.left - box.left) <= letter_size &&
          std::abs(picture.right - box.right) <= letter_size &&
          RectsOverlap(RectGrown(picture, 0, letter_size), box)) {
        BoxUnion(box, picture);
      }
    }
  }
}

// Where only rules tell of a table, there may be none below its last row, nor above its heading.
// That row is level with the others, and as far from them as they are from each other.
class TableAround {
 public:
  TableAround(const Rect& box, const TextCells& cells) : box_(box), cells_(cells) {
    TextCells inside;
    std::ranges::copy_if(cells, std::back_inserter(inside),
                         [&box](const TextCell& cell) { return IsIn(box, cell); });
    size_ = LetterSize(inside);
    gutters_ = FindGutters(inside);
    rows_ = PlanRows(std::move(inside));
  }

  Rect Whole() const {
    constexpr size_t kFewestRows = 2;
    Rect whole = box_;
    if (rows_.size() < kFewestRows || gutters_.empty()) return whole;
    const TextCells below = RowBeside(false), above = RowBeside(true);
    if (!IsRow(below)) return whole;
    BoxUnion(whole, BoundsOf(below));
    if (IsRow(above) || IsHeading(above)) BoxUnion(whole, BoundsOf(above));
    return whole;
  }

 private:
  static bool IsIn(const Rect& box, const TextCell& cell) {
    return 2 * RectArea(RectIntersection(cell.box, box)) > RectArea(cell.box);
  }

  // What stands next to the first or the last one.
  TextCells RowBeside(bool is_above) const {
    const TextCells& last = is_above ? rows_.front() : rows_.back();
    const TextCells& next = is_above ? rows_[1] : rows_[rows_.size() - 2];
    const int32_t pitch = std::abs(last[0].baseline - next[0].baseline);
    TextCells row;
    for (const TextCell& cell : cells_) {
      const int32_t distance =
          is_above ? last[0].baseline - cell.baseline : cell.baseline - last[0].baseline;
      if (distance > 0 && 4 * distance <= 5 * pitch && cell.box.left >= box_.left - size_ &&
          cell.box.right <= box_.right + size_ && !IsIn(box_, cell)) {
        row.push_back(cell);
      }
    }
    return row;
  }

  // With a cell on either side of a gutter.
  bool IsRow(const TextCells& row) const {
    return row.size() > 1 && PartsBetween(gutters_, row).back().size() == 1 &&
           PartsBetween(gutters_, row).front().size() == 1 && row.size() <= gutters_.size() + 1;
  }
  bool IsHeading(const TextCells& row) const {
    return row.size() == 1 && std::abs(row[0].box.left - rows_[0][0].box.left) <= size_ / 2;
  }

  const Rect box_;
  const TextCells& cells_;
  int32_t size_;
  EngineVector<TextCells> rows_;
  EngineVector<Gutter> gutters_;
};

}  // namespace

RectList FindTextBoxes(int32_t letter_size) {
  constexpr int32_t kHighestRow = 5;  // in letter sizes
  RectList rules, uprights;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    rules.push_back({rule.x0, (rule.y0 + rule.y1) / 2, rule.x1, (rule.y0 + rule.y1) / 2});
  }
  for (const RuleLine& rule : RuleLinesVertical()) {
    const auto [top, bottom] = std::minmax(rule.y0, rule.y1);
    uprights.push_back({(rule.x0 + rule.x1) / 2, top, (rule.x0 + rule.x1) / 2, bottom});
  }
  RectList boxes = FramesOf(rules, uprights, letter_size);
  std::ranges::copy(RuledRows(std::move(rules), kHighestRow * letter_size),
                    std::back_inserter(boxes));
  std::ranges::copy(TextBoxes(), std::back_inserter(boxes));
  AddPictures(boxes, letter_size);
  std::ranges::sort(boxes, std::greater(), RectArea);
  return boxes;
}

TextApart TakeBoxedText(TextCells& cells, std::span<const Rect> boxes, bool may_be_insets) {
  TextApart found;
  for (const Rect& found_box : boxes) {
    const Rect box = TableAround(found_box, cells).Whole();
    const BoxJudge judge(cells, box);
    bool is_inset = may_be_insets && judge.IsInset() && !HasBoxBeside(box, boxes);
    if (!is_inset && !judge.IsAcross()) continue;
    is_inset |= may_be_insets && judge.IsAmongColumns();
    (is_inset ? found.insets : found.across).push_back(judge.text());
    cells = judge.others();
  }
  std::ranges::sort(found.across, {}, [](const TextCells& text) { return BoundsOf(text).top; });
  return found;
}

}  // namespace dorvane
