// The second look at a page (text_analysis.h) compares text regions by their lines: how far apart
// these are, and what stands next to a region on each side.
#ifndef DORVANE_ENGINE_LAYOUT_REGION_PAIRS_H_
#define DORVANE_ENGINE_LAYOUT_REGION_PAIRS_H_

#include "engine/layout/layout_page.h"
#include "engine/layout/text_block.h"

namespace dorvane {

// The distance of its lines.
inline float LaRegionLinePitch(const LATextRgn& region) {
  return LaRatio(region.Height(), region.weight);
}

void LaRegionFindNeighbours(const LaPage& page, LATextRgn& region);
const LATextRgn::Neighbours& LaNeighboursOf(const LaPage& page, LATextRgn& region);
// A neighbour when it is text, else null.
LATextRgn* LaAsText(LARgn* neighbour);

inline bool LaOverlapsVertically(const LARgn& a, const LARgn& b) {
  return a.Bottom() > b.Top() && a.Top() < b.Bottom();
}
inline bool LaOverlapsHorizontally(const LARgn& a, const LARgn& b) {
  return a.Right() > b.Left() && a.Left() < b.Right();
}
inline bool LaOverlapsBoth(const LARgn& a, const LARgn& b) {
  return LaOverlapsVertically(a, b) && LaOverlapsHorizontally(a, b);
}
// How much two spans share, 0 for nothing.
inline int32_t LaShared(int32_t a_start, int32_t a_end, int32_t b_start, int32_t b_end) {
  return std::max(std::min(a_end, b_end) - std::max(a_start, b_start), 0);
}
inline int32_t LaVerticalOverlapAmount(const LARgn& a, const LARgn& b) {
  return LaShared(a.Top(), a.Bottom(), b.Top(), b.Bottom());
}
inline int32_t LaSpanOverlap(const LARgn& a, const LARgn& b) {
  return LaShared(a.Left(), a.Right(), b.Left(), b.Right());
}

// One sits on the other, as wide as it.
bool LaStackedPair(const LARgn& a, const LARgn& b);
bool LaCentredWithin(const LARgn& a, const LARgn& b);
bool LaEdgeAligned(const LARgn& a, const LARgn& b);  // on either side

// The least shares that two regions must have of each other's height, lines and width.
struct LaSimilarity {
  float height, lines, width;
};
bool LaSimilarPair(const LATextRgn& a, const LATextRgn& b, const LaSimilarity& least);

// Whether something that isn't text of the same kind covers part of a region.
bool LaForeignOverlap(const LATextRgn& region);

// A narrow region at the left or right edge of the page.
bool LaEdgeRegion(const LARgn& region, int32_t page_width);

// Whether a region in the vertical chain through `b` is aligned with `a`. Chains end at what is
// excluded, and at what isn't in the block.
bool LaChainAligned(const LATextRgn& a, LATextRgn& b, const LaTextList& excluded,
                    const LaTextBlock& block);

// Whether `b` goes on with the text of `a` across the gap between them. The further the gap, the
// more the two must agree; `aligned` is asked only for neighbouring lines.
template <typename Aligned>
bool LaGoesOnAcross(const LATextRgn& a, const LATextRgn& b, Aligned aligned) {
  const int32_t gap = std::max(a.Top() - b.Bottom(), b.Top() - a.Bottom());
  const float pitch = LaRegionLinePitch(b);
  if (!(pitch > 0)) return false;
  const float difference = std::abs((LaRegionLinePitch(a) - pitch) / pitch);
  const auto lines = static_cast<int32_t>(static_cast<float>(gap) / pitch);
  if (lines <= 1) return difference < (lines == 0 ? 6.0F : 3.0F) && aligned();
  const bool same_style = a.style_a == b.style_a && a.style_b == b.style_b;
  if (!same_style || !LaEdgeAligned(a, b)) return false;
  if (lines == 2) return difference < 0.2F;
  if (a.zone_mark != b.zone_mark) return false;
  if (lines == 3) return difference < 0.1F;
  return lines == 4 && difference < 0.05F &&
         static_cast<float>(LaSpanOverlap(a, b)) >
             0.25F * static_cast<float>(std::max(a.Width(), b.Width()));
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_REGION_PAIRS_H_
