// Weighted pairs of strings that data files bring. They are kept with the recognition data; no
// recognition step reads them yet.
#ifndef DORVANE_ENGINE_CLASSIFY_WORD_TABLE_H_
#define DORVANE_ENGINE_CLASSIFY_WORD_TABLE_H_

#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

struct WeightedString {
  EngineVector<char> key;
  EngineVector<char> value;
  float weight;
};

// Adds a section's pairs to those that are there: 0, or kShortTransfer and nothing added.
int WordTableLoad(EngineStream& stream);
void WordTableFree();
std::span<const WeightedString> WordTable();  // nothing here asks for it yet

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_WORD_TABLE_H_
