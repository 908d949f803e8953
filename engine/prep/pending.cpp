#include "engine/prep/picture_candidates.h"
#include "engine/prep/preprocessing.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/solid_mask.h"

namespace dorvane {

// Nobody looks for zones yet, nor turns a page or tells how it was printed.
int PreprocessWorker(uint32_t) {
  return 0;
}
bool PageZonedFlag() {
  return false;
}
bool DotMatrixFlag() {
  return false;
}

// Solid regions, rules and pictures are still to be found.
bool SolidMaskBuild(Bitmap&, Bitmap&, const PrepMaskParams&, SolidOutline, Bitmap&) {
  return false;
}
void SolidMaskClose(const PrepMaskParams&, PrepBitmaps&) {}
RulesFound RuleMasksBuild(const PrepMaskParams&, PrepBitmaps&) {
  return {};
}
RectList RuleMasksApply(const Bitmap&, const PrepMaskParams&, PrepBitmaps&, RulesFound&) {
  return {};
}
Bitmap PictureCandidates(const Bitmap&, const PrepMaskParams&, const PrepBitmaps& bitmaps) {
  return BitmapCloneBlank(bitmaps.solid_mask);
}

}  // namespace dorvane
