/*
 * Runs the layout passes in a fixed order, with the page's options choosing among them. The full
 * entry settles margins and captions before text is merged, grouped and put in reading order.
 */
#include "engine/layout/layout_passes.h"

namespace dorvane {

void LaPrePass(LaPage& page) {
  // Both LaOptionStep and LaAnalyze call this, so the second call in a full run does nothing.
  if (page.pre_pass_done) return;
  LaStatsCollect(page);
  LaWideFlags(page);
  LaFrameDetect(page);
  LaExtentsAll(page);
  if (!LaPageShortTest(page)) LaRightEdgeMarks(page);
  page.pre_pass_done = true;
}

void LaOptionStep(LaPage& page) {
  LaPrePass(page);
  LaCleanupRegions(page);
  LaMarginStep(page);
}

void LaMarginStep(LaPage& page) {
  if (page.options.merge_margins) LaMergeHeadersFooters(page);
  // Flattening wins over positions, which would be pointless on plain text.
  if (page.options.flatten_margins) {
    LaHeaderFooterReset(page);
  } else if (page.options.margin_zones) {
    LaHeaderFooterPositions(page);
    LaMarginRegionMerge(page);
  }
  if (page.options.caption_merge) LaCaptionMergePass(page);
}

void LaAnalyze(LaPage& page, const LaMergeStep& merge) {
  LaPrePass(page);
  // A nonzero mode skips the single-column test and ignores may_merge.
  if (merge.mode != 0) {
    LaMergeTextRegions(page, true);
  } else if (merge.may_merge && LaSingleColumnTest(page)) {
    LaMergeTextRegions(page, false);
  }
  if (page.options.flatten_margins) LaHeaderFooterReset(page);
  LaSavePictureGeometry(page);
  LaGroupSideBySide(page);
  LaGroupTextRegions(page);
  LaReadingOrderPass(page, false);
  LaMainPasses(page);
  LaAlignToBands(page);
  LaReadingOrderComplete(page);
  LaTablePass(page);
}

void LaAnalyzeFull(LaPage& page, const LaMergeStep& merge) {
  LaOptionStep(page);
  LaAnalyze(page, merge);
}

}  // namespace dorvane
