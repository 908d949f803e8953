#include "pagescan/even_light.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr l_uint32 kShaded = 60;  // percent of ordinary paper

// How bright the paper is at each tile of a page; 0 where that can't be seen.
struct Tiles {
  explicit Tiles(Pix* map) : rows(map), width(pixGetWidth(map)), height(pixGetHeight(map)) {}
  l_uint32 At(l_int32 x, l_int32 y) const { return GET_DATA_BYTE(rows[y], x); }

  PixRows rows;
  l_int32 width, height;
};

// Whether the paper beside a tile is far darker on one side than on the other.
bool IsOnEdge(const Tiles& paper, l_int32 x, l_int32 y) {
  const auto are_apart = [](l_uint32 a, l_uint32 b) {
    return std::min(a, b) > 0 && std::min(a, b) < std::max(a, b) * kShaded / 100;
  };
  const bool has_sides = x > 0 && x < paper.width - 1;
  const bool has_ends = y > 0 && y < paper.height - 1;
  return (has_sides && are_apart(paper.At(x - 1, y), paper.At(x + 1, y))) ||
         (has_ends && are_apart(paper.At(x, y - 1), paper.At(x, y + 1)));
}

constexpr l_uint32 kLeastOfNeighbour = 78;  // edges blurred over two tiles don't get dark so

// Whether it's far brighter than the paper on both sides, as the gap between two panels is: light
// changes more slowly.
bool IsInGap(const Tiles& paper, l_int32 x, l_int32 y) {
  const l_uint32 darker = paper.At(x, y) * kLeastOfNeighbour / 100;
  const auto are_darker = [darker](l_uint32 a, l_uint32 b) {
    return std::min(a, b) > 0 && std::max(a, b) < darker;
  };
  const bool has_sides = x > 0 && x < paper.width - 1;
  const bool has_ends = y > 0 && y < paper.height - 1;
  return (has_sides && are_darker(paper.At(x - 1, y), paper.At(x + 1, y))) ||
         (has_ends && are_darker(paper.At(x, y - 1), paper.At(x, y + 1)));
}

// The tiles that light reaches from the brightest ones, as a mask. Even the shadow of a hand takes
// some tiles to get dark.
PixPointer LitTiles(const Tiles& paper, l_uint32 ordinary) {
  constexpr l_uint32 kBright = 90;  // percent
  PixPointer lit = Checked(pixCreate(paper.width, paper.height, 1));
  const PixRows lit_rows(lit.get());
  std::vector<std::pair<l_int32, l_int32>> pending;
  const auto reach = [&](l_int32 x, l_int32 y, l_uint32 least) {
    if (x < 0 || y < 0 || x >= paper.width || y >= paper.height) return;
    if (GET_DATA_BIT(lit_rows[y], x)) return;
    if (paper.At(x, y) < least || IsOnEdge(paper, x, y) || IsInGap(paper, x, y)) return;
    SET_DATA_BIT(lit_rows[y], x);
    pending.emplace_back(x, y);
  };
  for (l_int32 y = 0; y < paper.height; ++y) {
    for (l_int32 x = 0; x < paper.width; ++x) reach(x, y, ordinary * kBright / 100);
  }
  while (!pending.empty()) {
    const auto [x, y] = pending.back();
    pending.pop_back();
    const l_uint32 least = paper.At(x, y) * kLeastOfNeighbour / 100;
    for (const auto& [dx, dy] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
      reach(x + dx, y + dy, least);
    }
  }
  return lit;
}

// A tenth of the tiles whose paper can be seen are as bright, or brighter.
l_uint32 OrdinaryPaper(const Tiles& paper) {
  std::array<int32_t, 256> counts = {};
  for (l_int32 y = 0; y < paper.height; ++y) {
    for (l_int32 x = 0; x < paper.width; ++x) ++counts[paper.At(x, y)];
  }
  const int32_t seen = paper.width * paper.height - counts[0];
  l_uint32 grey = 255;
  for (int32_t brighter = counts[grey]; 10 * brighter < seen;) brighter += counts[--grey];
  return grey;
}

// Takes coloured ground out of a map that tells how bright the paper is at each tile of a page.
// What lies in the dark behind an edge was printed so.
void RemovePrintedGround(PaperLight* light) {
  constexpr l_int32 kMuch = 30;  // a part of the page
  Pix* const map = light->map.get();
  const Tiles paper(map);
  const l_uint32 ordinary = OrdinaryPaper(paper);
  const PixPointer lit = LitTiles(paper, ordinary);
  const PixRows lit_rows(lit.get());
  l_int32 in_shade = 0, printed = 0;
  for (l_int32 y = 0; y < paper.height; ++y) {
    for (l_int32 x = 0; x < paper.width; ++x) {
      if (paper.At(x, y) >= ordinary * kShaded / 100) continue;
      if (GET_DATA_BIT(lit_rows[y], x)) {
        ++in_shade;
      } else {
        ++printed;
        SET_DATA_BYTE(paper.rows[y], x, 0);
      }
    }
  }
  light->is_uneven = kMuch * in_shade > paper.width * paper.height;
  light->has_grounds = kMuch * printed > paper.width * paper.height;
}

