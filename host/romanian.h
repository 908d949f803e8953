// Romanian s and t have a comma below. Their code page has them only with a cedilla, as Turkish
// writes its s.
#ifndef DORVANE_HOST_ROMANIAN_H_
#define DORVANE_HOST_ROMANIAN_H_

#include <array>
#include <string>
#include <string_view>
#include <utility>

#include "hostkit/host_api.h"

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

// A page in HTML whose text is in code page 1250, with these letters by number.
inline std::string HtmlWithRomanianLetters(std::string_view page) {
  std::string html;
  for (const char byte : page) {
    char16_t cedilla = 0;
    ChrConvCP2Unicode(HostCodePage::k1250, static_cast<uint8_t>(byte), &cedilla);
    const char16_t comma = CommaForCedilla(cedilla);
    if (comma == cedilla) {
      html += byte;
    } else {
      html += "&#" + std::to_string(comma) + ';';
    }
  }
  return html;
}

}  // namespace dorvane

#endif  // DORVANE_HOST_ROMANIAN_H_
