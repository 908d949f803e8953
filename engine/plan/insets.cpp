#include "engine/plan/insets.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "engine/plan/articles.h"
#include "engine/plan/split_columns.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Raised marks of quotation may have become a line of their own, as may the ends of a rule.
bool IsMark(const TextCell& cell, int32_t size) {
  return cell.words == 1 && 5 * cell.box.Height() <= 2 * size;
}

bool Holds(const TextCells& cells, const TextCell& cell) {
  return std::ranges::find(cells, cell.first_letter, &TextCell::first_letter) != cells.end();
}

// Whether what follows the space begins at the side of a picture, just above or below it.
bool IsAtSide(const WordSpace& space, const TextCell& cell, std::span<const Rect> pictures,
              int32_t size) {
  return std::ranges::any_of(pictures, [&](const Rect& picture) {
    return 4 * std::abs(space.gap.right - picture.left) <= size &&
           RectsOverlap(RectGrown(picture, 0, size), cell.box);
  });
}

int32_t UsualWidth(const EngineVector<WordSpace>& spaces) {
  EngineVector<int32_t> widths = {0};
  for (const auto& [gap, next_letter] : spaces) widths.push_back(gap.right - gap.left);
  return Median(widths);
}

// Tells whether white within a line is more than a space between its words: lines around it begin
// or end there, too, as those beside an inset do.
class SpaceJudge {
 public:
  SpaceJudge(const EngineVector<TextCells>& rows, std::span<const Rect> pictures, int32_t size)
      : rows_(rows), pictures_(pictures), size_(size) {}

  // Little white may part an inset from the lines beside it, as if they went on there. But cells of
  // the rows above and below end or begin at the same place, or a picture does. Answers the letters
  // behind such white.
  EngineVector<const Fragment*> StartsBeside() const {
    EngineVector<const Fragment*> starts;
    for (size_t row = 0; row < rows_.size(); ++row) {
      for (const TextCell& cell : rows_[row]) {
        const EngineVector<WordSpace> spaces = SpacesIn(cell);
        const int32_t usual = UsualWidth(spaces);
        for (const WordSpace& space : spaces) {
          const int32_t width = space.gap.right - space.gap.left;
          if (2 * width < std::max(size_, cell.size)) continue;
          // In justified lines all spaces may be wide, and two stand below one another by chance.
          const ptrdiff_t edges = CountEdges(row, space.gap);
          const int signs = (edges > 0) + (edges > kFewEdges) +
                            IsAtSide(space, cell, pictures_, size_) + (3 * width >= 4 * usual);
          if (signs > 1) starts.push_back(space.next_letter);
        }
      }
    }
    return starts;
  }

  // The rows, with lines whole that go through several zones.
  EngineVector<TextCells> WholeLines() const {
    EngineVector<TextCells> whole;
    for (size_t row = 0; row < rows_.size(); ++row) {
      TextCells lines;
      EngineVector<WordSpace> spaces;  // of the last one
      for (const TextCell& cell : rows_[row]) {
        EngineVector<WordSpace> own = SpacesIn(cell);
        // In a line of few words letters may have been taken for such.
        std::erase_if(own, [this](const WordSpace& space) {
          return 5 * (space.gap.right - space.gap.left) < size_;
        });
        if (!lines.empty() && lines.back().zone != cell.zone) {
          const WordSpace space = {{lines.back().box.right, cell.box.left}, cell.first_letter};
          EngineVector<WordSpace> all = spaces;
          all.insert(all.end(), own.begin(), own.end());
          if (GoesOn(row, lines.back(), cell, space.gap, UsualWidth(all))) {
            all.push_back(space);
            spaces = std::move(all);
            Append(lines.back(), cell);
            continue;
          }
        }
        lines.push_back(cell);
        spaces = std::move(own);
      }
      whole.push_back(std::move(lines));
    }
    return whole;
  }

 private:
  static constexpr ptrdiff_t kFewEdges = 2;

