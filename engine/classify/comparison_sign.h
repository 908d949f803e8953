// ≤, ≥ and ≠, told by their strokes: no classifier knows them, and as a whole a small ≥ looks like
// a 2.
#ifndef DORVANE_ENGINE_CLASSIFY_COMPARISON_SIGN_H_
#define DORVANE_ENGINE_CLASSIFY_COMPARISON_SIGN_H_

#include "engine/classify/letter.h"

namespace dorvane {

// For a letter that reads weakly, if at all.
void ReadComparisonSign(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_COMPARISON_SIGN_H_
