/*
 * Works on Leptonica's pictures where its own functions don't do: greys, ink of one bit, and the
 * connected shapes in it. Leptonica keeps the leftmost pixel in the highest bits of a word, while
 * the fast loops want bytes in their order in memory; so pictures are turned to that plain order,
 * worked on and turned back with TurnFromPlain. Shapes come out of ExtractShapes through a sink
 * and become masks with their places, or boxes only. Most results are new pictures, but some
 * functions change or return the one they are given.
 */
#include "pictures/pix_parts.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <new>
#include <numeric>
#include <span>
#include <utility>

#include "engine/runtime/median.h"
#include "ipcore/ip_components.h"
#include "ipcore/ip_memory.h"
#include "ipcore/ip_reduce.h"
#include "ipcore/ip_seed_fill.h"
#include "ipcore/ip_wide_loops.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

// Both ends of the run belong to it. A run from 30 to 33 sets the lowest two bits of the first
// word and the highest two of the second; one from 4 to 7 passes both masks in the same word,
// which leaves 0x0F000000.
void SetRun(IpRun run, uint32_t* row) {
  const int32_t first_word = run.first / 32, last_word = run.last / 32;
  for (int32_t word = first_word; word <= last_word; ++word) {
    uint32_t pixels = ~0u;
    if (word == first_word) pixels &= ~0u >> run.first % 32;
    if (word == last_word) pixels &= ~0u << (31 - run.last % 32);
    row[word] |= pixels;
  }
}

// The sink stops when there is no memory.
void ExtractShapes(Pix* ink, const IpCcRequest& request, IpComponentSink sink) {
  IpContext context;
  IpContextInit(&context, {});
  const IpStatus status =
      IpCcExtractImage(&context, pixGetData(ink), static_cast<uint32_t>(4 * pixGetWpl(ink)),
                       {0, pixGetWidth(ink) - 1}, request, sink);
  if (status != kIpOk) throw std::bad_alloc();
}

// The runs of a row lie between its entry in `rows` and the next one, so there is an entry more
// than rows. They count from the left of the whole picture, the mask from that of the shape. The
// request must have asked for runs.
PixPart PartOf(const IpFoundComponent& found) {
  PixPart part = {Checked(pixCreate(found.width, found.height, 1)), found.left, found.top};
  const PixRows rows(part.mask.get());
  for (int32_t y = 0; y < found.height; ++y) {
    const auto row = static_cast<size_t>(y);
    for (uint32_t i = found.rows[row]; i < found.rows[row + 1]; ++i) {
      SetRun({found.runs[i].first - found.left, found.runs[i].last - found.left}, rows[y]);
    }
  }
  return part;
}

void TurnAll(Pix* from, Pix* to) {
  const auto words = static_cast<size_t>(pixGetWpl(from)) * static_cast<size_t>(pixGetHeight(from));
  TurnWords(pixGetData(from), words, pixGetData(to));
}

// A word holds four pixels. With those below them they become two.
uint32_t MeansOfFour(uint32_t above, uint32_t below) {
  // Every other byte is set apart, so that each sum has 16 bits to itself: four pixels of 255 make
  // 1020. For 10, 20, 30, 40 above the same four, the sums are 60 and 140 and the means 15 and 35,
  // or 0x0F23. Fractions are dropped.
  const auto sums = [](uint32_t pixels) { return (pixels >> 8 & 0xFF00FF) + (pixels & 0xFF00FF); };
  const uint32_t mean = (sums(above) + sums(below)) >> 2 & 0xFF00FF;
  return (mean >> 8 | mean) & 0xFFFF;
}

IP_WIDE_LOOPS
void HalveRows(const uint32_t* above, const uint32_t* below, int32_t words, uint32_t* half) {
  for (int32_t i = 0; i < words; ++i) {
    // Two words of each row make one, the left two of its pixels in the upper half.
    half[i] = MeansOfFour(above[2 * i], below[2 * i]) << 16 |
              MeansOfFour(above[2 * i + 1], below[2 * i + 1]);
  }
}

