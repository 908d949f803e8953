/*
 * Keeps the page's rule lines in one store, which the accessors hand out by reference for others
 * to fill and change. Marking, crossings and turning work on that store, and take resolution and
 * size from CurrentPage, which must be set before.
 */
#include "engine/zones/rule_lines.h"

#include <algorithm>
#include <cstdlib>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

struct RuleLineStore {
  EngineVector<RuleLine> horizontal, vertical;
};
RuleLineStore g_lines;

// At 160 dpi, thicknesses of 2 and 1 give a reach of 13: 12 rows apart is near, 13 is not. The
// columns must overlap by more than a shared end.
bool LiesNear(const RuleLine& line, const RuleLine& underline) {
  const int32_t reach = line.thickness + underline.thickness + CurrentPage().y_resolution / 16;
  return std::abs(line.y1 - underline.y1) < reach &&
         std::min(line.x1, underline.x1) > std::max(line.x0, underline.x0);
}

}  // namespace

EngineVector<RuleLine>& RuleLinesHorizontal() {
  return g_lines.horizontal;
}
EngineVector<RuleLine>& RuleLinesVertical() {
  return g_lines.vertical;
}
void RuleLinesFree() {
  g_lines = {};
}

void RuleLinesMarkNear(std::span<const RuleLine> underlines) {
  for (const RuleLine& underline : underlines) {
    // The search stops at the first line in reach, even if a later one is closer.
    const auto line = std::ranges::find_if(
        g_lines.horizontal, [&](const RuleLine& other) { return LiesNear(other, underline); });
    if (line != g_lines.horizontal.end()) line->underlines_word = true;
  }
}

EngineVector<int32_t> VRuleCrossings(int32_t top, int32_t bottom) {
  const int32_t row = (top + bottom) / 2;
  EngineVector<int32_t> columns;
  for (const RuleLine& line : g_lines.vertical) {
    // A line that merely ends on the row doesn't cross it. The middle is rounded up: 40 and 41
    // give 41.
    if (line.y0 < row && row < line.y1) columns.push_back((line.x0 + line.x1 + 1) / 2);
  }
  std::ranges::sort(columns);
  return columns;
}

void RuleLinesRotate180() {
  const int32_t right = CurrentPage().width - 1, bottom = CurrentPage().height - 1;
  for (EngineVector<RuleLine>* lines : {&g_lines.horizontal, &g_lines.vertical}) {
    for (RuleLine& line : *lines) {
      // The ends change places, so that x0, y0 remains the left or upper one.
      line = {right - line.x1,  bottom - line.y1, right - line.x0,
              bottom - line.y0, line.thickness,   line.underlines_word};
    }
  }
}

}  // namespace dorvane
