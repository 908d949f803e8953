#include "engine/words/settle/digit_runs.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/stroke_letter.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

bool IsOfClass(const Guess& guess, uint32_t char_class) {
  const std::string_view text = guess.Text();
  return !text.empty() && std::all_of(text.begin(), text.end(), [char_class](char character) {
    return CharClassTest(static_cast<uint8_t>(character), char_class);
  });
}

// Makes the first reading of the class the letter's first one. False when it has none that looks
// alike, or when it is only the other case of a sure letter, and the lexicons have had their say.
bool PromoteGuessOfClass(uint32_t char_class, Letter& letter) {
  constexpr int kSureLetter = 501, kFarBehind = 250;
  constexpr int kNearlyAsSure = 100;  // as a 0 is beside an O: the ink speaks for either
  Guess* first = letter.guesses;
  Guess* found = first;
  while (found != nullptr && !IsOfClass(*found, char_class)) found = found->next;
  if (found == nullptr) return false;
  if (found == first) return true;
  if (found->confidence + kFarBehind <= first->confidence) return false;
  const bool is_other_case = CharClassTest(first->FirstCode(), kLetterClass) &&
                             found->FirstCode() == CharAltCode(first->FirstCode());
  if (is_other_case && first->confidence >= kSureLetter && LexiconsLoaded()) {
    return false;
  }
  LetterDetachGuess(letter, found);
  if (found->confidence + kNearlyAsSure < first->confidence) found->sources |= kFromVerification;
  GuessSetConfidence(*found, first->confidence, 0);
  found->next = first;
  letter.guesses = found;
  return true;
}

// --- One run of letters and digits ---

bool HasOther(const Letter& letter, uint32_t char_class) {
  for (const Guess* guess = letter.guesses->next; guess != nullptr; guess = guess->next) {
    if (IsOfClass(*guess, char_class)) return true;
  }
  return false;
}

int BestOf(const Letter& letter, uint32_t char_class) {
  const Guess* guess = letter.guesses;
  while (guess != nullptr && !IsOfClass(*guess, char_class)) guess = guess->next;
  return guess != nullptr ? guess->confidence : 0;
}

// A zero that may be an O, and hardly a small letter: an ü is offered for it, too.
bool IsZeroOrCapital(const Letter& letter) {
  constexpr int kClearLead = 100;
  return IsOfClass(*letter.guesses, kDigit) &&
         BestOf(letter, kCapital) > BestOf(letter, kSmallLetter) + kClearLead;
}

// Every reading that comes near the first one is of the class, too.
bool FirstGuessClassDominant(const Letter& letter, uint32_t char_class) {
  constexpr int kFarBehind = 200;
  const Guess* first = letter.guesses;
  if (!IsOfClass(*first, char_class)) return false;
  const Guess* other = first->next;
  while (other != nullptr && IsOfClass(*other, char_class)) other = other->next;
  return other == nullptr || first->confidence - other->confidence > kFarBehind;
}

// How many letters of the run are clearly of one kind, and what the others could be.
struct RunCounts {
  int letters = 0;
  int digits = 0, capitals = 0, small = 0;  // clear ones

  // The others, by their first reading and by what else they may read as.
  int digit_first = 0, digit_or_capital = 0, digit_or_small = 0;
  int capital_first = 0, capital_or_digit = 0;
  int small_first = 0, small_or_digit = 0, small_or_capital = 0;
  int capital_may_be_small = 0;  // clear capitals behind the first letter that may be an l, too

  int digits_in_front = 0;  // by their first readings
  bool starts_with_clear_capital = false;
  bool starts_with_capital = false;
  bool starts_with_zero_or_capital = false;
};

void CountLetter(const Letter& letter, bool is_first, RunCounts& run) {
  if (run.digits_in_front == run.letters) run.digits_in_front += IsOfClass(*letter.guesses, kDigit);
  ++run.letters;
  if (FirstGuessClassDominant(letter, kDigit)) {
    ++run.digits;
  } else if (FirstGuessClassDominant(letter, kCapital)) {
    ++run.capitals;
    run.starts_with_clear_capital |= is_first;
    if (!is_first && LetterFindGuess(letter, "l") != nullptr) ++run.capital_may_be_small;
  } else if (FirstGuessClassDominant(letter, kSmallLetter)) {
    ++run.small;
  } else if (IsOfClass(*letter.guesses, kDigit)) {
    ++run.digit_first;
    run.starts_with_zero_or_capital |= is_first && IsZeroOrCapital(letter);
    run.digit_or_capital += HasOther(letter, kCapital);
    run.digit_or_small += HasOther(letter, kSmallLetter);
  } else if (IsOfClass(*letter.guesses, kCapital)) {
    ++run.capital_first;
    run.starts_with_capital |= is_first;
    run.capital_or_digit += HasOther(letter, kDigit);
    run.capital_may_be_small += HasOther(letter, kSmallLetter);
  } else if (IsOfClass(*letter.guesses, kSmallLetter)) {
    ++run.small_first;
    run.small_or_digit += HasOther(letter, kDigit);
    run.small_or_capital += HasOther(letter, kCapital);
  }
}

