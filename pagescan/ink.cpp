#include "pagescan/ink.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "ipcore/ip_row_scan.h"
#include "pagescan/even_light.h"
#include "pagescan/grain.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kTile = 16;  // pixels to each side

// A page of plain greys, and what all its thresholds are made of.
struct LitPage {
  explicit LitPage(Pix* plain)
      : rows(plain),
        width(pixGetWidth(plain)),
        height(pixGetHeight(plain)),
        grain(GrainOf(plain)),
        darkest(ChosenOfTiles<kTile>(rows, width, height, kDarker)) {}

  PixRows rows;
  int32_t width, height;
  int32_t grain;
  std::vector<uint8_t> darkest;  // of each tile
};

// Where paper ends and ink begins, for each tile of the page. Half way between ground and print, a
// letter is as thick as it was printed. How far print stands out depends on what is around it: thin
// strokes, small letters and coloured words never reach the black of a headline, and on a dark band
// never the white of the paper.
class InkThresholds {
 public:
  InkThresholds(const LitPage& page, const InkLimits& limits)
      : rows_(page.rows),
        width_(page.width),
        height_(page.height),
        across_((width_ + kTile - 1) / kTile),
        down_((height_ + kTile - 1) / kTile),
        way_to_ground_(limits.way_to_ground) {
    const int32_t farthest = 4 * page.grain;  // hardly any pixel is so far from its ground
    palest_ = std::clamp(kPaper - farthest, kPaper / 4, limits.palest);
    const std::vector<uint8_t>& darkest = page.darkest;
    const auto palest_ink = static_cast<int16_t>(palest_);
    const std::vector<Greys> dark = SumsAround([&](size_t tile) {
      if (darkest[tile] >= palest_) return Greys();  // as most are
      return Sum(tile, [=](int16_t grey) { return grey < palest_ink; });
    });
    std::vector<Greys> light(dark.size());  // what stands out from a dark ground
    std::vector<uint8_t> is_ground(dark.size());
    for (size_t tile = 0; tile < dark.size(); ++tile) is_ground[tile] = IsGround(tile, dark[tile]);
    if (std::ranges::find(is_ground, 1) != is_ground.end()) {
      const int32_t apart = std::max(farthest, kApart);
      light = SumsAround([&](size_t tile) {
        if (!is_ground[tile]) return Greys();
        const Greys& ground = dark[tile];
        const auto least = static_cast<int16_t>(ground.sum / ground.pixels + apart);
        return Sum(tile, [=](int16_t grey) { return grey > least; });
      });
    }
    // Nothing that is lighter than all print gets darker than that when it's sharpened.
    const int32_t no_ink = std::max(palest_, kPalestOfPrint);
    for (size_t tile = 0; tile < dark.size(); ++tile) {
      const int32_t threshold =
          darkest[tile] < no_ink ? Threshold(dark[tile], is_ground[tile], light[tile]) : 0;
      thresholds_.push_back(static_cast<uint8_t>(threshold));
    }
  }

  // What is darker is ink; 0 where there is none.
  const uint8_t* OfTiles(int32_t row) const {
    return &thresholds_[static_cast<size_t>(row) * static_cast<size_t>(across_)];
  }

 private:
  static constexpr int32_t kApart = 32;
  static constexpr size_t kAcross = 2;  // tiles on each side; above is one, as words are wide

  struct Greys {
    int32_t sum = 0, pixels = 0;

    Greys operator+(const Greys& other) const { return {sum + other.sum, pixels + other.pixels}; }
  };

  // Print never covers so much of its ground.
  bool IsGround(size_t tile, const Greys& dark) const {
    return dark.pixels > 0 && 5 * dark.pixels > 3 * AreaAround(tile);
  }

  int32_t Threshold(const Greys& dark, bool is_ground, const Greys& light) const {
    if (dark.pixels == 0) return palest_;
    const bool has_light = is_ground && light.pixels > 0;
    const int32_t paper = has_light ? light.sum / light.pixels : kPaper;
    const int32_t print = dark.sum / dark.pixels;
    return std::min(print + (paper - print) * way_to_ground_ / 100, palest_);
  }

