// Tables may have no frame, but rules of one length below their rows. Those tell where they are.
#ifndef DORVANE_ENGINE_RUNTIME_RULED_ROWS_H_
#define DORVANE_ENGINE_RUNTIME_RULED_ROWS_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "engine/runtime/rect.h"

namespace dorvane {

// The boxes of rows with such rules, in any vector of rectangles. The first row stands above its
// rule.
template <class Rects>
Rects RuledRows(Rects rules, int32_t highest_row) {
  constexpr size_t kFewestRules = 3;
  constexpr int32_t kPlay = 20;  // the part of a rule by which its ends may be elsewhere
  std::ranges::stable_sort(rules, {}, &Rect::top);
  Rects tables;
  while (!rules.empty()) {
    const Rect first = rules.front();
    Rect last = first;
    int32_t height = 0;  // of the first row
    size_t count = 0;
    Rects others;
    for (const Rect& rule : rules) {
      const int32_t play = first.Width() / kPlay, row = rule.top - last.top;
      const bool goes_on = std::abs(rule.left - first.left) <= play &&
                           std::abs(rule.right - first.right) <= play && row <= highest_row;
      if (!goes_on) {
        others.push_back(rule);
        continue;
      }
      if (height == 0) height = row;
      last = rule;
      ++count;
    }
    if (count >= kFewestRules && height > 0) {
      tables.push_back({first.left, first.top - height, first.right, last.bottom});
    }
    rules = std::move(others);
  }
  return tables;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_RULED_ROWS_H_