enum class RunKind {
  kUndecided,
  kDigits,
  kCapitals,
  kSmallLetters,
  kCapitalsOrDigits,
  kName  // a capital before small letters
};

// "11th", "10km", "500ML"
bool IsNumberWithEnding(const RunCounts& run) {
  constexpr int kLongestEnding = 2;
  const int ending = run.letters - run.digits_in_front;
  return run.digits_in_front > 0 && ending <= kLongestEnding &&
         (run.small == ending || run.capitals == ending);
}

// The first rule that applies decides.
RunKind DecideRun(const RunCounts& run) {
  const int n = run.letters;
  const int inner = n - (run.starts_with_clear_capital ? 1 : 0);
  const int most_small = run.small + run.small_first;
  const bool is_name = run.starts_with_capital && run.capital_first == 1 && most_small + 1 == n;
  if (run.digits == n || run.capitals == n || run.small == n ||
      (run.starts_with_clear_capital && most_small + 1 == n) || IsNumberWithEnding(run)) {
    return RunKind::kUndecided;
  }
  if (run.starts_with_zero_or_capital && n > 1 && most_small + 1 == n) return RunKind::kName;
  if (run.digits > std::max(run.small, run.capitals) &&
      run.digit_first + run.digits + run.capital_or_digit + run.small_or_digit >= n) {
    return RunKind::kDigits;
  }
  // "B5" and "S8" are as usual as two capitals.
  const bool is_short_code = run.starts_with_clear_capital && n == 2 && run.digit_first == 1;
  if (run.capitals > std::max(run.digits, run.small) && !is_short_code &&
      run.capitals + run.capital_first + run.small_or_capital + run.digit_or_capital >= n) {
    return RunKind::kCapitals;
  }
  if (run.small > std::max(run.digits, run.capitals) &&
      most_small + run.capital_may_be_small + run.digit_or_small >= n &&
      !(is_name && run.digits == 0)) {
    return RunKind::kSmallLetters;
  }
  if ((run.capitals > run.digits && run.digits >= 1 && most_small == 0) ||
      run.capitals > 3 * n / 4) {
    return RunKind::kCapitalsOrDigits;
  }
  if (run.capitals > 0) {
    if (run.digits > 0 && (most_small == 0 || (run.small_or_digit >= 1 && run.small == 0))) {
      return RunKind::kCapitalsOrDigits;
    }
    if (run.small_first >= 1 && run.small == 0) return RunKind::kCapitalsOrDigits;
  }
  if (run.digits == 0 && run.small_first > run.digit_first && run.digit_first >= 1 &&
      most_small + run.digit_or_small >= n) {
    return RunKind::kSmallLetters;
  }
  if (most_small >= 1 && run.digit_first + run.digits >= 1 &&
      run.capitals + run.capital_first == 0 && run.small <= 3 * inner / 4) {
    return RunKind::kDigits;
  }
  const bool may_be_small =
      run.capital_may_be_small != 0 || run.digit_or_small != 0 || run.small_first != 0;
  return run.small > inner / 2 && may_be_small && run.digits == 0 && !is_name
             ? RunKind::kSmallLetters
             : RunKind::kUndecided;
}

// What kind of stroke one is, the rest of the run doesn't tell: "sha1sums", "getItem".
void PromoteRun(Letter* first, const Letter* end, RunKind kind) {
  for (Letter* letter = first; letter != end; letter = letter->next) {
    if (ReadsAsStroke(letter)) continue;
    switch (kind) {
      case RunKind::kUndecided:
        return;
      case RunKind::kDigits:
        PromoteGuessOfClass(kDigit, *letter);
        break;
      case RunKind::kCapitals:
        PromoteGuessOfClass(kCapital, *letter);
        break;
      case RunKind::kSmallLetters:
        PromoteGuessOfClass(kSmallLetter, *letter);
        break;
      case RunKind::kCapitalsOrDigits:
        PromoteGuessOfClass(kCapital | kDigit, *letter);
        break;
      case RunKind::kName:
        PromoteGuessOfClass(kCapital, *letter);
        return;
    }
  }
}

