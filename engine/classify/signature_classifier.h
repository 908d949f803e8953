// The main classifier of shapes: compares a letter's signature with the templates of the
// recognition data and answers the characters that it may be.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_

#include <cstdint>
#include <span>

#include "engine/classify/signature_data.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct Letter;
struct WordChunk;

struct SignatureCandidate {
  int Code() const { return code_word & kTemplateCode; }

  uint16_t code_word = 0;  // of the template
  uint16_t confidence = 0;
  uint16_t distance = 0;
  uint8_t aspect = 0;  // the template's
  bool has_net_opinion = false;
};

struct SignatureCandidateList {
  EngineVector<SignatureCandidate> candidates;  // the best one first, each character once
  int slant = 0;                                // of the glyph; see SignatureGlyph
  int score_floor = 0;  // readings this far below the best are not worth having
};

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
