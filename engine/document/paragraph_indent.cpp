#include "engine/document/paragraph_indent.h"

#include <algorithm>
#include <limits>

#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"

namespace dorvane {
namespace {

bool AreAligned(int32_t left, const DocLine& line) {
  return AlignDiff(line.left, left, false, line) == 0;
}

// The first place from `least` on where several lines begin.
int32_t SharedLeft(const DocZone& zone, int32_t least) {
  int32_t shared = kDocUnset;
  for (const DocLine* line = DocLineFirstActive(zone); line != nullptr;
       line = DocLineNextActive(*line)) {
    if (line->left < least || (shared != kDocUnset && line->left >= shared)) continue;
    for (const DocLine* other = DocLineFirstActive(zone); other != nullptr;
         other = DocLineNextActive(*other)) {
      if (other != line && AreAligned(line->left, *other)) {
        shared = line->left;
        break;
      }
    }
  }
  return shared;
}

}  // namespace

bool IsLineFull(const DocLine& line) {
  if (LineEndsHyphenated(line)) return true;
  int32_t right = line.right;
  for (const DocLine* other = DocLineFirstActive(*line.zone); other != nullptr;
       other = DocLineNextActive(*other)) {
    right = std::max(right, other->right);
  }
  return LineFitWidth(line) > right;
}

// What tells indented first lines from hanging ones, from verses and from lists: the lines at the
// margin, which may drift on a bent page, go on with what had no more room above.
int32_t ParagraphIndent(const DocZone& zone) {
  constexpr int kFewest = 2, kMostOthers = 4;  // one in so many
  constexpr int32_t kLeastQuarterChars = 6;
  const DocLine* const first = DocLineFirstActive(zone);
  if (first == nullptr) return kDocUnset;
  const int32_t margin = SharedLeft(zone, std::numeric_limits<int32_t>::min());
  if (margin == kDocUnset) return kDocUnset;
  const int32_t indent =
      SharedLeft(zone, margin + QuarterCharsToTenthMm(kLeastQuarterChars, first->main_font));
  if (indent == kDocUnset) return kDocUnset;
  int continued = 0, others = 0;
  for (const DocLine *above = first, *line; (line = DocLineNextActive(*above)) != nullptr;
       above = line) {
    if (AreAligned(indent, *line)) continue;
    ++(line->left < indent && IsLineFull(*above) ? continued : others);
  }
  return continued >= kFewest && kMostOthers * others <= continued ? indent : kDocUnset;
}

}  // namespace dorvane
