#include "engine/plan/page_plan.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/lines/typed_places.h"
#include "engine/lines/zone_lines.h"
#include "engine/plan/column_judge.h"
#include "engine/plan/column_rules.h"
#include "engine/plan/facing_pages.h"
#include "engine/plan/insets.h"
#include "engine/plan/row_blocks.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

PagePlan g_plan;

double SlopeOf(const TextCells& cells) {
  EngineVector<double> slopes;
  for (const TextCell& cell : cells) slopes.push_back(cell.slope);
  return Median(slopes);
}

class Planner {
 public:
  Planner(const TextCells& cells, PagePlan& plan)
      : judge_(cells), size_(std::max(LetterSize(cells), 1)), slope_(SlopeOf(cells)), plan_(plan) {
    for (const int zone : ZoneWalk(ZoneClass::kPicture)) pictures_.push_back(ZoneGetBox(zone));
  }

  void Run(const TextCells& cells) {
    if (IsDust(cells)) {
      plan_.parts.push_back({cells});
      return;
    }
    const std::optional<Gutter> book = FindBookGutter(cells, CurrentPage());
    if (!book) return PartPage(cells);
    const Rect text = BoundsOf(cells);
    const Rect gutter = {book->left, text.top, book->right, text.bottom};
    plan_.gutters.push_back({gutter, true, "two pages", "no text", "no text"});
    TextCells pages = cells;
    const auto between = std::ranges::stable_partition(pages, [&book](const TextCell& cell) {
      return cell.box.left < book->left || cell.box.right > book->right;
    });
    plan_.shadow.assign(between.begin(), between.end());
    pages.erase(between.begin(), between.end());
    for (const TextCells& page : PartsBetween({*book}, pages)) PartPage(page);
  }

 private:
  // Dust is smaller than any type, or a thousand pieces of a few marks each or two thousand of a
  // word each, or more than a large newspaper page has lines or letters. A table of so many is read
  // row by row, too.
  bool IsDust(const TextCells& cells) const {
    constexpr int32_t kSmallestTypes = 18;  // of four points, in an inch
    constexpr ptrdiff_t kManyPieces = 1000, kFewMarks = 4, kManyWords = 2000, kMarksOfWord = 10,
                        kManyCells = 3000, kManyLetters = 100'000;
    const ptrdiff_t pieces = std::ssize(cells);
    ptrdiff_t letters = 0;
    const LineRecord* line = nullptr;
    for (const TextCell& cell : cells) {
      if (cell.source != line) letters += std::ssize(cell.source->main);
      line = cell.source;
    }
    return size_ * kSmallestTypes < CurrentPage().y_resolution || pieces > kManyCells ||
           letters > kManyLetters || (pieces > kManyPieces && letters < kFewMarks * pieces) ||
           (pieces > kManyWords && letters < kMarksOfWord * pieces);
  }

  // The columns that a part stands in: none of a group, or one of them. Where further gutters part
  // a column all the way down, it is several.
  struct Place {
    bool is_in_group = false;
    bool is_column = false;
    bool is_of_lists = false;  // whose entries stand beside what they mean
  };

  // In letter sizes.
  static constexpr double kNarrowestSeed = 0.7, kNarrowestGutter = 0.2;
  static constexpr size_t kFewestRows = 3;

  struct Section {
    size_t height = 0;  // rows of the shorter side
    size_t first_row = 0, last_row = 0;
    PlanGutter gutter;
    TextCells left, right;
    EngineVector<const Fragment*> starts;  // of the right column, in lines that go on into it
    TextCells noted_lines;
  };

  void PartPage(const TextCells& cells) {
    Part(cells, {});
    AddInsets({0, 0, kMaxPageSide, kMaxPageSide});
  }

  void AddInsets(const Rect& text) {
    const auto is_within = [&text](const TextCells& inset) {
      return RectsOverlap(text, BoundsOf(inset));
    };
    for (auto next = std::ranges::find_if(insets_, is_within); next != insets_.end();
         next = std::ranges::find_if(insets_, is_within)) {
      const TextCells inset = std::move(*next);
      insets_.erase(next);
      AddRows(PlanRows(inset), {}, {});
    }
  }

