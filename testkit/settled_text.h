// What a comparison of the page's characters has settled, for tests.
#ifndef DORVANE_TESTKIT_SETTLED_TEXT_H_
#define DORVANE_TESTKIT_SETTLED_TEXT_H_

#include <string>

#include "engine/classify/settled_character.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane::testkit {

// A line for each, such as "o is a".
inline std::string SettledText(const EngineVector<SettledCharacter>& settled) {
  std::string text;
  for (const SettledCharacter& character : settled) {
    text += std::string(1, character.reading) + " is " + character.meant + "\n";
  }
  return text;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_SETTLED_TEXT_H_