// The sums of pixels below one another, from left to right, and once more at both ends.
IP_WIDE_LOOPS
void AddRows(const std::array<const uint8_t*, 3>& rows, size_t width, uint16_t* sums) {
  const auto [above, row, below] = rows;
  for (size_t x = 0; x < width; ++x) {
    sums[x + 1] = static_cast<uint16_t>(above[x] + row[x] + below[x]);
  }
  // The outermost pixels count as their own neighbours, so MeansOfNine needs no special case at
  // the edges.
  sums[0] = sums[1];
  sums[width + 1] = sums[width];
}

IP_WIDE_LOOPS
void MeansOfNine(const uint16_t* sums, size_t width, uint8_t* means) {
  // Multiplying and shifting replaces a division, which wide loops lack. With the 4 added before,
  // it rounds to the nearest: a sum of 13 gives 17 * 7282 >> 16 = 1, and 14 gives 18 * 7282 >> 16
  // = 2. It is exact up to the largest sum, 9 * 255 + 4.
  constexpr uint32_t kNinth = (1 << 16) / 9 + 1;
  for (size_t x = 0; x < width; ++x) {
    const auto nine = static_cast<uint16_t>(sums[x] + sums[x + 1] + sums[x + 2] + 4);
    means[x] = static_cast<uint8_t>(nine * kNinth >> 16);
  }
}

template <class Choose>
void ChooseIn(const TileRows& rows, size_t tile, std::vector<uint8_t>& columns, Choose choose) {
  // What the columns hold already takes part in the choice, so the caller has to fill them before
  // the first rows.
  uint8_t* const chosen = columns.data();
  const size_t width = columns.size();
  const uint8_t* row = rows.first;
  for (int32_t y = 0; y < rows.count; ++y, row += rows.to_next) {
    for (size_t x = 0; x < width; ++x) chosen[x] = choose(chosen[x], row[x]);
  }
  // Each round doubles how many columns to its right an entry speaks for: 1, 2, 4, and 8 after
  // three rounds. It goes on until that is at least `tile`, so a tile of 5 would cover 8 as well.
  // Going upwards, it reads chosen[x + half] before that is changed. Near the right end an entry
  // covers what columns there are.
  for (size_t half = 1; half < tile; half *= 2) {
    for (size_t x = 0; x + half < width; ++x) chosen[x] = choose(chosen[x], chosen[x + half]);
  }
}

uint32_t StrideOf(Pix* pix) {
  return static_cast<uint32_t>(4 * pixGetWpl(pix));
}

// In blocks of 2 x 2 that many pixels must be black, and then as many of these blocks.
PixPointer Cells(Pix* ink, int threshold) {
  // A cell is 4 x 4 pixels; up to three columns and rows that don't fill one are left out.
  const l_int32 width = pixGetWidth(ink) / 4, height = pixGetHeight(ink) / 4;
  PixPointer cells = Checked(pixCreate(width, height, 1));
  IpContext context;
  IpContextInit(&context, {});
  const IpStatus status =
      IpScaleXY(&context, {pixGetData(cells.get()), StrideOf(cells.get())}, width, height,
                {pixGetData(ink), StrideOf(ink)}, pixGetWidth(ink), threshold, threshold);
  if (status != kIpOk) throw std::bad_alloc();
  return cells;
}

}  // namespace

uint32_t* PixRow(Pix* pix, int32_t y) {
  // Widened first, or the product could overflow in a very large picture.
  return pixGetData(pix) + ptrdiff_t{y} * pixGetWpl(pix);
}

IP_WIDE_LOOPS
void ChooseInTiles(const TileRows& rows, size_t tile, std::vector<uint8_t>& columns,
                   Darker darker) {
  ChooseIn(rows, tile, columns, darker);
}

