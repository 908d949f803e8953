// What a character turned out to be when the whole page was known.
#ifndef DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
#define DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_

#include "engine/runtime/rect.h"

namespace dorvane {

struct SettledCharacter {
  Rect box;  // the letter's
  char reading;
  char meant;
  const char* rule = "";  // by which comparison, for those who listen
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
