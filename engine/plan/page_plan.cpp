#include "engine/plan/page_plan.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/articles.h"
#include "engine/plan/boxed_text.h"
#include "engine/plan/cards.h"
#include "engine/plan/column_judge.h"
#include "engine/plan/facing_pages.h"
#include "engine/plan/insets.h"
#include "engine/plan/row_blocks.h"
#include "engine/plan/word_blanks.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

PagePlan g_plan;

class Planner {
 public:
  Planner(const TextCells& cells, PagePlan& plan)
      : judge_(cells),
        size_(std::max(LetterSize(cells), 1)),
        slope_(SlopeOf(cells)),
        plan_(plan),
        boxes_(FindTextBoxes(size_)) {
    for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
      pictures_.push_back(WholePicture(ZoneGetBox(zone)));
    }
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
    plan_.gutters.push_back({gutter, true, {"two pages"}, "no text", "no text"});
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
    bool is_of_articles = false;  // of which several begin side by side
  };

  static constexpr size_t kFewestRows = 3;   // of columns
  static constexpr size_t kFewestLines = 2;  // below the headline of several

  // Some of it may be as pale as a box: that has the same height, and little else in it.
  Rect WholePicture(const Rect& picture) const {
    const auto is_whole = [&](const Rect& box) {
      return StandAlike(box, picture, size_) &&
             4 * RectArea(RectIntersection(box, picture)) > 3 * RectArea(box);
    };
    const auto box = std::ranges::find_if(boxes_, is_whole);
    Rect whole = picture;
    if (box != boxes_.end()) BoxUnion(whole, *box);
    return whole;
  }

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
      Part(inset, {});
    }
  }

  void Part(TextCells cells, Place place) {
    PrepCheckAbort();
    TextRows rows = PlanRows(cells);
    while (const std::optional<ColumnPair> narrow = FindNarrowGutter(rows)) {
      if (IsBetweenEdges(rows, *narrow)) edged_gutters_.push_back(narrow->gutter.box);
      if (!PartLines(cells, narrow->starts)) break;
      rows = PlanRows(cells);
    }
    while (PartLines(cells, FindJoinedCells(rows, size_))) rows = PlanRows(cells);
    if (!place.is_in_group) {
      if (const auto cards = FindCardSheet(rows, size_); !cards.empty()) return AddCards(cards);
    }
    if (!place.is_in_group && !judge_.IsOfSlip()) {
      TextApart apart = TakeInsets(cells, {pictures_, holes_}, starts_);
      std::ranges::move(apart.holes, std::back_inserter(holes_));
      if (!apart.IsNone()) return PartBetween(std::move(apart), std::move(cells), place);
    }
    EngineVector<size_t> articles = ArticlesIn(rows, place.is_in_group);
    if (!articles.empty()) {
      StayOneColumn(place);
      articles.push_back(rows.size());
      size_t first = 0;
      for (const size_t next : articles) {
        Part(CellsOf(std::span(rows).subspan(first, next - first)), place);
        place.is_of_articles = true;  // above them may stand the name of the newspaper
        first = next;
      }
      return;
    }
    EngineVector<PlanGutter> refused;
    std::optional<ColumnPair> columns = FindColumns(rows, place, refused);
    if (!columns) return AddRows(rows, refused, place);
    if (PartLines(cells, columns->starts)) return Part(std::move(cells), place);
    PartColumns(rows, *columns, place);
  }

  void AddCards(const EngineVector<EngineVector<TextCells>>& rows) {
    for (const EngineVector<TextCells>& row : rows) {
      ++group_;
      column_ = 0;
      for (const TextCells& card : row) {
        if (!card.empty()) plan_.parts.push_back({card, group_, column_++});
      }
    }
  }

  // Above, between and below what all columns end at.
  void PartBetween(TextApart apart, TextCells cells, Place place) {
    std::ranges::transform(apart.insets, std::back_inserter(holes_), BoundsOf);
    std::ranges::move(apart.insets, std::back_inserter(insets_));
    std::ranges::stable_sort(insets_, {}, [](const TextCells& text) { return BoundsOf(text).top; });
    if (!apart.across.empty()) StayOneColumn(place);
    for (TextCells& text : apart.across) {
      const int32_t top = BoundsOf(text).top;
      const auto below = std::ranges::stable_partition(
          cells, [top](const TextCell& cell) { return cell.box.MiddleY() < top; });
      TextCells above(cells.begin(), below.begin());
      cells.erase(cells.begin(), below.begin());
      const TextCells heading = TakeHeading(above, text);
      if (!above.empty()) Part(above, place);
      if (!heading.empty()) Part(heading, place);
      Part(std::move(text), place);
    }
    if (!cells.empty()) Part(std::move(cells), place);
  }

  // That of a text across columns, which would end one of them: alone in its row, and closer to
  // what it leads.
  TextCells TakeHeading(TextCells& above, const TextCells& text) const {
    TextRows rows = PlanRows(above);
    if (rows.size() < 2 || rows.back().size() > 1) return {};
    const TextCell& heading = rows.back()[0];
    const int32_t gap = heading.box.top - BoundsOf(rows[rows.size() - 2]).bottom;
    const int32_t next = BoundsOf(text).top - heading.box.bottom;
    if (!IsHeading(heading, size_) || gap < size_ || next >= gap) return {};
    TextCells taken = std::move(rows.back());
    rows.pop_back();
    above = CellsOf(rows);
    return taken;
  }

  PageOfColumns PlaceOfColumns() const { return {size_, slope_, pictures_, holes_}; }

  // Where both columns have begun, perhaps with a picture, or with the white of a box.
  int32_t TopOf(const ColumnPair& pair) const {
    const Rect& gutter = pair.gutter.box;
    const Rect left = BoundsOf(pair.left), right = BoundsOf(pair.right);
    int32_t left_top = left.top, right_top = right.top;
    for (const auto& boxes : {std::span<const Rect>(pictures_), std::span<const Rect>(boxes_)}) {
      for (const Rect& box : boxes) {
        if (box.bottom <= gutter.top) continue;
        if (box.right <= gutter.right && box.right > left.left) {
          left_top = std::min(left_top, box.top);
        }
        if (box.left >= gutter.left && box.left < right.right) {
          right_top = std::min(right_top, box.top);
        }
      }
    }
    return std::max({left_top, right_top, gutter.top});
  }

  // Whether headings or lines beside a line across would be torn from their text where that ends
  // the columns.
  bool TearsText(const TextRows& rows, const ColumnPair& pair) const {
    constexpr size_t kNear = 3;
    const int32_t middle = pair.gutter.box.MiddleX();
    // Neither dirt nor the line itself.
    const auto is_beside = [&](const TextCell& cell) {
      return (cell.box.right < middle || cell.box.left > middle) && 4 * cell.size >= 3 * size_;
    };
    const auto is_torn_at = [&](size_t row) {
      const size_t first = row - std::min(kNear, row);
      const TextCells above = CellsOf(std::span(rows).subspan(first, row - first));
      const TextCells below =
          CellsOf(std::span(rows).subspan(row, std::min(kNear, rows.size() - row)));
      return std::ranges::any_of(above, [&](const TextCell& cell) {
        return is_beside(cell) && std::ranges::any_of(below, [&](const TextCell& next) {
                 return is_beside(next) && cell.box.left < next.box.right &&
                        cell.box.right > next.box.left && next.box.top - cell.box.bottom < size_;
               });
      });
    };
    return (pair.gutter.above == "a line across" && is_torn_at(pair.first_row)) ||
           (pair.gutter.below == "a line across" && is_torn_at(pair.last_row + 1));
  }

  // Columns that were found, with what they are asked for beside each other pair.
  struct Candidate {
    GutterCourse course;
    ColumnPair columns;
    int32_t top = 0;
    bool are_columns = false;  // once that is known
    std::optional<bool> tears_text = {}, has_articles = {}, is_between_articles = {};
  };

  Candidate CandidateOf(GutterCourse course, ColumnPair columns) const {
    const int32_t top = TopOf(columns);
    return {std::move(course), std::move(columns), top};
  }

  static bool Known(std::optional<bool>& answer, const auto& question) {
    if (!answer) answer = question();
    return *answer;
  }

  // Whether a gutter parts the text before another one does: the taller one, or that which goes on
  // where the other ends at a line across. So stories of a newspaper stand side by side, of which
  // one has several columns.
  bool IsBefore(const TextRows& rows, Candidate& one, Candidate& other) const {
    const auto tears_text = [&](Candidate& some) {
      return Known(some.tears_text, [&] { return TearsText(rows, some.columns); });
    };
    const auto has_articles = [&](Candidate& some) {
      return Known(some.has_articles, [&] { return HasArticles(some.columns); });
    };
    const auto is_between = [&](Candidate& some) {
      return Known(some.is_between_articles, [&] { return IsBetweenArticles(some.columns); });
    };
    if (tears_text(one) != tears_text(other)) return !tears_text(one);
    const int32_t above = other.top - one.top;
    const int32_t below = one.columns.gutter.box.bottom - other.columns.gutter.box.bottom;
    const auto [least, most] = std::minmax(above, below);
    if (least >= -size_ && most > size_) return true;
    if (most <= size_ && least < -size_) return false;
    if (least >= -size_ && most <= size_) {
      if (has_articles(one) != has_articles(other)) return has_articles(one);
      if (is_between(one) != is_between(other)) return is_between(one);
    }
    return one.columns.height >= other.columns.height;
  }

  // White beside a heading may be that of an inset, around which the columns go on.
  EngineVector<size_t> ArticlesIn(const TextRows& rows, bool is_beside_others) const {
    EngineVector<size_t> starts = FindArticles(rows, {size_, slope_, is_beside_others, pictures_});
    std::erase_if(starts, [&](size_t row) {
      const int32_t top = BoundsOf(rows[row]).top;
      return std::ranges::any_of(insets_, [top](const TextCells& inset) {
        const Rect box = BoundsOf(inset);
        return box.top < top && box.bottom > top;
      });
    });
    return starts;
  }

  // Rather than between columns of one.
  bool IsBetweenArticles(const ColumnPair& pair) const {
    return !pair.right.empty() && BeginsArticle(PartsBetweenGutters(pair.right).front(), size_);
  }

  // Whether articles begin side by side within one of two columns: they would be torn by a gutter
  // that goes on through them. Both may still be columns of one article.
  bool HasArticles(const ColumnPair& pair) const {
    return std::ranges::any_of(std::array{&pair.left, &pair.right}, [this](const auto* side) {
      return !ArticlesIn(PlanRows(*side), false).empty();
    });
  }

  // The first of those side by side. Gutters that part none are refused.
  std::optional<ColumnPair> FindColumns(const TextRows& rows, const Place& place,
                                        EngineVector<PlanGutter>& refused) const {
    const BoxedRows boxed(rows);
    EngineVector<Candidate> candidates;
    std::optional<size_t> best;
    EngineVector<PlanGutter> blanks;  // between words, which part nothing
    for (size_t i = 0; i < rows.size(); ++i) {
      for (const Gutter& seed : GapsAt(rows, i)) {
        if (seed.right - seed.left < kNarrowestGap * size_) continue;  // between words
        std::optional<GutterCourse> course =
            FollowGutter(boxed, i, seed, LinesAtGutter::kWhole, PlaceOfColumns());
        if (!course) continue;
        // The gaps of other rows may lead to the same gutter.
        auto known = std::ranges::find(candidates, *course, &Candidate::course);
        if (known == candidates.end()) {
          ColumnPair columns = ColumnsAlong(boxed, *course, PlaceOfColumns());
          candidates.push_back(CandidateOf(std::move(*course), std::move(columns)));
          known = std::prev(candidates.end());
        }
        const auto next = static_cast<size_t>(known - candidates.begin());
        PlanGutter& gutter = known->columns.gutter;
        const bool may_be_short = place.is_of_articles || HasEdges(gutter.box);
        if (known->columns.height < (may_be_short ? kFewestLines : kFewestRows)) continue;
        const auto is_same = [&gutter](const PlanGutter& other) { return other.box == gutter.box; };
        if (std::ranges::any_of(refused, is_same) || std::ranges::any_of(blanks, is_same)) continue;
        if (best && (is_same(candidates[*best].columns.gutter) ||
                     !IsBefore(rows, *known, candidates[*best]))) {
          continue;
        }
        if (known->are_columns) {
          best = next;
          continue;
        }
        PrepCheckAbort();
        ColumnVerdict verdict = JudgeShared(known->columns);
        if (verdict.are_columns && IsBetweenWords(known->columns, typed_)) {
          blanks.push_back(gutter);
          continue;
        }
        known->are_columns = verdict.are_columns;
        known->columns.noted_lines = std::move(verdict.noted_lines);
        gutter.parts_columns = verdict.are_columns;
        gutter.reason = verdict.reason;
        if (verdict.are_columns) {
          best = next;
        } else {
          refused.push_back(gutter);
        }
      }
    }
    if (!best) return std::nullopt;
    return std::move(candidates[*best].columns);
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
    for (TextCells& part : PartRows(rows, judge_, {size_, tables})) {
      plan_.parts.push_back({std::move(part), group_, column_});
    }
    if (place.is_in_group) return;
    Rect text;
    for (const TextCells& row : rows) BoxUnion(text, BoundsOf(row));
    AddInsets(text);
  }

  // A column of a group in which others end or begin.
  void StayOneColumn(Place& place) {
    if (!place.is_in_group || place.is_column) return;
    ++column_;
    place.is_column = true;
  }

  void PartColumns(const TextRows& rows, const ColumnPair& columns, Place place) {
    plan_.gutters.push_back(columns.gutter);
    const TextCells above = CellsOf(std::span(rows).first(columns.first_row));
    const TextCells below = CellsOf(std::span(rows).subspan(columns.last_row + 1));
    const bool is_whole = above.empty() && below.empty();
    if (!is_whole) StayOneColumn(place);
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
    const Place column = {true, place.is_column, place.is_of_articles};
    TextCells starts = columns.noted_lines;
    if (starts.empty()) starts = FindCardRows(TextColumn(columns.left), TextColumn(columns.right));
    const EngineVector<TextCells> left = PartAt(starts, columns.left);
    const EngineVector<TextCells> right = PartAt(starts, columns.right);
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

  // Between cells of a row, and between those of two rows that stand side by side: lines of columns
  // may stand on one side and on the other in turn.
  EngineVector<Gutter> GapsAt(const TextRows& rows, size_t row) const {
    EngineVector<Gutter> gaps;
    for (size_t i = 1; i < rows[row].size(); ++i) {
      gaps.push_back({rows[row][i - 1].box.right, rows[row][i].box.left});
    }
    if (row + 1 == rows.size()) return gaps;
    TextCells pair = rows[row];
    pair.insert(pair.end(), rows[row + 1].begin(), rows[row + 1].end());
    for (const Gutter& gutter : FindGutters(pair, size_)) {
      const auto is_in_row = [&gutter](const Gutter& gap) {
        return gap.left < gutter.right && gap.right > gutter.left;
      };
      if (std::ranges::any_of(gaps, is_in_row)) continue;
      // From edge to edge, as those of a row: so both lead to the same course.
      gaps.push_back({gutter.left - 1, gutter.right + 1});
    }
    return gaps;
  }

  // How many lines end and begin at the gutter, or go on across it.
  ptrdiff_t LinesAt(const ColumnPair& pair) const {
    constexpr double kNear = 1.5;
    const Rect& gutter = pair.gutter.box;
    ptrdiff_t end = 0, begin = 0;
    for (const TextCells* side : {&pair.left, &pair.right}) {
      for (const TextCell& cell : *side) {
        end += cell.box.left < gutter.left && cell.box.right >= gutter.left - kNear * size_;
        begin += cell.box.right > gutter.right && cell.box.left <= gutter.right + kNear * size_;
      }
    }
    return std::min(end, begin);
  }

  // Newspapers leave less than an em between columns, so that a line may reach over several. Unlike
  // other word spaces, theirs stand below one another.
  std::optional<ColumnPair> FindNarrowGutter(const TextRows& rows) const {
    constexpr ptrdiff_t kFewestLinesOfGutter = 10;
    const BoxedRows boxed(rows);
    EngineVector<GutterCourse> refused;  // the spaces of other rows lead to the same
    for (size_t i = 0; i < rows.size(); ++i) {
      for (const TextCell& cell : rows[i]) {
        for (const WordSpace& space : SpacesIn(cell)) {
          if (space.gap.right - space.gap.left < kNarrowestGap * size_) continue;
          std::optional<GutterCourse> course =
              FollowGutter(boxed, i, space.gap, LinesAtGutter::kParted, PlaceOfColumns());
          if (!course || course->starts.empty() ||
              std::ranges::find(refused, *course) != refused.end()) {
            continue;
          }
          ColumnPair found = ColumnsAlong(boxed, *course, PlaceOfColumns());
          if (LinesAt(found) >= kFewestLinesOfGutter || IsBetweenEdges(rows, found)) {
            return found;
          }
          refused.push_back(std::move(*course));
        }
      }
    }
    return std::nullopt;
  }

  // The spaces of a few lines may stand below one another by chance. But they hardly leave so much
  // white in common, with words that end and begin at its edges, as the lines of two justified
  // columns do: all but those that are indented or end a paragraph. Loose lines of a narrow column
  // may, but would make columns that are narrower still.
  bool IsBetweenEdges(const TextRows& rows, const ColumnPair& pair) const {
    constexpr ptrdiff_t kFewestRowsAtEdges = 4, kFewestOfColumn = 2, kFewestOfBoth = 5;
    constexpr int32_t kNarrowestColumn = 6;  // in letter sizes
    const Rect& gutter = pair.gutter.box;
    const auto lines = std::span(rows).subspan(pair.first_row, pair.last_row - pair.first_row + 1);
    if (std::ssize(lines) < kFewestRowsAtEdges || gutter.Width() < kNarrowestGap * size_) {
      return false;
    }
    EngineVector<const Fragment*> starts = starts_;
    starts.insert(starts.end(), pair.starts.begin(), pair.starts.end());
    const auto is_near = [this](int32_t a, int32_t b) { return 6 * std::abs(a - b) <= size_; };
    ptrdiff_t end = 0, begin = 0, words_before = 0, words_behind = 0, width = 0;
    for (const TextCell& cell : PartedCells(CellsOf(lines), starts)) {
      const bool is_before = is_near(cell.box.right, gutter.left);
      if (!is_before && !is_near(cell.box.left, gutter.right)) continue;
      if (is_before && cell.ends_in_blank) return false;  // of a form, which goes on behind it
      ++(is_before ? end : begin);
      (is_before ? words_before : words_behind) += cell.words;
      width += cell.box.Width();
    }
    const bool are_lines = 2 * words_before >= 3 * end && 2 * words_behind >= 3 * begin &&
                           width >= kNarrowestColumn * size_ * (end + begin);
    return are_lines && std::min(end, begin) >= kFewestOfColumn && end + begin >= kFewestOfBoth &&
           4 * (end + begin) >= 3 * std::ssize(lines) && !IsBetweenWords(pair, typed_);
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
  ColumnVerdict JudgeShared(const ColumnPair& pair) const {
    const Rect left = BoundsOf(pair.left), right = BoundsOf(pair.right);
    const int32_t top = TopOf(pair);
    const int32_t bottom = std::min(left.bottom, right.bottom) + 5 * size_ / 2;
    const auto shared = [=](TextCells cells) {
      std::erase_if(cells, [=](const TextCell& cell) {
        return cell.box.bottom < top || cell.box.top > bottom;
      });
      return cells;
    };
    const TextCells a = shared(pair.left), b = shared(pair.right);
    return judge_.Judge(a, b, judge_.GoesThroughPage(pair.left, pair.right));
  }

  // Whether it was found from the edges of justified columns.
  bool HasEdges(const Rect& gutter) const {
    return std::ranges::any_of(edged_gutters_, [&](const Rect& other) {
      return gutter.top < other.bottom && gutter.bottom > other.top && AreInLine(gutter, other);
    });
  }

  bool AreInLine(const Rect& a, const Rect& b) const {
    const auto shift = static_cast<int32_t>(std::lround(slope_ * (a.MiddleY() - b.MiddleY())));
    const int32_t left = std::max(a.left + shift, b.left);
    const int32_t right = std::min(a.right + shift, b.right);
    return 2 * (right - left) >= std::min(a.Width(), b.Width());
  }

  const ColumnJudge judge_;
  const int32_t size_;
  const double slope_;
  PagePlan& plan_;
  EngineVector<Rect> pictures_;
  const RectList boxes_;
  mutable TypedPitches typed_;
  EngineVector<const Fragment*> starts_;  // at which lines were parted
  EngineVector<Rect> edged_gutters_;      // see HasEdges
  EngineVector<TextCells> insets_;        // that are still to be read
  RectList holes_;                        // where insets stood
  int32_t group_ = -1, column_ = -1;      // of the part that is added next
};

}  // namespace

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
