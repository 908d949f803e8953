#include "engine/words/settle/letter_context.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/reading_listener.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/measure/reference_bands.h"
#include "engine/words/measure/type_slant.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/settle/bracket_pairs.h"
#include "engine/words/settle/marks_by_place.h"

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

// A worn l looks like a bracket, too, as in "e]]er" and "te].". Within a word none closes what it
// didn't open, nor at the end of one that the lexicons know with an l.
void ReadAsStrokeIfNotOpened(const WordChunk& word, const Letter* before, Letter& letter,
                             const WordLines& lines) {
  if (letter.Text() != "]" || ReachesBelow(letter, lines) || HasOpeningBracket(word, &letter)) {
    return;
  }
  const Letter* next = &letter;
  while (next != nullptr && next->Text() == "]") next = next->next;
  if (!FirstReadingIs(before, kLetterClass)) return;
  if (!FirstReadingIs(next, kLetterClass)) {
    std::string text;
    for (const Letter* other = word.letters; other != next; other = other->next) {
      text += other->Text() == "]" ? "l" : other->Text();
    }
    if (!LexiconsLoaded() || !LexiconsAcceptString(text)) return;
    for (const WordChunk* other = word.previous; other != nullptr; other = other->previous) {
      if (HasOpeningBracket(*other)) return;
    }
  }
  ReadAs(letter, 'l');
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

// --- Slashes ---

// Straight, and without a flag or a foot at its ends. A 1 has one in italics, too, and brackets are
// bent.
bool IsDiagonal(const Letter& letter) {
  if (!LeansFar(letter)) return false;
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const size_t end = rows.size() / 8, tip = rows.size() / 16;
  int at_ends = 0, between = 0;
  for (size_t row = 0; row < rows.size(); ++row) {
    int& widest = row < end || row + end >= rows.size() ? at_ends : between;
    if (rows[row].HasInk()) widest = std::max(widest, rows[row].last - rows[row].first + 1);
  }
  size_t middle = rows.size() / 2;
  while (!rows[middle].HasInk()) ++middle;  // a worn one may be broken there
  const auto place = [&rows](size_t row) { return rows[row].first + rows[row].last; };
  // Four times as far as its middle lies beside the line between its ends.
  const int32_t bend = 2 * place(middle) - place(tip) - place(rows.size() - 1 - tip);
  return 4 * at_ends <= 5 * between + 4 && std::abs(bend) <= letter.box.Width();
}

// As wide at its top as at its foot. A 1 has a flag in italics, too.
bool HasNoFlag(const Letter& letter) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const size_t end = rows.size() / 8;
  int widest = 0, narrowest = letter.box.Width();
  for (size_t row = end; row + end < rows.size(); ++row) {
    const int width = rows[row].HasInk() ? rows[row].last - rows[row].first + 1 : 0;
    widest = std::max(widest, width);
    narrowest = std::min(narrowest, width);
  }
  return 2 * widest <= 3 * narrowest + 2;
}

// Whatever it reads as. A Z has bars at its top and its foot, a J has a hook, and an apostrophe is
// small.
bool IsThinStroke(const WordChunk& word, const Letter& letter) {
  if (word.line != nullptr && letter.box.Height() <= XHeightOf(word)) return false;
  return std::ranges::all_of(LetterRowExtents(letter), [&letter](const InkExtent& row) {
    return row.HasInk() && 2 * (row.last - row.first + 1) < letter.box.Width();
  });
}

// Everything leans in "1857" and "I" then. A few figures may seem to lean in upright print, so that
// a word beyond them tells more: "Telephone 0941 / 55 80".
bool StandsAmongItalics(const WordChunk& word) {
  const auto is_number = [](const WordChunk* other) {
    return other != nullptr && other->letters != nullptr && IsMostlyNumber(*other);
  };
  const WordChunk *before = word.previous, *behind = word.next;
  while (is_number(before) && before->previous != nullptr) before = before->previous;
  while (is_number(behind) && behind->next != nullptr) behind = behind->next;
  const bool has_word =
      (before != nullptr && !is_number(before)) || (behind != nullptr && !is_number(behind));
  const auto is_italic = [&](const WordChunk* other) {
    return other != nullptr && !(has_word && is_number(other)) && WordIsItalic(*other);
  };
  return is_italic(before) || is_italic(behind);
}

