/*
 * Groups the cells of a page by the white between them: into rows, rows into sections, and side by
 * side into parts. VisitTextRows hands out rows with their uppermost cell first, and TextSection
 * relies on that, since it takes row[0] as a row's top. GoesOnWith only asks; Add changes the
 * section.
 */
#include "engine/prep/text_sections.h"

#include <algorithm>

#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Whether rules part all that stands above from what stands below.
bool IsRuleBetween(const Rect& above, const Rect& below) {
  Rect both = above;
  BoxUnion(both, below);
  int32_t covered = 0;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    const int32_t row = (rule.y0 + rule.y1) / 2;
    if (row < above.bottom || row > below.top) continue;
    covered += std::max(std::min(rule.x1, both.right) - std::max(rule.x0, both.left), 0);
  }
  // Pieces of rule add up: at a joint width of 1000, two of 400 and 350 are just enough.
  return 4 * covered >= 3 * both.Width();
}

}  // namespace

void VisitTextRows(TextCells cells, IpFunctionRef<void(const TextCells&)> visit) {
  std::ranges::stable_sort(cells, {}, [](const TextCell& cell) { return cell.box.top; });
  TextCells row;
  int32_t bottom = 0;
  for (const TextCell& cell : cells) {
    // With height and size 20 the overlap is 4: a cell that ends at 119 puts the bottom at 115, so
    // a top of 111 still joins and 112 starts a new row.
    const int32_t overlap = std::min(cell.box.Height(), cell.size) / 5;
    if (!row.empty() && cell.box.top + overlap > bottom) {
      visit(row);
      row.clear();
      bottom = 0;
    }
    row.push_back(cell);
    bottom = std::max(bottom, cell.box.bottom - overlap);
  }
  if (!row.empty()) visit(row);
}

bool TextSection::GoesOnWith(const TextCells& row) const {
  constexpr int32_t kWidestGap = 3, kRowsToKnowGap = 3;
  const int32_t size = LetterSize(row);
  const int32_t gap = row[0].box.top - bottom_;
  if (gap > kWidestGap * size) return false;
  // From three rows on the widest gap so far sets the limit: with 10 and letters of 20, a gap of
  // 20 passes, 21 doesn't.
  if (rows_ >= kRowsToKnowGap && 2 * gap > 3 * widest_gap_ + size / 2) return false;
  if (IsRuleBetween(BoundsOf(cells_), BoundsOf(row))) return false;
  TextCells all = cells_;
  all.insert(all.end(), row.begin(), row.end());
  const EngineVector<Gutter> gutters = FindGutters(all);
  // Each old gutter must live on, but may get narrower: 100 to 140 may become 110 to 135.
  return std::ranges::all_of(FindGutters(cells_), [&gutters](const Gutter& old) {
    return std::ranges::any_of(gutters, [&old](const Gutter& gutter) {
      return gutter.left >= old.left && gutter.right <= old.right;
    });
  });
}

void TextSection::Add(const TextCells& row) {
  if (rows_ > 0) widest_gap_ = std::max(widest_gap_, row[0].box.top - bottom_);
  for (const TextCell& cell : row) bottom_ = std::max(bottom_, cell.box.bottom);
  cells_.insert(cells_.end(), row.begin(), row.end());
  ++rows_;
}

EngineVector<TextCells> PartsBetweenGutters(const TextCells& cells) {
  return PartsBetween(FindGutters(cells), cells);
}

EngineVector<TextCells> PartsBetween(const EngineVector<Gutter>& gutters, const TextCells& cells) {
  EngineVector<TextCells> parts(gutters.size() + 1);
  for (const TextCell& cell : cells) {
    // A cell that starts inside a gutter counts as left of it. Parts without cells stay, so
    // indices match the gutters.
    const auto is_left = [&cell](const Gutter& gutter) { return gutter.right < cell.box.left; };
    parts[static_cast<size_t>(std::ranges::count_if(gutters, is_left))].push_back(cell);
  }
  return parts;
}

bool IsCrossed(const Gutter& gutter) {
  const auto is_across = [&gutter](int zone) {
    const Rect box = ZoneGetBox(zone);
    return box.left < gutter.left && box.right > gutter.right;
  };
  for (const int picture : ZoneWalk(ZoneClass::kPicture)) {
    if (is_across(picture)) return true;
  }
  for (const int text : ZoneWalk(ZoneClass::kText)) {
    if (ZoneGetInt(text, ZoneProperty::kInversion) != 0 && is_across(text)) return true;
  }
  return false;
}

}  // namespace dorvane
