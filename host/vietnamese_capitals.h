// The engine has no codes for most accented capitals of Vietnamese: it reads "MỤC" as "MụC". The
// letters beside them, or else their height, tell them from small ones.
#ifndef DORVANE_HOST_VIETNAMESE_CAPITALS_H_
#define DORVANE_HOST_VIETNAMESE_CAPITALS_H_

#include <functional>
#include <span>

#include "hostkit/host_api.h"

namespace dorvane {

// The small letter that the engine reads for a capital; 0 for characters that it knows.
char16_t SmallOfVietnameseCapital(char16_t character);

// Whether the letter may become that character: its zone may be restricted to some.
using MayBecome = std::function<bool(const LETTER& letter, char16_t character)>;

// The letters of a page, with spaces, still as they lay on the engine's image.
void RestoreVietnameseCapitals(std::span<LETTER> letters, const MayBecome& may_become);

}  // namespace dorvane

#endif  // DORVANE_HOST_VIETNAMESE_CAPITALS_H_
