/*
 * Tells which of two scripts a word is in by the readings of its letters, and reorders these
 * readings to suit. What a word may be is kept as marks in its flags, worked out when first asked
 * for, also for a neighbour. Where both scripts are possible, a neighbour that is surely in the
 * second one decides; otherwise the word counts as own script.
 */
#include "engine/words/word_script.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// Both marks together mean that the readings leave the script open.
constexpr uint32_t kScriptMarks = kMayBeOwnScript | kMayBeSecondScript;

bool IsLetter(char c) {
  return CharClassTest(static_cast<uint8_t>(c), kLetterClass);
}
bool IsSecondScript(char c) {
  return IsLetter(c) && CharIsScriptLetter(static_cast<uint8_t>(c));
}
bool IsOwnScript(char c) {
  return IsLetter(c) && !CharIsScriptLetter(static_cast<uint8_t>(c));
}
bool IsDigit(char c) {
  return CharClassTest(static_cast<uint8_t>(c), kDigit);
}

template <typename Test>
bool HasAny(std::string_view text, Test test) {
  return std::any_of(text.begin(), text.end(), test);
}

// True when every letter has a reading without such characters.
template <typename Test>
bool CanDoWithout(const WordChunk& word, Test test) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    // Readings from verification don't count. A letter without other readings fails the test,
    // while a word without letters passes it.
    while (guess != nullptr &&
           ((guess->sources & kFromVerification) != 0 || HasAny(guess->Text(), test))) {
      guess = guess->next;
    }
    if (guess == nullptr) return false;
  }
  return true;
}

// Cyrillic letters that look like Latin ones, together with some that don't: the word is Cyrillic.
bool MixesCyrillic(const WordChunk& word) {
  constexpr std::string_view kLikeLatin = "\xE0\xE5\xEE\xF0\xF1\xF3\xF5";
  constexpr std::string_view kLikeSmallCapitals = "\xE2\xEA\xEC\xED\xF2";
  if (StatusGet(StatusWord::kCodePage) != kCyrillicCodePage) return false;
  bool has_latin = false;
  bool has_capitals = false;
  bool is_first = true;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) continue;
    for (const char c : letter->guesses->Text()) {
      has_latin |= kLikeLatin.find(c) != std::string_view::npos;
      // The word's first character doesn't count here, as a capital is usual there.
      has_capitals |= !is_first && kLikeSmallCapitals.find(c) != std::string_view::npos;
      is_first = false;
    }
  }
  return has_latin && has_capitals;
}

void WordScriptMarks(WordChunk& word) {
  // Marks once set are kept, so a decision made for one word also holds when its neighbour asks.
  if ((word.flags & kScriptMarks) != 0) return;
  if (CanDoWithout(word, IsSecondScript)) word.flags |= kMayBeOwnScript;
  // Figures speak against the second script: a word read only as "27" may be own script alone.
  if (CanDoWithout(word, [](char c) { return IsOwnScript(c) || IsDigit(c); }) &&
      !MixesCyrillic(word)) {
    word.flags |= kMayBeSecondScript;
  }
}

bool IsSurelySecondScript(WordChunk* word) {
  if (word == nullptr) return false;
  WordScriptMarks(*word);
  return (word->flags & kScriptMarks) == kMayBeSecondScript;
}

// Raises the first later reading of each letter that reads in the wrong script now.
template <typename Test>
void AvoidCharacters(WordChunk& word, Test is_wrong) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* first = letter->guesses;
    if (first == nullptr || !HasAny(first->Text(), is_wrong)) continue;
    Guess* better = first->next;
    // A replacement must consist of letters only, so a figure or a stop never takes the place of a
    // letter.
    while (better != nullptr &&
           ((better->sources & kFromVerification) != 0 ||
            !std::all_of(better->Text().begin(), better->Text().end(),
                         [&](char c) { return IsLetter(c) && !is_wrong(c); }))) {
      better = better->next;
    }
    if (better == nullptr) continue;
    // Detached before its link is overwritten, or the readings behind it would be lost. The old
    // first reading stays as the second: at a confidence of 180, the new one gets 181.
    LetterDetachGuess(*letter, better);
    better->confidence = static_cast<uint16_t>(first->confidence + 1);
    better->next = letter->guesses;
    letter->guesses = better;
  }
}

}  // namespace

void WordScriptDecide(WordChunk& word) {
  WordScriptMarks(word);
  const uint32_t marks = word.flags & kScriptMarks;
  const bool is_second = marks == kMayBeSecondScript ||
                         (marks == kScriptMarks &&
                          (IsSurelySecondScript(word.previous) || IsSurelySecondScript(word.next)));
  if (is_second) {
    // From here on the word is surely second script, and can settle an undecided neighbour in its
    // turn.
    word.flags &= ~kMayBeOwnScript;
    AvoidCharacters(word, IsOwnScript);
  } else {
    AvoidCharacters(word, IsSecondScript);
  }
}

}  // namespace dorvane
