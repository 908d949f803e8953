#include "pagescan/focus.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "ipcore/ip_row_scan.h"
#include "ipcore/ip_wide_loops.h"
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
PixPointer PrintAround(Pix* ink, l_int32 reach) {
  return Dilated(ink, 2 * reach + 1, 2 * reach + 1);
}

constexpr int32_t kBeside = 2;                       // pixels
constexpr size_t kSquare = size_t{2 * kBeside + 1};  // to each side

// The sums of pixels below one another.
IP_WIDE_LOOPS
void AddRows(const std::array<const uint8_t*, kSquare>& rows, size_t width, uint16_t* sums) {
  const auto [a, b, c, d, e] = rows;
  for (size_t x = 0; x < width; ++x) {
    sums[x] = static_cast<uint16_t>(a[x] + b[x] + c[x] + d[x] + e[x]);
  }
}

// Adds to each pixel 4/5 of what sets it apart from the mean of its square.
IP_WIDE_LOOPS
void SharpenRow(const uint8_t* greys, const uint16_t* sums, size_t width, uint8_t* sharp) {
  constexpr uint16_t kWhole = 125, kOwn = 225, kOfSquare = 4;  // 9/5 and, of all 25, 4/5
  for (size_t x = kBeside; x + kBeside < width; ++x) {
    const auto square = static_cast<uint16_t>(
        kOfSquare * (sums[x - 2] + sums[x - 1] + sums[x] + sums[x + 1] + sums[x + 2]));
    const auto own = static_cast<uint16_t>(kOwn * greys[x] + kWhole / 2);
    const auto grey = static_cast<uint16_t>((std::max(own, square) - square) / kWhole);
    sharp[x] = static_cast<uint8_t>(std::min<uint16_t>(grey, UINT8_MAX));
  }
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
  const PixPointer sharp = Checked(pixUnsharpMaskingGray(even, kReach, kAmount));
  pixCombineMasked(even, sharp.get(), PrintAround(DarkerThan(even, kPrint).get(), kReach).get());
}

void SharpenSmallPrint(Pix* ink, Pix* even) {
  constexpr int32_t kBlurred = 90;  // percent of the contrast lie between neighbours, or less
  if (100 * ClearestChange(even, 1) > kBlurred * Contrast(even)) return;
  const PixPointer print = PrintAround(ink, kBeside), plain = PlainGrey(even);
  const PixRows from(plain.get()), to(even);
  const int32_t width = pixGetWidth(even);
  std::vector<uint16_t> sums(static_cast<size_t>(width));
  std::vector<uint8_t> sharp(sums.size());
  TurnToPlain(even);
  for (int32_t y = kBeside; y < pixGetHeight(even) - kBeside; ++y) {
    bool is_known = false;
    IpVisitRuns(PixRow(print.get(), y), {kBeside, width - 1 - kBeside}, true, [&](IpRun run) {
      if (!std::exchange(is_known, true)) {
        AddRows({from.Plain(y - 2), from.Plain(y - 1), from.Plain(y), from.Plain(y + 1),
                 from.Plain(y + 2)},
                sums.size(), sums.data());
        SharpenRow(from.Plain(y), sums.data(), sums.size(), sharp.data());
      }
      std::copy_n(&sharp[static_cast<size_t>(run.first)], run.Length(), to.Plain(y) + run.first);
    });
  }
  TurnFromPlain(even);
}

}  // namespace dorvane
