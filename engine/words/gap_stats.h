// How a line is spaced: measured from its blobs, before any character is known.
#ifndef DORVANE_ENGINE_WORDS_GAP_STATS_H_
#define DORVANE_ENGINE_WORDS_GAP_STATS_H_

#include <optional>

#include "engine/classify/word.h"

namespace dorvane {

// Measures the words from `first` to `last`, which belong to one line. Returns the gap above which
// a new word starts. Without a word to measure there is none, and `spacing` stays as it was.
std::optional<int> GapStats(const WordChunk* first, const WordChunk* last, LineSpacing& spacing);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_GAP_STATS_H_
