/*
 * Reduces a word's letters to a string of kinds and looks in it for proof of a number, since bars
 * and zeros alone may just as well be letters.
 */
#include "engine/words/cut/low_ones.h"

#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/number_characters.h"

namespace dorvane {

bool MayHaveLowOnes(const Letter* letters) {
  constexpr int kClear = 500;
  std::string kinds;  // all bars as 1, zeros as 0, other figures as 5, marks as a full stop
  for (const Letter* letter = letters; letter != nullptr; letter = letter->next) {
    if (ReadsSingleStroke(letter)) {
      kinds += '1';
    } else if (LetterTopConfidence(letter) >= kClear) {
      const bool is_zero = FigureLike(*letter) == '0';
      const bool is_mark = IsMarkWithinNumbers(*letter) || IsMoneySign(*letter);
      if (!is_zero && !is_mark && !FirstReadingIs(letter, kDigit)) return false;
      kinds += is_zero ? '0' : is_mark ? '.' : '5';
    }
  }
  // "101" proves nothing, but "1.00" does by its ".00".
  return kinds.find('5') != kinds.npos || kinds.find(".00") != kinds.npos;
}

}  // namespace dorvane
