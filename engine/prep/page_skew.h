// The skew of the whole page: measured once, and corrected only for callers who ask for it. Text
// lines measure their own.
#ifndef DORVANE_ENGINE_PREP_PAGE_SKEW_H_
#define DORVANE_ENGINE_PREP_PAGE_SKEW_H_

namespace dorvane {

// For a new page, or one that was turned otherwise.
void SkewStateReset();

enum class Deskew { kMeasureOnly, kAllowed };

// Measures the page unless that has been done, and turns it if that is allowed and the skew is
// large and certain enough. 1 when the page was turned, -1 when that failed, else 0.
int AutoDeskew(Deskew deskew);

// True when the measured skew is large and certain enough to be corrected, and hasn't been yet.
bool DeskewPending();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_SKEW_H_
