// Straight lines of ink that recognition finds on the page: underlines taken off words, and rules
// among the wide fragments of a zone. Pieces that continue each other, or lie closely side by side,
// become one.
#ifndef DORVANE_ENGINE_LINES_RULE_SEGMENTS_H_
#define DORVANE_ENGINE_LINES_RULE_SEGMENTS_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct RuleSegment {
  int32_t x0 = 0, y0 = 0;  // its left or upper end
  int32_t x1 = 0, y1 = 0;
  int32_t thickness = 0;
  bool is_vertical = false;
  uint16_t flags = 0;  // BlobFlag of the blob that it was cut from
  uint16_t zone_id = 0;
  bool underlines_word = false;
};

// The row of one that lies, where it passes a column or would pass it.
int RuleRowAt(const RuleSegment& rule, int x);

// Also moves the segments that are there already.
void RuleSegmentFile(const RuleSegment& segment);

// The newest comes first.
EngineVector<RuleSegment>& RuleSegmentsHorizontal();
EngineVector<RuleSegment>& RuleSegmentsVertical();
void RuleSegmentsFree();  // with the page, and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_RULE_SEGMENTS_H_
