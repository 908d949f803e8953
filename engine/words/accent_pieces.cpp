/*
 * Corrects a letter whose first reading does not fit the number of its ink pieces. It first offers
 * the plain form when the ink leaves no room for an accent, then looks down the guesses for a near
 * rival that fits the pieces and lets that one win.
 */
#include "engine/words/accent_pieces.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {
namespace {

// A code without a lookalike key stands for itself, so that any two codes can be compared.
int BaseLetter(int code) {
  const int base = CharLookalikeKey(code);
  return base != 0 ? base : code;
}

// Ink in one piece, and no higher than an x: there is no place for an accent.
bool HasNoRoomForAccent(const WordChunk& word, const Letter& letter) {
  const TextLineRec* line = word.line;
  // With an x height of 24 the box may be up to 27 high.
  return letter.piece_count == 1 && line != nullptr && line->references.is_known &&
         8 * letter.box.Height() <= 9 * line->references.x_height &&
         CharShapeTest(letter.guesses->FirstCode(), kBodyOfXHeight);
}

}  // namespace

void PreferFormOfItsPieces(const WordChunk& word, Letter& letter) {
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
  if (HasNoRoomForAccent(word, letter)) {
    const StyleMarks style = first->style;
    GuessInsert(letter, CodeText(base), &style, std::min(first->confidence + 1, kFullConfidence),
                first->sources);
  }
  for (Guess* guess = first->next; guess != nullptr; guess = guess->next) {
    // Against a first reading at 800, a rival at 700 is considered, while one at 500 ends the
    // search, as 500 + 250 is less than 800.
    if (guess->confidence + kFarBehind < first->confidence) return;
    const int code = guess->FirstCode();
    const bool may_be_meant = BaseLetter(code) == base || CharClassTest(code, kDigit);
    if (guess->IsSingleChar() && may_be_meant && CharWeight(code) == pieces) {
      // The rival takes over the 800 and the old first reading drops to 400, so that sorting puts
      // the rival in front.
      guess->confidence = first->confidence;
      first->confidence /= 2;
      LetterSortGuesses(letter);
      return;
    }
  }
}

}  // namespace dorvane