  void Part(TextCells cells, Place place) {
    TextRows rows = PlanRows(cells);
    while (PartLines(cells, FindNarrowGutter(rows))) rows = PlanRows(cells);
    while (PartLines(cells, FindJoinedCells(rows))) rows = PlanRows(cells);
    if (!place.is_in_group) {
      EngineVector<TextCells> insets = TakeInsets(cells, pictures_, starts_);
      if (!insets.empty()) {
        std::ranges::move(insets, std::back_inserter(insets_));
        return Part(std::move(cells), place);
      }
    }
    EngineVector<PlanGutter> refused;
    std::optional<Section> columns = FindColumns(rows, place.is_of_lists, refused);
    if (!columns) return AddRows(rows, refused, place);
    if (PartLines(cells, columns->starts)) return Part(std::move(cells), place);
    PartColumns(rows, *columns, place);
  }

  // The tallest of those side by side. Gutters that part none are refused.
  std::optional<Section> FindColumns(const TextRows& rows, bool is_of_lists,
                                     EngineVector<PlanGutter>& refused) const {
    std::optional<Section> best;
    EngineVector<PlanGutter> blanks;  // of typed text, which part nothing
    for (size_t i = 0; i < rows.size(); ++i) {
      for (const Gutter& seed : GapsAt(rows, i)) {
        if (seed.right - seed.left < kNarrowestSeed * size_) continue;  // between words
        Section found = Grow(rows, i, seed, Lines::kWhole);
        if (found.height < kFewestRows) continue;
        // The gaps of other rows may lead to the same gutter.
        const auto is_same = [&found](const PlanGutter& other) {
          return other.box == found.gutter.box;
        };
        if (std::ranges::any_of(refused, is_same) || std::ranges::any_of(blanks, is_same)) continue;
        if (best && (found.height < best->height || found.gutter.box == best->gutter.box)) continue;
        ColumnVerdict verdict = JudgeShared(found, is_of_lists);
        if (verdict.are_columns && IsTypedBlank(found)) {
          blanks.push_back(found.gutter);
          continue;
        }
        found.noted_lines = std::move(verdict.noted_lines);
        found.gutter.parts_columns = verdict.are_columns;
        found.gutter.reason = verdict.reason;
        if (verdict.are_columns) {
          best = std::move(found);
        } else {
          refused.push_back(found.gutter);
        }
      }
    }
    return best;
  }

  // In typed text the blanks of many lines stand below one another by chance, as in a listing whose
  // lines begin with the same word. Columns stand further apart.
  static bool IsTypedBlank(const Section& section) {
    constexpr double kWidestBlank = 1.7;  // in places
    const Rect& gutter = section.gutter.box;
    return std::ranges::all_of(std::array{&section.left, &section.right}, [&](const auto* side) {
      double pitch = 0;
      const EngineVector<TypedPlaces> lines =
          TypedPlacesOf(BuildZoneLines(side->front().zone), pitch);
      const ptrdiff_t typed =
          std::ranges::count_if(lines, [](const TypedPlaces& places) { return !places.IsNone(); });
      return 2 * typed > std::ssize(lines) && gutter.Width() < kWidestBlank * pitch;
    });
  }

  void AddRows(const TextRows& rows, const EngineVector<PlanGutter>& refused, Place place) {
    plan_.gutters.insert(plan_.gutters.end(), refused.begin(), refused.end());
    if (!place.is_in_group) {
      ++group_;
      column_ = 0;
    } else if (!place.is_column) {
      ++column_;
    }
    RectList tables;
    for (const PlanGutter& gutter : refused) tables.push_back(gutter.box);
    for (TextCells& part : PartRows(rows, judge_, {size_, tables, place.is_of_lists})) {
      plan_.parts.push_back({std::move(part), group_, column_});
    }
    if (place.is_in_group) return;
    Rect text;
    for (const TextCells& row : rows) BoxUnion(text, BoundsOf(row));
    AddInsets(text);
  }

  void PartColumns(const TextRows& rows, const Section& columns, Place place) {
    plan_.gutters.push_back(columns.gutter);
    const TextCells above = CellsOf(std::span(rows).first(columns.first_row));
    const TextCells below = CellsOf(std::span(rows).subspan(columns.last_row + 1));
    const bool is_whole = above.empty() && below.empty();
    if (place.is_in_group && !place.is_column && !is_whole) {
      ++column_;
      place.is_column = true;
    }
    const auto part = [&](const TextCells& some, Place where) {
      if (!some.empty()) Part(some, where);
    };
    part(above, place);
    if (!place.is_in_group) {
      // What stands at the head of both columns leads them.
      Rect head = columns.gutter.box;
      head.bottom = head.top + size_;
      AddInsets(head);
    }
    const Place column = {true, place.is_column,
                          place.is_of_lists || AreLists(columns.left, columns.right)};
    const EngineVector<TextCells> left = PartAt(columns.noted_lines, columns.left);
    const EngineVector<TextCells> right = PartAt(columns.noted_lines, columns.right);
    for (size_t i = 0; i < left.size(); ++i) {
      if (!place.is_in_group) {
        ++group_;
        column_ = -1;
      }
      part(left[i], column);
      part(right[i], column);
    }
    if (!place.is_in_group) {
      Rect text = BoundsOf(columns.left);
      BoxUnion(text, BoundsOf(columns.right));
      AddInsets(text);
    }
    part(below, place);
  }