IP_WIDE_LOOPS
void ChooseInTiles(const TileRows& rows, size_t tile, std::vector<uint8_t>& columns,
                   Lighter lighter) {
  ChooseIn(rows, tile, columns, lighter);
}

IP_WIDE_LOOPS
void SetGreys(const uint8_t* colours, size_t pixels, uint8_t* greys) {
  for (size_t i = 0; i < pixels; ++i, colours += 3) {
    greys[i] = Brightness(colours[0], colours[1], colours[2]);
  }
}

void SetColours(const uint8_t* colours, size_t pixels, uint32_t* to) {
  for (size_t i = 0; i < pixels; ++i, colours += 3) {
    uint32_t colour;
    // Takes four bytes at once, so there must be one more to read behind the last pixel. Bytes 1,
    // 2, 3 and a foreign 9 become 0x01020300, as the mask clears what belongs to the next pixel.
    std::memcpy(&colour, colours, sizeof(colour));
    to[i] = __builtin_bswap32(colour) & ~uint32_t{UINT8_MAX};
  }
}

IP_WIDE_LOOPS
bool AreGreys(const uint8_t* colours, size_t pixels) {
  uint8_t others = 0;
  for (size_t i = 0; i < pixels; ++i, colours += 3) {
    // Differences are only gathered and looked at once at the end, as a loop that stops early
    // can't be made wide. No pixels at all count as grey.
    others |= static_cast<uint8_t>((colours[0] ^ colours[1]) | (colours[1] ^ colours[2]));
  }
  return others == 0;
}

IP_WIDE_LOOPS
void TakeGreys(const uint8_t* colours, size_t pixels, uint8_t* greys) {
  // Right only for rows that AreGreys accepts, as it takes the first of three equal bytes.
  for (size_t i = 0; i < pixels; ++i) greys[i] = colours[3 * i];
}

IP_WIDE_LOOPS
void AddGreys(const uint8_t* greys, size_t pixels, uint16_t* sums) {
  // The sums have 16 bits, which is enough for 257 rows of white; more could wrap.
  for (size_t i = 0; i < pixels; ++i) sums[i] = static_cast<uint16_t>(sums[i] + greys[i]);
}

PixPointer OnWhitePaper(PixPointer picture) {
  if (PixColormap* colormap = pixGetColormap(picture.get())) {
    l_int32 opaque = 1;
    pixcmapIsOpaque(colormap, &opaque);
    // Leaves a picture of 32 bits with alpha, which the loop below then puts on paper. One whose
    // colours are all opaque keeps its colormap.
    if (!opaque) picture = Checked(pixRemoveColormap(picture.get(), REMOVE_CMAP_WITH_ALPHA));
  }
  if (pixGetDepth(picture.get()) != 32 || pixGetSpp(picture.get()) != 4) return picture;
  const PixRows rows(picture.get());
  for (int32_t y = 0; y < pixGetHeight(picture.get()); ++y) {
    for (uint32_t& pixel : std::span(rows[y], static_cast<size_t>(pixGetWidth(picture.get())))) {
      uint32_t shown = 0;
      for (const int shift : {L_RED_SHIFT, L_GREEN_SHIFT, L_BLUE_SHIFT}) {
        // The lowest byte of a pixel is its alpha. It stays 0 in what is shown.
        shown |= OnPaper(UINT8_MAX, pixel >> shift & 255, pixel & 255) << shift;
      }
      pixel = shown;
    }
  }
  // The alpha has been used up. Were four channels still stated, another call would take those
  // zeros for full transparency and make the picture white.
  pixSetSpp(picture.get(), 3);
  return picture;
}

