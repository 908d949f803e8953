// The engine's codes for Vietnamese, which no code page has.
#ifndef DORVANE_ENGINE_CLASSIFY_VIETNAMESE_H_
#define DORVANE_ENGINE_CLASSIFY_VIETNAMESE_H_

#include <cstdint>

namespace dorvane {

// 0 for a code without a character.
char16_t VietCodeToUnicode(uint8_t code);

// For the words of a dictionary; 0 for a character that the engine doesn't know, such as the
// accented capitals.
uint8_t UnicodeToVietCode(char16_t character);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_VIETNAMESE_H_