  // How many lines of the rows above and below end or begin at a gap; none if all are above, or
  // below.
  ptrdiff_t CountEdges(size_t row, const Gutter& gap) const {
    constexpr int32_t kFarthest = 6;  // in letter sizes: where the next lines of each column stand
    const auto here = rows_.begin() + static_cast<ptrdiff_t>(row);
    const auto is_far = [&](const TextCells& other) {
      return std::abs(other.front().baseline - here->front().baseline) > kFarthest * size_;
    };
    const auto first = std::find_if(std::reverse_iterator(here), rows_.rend(), is_far).base();
    const auto end = std::find_if(here, rows_.end(), is_far);
    const auto count_at = [&](int32_t Rect::*side, int32_t column) {
      const auto is_edge = [&](const TextCells& other) {
        return std::ranges::any_of(other, [&](const TextCell& cell) {
          return 8 * std::abs(cell.box.*side - column) <= size_;
        });
      };
      const ptrdiff_t above = std::count_if(first, here, is_edge);
      const ptrdiff_t below = std::count_if(here + 1, end, is_edge);
      return std::min(above, below) > 0 ? above + below : 0;
    };
    return std::max(count_at(&Rect::right, gap.left), count_at(&Rect::left, gap.right));
  }

  bool GoesOn(size_t row, const TextCell& line, const TextCell& next, const Gutter& gap,
              int32_t usual) const {
    const int32_t width = gap.right - gap.left;
    return width > 0 && 3 * width < 4 * usual && AreOfOneSize(line, next) &&
           8 * std::abs(line.BaselineAt(next.box.MiddleX()) - next.baseline) <= size_ &&
           CountEdges(row, gap) <= kFewEdges;
  }

  static void Append(TextCell& line, const TextCell& next) {
    BoxUnion(line.box, next.box);
    line.words += next.words;
    line.size = std::max(line.size, next.size);
    line.longest = std::max(line.longest, next.longest);
    line.is_figure &= next.is_figure;
    line.holds_number |= next.holds_number;
    line.ends_in_colon = next.ends_in_colon;
    line.ends_in_stop = next.ends_in_stop;
    line.ends_in_blank = next.ends_in_blank;
  }

  const EngineVector<TextCells>& rows_;
  const std::span<const Rect> pictures_;
  const int32_t size_;
};

// Lines of a column that stand beside a cell.
struct Side {
  TextCells lines;
  std::optional<int32_t> top, bottom;  // where others reach over the cell, above and below
  bool is_covered = false;             // by one that reaches over all of it
};

class InsetFinder {
 public:
  InsetFinder(const EngineVector<TextCells>& rows, const InsetPlace& place, int32_t size)
      : rows_(rows), place_(place), size_(size) {}

  EngineVector<TextCells> Find() const {
    constexpr int32_t kClose = 3;  // in letter sizes
    EngineVector<TextCells> insets;
    for (size_t row = 0; row < rows_.size(); ++row) {
      for (const TextCell& cell : rows_[row]) {
        const auto is_known = [&insets](const TextCell& some) {
          return std::ranges::any_of(
              insets, [&some](const TextCells& inset) { return Holds(inset, some); });
        };
        if (is_known(cell) || IsMark(cell, size_)) continue;
        TextCells inset = InsetAt(row, cell);
        std::erase_if(inset, is_known);
        if (inset.empty()) continue;
        // A picture may part what stands above and below it, and a gutter the words of a line.
        const Rect near = RectGrown(BoundsOf(inset), size_ / 2, kClose * size_);
        const auto above = std::ranges::find_if(insets, [&near](const TextCells& other) {
          return RectsOverlap(near, BoundsOf(other));
        });
        if (above == insets.end()) {
          insets.push_back(std::move(inset));
        } else {
          above->insert(above->end(), inset.begin(), inset.end());
        }
      }
    }
    std::erase_if(insets, [this](const TextCells& inset) { return AreRows(inset); });
    return insets;
  }

 private:
  // Empty if no column makes way for the cell.
  TextCells InsetAt(size_t row, const TextCell& cell) const {
    for (const Beside beside : {Beside::kWord, Beside::kLine}) {
      const Side left = SideOf(row, cell, true, beside), right = SideOf(row, cell, false, beside);
      if (MakesWay(left) || MakesWay(right) || MakeWayAlike(left, right)) {
        return InsetBetween(left, right, row, cell);
      }
    }
    return {};
  }

