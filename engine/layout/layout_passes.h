// The passes of layout analysis over one LaPage. The entries at the end run them in their fixed
// order; a pass relies on what the ones before it have left in the regions.
#ifndef DORVANE_ENGINE_LAYOUT_LAYOUT_PASSES_H_
#define DORVANE_ENGINE_LAYOUT_LAYOUT_PASSES_H_

#include <cstdint>
#include <initializer_list>
#include <span>

#include "engine/layout/layout_page.h"

namespace dorvane {

// Free space, width and surroundings of the regions (region_extents.cpp).
void LaWideFlags(LaPage& page);
void LaExtentsAll(LaPage& page);
void LaSideFlags(LaPage& page);
void LaRightEdgeMarks(LaPage& page);
void LaBorderNoiseRemove(LaPage& page);

// Who stands directly above whom (text_below.cpp). The pass writes that into the regions, as far as
// they are of one group.
struct LaTextBelow {
  LATextRgn* region;
  LaTextList below;
};
EngineVector<LaTextBelow> LaFindTextBelow(LaPage& page, bool within_groups);
void LaLinkNeighbours(const EngineVector<LaTextBelow>& texts);
void LaNeighbourPass(LaPage& page);

// Surroundings (region_neighbours.cpp).
void LaBetweenFlags(LaPage& page);
void LaGroupSideBySide(LaPage& page);  // pictures side by side become one
// Joins `b` into `a`, with its zone unless a picture parts them. True when `b` is gone.
bool LaMergePair(LaPage& page, LATextRgn& a, LATextRgn& b);

// One column of text becomes one region (text_merge.cpp).
bool LaSingleColumnTest(LaPage& page);
void LaMergeTextRegions(LaPage& page, bool every_region);
bool LaMergeRegionsByZones(LaPage& page, const LaTextList& regions);

// Reading order (reading_order.cpp).
void LaReadingOrderPass(LaPage& page, bool complete);
void LaReadingOrderComplete(LaPage& page);
void LaFlowJoinPass(LaPage& page);
void LaGroupOrderPass(LaPage& page);
LaTextList LaCollectBySubtype(LaPage& page, std::initializer_list<TextRegionSubtype> subtypes);
LaTextList LaSortStarts(LaTextList regions);  // so that each comes after what it follows
void LaMarginRegionMerge(LaPage& page);

// Frames and the text in them (frames.cpp).
void LaFrameDetect(LaPage& page);
void LaFramePass(LaPage& page);

// Headers, footers and captions (region_cleanup.cpp, captions.cpp).
void LaCleanupRegions(LaPage& page);
void LaHeaderFooterPositions(LaPage& page);
void LaMergeHeadersFooters(LaPage& page);
void LaHeaderFooterReset(LaPage& page);
void LaCaptionScorePass(LaPage& page);
void LaCaptionMergePass(LaPage& page);

// Groups of regions and their columns (region_grouping.cpp, group_columns.cpp, group_text.cpp).
void LaGroupTextRegions(LaPage& page);
void LaMainPasses(LaPage& page);
void LaGroupTextPass(LaPage& page);

// Pictures and captions as wide as their columns (picture_alignment.cpp).
void LaSavePictureGeometry(LaPage& page);
void LaAlignToBands(LaPage& page);
void LaPicturePairZones(LaPage& page, LAPicRgn& first, LAPicRgn& second);

// The grids of tables (table_grid.cpp).
void LaTablePass(LaPage& page);

// The median of values that count by weight. The second sorts both arrays by key and keeps the
// order of equal ones.
float LaWeightedMedian(std::span<const float> values, std::span<const float> weights);
void LaSortPairs(std::span<float> keys, std::span<float> values);

// How the text regions are merged before the analysis.
struct LaMergeStep {
  int32_t mode = 0;        // nonzero: always, all of them
  bool may_merge = false;  // else: only where there is a single column
};

// The entries (layout_passes.cpp).
void LaAnalyzeFull(LaPage& page, const LaMergeStep& merge);  // with the option step
void LaAnalyze(LaPage& page, const LaMergeStep& merge);
void LaOptionStep(LaPage& page);  // headers, footers, captions
void LaMarginStep(LaPage& page);  // its last part: merges headers, footers and captions
void LaPrePass(LaPage& page);     // once for a page

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_LAYOUT_PASSES_H_
