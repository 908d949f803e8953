#include "engine/plan/boxed_text.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/runtime/ruled_rows.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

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
