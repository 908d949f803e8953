// How a line is spaced: measured from its blobs, before any character is known.
#ifndef DORVANE_ENGINE_WORDS_GAP_STATS_H_
#define DORVANE_ENGINE_WORDS_GAP_STATS_H_

#include <optional>
#include <span>

#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// Neighbouring blobs that are set in one type (type_runs.h), and others of the same.
using BlobRuns = EngineVector<std::span<const Rect>>;

// Measures blobs of a line. Returns the gap above which a new word starts. `stroke_width` is the
// line's usual one, 0 where it isn't known.
int GapStats(const BlobRuns& runs, int stroke_width, LineSpacing& spacing);

// The same where all characters take places of one width, so that only a free place is a gap
// between words.
void FixedPitchStats(const BlobRuns& runs, double pitch, LineSpacing& spacing);

// Measures a word that makes a line. Without blobs to measure, `spacing` stays as it was.
std::optional<int> GapStats(const WordChunk& word, LineSpacing& spacing);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_GAP_STATS_H_