  TextCells InsetBetween(const Side& left, const Side& right, size_t row,
                         const TextCell& cell) const {
    TextCells inset = BlockAt(row, cell, left, right);
    if (inset.empty() || TextColumn(inset).holds_blanks) return {};  // lines go on behind them
    const bool is_apart =
        IsApart(inset, left) && IsApart(inset, right) && !MakeWayForOther(inset, left, right);
    if (!is_apart) return {};
    AddRest(inset, left, right);
    return inset;
  }

  // The figures of a table have no words beside them, and its rows may be far from each other. All
  // that stands between lines above and below that reach over the inset belongs to it, unless that
  // holds sentences.
  void AddRest(TextCells& inset, const Side& left, const Side& right) const {
    constexpr int32_t kMostInCell = 5;  // words
    Rect place = BoundsOf(inset);
    const auto is_closed = [this](const Side& side) {
      return side.top && side.bottom && MakesWay(side);
    };
    const bool is_left_closed = is_closed(left), is_right_closed = is_closed(right);
    if (!is_left_closed && !is_right_closed) return;
    if (is_left_closed) place.left = BoundsOf(left.lines).right;
    if (is_right_closed) place.right = BoundsOf(right.lines).left;
    place.top = std::max(left.top.value_or(0), right.top.value_or(0));
    place.bottom =
        std::min(left.bottom.value_or(kMaxPageSide), right.bottom.value_or(kMaxPageSide));
    TextCells rest;
    for (const TextCells& row : rows_) {
      for (const TextCell& cell : row) {
        if (RectIntersection(cell.box, place) != cell.box || Holds(inset, cell)) continue;
        if (cell.words > kMostInCell) return;
        rest.push_back(cell);
      }
    }
    inset.insert(inset.end(), rest.begin(), rest.end());
    while (AddColumn(inset, true) || AddColumn(inset, false)) {
    }
  }

  // Whether the lines beside it are short because of another inset, above or below which it stands.
  // What was found in a picture makes no other inset of its caption.
  bool MakeWayForOther(const TextCells& inset, const Side& left, const Side& right) const {
    const Rect box = BoundsOf(inset);
    const auto is_in_its_picture = [&](const Rect& hole) {
      return std::ranges::any_of(place_.pictures, [&](const Rect& picture) {
        return 4 * RectArea(RectIntersection(hole, picture)) > 3 * RectArea(hole) &&
               IsCaptionOf(picture, box);
      });
    };
    return std::ranges::any_of(place_.holes, [&](const Rect& hole) {
      if (is_in_its_picture(hole)) return false;
      const auto are_beside = [&hole](const Side& side) {
        return (side.top || side.bottom) && BoundsOf(side.lines).top < hole.bottom &&
               BoundsOf(side.lines).bottom > hole.top;
      };
      return box.left < hole.right && box.right > hole.left &&
             (are_beside(left) || are_beside(right));
    });
  }

  // In a narrow space lines hold too few words to tell whether the next one fits, unless there are
  // many lines, or some between two that reach over the cell.
  bool MakesWay(const Side& side) const {
    constexpr ptrdiff_t kFewestLines = 3, kFewestNarrow = 8, kFewestBetween = 6;
    constexpr double kShortestLine = 5, kShortestNarrow = 3;
    constexpr double kWidestPitch = 1.8;  // the rows of a table may be further apart
    if (!side.top && !side.bottom) return false;
    // Two columns stand below a wide one, or above it.
    if (side.is_covered && !(side.top && side.bottom)) return false;
    const TextColumn column(side.lines);
    // Words without high letters look small.
    const double pitch =
        column.pitch * std::min(1.0, static_cast<double>(column.letter_size) / size_);
    if (column.holds_blanks || column.length < kShortestNarrow || pitch > kWidestPitch) {
      return false;
    }
    // Times and dates are as wide as one another, and stand beside their entries.
    const ptrdiff_t numbers = std::ranges::count_if(side.lines, &TextCell::holds_number);
    if (column.length < kShortestLine && 2 * numbers > column.size()) return false;
    return (column.size() >= kFewestLines && column.length >= kShortestLine && column.runs_on) ||
           (column.size() >= (side.top && side.bottom ? kFewestBetween : kFewestNarrow) &&
            column.HoldsProse());
  }

