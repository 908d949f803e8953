#include "engine/words/cut/low_ones.h"

#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"

namespace dorvane {

bool MayHaveLowOnes(const Letter* letters) {
  constexpr int kClear = 500;
  constexpr std::string_view kZeros = "0oO", kMarks = ".,:/-$\xA3\x80";
  std::string kinds;  // all bars as 1, zeros as 0, other figures as 5, marks as a full stop
  for (const Letter* letter = letters; letter != nullptr; letter = letter->next) {
    if (ReadsSingleStroke(letter)) {
      kinds += '1';
    } else if (LetterTopConfidence(letter) >= kClear) {
      if (letter->Text().size() != 1) return false;
      const char text = letter->Text()[0];
      const bool is_zero = kZeros.find(text) != kZeros.npos;
      const bool is_mark = kMarks.find(text) != kMarks.npos;
      if (!is_zero && !is_mark && !FirstReadingIs(letter, kDigit)) return false;
      kinds += is_zero ? '0' : is_mark ? '.' : '5';
    }
  }
  return kinds.find('5') != kinds.npos || kinds.find(".00") != kinds.npos;
}

}  // namespace dorvane
