// From what a glyph looks like to what it may read as: turns the candidates of the classifiers into
// guesses, and adds what a character's properties offer besides (character_codes.h).
#ifndef DORVANE_ENGINE_CLASSIFY_CANDIDATE_READINGS_H_
#define DORVANE_ENGINE_CLASSIFY_CANDIDATE_READINGS_H_

#include <cstdint>
#include <span>

#include "engine/classify/letter.h"
#include "engine/classify/signature_candidates.h"

namespace dorvane {

struct CandidateRules {
  int floor = 0;                     // weaker readings are left out
  std::span<const int> wanted = {};  // unless empty, no other character is offered by itself
  bool is_first_in_word = false;     // opening marks only stand there
  uint16_t marks = 0;                // GuessMark, for all readings that are added
  uint16_t sources = 0;              // GuessSource, besides those of the candidate
};

// Returns the best confidence among the readings that were added, 0 for none.
int ApplyCandidates(Letter& letter, const SignatureCandidateList& list,
                    const CandidateRules& rules);

// With one of the host's languages a glyph that looks like a section sign is read by the templates
// alone.
bool ReadsSectionSign(const SignatureCandidateList& list);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CANDIDATE_READINGS_H_
