#include "engine/prep/page_split.h"

#include <array>
#include <cstdlib>
#include <optional>

#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_gutter.h"
#include "engine/prep/page_pass.h"
#include "engine/prep/page_skew.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/preparation_scope.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// One of two pages, with its own memory: each can be changed and turned like any other.
struct Half {
  PageRecord page;
  EngineVector<uint32_t> pixels;
};

struct State {
  PageSplit split;
  std::array<Half, 2> halves;  // once the image is cut apart
  size_t current = 0;
};
State g_state;

bool IsCutApart() {
  return !g_state.halves[0].pixels.empty();
}

// A page that is higher than wide holds columns, not pages.
bool IsWide(const PageRecord& page) {
  return int64_t{page.width} * page.y_resolution >= int64_t{page.height} * page.x_resolution;
}

// Pictures, and the shadow around them.
Bitmap SolidRegions(const Bitmap& level3_solid) {
  Bitmap solid = BitmapCloneBlank(level3_solid);
  MorphOpen(level3_solid, solid, kStrelBox6x6);
  MorphDilate(solid, solid, kStrelBox5x5);
  return solid;
}

// The dark edges of the scan: all that hangs together with the edge of the image.
Bitmap ScanEdges(const Bitmap& ink) {
  const int right = ink.width() - 1, bottom = ink.height() - 1;
  Bitmap frame = BitmapCloneBlank(ink);
  for (const Rect& side : {Rect{0, 0, right, 0}, Rect{0, 0, 0, bottom},
                           Rect{right, 0, right, bottom}, Rect{0, bottom, right, bottom}}) {
    RowsFillBox(frame, side);
  }
  return MaskReached(frame, ink, ReconstructMode::kEightConnected);
}

// The image may have been turned since the last time.
void FindPages() {
  if (IsCutApart()) return;
  g_state.split = {.left = CurrentPage().Box(), .rotation = g_state.split.rotation};
  const PassResult result = PreprocessPage(CurrentPage(), PrepOption::kNone, PrepPass::kSplitTest);
  if (result.error != 0) throw EngineStop{EngineError{result.error}};
}

// Copies a part of the page. Its sides are filled up to whole words.
Half PageSplitCrop(const PageRecord& page, const Rect& part) {
  constexpr int32_t kWord = 32;
  Half half{.page = page, .pixels = {}};
  half.page.stride = (part.Width() + kWord - 1) / kWord * 4;
  half.page.width = half.page.stride * 8;
  half.page.height = (part.Height() + kWord - 1) / kWord * kWord;
  half.page.data = PageMemoryMake(
      half.page, static_cast<size_t>(half.page.stride) * static_cast<size_t>(half.page.height),
      half.pixels);
  Bitmap copy = PageView(half.page);
  BitmapCopyRect(PageView(page), part.left, part.top, part.Width(), part.Height(), copy, 0, 0);
  return half;
}

void SetCurrentPage(size_t half) {
  g_state.current = half;
  CurrentPage() = g_state.halves[half].page;
  PrepPageReplaced();
}

void Turn(int32_t rotation) {
  if (rotation == 0) return;
  if (!PageRotate(rotation)) throw EngineStop{EngineError::kPreprocessingFailed};
  PrepPageReplaced();
}

void CutApart(const PageSplit& split) {
  const PartitionScope memory(Partition::kAcquisition);
  const PageRecord page = CurrentPage();
  g_state.halves = {PageSplitCrop(page, split.left), PageSplitCrop(page, split.right)};
  SetCurrentPage(0);
  StatusSet(StatusWord::kPageIsHalfSpread, 1);
}

template <typename Work>
int Prepare(Work work) {
  return RunPreparation([&work] {
    work();
    return 0;
  });
}

}  // namespace

int PageSplitGeometry(PageSplit& split) {
  const int result = Prepare(FindPages);
  split = g_state.split;
  return result;
}

int PageSplitAuto() {
  if (IsCutApart()) return 0;
  return Prepare([] {
    constexpr int32_t kLeastSkew = 46;
    const int32_t skew = PageSkewDetect().angle;
    const int32_t rotation = std::abs(skew) >= kLeastSkew ? skew : 0;
    Turn(rotation);
    FindPages();
    g_state.split.rotation = rotation;
    StatusSet(StatusWord::kPageIsHalfSpread, 0);
    if (g_state.split.is_spread) CutApart(g_state.split);
  });
}

int PageSplitApply(const PageSplit& split) {
  const Rect page = CurrentPage().Box();
  const auto is_part = [&page](const Rect& part) {
    return !part.IsEmpty() && RectIntersection(part, page) == part;
  };
  if (IsCutApart() || !is_part(split.left) || !is_part(split.right)) {
    return Result(EngineError::kBadArgument);
  }
  return Prepare([&split] {
    Turn(split.rotation);
    CutApart(split);
    g_state.split = split;
    g_state.split.is_spread = true;
  });
}

int PageSplitSwitch() {
  if (!IsCutApart()) return 1;
  g_state.halves[g_state.current].page = CurrentPage();  // it may have been turned
  const int result = Prepare([] { SetCurrentPage(1 - g_state.current); });
  return result != 0 ? result : static_cast<int>(g_state.current) + 1;
}

void PageSplitDetect(const PrepBitmaps& bitmaps) {
  const PageRecord& page = CurrentPage();
  if (!IsWide(page)) return;
  Bitmap ink = MaskReduced(MaskReduced(bitmaps.page_level1));
  MaskRemove(ink, SolidRegions(bitmaps.page_level3_solid));
  MaskRemove(ink, ScanEdges(ink));
  const std::optional<PageGutter> gutter = FindGutter(ink);
  if (!gutter) return;
  const int32_t scale = page.stride * 8 / ink.width();
  const Rect whole = page.Box();
  g_state.split = {.is_spread = true,
                   .left = {0, 0, (gutter->left_end + 1) * scale - 1, whole.bottom},
                   .right = {gutter->right_start * scale, 0, whole.right, whole.bottom}};
}

void BandPrepStateReset() {
  g_state = {};
}

}  // namespace dorvane
