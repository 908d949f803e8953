#include "engine/plan/articles.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/column_judge.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

class ArticleFinder {
 public:
  ArticleFinder(std::span<const TextCells> rows, const PageOfArticles& page)
      : rows_(rows),
        size_(page.letter_size),
        slope_(page.slope),
        is_beside_others_(page.is_beside_others),
        pictures_(page.pictures),
        stroke_(StrokeOf(rows)) {}

  // Columns that go on may have headings of their own at one height, as those of short items do,
  // but never beside an article of several columns, nor above columns of other widths.
  EngineVector<size_t> Find() const {
    constexpr ptrdiff_t kFewestColumns = 3;
    EngineVector<size_t> starts = {0};
    for (size_t i = 1; i < rows_.size(); ++i) {
      if (BeginAt(i)) starts.push_back(i);
    }
    EngineVector<Band> bands;
    for (size_t i = 0; i < starts.size(); ++i) {
      bands.push_back(BandOf(starts[i], i + 1 < starts.size() ? starts[i + 1] : rows_.size()));
    }
    const ptrdiff_t most = std::ranges::max_element(bands, {}, &Band::CountColumns)->CountColumns();
    if (most + is_beside_others_ < kFewestColumns) return {};
    EngineVector<size_t> found;
    for (size_t i = 1; i < bands.size(); ++i) {
      if (bands[i - 1].has_wide_article || bands[i].has_wide_article ||
          !GoOn(bands[i - 1], bands[i])) {
        found.push_back(starts[i]);
      }
    }
    return found;
  }

  // In larger type than the text, or in bold and no smaller, as the captions of pictures are.
  bool IsHeading(const TextCell& cell) const {
    return dorvane::IsHeading(cell, size_) || (IsBold(cell) && 8 * cell.size >= 7 * size_);
  }

 private:
  // Where the edge of a box would stand at the left of the page.
  int32_t Level(const Rect& box, int32_t edge) const {
    return edge - static_cast<int32_t>(std::lround(slope_ * box.MiddleX()));
  }
  int32_t Level(const TextCell& cell, int32_t edge) const { return Level(cell.box, edge); }

  // Where it would stand on a page that isn't skewed, whose gutters don't lean.
  TextCell Upright(TextCell cell) const {
    const auto shift = static_cast<int32_t>(std::lround(slope_ * cell.box.top));
    cell.box.left += shift;
    cell.box.right += shift;
    return cell;
  }

  static double StrokeOf(std::span<const TextCells> rows) {
    EngineVector<double> strokes = {0};
    for (const TextCells& row : rows) {
      for (const TextCell& cell : row) strokes.push_back(cell.stroke);
    }
    return Median(strokes);
  }

  bool IsBold(const TextCell& cell) const { return 4 * cell.stroke > 5 * stroke_; }

  static bool IsBelow(const TextCell& cell, const TextCell& upper) {
    return cell.box.MiddleY() > upper.box.MiddleY() && cell.box.left <= upper.box.right &&
           cell.box.right >= upper.box.left;
  }

  // Whether articles begin side by side at a row, with nothing but white above them. Beside a
  // heading may stand what is none, as the title of a box or a column that goes on, but with more
  // white above it than a paragraph has. A headline may stand alone.
  bool BeginAt(size_t row) const {
    constexpr size_t kRowsAbove = 4, kRowsBelow = 8;
    const TextCells starts = Beside(row);
    const int32_t largest = std::ranges::max(starts, {}, &TextCell::size).size;
    const Rect all = BoundsOf(starts);
    const size_t above = std::min(kRowsAbove, row);
    const TextCells upper = CellsOf(rows_.subspan(row - above, above));
    // Of the newspaper, or what else leads them all.
    const auto is_name = [&](const TextCell& cell) {
      return 5 * cell.size >= 6 * largest && 2 * cell.box.Width() > all.Width();
    };
    const auto has_white_above = [&](const TextCell& start) {
      return std::ranges::none_of(upper, [&](const TextCell& cell) {
        const bool needs_more = !IsHeading(start) && IsBelow(start, cell);
        const int32_t white = Level(start, start.box.top) - Level(cell, cell.box.bottom);
        return is_name(cell) ? white < 0 : 4 * white <= (needs_more ? 6 : 3) * size_;
      });
    };
    const auto is_led = [&](const TextCell& start) { return IsLed(start, row); };
    if (!std::ranges::all_of(starts, has_white_above) || std::ranges::any_of(starts, is_led) ||
        !AreHeadingsLevel(starts)) {
      return false;
    }
    const TextCells lower = CellsOf(rows_.subspan(row, std::min(kRowsBelow, rows_.size() - row)));
    const bool has_heading = std::ranges::any_of(
        starts, [&](const TextCell& start) { return IsHeading(start) && LeadsText(start, lower); });
    return has_heading &&
           (starts.size() > 1 || HasWiderText(starts[0], lower) || IsBesidePicture(starts[0]));
  }

