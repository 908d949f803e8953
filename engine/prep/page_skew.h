// The skew of the whole page: measured once, and corrected only for callers who ask for it. Text
// lines measure their own.
#ifndef DORVANE_ENGINE_PREP_PAGE_SKEW_H_
#define DORVANE_ENGINE_PREP_PAGE_SKEW_H_

#include <cstdint>

namespace dorvane {

// Angles are in 1/32768 of a full turn, positive clockwise.
struct PageSkew {
  int32_t angle = 0;  // by which the page has to be turned
  uint32_t confidence = 0;
};

// The skew of the page as it is now; nothing for small pages. The outermost pixels have no part in
// it: scans have dark edges there.
PageSkew PageSkewDetect();

// Turns the page around its middle, by ten degrees at most. False when that fails, and then the
// page is as it was.
bool PageRotate(int32_t angle);

// For a new page, or one that was turned otherwise.
void SkewStateReset();

// What a caller knows of the skew until then. The few lines of a slip don't show theirs.
void PageSkewExpect(int32_t angle);

// The caller has found the page to be level: it isn't measured again.
void PageSkewIsNone();

enum class Deskew { kMeasureOnly, kAllowed };

// Measures the page unless that has been done, and turns it if that is allowed and the skew is
// large and certain enough. 1 when the page was turned, -1 when that failed, else 0.
int AutoDeskew(Deskew deskew);

// True when the measured skew is large and certain enough to be corrected, and hasn't been yet.
bool DeskewPending();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_SKEW_H_
