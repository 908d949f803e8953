// Looks words up in the lexicons and lets the reading that they know win.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_WORD_VERIFICATION_H_
#define DORVANE_ENGINE_WORDS_VERIFY_WORD_VERIFICATION_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

void VerifyWord(WordChunk*& word, RunMode mode);

// What verification would say of the word. Marks of its letters' readings may change, the word
// itself does not.
struct WordVerdict {
  uint32_t flags = 0;  // WordFlag
  int32_t word_class = 0;
  uint16_t verification_flags = 0;
  uint64_t signature = 0;
};
WordVerdict VerifyWordScore(const WordChunk& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_WORD_VERIFICATION_H_
