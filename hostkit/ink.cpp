#include "hostkit/ink.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "hostkit/even_light.h"
#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

// The standard deviation of the paper's greys. A third of a page at least is paper, and even but
// for its grain.
int32_t GrainOf(Pix* plain) {
  constexpr int32_t kApart = 3;  // pixels; closer ones may share their grain
  constexpr int32_t kStep = 3;   // some rows tell enough
  std::array<int64_t, 256> differences = {};
  int64_t pixels = 0;
  for (int32_t y = 0; y < pixGetHeight(plain); y += kStep) {
    const uint8_t* row = PlainRow(plain, y);
    for (int32_t x = kApart; x < pixGetWidth(plain); x += kApart, ++pixels) {
      const int32_t difference = row[x] - row[x - kApart];
      ++differences[static_cast<size_t>(std::abs(difference))];
    }
  }
  int32_t third = 0;
  for (int64_t smaller = differences[0]; 3 * smaller < pixels;) {
    smaller += differences[static_cast<size_t>(++third)];
  }
  return third * 5 / 3;  // as normally distributed greys differ
}

// Where paper ends and ink begins, for each tile of the page. Half way between ground and print, a
// letter is as thick as it was printed. How far print stands out depends on what is around it: thin
// strokes, small letters and coloured words never reach the black of a headline, and on a dark band
// never the white of the paper.
class InkThresholds {
 public:
  static constexpr int32_t kTile = 16;

  InkThresholds(Pix* even, int32_t palest)
      : width_(pixGetWidth(even)),
        height_(pixGetHeight(even)),
        across_((width_ + kTile - 1) / kTile),
        down_((height_ + kTile - 1) / kTile),
        dark_(static_cast<size_t>(across_) * static_cast<size_t>(down_)),
        light_(dark_.size()),
        grain_(GrainOf(even)) {
    const int32_t farthest = 4 * grain_;  // hardly any pixel is so far from its ground
    palest_ = std::clamp(kPaper - farthest, kPaper / 4, palest);
    const int32_t apart = std::max(farthest, kApart);
    const PixRows rows(even);
    const auto palest_ink = static_cast<int16_t>(palest_);
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        dark_[Index(x, y)] = Sum(rows, x, y, [=](int16_t grey) { return grey < palest_ink; });
      }
    }
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        const Greys ground = Around(dark_, x, y);
        if (!IsGround(ground)) continue;
        const auto least = static_cast<int16_t>(ground.sum / ground.pixels + apart);
        light_[Index(x, y)] = Sum(rows, x, y, [=](int16_t grey) { return grey > least; });
      }
    }
  }

  int32_t Grain() const { return grain_; }

  int32_t Of(int32_t tile_x, int32_t tile_y) const {
    const Greys dark = Around(dark_, tile_x, tile_y);
    if (dark.pixels == 0) return palest_;
    const Greys light = IsGround(dark) ? Around(light_, tile_x, tile_y) : Greys();
    const int32_t paper = light.pixels == 0 ? kPaper : light.sum / light.pixels;
    return std::min((dark.sum / dark.pixels + paper) / 2, palest_);
  }

 private:
  static constexpr int32_t kApart = 32;
  static constexpr int32_t kAcross = 2, kDown = 1;  // tiles on each side; a word is wider than high

  struct Greys {
    int32_t sum = 0, pixels = 0;
    int32_t area = 0;  // pixels, too, with those that don't count
  };

  // Print never covers so much of its ground.
  static bool IsGround(const Greys& dark) { return 5 * dark.pixels > 3 * dark.area; }

  template <class Counts>
  Greys Sum(const PixRows& even, int32_t tile_x, int32_t tile_y, Counts counts) const {
    static_assert(kTile * kTile * 255 <= UINT16_MAX);  // so that more are summed up at once
    uint16_t sum = 0, counted = 0;
    const int32_t first = tile_x * kTile, pixels = std::min(kTile, width_ - first);
    const int32_t top = tile_y * kTile, end_row = std::min(top + kTile, height_);
    for (int32_t y = top; y < end_row; ++y) {
      const uint8_t* row = even.Plain(y) + first;
      const auto add = [&](int32_t end) {
        for (int32_t x = 0; x < end; ++x) {
          sum = static_cast<uint16_t>(sum + (counts(row[x]) ? row[x] : 0));
          counted = static_cast<uint16_t>(counted + counts(row[x]));
        }
      };
      pixels == kTile ? add(kTile) : add(pixels);  // known lengths are worked on at once
    }
    return {sum, counted, pixels * (end_row - top)};
  }

  Greys Around(const std::vector<Greys>& tiles, int32_t tile_x, int32_t tile_y) const {
    Greys greys;
    for (int32_t y = std::max(tile_y - kDown, 0); y <= std::min(tile_y + kDown, down_ - 1); ++y) {
      for (int32_t x = std::max(tile_x - kAcross, 0); x <= std::min(tile_x + kAcross, across_ - 1);
           ++x) {
        greys.sum += tiles[Index(x, y)].sum;
        greys.pixels += tiles[Index(x, y)].pixels;
        greys.area += tiles[Index(x, y)].area;
      }
    }
    return greys;
  }

  size_t Index(int32_t x, int32_t y) const {
    return static_cast<size_t>(y) * static_cast<size_t>(across_) + static_cast<size_t>(x);
  }

  int32_t width_, height_;
  int32_t across_, down_;     // tiles
  std::vector<Greys> dark_;   // what may be ink
  std::vector<Greys> light_;  // what stands out from a dark ground
  int32_t grain_;
  int32_t palest_;  // what is paler may be grain, which must not become ink
};

