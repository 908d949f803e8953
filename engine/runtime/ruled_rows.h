// Where rules tell of boxes of text: by the sides of a frame or, as tables may have none, by
// rules of one length below their rows.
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

// The boxes between two uprights that begin and end alike, where a rule goes from one to the other:
// those between columns have none. A scan may have lost the fourth side. Corners may be round, and
// ends as far from them as `play`.
template <class Rects>
Rects FramesOf(const Rects& rules, const Rects& uprights, int32_t play) {
  const auto is_near = [play](int32_t a, int32_t b) { return std::abs(a - b) <= 2 * play; };
  Rects frames;
  for (const Rect& left : uprights) {
    for (const Rect& right : uprights) {
      const Rect frame = {left.left, left.top, right.left, left.bottom};
      if (frame.Width() <= 2 * play || frame.Height() <= 2 * play ||
          !is_near(left.top, right.top) || !is_near(left.bottom, right.bottom)) {
        continue;
      }
      const auto joins_them = [&](const Rect& rule) {
        return std::abs(rule.left - left.left) <= play &&
               std::abs(rule.right - right.left) <= play &&
               (is_near(rule.top, frame.top) || is_near(rule.top, frame.bottom));
      };
      if (std::ranges::any_of(rules, joins_them)) frames.push_back(frame);
    }
  }
  return frames;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_RULED_ROWS_H_