// Returns the letter behind the run that starts here.
Letter* LetterRunCaseDigit(Letter* first) {
  RunCounts run;
  Letter* end = first;
  for (; end != nullptr && IsOfClass(*end->guesses, kLetterOrDigit); end = end->next) {
    CountLetter(*end, end == first, run);
  }
  if (first->guesses->text[0] != 'I') PromoteRun(first, end, DecideRun(run));
  return end;
}

// --- Zeros and Os ---

// How many zeros the letter may end with, if it may also end with an O.
int ZeroLikeRun(const Letter& letter) {
  int zeros = 0;
  bool has_o = false;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    const std::string_view text = guess->Text();
    has_o |= text.ends_with('O');
    if (zeros == 0 && text.ends_with('0')) {
      const size_t last_other = text.find_last_not_of('0');
      zeros = static_cast<int>(text.size() - (last_other + 1));
    }
  }
  return has_o ? zeros : 0;
}

// What follows a digit and looks like several zeros consists of zeros. Such a run may also begin
// with a zero, but not with a small o: "Mococa" is a name.
void PromoteZeros(WordChunk& word) {
  for (Letter* start = word.letters; start != nullptr && start->next != nullptr;) {
    const int code = start->guesses->FirstCode();
    const bool is_separator = code != 0 && code == LexiconHeader().thousands_separator;
    const bool starts_run = is_separator || CharClassTest(code, kDigit) ||
                            (!CharClassTest(code, kSmallLetter) && ZeroLikeRun(*start) > 0);
    if (!starts_run) {
      start = start->next;
      continue;
    }
    int zeros = 0;
    Letter* end = start->next;
    for (; end != nullptr; end = end->next) {
      const int more = ZeroLikeRun(*end);
      if (more == 0) break;
      zeros += more;
    }
    if (zeros >= 2) PromoteRun(is_separator ? start->next : start, end, RunKind::kDigits);
    start = end;
  }
}

// "it's", not "it'5": when letters fit everywhere behind an apostrophe, there are no digits. What
// no letter stands before is a quotation mark. Several zeros are thousands: in worn print the sign
// of "£'000" may read as an E.
void PromoteLettersBehindApostrophe(WordChunk& word) {
  const auto starts_with_digit = [](const Letter& letter) {
    return CharClassTest(letter.guesses->FirstCode(), kDigit);
  };
  const Letter* before = nullptr;
  const Letter* apostrophe = word.letters;
  while (apostrophe != nullptr && apostrophe->guesses->text[0] != '\'') {
    before = std::exchange(apostrophe, apostrophe->next);
  }
  if (apostrophe == nullptr || !FirstReadingIs(before, kLetterClass)) return;
  int zeros = 0;
  for (const Letter* letter = apostrophe->next; letter != nullptr; letter = letter->next) {
    if (letter->Text() == "0" && ++zeros > 1) return;
    const Guess* second = letter->guesses->next;
    if (starts_with_digit(*letter) && (second == nullptr || !IsOfClass(*second, kLetterClass))) {
      return;
    }
  }
  for (Letter* letter = apostrophe->next; letter != nullptr; letter = letter->next) {
    if (starts_with_digit(*letter)) PromoteGuessOfClass(kLetterClass, *letter);
  }
}

bool StartsWith(const WordChunk& word, std::string_view text) {
  const Letter* letter = word.letters;
  for (const char character : text) {
    if (letter == nullptr || letter->guesses->text[0] != character) return false;
    letter = letter->next;
  }
  return true;
}

// The only character of the word beside marks of numbers.
Letter* LoneCharacterOf(const WordChunk& word) {
  Letter* lone = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsMarkOfNumbers(*letter)) continue;
    if (lone != nullptr) return nullptr;
    lone = letter;
  }
  return lone;
}

}  // namespace

void ReadLoneStroke(WordChunk& word) {
  Letter* letter = LoneCharacterOf(word);
  if (letter == nullptr || letter->Text() != "l" || IsRuledOut('1', *letter)) return;
  if (Guess* one = LetterFindGuess(*letter, "1")) {
    LetterPreferGuess(*letter, one, letter->guesses, 0);
  }
}

bool WordDigitRunPass(WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) return false;
  }
  if (StartsWith(word, "MA0")) return false;
  Letter* first = word.letters;
  if (first != nullptr && IsVerseNumber(word, *first)) first = first->next;
  for (Letter* letter = first; letter != nullptr;) {
    Letter* end = LetterRunCaseDigit(letter);
    letter = end != nullptr ? end->next : nullptr;
  }
  PromoteZeros(word);
  PromoteLettersBehindApostrophe(word);
  return true;
}

}  // namespace dorvane
