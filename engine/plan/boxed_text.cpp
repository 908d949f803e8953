#include "engine/plan/boxed_text.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Tables may have no sides, but rules of one length below their rows. The first row stands above
// its rule.
RectList RuledRows(RectList rules, int32_t highest_row) {
  constexpr size_t kFewestRules = 3;
  constexpr int32_t kPlay = 20;  // the part of a rule by which its ends may be elsewhere
  std::ranges::stable_sort(rules, {}, &Rect::top);
  RectList tables;
  while (!rules.empty()) {
    const Rect first = rules.front();
    Rect last = first;
    int32_t height = 0;  // of the first row
    size_t count = 0;
    RectList others;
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

// A picture that is as wide as a box, and touches it, stands within its frame.
void AddPictures(RectList& boxes, int32_t letter_size) {
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    const Rect picture = ZoneGetBox(zone);
    for (Rect& box : boxes) {
      if (std::abs(picture.left - box.left) <= letter_size &&
          std::abs(picture.right - box.right) <= letter_size &&
          RectsOverlap(RectGrown(picture, 0, letter_size), box)) {
        BoxUnion(box, picture);
      }
    }
  }
}

}  // namespace

RectList FindTextBoxes(int32_t letter_size) {
  constexpr int32_t kHighestRow = 5;  // in letter sizes
  RectList rules, uprights;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    rules.push_back({rule.x0, (rule.y0 + rule.y1) / 2, rule.x1, (rule.y0 + rule.y1) / 2});
  }
  for (const RuleLine& rule : RuleLinesVertical()) {
    const auto [top, bottom] = std::minmax(rule.y0, rule.y1);
    uprights.push_back({(rule.x0 + rule.x1) / 2, top, (rule.x0 + rule.x1) / 2, bottom});
  }
  RectList boxes = FramesOf(rules, uprights, letter_size);
  std::ranges::copy(RuledRows(std::move(rules), kHighestRow * letter_size),
                    std::back_inserter(boxes));
  std::ranges::copy(TextBoxes(), std::back_inserter(boxes));
  AddPictures(boxes, letter_size);
  std::ranges::sort(boxes, std::greater(), RectArea);
  return boxes;
}

}  // namespace dorvane
