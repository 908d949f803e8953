#include "pagescan/focus.h"

#include <leptonica/allheaders.h>

#include <array>
#include <cstdint>
#include <cstdlib>

#include "pagescan/even_light.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// By how much greys differ that stand so far to both sides of a pixel, at the clearest edges of the
// print. The farther they stand, the more pixels are near enough to an edge.
int32_t ClearestChange(Pix* grey, int32_t aside) {
  constexpr int32_t kStep = 16, kEdges = 600;  // some rows tell enough; one pixel of so many
  std::array<int32_t, 256> counts = {};
  const int32_t end = pixGetWidth(grey) - aside;
  int32_t pixels = 0;
  for (int32_t y = 0; y < pixGetHeight(grey); y += kStep) {
    const l_uint32* const row = PixRow(grey, y);
    for (int32_t x = aside; x < end; ++x, ++pixels) {
      const int32_t before = GET_DATA_BYTE(row, x - aside), behind = GET_DATA_BYTE(row, x + aside);
      if (behind == before) continue;  // as most are; these needn't be counted
      ++counts[static_cast<size_t>(std::abs(behind - before))];
    }
  }
  int32_t left = pixels / kEdges * aside;
  size_t change = counts.size() - 1;
  while (change > 0 && (left -= counts[change]) >= 0) --change;
  return static_cast<int32_t>(change);
}

// How much darker than paper the darkest print is.
int32_t Contrast(Pix* even) {
  constexpr int32_t kStep = 16, kDarkest = 600;  // some rows tell enough; one pixel of so many
  std::array<int32_t, 256> counts = {};
  const int32_t width = pixGetWidth(even);
  int32_t left = 0;
  for (int32_t y = 0; y < pixGetHeight(even); y += kStep, left += width) {
    const l_uint32* const row = PixRow(even, y);
    for (int32_t x = 0; x < width; ++x) ++counts[GET_DATA_BYTE(row, x)];
  }
  left /= kDarkest;
  int32_t grey = 0;
  while (grey < kPaper && (left -= counts[static_cast<size_t>(grey)]) >= 0) ++grey;
  return kPaper - grey;
}

// Away from the ink, grain stays as it is.
void SharpenAround(Pix* ink, l_int32 reach, l_float32 amount, Pix* even) {
  const PixPointer sharp = Checked(pixUnsharpMaskingGray(even, reach, amount));
  const PixPointer print = Dilated(ink, 2 * reach + 1, 2 * reach + 1);
  pixCombineMasked(even, sharp.get(), print.get());
}

}  // namespace

bool IsBlurred(Pix* even) {
  constexpr int32_t kNear = 1, kFar = 3;  // pixels to each side
  constexpr int32_t kPrint = 40;          // changes by more
  constexpr int32_t kBlurred = 65;        // percent of the change lie near, or less
  const int32_t all = ClearestChange(even, kFar);
  return all >= kPrint && 100 * ClearestChange(even, kNear) <= kBlurred * all;
}

void SharpenPrint(Pix* even) {
  constexpr l_int32 kReach = 3;            // pixels
  constexpr l_float32 kAmount = 3;         // of what sets a pixel apart from those around it
  constexpr l_int32 kPrint = kPaper - 20;  // pale points and hairlines, too
  SharpenAround(DarkerThan(even, kPrint).get(), kReach, kAmount, even);
}

void SharpenSmallPrint(Pix* ink, Pix* even) {
  constexpr int32_t kBlurred = 90;  // percent of the contrast lie between neighbours, or less
  constexpr l_int32 kReach = 2;     // pixels
  constexpr l_float32 kAmount = 0.8F;
  if (100 * ClearestChange(even, 1) > kBlurred * Contrast(even)) return;
  SharpenAround(ink, kReach, kAmount, even);
}

}  // namespace dorvane
