// What the distance between signatures can't tell: rules on single pixels between characters that
// look much alike.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_RULES_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_RULES_H_

#include "engine/classify/signature_candidates.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Takes the confidence of candidates that the glyph contradicts.
void SignatureShapeRules(SignatureCandidateList& list, const GlyphSignature& glyph,
                         const Rect& letter_box);

// True when a glyph of several pieces can't be a 1.
bool SignatureOneTest(const GlyphSignature& glyph);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_RULES_H_
