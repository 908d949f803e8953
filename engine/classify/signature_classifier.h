// The main classifier of shapes: compares a letter's signature with the templates of the
// recognition data and answers the characters that it may be.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_

#include <span>

#include "engine/classify/signature_candidates.h"

namespace dorvane {

struct Letter;
struct WordChunk;

// Both answer the best confidence, 0 without a candidate. `word` may be null. `mode` is the letter
// recogniser's, 0 to 2: how weak a likeness still counts.
int SignatureClassifyLetter(SignatureCandidateList& list, Letter& letter, const WordChunk* word,
                            int mode);

// Only asks how well the letter fits the wanted characters (all when there are none), and stops
// with `count` candidates.
int SignatureClassifyFor(SignatureCandidateList& list, Letter& letter, const WordChunk* word,
                         int count, std::span<const int> wanted);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_