  static TextCells CellsOf(std::span<const TextCells> rows) {
    TextCells cells;
    for (const TextCells& row : rows) cells.insert(cells.end(), row.begin(), row.end());
    return cells;
  }

  // Above the first of some lines, from there down to the next one, and so on.
  static EngineVector<TextCells> PartAt(const TextCells& lines, const TextCells& side) {
    EngineVector<TextCells> parts(lines.size() + 1);
    for (const TextCell& cell : side) {
      const auto is_above = [&cell](const TextCell& line) {
        return 2 * (line.BaselineAt(cell.box.MiddleX()) - cell.baseline) < line.size;
      };
      parts[static_cast<size_t>(std::ranges::count_if(lines, is_above))].push_back(cell);
    }
    return parts;
  }

  // Lists have headings that go across from the entries to what they mean. The sides of one table
  // have none. Columns of prose may have one, too, but their lines are full.
  static bool AreLists(const TextCells& left, const TextCells& right) {
    constexpr ptrdiff_t kFewestEntries = 4;
    const auto is_list = [](const TextCells& side) {
      TextCells entries;
      for (const TextCells& row : PlanRows(side)) {
        if (row.size() > 1) entries.push_back(row[0]);
      }
      return std::ssize(entries) >= kFewestEntries && !TextColumn(entries).runs_on &&
             !TextColumn(side).runs_on;
    };
    const bool has_heading = FindGutters(left).empty() || FindGutters(right).empty();
    return has_heading && is_list(left) && is_list(right);
  }

  // Between cells of a row, and between those of two rows that stand side by side: lines of columns
  // may stand on one side and on the other in turn.
  static EngineVector<Gutter> GapsAt(const TextRows& rows, size_t row) {
    EngineVector<Gutter> gaps;
    for (size_t i = 1; i < rows[row].size(); ++i) {
      gaps.push_back({rows[row][i - 1].box.right, rows[row][i].box.left});
    }
    if (row + 1 == rows.size()) return gaps;
    TextCells pair = rows[row];
    pair.insert(pair.end(), rows[row + 1].begin(), rows[row + 1].end());
    for (const Gutter& gutter : FindGutters(pair)) {
      const auto is_in_row = [&gutter](const Gutter& gap) {
        return gap.left < gutter.right && gap.right > gutter.left;
      };
      if (std::ranges::none_of(gaps, is_in_row)) gaps.push_back(gutter);
    }
    return gaps;
  }

  // Whether a gutter may lie in the spaces between words.
  enum class Lines { kWhole, kParted };

  // How many lines end and begin at the gutter, or go on across it.
  ptrdiff_t LinesAt(const Section& section) const {
    constexpr double kNear = 1.5;
    const Rect& gutter = section.gutter.box;
    ptrdiff_t end = 0, begin = 0;
    for (const TextCells* side : {&section.left, &section.right}) {
      for (const TextCell& cell : *side) {
        end += cell.box.left < gutter.left && cell.box.right >= gutter.left - kNear * size_;
        begin += cell.box.right > gutter.right && cell.box.left <= gutter.right + kNear * size_;
      }
    }
    return std::min(end, begin);
  }