// A row whose thin strokes are darker, and whose small holes are lighter, by half of what sets them
// apart from both their sides, as far as that is more than grain. The edge of a grey band stands
// out on one side only.
void Sharpen(const PixRows& plain, int32_t y, int32_t height, int32_t grain,
             std::vector<uint8_t>& sharp) {
  constexpr int32_t kReach = 3;  // pixels from the middle of a thin stroke to its sides
  const uint8_t* row = plain.Plain(y);
  const auto width = static_cast<int32_t>(sharp.size());
  std::copy(row, row + width, sharp.begin());
  if (y < kReach || y >= height - kReach) return;
  const uint8_t *above = plain.Plain(y - kReach), *below = plain.Plain(y + kReach);
  uint8_t* const to = sharp.data();
  for (int32_t x = kReach; x < width - kReach; ++x) {
    const int16_t grey = row[x], left = row[x - kReach], right = row[x + kReach];
    const int16_t up = above[x], down = below[x];
    const int16_t beside_stroke = std::max(std::min(left, right), std::min(up, down));
    const int16_t beside_hole = std::min(std::max(left, right), std::max(up, down));
    const int32_t darker = std::max(beside_stroke - grey - grain, 0) / 2;
    const int32_t lighter = std::max(grey - beside_hole - grain, 0) / 2;
    const int32_t sharp_grey = grey + lighter - (grey < kPalestOfPrint ? darker : 0);
    to[x] = static_cast<uint8_t>(std::min(std::max(sharp_grey, 0), 255));
  }
}

// The first pixel is the highest of 16 bits.
inline uint32_t Darker(const uint8_t* row, int32_t pixels, uint8_t threshold) {
  std::array<uint8_t, 16> is_dark = {};
#pragma GCC unroll 1  // unrolled, they would no longer be compared in one go
  for (int32_t x = 0; x < pixels; ++x) is_dark[static_cast<size_t>(x)] = row[x] < threshold;
  // The product's highest byte has a bit of each.
  const auto gather = [&is_dark](size_t first) {
    uint64_t bytes;
    std::memcpy(&bytes, &is_dark[first], sizeof(bytes));
    return static_cast<uint32_t>(bytes * 0x8040201008040201 >> 56);
  };
  return gather(0) << 8 | gather(8);
}

// `row_at` answers the greys of a row.
template <class RowAt>
PixPointer DarkerThan(const InkThresholds& thresholds, int32_t width, int32_t height,
                      RowAt row_at) {
  PixPointer ink = Checked(pixCreate(width, height, 1));
  const PixRows to(ink.get());
  constexpr int32_t kTile = InkThresholds::kTile;
  std::vector<uint8_t> in_row(static_cast<size_t>((width + kTile - 1) / kTile));  // one a tile
  for (int32_t y = 0; y < height; ++y) {
    if (y % kTile == 0) {
      for (size_t tile = 0; tile < in_row.size(); ++tile) {
        in_row[tile] = static_cast<uint8_t>(thresholds.Of(static_cast<int32_t>(tile), y / kTile));
      }
    }
    const uint8_t* row = row_at(y);
    for (int32_t left = 0; left < width; left += kTile) {
      const uint8_t threshold = in_row[static_cast<size_t>(left / kTile)];
      const int32_t pixels = std::min(kTile, width - left);
      const int shift = left % 32 == 0 ? 16 : 0;  // half a word is a tile's
      to[y][left / 32] |= (pixels == kTile ? Darker(row + left, kTile, threshold)
                                           : Darker(row + left, pixels, threshold))
                          << shift;
    }
  }
  return ink;
}

}  // namespace

PixPointer Ink(Pix* even, int palest) {
  const PixPointer plain = PlainGrey(even);
  return DarkerThan(InkThresholds(plain.get(), palest), pixGetWidth(even), pixGetHeight(even),
                    [rows = PixRows(plain.get())](int32_t y) { return rows.Plain(y); });
}

PixPointer InkToRead(Pix* even) {
  const PixPointer plain = PlainGrey(even);
  const PixRows rows(plain.get());
  const InkThresholds thresholds(plain.get(), kPalestOfPrint);
  const int32_t width = pixGetWidth(even), height = pixGetHeight(even);
  const PixPointer certain =
      DarkerThan(thresholds, width, height, [&](int32_t y) { return rows.Plain(y); });
  std::vector<uint8_t> sharp(static_cast<size_t>(width));
  const PixPointer ink = DarkerThan(thresholds, width, height, [&](int32_t y) {
    Sharpen(rows, y, height, 2 * thresholds.Grain(), sharp);
    return sharp.data();
  });
  // What touches no certain ink is grain, or the remains of a crease.
  return Checked(pixSeedfillBinary(nullptr, certain.get(), ink.get(), 8));
}

}  // namespace dorvane