PixPointer Grey(PixPointer picture) {
  const int32_t depth = pixGetDepth(picture.get());
  // Already grey: the same picture goes back, not a copy.
  if (depth == 8 && pixGetColormap(picture.get()) == nullptr) return picture;
  if (depth != 32) return Checked(pixConvertTo8(picture.get(), 0));
  const int32_t width = pixGetWidth(picture.get()), height = pixGetHeight(picture.get());
  PixPointer grey = Checked(pixCreateNoInit(width, height, 8));
  pixCopyResolution(grey.get(), picture.get());
  const PixRows from(picture.get()), to(grey.get());
  for (int32_t y = 0; y < height; ++y) {
    const uint32_t* const colours = from[y];
    uint8_t* const greys = to.Plain(y);
    for (int32_t x = 0; x < width; ++x) {
      const uint32_t colour = colours[x];
      greys[x] = Brightness(colour >> 24, colour >> 16 & 255, colour >> 8 & 255);
    }
  }
  // The loop wrote bytes in plain order, and the padding of a picture made without initial values
  // is still undefined; this sets both right.
  TurnFromPlain(grey.get());
  return grey;
}

PixPointer HalfAsLarge(Pix* grey) {
  const int32_t width = pixGetWidth(grey) / 2, height = pixGetHeight(grey) / 2;
  PixPointer half = Checked(pixCreateNoInit(width, height, 8));
  const PixRows from(grey), to(half.get());
  // An odd last column or row is dropped. A grey row 10 wide has three words, its half 5 pixels in
  // two: one pair of words is whole, and the last pixel comes from the third word alone. Taking
  // that as a pair would read into the next row.
  const int32_t words = (width + 3) / 4, whole = pixGetWpl(grey) / 2;
  for (int32_t y = 0; y < height; ++y) {
    const uint32_t *above = from[2 * y], *below = from[2 * y + 1];
    HalveRows(above, below, whole, to[y]);
    if (whole < words) to[y][whole] = MeansOfFour(above[2 * whole], below[2 * whole]) << 16;
  }
  return half;
}

PixPointer SolidCells(Pix* ink) {
  // All four pixels in all four blocks, so a cell is black only when its 16 pixels are.
  return Cells(ink, 4);
}

PixPointer InkedCells(Pix* ink) {
  // A single black pixel is enough for a cell.
  return Cells(ink, 1);
}

bool HasInkAsLong(int32_t length, Pix* ink) {
  const PixRows rows(ink);
  bool is_there = false;
  for (int32_t y = 0; y < pixGetHeight(ink) && !is_there; ++y) {
    // The visitor goes through the whole row, so a shorter run after a long one must not reset the
    // answer.
    IpVisitRuns(rows[y], {0, pixGetWidth(ink) - 1}, true,
                [&](IpRun run) { is_there |= run.Length() >= length; });
  }
  return is_there;
}

PixPointer InkAround(Pix* seeds, Pix* ink) {
  // The fill looks beyond the pixels it works on, hence a white margin around both pictures, which
  // is cut off again at the end. Both must have the same size, as the width and height of the
  // first serve for both.
  const PixPointer reached = Checked(pixAddBorder(seeds, kIpMargin, 0));
  const PixPointer around = Checked(pixAddBorder(ink, kIpMargin, 0));
  const uint32_t stride = StrideOf(reached.get());
  const IpRows rows = {pixGetData(reached.get()), stride};
  uint32_t grown = 0;
  bool is_first = true;
  do {
    // Fills in place: what was reached is also what the next round starts from. One round may not
    // get around all bends of the ink, so it is repeated until nothing grows.
    IpSeedFill8(nullptr, rows, {rows.first, stride}, {pixGetData(around.get()), stride},
                pixGetWidth(reached.get()), pixGetHeight(reached.get()), is_first, &grown);
    is_first = false;
  } while (grown > 0);
  return Checked(pixRemoveBorder(reached.get(), kIpMargin));
}

