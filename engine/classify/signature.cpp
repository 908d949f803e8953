#include "engine/classify/signature.h"

#include <algorithm>

#include "engine/classify/letter.h"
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

// How dense the ink is between the seventh at the top and the seventh at the bottom.
float Density(const ByteMap& map) {
  const int margin = map.height / 7;
  const int rows = map.height - 2 * margin;
  const auto begin = map.pixels.begin() + ptrdiff_t{margin} * map.width;
  const auto end = begin + ptrdiff_t{rows} * map.width;
  const auto ink = (end - begin) - std::count(begin, end, 0);
  return static_cast<float>(ink) / static_cast<float>(rows * map.width);
}

// Keeps the pixels around which a disc of ink fits.
ByteMap Erode(const ByteMap& map, int kernel_width, int kernel_height) {
  const int radius = std::max(kernel_width / 2, kernel_height / 2);
  // With a white margin no disc reaches into the next row, and all pixels are moved at once.
  ByteMap ink(map.width + 2 * radius, map.height + 2 * radius);
  for (int y = 0; y < map.height; ++y) {
    std::transform(map.Row(y), map.Row(y) + map.width, ink.Row(y + radius) + radius,
                   [](uint8_t pixel) { return uint8_t{pixel != 0}; });
  }
  ByteMap fits = ink;
  const ptrdiff_t farthest = ptrdiff_t{radius} * ink.width + radius;
  const ptrdiff_t count = static_cast<ptrdiff_t>(ink.pixels.size()) - 2 * farthest;
  for (int dy = -(kernel_height / 2); dy < kernel_height - kernel_height / 2; ++dy) {
    for (int dx = -(kernel_width / 2); dx < kernel_width - kernel_width / 2; ++dx) {
      if (dx * dx + dy * dy > radius * radius) continue;
      uint8_t* const pixels = fits.pixels.data() + farthest;
      const uint8_t* const moved = ink.pixels.data() + farthest + ptrdiff_t{dy} * ink.width + dx;
      for (ptrdiff_t i = 0; i < count; ++i) pixels[i] &= moved[i];
    }
  }
  ByteMap core(map.width, map.height);
  ByteMapPaste(fits, core, -radius, -radius);
  return core;
}

// Cuts away the outer rows and columns that hold hardly any ink.
bool CropThinEdges(ByteMap& map) {
  constexpr int kHardlyAny = 2;
  EngineVector<int> row_ink(static_cast<size_t>(map.height));
  EngineVector<int> column_ink(static_cast<size_t>(map.width));
  for (int y = 0; y < map.height; ++y) {
    for (int x = 0; x < map.width; ++x) {
      row_ink[static_cast<size_t>(y)] += map.Row(y)[x];
      column_ink[static_cast<size_t>(x)] += map.Row(y)[x];
    }
  }
  const auto enough = [](int ink) { return ink > kHardlyAny; };
  const auto range = [&](const EngineVector<int>& ink) {
    const auto first = std::find_if(ink.begin(), ink.end(), enough);
    const auto last = std::find_if(ink.rbegin(), ink.rend(), enough);
    return std::pair(static_cast<int>(first - ink.begin()),
                     static_cast<int>(ink.rend() - last) - 1);
  };
  const auto [top, bottom] = range(row_ink);
  const auto [left, right] = range(column_ink);
  if (bottom < top || right < left) return false;
  ByteMap cropped(right - left + 1, bottom - top + 1);
  ByteMapPaste(map, cropped, -left, -top);
  map = std::move(cropped);
  return true;
}

// False for a glyph that has no core.
bool GlyphCoreExtract(const ByteMap& map, ByteMap& core) {
  constexpr int kLeastSide = 12, kMostSide = 100;
  const bool has_size = map.width >= kLeastSide && map.width <= kMostSide &&
                        map.height >= kLeastSide && map.height <= kMostSide &&
                        map.height <= 4 * map.width && map.width <= 4 * map.height;
  if (!has_size) return false;
  const float density = Density(map);
  if (density <= 0.6f) return false;
  const auto ink_of = [](const ByteMap& m) { return static_cast<float>(ByteMapInkCount(m)); };
  const auto kernel = [density](int side) {
    return side / 12 + 1 + (density > 0.7f) + (density > 0.8f);
  };
  core = Erode(map, kernel(map.width), kernel(map.height));
  if (ink_of(core) / ink_of(map) < 0.333f) return false;
  return CropThinEdges(core);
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
