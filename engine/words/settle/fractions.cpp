#include "engine/words/settle/fractions.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/letter.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

int FractionOf(std::string_view upper, std::string_view lower) {
  if (upper == "1" && lower == "2") return kHalf;
  if (upper == "1" && lower == "4") return kQuarter;
  return upper == "3" && lower == "4" ? kThreeQuarters : 0;
}

// Beside the slash of "1/2", both figures are as high as it is.
bool StandAcross(const Letter& upper, const Letter& slash, const Letter& lower) {
  const int32_t height = slash.box.Height();
  return 3 * (lower.box.bottom - upper.box.bottom) > height &&
         3 * (lower.box.top - upper.box.top) > height &&
         4 * std::max(upper.box.Height(), lower.box.Height()) < 3 * height;
}

}  // namespace

void JoinFractions(WordChunk& word) {
  for (Letter* upper = word.letters; upper != nullptr; upper = upper->next) {
    Letter* const slash = upper->next;
    Letter* const lower = slash != nullptr ? slash->next : nullptr;
    if (lower == nullptr) return;
    const int code = slash->Text() == "/" ? FractionOf(upper->Text(), lower->Text()) : 0;
    if (!IsFractionSign(code) || !StandAcross(*upper, *slash, *lower)) {
      continue;
    }
    const int confidence = std::min(
        {upper->guesses->confidence, slash->guesses->confidence, lower->guesses->confidence});
    upper = WordMergeLettersAs(word, upper, lower, CodeText(code), confidence);
  }
}

}  // namespace dorvane
