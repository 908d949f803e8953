#include "engine/words/verify/text_proof.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

struct TextProof {
  bool is_sought = false;
  int characters = 0;  // of the words that didn't settle it
};
constinit TextProof g_proof;
const ReadingState g_proof_state(g_proof);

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

int CharacterCount(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += IsCharacter(*letter);
  }
  return count;
}

}  // namespace

void SeekText() {
  g_proof = {.is_sought = true};
}
bool SeeksText() {
  return g_proof.is_sought;
}

// One alone may be a mark that looks like a letter, as a ring does.
bool HasSoughtText(const WordChunk& word) {
  constexpr int kEnough = 2;
  return g_proof.is_sought && g_proof.characters + CharacterCount(word) >= kEnough;
}

void TextProofAdd(const WordChunk& word) {
  g_proof.characters += CharacterCount(word);
}

}  // namespace dorvane
