#include "engine/words/building/foreign_ink.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <ranges>

#include "engine/bitmap/rect_list.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/rule_segments.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// The letters of a line, from left to right.
class LetterRows {
 public:
  explicit LetterRows(const Blob* line) {
    constexpr size_t kFewest = 4;
    EngineVector<int32_t> heights;
    for (const Blob* blob = line; blob != nullptr; blob = blob->next) {
      const Rect& box = blob->box;
      if (box.Down() < CurrentResolution().min_char_height || box.Width() >= 3 * box.Height()) {
        continue;
      }
      letters_.push_back(box);
      heights.push_back(box.Height());
    }
    if (heights.size() < kFewest) return;
    height_ = Median(heights);
    std::erase_if(letters_, [this](const Rect& box) { return IsLow(box) || IsLarge(box); });
  }

  int32_t Height() const { return height_; }  // of most letters; 0 when there are few
  bool IsLow(const Rect& ink) const { return 2 * ink.Height() <= height_; }
  bool IsLarge(const Rect& ink) const {
    return 2 * std::max(ink.Width(), ink.Height()) >= 5 * height_;
  }

  // The rows between the ink and the letters around it.
  int32_t DistanceTo(const Rect& ink) const {
    const auto next = std::ranges::lower_bound(letters_, ink.left, {}, &Rect::left);
    Rect rows;
    for (auto letter = next; letter != letters_.begin();) {
      BoxUnion(rows, *--letter);
      if (letter->right < ink.left - height_) break;
    }
    for (auto letter = next; letter != letters_.end(); ++letter) {
      BoxUnion(rows, *letter);
      if (letter->left > ink.right + height_) break;
    }
    return std::max({rows.top - ink.bottom, ink.top - rows.bottom, 0});
  }

  // Whether the ink is a thin stroke around several letters: a piece of a frame, or of a pen. That
  // of a fraction is as small as a letter.
  bool AreWithin(const Blob& stroke) const {
    constexpr int64_t kSparse = 8, kFewest = 2;
    const Rect& box = stroke.box;
    if (!IsLarge(box) || kSparse * stroke.pixel_count > int64_t{box.Width()} * box.Height()) {
      return false;
    }
    return std::ranges::count_if(letters_, [&box](const Rect& letter) {
             return RectIntersection(letter, box) == letter;
           }) >= kFewest;
  }

  // Whether the ink is a stroke above several letters, as in logos. No accent is that wide.
  bool AreBelow(const Rect& ink) const {
    constexpr int64_t kFewest = 2;
    if (!IsLarge(ink) || ink.Width() < 3 * ink.Height()) return false;
    const auto is_crossed = [&ink](const Rect& letter) {
      return letter.right >= ink.left && letter.left <= ink.right;
    };
    auto crossed = letters_ | std::views::filter(is_crossed);
    return std::ranges::distance(crossed) >= kFewest &&
           std::ranges::all_of(crossed,
                               [&ink](const Rect& letter) { return letter.top > ink.bottom; });
  }

 private:
  EngineVector<Rect> letters_;
  int32_t height_ = 0;
};

// Those that the zone is known to have, and bars farther from the letters than accents and
// underscores.
EngineVector<RuleSegment> FindRules(const Blob* line, const LetterRows& letters,
                                    const LevelShift& level) {
  EngineVector<RuleSegment> rules;
  std::ranges::copy_if(RuleSegmentsHorizontal(), std::back_inserter(rules),
                       [](const RuleSegment& rule) { return (rule.flags & kBlobCut) == 0; });
  for (const Blob* blob = line; blob != nullptr; blob = blob->next) {
    const Rect& box = blob->box;
    const bool is_bar = 3 * box.Width() >= letters.Height() && box.Width() >= 2 * box.Height();
    if (!is_bar || !letters.IsLow(box) || 2 * letters.DistanceTo(box) <= letters.Height()) continue;
    const int32_t row = level.OnPage(box).MiddleY();
    rules.push_back({.x0 = box.left, .y0 = row, .x1 = box.right, .y1 = row});
  }
  return rules;
}

}  // namespace

Blob* DropForeignInk(Blob* line, const LevelShift& level) {
  const LetterRows letters(line);
  const int32_t height = letters.Height();
  if (height == 0) return line;
  const EngineVector<RuleSegment> rules = FindRules(line, letters, level);
  // Between the pieces of a rule there may be gaps, and little white between it and the letters.
  const auto is_of_rule = [&](const Rect& ink) {
    constexpr int32_t kWidestGap = 4;  // heights
    if (!letters.IsLow(ink) || 16 * letters.DistanceTo(ink) <= height) return false;
    const Rect place = level.OnPage(ink);
    return std::ranges::any_of(rules, [&](const RuleSegment& rule) {
      return rule.x0 - place.right <= kWidestGap * height &&
             place.left - rule.x1 <= kWidestGap * height &&
             6 * std::abs(RuleRowAt(rule, place.MiddleX()) - place.MiddleY()) <= height;
    });
  };
  for (Blob** link = &line; *link != nullptr;) {
    Blob* const blob = *link;
    if (is_of_rule(blob->box) || letters.AreWithin(*blob) || letters.AreBelow(blob->box)) {
      *link = blob->next;
      BlobFree(blob);
    } else {
      link = &blob->next;
    }
  }
  return line;
}

}  // namespace dorvane
