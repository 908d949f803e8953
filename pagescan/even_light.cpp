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

constexpr uint16_t kShaded = 60;  // percent of ordinary paper

// How bright the paper is at each tile of a page; 0 where that can't be seen, and all around.
struct Tiles {
  explicit Tiles(Pix* map)
      : row(pixGetWidth(map) + 2), greys(static_cast<size_t>(row * (pixGetHeight(map) + 2))) {
    ForEach(map, [this](ptrdiff_t tile, l_uint32* pixels, int32_t x) {
      greys[static_cast<size_t>(tile)] = static_cast<uint8_t>(GET_DATA_BYTE(pixels, x));
    });
  }

  // Calls act(tile, row of the map, x).
  template <class Act>
  void ForEach(Pix* map, Act act) const {
    const PixRows rows(map);
    for (int32_t y = 0; y < pixGetHeight(map); ++y) {
      for (int32_t x = 0; x < pixGetWidth(map); ++x) act((y + 1) * row + x + 1, rows[y], x);
    }
  }

  ptrdiff_t row;  // tiles from one row to the next
  std::vector<uint8_t> greys;
};

// Percent. Edges that are blurred over two tiles don't get dark so.
constexpr uint16_t kLeastOfNeighbour = 78;

// Which tiles light doesn't reach from those beside them. The paper beside an edge is far darker on
// one side than on the other. The gap between two panels is far brighter than both: light changes
// more slowly.
IP_WIDE_LOOPS
void FindEdges(const uint8_t* paper, ptrdiff_t row, ptrdiff_t end, uint8_t* are_edges) {
  for (ptrdiff_t tile = row; tile < end - row; ++tile) {
    const auto darker = static_cast<uint16_t>(paper[tile] * kLeastOfNeighbour / 100);
    const auto is_edge = [darker](uint16_t a, uint16_t b) {
      const uint16_t least = std::min(a, b), most = std::max(a, b);
      return (least > 0) & ((least < most * kShaded / 100) | (most < darker));
    };
    are_edges[tile] =
        is_edge(paper[tile - 1], paper[tile + 1]) | is_edge(paper[tile - row], paper[tile + row]);
  }
}

// Whether light reaches each tile from the brightest ones. Even the shadow of a hand takes some
// tiles to get dark.
std::vector<uint8_t> FindLit(const Tiles& paper, int32_t ordinary) {
  constexpr int32_t kBright = 90;  // percent
  const auto end = std::ssize(paper.greys);
  std::vector<uint8_t> are_edges(paper.greys.size()), are_lit(paper.greys.size());
  FindEdges(paper.greys.data(), paper.row, end, are_edges.data());
  std::vector<ptrdiff_t> pending;
  const auto reach = [&](ptrdiff_t tile, int32_t least) {
    const auto i = static_cast<size_t>(tile);
    if (are_lit[i] || are_edges[i] || paper.greys[i] < least) return;
    are_lit[i] = true;
    pending.push_back(tile);
  };
  for (ptrdiff_t tile = 0; tile < end; ++tile) reach(tile, ordinary * kBright / 100);
  while (!pending.empty()) {
    const ptrdiff_t tile = pending.back();
    pending.pop_back();
    const int32_t least = paper.greys[static_cast<size_t>(tile)] * kLeastOfNeighbour / 100;
    for (const ptrdiff_t step : {ptrdiff_t{1}, paper.row}) {
      reach(tile - step, least);
      reach(tile + step, least);
    }
  }
  return are_lit;
}

// A tenth of the tiles whose paper can be seen are as bright, or brighter.
int32_t OrdinaryPaper(const std::array<int32_t, 256>& counts) {
  const int32_t seen = std::accumulate(counts.begin() + 1, counts.end(), 0);
  size_t grey = 255;
  for (int32_t brighter = counts[grey]; 10 * brighter < seen;) brighter += counts[--grey];
  return static_cast<int32_t>(grey);
}

