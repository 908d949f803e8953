/*
 * Looks through a letter's readings and changes which one comes first. The finders walk the list
 * from its head and change nothing; ReadAs reorders or adds to it, and ReadOnlyAs builds on that
 * and drops the rest.
 */
#include "engine/words/records/letter_choice.h"

#include "engine/classify/character_codes.h"

namespace dorvane {

Letter* FirstBehindOpeningMarks(const WordChunk& word) {
  Letter* first = word.letters;
  while (FirstReadingIs(first, kOpeningMark)) first = first->next;
  return first;
}

bool ReadsAsStroke(const Letter* letter) {
  constexpr std::string_view kStrokes = "Il1|";
  return letter != nullptr && letter->guesses != nullptr && letter->guesses->IsSingleChar() &&
         kStrokes.find(letter->guesses->text[0]) != kStrokes.npos;
}

Guess* FindOfClass(const Letter& letter, uint32_t char_class) {
  Guess* guess = letter.guesses;
  while (guess != nullptr &&
         !(guess->IsSingleChar() && CharClassTest(guess->FirstCode(), char_class))) {
    guess = guess->next;
  }
  return guess;
}

Guess* FindNear(const Letter& letter, uint32_t char_class, int near) {
  // With the default of 150 and a first reading of 700, one of 560 is near enough (710), but one
  // of 540 isn't (690).
  Guess* guess = FindOfClass(letter, char_class);
  // Only its neighbours tell an O from a 0.
  const bool is_zero = guess != nullptr && guess->text[0] == '0' && letter.guesses->Text() == "O";
  if (is_zero && near > kNear) near = kFullConfidence;
  const bool is_near = guess != nullptr && guess->confidence + near >= letter.guesses->confidence;
  return is_near ? guess : nullptr;
}

void ReadAs(Letter& letter, std::string_view text) {
  if (letter.Text() == text) return;
  // A reading the letter already has is moved, not doubled. A new one gets the confidence of the
  // present first, so it doesn't look worse than what it displaces.
  Guess* guess = LetterFindGuess(letter, text);
  const int confidence = LetterTopConfidence(&letter);
  if (guess == nullptr) guess = GuessInsert(letter, text, nullptr, confidence, kFromClassifier);
  if (guess != nullptr) LetterMakeFirstGuess(letter, guess, 0);
}

void ReadAs(Letter& letter, char character) {
  ReadAs(letter, std::string_view(&character, 1));
}

void ReadOnlyAs(Letter& letter, std::string_view text) {
  ReadAs(letter, text);
  Guess* const kept = letter.guesses;
  if (kept == nullptr) return;
  // Has to leave the list before the others are freed, or it would go with them. If the text
  // couldn't be added, the old first reading is what stays.
  LetterDetachGuess(letter, kept);
  LetterFreeGuesses(letter);
  letter.guesses = kept;
}

}  // namespace dorvane
