#include "engine/words/verify/text_language.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

constexpr int kEnough = 12, kMany = 48;  // words
constexpr int kShortest = 3;

// Of the latest words.
struct WordCounts {
  void Add(bool is_known, bool is_mixed) {
    if (all == kMany) *this = {all / 2, known / 2, mixed / 2};
    ++all;
    known += is_known;
    mixed += is_mixed;
  }

  int all = 0;
  int known = 0;
  int mixed = 0;
};
WordCounts g_ordinary, g_words;
const ReadingState g_ordinary_state(g_ordinary), g_words_state(g_words);

// Of small letters, and maybe a capital in front and a mark behind: no name in capitals, no number.
bool IsOrdinary(const WordChunk& word) {
  int letters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kLetterClass) &&
        (letters == 0 || FirstReadingIs(letter, kSmallLetter))) {
      ++letters;
    } else if (letter->next != nullptr) {
      return false;
    }
  }
  return letters >= kShortest;
}

// Of three letters and figures at least.
bool IsLongEnough(const WordChunk& word) {
  int characters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    characters += FirstReadingIs(letter, kLetterOrDigit);
  }
  return characters >= kShortest;
}

// Whether a capital or a figure stands behind a small letter.
bool IsMixed(const WordChunk& word) {
  bool follows_small = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!FirstReadingIs(letter, kLetterOrDigit)) continue;
    const bool is_small = FirstReadingIs(letter, kSmallLetter);
    if (follows_small && !is_small) return true;
    follows_small = is_small;
  }
  return false;
}

// Worn letters are misread, so that an unknown word of them tells nothing of its language.
bool IsClear(const WordChunk& word) {
  constexpr int kFair = 600;
  int letters = 0, fair = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    fair += letter->guesses != nullptr && letter->guesses->confidence >= kFair;
  }
  return 4 * fair >= 3 * letters;
}

}  // namespace

// Of worn English text nearly all words are known, too.
bool LexiconsKnowLanguage() {
  constexpr int kLeastShare = 4;
  return g_ordinary.all < kEnough || kLeastShare * g_ordinary.known >= g_ordinary.all;
}

bool TextIsOfOtherAlphabet() {
  constexpr int kHardlyAny = 16, kOften = 3;  // one word of so many
  return g_words.all >= kEnough && kHardlyAny * g_words.known < g_words.all &&
         kOften * g_words.mixed > g_words.all;
}

void NoteWordOfText(const WordChunk& word, bool is_known) {
  if (IsOrdinary(word) && (is_known || IsClear(word))) g_ordinary.Add(is_known, false);
  if (IsLongEnough(word)) g_words.Add(is_known, IsMixed(word));
}

}  // namespace dorvane
