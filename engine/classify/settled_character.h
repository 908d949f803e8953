// What a character turned out to be when the whole page was known.
#ifndef DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
#define DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_

#include <cstddef>
#include <cstdint>
#include <string>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Letters that touch may be read as one. Then each gets its part of the box.
inline Rect BoxOfPart(const Rect& box, size_t part, size_t parts) {
  const auto edge = [&](size_t i) {
    return box.left + static_cast<int32_t>(static_cast<size_t>(box.Width()) * i / parts);
  };
  return {edge(part), box.top, edge(part + 1) - 1, box.bottom};
}

struct SettledCharacter {
  Rect box;  // the letter's
  char reading;
  char meant;
  const char* rule = "";  // by which comparison, for those who listen
};

// Letters that were cut wrongly, and so read as others, or as more or fewer of them.
struct RecutLetters {
  EngineVector<Rect> read = {};   // the boxes of those that were read
  EngineVector<Rect> boxes = {};  // of those that are there
  std::string meant = {};
  const char* rule = "";
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SETTLED_CHARACTER_H_
