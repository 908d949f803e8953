// The plan of a page: how its text is read. It is made once, from the text alone, and says what is
// a column, where columns begin and end, and what comes after what. Layout analysis, which runs
// before, goes zone by zone; the plan sees all lines at once, so it has the last word on their
// order.
//
// The tallest gutter between columns parts the page into what stands above them, at its left, at
// its right and below. Each of these is planned in the same way; notes in a margin are parted with
// the text, paragraph by paragraph. What has no gutter is read row by row.
#ifndef DORVANE_ENGINE_PLAN_PAGE_PLAN_H_
#define DORVANE_ENGINE_PLAN_PAGE_PLAN_H_

#include <cstdint>

#include "engine/plan/column_pair.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// What is read without a break. Parts that stand side by side are columns of one group.
struct PlanPart {
  TextCells cells;
  int32_t group = 0;
  int32_t column = 0;
};

struct PagePlan {
  EngineVector<PlanPart> parts;  // in reading order
  TextCells shadow;              // what stands between two facing pages, and is no text
  EngineVector<PlanGutter> gutters;
};

// Of all text zones. The plan is kept to be looked at, until the next one is made.
const PagePlan& PlanPage();
const PagePlan& LastPagePlan();
void PagePlanFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_PAGE_PLAN_H_