// Slashes make a date look italic: "2/6/1959".
bool IsSlash(const WordChunk& word, const Letter& letter) {
  if (!IsDiagonal(letter) || (!ReadsAsStroke(&letter) && !IsThinStroke(word, letter))) return false;
  const int slant = SlantAround(word, letter);
  if (slant < 0 || (slant == 0 && !WordIsItalic(word))) return true;
  if (StandsAmongItalics(word)) return false;
  const Letter* other = word.letters;
  while (other != nullptr && (ReadsAsStroke(other) || !FirstReadingIs(other, kLetterClass))) {
    other = other->next;
  }
  return other == nullptr && HasNoFlag(letter);
}

// They reach below the line, and stand in "a|b" and "|x|". Slashes do so in "/etc/fstab".
bool HasBars(const WordChunk& word) {
  WordLines lines = WordLineEstimate(word);
  if (!lines.is_known && word.next != nullptr) lines = WordLineEstimate(*word.next);  // "I. THE"
  const auto reaches_below = [&](const Letter& letter) {
    const int32_t part = letter.box.Height() / 8;
    // As far as the brackets of "(1)".
    return lines.is_known ? letter.box.bottom - lines.baseline > part
                          : word.box.bottom - letter.box.bottom <= part;
  };
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses != nullptr && letter->guesses->text[0] == '|' && !IsSlash(word, *letter) &&
        (IsTypedBar(word, *letter) || reaches_below(*letter))) {
      return true;
    }
  }
  return false;
}

// The only figure of a cell may stand a little below its line, as bars do, but they have neither a
// flag nor a foot.
bool IsStrokeWithFoot(const WordChunk& word) {
  const Letter* stroke = word.letters;
  return stroke != nullptr && stroke->next == nullptr && stroke->Text() == "|" &&
         LetterFindGuess(*stroke, "1") != nullptr && !LeansFar(*stroke) &&
         2 * stroke->box.Width() > stroke->box.Height() && !HasNoFlag(*stroke);
}

}  // namespace

void SettleSlashes(WordChunk& word) {
  if (StandsAmongItalics(word)) return;
  int letters = 0, strokes = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    const bool is_stroke = ReadsAsStroke(letter) || letter->Text() == "/";
    const bool may_be_slash = is_stroke || LetterFindGuess(*letter, "/") != nullptr;
    if (!may_be_slash || !IsDiagonal(*letter) || !HasNoFlag(*letter)) return;
    strokes += is_stroke;
  }
  const bool is_within_line = word.previous != nullptr && word.next != nullptr;  // "yes / no"
  if (strokes == 0 || (letters == 1 && !is_within_line)) return;                 // "7", "77"
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ReadAs(*letter, '/');
  }
}

void SettleBars(WordChunk& word) {
  if (IsBarBetweenWords(word)) ReadAs(*word.letters, '|');
  if (IsStrokeWithFoot(word)) ReadAs(*word.letters, '1');
  if (word.letters == nullptr || word.letters->next == nullptr) return;
  if (HasBars(word)) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->Text() == "|") ReadAs(*letter, 'l');
  }
}

void SettleByNeighbours(WordChunk& word) {
  if (HasBars(word)) return;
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
    ReadAsStrokeIfNotOpened(word, previous, *letter, lines);
    report("neighbours: letter or bracket");
    if (IsSlash(word, *letter)) ReadAs(*letter, '/');
    report("neighbours: slash");
    digits_before = FirstReadingIs(letter, kDigit) ? digits_before + 1 : 0;
  }
}

}  // namespace dorvane
