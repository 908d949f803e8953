#include "engine/words/settle/letter_context.h"

#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/reading_listener.h"
#include "engine/words/measure/reference_bands.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

constexpr int kNearAmongDigits = 250;

void Promote(Letter& letter, uint32_t char_class, int near = kNear) {
  if (FirstReadingIs(&letter, char_class)) return;
  if (Guess* guess = FindNear(letter, char_class, near)) LetterMakeFirstGuess(letter, guess, 0);
}

// A 6 looks like an ó whose accent touches it, as many do in small print: "Adiós" and "Dónde" keep
// theirs, "B6" has none. Only the accents of Greek capitals stand apart.
void ReadAsDigitIfWhole(int digits_before, const Letter* before, Letter& letter) {
  if (!FirstReadingIs(&letter, kLetterClass) || letter.piece_count != 1) return;
  if (IsAmongSmallLetters(before, letter)) return;
  const int code = letter.guesses->FirstCode(), base = CharLookalikeKey(code);
  const bool has_accent = base != 0 && base != code && CharShapeTest(code, kSeparateParts);
  if (has_accent && !CharClassTest(base, kTakesAccentBefore)) {
    Promote(letter, kDigit, kNearAmongDigits);
    if (digits_before > 0 && base == 'o' && !FirstReadingIs(&letter, kDigit)) ReadAs(letter, '6');
  }
}

// Letters that look like brackets stand on the baseline.
bool ReachesBelow(const Letter& letter, const WordLines& lines) {
  return lines.is_known && 12 * (letter.box.bottom - lines.baseline) >= letter.box.Height();
}

// An L looks like a bracket that nothing closes, and so does a worn l between small letters.
void ReadAsLetterIfOpen(const Letter* before, Letter& letter, const WordLines& lines) {
  constexpr int kHardlyBehind = 60;
  if (letter.guesses == nullptr || letter.guesses->text[0] != '[' ||
      !FirstReadingIs(letter.next, kLetterClass) || ReachesBelow(letter, lines)) {
    return;
  }
  for (const Letter* other = letter.next; other != nullptr; other = other->next) {
    if (other->guesses != nullptr && other->guesses->text[0] == ']') return;
  }
  Promote(letter, kCapital, kHardlyBehind);
  if (letter.Text() == "[" && FirstReadingIs(before, kSmallLetter) &&
      FirstReadingIs(letter.next, kSmallLetter)) {
    ReadAs(letter, 'l');
  }
}

// "fcn()" looks like "fcnO" where the brackets touch, but they reach below the line.
void ReadAsBracketsIfLow(Letter& letter, const Letter* before, const WordLines& lines) {
  constexpr std::string_view kRound = "O0Q";
  const bool ends_name = FirstReadingIs(before, kSmallLetter) &&
                         (letter.next == nullptr || FirstReadingIs(letter.next, kPunctuation));
  if (!ends_name || letter.guesses == nullptr || !letter.guesses->IsSingleChar() ||
      kRound.find(letter.guesses->text[0]) == kRound.npos || !ReachesBelow(letter, lines)) {
    return;
  }
  const int confidence = letter.guesses->confidence;
  Guess* brackets = GuessInsert(letter, "()", nullptr, confidence, kFromClassifier);
  if (brackets != nullptr) LetterMakeFirstGuess(letter, brackets, 0);
}

}  // namespace

void SettleByNeighbours(WordChunk& word) {
  int digits_before = 0;
  const WordLines lines = WordLineEstimate(word);
  const Letter* previous = nullptr;
  const auto report = [&word](const char* rule) { ReportPass(word, rule, kFinalRun); };
  for (Letter* letter = word.letters; letter != nullptr; previous = letter, letter = letter->next) {
    ReadAsBracketsIfLow(*letter, previous, lines);
    report("neighbours: low brackets");
    ReadAsDigitIfWhole(digits_before, previous, *letter);
    report("neighbours: digit or accent");
    ReadAsLetterIfOpen(previous, *letter, lines);
    report("neighbours: letter or bracket");
    digits_before = FirstReadingIs(letter, kDigit) ? digits_before + 1 : 0;
  }
}

}  // namespace dorvane
