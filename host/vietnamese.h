// The engine's codes for Vietnamese, which no code page of the host has.
#ifndef DORVANE_HOST_VIETNAMESE_H_
#define DORVANE_HOST_VIETNAMESE_H_

#include <cstdint>
#include <string>
#include <string_view>

namespace dorvane {

// 0 for a code without a character.
char16_t VietCodeToUnicode(uint8_t code);

// For the words of a dictionary; 0 for a character that the engine doesn't know, such as the
// accented capitals.
uint8_t UnicodeToVietCode(char16_t character);

// A page in HTML whose text has these codes, with its letters by number, as any reader shows them.
std::string HtmlWithVietLetters(std::string_view page);

}  // namespace dorvane

#endif  // DORVANE_HOST_VIETNAMESE_H_
