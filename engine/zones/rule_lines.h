// The rule lines of the page: lines of tables, separators, underlines.
//
// Preprocessing collects them. Text lines are marked by the vertical ones that cross them, layout
// analysis looks at all, and those that don't underline a word are written into the page text.
#ifndef DORVANE_ENGINE_ZONES_RULE_LINES_H_
#define DORVANE_ENGINE_ZONES_RULE_LINES_H_

#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct RuleLine {
  int32_t x0 = 0, y0 = 0;  // its left or upper end
  int32_t x1 = 0, y1 = 0;
  int32_t thickness = 0;
  bool underlines_word = false;
};

EngineVector<RuleLine>& RuleLinesHorizontal();
EngineVector<RuleLine>& RuleLinesVertical();
void RuleLinesFree();

// Marks the horizontal lines of the page that the given underlines of words belong to: the first
// one near each.
void RuleLinesMarkNear(std::span<const RuleLine> underlines);

// The columns, from left to right, where vertical lines cross the row halfway between two others.
EngineVector<int32_t> VRuleCrossings(int32_t top, int32_t bottom);

// Turns the lines by half a turn, together with the page.
void RuleLinesRotate180();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_RULE_LINES_H_