PixPointer Smoothed(Pix* grey) {
  const PixPointer plain = PlainGrey(grey);
  PixPointer smooth = Checked(pixCreateTemplateNoInit(grey));
  const PixRows from(plain.get()), to(smooth.get());
  const auto width = static_cast<size_t>(pixGetWidth(grey));
  const int32_t last = pixGetHeight(grey) - 1;
  std::vector<uint16_t> sums(width + 2);
  for (int32_t y = 0; y <= last; ++y) {
    // At the top and the bottom the row itself stands in for the one that is missing: the first
    // mean is of rows 0, 0 and 1. The source is a copy, so rows that are done don't flow into
    // later means.
    AddRows({from.Plain(std::max(y - 1, 0)), from.Plain(y), from.Plain(std::min(y + 1, last))},
            width, sums.data());
    MeansOfNine(sums.data(), width, to.Plain(y));
  }
  TurnFromPlain(smooth.get());
  return smooth;
}

PixPointer PlainGrey(Pix* grey) {
  PixPointer plain = Checked(pixCreateTemplateNoInit(grey));
  TurnAll(grey, plain.get());
  return plain;
}

PixPointer PlainOfLast(PixPointer grey) {
  // Others who hold this picture expect Leptonica's order, so it is turned in place only when
  // nobody else does.
  if (pixGetRefcount(grey.get()) > 1) return PlainGrey(grey.get());
  TurnToPlain(grey.get());
  return grey;
}

IP_WIDE_LOOPS
void TurnWords(const uint32_t* words, size_t count, uint32_t* turned) {
  // Turning twice gives back the same word, so this serves both ways, and `turned` may be `words`
  // itself.
  for (size_t i = 0; i < count; ++i) turned[i] = __builtin_bswap32(words[i]);
}

void TurnToPlain(Pix* grey) {
  // Until it is turned back, Leptonica's own functions would find the pixels of each word in
  // reverse.
  TurnAll(grey, grey);
}

uint8_t* PlainRow(Pix* plain, int32_t y) {
  return reinterpret_cast<uint8_t*>(PixRow(plain, y));
}

IP_WIDE_LOOPS
void SetDarkBits(const uint8_t* row, int32_t width, uint8_t threshold, uint32_t* dark) {
  // Bits are added to those already there, so `dark` must begin as zeros where only this row is
  // wanted. A word is made of two halves of 16 pixels. Of a rest of 20, the first 16 go to the
  // upper half and the other 4 to the lower one.
  constexpr int32_t kHalf = 16, kWord = 2 * kHalf;
  for (; width >= kWord; width -= kWord, row += kWord) {
    *dark++ |= DarkBits(row, kHalf, threshold) << kHalf | DarkBits(row + kHalf, kHalf, threshold);
  }
  if (width > 0) *dark |= DarkBits(row, std::min(width, kHalf), threshold) << kHalf;
  if (width > kHalf) *dark |= DarkBits(row + kHalf, width - kHalf, threshold);
}

PixPointer DarkerThan(Pix* grey, int32_t threshold) {
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  PixPointer dark = Checked(pixCreate(width, height, 1));
  const PixRows from(grey), to(dark.get());
  // Each row is turned into this one buffer, so the grey picture stays unchanged and needs no
  // second one of its size.
  std::vector<uint32_t> words(static_cast<size_t>(pixGetWpl(grey)));
  const auto* const row = reinterpret_cast<const uint8_t*>(words.data());
  for (int32_t y = 0; y < height; ++y) {
    TurnWords(from[y], words.size(), words.data());
    // The threshold is cut to a byte, so it has to be from 0 to 255; 256 would become 0.
    SetDarkBits(row, width, static_cast<uint8_t>(threshold), to[y]);
  }
  return dark;
}

PixPointer Clipped(Pix* pix, int32_t left, int32_t top, int32_t width, int32_t height) {
  Box* box = boxCreate(left, top, width, height);
  Pix* const clipped = pixClipRectangle(pix, box, nullptr);
  // Destroyed before Checked looks at the result, so that the box is freed whatever came of it.
  // Leptonica cuts off what of the box lies outside, so the result may be smaller than asked for.
  boxDestroy(&box);
  return Checked(clipped);
}

void FillBox(Pix* pix, const ShapeBox& box, uint32_t value) {
  Box* area = boxCreate(box.left, box.top, box.width, box.height);
  pixSetInRectArbitrary(pix, area, value);
  boxDestroy(&area);
}