// Takes coloured ground out of a map that tells how bright the paper is at each tile of a page.
// What lies in the dark behind an edge was printed so.
void RemovePrintedGround(PaperLight* light) {
  constexpr int32_t kMuch = 30;  // a part of the page
  Pix* const map = light->map.get();
  const Tiles paper(map);
  std::array<int32_t, 256> counts = {};
  paper.ForEach(map, [&](ptrdiff_t tile, l_uint32*, int32_t) {
    ++counts[paper.greys[static_cast<size_t>(tile)]];
  });
  const int32_t ordinary = OrdinaryPaper(counts), shaded = ordinary * kShaded / 100;
  int32_t in_shade = 0, printed = counts[0];
  if (std::accumulate(counts.begin() + 1, counts.begin() + shaded, 0) > 0) {  // as on few pages
    const std::vector<uint8_t> are_lit = FindLit(paper, ordinary);
    paper.ForEach(map, [&](ptrdiff_t tile, l_uint32* pixels, int32_t x) {
      const auto i = static_cast<size_t>(tile);
      if (paper.greys[i] == 0 || paper.greys[i] >= shaded) return;
      ++(are_lit[i] ? in_shade : printed);
      if (!are_lit[i]) SET_DATA_BYTE(pixels, x, 0);
    });
  }
  const int32_t tiles = pixGetWidth(map) * pixGetHeight(map);
  light->is_uneven = kMuch * in_shade > tiles;
  light->has_grounds = kMuch * printed > tiles;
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

// All is kept in 8 bits: so many are counted at once.
uint8_t CountFrom(uint8_t least, const TileGreys& greys) {
  static_assert(TileGreys().size() <= UINT8_MAX);
  uint8_t count = 0;
  for (const uint8_t grey : greys) count = static_cast<uint8_t>(count + (grey >= least));
  return count;
}

// How bright the paper is at each tile of a row: the middle one of its pixels that are no ink, so
// that pale strokes don't count as darker paper. 0 where most are ink: what stands out there may be
// light letters on a panel, which are no paper. Most tiles are nearly as bright as the one before,
// whose `middle` is answered for the next row.
IP_WIDE_LOOPS
uint8_t SetPaper(const TileGreys* tiles, int32_t count, uint8_t middle, uint32_t* paper) {
  constexpr uint8_t kInkBelow = 60;
  constexpr int32_t kLeastPaper = TileGreys().size() / 2;
  for (int32_t x = 0; x < count; ++x) {
    const TileGreys& greys = tiles[x];
    const int32_t pixels = CountFrom(kInkBelow, greys);
    if (pixels < kLeastPaper) continue;
    const auto is_half_from = [&](uint8_t least) { return 2 * CountFrom(least, greys) >= pixels; };
    while (!is_half_from(middle)) --middle;
    while (middle < UINT8_MAX && is_half_from(static_cast<uint8_t>(middle + 1))) ++middle;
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
  uint8_t middle = UINT8_MAX;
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
  auto [tile, behind] = InTiles(0, kTileWidth, change);
  for (auto to = factors.begin(); to != factors.end(); ++tile, behind = 0) {
    const int32_t own = factor(tile);
    const int32_t next = change == LightChange::kInSteps ? own : factor(tile + 1);
    const auto end = to + std::min<ptrdiff_t>(kTileWidth - behind, factors.end() - to);
    if (next == own) to = std::fill_n(to, end - to, static_cast<uint16_t>(own));
    for (; to != end; ++to, ++behind) {
      *to = static_cast<uint16_t>((own * (kTileWidth - behind) + next * behind) / kTileWidth);
    }
  }
  for (auto word = factors.begin(); word != factors.end(); word += 4) std::reverse(word, word + 4);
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
    lit[i] = static_cast<uint8_t>(even > 255 ? 255 : even);  // std::min() would take 32 bits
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
