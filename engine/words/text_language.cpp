#include "engine/words/text_language.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {
namespace {

struct WordCounts {
  int all = 0;
  int known = 0;
};
WordCounts g_words;

// Of small letters, and maybe a capital in front and a mark behind: no name in capitals, no number.
bool IsOrdinary(const WordChunk& word) {
  constexpr int kShortest = 3;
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

}  // namespace

// Of worn English text nearly all words are known, too.
bool LexiconsKnowLanguage() {
  constexpr int kEnough = 12, kLeastShare = 4;
  return g_words.all < kEnough || kLeastShare * g_words.known >= g_words.all;
}

void NoteWordOfText(const WordChunk& word, bool is_known) {
  constexpr int kMany = 48;
  if (!IsOrdinary(word)) return;
  if (g_words.all == kMany) g_words = {g_words.all / 2, g_words.known / 2};
  ++g_words.all;
  g_words.known += is_known;
}

void TextLanguageReset() {
  g_words = {};
}

}  // namespace dorvane
