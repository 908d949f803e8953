// How a line is spaced: measured from its blobs, before any character is known.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_GAP_STATS_H_
#define DORVANE_ENGINE_WORDS_BUILDING_GAP_STATS_H_

#include <optional>
#include <span>

#include "engine/classify/word.h"
#include "engine/lines/blob.h"
#include "engine/lines/line_record.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/measure/word_white.h"

namespace dorvane {

// Neighbouring blobs that are set in one type (type_runs.h), and others of the same.
using BlobRuns = EngineVector<std::span<const Blob* const>>;

struct WordLimit {
  int gap = 0;                     // a new word starts behind a wider one
  std::optional<WordWhite> white;  // tells it better, where there are letters
};

// Measures blobs of a line. For the blank see WordWhite.
WordLimit GapStats(const BlobRuns& runs, const LineReferences& line, double& known_blank,
                   LineSpacing& spacing);

// The same where all characters take places of one width, so that only a free place is a gap
// between words.
void FixedPitchStats(const BlobRuns& runs, double pitch, LineSpacing& spacing);

// Measures a word that makes a line. Without blobs to measure, `spacing` stays as it was.
std::optional<int> GapStats(const WordChunk& word, LineSpacing& spacing);

// Whether the white behind both begins at `next`. The dot of an italic i reaches further to the
// right than its stem, and the hook of an f over an i without a dot, but neither stands behind it.
bool EndsBehind(const Rect& next, const Rect& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_GAP_STATS_H_