  // Whether two columns of few words make way from the same line on down to the same one.
  bool MakeWayAlike(const Side& left, const Side& right) const {
    if (!left.top || !left.bottom || !right.top || !right.bottom || left.is_covered ||
        right.is_covered || std::abs(*left.top - *right.top) > size_ ||
        std::abs(*left.bottom - *right.bottom) > size_) {
      return false;
    }
    const TextColumn a(left.lines), b(right.lines);
    return a.HoldsProse() && b.HoldsProse();
  }

  // Marks and names of paragraphs stand on their first lines, and what goes on in the column closes
  // up to what is above and below. Ragged lines may reach a little over the inset.
  bool IsApart(const TextCells& inset, const Side& side) const {
    constexpr int32_t kFewestWords = 2, kNarrowest = 4;
    if (!side.top && !side.bottom) return true;
    const Rect box = BoundsOf(inset), lines = BoundsOf(side.lines);
    int32_t words = 0;
    for (const TextCell& cell : inset) words += cell.words;
    const int32_t above = side.top ? box.top - lines.top : 0;
    const int32_t below = side.bottom ? lines.bottom - box.bottom : 0;
    const int32_t common = std::min(box.right, lines.right) - std::max(box.left, lines.left);
    return words >= kFewestWords && box.Width() >= kNarrowest * size_ && common <= size_ &&
           above >= 0 && below >= 0 && 2 * std::max(above, below) > size_ &&
           3 * box.Height() <= 4 * lines.Height();
  }

  // Whether lines go on behind wide white, as those of a form do behind a blank. An inset stands
  // close to the lines that make way for it, and seldom level with most of them. Figures of old
  // style may reach below their lines.
  bool AreRows(const TextCells& inset) const {
    constexpr ptrdiff_t kFewestRows = 3;
    constexpr int32_t kFarthest = 3;  // in letter sizes
    const TextColumn block(inset);
    const auto goes_on = [&](const TextCell& line, int32_t play) {
      return std::ranges::any_of(rows_, [&, play](const TextCells& row) {
        const auto next = std::ranges::find_if(
            row, [&line](const TextCell& cell) { return cell.box.right >= line.box.left; });
        if (next == row.begin()) return false;
        const TextCell& before = *std::prev(next);
        return std::abs(before.BaselineAt(line.box.MiddleX()) - line.baseline) <= play &&
               line.box.left - before.box.right > kFarthest * size_;
      });
    };
    const auto count = [&](int32_t play) {
      return std::ranges::count_if(block.lines,
                                   [&](const TextCell& line) { return goes_on(line, play); });
    };
    return block.size() >= kFewestRows && count(size_ / 3) == block.size() &&
           3 * count(size_ / 8) >= 2 * block.size();
  }

  // The nearest cell may be a whole line, or the last of a few justified words that stand apart,
  // but closer to each other than to what they make way for.
  enum class Beside { kWord, kLine };

  // Goes up and down beside the cell.
  Side SideOf(size_t row, const TextCell& cell, bool is_left, Beside beside) const {
    Side side;
    const auto [nearest, nearest_row] = Nearest(row, cell, is_left);
    if (nearest == nullptr) return side;
    side.lines.push_back(*nearest);
    if (beside == Beside::kLine) {
      AddRestOfLine(side.lines, rows_[nearest_row], is_left ? cell.box.left : cell.box.right);
    }
    const Rect line = BoundsOf(side.lines);
    side.top = EndOf(side, line, nearest_row, cell, is_left, -1);
    side.bottom = EndOf(side, line, nearest_row, cell, is_left, 1);
    return side;
  }

  static void AddRestOfLine(TextCells& words, const TextCells& row, int32_t edge) {
    Rect line = words.front().box;
    const auto gap_to = [&line](const Rect& box) {
      return std::max(box.left - line.right, line.left - box.right);
    };
    const int32_t white = gap_to({edge, line.top, edge, line.bottom});
    const size_t nearest = static_cast<size_t>(
        std::ranges::find(row, words.front().first_letter, &TextCell::first_letter) - row.begin());
    const bool is_left = line.right < edge;
    for (size_t i = nearest; is_left ? i > 0 : i + 1 < row.size();) {
      const TextCell& next = row[is_left ? --i : ++i];
      if (next.line != words.front().line || gap_to(next.box) > white) break;
      BoxUnion(line, next.box);
      words.push_back(next);
    }
  }

