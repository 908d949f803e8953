// The order in which a page's text zones are read, after layout analysis has found one. That
// follows the text down each column. Where blank space parts the page, a person reads what stands
// side by side before what stands below all of it.
#ifndef DORVANE_ENGINE_PREP_ZONE_ORDER_H_
#define DORVANE_ENGINE_PREP_ZONE_ORDER_H_

namespace dorvane {

// Changes the output order of text zones. Those that no blank space parts keep their order.
void ZonesOrderBySections();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_ORDER_H_