  // The longest cells of a table's column may end so close to the next one that they are joined.
  // The gap is still far wider than the spaces between their words, and behind it stand letters at
  // which cells of other rows begin. Answers these letters.
  EngineVector<const Fragment*> FindJoinedCells(const TextRows& rows) const {
    constexpr double kNarrowestGap = 0.4, kWide = 0.6;  // in letter sizes
    constexpr ptrdiff_t kFewestBelowOneAnother = 2;
    constexpr size_t kFarthestRow = 6;
    EngineVector<const Fragment*> starts;
    for (size_t i = 0; i < rows.size(); ++i) {
      const std::span<const TextCells> near(
          rows.begin() + static_cast<ptrdiff_t>(i - std::min(i, kFarthestRow)),
          rows.begin() + static_cast<ptrdiff_t>(std::min(i + kFarthestRow + 1, rows.size())));
      for (const TextCell& cell : rows[i]) {
        const EngineVector<WordSpace> spaces = SpacesIn(cell);
        const int32_t size = std::max(size_, cell.size);  // headlines have wide spaces
        for (const WordSpace& space : spaces) {
          const auto width = [](const WordSpace& other) {
            return other.gap.right - other.gap.left;
          };
          const auto is_narrow = [&](const WordSpace& other) {
            return 3 * width(other) <= 2 * width(space);
          };
          if (width(space) < kNarrowestGap * size ||
              (width(space) < kWide * size && std::ranges::none_of(spaces, is_narrow))) {
            continue;
          }
          const auto begins_there = [&](const TextCells& row) {
            return std::any_of(std::next(row.begin()), row.end(), [&](const TextCell& other) {
              return 8 * std::abs(other.box.left - space.gap.right) <= size_;
            });
          };
          if (std::ranges::count_if(near, begins_there) >= kFewestBelowOneAnother) {
            starts.push_back(space.next_letter);
          }
        }
      }
    }
    return starts;
  }

  // Newspapers leave less than an em between columns, so that a line may reach over several. Unlike
  // other word spaces, theirs stand below one another. Answers the letters behind them.
  EngineVector<const Fragment*> FindNarrowGutter(const TextRows& rows) const {
    constexpr ptrdiff_t kFewestLinesOfGutter = 10;
    for (size_t i = 0; i < rows.size(); ++i) {
      for (const TextCell& cell : rows[i]) {
        for (const WordSpace& space : SpacesIn(cell)) {
          if (space.gap.right - space.gap.left < kNarrowestSeed * size_) continue;
          Section found = Grow(rows, i, space.gap, Lines::kParted);
          if (found.starts.empty() || LinesAt(found) < kFewestLinesOfGutter) continue;
          return std::move(found.starts);
        }
      }
    }
    return {};
  }

  // False if there was nothing to part. Rows of dots that stand below one another would come apart
  // into dust.
  bool PartLines(TextCells& cells, const EngineVector<const Fragment*>& starts) {
    if (starts.empty()) return false;
    const size_t before = starts_.size();
    starts_.insert(starts_.end(), starts.begin(), starts.end());
    TextCells parted = PartedCells(cells, starts_);
    if (IsDust(parted)) {
      starts_.resize(before);
      return false;
    }
    const bool has_more = parted.size() > cells.size();
    cells = std::move(parted);
    return has_more;
  }

  // Only where text stands on both sides: what is left over of one may be a title of both. The
  // longer of two lists ends a line or two below the other.
  ColumnVerdict JudgeShared(const Section& section, bool is_of_lists) const {
    const Rect left = BoundsOf(section.left), right = BoundsOf(section.right);
    const int32_t top = std::max(left.top, right.top);
    const int32_t bottom = std::min(left.bottom, right.bottom) + 5 * size_ / 2;
    const auto shared = [=](TextCells cells) {
      std::erase_if(cells, [=](const TextCell& cell) {
        return cell.box.bottom < top || cell.box.top > bottom;
      });
      return cells;
    };
    const TextCells a = shared(section.left), b = shared(section.right);
    if (AreInTurn(a, b)) return {false, "one below the other", {}};
    return judge_.Judge(a, b, is_of_lists);
  }

  // The parts of a letter's head stand one below the other, now at the left and now at the right.
  bool AreInTurn(const TextCells& left, const TextCells& right) const {
    const auto is_beside = [&](const TextCell& a, const TextCell& b) {
      return std::abs(a.BaselineAt(b.box.MiddleX()) - b.baseline) < size_;
    };
    const bool are_beside = std::ranges::any_of(left, [&](const TextCell& a) {
      return std::ranges::any_of(right, [&](const TextCell& b) { return is_beside(a, b); });
    });
    return !are_beside && !TextColumn(left).is_running && !TextColumn(right).is_running;
  }

  // Whether a row at the end of columns is read across, as it stands so far from them: the menu of
  // a web page, the foot of a magazine.
  static bool IsAcross(const Gutter& gutter, const TextCells& row, const TextCells& next,
                       int32_t distance) {
    const auto right = std::ranges::find_if(
        row, [&gutter](const TextCell& cell) { return cell.box.left >= gutter.right; });
    if (right == row.begin() || right == row.end()) return false;
    const Rect own = BoundsOf(row), others = BoundsOf(next);
    return std::max(others.top - own.bottom, own.top - others.bottom) > distance * LetterSize(row);
  }

