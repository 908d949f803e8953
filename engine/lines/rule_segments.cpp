/*
 * Keeps two global lists of rule segments, one for each direction, and joins pieces of one line as
 * they are filed. RuleSegmentFile turns a vertical segment on its side, lets it absorb the known
 * ones that meet it or run beside it, erases those and puts the result in front, turned back.
 */
#include "engine/lines/rule_segments.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/lines/recognition_resolution.h"

namespace dorvane {
namespace {

struct RuleSegmentStore {
  EngineVector<RuleSegment> horizontal, vertical;
};
RuleSegmentStore g_store;

// Segments are compared as if all were horizontal.
RuleSegment Transposed(RuleSegment segment) {
  // Its own inverse, so the same call turns a segment back.
  std::swap(segment.x0, segment.y0);
  std::swap(segment.x1, segment.y1);
  return segment;
}

// How far apart two pieces of one line may be.
struct Tolerance {
  int32_t along;
  int32_t across;
};

// The new segment as it came: what it has absorbed doesn't change its middle.
struct Midline {
  explicit Midline(const RuleSegment& segment)
      : x((segment.x0 + segment.x1) / 2),
        y((segment.y0 + segment.y1) / 2),
        dx(segment.x1 - segment.x0),
        dy(segment.y1 - segment.y0),
        half_band(segment.thickness >> 1) {}

  int32_t x, y, dx, dy;
  int32_t half_band;
};

// They lie side by side, and one edge close to the other's.
bool RunsBeside(const RuleSegment& segment, const Midline& midline, const RuleSegment& known,
                const Tolerance& tolerance) {
  const int32_t shared = std::min(known.x1, segment.x1) - std::max(known.x0, segment.x0);
  // A negative length is a gap: at 300 dots the tolerance is 7, and gaps below 14 pass.
  if (shared <= -2 * tolerance.along) return false;
  int32_t row = known.y0;
  // Follows the new segment's slope from the known one's start to the column of the midline.
  if (midline.dx != 0) row += (midline.x - known.x0) * midline.dy / midline.dx;
  // With thicknesses 4 and 6 and 9 rows between the middles, 9 - 2 - 3 leaves 4 between the edges.
  return std::abs(std::abs(row - midline.y) - midline.half_band - (known.thickness >> 1)) <
         tolerance.across;
}

// Extends the segment by one that belongs to the same line.
bool Absorb(RuleSegment& segment, const Midline& midline, const RuleSegment& known,
            const Tolerance& tolerance) {
  const auto meet = [&tolerance](int32_t x, int32_t y, int32_t other_x, int32_t other_y) {
    return std::abs(x - other_x) < 2 * tolerance.along &&
           std::abs(y - other_y) < 2 * tolerance.across;
  };
  const bool is_before = meet(known.x1, known.y1, segment.x0, segment.y0);
  const bool is_behind = !is_before && meet(known.x0, known.y0, segment.x1, segment.y1);
  const bool is_beside = !is_before && !is_behind && RunsBeside(segment, midline, known, tolerance);
  // One that lies beside moves an end only where it reaches further; if it doesn't, it is still
  // absorbed and disappears.
  if (is_before || (is_beside && known.x0 < segment.x0)) {
    segment.x0 = known.x0;
    segment.y0 = known.y0;
  }
  if (is_behind || (is_beside && known.x1 > segment.x1)) {
    segment.x1 = known.x1;
    segment.y1 = known.y1;
  }
  return is_before || is_behind || is_beside;
}

}  // namespace

EngineVector<RuleSegment>& RuleSegmentsHorizontal() {
  return g_store.horizontal;
}
EngineVector<RuleSegment>& RuleSegmentsVertical() {
  return g_store.vertical;
}
void RuleSegmentsFree() {
  g_store = {};
}

int RuleRowAt(const RuleSegment& rule, int x) {
  const int width = rule.x1 - rule.x0;
  if (width == 0) return rule.y0;
  // Both cases subtract from the lower end, so mirrored rules round alike: from (0, 10) to (4,
  // 13), column 1 gives 13 - 9 / 4 = 11.
  return rule.y0 <= rule.y1 ? rule.y1 - (rule.x1 - x) * (rule.y1 - rule.y0) / width
                            : rule.y0 - (rule.y0 - rule.y1) * (x - rule.x0) / width;
}

void RuleSegmentFile(const RuleSegment& segment) {
  const bool is_vertical = segment.is_vertical;
  EngineVector<RuleSegment>& segments = is_vertical ? g_store.vertical : g_store.horizontal;
  if (segments.empty()) {
    segments.push_back(segment);
    return;
  }
  const auto turn = [is_vertical](const RuleSegment& other) {
    return is_vertical ? Transposed(other) : other;
  };
  const RecognitionResolution& resolution = CurrentResolution();
  Tolerance tolerance{resolution.x / 40, resolution.y / 40};
  // For a vertical segment, along means down the page.
  if (is_vertical) std::swap(tolerance.along, tolerance.across);

  RuleSegment line = turn(segment);
  // Taken before the loop, which moves the ends of `line` as it absorbs.
  const Midline midline(line);
  std::erase_if(segments, [&](const RuleSegment& known) {
    return Absorb(line, midline, turn(known), tolerance);
  });
  line.thickness = std::min(line.thickness, std::abs(line.y0 - line.y1) + 1);
  segments.insert(segments.begin(), turn(line));
}

}  // namespace dorvane
