// The recognised words of a run, one at a time, for the page-text document.
//
// Behind NextRecognizedWord lines are built, segmented, recognised and verified, each only when it
// is needed. A line comes out as soon as nothing above its lower edge can still change: its words
// from left to right, then kLineEnd; the end of a zone after its last line.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_STREAM_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_STREAM_H_

#include <cstdint>
#include <optional>

#include "engine/classify/word.h"
#include "engine/words/building/word_building.h"

namespace dorvane {

class ZoneSource;  // zone_row_scan.h

// `zone` is the word's zone with the first word of a line, and the one that ends with kZoneEnd.
//
// The caller owns the word and frees it with WordFree. Its line pointer is good until the call
// after kLineEnd.
WordResult NextRecognizedWord(WordChunk*& word, int& zone);

// Once, when the engine starts.
void WordStreamInit();

// Starts a run that reads the text of these zones. A trial ends once it has read something, and
// `enough_certain` characters for certain.
void LineRecReset(ZoneSource zones, std::optional<int32_t> enough_certain = {});

// Ends it, and frees what a cancelled run has left.
void LineRecRelease();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_STREAM_H_