  // With its row: the lines of both needn't be level.
  std::pair<const TextCell*, size_t> Nearest(size_t row, const TextCell& cell, bool is_left) const {
    constexpr size_t kNear = 2;
    const TextCell* nearest = nullptr;
    size_t nearest_row = row;
    for (size_t i = row - std::min(row, kNear); i < std::min(row + kNear + 1, rows_.size()); ++i) {
      for (const TextCell& other : rows_[i]) {
        const Rect& box = other.box;
        if (box.top >= cell.box.bottom || box.bottom <= cell.box.top || IsMark(other, size_)) {
          continue;
        }
        if (is_left ? box.right >= cell.box.left : box.left <= cell.box.right) continue;
        const bool is_nearer = nearest == nullptr || (is_left ? box.right > nearest->box.right
                                                              : box.left < nearest->box.left);
        if (!is_nearer) continue;
        nearest = &other;
        nearest_row = i;
      }
    }
    return {nearest, nearest_row};
  }

  // Where a line of the column reaches over the cell. Adds those before it.
  std::optional<int32_t> EndOf(Side& side, const Rect& line, size_t row, const TextCell& cell,
                               bool is_left, int direction) const {
    TextCells& lines = side.lines;
    const TextCell first = lines.front();
    Rect column = line, last = line;
    // Beside a picture justified lines may come apart: their words fill the column up to it.
    const bool is_caption = IsCaption(cell);
    const auto is_up_to_caption = [&](const TextCell& word) {
      if (!is_caption || IsCaption(word)) return false;
      const Rect& box = word.box;
      return is_left ? box.left >= column.left && box.right < cell.box.left
                     : box.right <= column.right && box.left > cell.box.right;
    };
    // Above the first row the index is beyond the last one.
    for (size_t i = row + direction; i < rows_.size(); i += direction) {
      Rect next;
      for (const TextCell& other : rows_[i]) {
        const Rect& box = other.box;
        const int32_t common = std::min(box.right, column.right) - std::max(box.left, column.left);
        const bool is_across = 4 * common > 3 * column.Width();
        const bool is_beyond =
            direction < 0 ? box.MiddleY() < last.top : box.MiddleY() > last.bottom;
        const bool is_within = 4 * common >= 3 * box.Width() || is_up_to_caption(other);
        if (!is_beyond || (!is_across && !is_within)) continue;
        const int32_t gap = direction < 0 ? last.top - box.bottom : box.top - last.bottom;
        if (gap > 2 * first.size || !AreOfOneSize(first, other)) return std::nullopt;
        const bool is_over = is_left ? 2 * (box.right - cell.box.left) > size_
                                     : 2 * (cell.box.right - box.left) > size_;
        if (is_over && is_across) {
          if (!GoesOn(other, direction)) return std::nullopt;  // the title of several columns
          // Another article begins there.
          if (direction > 0 &&
              IsHeadingIn(lines, lines.back(), std::max(size_, LetterSize(lines)))) {
            return std::nullopt;
          }
          side.is_covered |=
              box.left <= cell.box.left + size_ && box.right >= cell.box.right - size_;
          return direction < 0 ? box.bottom : box.top;
        }
        BoxUnion(next, box);
        lines.push_back(other);
      }
      if (next.IsEmpty()) continue;
      last = next;
      BoxUnion(column, next);
    }
    return std::nullopt;
  }

  // Whether a column has another line beyond this one. What's left of a picture is none.
  bool GoesOn(const TextCell& line, int direction) const {
    const auto is_next = [&](const TextCell& other) {
      const int32_t gap =
          direction < 0 ? line.box.top - other.box.bottom : other.box.top - line.box.bottom;
      const bool is_speck = other.box.Width() < other.size;
      return !is_speck && 2 * gap > -line.size && gap <= 2 * line.size &&
             other.box.left < line.box.right && other.box.right > line.box.left &&
             AreOfOneSize(line, other);
    };
    return std::ranges::any_of(
        rows_, [&](const TextCells& row) { return std::ranges::any_of(row, is_next); });
  }

