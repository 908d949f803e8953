// How two regions stand to each other: one above the other, side by side, overlapping, aligned.
// Most passes decide by these. They change nothing.
#ifndef DORVANE_ENGINE_LAYOUT_REGION_RELATIONS_H_
#define DORVANE_ENGINE_LAYOUT_REGION_RELATIONS_H_

#include <cstdint>

#include "engine/layout/layout_page.h"

namespace dorvane {

// What may stand between two regions and part them.
struct LaObstacles {
  bool text = false;
  bool any_text = false;  // with `text`: not only body text
  bool pictures = false;
  bool rulings = false;
  bool linked_rulings = false;
  const LaTextList* candidates = nullptr;  // without `text`: these alone
};

// Whether `a` stands above `b`, with enough shared width that no obstacle covers. With `use_extent`
// the free space beside them counts, too.
bool LaAbove(LaPage& page, const LARgn& a, const LARgn& b, bool use_extent,
             const LaObstacles& obstacles = {});
// The same by the places of their centres alone.
bool LaAboveGeom(const LARgn& a, const LARgn& b);
// Text set apart that is about to be joined parts others as body text does.
bool LaPartsText(const LATextRgn& region);

bool LaExtentsOverlap(const LARgn& a, const LARgn& b);
int32_t LaOverlapPercent(const LARgn& a, const LARgn& b);  // of the smaller area

// Whether something continues the flow of text directly below or above a region.
bool LaNeighbourBelow(LaPage& page, const LATextRgn& region);
bool LaNeighbourAbove(LaPage& page, const LATextRgn& region);
bool LaHorizontalOverlapOk(const LARgn& a, const LARgn& b, bool lenient);

bool LaEdgesAligned(const LARgn& a, const LARgn& b);
bool LaGapClear(const LaPage& page, const LARgn& a, const LARgn& b);
bool LaCaptionBelow(LaPage& page, const LARgn& picture, const LATextRgn& text);
int32_t LaOutsidePercent(const LARgn& a, const LARgn& b);  // how much of `b` reaches beyond `a`
bool LaPictureBetween(const LaPage& page, const LARgn& a, const LARgn& b);
bool LaParallelGroups(LaPage& page, int32_t group);  // with the group after it

int32_t LaOffsetPercent(const LARgn& a, const LARgn& b);
bool LaAboveOverlaps(const LARgn& a, const LARgn& b);
bool LaContains(const LARgn& a, const LARgn& b);
bool LaColumnsAligned(const LARgn& a, const LARgn& b);
bool LaWideOffsetPair(const LATextRgn& region, const LaTextList& list);
bool LaVerticalOverlapPair(const LaTextList& list);
bool LaBlockedBetween(const LaPage& page, const LATextRgn& a, const LATextRgn& b);
int32_t LaGap(const LARgn& a, const LARgn& b);
int32_t LaEdgeGap(const LARgn& a, const LARgn& b);
int32_t LaNearestEdgeGap(const LARgn& a, const LARgn& b);
int32_t LaAspectPercent(const LARgn& a, const LARgn& b);
int32_t LaCrossSize(const LARgn& a, const LARgn& b);
bool LaTallRegion(const LaPage& page, const LARgn& region);
bool LaNotPageSized(const LaPage& page, const LARgn& region);
bool LaHasWide(const LaTextList& regions);  // any of them

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_REGION_RELATIONS_H_