ShapeBox BoxOf(const PixPart& part) {
  return {part.left, part.top, pixGetWidth(part.mask.get()), pixGetHeight(part.mask.get())};
}

void TurnFromPlain(Pix* plain) {
  TurnToPlain(plain);
  // Only after turning, as Leptonica looks for the padding at the low end of its words. Cleared,
  // it can't disturb functions that work on whole words.
  pixSetPadBits(plain, 0);
}

PixPart Grown(const PixPart& part, int32_t by) {
  // The border makes room for what is added. A mask 10 wide at 40, grown by 3, becomes 16 wide at
  // 37; the brick of 7 reaches 3 pixels to each side.
  const PixPointer bordered = Checked(pixAddBorder(part.mask.get(), by, 0));
  return {Dilated(bordered.get(), 2 * by + 1, 2 * by + 1), part.left - by, part.top - by};
}

PixPart RingAround(const PixPart& part, int32_t width) {
  PixPart ring = Grown(part, width);
  // Clears the shape itself out of the grown mask, where it begins `width` pixels from the left
  // and the top.
  pixRasterop(ring.mask.get(), width, width, pixGetWidth(part.mask.get()),
              pixGetHeight(part.mask.get()), PIX_NOT(PIX_SRC) & PIX_DST, part.mask.get(), 0, 0);
  return ring;
}

PixPointer Within(const PixPart& part, Pix* ink) {
  // A copy, so the part keeps its own mask. The part should lie within the ink: Leptonica leaves
  // out what hangs over, and pixels there would stay set.
  PixPointer common = Checked(pixCopy(nullptr, part.mask.get()));
  pixRasterop(common.get(), 0, 0, pixGetWidth(common.get()), pixGetHeight(common.get()),
              PIX_SRC & PIX_DST, ink, part.left, part.top);
  return common;
}

std::vector<PixPart> ConnectedShapes(Pix* ink, int32_t connectivity, int32_t least_width,
                                     int32_t least_height) {
  struct Shape {
    int32_t first;  // pixel of the top row
    PixPart part;
  };
  std::vector<Shape> found;
  const auto add = [&found](const IpFoundComponent& component) {
    // No exception is to pass through the extraction, so a lack of memory is caught here and told
    // by the return value.
    try {
      found.push_back({component.runs[0].first, PartOf(component)});
      return IpNext::kGoOn;
    } catch (const std::bad_alloc&) {
      return IpNext::kStop;
    }
  };
  ExtractShapes(ink,
                {.row_count = pixGetHeight(ink),
                 .least_width = least_width,
                 .least_height = least_height,
                 .connectivity = connectivity == 4 ? IpConnectivity::kFour : IpConnectivity::kEight,
                 .with_runs = true},
                add);
  // From the top down and, in the same row, from the left by the first pixel there. No two shapes
  // share that pixel, so the order doesn't depend on how they were found. The left side of a box
  // wouldn't do, as shapes may lie within one another.
  std::ranges::sort(found, {},
                    [](const Shape& shape) { return std::pair(shape.part.top, shape.first); });
  std::vector<PixPart> shapes;
  for (Shape& shape : found) shapes.push_back(std::move(shape.part));
  return shapes;
}

std::vector<ShapeBox> ShapeBoxes(Pix* ink) {
  IpContext context;
  IpContextInit(&context, {});
  IpArray<ShapeBox> boxes(&context);
  const auto add = [&boxes](const IpFoundComponent& found) {
    const bool has_room = boxes.Add({found.left, found.top, found.width, found.height});
    return has_room ? IpNext::kGoOn : IpNext::kStop;
  };
  ExtractShapes(ink, {.row_count = pixGetHeight(ink)}, add);
  std::vector<ShapeBox> shapes(boxes.begin(), boxes.end());
  // The top fills the upper half of the number and the left side the lower, so one comparison
  // sorts by both: a box at row 2 and column 900 comes before one at row 3 and column 0.
  std::ranges::sort(shapes, {},
                    [](const ShapeBox& box) { return int64_t{box.top} << 32 | box.left; });
  return shapes;
}

