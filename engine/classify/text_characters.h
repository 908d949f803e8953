// What the characters of a text are, in the language that is being read. They are signed on most
// machines, while character codes aren't (character_codes.h): here nobody has to think of that.
#ifndef DORVANE_ENGINE_CLASSIFY_TEXT_CHARACTERS_H_
#define DORVANE_ENGINE_CLASSIFY_TEXT_CHARACTERS_H_

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"

namespace dorvane {

inline bool IsOfClass(char character, uint32_t mask) {
  return CharClassTest(static_cast<uint8_t>(character), mask);
}

inline bool IsFigure(char character) {
  return IsOfClass(character, kDigit);
}

inline bool IsCapital(char character) {
  return IsOfClass(character, kCapital);
}

inline bool IsLetterOrFigure(char character) {
  return IsOfClass(character, kLetterOrDigit);
}

// The character there with the letters and figures around it, up to the next marks.
inline std::string_view RunAround(std::string_view text, size_t place) {
  size_t begin = place, end = place + 1;
  while (begin > 0 && IsLetterOrFigure(text[begin - 1])) --begin;
  while (end < text.size() && IsLetterOrFigure(text[end])) ++end;
  return text.substr(begin, end - begin);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_TEXT_CHARACTERS_H_