  // The cell and lines of its kind that follow each other closely where the sides make way.
  TextCells BlockAt(size_t row, const TextCell& cell, const Side& left, const Side& right) const {
    const int32_t top = std::max(left.top.value_or(0), right.top.value_or(0));
    const int32_t bottom =
        std::min(left.bottom.value_or(kMaxPageSide), right.bottom.value_or(kMaxPageSide));
    const bool is_caption = IsCaption(cell);
    TextCells block;
    Rect box = cell.box;
    const auto is_free = [&](const TextCell& other) {
      return other.box.MiddleY() > top && other.box.MiddleY() < bottom &&
             !Holds(left.lines, other) && !Holds(right.lines, other);
    };
    // Words without high letters, or low ones, are like the others of their line.
    const auto is_next = [&](const TextCell& other, const TextCells& line) {
      if (IsMark(other, size_)) return RectsOverlap(RectGrown(box, size_, 0), other.box);
      const Rect all = BoundsOf(line);
      if (is_caption && !IsInLine(all, box)) return false;  // but the next line of a column
      return RectsOverlap(RectGrown(box, 0, cell.size),
                          {other.box.left, all.top, other.box.right, all.bottom}) &&
             (std::ranges::any_of(
                  line, [&cell](const TextCell& word) { return AreOfOneSize(cell, word); }) ||
              IsSignature(other, cell, box));
    };
    const auto add = [&](const TextCells& cells) {
      Rect next = box;
      for (const TextCell& other : cells) {
        if (!is_free(other)) continue;
        TextCells line;
        std::ranges::copy_if(cells, std::back_inserter(line), [&](const TextCell& word) {
          return word.line == other.line && is_free(word);
        });
        if (!is_next(other, line)) continue;
        BoxUnion(next, other.box);
        block.push_back(other);
      }
      box = next;
    };
    for (size_t i = row + 1; i > 0; --i) add(rows_[i - 1]);
    for (size_t i = row + 1; i < rows_.size(); ++i) add(rows_[i]);
    while (AddColumn(block, true) || AddColumn(block, false)) {
    }
    return block;
  }

  // Adds the next column of a table at one side, all of whose cells stand in its rows. A column of
  // the page goes on above or below them.
  bool AddColumn(TextCells& table, bool is_left) const {
    const Rect box = BoundsOf(table);
    const TextCell* const nearest = CellBeside(box, is_left);
    if (nearest == nullptr) return false;
    Rect column = RectGrown(box, 0, size_);
    column.left = nearest->box.left;
    column.right = nearest->box.right;
    const TextColumn rows(table);
    TextCells cells;
    for (const TextCells& row : rows_) {
      for (const TextCell& cell : row) {
        if (!RectsOverlap(cell.box, column) || Holds(table, cell)) continue;
        if (!rows.HasRowWith(cell)) return false;
        cells.push_back(cell);
      }
    }
    table.insert(table.end(), cells.begin(), cells.end());
    return !cells.empty();
  }

  const TextCell* CellBeside(const Rect& box, bool is_left) const {
    const TextCell* nearest = nullptr;
    int32_t least = kMaxPageSide;
    for (const TextCells& row : rows_) {
      for (const TextCell& cell : row) {
        const int32_t gap = is_left ? box.left - cell.box.right : cell.box.left - box.right;
        const bool is_beside = cell.box.MiddleY() > box.top && cell.box.MiddleY() < box.bottom;
        if (!is_beside || gap <= 0 || gap >= least) continue;
        nearest = &cell;
        least = gap;
      }
    }
    return nearest;
  }

  // Whether it's set below a quotation in larger type, in line with that.
  bool IsSignature(const TextCell& cell, const TextCell& quotation, const Rect& box) const {
    return cell.size < quotation.size && cell.box.MiddleY() > box.bottom &&
           cell.box.Width() < box.Width() && IsInLine(cell.box, box);
  }

  // At either side, or in the middle.
  bool IsInLine(const Rect& line, const Rect& box) const {
    const auto is_near = [this](int32_t a, int32_t b) { return 4 * std::abs(a - b) <= size_; };
    return is_near(line.left, box.left) || is_near(line.right, box.right) ||
           is_near(line.MiddleX(), box.MiddleX());
  }

