/*
 * Walks through a word's letters and, where one whose first reading is a soft sign has a stem
 * close behind it, merges the two into one letter. The sign's soft-sign readings become ы or Ы,
 * small or capital as they were, with their confidence and sources; its other readings are
 * dropped. Nothing happens outside the Cyrillic code page or to a word that has no line.
 */
#include "engine/words/settle/yeru.h"

#include <string_view>

#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/runtime/status.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

enum CyrillicLetter : uint8_t {
  kCapitalYeru = 219,
  kCapitalSoftSign = 220,
  kYeru = 251,
  kSoftSign = 252,
};

bool IsSoftSign(const Guess& guess) {
  return guess.FirstCode() == kSoftSign || guess.FirstCode() == kCapitalSoftSign;
}

// With serifs, the stem may be taken for a т or a j, or for nothing at all; it's narrower than the
// one and stands as high as the soft sign.
bool IsStem(const Letter& letter, const Letter& sign) {
  constexpr std::string_view kStrokes = "Ii1l|\xB2\xB3", kLikeStems = "jt\xBC\xF2\xD2";
  if (letter.guesses != nullptr && !letter.guesses->Text().empty()) {
    const char read = letter.guesses->Text().front();
    if (kStrokes.find(read) != kStrokes.npos) return true;
    if (kLikeStems.find(read) == kLikeStems.npos) return false;
  }
  // Shape decides where there is no reading or only a likely one: 9 by 15 pixels is slim enough
  // (27 < 30), 10 by 15 isn't.
  return 3 * letter.box.Width() < 2 * letter.box.Height() &&
         StandAlike(sign.box, letter.box, sign.box.Height() / 8);
}

}  // namespace

void JoinYeru(WordChunk& word) {
  if (StatusGet(StatusWord::kCodePage) != kCyrillicCodePage || word.line == nullptr) return;
  const int width = SpacingOf(word).letter_width;
  for (Letter* sign = word.letters; sign != nullptr; sign = sign->next) {
    const Letter* stem = sign->next;
    if (stem == nullptr || sign->guesses == nullptr || !IsSoftSign(*sign->guesses) ||
        stem->box.left - sign->box.right >= width / 4 + width / 2 || !IsStem(*stem, *sign)) {
      continue;
    }
    Letter joined;
    for (const Guess* guess = sign->guesses; guess != nullptr; guess = guess->next) {
      if (!IsSoftSign(*guess)) continue;
      const int code = guess->FirstCode() == kSoftSign ? kYeru : kCapitalYeru;
      GuessInsertCode(joined, code, guess->confidence, guess->sources);
    }
    if (joined.guesses == nullptr) continue;
    // Going on from the merged letter keeps the loop off the stem.
    sign = WordMergeLetters(word, sign, stem);
    sign->guesses = joined.guesses;
  }
}

}  // namespace dorvane