  // Whether the parts of a row follow each other at one distance, as those of a menu do. The last
  // one may stand by itself at the right edge. Many columns stand as evenly, but have more lines,
  // and words of justified lines may, but these end where their columns do.
  bool IsMenu(std::span<const TextCells> rows, const Gutter& gutter) const {
    constexpr size_t kFewestParts = 4;
    constexpr size_t kNextRows = 3;
    const TextCells& row = rows[0];
    const auto has_many_parts = [&row](const TextCells& next) {
      return 2 * next.size() > row.size();
    };
    const bool is_over_both =
        row.front().box.right <= gutter.left && row.back().box.left >= gutter.right;
    if (row.size() < kFewestParts || !is_over_both ||
        std::ranges::any_of(rows.subspan(1, std::min(kNextRows, rows.size() - 1)),
                            has_many_parts)) {
      return false;
    }
    EngineVector<int32_t> gaps;
    for (size_t i = 1; i < row.size(); ++i) gaps.push_back(row[i].box.left - row[i - 1].box.right);
    if (gaps.size() >= kFewestParts) gaps.pop_back();
    const auto [narrowest, widest] = std::ranges::minmax(gaps);
    const auto end_before = [](const TextCells& cells, int32_t column) {
      int32_t end = 0;
      for (const TextCell& cell : cells) {
        if (cell.box.MiddleX() < column) end = std::max(end, cell.box.right);
      }
      return end;
    };
    const TextCells text = CellsOf(rows.subspan(1));
    const auto ends_with_text = [&](int32_t column) {
      return std::abs(end_before(row, column) - end_before(text, column)) <= size_;
    };
    return 3 * (widest - narrowest) <= size_ &&
           !(ends_with_text((gutter.left + gutter.right) / 2) && ends_with_text(kMaxPageSide));
  }

  // The date line of a newspaper, a running head or the menu of a web page may stand as close above
  // columns as their own headings. The first two are set to both edges of the page and far apart.
  // Some parts begin where no column does.
  bool IsHead(std::span<const TextCells> rows, const Gutter& gutter) const {
    constexpr int32_t kLeastGap = 3, kWidestIndent = 4;  // in letter sizes
    constexpr size_t kNextLines = 3;
    const TextCells& head = rows[0];
    const TextCells text = CellsOf(rows.subspan(1));
    const Rect page = BoundsOf(text);
    const auto is_close = [this](const TextCell& a, const TextCell& b) {
      return b.box.left - a.box.right < kLeastGap * size_;
    };
    // Below a column's first line beside an inset, more of them begin there.
    const auto is_within_column = [&](const TextCell& part) {
      EngineVector<int32_t> starts;
      for (const TextCell& cell : text) {
        if (starts.size() < kNextLines && cell.box.left <= part.box.right &&
            cell.box.right >= part.box.left) {
          starts.push_back(cell.box.left);
        }
      }
      return !starts.empty() && part.box.left - Median(starts) > kWidestIndent * size_;
    };
    const bool is_spread = head.size() > 1 && head[0].box.left <= page.left + size_ &&
                           head.back().box.right >= page.right - size_ &&
                           std::ranges::adjacent_find(head, is_close) == head.end();
    const auto has_none_below = [&text](const TextCell& part) {
      return std::ranges::none_of(text, [&part](const TextCell& cell) {
        return cell.box.left <= part.box.right && cell.box.right >= part.box.left;
      });
    };
    const bool is_menu = IsMenu(rows, gutter);
    return std::any_of(std::next(head.begin()), head.end(), [&](const TextCell& part) {
      return ((is_spread || is_menu) && is_within_column(part)) ||
             (is_menu && has_none_below(part));
    });
  }

  bool IsLarge(const TextCell& cell) const { return 3 * cell.size >= 4 * size_; }

  // On a skewed page gutters lean. They are kept as they would be at the top of the page.
  Gutter Leaning(const Gutter& gutter, const TextCells& row, int direction = 1) const {
    const int32_t shift = direction * static_cast<int32_t>(std::lround(slope_ * row[0].box.top));
    return {gutter.left - shift, gutter.right - shift};
  }
  Gutter Upright(const Gutter& gutter, const TextCells& row) const {
    return Leaning(gutter, row, -1);
  }

  // The part of a space within the cell that lies in the gutter.
  static WordSpace WidestSpace(const TextCell& cell, const Gutter& gutter) {
    WordSpace widest = {{0, 0}, nullptr};
    for (const auto& [gap, next_letter] : SpacesIn(cell)) {
      const Gutter common = {std::max(gap.left, gutter.left), std::min(gap.right, gutter.right)};
      if (common.right - common.left > widest.gap.right - widest.gap.left) {
        widest = {common, next_letter};
      }
    }
    return widest;
  }

