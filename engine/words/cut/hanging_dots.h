// The dots of i and j. Where print leans, a dot hangs over the next letter, and where letters
// touch, it's the surest sign that one of them is an i.
#ifndef DORVANE_ENGINE_WORDS_CUT_HANGING_DOTS_H_
#define DORVANE_ENGINE_WORDS_CUT_HANGING_DOTS_H_

#include "engine/classify/word.h"

namespace dorvane {

struct HangingDot {
  Blob* dot = nullptr;
  Blob* stem = nullptr;  // the ink below it, perhaps that of several letters
  int stem_x = 0;        // where that begins, on the page
  int stem_y = 0;
};

// Round dots above the height of an x, each with what it belongs to.
EngineVector<HangingDot> FindHangingDots(const WordChunk& word);

// Letters are built from blobs that follow each other: each dot comes right behind its stem.
void MoveDotsToTheirStems(WordChunk& word);

// Whether one of the dots stands above a letter that is printed without, or with two.
bool HasStrangeDot(const EngineVector<HangingDot>& dots, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_HANGING_DOTS_H_
