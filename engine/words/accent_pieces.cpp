#include "engine/words/accent_pieces.h"

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

int BaseLetter(int code) {
  const int base = CharLookalikeKey(code);
  return base != 0 ? base : code;
}

}  // namespace

void PreferFormOfItsPieces(Letter& letter) {
  constexpr int kFarBehind = 250;
  Guess* first = letter.guesses;
  if (first == nullptr || !first->IsSingleChar() || letter.HasFlags(kCutLeft | kCutRight) ||
      !CharClassTest(first->FirstCode(), kLetterClass)) {
    return;
  }
  const int pieces = letter.piece_count, base = BaseLetter(first->FirstCode());
  if (CharWeight(first->FirstCode()) == pieces || base == 'i' || base == 'j' ||
      CharClassTest(base, kTakesAccentBefore)) {
    return;
  }
  for (Guess* guess = first->next; guess != nullptr; guess = guess->next) {
    if (guess->confidence + kFarBehind < first->confidence) return;
    if (guess->IsSingleChar() && BaseLetter(guess->FirstCode()) == base &&
        CharWeight(guess->FirstCode()) == pieces) {
      LetterPreferGuess(letter, guess, first, 0);
      return;
    }
  }
}

}  // namespace dorvane