  // Those of columns that go on may stand beside each other by chance. Larger ones have lower
  // baselines.
  bool AreHeadingsLevel(const TextCells& starts) const {
    const auto level = [this](const TextCell& cell) { return Level(cell, cell.baseline); };
    return std::ranges::none_of(starts, [&](const TextCell& a) {
      return IsHeading(a) && std::ranges::any_of(starts, [&](const TextCell& b) {
               return IsHeading(b) && AreOfOneSize(a, b) &&
                      4 * std::abs(level(a) - level(b)) > size_;
             });
    });
  }

  // Whether a picture begins at the height of a heading.
  bool IsBesidePicture(const TextCell& heading) const {
    const int32_t top = Level(heading, heading.box.top);
    return std::ranges::any_of(pictures_, [&](const Rect& picture) {
      const bool is_beside = picture.left > heading.box.right || picture.right < heading.box.left;
      return is_beside && std::abs(Level(picture, picture.top) - top) < 2 * size_;
    });
  }

  // Whether what begins there is part of an article: nothing but a picture may stand between it and
  // a heading above. The name of a newspaper leads none.
  bool IsLed(const TextCell& start, size_t row) const {
    while (row > 0) {
      for (const TextCell& cell : rows_[--row]) {
        const bool may_be_dirt = cell.box.Width() < 2 * size_;  // in a picture
        if (may_be_dirt || !IsBelow(start, cell)) continue;
        // In the next line of one, letters that reach below it may seem a little larger.
        const int32_t white = start.box.top - cell.box.bottom;
        const bool goes_on = 3 * white <= 2 * cell.size && 8 * cell.size >= 7 * start.size;
        return IsHeading(cell) && (cell.size >= start.size || goes_on) &&
               (row > 0 || start.box.top - cell.box.bottom < 2 * start.size);
      }
    }
    return false;
  }

  // A headline may be shorter than the columns of its article are wide.
  bool HasWiderText(const TextCell& headline, const TextCells& lower) const {
    return IsLarge(headline, size_) && std::ranges::any_of(lower, [&](const TextCell& cell) {
             const int32_t white = Level(cell, cell.box.top) - Level(headline, headline.box.bottom);
             return cell.box.left > headline.box.right && !IsHeading(cell) &&
                    white < 2 * headline.size;
           });
  }

  // The price below an item, as large as a heading, leads none, not even to the next price.
  static bool LeadsText(const TextCell& heading, const TextCells& lower) {
    return std::ranges::any_of(lower, [&heading](const TextCell& cell) {
      return !cell.is_figure && IsBelow(cell, heading) &&
             cell.box.top - heading.box.bottom < 2 * heading.size;
    });
  }