  // Whether headings that stand side by side have become one line, with such white between them.
  static bool MayBeHeadings(const TextCell& cell, const Gutter& white) {
    return white.right - white.left >= kNarrowestSeed * cell.size;
  }

  // Takes what the row covers out of the gutter. False if too little of it is left.
  bool Pass(Gutter& gutter, const TextCells& row, Lines lines,
            EngineVector<const Fragment*>& starts) const {
    const double narrowest = kNarrowestGutter * size_;
    Gutter rest = Leaning(gutter, row);
    const Fragment* start = nullptr;
    for (const TextCell& cell : row) {
      if (cell.box.right <= rest.left || cell.box.left >= rest.right) continue;
      const auto [left, right] = ColumnsOf(cell);
      if (right <= rest.left || left >= rest.right) continue;
      // Headings that stand side by side may have letters as large as the gutter is wide.
      const bool is_large = IsLarge(cell);
      const WordSpace space =
          is_large || lines == Lines::kParted ? WidestSpace(cell, rest) : WordSpace();
      const int32_t width = space.gap.right - space.gap.left;
      if (is_large && MayBeHeadings(cell, space.gap)) {
        rest = space.gap;
        start = space.next_letter;
        continue;
      }
      const bool is_left = left - rest.left <= rest.right - right;
      const Gutter outside = is_left ? Gutter{right, rest.right} : Gutter{rest.left, left};
      if (outside.right - outside.left >= narrowest) {
        rest = outside;
        continue;
      }
      if (lines == Lines::kWhole || is_large || width < narrowest) return false;
      rest = space.gap;
      start = space.next_letter;
    }
    gutter = Upright(rest, row);
    if (start != nullptr) starts.push_back(start);
    return true;
  }

  // Whether the left column goes on by itself below a blank band, as beside a figure: with prose,
  // or no further down than its parts stand apart.
  static bool GoesOnBelow(const TextRows& rows, size_t next, const Gutter& gutter) {
    const auto is_left = [&gutter](const TextCell& cell) {
      return 2 * cell.box.right <= gutter.left + gutter.right;
    };
    const TextCells rest = CellsOf(std::span(rows).subspan(next));
    if (!std::ranges::all_of(rest, is_left)) return false;
    if (TextColumn(rest).is_running) return true;
    int32_t top = BoundsOf(rest).top, gap = 0;
    for (size_t i = next; i > 0; --i) {
      const TextCell& first = rows[i - 1][0];
      if (first.box.left >= gutter.right) continue;
      if (!is_left(first)) return false;
      const int32_t own = top - first.box.bottom;
      if (gap > 0 && 8 * own >= 7 * gap) return true;
      if (gap == 0) gap = own;
      top = first.box.top;
    }
    return false;
  }

  // Whether each column goes on with a heading of its own, as articles do that stand one below the
  // other. One heading may have more lines, or begin a little higher.
  bool HaveOwnHeadings(const TextRows& rows, size_t next, const Gutter& gutter) const {
    bool is_left = false, is_right = false;
    for (; next < rows.size(); ++next) {
      bool is_heading = false;
      for (const TextCell& cell : rows[next]) {
        if (!IsLarge(cell)) continue;
        const bool is_over_both = cell.box.left < gutter.left && cell.box.right > gutter.right;
        if (is_over_both && !MayBeHeadings(cell, WidestSpace(cell, gutter).gap)) return false;
        is_left |= is_over_both || cell.box.MiddleX() < gutter.left;
        is_right |= is_over_both || cell.box.MiddleX() >= gutter.left;
        is_heading = true;
      }
      if (!is_heading) break;
    }
    return is_left && is_right;
  }

  // A few lines in smaller print, below all columns.
  bool IsFoot(const TextRows& rows, size_t first, int32_t gap) const {
    constexpr size_t kMostRows = 3;
    if (rows.size() - first > kMostRows) return false;
    const int32_t size = LetterSize(rows[first]);
    return gap > size && 6 * size <= 5 * std::min(size_, LetterSize(rows[first - 1]));
  }

  // Pictures that touch may be one that was found in pieces.
  bool IsAcross(const Rect& picture, const Gutter& gutter, int32_t play) const {
    Rect whole = picture;
    for (const Rect& box : pictures_) {
      const int32_t gap = std::max(box.left - whole.right, whole.left - box.right);
      if (3 * gap <= play && std::abs(box.top - picture.top) <= play &&
          std::abs(box.bottom - picture.bottom) <= play) {
        BoxUnion(whole, box);
      }
    }
    return whole.left < gutter.left && whole.right > gutter.right;
  }

