// Judges a reading of a word that a lexicon accepts: what it costs to believe it.
//
// A reading costs the confidence that it gives up against the first guesses of the letters, and
// penalty points for whatever speaks against the word here: its case, digits among letters, slanted
// letters among upright ones, the classes of the words beside it.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_READING_VERDICT_H_
#define DORVANE_ENGINE_WORDS_VERIFY_READING_VERDICT_H_

#include "engine/classify/lexicon_walk.h"

namespace dorvane {

// VerifyCandidate::options
inline constexpr uint16_t kOnlyLexiconWords = 0x1;
inline constexpr uint16_t kStrangeLanguage = 0x2;  // the lexicons don't know it

// Copies the reading to `kept` when it is the cheaper one. True: no other can be better.
bool CandidateKeepBest(VerifyCandidate& reading, VerifyCandidate& kept);

// The letters and digits that a text consists of.
struct CharCounts {
  int Letters() const { return capitals + small_letters; }

  int capitals = 0;
  int small_letters = 0;
  int digits = 0;
};
void CountCharacter(int code, CharCounts& counts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_READING_VERDICT_H_
