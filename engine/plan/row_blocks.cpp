#include "engine/plan/row_blocks.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "engine/plan/column_rules.h"

namespace dorvane {
namespace {

// Rows that stand closer to one another than to others, without a rule between them. In a table
// with cells of several lines that's one of its rows.
struct Band {
  TextCells cells;
  EngineVector<TextCells> blocks;  // from left to right
  size_t rows = 0;
  bool is_ruled = false;  // above or below
};

// The white above each row but the first, from the baseline to the capitals of the next: which
// letters reach further up or down differs from row to row, however evenly these are set.
EngineVector<int32_t> WhitesBetween(std::span<const TextCells> rows) {
  EngineVector<int32_t> whites;
  for (size_t i = 1; i < rows.size(); ++i) {
    const int32_t middle = BoundsOf(rows[i]).MiddleX();
    double bottom = 0, top = kMaxPageSide;
    for (const TextCell& cell : rows[i - 1]) bottom = std::max(bottom, cell.BaselineAt(middle));
    for (const TextCell& cell : rows[i]) {
      top = std::min(top, cell.BaselineAt(middle) - 3 * cell.size / 4);
    }
    whites.push_back(static_cast<int32_t>(std::lround(top - bottom)));
  }
  return whites;
}

// From which white on rows are apart: half a letter more than the least. Whites that hardly differ
// are all on one side of it.
int32_t LeastWhiteApart(EngineVector<int32_t> whites, int32_t letter_size) {
  if (whites.empty()) return 0;
  std::ranges::sort(whites);
  const int32_t usual = std::max(whites.front(), letter_size / 4) + letter_size / 2;
  auto first = std::ranges::upper_bound(whites, usual);
  const auto goes_on = [&] { return 10 * (*first - *std::prev(first)) <= letter_size; };
  while (first != whites.end() && first != whites.begin() && goes_on()) --first;
  return first == whites.end() ? INT32_MAX : *first;
}

// Whether the row is the name of a newspaper, above its date: the white between such words is as
// wide as that between columns of text.
bool IsName(const TextCells& row, const TextCells& next) {
  constexpr int32_t kLarger = 3;
  return BoundsOf(row).Width() > 4 * LetterSize(row) &&
         std::ranges::all_of(row, [size = LetterSize(next)](const TextCell& cell) {
           return cell.size > kLarger * size;
         });
}

EngineVector<Band> BandsOf(std::span<const TextCells> rows, int32_t letter_size) {
  const EngineVector<int32_t> whites = WhitesBetween(rows);
  const int32_t apart = LeastWhiteApart(whites, letter_size);
  EngineVector<Band> bands;
  for (size_t i = 0; i < rows.size(); ++i) {
    const bool is_ruled = i > 0 && IsRuleBetween(rows[i - 1], rows[i]);
    if (is_ruled) bands.back().is_ruled = true;
    if (i == 0 || is_ruled || whites[i - 1] >= apart || IsName(rows[i - 1], rows[i])) {
      bands.emplace_back().is_ruled = is_ruled;
    }
    Band& band = bands.back();
    band.cells.insert(band.cells.end(), rows[i].begin(), rows[i].end());
    ++band.rows;
  }
  for (Band& band : bands) band.blocks = PartsBetweenGutters(band.cells);
  return bands;
}

// Joins its blocks but where they can't be rows of cells. In a table only those in the boxes of a
// form can't. An address may stand above one that has the same gutters, but no cells of several
// lines.
void JoinRows(Band& band, bool are_many_tall, const ColumnJudge& judge, const RowsPlace& place) {
  const Rect box = BoundsOf(band.cells);
  const bool is_in_table =
      are_many_tall && std::ranges::any_of(place.tables, [&box](const Rect& gutter) {
        return gutter.top <= box.top && gutter.bottom >= box.bottom;
      });
  EngineVector<TextCells> joined = {band.blocks[0]};
  TextCells left;
  for (size_t i = 0; i + 1 < band.blocks.size(); ++i) {
    left.insert(left.end(), band.blocks[i].begin(), band.blocks[i].end());
    const TextCells right = CellsOf(std::span(band.blocks).subspan(i + 1));
    const TextColumn a(band.blocks[i]), b(band.blocks[i + 1]);
    const bool are_boxes = RulingBetween(a, b) == Ruling::kBoxes && !RuleGoesOn(a, b);
    const bool are_apart =
        are_boxes || (!is_in_table && judge.Judge(left, right, false).are_columns);
    if (are_apart) joined.emplace_back();
    joined.back().insert(joined.back().end(), b.cells.begin(), b.cells.end());
  }
  band.blocks = std::move(joined);
}

bool MayBeBoxes(const Band& band) {
  constexpr size_t kMostLines = 3;
  return band.is_ruled && band.rows > 1 && band.rows <= kMostLines && band.blocks.size() > 1;
}

// The boxes of a form begin and end elsewhere in each row, unlike the cells of a table and the
// amounts of a bill, and most hold what they ask for above the answer.
bool AreRowsOfBoxes(std::span<const Band> bands, int32_t letter_size) {
  const Band* previous = nullptr;
  ptrdiff_t alike = 0, others = 0;
  for (const Band& band : bands) {
    if (!MayBeBoxes(band)) {
      alike += band.is_ruled && band.rows == 1 && band.blocks.size() > 1;
      continue;
    }
    if (const Band* const above = std::exchange(previous, &band)) {
      const bool are_alike = std::ranges::equal(
          above->blocks, band.blocks, [letter_size](const TextCells& a, const TextCells& b) {
            const Rect above_it = BoundsOf(a), box = BoundsOf(b);
            return std::min(std::abs(above_it.left - box.left),
                            std::abs(above_it.right - box.right)) < letter_size;
          });
      ++(are_alike ? alike : others);
    }
  }
  return others > 1 && others > alike;
}

}  // namespace

EngineVector<TextCells> PartRows(std::span<const TextCells> rows, const ColumnJudge& judge,
                                 const RowsPlace& place) {
  EngineVector<Band> bands = BandsOf(rows, place.letter_size);
  const ptrdiff_t tall = std::ranges::count_if(
      bands, [](const Band& band) { return band.rows > 1 && band.blocks.size() > 1; });
  const bool has_boxes = AreRowsOfBoxes(bands, place.letter_size);
  EngineVector<TextCells> parts;
  bool goes_on = false;  // the last part
  for (Band& band : bands) {
    const bool may_have_blocks =
        band.rows > 1 && band.blocks.size() > 1 && !IsRowOfGrid(BoundsOf(band.cells));
    if (may_have_blocks && !(has_boxes && MayBeBoxes(band))) {
      JoinRows(band, tall > 2, judge, place);
    }
    const bool has_blocks = may_have_blocks && band.blocks.size() > 1;
    if (has_blocks) {
      for (TextCells& block : band.blocks) parts.push_back(std::move(block));
    } else if (goes_on) {
      parts.back().insert(parts.back().end(), band.cells.begin(), band.cells.end());
    } else {
      parts.push_back(std::move(band.cells));
    }
    goes_on = !has_blocks;
  }
  return parts;
}

}  // namespace dorvane