  // How much of the rows between two lines a picture fills that stands in one of the columns.
  int32_t PictureIn(int32_t top, int32_t bottom, const Gutter& gutter) const {
    int32_t most = 0;
    for (const Rect& box : pictures_) {
      const int32_t common = std::min(box.bottom, bottom) - std::max(box.top, top);
      if (common > most && !IsAcross(box, gutter, size_)) most = common;
    }
    return most;
  }

  // Whether text begins with one. Of headings side by side, the larger may stand a little lower.
  bool HasHeading(const TextRows& rows, size_t first) const {
    constexpr size_t kRows = 2;
    const std::span<const TextCells> text = std::span(rows).subspan(first);
    const TextCells head = CellsOf(text.first(std::min(kRows, text.size())));
    return std::ranges::any_of(head, [this](const TextCell& cell) { return IsLarge(cell); });
  }

  // What ends the columns between two rows; empty if they go on.
  std::string_view EndBetween(const TextRows& rows, size_t upper, const Gutter& gutter) const {
    if (IsRuleAcross(rows, upper) && HasHeading(rows, upper + 1)) return "a rule";
    const int32_t end = BoundsOf(rows[upper]).bottom, next = BoundsOf(rows[upper + 1]).top;
    const auto is_between = [end, next](const TextCells& inset) {
      const Rect box = BoundsOf(inset);
      return box.top >= end && box.bottom <= next;
    };
    if (std::ranges::any_of(insets_, is_between)) return {};
    // A page number may stand so close below that columns would take it in. Lines of two narrow
    // columns may have become one.
    const Rect& first = rows[upper + 1][0].box;
    if (rows[upper + 1].size() == 1 && first.MiddleX() > gutter.left &&
        first.MiddleX() < gutter.right && 4 * first.Width() < 3 * BoundsOf(rows[upper]).Width()) {
      return "a line in the gutter";
    }
    if (HaveOwnHeadings(rows, upper + 1, gutter)) return {};
    // Headings within columns have more space above them. A line by itself needs less to be apart.
    const bool is_heading =
        upper + 2 < rows.size() &&
        BoundsOf(rows[upper + 2]).top - BoundsOf(rows[upper + 1]).bottom > size_;
    const int32_t blank_band = rows[upper + 1].size() == 1 ? 2 : is_heading ? 4 : 3;
    const int32_t gap = next - end;
    if (gap - PictureIn(end, next, gutter) > blank_band * size_) {
      return GoesOnBelow(rows, upper + 1, gutter) ? std::string_view() : "a blank band";
    }
    if (IsFoot(rows, upper + 1, gap)) return "the foot of the page";
    // A heading that's too short to cross the gutter has nothing beside it, either.
    const TextCell& heading = rows[upper + 1][0];
    if (rows[upper + 1].size() > 1 || 5 * heading.size < 6 * size_ || gap < size_) return {};
    if (upper + 2 == rows.size()) return {};
    const Rect below = BoundsOf(rows[upper + 2]);
    const bool is_closer_below = below.top - heading.box.bottom < gap;
    const bool has_columns = below.left < gutter.left && below.right > gutter.right;
    return is_closer_below && has_columns ? "a heading" : std::string_view();
  }

  // How many rows above columns are a title of all, or its authors: they stand in the middle, which
  // may be within one of three columns, and further from these than lines of a column do.
  size_t CountTitles(const TextRows& rows, size_t first, size_t last) const {
    const auto gap_below = [&rows](size_t row) {
      return BoundsOf(rows[row + 1]).top - BoundsOf(rows[row]).bottom;
    };
    size_t next = first + 1;
    while (next < last && 2 * (gap_below(next - 1) - gap_below(next)) <= size_) ++next;
    if (next >= last) return 0;
    Rect title, columns;
    for (size_t i = first; i <= last; ++i) BoxUnion(i < next ? title : columns, BoundsOf(rows[i]));
    const bool is_in_middle = std::abs(title.MiddleX() - columns.MiddleX()) <= size_;
    return is_in_middle && 3 * title.Width() < 2 * columns.Width() ? next - first : 0;
  }

