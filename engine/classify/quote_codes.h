// Which marks stand before and behind speech. A plain one does both.
#ifndef DORVANE_ENGINE_CLASSIFY_QUOTE_CODES_H_
#define DORVANE_ENGINE_CLASSIFY_QUOTE_CODES_H_

#include "engine/classify/character_properties.h"

namespace dorvane {

constexpr bool CodeOpensQuote(int code) {
  return code == '"' || code == kOpeningSingleQuote || code == kOpeningDoubleQuote ||
         code == kOpeningAngleQuote;
}
constexpr bool CodeClosesQuote(int code) {
  return code == '"' || code == kClosingSingleQuote || code == kClosingDoubleQuote ||
         code == kClosingAngleQuote;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_QUOTE_CODES_H_
