// The engine has no codes for most accented capitals of Vietnamese: it reads "MỤC" as "MụC". The
// letters beside them, or else their height, tell them from small ones.
#ifndef DORVANE_HOST_VIETNAMESE_CAPITALS_H_
#define DORVANE_HOST_VIETNAMESE_CAPITALS_H_

#include <span>

#include "hostkit/host_api.h"

namespace dorvane {

// The letters of a page, with spaces, still as they lay on the engine's image.
void RestoreVietnameseCapitals(std::span<LETTER> letters);

}  // namespace dorvane

#endif  // DORVANE_HOST_VIETNAMESE_CAPITALS_H_
