/*
 * Finds the lowest pair of long rules side by side and merges the zones of the text at and below
 * them into one. It works on zones with boxes and does nothing without such a pair. Too many rows
 * below, or a zone that also has text above the rules, stops the merge.
 */
#include "engine/prep/signature_zones.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/prep/box_zones.h"
#include "engine/prep/page_plan.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"

namespace dorvane {
namespace {

// The row of the lowest rules that stand side by side, with space between them.
std::optional<int32_t> SignatureRow(int32_t letter_size) {
  std::optional<int32_t> lowest;
  const auto is_long = [=](const RuleLine& rule) { return rule.x1 - rule.x0 > 4 * letter_size; };
  for (const RuleLine& left : RuleLinesHorizontal()) {
    for (const RuleLine& right : RuleLinesHorizontal()) {
      // The gap is measured from the left rule's end to the right one's start, so a pair counts in
      // one order and no rule pairs with itself. With letters of 20, rules must be longer than 80
      // pixels, over 20 apart and within 10 in height.
      if (is_long(left) && is_long(right) && right.x0 - left.x1 > letter_size &&
          2 * std::abs(right.y0 - left.y1) <= letter_size) {
        lowest = std::max(lowest.value_or(left.y1), left.y1);
      }
    }
  }
  return lowest;
}

}  // namespace

void SignatureZonesJoin() {
  constexpr int kMostRows = 4, kWidestGap = 2;
  if (!ZonesHaveBoxes() || RuleLinesHorizontal().size() < 2) return;
  const TextCells cells = FindTextCells();
  const int32_t size = LetterSize(cells);
  const std::optional<int32_t> rules = SignatureRow(size);
  if (!rules) return;
  TextCells below;  // or on a row with the rules
  std::ranges::copy_if(cells, std::back_inserter(below),
                       [&](const TextCell& cell) { return cell.box.bottom > *rules - size / 2; });
  int rows = 0;
  int32_t bottom = *rules;
  EngineVector<int> zones;
  for (const TextCells& row : PlanRows(below)) {
    // Rows passed over below still count towards kMostRows.
    ++rows;
    // The gap is taken from the last row that was kept, or from the rules: with letters of 20, a
    // row over 40 pixels further down is left out.
    if (row[0].box.top - bottom > kWidestGap * size) continue;  // the foot of the page
    for (const TextCell& cell : row) {
      bottom = std::max(bottom, cell.box.bottom);
      zones.push_back(cell.zone);
    }
  }
  // Such a zone would bring the text above into the merged one.
  const bool reach_above = std::ranges::any_of(cells, [&](const TextCell& cell) {
    return cell.box.bottom <= *rules - size / 2 &&
           std::ranges::find(zones, cell.zone) != zones.end();
  });
  if (rows <= kMostRows && !reach_above) ZonesMerge(zones, {.must_be_connected = true});
}

}  // namespace dorvane
