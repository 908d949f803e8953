#include "engine/words/settle/ordinals.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/underlined_letter.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

bool IsRing(const Letter& letter) {
  return letter.Text() == CodeText(kDegreeSign);
}

// Its foot is far above that of the character before it, which stands on the baseline.
bool HasRaisedFoot(const Letter& before, const Letter& letter) {
  return 3 * (before.box.bottom - letter.box.bottom) >= letter.box.Height();
}

// The sign that the letter may be; 0 for none.
int OrdinalOf(const Letter& before, const Letter& letter) {
  if (IsRing(letter)) return kMasculineOrdinal;
  if (letter.guesses == nullptr || !letter.guesses->IsSingleChar() ||
      !HasRaisedFoot(before, letter)) {
    return 0;
  }
  return OrdinalLike(letter.FirstCode());
}

// A number with the sign right behind it is counted: "3º andar", but "40 °C". Behind a full stop or
// an n, degrees make no sense.
void SettleSign(const WordChunk& word, const Letter& before, Letter& letter) {
  const bool is_abbreviation =
      &before == word.letters && (before.Text() == "n" || before.Text() == "N");
  const bool may_be_ordinal =
      is_abbreviation || before.Text() == "." || FirstReadingIs(&before, kDigit);
  const int sign = may_be_ordinal && !FirstReadingIs(letter.next, kLetterOrDigit)
                       ? OrdinalOf(before, letter)
                       : 0;
  if (sign == 0) return;
  if (CharIsOrdinal(sign)) {
    GuessChangeText(*letter.guesses, CodeText(sign));
  } else if (is_abbreviation && sign == kMasculineOrdinal) {
    GuessChangeText(*letter.guesses, CodeText(kDegreeSign));  // as French prints it
  }
}

// The N has a tail in many typefaces, and reads as all sorts of letters.
void JoinNumeroSign(WordChunk& word) {
  constexpr int kConfidence = 800;
  Letter *capital = word.letters, *ring = capital->next;
  if (!FirstReadingIs(capital, kLetterClass) || !(IsRing(*ring) || IsUnderlinedAlone(*ring))) {
    return;
  }
  WordMergeLettersAs(word, capital, ring, CodeText(kNumeroSign), kConfidence);
}

// --- "21st" ---

struct NumberEnd {
  std::string_view ending;  // the one that belongs to the number
  Letter* first = nullptr;  // behind the figures
};

// Nothing for a word that doesn't begin with figures.
NumberEnd EndOfNumber(const WordChunk& word) {
  int number = 0;
  Letter* letter = word.letters;
  for (; letter != nullptr && !IsInRaisedPrint(word, letter->box); letter = letter->next) {
    if (ReadsAsStroke(letter)) {
      number = 10 * number % 100 + 1;
    } else if (FirstReadingIs(letter, kDigit)) {
      number = 10 * number % 100 + letter->FirstCode() - '0';
    } else {
      return {};
    }
  }
  if (letter == word.letters) return {};
  constexpr std::array<std::string_view, 4> kEndings = {"th", "st", "nd", "rd"};
  const bool is_regular = number / 10 == 1 || number % 10 > 3;
  return {kEndings[static_cast<size_t>(is_regular ? 0 : number % 10)], letter};
}

// The share of the letter's best confidence, in percent, that the reading has.
int ShareOf(const Letter& letter, std::string_view text) {
  const Guess* guess = LetterFindGuess(letter, text);
  return guess != nullptr ? 100 * guess->confidence / std::max(LetterTopConfidence(&letter), 1) : 0;
}

}  // namespace

void ReadRaisedEnding(WordChunk& word) {
  constexpr int kClear = 75, kPossible = 40;
  const auto [ending, first] = EndOfNumber(word);
  if (first == nullptr || first->next == nullptr || !IsInRaisedPrint(word, first->next->box))
    return;
  Letter& second = *first->next;
  const int shares[] = {ShareOf(*first, ending.substr(0, 1)), ShareOf(second, ending.substr(1))};
  if (std::max(shares[0], shares[1]) < kClear || std::min(shares[0], shares[1]) < kPossible ||
      FirstReadingIs(second.next, kLetterOrDigit)) {
    return;
  }
  ReadOnlyAs(*first, ending.substr(0, 1));
  ReadOnlyAs(second, ending.substr(1));
}

void SettleOrdinals(WordChunk& word) {
  if (word.letters == nullptr || word.letters->next == nullptr) return;
  if (StatusGet(StatusWord::kCodePage) == kCyrillicCodePage) {
    JoinNumeroSign(word);
  } else {
    for (Letter* letter = word.letters; letter->next != nullptr; letter = letter->next) {
      SettleSign(word, *letter, *letter->next);
    }
  }
}

}  // namespace dorvane
