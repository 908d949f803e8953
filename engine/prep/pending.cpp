#include "engine/lines/zone_orientation_vote.h"
#include "engine/prep/page_changes.h"
#include "engine/prep/page_split.h"
#include "engine/prep/page_tests.h"
#include "engine/prep/page_turn.h"
#include "engine/prep/text_direction.h"
#include "engine/runtime/error.h"

namespace dorvane {

// --- zoning-c: pages are taken as they come ---

ZoneOrientation ZoneOrientationVote(const OutlineShape&) {
  return {};
}
TextDirection TextDirectionTest(const Bitmap&) {
  return TextDirection::kHorizontal;
}
int PageOrientationTransform(PageTurn) {
  return Result(EngineError::kPreprocessingFailed);
}
bool InvertedPageTest(const PageRecord&) {
  return false;
}
bool DotMatrixTest(const Bitmap&) {
  return false;
}
PageTexture PageTextureTest(const Bitmap&, const Bitmap&, int) {
  return PageTexture::kClean;
}
void TextureStateReset() {}
bool PageIsKnownClean() {
  return false;
}
void PageSplitDetect(const PrepBitmaps&) {}
void BandPrepStateReset() {}
void PageInvert(const PageRecord&) {}
int DotJoinPass(const PageRecord&) {
  return 0;
}

}  // namespace dorvane
