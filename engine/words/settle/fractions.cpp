/*
 * Puts one fraction sign in place of a figure, a slash and a figure when there is a sign for their
 * text and their boxes stand across the slash.
 */
#include "engine/words/settle/fractions.h"

#include <algorithm>
#include <string>

#include "engine/classify/character_codes.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/letter.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Beside the slash of "1/2", both figures are as high as it is.
bool StandAcross(const Letter& upper, const Letter& slash, const Letter& lower) {
  // With a slash 30 high, the lower figure's top and bottom must each be at least 11 below the
  // upper one's, and neither figure may be higher than 22.
  const int32_t height = slash.box.Height();
  return 3 * (lower.box.bottom - upper.box.bottom) > height &&
         3 * (lower.box.top - upper.box.top) > height &&
         4 * std::max(upper.box.Height(), lower.box.Height()) < 3 * height;
}

}  // namespace

void SettleFractions(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Letter* const slash = letter->next;
    Letter* const lower = slash != nullptr ? slash->next : nullptr;
    if (lower == nullptr || slash->Text() != "/") continue;
    const int code = FractionSignOf(std::string(letter->Text()) + '/' + std::string(lower->Text()));
    if (code == 0 || !StandAcross(*letter, *slash, *lower)) continue;
    // The sign is no surer than its weakest part: 700, 650 and 400 give 400.
    const int confidence = std::min(
        {letter->guesses->confidence, slash->guesses->confidence, lower->guesses->confidence});
    letter = WordMergeLettersAs(word, letter, lower, CodeText(code), confidence);
  }
}

}  // namespace dorvane
