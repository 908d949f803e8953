// What reaches over or under the next letter: the arm and the tail of an f, the dot of an i. A cut
// (reseg_cuts.h) leaves it with its letter.
#ifndef DORVANE_ENGINE_WORDS_RESEG_OVERHANGS_H_
#define DORVANE_ENGINE_WORDS_RESEG_OVERHANGS_H_

#include <cstdint>

#include "engine/lines/ink_extents.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct ResegContext;

// In columns and rows of the word's image.
struct Overhang {
  int first_row = 0;
  EngineVector<InkExtent> rows;
  int root_row = 0;  // where the rest of its letter begins
  InkExtent root;
};

// Dots in any print, and all ink above and below the small letters of italics.
EngineVector<Overhang> FindOverhangs(const ResegContext& context);

// Leads a cut around the overhangs, to the side away from their roots.
void LeadAroundOverhangs(const ResegContext& context, EngineVector<uint16_t>& path);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RESEG_OVERHANGS_H_
