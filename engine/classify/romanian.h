// Romanian s and t have a comma below. Their code page has them only with a cedilla, as Turkish
// writes its s.
#ifndef DORVANE_ENGINE_CLASSIFY_ROMANIAN_H_
#define DORVANE_ENGINE_CLASSIFY_ROMANIAN_H_

#include <array>
#include <utility>

namespace dorvane {

inline constexpr std::array kRomanianLetters = {  // with cedilla, with comma
    std::pair(u'\x015E', u'\x0218'), std::pair(u'\x015F', u'\x0219'),
    std::pair(u'\x0162', u'\x021A'), std::pair(u'\x0163', u'\x021B')};

constexpr char16_t CommaForCedilla(char16_t character) {
  for (const auto& [cedilla, comma] : kRomanianLetters) {
    if (character == cedilla) return comma;
  }
  return character;
}

constexpr char16_t CedillaForComma(char16_t character) {
  for (const auto& [cedilla, comma] : kRomanianLetters) {
    if (character == comma) return cedilla;
  }
  return character;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_ROMANIAN_H_
