/*
 * Splits a word into runs at its marks and sums up how the letters of a run lean. A possible slash
 * neither ends a run nor counts in the sum.
 */
#include "engine/words/measure/type_slant.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

bool IsMark(const Letter& letter) {
  return !FirstReadingIs(&letter, kLetterOrDigit) && !MayBeSlash(letter);
}

}  // namespace

bool MayBeSlash(const Letter& letter) {
  return ReadsSingleStroke(&letter) ||
         (letter.Text() == "i" && letter.piece_count == 1 && LeansFar(letter));
}

Letter* EndOfRun(Letter& first) {
  // From a mark the answer is simply the next letter, so a loop over runs moves on each time.
  Letter* letter = first.next;
  while (!IsMark(first) && letter != nullptr && !IsMark(*letter)) letter = letter->next;
  return letter;
}

int SlantOf(const Letter* first, const Letter* end) {
  int italic = 0;
  for (const Letter* letter = first; letter != end; letter = letter->next) {
    if (letter->guesses == nullptr || MayBeSlash(*letter)) continue;
    const uint8_t mark = letter->guesses->style.italic;
    italic += (mark == kMarkYes) - (mark == kMarkNo);
  }
  return italic;
}

}  // namespace dorvane
