// Zones follow the plan of the page (engine/plan/page_plan.h): the last step of layout analysis.
#ifndef DORVANE_ENGINE_PLAN_PLAN_ZONES_H_
#define DORVANE_ENGINE_PLAN_PLAN_ZONES_H_

namespace dorvane {

// Cuts zones that reach over several parts of the plan, joins those that share rows of one, and
// orders all. Zones of the host are only ordered.
void ZonesFollowPlan();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_PLAN_ZONES_H_
