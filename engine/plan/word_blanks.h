// White between words may look like that between columns, and the other way round.
#ifndef DORVANE_ENGINE_PLAN_WORD_BLANKS_H_
#define DORVANE_ENGINE_PLAN_WORD_BLANKS_H_

#include <cstdint>
#include <span>
#include <utility>

#include "engine/plan/column_pair.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// How far the letters of typed zones stand apart. It's looked for once, when a gutter first asks.
class TypedPitches {
 public:
  // 0 for a zone that isn't typed.
  double Of(int zone);

 private:
  EngineVector<std::pair<int, double>> known_;
};

// Whether a gutter is only made of blanks that stand below one another by chance.
bool IsBetweenWords(const ColumnPair& pair, TypedPitches& typed);

// The longest cells of a table's column may end so close to the next one that they are joined.
// Answers the letters with which the next ones begin.
EngineVector<const Fragment*> FindJoinedCells(std::span<const TextCells> rows, int32_t letter_size);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_WORD_BLANKS_H_
