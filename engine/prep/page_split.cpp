/*
 * Finds the gutter of a two-page image, copies both sides into memory of their own and makes one
 * of them the current page. All of it hangs on one global state, whose first half holds pixels
 * from the cut until PageSplitReset; while it does, no new search or cut takes place. The image is
 * turned before it is cut, since the rectangles refer to the turned image. Work runs inside
 * RunPreparation and reports failure by throwing.
 */
#include "engine/prep/page_split.h"

#include <array>
#include <cstdlib>

#include "engine/bitmap/rect_list.h"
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

// The image may have been turned since the last time.
void FindPages() {
  // By now the current page is one half, and a search in it would overwrite the split.
  if (IsCutApart()) return;
  g_state.split = {.left = CurrentPage().Box(), .rotation = g_state.split.rotation};
  const PassResult result = PreprocessPage(CurrentPage(), PrepOption::kNone, PrepPass::kSplitTest);
  if (result.error != 0) throw EngineStop{EngineError{result.error}};
  if (!result.gutter) return;
  const Rect whole = CurrentPage().Box();
  g_state.split = {.is_spread = true,
                   .left = {0, 0, result.gutter->left_end, whole.bottom},
                   .right = {result.gutter->right_start, 0, whole.right, whole.bottom}};
}

// Copies a part of the page. Its sides are filled up to whole words.
Half PageSplitCrop(const PageRecord& page, const Rect& part) {
  constexpr int32_t kWord = 32;
  Half half{.page = page, .pixels = {}};
  // Sides of 100 by 90 become a stride of 16 bytes, 128 pixels, and 96 rows. The stride comes
  // first, as the width and the memory size are worked out from it.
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
  // Both parts are copied before SetCurrentPage overwrites the record of the whole image.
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
    // Half a degree: 46 units, at 32768 to the full turn, are 0.505 degrees.
    constexpr int32_t kLeastSkew = 46;
    const int32_t skew = PageSkewDetect().angle;
    const int32_t rotation = std::abs(skew) >= kLeastSkew ? skew : 0;
    Turn(rotation);
    FindPages();
    // Set after the search, because FindPages writes a spread with a rotation of 0.
    g_state.split.rotation = rotation;
    StatusSet(StatusWord::kPageIsHalfSpread, 0);
    if (g_state.split.is_spread) CutApart(g_state.split);
  });
}

int PageSplitApply(const PageSplit& split) {
  const Rect page = CurrentPage().Box();
  const auto is_part = [&page](const Rect& part) {
    // Edges are inclusive: on an image 300 wide, a right edge of 299 passes and 300 is refused,
    // before anything is turned.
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

void PageSplitReset() {
  // Lets go of both halves' pixels, so a current page that is still one of them must be replaced
  // before it is read.
  g_state = {};
}

}  // namespace dorvane
