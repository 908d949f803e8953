// A character that turned out to be another than it was read as, when the whole page was known.
#ifndef DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
#define DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_

#include "engine/runtime/rect.h"

namespace dorvane {

struct SettledCharacter {
  Rect box;  // on the page
  char reading;
  char character;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