  // What stands beside a row, with it, but for the further lines of a heading. Of headings that
  // begin at one height, the larger have lower baselines. How large one is, its largest line tells.
  TextCells Beside(size_t row) const {
    constexpr size_t kNextRows = 4;
    int32_t bottom = INT32_MIN;
    for (const TextCell& cell : rows_[row]) {
      bottom = std::max(bottom, Level(cell, cell.box.bottom));
    }
    TextCells near = CellsOf(rows_.subspan(row, std::min(kNextRows, rows_.size() - row)));
    std::ranges::sort(near, {}, [this](const TextCell& cell) { return Level(cell, cell.box.top); });
    TextCells beside;
    for (const TextCell& cell : near) {
      const auto upper = std::ranges::find_if(
          beside, [&cell](const TextCell& other) { return IsBelow(cell, other); });
      if (upper == beside.end()) {
        if (Level(cell, cell.box.top) <= bottom) beside.push_back(cell);
      } else if (cell.box.top - upper->box.bottom <= size_) {
        upper->size = std::max(upper->size, cell.size);
      }
    }
    return beside;
  }

  // What stands between two rows at which articles begin.
  struct Band {
    EngineVector<Rect> columns;  // of prose, from left to right
    bool has_wide_article;

    ptrdiff_t CountColumns() const { return std::ssize(columns); }
  };

  // Whether no column stands where white is between others.
  bool GoOn(const Band& upper, const Band& lower) const {
    const auto is_crossed = [this](const Band& band, const Band& other) {
      return std::ranges::any_of(band.columns, [&](const Rect& column) {
        for (size_t i = 1; i < other.columns.size(); ++i) {
          if (column.left + 2 * size_ < other.columns[i - 1].right &&
              column.right - 2 * size_ > other.columns[i].left) {
            return true;
          }
        }
        return false;
      });
    };
    return !is_crossed(upper, lower) && !is_crossed(lower, upper);
  }

  Band BandOf(size_t start, size_t end) const {
    TextCells text, headings;
    for (const TextCell& cell : CellsOf(rows_.subspan(start, end - start))) {
      // Those with few capitals seem smaller.
      const bool is_heading = IsHeading(cell) || IsBold(cell);
      (is_heading ? headings : text).push_back(Upright(cell));
    }
    // Short items have columns of a few lines, but captions and leads that reach over several have
    // fewer still.
    constexpr ptrdiff_t kMostAcross = 3;
    EngineVector<Rect> columns;
    for (const TextColumn& column : ColumnsIn(text, kMostAcross)) {
      if (column.HoldsProse()) columns.push_back(column.box);
    }
    return {std::move(columns), HasWideArticle(ColumnsIn(text), text, headings)};
  }

  // Whether a heading reaches over several columns, or one has none of its own.
  bool HasWideArticle(std::span<const TextColumn> columns, const TextCells& text,
                      const TextCells& headings) const {
    const auto is_over = [this](const TextCell& heading, const Rect& lower) {
      const int32_t common =
          std::min(heading.box.right, lower.right) - std::max(heading.box.left, lower.left);
      return heading.box.MiddleY() < lower.top && common > size_;
    };
    const auto is_wide = [&](const TextCell& heading) {
      TextCells lower;
      std::ranges::copy_if(text, std::back_inserter(lower),
                           [&](const TextCell& cell) { return is_over(heading, cell.box); });
      return ColumnsIn(lower).size() > 1;
    };
    const auto has_none = [&](const TextColumn& column) {
      return std::ranges::none_of(
          headings, [&](const TextCell& heading) { return is_over(heading, column.box); });
    };
    return std::ranges::any_of(headings, is_wide) || std::ranges::any_of(columns, has_none);
  }

  const std::span<const TextCells> rows_;
  const int32_t size_;
  const double slope_;
  const bool is_beside_others_;  // see PageOfArticles
  const std::span<const Rect> pictures_;
  const double stroke_;  // of most letters
};

}  // namespace

EngineVector<size_t> FindArticles(std::span<const TextCells> rows, const PageOfArticles& page) {
  return ArticleFinder(rows, page).Find();
}

bool IsHeadingIn(const TextCells& column, const TextCell& line, int32_t letter_size) {
  return ArticleFinder({&column, 1}, {.letter_size = letter_size}).IsHeading(line);
}

bool BeginsArticle(const TextCells& column, int32_t letter_size) {
  const auto top = [](const TextCell& cell) { return cell.box.top; };
  return IsHeadingIn(column, *std::ranges::min_element(column, {}, top), letter_size);
}

}  // namespace dorvane
