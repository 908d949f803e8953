// Text of the host: UTF-8 outside, UTF-16 in letters, word lists and dictionaries.
#ifndef DORVANE_HOSTKIT_HOST_TEXT_H_
#define DORVANE_HOSTKIT_HOST_TEXT_H_

#include <string>
#include <string_view>

#pragma GCC visibility push(default)

namespace dorvane {

// The way back from ToUtf8 (host_api.h). What is not valid becomes U+FFFD here, too.
std::u16string ToUtf16(std::string_view text);

// Latin, Greek and Cyrillic letters, whatever the locale. Others stay.
char16_t LowerCase(char16_t character);
bool IsLetter(char16_t character);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_HOST_TEXT_H_
