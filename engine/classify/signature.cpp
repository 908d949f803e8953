#include "engine/classify/signature.h"

#include <algorithm>
#include <bit>
#include <span>

#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/recognition_resolution.h"

namespace dorvane {
namespace {

constexpr int kSmallGlyph = 12;  // pixels high
constexpr int kNarrowAspect = 48;
constexpr int kWidestAspect = 255;

// The bit of a pixel within the 144 of the tiles, the highest first.
constexpr int BitOf(int x, int y) {
  return (y / 4 * 3 + x / 4) * 16 + y % 4 * 4 + x % 4;
}

int HeightInColumns(int height, int x_resolution, int y_resolution) {
  return (height * x_resolution + y_resolution / 2) / y_resolution;
}

// How far the first and last ink columns of some rows add up.
int EdgeSum(const ByteMap& map, int first_row, int rows) {
  int left = map.width;
  int right = -1;
  for (int y = first_row; y < first_row + rows; ++y) {
    const uint8_t* row = map.Row(y);
    const auto has_ink = [](uint8_t pixel) { return pixel != 0; };
    const uint8_t* first = std::find_if(row, row + map.width, has_ink);
    if (first == row + map.width) {
      left = 0;
      right = std::max(right, 0);
      continue;
    }
    int last = map.width - 1;
    while (row[last] == 0) --last;
    left = std::min(left, static_cast<int>(first - row));
    right = std::max(right, last);
  }
  return left + right;
}

int SignatureGlyphSlant(const ByteMap& map) {
  const int band = map.height * 17 / 100;
  return map.height + map.width - 2 + EdgeSum(map, 0, band) - EdgeSum(map, map.height - band, band);
}

void Rescale(SignatureGlyph& glyph, const ByteMap& map) {
  ByteMap small(kSignatureSide, kSignatureSide);
  ByteMapRescale(map, small);
  glyph.signature = GlyphSignaturePack(small);
  glyph.ink_count = 0;
  for (int i = 0; i < kSignatureBits; ++i) {
    glyph.ink[static_cast<size_t>(glyph.ink_count)] = static_cast<uint8_t>(i);
    glyph.ink_count += small.pixels[static_cast<size_t>(i)] != 0;
  }
  glyph.slant = SignatureGlyphSlant(small);
}

bool CheckSize(SignatureGlyph& glyph, const ByteMap& map, int text_height = 0) {
  constexpr int kLongestDash = 3, kTallestBar = 2;  // in text heights
  const RecognitionResolution& resolution = CurrentResolution();
  int aspect = SignatureAspect(map.width, map.height, resolution.x, resolution.y);
  if (aspect < 0) {
    const bool is_flat = map.height < map.width;
    if (map.height == 0 ||
        std::max(map.width, map.height) > (is_flat ? kLongestDash : kTallestBar) * text_height) {
      return false;
    }
    aspect = is_flat ? kWidestAspect : 0;
  }
  glyph.aspect = aspect;
  glyph.is_small = HeightInColumns(map.height, resolution.x, resolution.y) < kSmallGlyph;
  return true;
}

// The letter's own glyph, or one drawn from its blobs.
const ByteMap& GlyphOf(Letter& letter, ByteMap& drawn) {
  if (!letter.glyph.IsEmpty()) return letter.glyph;
  ByteMapFromRuns(letter, drawn);
  return drawn;
}

// A bit for each pixel of a row, the lowest one for the first.
using InkRow = unsigned __int128;
using InkRows = EngineVector<InkRow>;

int InkIn(InkRow row) {
  return std::popcount(static_cast<uint64_t>(row)) +
         std::popcount(static_cast<uint64_t>(row >> 64));
}

int InkIn(std::span<const InkRow> rows) {
  int ink = 0;
  for (const InkRow row : rows) ink += InkIn(row);
  return ink;
}

InkRows InkRowsOf(const ByteMap& map) {
  InkRows rows;
  rows.reserve(static_cast<size_t>(map.height));
  for (int y = 0; y < map.height; ++y) {
    const std::span<const uint8_t> pixels(map.Row(y), static_cast<size_t>(map.width));
    rows.push_back(InkBits(pixels.first(std::min(pixels.size(), kInkBits))));
    if (pixels.size() > kInkBits)
      rows.back() |= InkRow{InkBits(pixels.subspan(kInkBits))} << kInkBits;
  }
  return rows;
}

// How dense the ink is between the seventh at the top and the seventh at the bottom.
float Density(const InkRows& ink, int width) {
  const size_t margin = ink.size() / 7;
  const std::span<const InkRow> rows = std::span(ink).subspan(margin, ink.size() - 2 * margin);
  return static_cast<float>(InkIn(rows)) /
         static_cast<float>(static_cast<int>(rows.size()) * width);
}

// Keeps the pixels around which a disc of ink fits.
InkRows Erode(const InkRows& ink, int kernel_width, int kernel_height) {
  const int radius = std::max(kernel_width / 2, kernel_height / 2);
  const int height = static_cast<int>(ink.size());
  InkRows fits = ink;
  for (int dy = -(kernel_height / 2); dy < kernel_height - kernel_height / 2; ++dy) {
    for (int dx = -(kernel_width / 2); dx < kernel_width - kernel_width / 2; ++dx) {
      if (dx * dx + dy * dy > radius * radius) continue;
      for (int y = 0; y < height; ++y) {
        const InkRow row = y + dy >= 0 && y + dy < height ? ink[static_cast<size_t>(y + dy)] : 0;
        fits[static_cast<size_t>(y)] &= dx < 0 ? row << -dx : row >> dx;
      }
    }
  }
  return fits;
}

// Without the outer rows and columns that hold hardly any ink. False when nothing is left.
bool CropThinEdges(const InkRows& ink, int width, ByteMap& map) {
  constexpr int kHardlyAny = 2;
  InkRow one = 0, two = 0, more = 0;  // the columns with so many pixels
  for (const InkRow row : ink) {
    more |= two & row;
    two |= one & row;
    one |= row;
  }
  const auto enough = [](InkRow row) { return InkIn(row) > kHardlyAny; };
  const auto top = std::ranges::find_if(ink, enough);
  if (top == ink.end() || more == 0) return false;
  auto end = ink.end();
  while (!enough(end[-1])) --end;
  int left = 0, right = width - 1;
  while ((more >> left & 1) == 0) ++left;
  while ((more >> right & 1) == 0) --right;
  map.Reset(right - left + 1, static_cast<int>(end - top));
  for (int y = 0; y < map.height; ++y) {
    const InkRow row = top[y] >> left;
    for (int x = 0; x < map.width; ++x) map.Row(y)[x] = static_cast<uint8_t>(row >> x & 1);
  }
  return true;
}

// False for a glyph that has no core.
bool GlyphCoreExtract(const ByteMap& map, ByteMap& core) {
  constexpr int kLeastSide = 12, kMostSide = 100;
  const bool has_size = map.width >= kLeastSide && map.width <= kMostSide &&
                        map.height >= kLeastSide && map.height <= kMostSide &&
                        map.height <= 4 * map.width && map.width <= 4 * map.height;
  if (!has_size) return false;
  const InkRows ink = InkRowsOf(map);
  const float density = Density(ink, map.width);
  if (density <= 0.6f) return false;
  const auto kernel = [density](int side) {
    return side / 12 + 1 + (density > 0.7f) + (density > 0.8f);
  };
  const InkRows fits = Erode(ink, kernel(map.width), kernel(map.height));
  if (static_cast<float>(InkIn(fits)) / static_cast<float>(InkIn(ink)) < 0.333f) return false;
  return CropThinEdges(fits, map.width, core);
}

}  // namespace

GlyphSignature GlyphSignaturePack(const ByteMap& map) {
  GlyphSignature signature;
  for (int y = 0; y < kSignatureSide; ++y) {
    for (int x = 0; x < kSignatureSide; ++x) {
      const int bit = BitOf(x, y);
      signature.words[bit / 64] |= uint64_t{map.Row(y)[x] != 0} << (63 - bit % 64);
    }
  }
  return signature;
}

ByteMap GlyphSignatureUnpack(const GlyphSignature& signature) {
  ByteMap map(kSignatureSide, kSignatureSide);
  for (int y = 0; y < kSignatureSide; ++y) {
    for (int x = 0; x < kSignatureSide; ++x) {
      const int bit = BitOf(x, y);
      map.Row(y)[x] = signature.words[bit / 64] >> (63 - bit % 64) & 1;
    }
  }
  return map;
}

int SignatureAspect(int width, int height, int x_resolution, int y_resolution) {
  const int columns = HeightInColumns(height, x_resolution, y_resolution);
  if (columns > 16 * width || width > 18 * columns || columns == 0) return -1;
  return std::min(kWidestAspect, 128 * width / columns);
}

bool SignatureGlyphBuild(SignatureGlyph& glyph, Letter& letter, bool narrow, int text_height) {
  ByteMap drawn;
  const ByteMap& map = GlyphOf(letter, drawn);
  if (!CheckSize(glyph, map, text_height)) return false;
  if (!narrow || glyph.aspect > kNarrowAspect) {
    Rescale(glyph, map);
    return true;
  }
  ByteMap straight = map;
  ByteMapDeslant(straight);
  if (!CheckSize(glyph, straight, text_height)) return false;
  Rescale(glyph, straight);
  return true;
}

bool SignatureCoreBuild(SignatureGlyph& glyph, Letter& letter) {
  ByteMap drawn, core;
  const ByteMap& map = GlyphOf(letter, drawn);
  if (!CheckSize(glyph, map) || !GlyphCoreExtract(map, core)) return false;
  Rescale(glyph, core);
  return true;
}

}  // namespace dorvane
