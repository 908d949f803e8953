#include "engine/plan/boxed_text.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>

#include "engine/bitmap/rect_list.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"

namespace dorvane {
namespace {

// The boxes between two uprights that begin and end alike, where a rule goes from one to the other:
// those between columns have none. A scan may have lost the fourth side. Corners may be round, and
// ends as far from them as `play`.
RectList FramesOf(const RectList& rules, const RectList& uprights, int32_t play) {
  const auto is_near = [play](int32_t a, int32_t b) { return std::abs(a - b) <= 2 * play; };
  RectList frames;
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

}  // namespace

RectList FindTextBoxes(int32_t letter_size) {
  RectList rules, uprights;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    rules.push_back({rule.x0, (rule.y0 + rule.y1) / 2, rule.x1, (rule.y0 + rule.y1) / 2});
  }
  for (const RuleLine& rule : RuleLinesVertical()) {
    const auto [top, bottom] = std::minmax(rule.y0, rule.y1);
    uprights.push_back({(rule.x0 + rule.x1) / 2, top, (rule.x0 + rule.x1) / 2, bottom});
  }
  RectList boxes = FramesOf(rules, uprights, letter_size);
  std::ranges::copy(TextBoxes(), std::back_inserter(boxes));
  std::ranges::sort(boxes, std::greater(), RectArea);
  return boxes;
}

}  // namespace dorvane