  template <class Counts>
  Greys Sum(size_t tile, Counts counts) const {
    static_assert(kTile * kTile * 255 <= UINT16_MAX);  // so that more are summed up at once
    uint16_t sum = 0, counted = 0;
    const int32_t left = LeftOf(tile), top = TopOf(tile);
    const int32_t pixels = std::min(kTile, width_ - left);
    const int32_t end_row = std::min(top + kTile, height_);
    for (int32_t y = top; y < end_row; ++y) {
      const uint8_t* row = rows_.Plain(y) + left;
      const auto add = [&](int32_t end) {
        for (int32_t x = 0; x < end; ++x) {
          sum = static_cast<uint16_t>(sum + (counts(row[x]) ? row[x] : 0));
          counted = static_cast<uint16_t>(counted + counts(row[x]));
        }
      };
      pixels == kTile ? add(kTile) : add(pixels);  // known lengths are worked on at once
    }
    return {sum, counted};
  }

  int32_t LeftOf(size_t tile) const { return static_cast<int32_t>(tile) % across_ * kTile; }
  int32_t TopOf(size_t tile) const { return static_cast<int32_t>(tile) / across_ * kTile; }
  // The pixels of a tile and of the ones around it.
  int32_t AreaAround(size_t tile) const {
    constexpr int32_t kAside = kTile * static_cast<int32_t>(kAcross);
    const int32_t left = LeftOf(tile), top = TopOf(tile);
    return (std::min(left + kTile + kAside, width_) - std::max(left - kAside, 0)) *
           (std::min(top + 2 * kTile, height_) - std::max(top - kTile, 0));
  }

  // For each tile, those of it and of the ones around it: first down, then across. Blank tiles
  // stand behind each row, and above and below all.
  template <class GreysOf>
  std::vector<Greys> SumsAround(GreysOf greys_of) const {
    const auto across = static_cast<size_t>(across_), rows = static_cast<size_t>(down_);
    const size_t stride = across + kAcross, end = (rows + 1) * stride;
    std::vector<Greys> greys(end + stride), down(greys.size()), sums(across * rows);
    for (size_t tile = 0; tile < sums.size(); ++tile) {
      greys[stride + tile / across * stride + tile % across] = greys_of(tile);
    }
    for (size_t i = stride; i < end; ++i)
      down[i] = greys[i - stride] + greys[i] + greys[i + stride];
    for (size_t y = 0; y < rows; ++y) {
      const Greys* const row = &down[(y + 1) * stride];
      static_assert(kAcross == 2);
      for (size_t x = 0; x < across; ++x) {
        const Greys* const here = row + x;
        sums[y * across + x] = here[-2] + here[-1] + here[0] + here[1] + here[2];
      }
    }
    return sums;
  }

  PixRows rows_;
  int32_t width_, height_;
  int32_t across_, down_;  // tiles
  int32_t way_to_ground_;
  int32_t palest_;                   // what is paler may be grain, which must not become ink
  std::vector<uint8_t> thresholds_;  // one a tile
};

// Makes thin strokes darker, and small holes lighter, by half of what sets them apart from both
// their sides, as far as that is more than grain. The edge of a grey band stands out on one side
// only.
class Sharpener {
 public:
  Sharpener(Pix* plain, int32_t grain)
      : rows_(plain),
        width_(pixGetWidth(plain)),
        height_(pixGetHeight(plain)),
        grain_(static_cast<int16_t>(grain)) {}

  // Some pixels of a row, up to a tile's. They stay here until the next ones are asked for.
  const uint8_t* At(int32_t left, int32_t y, int32_t pixels) {
    const uint8_t* const row = rows_.Plain(y) + left;
    if (y < kReach || y >= height_ - kReach) return row;
    const int32_t first = std::max(kReach - left, 0);
    const int32_t end = std::min(pixels, width_ - kReach - left);
    if (first == 0 && end == kTile) {
      Sharpen(row, rows_.Plain(y - kReach) + left, rows_.Plain(y + kReach) + left, 0, kTile);
    } else {
      std::copy_n(row, pixels, sharp_.begin());
      Sharpen(row, rows_.Plain(y - kReach) + left, rows_.Plain(y + kReach) + left, first, end);
    }
    return sharp_.data();
  }

 private:
  static constexpr int32_t kReach = 3;  // pixels from the middle of a thin stroke to its sides

