/*
 * Turns a letter's glyph into the signature, aspect and slant that the classifier compares.
 * CheckSize comes first and refuses impossible proportions; then Rescale draws the glyph at 12 x
 * 12, packs it and measures the slant on that small map. Narrow glyphs can be straightened before
 * this and are then measured again. For heavy glyphs a second way wears the ink down with a disc,
 * crops what is left and rescales that core.
 */
#include "engine/classify/signature.h"

#include <algorithm>
#include <bit>
#include <span>

#include "engine/bitmap/ink_grid.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/recognition_resolution.h"

namespace dorvane {
namespace {

constexpr int kSmallGlyph = 12;  // pixels high
// At most 48/128, or three eighths, as wide as high.
constexpr int kNarrowAspect = 48;
constexpr int kWidestAspect = 255;

// The bit of a pixel within the 144 of the tiles, the highest first.
constexpr int BitOf(int x, int y) {
  // The pixel at x 5, y 6 lies in tile 4, row 2, column 1, which gives 64 + 8 + 1 = 73: the tenth
  // bit from the top of the second word.
  return (y / 4 * 3 + x / 4) * 16 + y % 4 * 4 + x % 4;
}

int HeightInColumns(int height, int x_resolution, int y_resolution) {
  // Rounds to the nearest column: 20 rows at 200 by 100 dots per inch are as high as 40 columns
  // are wide.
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
      // A row without ink counts as if it had a pixel in column 0.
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
  // At 12 x 12 the band is two rows and the constant part 22. Ink in columns 6 to 11 at the top
  // and 0 to 5 at the bottom gives 22 + 17 - 5 = 34. An edge sum is at most 22, so the slant never
  // falls below 0.
  return map.height + map.width - 2 + EdgeSum(map, 0, band) - EdgeSum(map, map.height - band, band);
}

void Rescale(SignatureGlyph& glyph, const InkGrid& ink) {
  ByteMap small(kSignatureSide, kSignatureSide);
  ink.Draw(small);
  glyph.signature = GlyphSignaturePack(small);
  glyph.slant = SignatureGlyphSlant(small);
}

void Rescale(SignatureGlyph& glyph, const ByteMap& map) {
  Rescale(glyph, InkGrid(map, kSignatureSide, kSignatureSide));
}

bool CheckSize(SignatureGlyph& glyph, int width, int height, int text_height = 0) {
  constexpr int kLongestDash = 3, kTallestBar = 2;  // in text heights
  const RecognitionResolution& resolution = CurrentResolution();
  int aspect = SignatureAspect(width, height, resolution.x, resolution.y);
  // Too thin for a character, but perhaps a dash or a bar. With a text height of 30, a dash may be
  // 90 pixels long and a bar 60 high. With the default of 0 neither gets through.
  if (aspect < 0) {
    const bool is_flat = height < width;
    if (height == 0 ||
        std::max(width, height) > (is_flat ? kLongestDash : kTallestBar) * text_height) {
      return false;
    }
    aspect = is_flat ? kWidestAspect : 0;
  }
  glyph.aspect = aspect;
  glyph.is_small = HeightInColumns(height, resolution.x, resolution.y) < kSmallGlyph;
  return true;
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

InkRows InkRowsOf(const Letter& letter, int height) {
  InkRows rows(static_cast<size_t>(height));
  ForEachRunOfGlyph(letter, [&](int row, int first, int last) {
    // A run from 2 to 4 sets the bits 11100. A row can have several runs, so they are added to
    // what is there. Columns must stay below 128, which the size limit of GlyphCoreExtract
    // ensures.
    rows[static_cast<size_t>(row)] |= ((InkRow{1} << (last + 1 - first)) - 1) << first;
  });
  return rows;
}

// How dense the ink is between the seventh at the top and the seventh at the bottom.
float Density(const InkRows& ink, int width) {
  // Of 30 rows the outer four at each end are left out and 22 count, so serifs and crossbars there
  // don't make a glyph look heavy.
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
      // Leaves the corners out of the disc: of a 3 x 3 kernel, the middle and its four direct
      // neighbours remain. An even kernel reaches one pixel further up and left than down and
      // right.
      if (dx * dx + dy * dy > radius * radius) continue;
      for (int y = 0; y < height; ++y) {
        const InkRow row = y + dy >= 0 && y + dy < height ? ink[static_cast<size_t>(y + dy)] : 0;
        // After the shift, bit x tells whether pixel x + dx has ink. Zeros come in from outside,
        // so ink at the border is worn away too. The source rows must stay unchanged while
        // neighbours are still read from them.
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
    // The highest count goes first. In the other order a column's first pixel would pass through
    // all three at once and count as three.
    more |= two & row;
    two |= one & row;
    one |= row;
  }
  const auto enough = [](InkRow row) { return InkIn(row) > kHardlyAny; };
  const auto top = std::ranges::find_if(ink, enough);
  // Past this test some row and some column have at least three pixels, so the searches from both
  // ends must stop.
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
bool GlyphCoreExtract(const Letter& letter, int width, int height, ByteMap& core) {
  // The upper limit keeps a row within the 128 bits of InkRow, and the lower one leaves Density at
  // least ten rows to divide by.
  constexpr int kLeastSide = 12, kMostSide = 100;
  const bool has_size = width >= kLeastSide && width <= kMostSide && height >= kLeastSide &&
                        height <= kMostSide && height <= 4 * width && width <= 4 * height;
  if (!has_size) return false;
  const InkRows ink = InkRowsOf(letter, height);
  const float density = Density(ink, width);
  if (density <= 0.6f) return false;
  const auto kernel = [density](int side) {
    // A side of 30 gets a kernel of 3, or 4 at a density of 0.75 and 5 at 0.85: the heavier the
    // glyph, the more is taken off.
    return side / 12 + 1 + (density > 0.7f) + (density > 0.8f);
  };
  const InkRows fits = Erode(ink, kernel(width), kernel(height));
  // When less than a third of the ink survives, the strokes were too thin for the disc and what is
  // left says little about the shape.
  if (static_cast<float>(InkIn(fits)) / static_cast<float>(InkIn(ink)) < 0.333f) return false;
  return CropThinEdges(fits, width, core);
}

}  // namespace

GlyphSignature GlyphSignaturePack(const ByteMap& map) {
  GlyphSignature signature;
  for (int tile = 0; tile < kSignatureBits / 16; ++tile) {
    uint64_t bits = 0;
    for (int y = 0; y < 4; ++y) {
      const uint8_t* const row = map.Row(tile / 3 * 4 + y) + tile % 3 * 4;
      // A pixel value above 1 would spill into the bits of its neighbours.
      for (int x = 0; x < 4; ++x) bits = bits << 1 | row[x];
    }
    // Tile 5 goes to word 1, shifted by 32. Tile 8 is alone at the top of word 2, and
    // SignatureDistance needs the 48 bits below it to be zero.
    signature.words[static_cast<size_t>(tile / 4)] |= bits << (48 - tile % 4 * 16);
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
  // The last test keeps a glyph without width or height from dividing by 0. Within these limits
  // the aspect is at least 8, so 0 is left for the bars that CheckSize lets through.
  if (columns > 16 * width || width > 18 * columns || columns == 0) return -1;
  return std::min(kWidestAspect, 128 * width / columns);
}

bool SignatureGlyphBuild(SignatureGlyph& glyph, const Letter& letter, bool narrow,
                         int text_height) {
  const InkGrid ink = LetterInkGrid(letter, kSignatureSide, kSignatureSide);
  if (!CheckSize(glyph, ink.Width(), ink.Height(), text_height)) return false;
  if (!narrow || glyph.aspect > kNarrowAspect) {
    Rescale(glyph, ink);
    return true;
  }
  ByteMap scratch;
  ByteMap straight = LetterGlyph(letter, scratch);
  ByteMapDeslant(straight);
  // Straightening changes the width, so size and aspect are taken again, and a glyph that passed
  // before can fail now.
  if (!CheckSize(glyph, straight.width, straight.height, text_height)) return false;
  Rescale(glyph, straight);
  return true;
}

bool SignatureCoreBuild(SignatureGlyph& glyph, const Letter& letter) {
  const auto [width, height] = LetterGlyphSize(letter);
  ByteMap core;
  // Aspect and smallness are those of the whole glyph, while pixels and slant come from the core.
  // Without a text height, thin dashes and bars are refused here.
  if (!CheckSize(glyph, width, height) || !GlyphCoreExtract(letter, width, height, core)) {
    return false;
  }
  Rescale(glyph, core);
  return true;
}

}  // namespace dorvane
