// Finds the gap from which on new words start in a line of many letters. The gaps are counted by
// their width: most of them stand between letters and make a peak. Above it, the longest stretch of
// widths at which no gap occurs is where the gaps between words begin.
#ifndef DORVANE_ENGINE_WORDS_WORD_GAP_SEARCH_H_
#define DORVANE_ENGINE_WORDS_WORD_GAP_SEARCH_H_

#include "engine/classify/word.h"
#include "engine/words/gap_list.h"

namespace dorvane {

struct GapMeasures {
  GapList gaps;
  int min_word_gap = 0;
  bool is_rough = false;  // dots or heavy strokes make the gaps, and only their middle is sure
};

// Returns the widest gap within a word. There must be gaps. The spacing knows the size of letters
// and gets the gap between them.
int FindWordGap(const GapMeasures& measures, LineSpacing& spacing);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_WORD_GAP_SEARCH_H_
