#include "pagescan/even_ground.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <vector>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// In 16 bits all the way: so many pixels are worked on at once.
int16_t EighthOf(int32_t difference) {
  return static_cast<int16_t>(std::abs(static_cast<int16_t>(difference)) >> 3);
}

// How far each pixel of a row differs from those around it, by Sobel's filter. There is room for
// one value before `sums` and `steps`, and for one behind them.
IP_WIDE_LOOPS
void FindEdges(const std::array<const uint8_t*, 3>& rows, int32_t width, int16_t* sums,
               int16_t* steps, uint8_t* edges) {
  const auto [above, row, below] = rows;
  for (int32_t x = 0; x < width; ++x) {
    sums[x] = static_cast<int16_t>(above[x] + 2 * row[x] + below[x]);
    steps[x] = static_cast<int16_t>(above[x] - below[x]);
  }
  for (int16_t* values : {sums, steps}) {  // the outer ones stand beside themselves
    values[-1] = values[0];
    values[width] = values[width - 1];
  }
  for (int32_t x = 0; x < width; ++x) {
    edges[x] = static_cast<uint8_t>(EighthOf(steps[x - 1] + 2 * steps[x] + steps[x + 1]) +
                                    EighthOf(sums[x - 1] - sums[x + 1]));
  }
}

IP_WIDE_LOOPS
uint8_t LightestOf(const uint8_t* greys, size_t count) {
  uint8_t lightest = 0;
  for (size_t i = 0; i < count; ++i) lightest = std::max(lightest, greys[i]);
  return lightest;
}

}  // namespace

float LightGround(Pix* grey) {
  const auto pixels =
      size_t{4} * static_cast<size_t>(pixGetWpl(grey)) * static_cast<size_t>(pixGetHeight(grey));
  // A share of the pixels may fall short of nearly one grey more.
  return kSameGround * static_cast<float>(LightestOf(PixRows(grey).Plain(0), pixels) + 1);
}

PixPointer EvenPixels(Pix* grey, uint8_t edge) {
  const PixPointer plain = PlainGrey(grey);
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  PixPointer even = Checked(pixCreate(width, height, 1));
  const PixRows from(plain.get()), to(even.get());
  std::vector<uint8_t> edges(static_cast<size_t>(width));
  std::vector<int16_t> sums(edges.size() + 2), steps(sums.size());
  for (int32_t y = 0; y < height; ++y) {
    FindEdges(
        {from.Plain(std::max(y - 1, 0)), from.Plain(y), from.Plain(std::min(y + 1, height - 1))},
        width, &sums[1], &steps[1], edges.data());
    SetDarkBits(edges.data(), width, edge, to[y]);
  }
  return even;
}

// Where a ground ends, places without a light pixel lie beside others with some. Most scans have
// none, as ordinary letters leave some paper everywhere. On a screen, which is soon searched, a
// ground may be too low to fill a place.
bool MayHaveGrounds(Pix* grey) {
  constexpr int64_t kScreen = 1'500'000;  // pixels
  constexpr int32_t kTile = 8;            // pixels
  constexpr int32_t kFarthest = 2;        // tiles; a ground may have a frame
  const int32_t across = pixGetWidth(grey) / kTile, down = pixGetHeight(grey) / kTile;
  if (int64_t{pixGetWidth(grey)} * pixGetHeight(grey) <= kScreen) return true;
  const std::vector<uint8_t> lightest =
      ChosenOfTiles<kTile>(PixRows(grey), across * kTile, down * kTile, kLighter);
  const auto differ_by = [&lightest](int32_t step, int32_t first, int32_t end) {
    for (int32_t i = first; i < end; ++i) {
      const auto& [darker, lighter] =
          std::minmax(lightest[static_cast<size_t>(i)], lightest[static_cast<size_t>(i + step)]);
      if (darker < kSameGround * lighter) return true;
    }
    return false;
  };
  for (int32_t y = 0; y < down; ++y) {
    const int32_t row = y * across;
    for (int32_t far = 1; far <= kFarthest; ++far) {
      if (differ_by(far, row, row + across - far)) return true;
      if (y + far < down && differ_by(far * across, row, row + across)) return true;
    }
  }
  return false;
}

}  // namespace dorvane
