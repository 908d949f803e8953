// The characters that a glyph may be. The templates name them; rules, networks and the state of the
// print then weigh them, before they become readings (candidate_readings.h).
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_CANDIDATES_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_CANDIDATES_H_

#include <cstdint>

#include "engine/classify/signature_data.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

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

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_CANDIDATES_H_
