// A second opinion on what a letter looks like: a network judges the glyph for itself and changes
// the confidences of the template classifier's candidates.
#ifndef DORVANE_ENGINE_CLASSIFY_NET_OPINION_H_
#define DORVANE_ENGINE_CLASSIFY_NET_OPINION_H_

#include <optional>

#include "engine/classify/letter.h"
#include "engine/classify/signature_candidates.h"

namespace dorvane {

inline constexpr int kSmallLetterHeight = 11;  // letters that have a network of their own

// The list must not be empty. Nothing when no network knows the first candidate; 0 when the glyph
// is no character at all, and the list is empty then; else the best confidence.
std::optional<int> NnSecondOpinion(SignatureCandidateList& list, const Letter& letter);

// What a network says: the code of its best output and of the next, with their confidences.
struct NetOpinion {
  int best_code = 0;
  int best = 0;
  int second_code = 0;
  int second = 0;
};

// Joins the opinion with the candidates and returns the best confidence.
int NnMergeOpinion(SignatureCandidateList& list, NetOpinion opinion);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NET_OPINION_H_
