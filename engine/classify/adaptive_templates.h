// What the engine learns from the document while it reads it.
//
// The letters of verified words are kept with their readings. Before a letter is classified by the
// recognition data, its glyph is looked up among them: a document is mostly printed in few fonts,
// and the same letter looks nearly the same each time.
#ifndef DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_
#define DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_

#include <cstdint>

#include "engine/classify/letter.h"
#include "engine/classify/template_store.h"

namespace dorvane {

struct WordChunk;

// Takes over the recognition resolution. The page's resolution context, 0 to 3, has a part of the
// store for itself, which starts anew when the context served another resolution before.
void MpdResolutionChanged(int context);

// Before the first letter of each page.
void MpdPageStart();

// Adds the readings of the learnt glyphs that look like the letter, none below the floor, and
// returns the best confidence; 0 when nothing matches. `mode` is the caller's pass mode.
int MpdPrecheckLetter(Letter& letter, const WordChunk& word, int floor, int mode);

// What a match at this distance is worth, from the floor on.
int MpdMatchConfidence(int distance, const MpdAlter& alter, int floor);

// Learns the letter as the guess reads it. `word` is the signature of the lexicon's word in which
// it stands, or 0.
void MpdMatchLetter(Letter& letter, Guess& guess, MpdEvidence evidence, uint32_t word);

// Learns the letter and those after it as one, when they were printed touching.
void MpdMatchLetterRun(const Letter& first, MpdEvidence evidence, uint32_t word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_
