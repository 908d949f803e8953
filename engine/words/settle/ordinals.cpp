#include "engine/words/settle/ordinals.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/underlined_letter.h"
#include "engine/runtime/status.h"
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

// An old-style zero is round and smaller than other figures, but larger than a ring.
void ReadSmallZero(const Letter& before, Letter& letter) {
  if (IsRing(letter) && FirstReadingIs(&before, kDigit) &&
      5 * letter.box.Height() >= 3 * before.box.Height()) {
    GuessChangeText(*letter.guesses, "0");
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

}  // namespace

void SettleOrdinals(WordChunk& word) {
  if (word.letters == nullptr || word.letters->next == nullptr) return;
  if (StatusGet(StatusWord::kCodePage) == kCyrillicCodePage) {
    JoinNumeroSign(word);
  } else {
    for (Letter* letter = word.letters; letter->next != nullptr; letter = letter->next) {
      ReadSmallZero(*letter, *letter->next);
      SettleSign(word, *letter, *letter->next);
    }
  }
}

}  // namespace dorvane