// Coloured paper, or panels that don't have to be dark.
bool HasColouredPaper(Pix* map) {
  constexpr l_int32 kNearlyWhite = 234;
  constexpr int64_t kLeast = 20;  // a part of the page
  const PixPointer coloured = DarkerThan(map, kNearlyWhite);
  return kLeast * CountPixels(coloured.get()) >= int64_t{pixGetWidth(map)} * pixGetHeight(map);
}

constexpr int32_t kTileWidth = 10, kTileHeight = 15;  // smaller than a word

constexpr int32_t kTileStep = 2;  // every other row tells enough
using TileGreys = std::array<uint8_t, size_t{kTileWidth * ((kTileHeight + 1) / kTileStep)}>;

// The greys of a row of tiles that begins in the picture's row `top`.
void TakeGreys(const PixRows& rows, int32_t top, std::vector<TileGreys>& tiles) {
  std::vector<uint32_t> row((tiles.size() * kTileWidth + 3) / 4);
  for (size_t first = 0; first < TileGreys().size(); first += kTileWidth, top += kTileStep) {
    for (size_t i = 0; i < row.size(); ++i) row[i] = __builtin_bswap32(rows[top][i]);
    const auto* from = reinterpret_cast<const uint8_t*>(row.data());
    for (TileGreys& tile : tiles) {
      std::copy_n(from, kTileWidth, &tile[first]);
      from += kTileWidth;
    }
  }
}

int32_t CountFrom(int32_t least, const TileGreys& greys) {
  static_assert(TileGreys().size() <= UINT8_MAX);  // so that many are counted at once
  uint8_t count = 0;
  for (const uint8_t grey : greys) count = static_cast<uint8_t>(count + (grey >= least));
  return count;
}

// How bright the paper is at each tile of a row: the middle one of its pixels that are no ink, so
// that pale strokes don't count as darker paper. 0 where most are ink: what stands out there may be
// light letters on a panel, which are no paper. Most tiles are nearly as bright as the one before,
// whose `middle` is answered for the next row.
IP_WIDE_LOOPS
int32_t SetPaper(const TileGreys* tiles, int32_t count, int32_t middle, uint32_t* paper) {
  constexpr int32_t kInkBelow = 60;
  constexpr int32_t kLeastPaper = TileGreys().size() / 2;
  for (int32_t x = 0; x < count; ++x) {
    const TileGreys& greys = tiles[x];
    const int32_t pixels = CountFrom(kInkBelow, greys);
    if (pixels < kLeastPaper) continue;
    const auto is_half_from = [&](int32_t least) { return 2 * CountFrom(least, greys) >= pixels; };
    while (!is_half_from(middle)) --middle;
    while (middle < UINT8_MAX && is_half_from(middle + 1)) ++middle;
    SET_DATA_BYTE(paper, x, middle);
  }
  return middle;
}

// Null when the picture has no whole tile.
PixPointer PaperMap(Pix* grey) {
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const int32_t across = width / kTileWidth, down = height / kTileHeight;
  if (across == 0 || down == 0) return nullptr;
  PixPointer map = Checked(pixCreate((width + kTileWidth - 1) / kTileWidth,
                                     (height + kTileHeight - 1) / kTileHeight, 8));
  const PixRows rows(grey), to(map.get());
  std::vector<TileGreys> tiles(static_cast<size_t>(across));
  int32_t middle = UINT8_MAX;
  for (int32_t y = 0; y < down; ++y) {
    TakeGreys(rows, y * kTileHeight, tiles);
    middle = SetPaper(tiles.data(), across, middle, to[y]);
  }
  return map;
}

// Whether one of a hundred pixels is as bright, or brighter. Most pictures tell that in their first
// rows.
bool HasMuchFrom(int32_t least, int32_t step, Pix* grey) {
  const PixRows rows(grey);
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const int64_t much = int64_t{(width + step - 1) / step} * ((height + step - 1) / step) / 100 + 1;
  int64_t count = 0;
  for (int32_t y = 0; y < height && count < much; y += step) {
    for (int32_t x = 0; x < width; x += step) count += GET_DATA_BYTE(rows[y], x) >= least;
  }
  return count >= much;
}

// A pixel and the middle of the tile before it, in a row or a column.
struct PlaceInTiles {
  int32_t tile, behind;  // so many pixels
};
PlaceInTiles InTiles(int32_t pixel, int32_t size, LightChange change) {
  if (change == LightChange::kInSteps) return {pixel / size, 0};
  const int32_t from_middle = pixel + size - size / 2;  // of a tile before the first
  return {from_middle / size - 1, from_middle % size};
}

// By what the greys of a row are multiplied, in 256ths, in the order in which they lie in memory.
using FactorRow = std::vector<uint16_t>;