  // Goes up and down from a gap in a row.
  Section Grow(const TextRows& rows, size_t seed, Gutter gutter, Lines lines) const {
    size_t first = seed, last = seed;
    Section found;
    gutter = Upright(gutter, rows[seed]);
    if (gutter.right - gutter.left < kNarrowestGutter * size_ ||
        !Pass(gutter, rows[seed], lines, found.starts)) {
      return found;
    }
    const auto end_at = [&](size_t upper, size_t next) -> std::string_view {
      const std::string_view end = EndBetween(rows, upper, Leaning(gutter, rows[upper]));
      return !end.empty() || Pass(gutter, rows[next], lines, found.starts) ? end : "a line across";
    };
    std::string_view &above = found.gutter.above, &below = found.gutter.below;
    while (first > 0 && above.empty()) {
      above = end_at(first - 1, first - 1);
      first -= above.empty();
    }
    while (last + 1 < rows.size() && below.empty()) {
      below = end_at(last, last + 1);
      last += below.empty();
    }
    // The name of the newspaper may stand above it.
    const auto is_large = [this](const TextCell& cell) { return IsLarge(cell); };
    for (size_t row = first; row < last; ++row) {
      const auto below_name = std::span(rows).subspan(row, last - row + 1);
      if (IsHead(below_name, Leaning(gutter, rows[row]))) {
        first = row + 1;
        above = "a row of its own";
      } else if (!std::ranges::all_of(rows[row], is_large)) {
        break;
      }
    }
    while (first < last &&
           IsAcross(Leaning(gutter, rows[first]), rows[first], rows[first + 1], 2)) {
      ++first;
      above = "a row of its own";
    }
    while (first < last && IsAcross(Leaning(gutter, rows[last]), rows[last], rows[last - 1],
                                    last + 1 == rows.size() ? 1 : 2)) {
      --last;
      below = "a row of its own";
    }
    if (const size_t titles = CountTitles(rows, first, last); titles > 0) {
      first += titles;
      above = "a title";
    }
    if (above.empty()) above = "no text";
    if (below.empty()) below = "no text";
    Share(rows, first, last, gutter, found);
    return found;
  }

  void Share(const TextRows& rows, size_t first, size_t last, const Gutter& upright,
             Section& found) const {
    size_t left_rows = 0, right_rows = 0;
    for (size_t i = first; i <= last; ++i) {
      const size_t left_before = found.left.size(), right_before = found.right.size();
      bool is_both = false;
      const Gutter gutter = Leaning(upright, rows[i]);
      for (const TextCell& cell : rows[i]) {
        const bool is_left = cell.box.left + cell.box.right < gutter.left + gutter.right;
        (is_left ? found.left : found.right).push_back(cell);
        is_both |= cell.box.left < gutter.left && cell.box.right > gutter.right;
      }
      left_rows += is_both || found.left.size() > left_before;
      right_rows += is_both || found.right.size() > right_before;
    }
    found.height = std::min(left_rows, right_rows);
    found.first_row = first;
    found.last_row = last;
    Rect text = BoundsOf(found.left);
    BoxUnion(text, BoundsOf(found.right));
    const Gutter gutter = Leaning(upright, rows[(first + last) / 2]);
    found.gutter.box = {gutter.left, text.top, gutter.right, text.bottom};
  }

  const ColumnJudge judge_;
  const int32_t size_;
  const double slope_;
  PagePlan& plan_;
  EngineVector<Rect> pictures_;
  EngineVector<const Fragment*> starts_;  // at which lines were parted
  EngineVector<TextCells> insets_;        // that are still to be read
  int32_t group_ = -1, column_ = -1;      // of the part that is added next
};

}  // namespace

EngineVector<TextCells> PlanRows(TextCells cells) {
  constexpr double kSameRow = 0.45;
  if (cells.empty()) return {};
  const int32_t size = LetterSize(cells);
  const double slope = SlopeOf(cells);
  const auto level = [slope](const TextCell& cell) {
    return cell.baseline - slope * cell.box.MiddleX();
  };
  std::ranges::stable_sort(cells, {}, level);
  TextRows rows;
  for (const TextCell& cell : cells) {
    const bool is_new =
        rows.empty() || level(cell) - level(rows.back()[rows.back().size() / 2]) >= kSameRow * size;
    if (is_new) rows.emplace_back();
    rows.back().push_back(cell);
  }
  for (TextCells& row : rows) {
    std::ranges::sort(row, {}, [](const TextCell& cell) { return cell.box.left; });
  }
  return rows;
}

const PagePlan& PlanPage() {
  g_plan = {};
  const TextCells cells = FindTextCells();
  if (!cells.empty()) Planner(cells, g_plan).Run(cells);
  return g_plan;
}

const PagePlan& LastPagePlan() {
  return g_plan;
}
void PagePlanFree() {
  g_plan = {};
}

}  // namespace dorvane