  // Just above or below a picture, and no wider.
  bool IsCaptionOf(const Rect& picture, const Rect& text) const {
    const Rect near = RectGrown(picture, size_ / 4, size_);
    return near.left <= text.left && near.right >= text.right && RectsOverlap(near, text);
  }
  bool IsCaption(const TextCell& cell) const {
    return std::ranges::any_of(place_.pictures,
                               [&](const Rect& picture) { return IsCaptionOf(picture, cell.box); });
  }

  const EngineVector<TextCells>& rows_;
  const InsetPlace& place_;
  const int32_t size_;
};

// The cells that whole lines were made of.
TextCells PartsOf(const TextCells& lines, const TextCells& cells) {
  TextCells parts;
  std::ranges::copy_if(cells, std::back_inserter(parts), [&lines](const TextCell& cell) {
    return std::ranges::any_of(lines, [&cell](const TextCell& line) {
      return RectIntersection(line.box, cell.box) == cell.box;
    });
  });
  return parts;
}

TextCells LinesBeside(const Rect& box, const TextCells& cells) {
  TextCells beside;
  std::ranges::copy_if(cells, std::back_inserter(beside), [&box](const TextCell& cell) {
    return cell.box.MiddleY() > box.top && cell.box.MiddleY() < box.bottom &&
           2 * RectIntersection(cell.box, box).Width() < cell.box.Width();
  });
  return beside;
}

// Whether the text ends above a quotation that stands across all of its columns: the last one ends
// with a full stop there. Columns that go on below it seldom do.
bool EndsAbove(const Rect& quotation, const TextCells& above, const TextCells& cells) {
  const TextCells last = PartsBetweenGutters(above).back();
  return std::ranges::max(last, {}, &TextCell::baseline).ends_in_stop &&
         LinesBeside(quotation, cells).empty();
}

// Whether text goes on all the way down beside a picture. A caption there is shorter.
bool HasColumnBeside(const Rect& picture, const TextCells& cells, int32_t size) {
  const Rect beside = BoundsOf(LinesBeside(picture, cells));
  return !beside.IsEmpty() && beside.top - picture.top < size &&
         picture.bottom - beside.bottom < size;
}

// What may stand across columns that go on below it.
struct Divider {
  TextCells text;
  Rect box = BoundsOf(text);  // with its picture
};

// Large type. A heading of the columns below looks the same, but is closer to them.
EngineVector<Divider> Quotations(const TextCells& cells, int32_t size) {
  EngineVector<Divider> quotations;
  for (const TextCell& cell : cells) {
    if (!IsLarge(cell, size)) continue;
    const auto goes_on = [&cell](const Divider& quotation) {
      return AreOfOneSize(quotation.text.back(), cell) &&
             RectsOverlap(RectGrown(quotation.box, 0, cell.size), cell.box);
    };
    const auto known = std::ranges::find_if(quotations, goes_on);
    if (known != quotations.end()) {
      known->text.push_back(cell);
      BoxUnion(known->box, cell.box);
    } else {
      quotations.push_back({{cell}});
    }
  }
  return quotations;
}

// A picture with the lines below it that are no wider, if there's white between them and the text.
Divider PictureWithCaption(const Rect& picture, const TextCells& cells, int32_t size) {
  Divider found = {{}, picture};
  for (const TextCells& row : PlanRows(cells)) {
    if (BoundsOf(row).MiddleY() < found.box.bottom) continue;
    const Rect near = RectGrown(found.box, size / 4, size);
    TextCells line;
    std::ranges::copy_if(row, std::back_inserter(line),
                         [&near](const TextCell& cell) { return RectsOverlap(near, cell.box); });
    if (line.empty()) continue;
    if (line.size() > 1 || line[0].box.left < near.left || line[0].box.right > near.right) {
      return {{}, picture};
    }
    found.text.push_back(line[0]);
    BoxUnion(found.box, line[0].box);
  }
  return found;
}

// Between some text and a heading, which may have a line of its own above it.
int32_t WhiteAbove(const Rect& heading, const TextCells& text) {
  const EngineVector<TextCells> rows = PlanRows(text);
  const int32_t white = heading.top - BoundsOf(text).bottom;
  if (rows.size() < 2 || rows.back().size() > 1) return white;
  return std::max(white, rows.back()[0].box.top - BoundsOf(rows[rows.size() - 2]).bottom);
}