void FillRows(Pix* ink) {
  const int32_t width = pixGetWidth(ink);
  for (int32_t y = 0; y < pixGetHeight(ink); ++y) {
    const l_uint32* const row = PixRow(ink, y);
    int32_t first = 0, end = width;
    while (first < end && !GET_DATA_BIT(row, first)) ++first;
    while (first < end && !GET_DATA_BIT(row, end - 1)) --end;
    // Everything between the outermost black pixels becomes black. In a white row `first` has met
    // `end`, and a width of 0 changes nothing.
    pixRasterop(ink, first, y, end - first, 1, PIX_SET, nullptr, 0, 0);
  }
}

int32_t UsualHeight(const std::vector<ShapeBox>& shapes) {
  if (shapes.empty()) return 0;
  std::vector<int32_t> heights;
  for (const ShapeBox& shape : shapes) heights.push_back(shape.height);
  return Median(heights);
}

int64_t CountPixels(Pix* ink) {
  const int32_t words = pixGetWidth(ink) / 32, rest = pixGetWidth(ink) % 32;
  int64_t pixels = 0;
  for (int32_t y = 0; y < pixGetHeight(ink); ++y) {
    const uint32_t* const row = PixRow(ink, y);
    for (int32_t i = 0; i < words; ++i) pixels += std::popcount(row[i]);
    // Pixels begin at the highest bit, so the shift drops the padding, which may hold anything. A
    // width of 40 has one full word and 8 pixels of the next, shifted by 24.
    if (rest > 0) pixels += std::popcount(row[words] >> (32 - rest));
  }
  return pixels;
}

float GreyUnder(Pix* grey, Pix* mask, int32_t left, int32_t top, float share) {
  // The mask's upper left corner stands at (left, top) of the grey picture and may be outside.
  // Only columns that both have are visited: with `left` at -3 they begin at the mask's column 3.
  // The rows are limited in the same way.
  const IpRun columns = {std::max(-left, 0),
                         std::min(pixGetWidth(mask), pixGetWidth(grey) - left) - 1};
  const int32_t end_row = std::min(pixGetHeight(mask), pixGetHeight(grey) - top);
  const PixRows greys(grey), rows(mask);
  std::array<int32_t, 256> counts = {};
  for (int32_t y = std::max(-top, 0); y < end_row && columns.first <= columns.last; ++y) {
    const uint32_t* const row = greys[top + y];
    IpVisitRuns(rows[y], columns, true, [&](IpRun run) {
      for (int32_t x = run.first; x <= run.last; ++x) ++counts[GET_DATA_BYTE(row, left + x)];
    });
  }
  const auto all = std::accumulate(counts.begin(), counts.end(), int64_t{0});
  const float darker = share * static_cast<float>(all);
  size_t grey_there = 0;
  int64_t up_to = 0;
  // Goes up the greys until the wanted share of pixels is reached, then adds how far into the last
  // grey it lies. With 10 pixels of 100, 10 of 200 and a share of 0.75, 15 are wanted; 10 are
  // below 200 and half of the next 10 are needed, so it gives 200.5.
  while (grey_there + 1 < counts.size() &&
         static_cast<float>(up_to + counts[grey_there]) < darker) {
    up_to += counts[grey_there++];
  }
  // At least 1, as no pixels at all would mean a division by zero; the result is then 0.
  const auto count = static_cast<float>(std::max(counts[grey_there], 1));
  return static_cast<float>(grey_there) + (darker - static_cast<float>(up_to)) / count;
}

int32_t GreyOfInk(Pix* grey, Pix* ink, float share) {
  // The fraction within a grey is dropped, which leaves the grey itself.
  return static_cast<int32_t>(GreyUnder(grey, ink, 0, 0, share));
}

}  // namespace dorvane
