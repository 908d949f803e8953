// Words of a finished line. Fragments that stand over each other, such as the two parts of an i or
// of a colon, count as one; then the gaps between them tell where words begin.
#include <algorithm>
#include <iterator>

#include "engine/lines/gap_histogram.h"
#include "engine/lines/line_passes.h"
#include "engine/zones/rule_lines.h"

namespace dorvane {
namespace {

// What the offset of a fragment means from here on: the right edge of what stands in its place.
int32_t& RightEdge(Fragment& fragment) {
  return fragment.row_offset;
}

// Sets the side mark of the fragments on every other side of the vertical rules.
void MarkSides(LineRecord& line) {
  const EngineVector<int32_t> rules = VRuleCrossings(line.references.top, line.references.baseline);
  auto next_rule = std::ranges::lower_bound(rules, line.main.front()->box.MiddleX());
  bool is_marked = false;
  for (SmartFragmentPointer& fragment : line.main) {
    const int32_t column = fragment->box.MiddleX();
    if (next_rule != rules.end() && column > *next_rule) {
      is_marked = !is_marked;
      next_rule = std::lower_bound(next_rule, rules.end(), column);
    }
    if (is_marked) fragment->side_mark = true;
  }
}

// --- Shapes ---

// A third of the line's height: lower things are marks, or strokes such as dashes.
int32_t LowHeight(const LineRecord& line) {
  return line.text.Down() / 3;
}

void SetShapeType(Fragment& fragment, int32_t height, int32_t width, int32_t low_height) {
  if (fragment.type != FragmentType::kNone) return;
  if (height < low_height) {
    fragment.type = FragmentType::kSmall;
  } else if (width > 2 * height) {
    fragment.type = FragmentType::kWide;
  } else if (height >= 4 * width) {
    fragment.type = FragmentType::kTallThin;
  } else if (height > width) {
    fragment.type = FragmentType::kTall;
  }
}

// True when half of the narrower one stands over the other.
bool Overlaps(ShapeRun group, const FragmentBox& box) {
  if (box.right < group.first || box.left > group.last) return false;
  const int32_t shared = std::min(group.last, box.right) - std::max(group.first, box.left);
  const int32_t narrower = std::min(box.Across(), group.last - group.first);
  return shared + 1 >= (narrower + 1) / 2;
}

void GroupStacked(LineRecord& line) {
  const int32_t low_height = LowHeight(line);
  for (auto next = line.main.begin(); next != line.main.end();) {
    Fragment& head = **next++;
    FragmentBox group = head.box;
    // The first one must reach further into the head than its edge.
    if (next != line.main.end() && (*next)->box.left < group.right) {
      for (; next != line.main.end() && Overlaps({group.left, group.right}, (*next)->box); ++next) {
        (*next)->word_class = FragmentClass::kStacked;
        group.right = std::max(group.right, (*next)->box.right);
        group.top = std::min(group.top, (*next)->box.top);
        group.bottom = std::max(group.bottom, (*next)->box.bottom);
      }
    }
    head.word_class = FragmentClass::kOrdinary;
    RightEdge(head) = group.right;
    SetShapeType(head, group.Height(), group.Width(), low_height);
  }
}

// --- Gaps ---

GapHistogram CountGaps(const LineRecord& line) {
  GapHistogram gaps;
  const int32_t low_height = LowHeight(line);
  // Letters that touch hide the gaps between them.
  const auto count_hidden = [&](const Fragment& fragment) {
    const int32_t height = fragment.box.Height();
    if (fragment.type != FragmentType::kWide || height <= low_height) return;
    const int32_t hidden = fragment.box.Width() / height - 1;
    if (hidden > 0) gaps.Count(0, hidden);
  };
  // The room beside an l or an i is no gap.
  const auto slack = [](const Fragment& fragment) {
    return fragment.type == FragmentType::kTallThin ? 1 : 0;
  };
  Fragment* previous = line.main.front().get();
  for (const SmartFragmentPointer& fragment : line.main) {
    if (fragment == line.main.front() || fragment->word_class != FragmentClass::kOrdinary) continue;
    count_hidden(*previous);
    gaps.Count(fragment->box.left - RightEdge(*previous) - slack(*previous) - slack(*fragment));
    previous = fragment.get();
  }
  count_hidden(*previous);
  return gaps;
}

void MarkWordStarts(LineRecord& line) {
  const int32_t widest_inside = CountGaps(line).Threshold();
  Fragment* previous = nullptr;
  for (SmartFragmentPointer& fragment : line.main) {
    if (fragment->word_class != FragmentClass::kOrdinary) continue;
    if (previous == nullptr || fragment->box.left - RightEdge(*previous) > widest_inside) {
      fragment->word_class = FragmentClass::kWordStart;
    } else if (fragment->type == FragmentType::kSmall) {
      fragment->word_class = FragmentClass::kMark;
    }
    previous = fragment.get();
  }
}

void CollectStarts(LineRecord& line) {
  bool side = false;
  for (auto fragment = line.main.cbegin(); fragment != line.main.cend(); ++fragment) {
    const bool is_start = (*fragment)->word_class == FragmentClass::kWordStart;
    const bool changes_side = (*fragment)->side_mark != side;
    if (is_start || changes_side) line.word_starts.push_back(fragment);
    if (is_start && !changes_side) line.gap_starts.push_back(fragment);
    side = (*fragment)->side_mark;
  }
}

}  // namespace

void LineWordMarks(LineBuilder& builder) {
  for (LineRecord& line : builder.lines) {
    // Noise or an underline may have been all there was.
    if (line.main.empty()) continue;
    if (builder.is_rule_zone) MarkSides(line);
    GroupStacked(line);
    MarkWordStarts(line);
    CollectStarts(line);
  }
}

}  // namespace dorvane
