#include "engine/words/cut/touching_zeros.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// The right half of a zero and the left half of the next one.
bool MayBeTwoHalves(const Letter& letter) {
  return LetterFindGuess(letter, "X") != nullptr || LetterFindGuess(letter, "x") != nullptr ||
         LetterFindGuess(letter, "K") != nullptr;
}

bool MayBeHalf(const Letter& letter, const char* bracket, const Letter& figure) {
  const bool reaches_below = 12 * (letter.box.bottom - figure.box.bottom) > figure.box.Height();
  return LetterFindGuess(letter, bracket) != nullptr && !reaches_below;
}

// The last half of the zeros that begin with this one; null if it begins none.
Letter* LastHalf(Letter& first, const Letter& figure) {
  if (!MayBeHalf(first, "(", figure)) return nullptr;
  Letter* last = first.next;
  while (last != nullptr && MayBeTwoHalves(*last)) last = last->next;
  const bool is_found = last != nullptr && last != first.next && MayBeHalf(*last, ")", figure) &&
                        !FirstReadingIs(last->next, kLetterOrDigit);
  return is_found ? last : nullptr;
}

void ReadAsZero(Letter& letter) {
  constexpr int kFair = 500;
  LetterFreeGuesses(letter);
  Guess* zero = GuessInsertCode(letter, '0', kFair, kFromClassifier);
  if (zero != nullptr) zero->marks |= kToldByNeighbours;
}

}  // namespace

void PartTouchingZeros(WordChunk& word) {
  if (!CharIsKnown('0')) return;
  const Letter* figure = nullptr;
  for (Letter* before = word.letters; before != nullptr; before = before->next) {
    if (FirstReadingIs(before, kDigit)) figure = before;
    const bool is_in_number = before == figure || before->Text() == "." || before->Text() == ",";
    if (figure == nullptr || !is_in_number || before->next == nullptr) continue;
    Letter* last = LastHalf(*before->next, *figure);
    if (last == nullptr) continue;
    // There is one zero less than there are pieces.
    Letter* zero = WordMergeLetters(word, before->next, before->next->next);
    for (; zero != last; zero = zero->next) ReadAsZero(*zero);
    ReadAsZero(*last);
    return;
  }
}

}  // namespace dorvane
