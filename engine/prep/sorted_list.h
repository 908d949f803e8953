// Whether columns hold one list that goes on from one to the next, as an index does. Before
// anything is read only the look of the first letters tells: entries that begin alike stand
// together.
#ifndef DORVANE_ENGINE_PREP_SORTED_LIST_H_
#define DORVANE_ENGINE_PREP_SORTED_LIST_H_

#include "engine/fragments/fragment.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

using FirstLetters = EngineVector<Fragment*>;  // of a column's lines

// False as well when too few entries begin alike to tell.
bool IsSortedList(const EngineVector<FirstLetters>& columns);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_SORTED_LIST_H_
