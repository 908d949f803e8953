#include "engine/words/text_proof.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {
namespace {

// A letter or digit that was never taken for something else than text. Dirt reads as one with less
// confidence, or with none.
bool IsCharacter(const Letter& letter) {
  constexpr int kFairReading = 300;
  const Guess* guess = letter.guesses;
  if (guess == nullptr || guess->confidence < kFairReading ||
      !CharClassTest(guess->FirstCode(), kLetterOrDigit)) {
    return false;
  }
  while (guess != nullptr && guess->FirstCode() != kRejectedCode) guess = guess->next;
  return guess == nullptr;
}

}  // namespace

int TextProof::CharacterCount(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += IsCharacter(*letter);
  }
  return count;
}

// One alone may be a mark that looks like a letter, as a ring does.
bool TextProof::IsTextWith(const WordChunk& word) const {
  constexpr int kEnough = 2;
  return characters_ + CharacterCount(word) >= kEnough;
}

}  // namespace dorvane