  void Sharpen(const uint8_t* row, const uint8_t* above, const uint8_t* below, int32_t first,
               int32_t end) {
    const int16_t grain = grain_;  // what is written can't change it, so more are worked on at once
    uint8_t* const to = sharp_.data();
    for (int32_t x = first; x < end; ++x) {
      const int16_t grey = row[x], left = row[x - kReach], right = row[x + kReach];
      const int16_t up = above[x], down = below[x];
      const int16_t beside_stroke = std::max(std::min(left, right), std::min(up, down));
      const int16_t beside_hole = std::min(std::max(left, right), std::max(up, down));
      const auto half_beyond_grain = [grain](int difference) {
        return static_cast<int16_t>(std::max<int16_t>(static_cast<int16_t>(difference - grain), 0) /
                                    2);
      };
      const int16_t darker = half_beyond_grain(beside_stroke - grey);
      const int16_t lighter = half_beyond_grain(grey - beside_hole);
      const auto sharp =
          static_cast<int16_t>(grey + lighter - (grey < kPalestOfPrint ? darker : 0));
      to[x] = static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(sharp, 0), 255));
    }
  }

  PixRows rows_;
  int32_t width_, height_;
  int16_t grain_;
  std::array<uint8_t, kTile> sharp_ = {};
};

// `greys_at` answers some pixels of a row, from a place on.
template <class GreysAt>
PixPointer InkByTiles(const LitPage& page, const InkThresholds& thresholds, GreysAt greys_at) {
  const int32_t width = page.width, height = page.height;
  PixPointer ink = Checked(pixCreate(width, height, 1));
  const PixRows to(ink.get());
  for (int32_t top = 0; top < height; top += kTile) {
    const uint8_t* const of_tiles = thresholds.OfTiles(top / kTile);
    for (int32_t left = 0; left < width; left += kTile) {
      const uint8_t threshold = of_tiles[left / kTile];
      if (threshold == 0) continue;
      const int32_t pixels = std::min(kTile, width - left);
      const int shift = left % 32 == 0 ? 16 : 0;  // half a word is a tile's
      for (int32_t y = top; y < std::min(top + kTile, height); ++y) {
        const uint8_t* const greys = greys_at(left, y, pixels);
        to[y][left / 32] |= (pixels == kTile ? DarkBits(greys, kTile, threshold)
                                             : DarkBits(greys, pixels, threshold))
                            << shift;
      }
    }
  }
  return ink;
}

PixPointer CertainInk(const LitPage& page, const InkThresholds& thresholds) {
  return InkByTiles(page, thresholds, [&page](int32_t left, int32_t y, int32_t) {
    return page.rows.Plain(y) + left;
  });
}

}  // namespace

PixPointer InkOfPlain(Pix* plain, const InkLimits& limits) {
  const LitPage page(plain);
  return CertainInk(page, InkThresholds(page, limits));
}

std::vector<PixPointer> InksWithin(std::span<const InkLimits> all_limits, Pix* even) {
  const PixPointer plain = PlainGrey(even);
  const LitPage page(plain.get());
  std::vector<PixPointer> inks;
  for (const InkLimits& limits : all_limits) {
    inks.push_back(CertainInk(page, InkThresholds(page, limits)));
  }
  return inks;
}

PixPointer Ink(Pix* even, const InkLimits& limits, Pix* hidden) {
  const PixPointer plain = PlainGrey(even);
  const PixRows rows(plain.get());
  const int32_t width = pixGetWidth(even), height = pixGetHeight(even);
  for (int32_t y = 0; hidden != nullptr && y < height; ++y) {
    IpVisitRuns(PixRow(hidden, y), {0, width - 1}, true, [row = rows.Plain(y)](IpRun run) {
      std::fill_n(row + run.first, run.Length(), uint8_t{kPaper});
    });
  }
  return InkOfPlain(plain.get(), limits);
}

PixPointer InkToRead(PixPointer even, const InkLimits& limits) {
  PixPointer plain = PlainOfLast(std::move(even));
  const LitPage page(plain.get());
  const InkThresholds thresholds(page, limits);
  const PixPointer certain = CertainInk(page, thresholds);
  Sharpener sharpener(plain.get(), 2 * page.grain);
  const PixPointer ink = InkByTiles(page, thresholds, [&](int32_t left, int32_t y, int32_t pixels) {
    return sharpener.At(left, y, pixels);
  });
  plain.reset();  // what follows takes its memory
  // What touches no certain ink is grain, or the remains of a crease.
  return InkAround(certain.get(), ink.get());
}

}  // namespace dorvane