FactorRow FactorsAcross(Pix* paper, int32_t row, size_t pixels, LightChange change) {
  static constexpr auto kFactors = [] {
    std::array<int32_t, 256> factors;
    for (int32_t grey = 0; grey < 256; ++grey) {
      factors[static_cast<size_t>(grey)] = grey > 0 ? 256 * kPaper / grey : kPaper / 2;
    }
    return factors;
  }();
  const int32_t last = pixGetWidth(paper) - 1;
  const l_uint32* const tiles = PixRow(paper, std::clamp(row, 0, pixGetHeight(paper) - 1));
  const auto factor = [&](int32_t tile) {
    return kFactors[GET_DATA_BYTE(tiles, std::clamp(tile, 0, last))];
  };
  FactorRow factors(pixels);
  for (int32_t x = 0; x < std::ssize(factors); ++x) {
    const auto [tile, behind] = InTiles(x, kTileWidth, change);
    factors[static_cast<size_t>(x ^ 3)] = static_cast<uint16_t>(
        (factor(tile) * (kTileWidth - behind) + factor(tile + 1) * behind) / kTileWidth);
  }
  return factors;
}

// Those of a row that lies so many pixels lower than the one and higher than the other.
IP_WIDE_LOOPS
void FactorsBetween(const FactorRow& above, const FactorRow& below, int32_t lower, FactorRow& to) {
  for (size_t i = 0; i < to.size(); ++i) {
    to[i] =
        static_cast<uint16_t>((above[i] * (kTileHeight - lower) + below[i] * lower) / kTileHeight);
  }
}

IP_WIDE_LOOPS
void LightRow(const uint8_t* greys, const uint16_t* factors, size_t pixels, uint8_t* lit) {
  for (size_t i = 0; i < pixels; ++i) {  // in 16 bits: so more are lit at once
    const auto grey = static_cast<uint16_t>(greys[i] << 8);
    const auto even = static_cast<uint16_t>(uint32_t{grey} * factors[i] >> 16);
    lit[i] = static_cast<uint8_t>(std::min<uint16_t>(even, 255));
  }
}

}  // namespace

PixPointer WellExposed(PixPointer grey) {
  constexpr l_int32 kStep = 4;                 // some pixels tell enough
  constexpr float kMost = 0.999f;              // the rest may be sparks
  constexpr l_uint32 kDim = 128, kBlack = 20;  // darker ones show nothing
  if (HasMuchFrom(kDim, kStep, grey.get())) return grey;
  l_uint32 brightest = 0;
  pixGetRankValue(grey.get(), kStep, kMost, &brightest);
  if (brightest >= kDim || brightest < kBlack) return grey;
  return Checked(pixGammaTRC(nullptr, grey.get(), 1, 0, static_cast<l_int32>(brightest)));
}

PaperLight LightOf(Pix* grey) {
  PaperLight light = {.map = PaperMap(grey)};
  if (!light.map) return light;
  RemovePrintedGround(&light);
  // Where no paper can be seen, it has the light around it.
  Pix* const map = light.map.get();
  if (pixFillMapHoles(map, pixGetWidth(map), pixGetHeight(map), L_FILL_BLACK) != 0) {
    light.map = nullptr;
    return light;
  }
  light.has_grounds |= HasColouredPaper(map);
  return light;
}

PixPointer EvenlyLit(Pix* grey, const PaperLight& light, LightChange change) {
  constexpr int32_t kFewTiles = 5;
  Pix* const map = light.map.get();
  // A picture without any paper, or smaller than a few tiles, has no light to even out.
  if (map == nullptr || std::min(pixGetWidth(map), pixGetHeight(map)) < kFewTiles) {
    return Checked(pixClone(grey));
  }
  const PixPointer paper = Checked(pixBlockconv(map, 2, 1));
  PixPointer even = Checked(pixCreateTemplateNoInit(grey));
  const PixRows from(grey), to(even.get());
  const size_t pixels = size_t{4} * static_cast<size_t>(pixGetWpl(grey));
  int32_t row = InTiles(0, kTileHeight, change).tile;
  FactorRow above = FactorsAcross(paper.get(), row, pixels, change);
  FactorRow below = FactorsAcross(paper.get(), row + 1, pixels, change), between(pixels);
  for (int32_t y = 0; y < pixGetHeight(grey); ++y) {
    const auto [tile, lower] = InTiles(y, kTileHeight, change);
    if (tile != row) {
      row = tile;
      std::swap(above, below);
      below = FactorsAcross(paper.get(), row + 1, pixels, change);
    }
    if (lower > 0) FactorsBetween(above, below, lower, between);
    LightRow(from.Plain(y), (lower > 0 ? between : above).data(), pixels, to.Plain(y));
  }
  return even;
}

void MakePaper(const ShapeBox& area, Pix* ink, Pix* even) {
  pixRasterop(ink, area.left, area.top, area.width, area.height, PIX_CLR, nullptr, 0, 0);
  if (even == nullptr || pixGetDepth(even) == 1) return;
  FillBox(even, area, kPaper);
}

void MakePaperOf(const ShapeBox& shape, Pix* ink, Pix* even) {
  constexpr int32_t kEdge = 2;  // blurred pixels
  MakePaper(
      {shape.left - kEdge, shape.top - kEdge, shape.width + 2 * kEdge, shape.height + 2 * kEdge},
      ink, even);
}

}  // namespace dorvane