// Takes note of what stands across columns that go on below it.
void FindDividers(const TextCells& cells, std::span<const Rect> pictures, int32_t size,
                  TextApart& found) {
  constexpr int32_t kNear = 6;
  const auto lines_near = [&](const Divider& divider, bool is_above) {
    TextCells near;
    for (const TextCell& cell : cells) {
      if (!Holds(divider.text, cell) &&
          RectsOverlap(RectGrown(divider.box, 0, kNear * size), cell.box) &&
          (cell.box.MiddleY() < divider.box.MiddleY()) == is_above) {
        near.push_back(cell);
      }
    }
    return near;
  };
  const auto is_large = [size](const TextCell& cell) { return IsLarge(cell, size); };
  for (Divider& quotation : Quotations(cells, size)) {
    const Rect& box = quotation.box;
    TextCells above = lines_near(quotation, true), below = lines_near(quotation, false);
    // What a heading leads may begin in large type, too.
    const int32_t white_below = BoundsOf(below).top - box.bottom;
    std::erase_if(above, is_large);
    std::erase_if(below, is_large);
    if (!AreColumnsOfText(above) || !AreColumnsOfText(below) ||
        white_below < WhiteAbove(box, above)) {
      continue;
    }
    const bool is_across = EndsAbove(box, above, cells);
    (is_across ? found.across : found.insets).push_back(std::move(quotation.text));
  }
  for (TextCells& table : FindTablesAcross(cells, size)) {
    const bool go_on = GoOnBelow(BoundsOf(table), cells, size);
    (go_on ? found.insets : found.across).push_back(std::move(table));
  }
  // Columns that a picture stands across end there, unless others go on beside it. Their headings
  // would stand above it, or those of others below.
  for (const Rect& box : pictures) {
    Divider picture = PictureWithCaption(box, cells, size);
    const auto are_columns = [&](bool is_above) {
      return PartsBetweenGutters(lines_near(picture, is_above)).size() > 1;
    };
    if (!are_columns(true) || !are_columns(false) || !HasColumnBeside(box, cells, size)) continue;
    found.holes.push_back(picture.box);
    if (!picture.text.empty()) found.insets.push_back(std::move(picture.text));
  }
}

}  // namespace

TextApart TakeInsets(TextCells& cells, const InsetPlace& place,
                     EngineVector<const Fragment*>& starts) {
  const int32_t size = LetterSize(cells);
  const EngineVector<const Fragment*> beside =
      SpaceJudge(PlanRows(cells), place.pictures, size).StartsBeside();
  const TextCells parted = PartedCells(cells, beside);
  const EngineVector<TextCells> rows =
      SpaceJudge(PlanRows(parted), place.pictures, size).WholeLines();
  EngineVector<TextCells> insets = InsetFinder(rows, place, size).Find();
  for (TextCells& inset : insets) inset = PartsOf(inset, parted);
  const auto is_inset = [&insets](const TextCell& cell) {
    return std::ranges::any_of(insets,
                               [&cell](const TextCells& inset) { return Holds(inset, cell); });
  };
  // Lines are parted nowhere else.
  EngineVector<const Fragment*> kept;
  for (size_t i = 0; i < parted.size(); ++i) {
    const Fragment* const start = parted[i].first_letter;
    if ((is_inset(parted[i]) || (i > 0 && is_inset(parted[i - 1]))) &&
        std::ranges::find(beside, start) != beside.end()) {
      kept.push_back(start);
    }
  }
  starts.insert(starts.end(), kept.begin(), kept.end());
  cells = PartedCells(cells, kept);
  std::erase_if(cells, is_inset);
  TextApart apart;
  FindDividers(cells, place.pictures, size, apart);
  std::ranges::sort(apart.across, {}, [](const TextCells& text) { return BoundsOf(text).top; });
  std::erase_if(cells, [&apart](const TextCell& cell) {
    const auto holds_it = [&cell](const TextCells& some) { return Holds(some, cell); };
    return std::ranges::any_of(apart.insets, holds_it) ||
           std::ranges::any_of(apart.across, holds_it);
  });
  apart.insets.insert(apart.insets.begin(), insets.begin(), insets.end());
  return apart;
}

}  // namespace dorvane
