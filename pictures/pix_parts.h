// What Leptonica's images consist of: rows of pixels, areas, and connected shapes.
#ifndef DORVANE_PICTURES_PIX_PARTS_H_
#define DORVANE_PICTURES_PIX_PARTS_H_

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

uint32_t* PixRow(Pix* pix, int32_t y);  // for GET_DATA_BYTE() and its like

// The same for loops that would ask for a row at each pixel.
class PixRows {
 public:
  explicit PixRows(Pix* pix) : first_(PixRow(pix, 0)), words_(PixRow(pix, 1) - first_) {}
  uint32_t* operator[](int32_t y) const { return first_ + y * words_; }
  uint8_t* Plain(int32_t y) const { return reinterpret_cast<uint8_t*>((*this)[y]); }

 private:
  uint32_t* first_;
  ptrdiff_t words_;
};

constexpr struct Darker {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::min(a, b); }
} kDarker;
constexpr struct Lighter {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::max(a, b); }
} kLighter;

// Some rows that lie in the same tiles. Each tile's first column becomes what is preferred of all
// in it, and of what it was; the others are lost.
struct TileRows {
  const uint8_t* first;
  ptrdiff_t to_next;
  int32_t count;
};
void ChooseInTiles(const TileRows& rows, size_t tile, std::vector<uint8_t>& columns, Darker);
void ChooseInTiles(const TileRows& rows, size_t tile, std::vector<uint8_t>& columns, Lighter);

// The darkest or the lightest grey of each tile, row by row. Those at the right and lower edge may
// be cut off. Some rows of each tile tell enough with a longer step.
template <int32_t kTile, class Choose>
std::vector<uint8_t> ChosenOfTiles(const PixRows& greys, int32_t width, int32_t height,
                                   Choose choose, int32_t step = 1) {
  static_assert(std::has_single_bit(uint32_t{kTile}));
  std::vector<uint8_t> tiles, columns;
  for (int32_t top = 0; top < height; top += kTile) {
    const uint8_t* const first = greys.Plain(top);
    columns.assign(first, first + width);
    const int32_t rows = (std::min(kTile, height - top) + step - 1) / step;
    ChooseInTiles({first, step * (greys.Plain(1) - greys.Plain(0)), rows}, kTile, columns, choose);
    for (size_t x = 0; x < columns.size(); x += kTile) tiles.push_back(columns[x]);
  }
  return tiles;
}

// What becomes of a file's colours. Grey takes less time and memory where it can be had row by row.
enum class Colours { kKeep, kMayBecomeGrey };

// How bright a colour looks.
inline uint8_t Brightness(uint32_t red, uint32_t green, uint32_t blue) {
  return static_cast<uint8_t>((3 * red + 5 * green + 2 * blue + 5) / 10);
}

// What is to be seen of a colour that isn't opaque, on paper of this grey.
inline uint32_t OnPaper(uint8_t paper, uint32_t colour, uint32_t opacity) {
  if (opacity == UINT8_MAX) return colour;  // as most are
  const float share = static_cast<float>(opacity) / UINT8_MAX;
  return static_cast<uint32_t>((1.0 - share) * paper + share * static_cast<float>(colour));
}

// Those of pixels that have a byte for each colour.
void SetGreys(const uint8_t* colours, size_t pixels, uint8_t* greys);
void SetColours(const uint8_t* colours, size_t pixels, uint32_t* to);  // reads a byte behind them
bool AreGreys(const uint8_t* colours, size_t pixels);  // as many programs write them
void TakeGreys(const uint8_t* colours, size_t pixels, uint8_t* greys);  // of pixels without colour

void AddGreys(const uint8_t* greys, size_t pixels, uint16_t* sums);  // to those of each pixel

// What is transparent shows white paper.
PixPointer OnWhitePaper(PixPointer picture);

// A picture of any depth in grey.
PixPointer Grey(PixPointer picture);

// Half as wide and high, each pixel the mean of four.
PixPointer HalfAsLarge(Pix* grey);

// Each pixel the mean of the 3 x 3 around it.
PixPointer Smoothed(Pix* grey);

// Each pixel stands for 4 x 4, and is black where all of them are, or any of them is.
PixPointer SolidCells(Pix* ink);
PixPointer InkedCells(Pix* ink);

// Whether so many black pixels stand side by side anywhere, which is soon told.
bool HasInkAsLong(int32_t length, Pix* ink);

// The ink that is connected with a seed, by pixels that touch at sides or corners.
PixPointer InkAround(Pix* seeds, Pix* ink);

// A grey image whose pixels lie in memory from left to right, which Leptonica's don't: many of them
// can be worked on at once.
PixPointer PlainGrey(Pix* grey);
// Most of what a copy takes is fresh memory, so there's none unless others have the picture, too.
PixPointer PlainOfLast(PixPointer grey);
uint8_t* PlainRow(Pix* plain, int32_t y);
void TurnToPlain(Pix* grey);
void TurnWords(const uint32_t* words, size_t count, uint32_t* turned);  // either way, of any rows
void TurnFromPlain(Pix* plain);                                         // as Leptonica has it

// Which of 16 or fewer pixels of a plain row are darker than a grey; the first is the highest bit.
inline uint32_t DarkBits(const uint8_t* row, int32_t pixels, uint8_t threshold) {
  using Greys = uint8_t __attribute__((vector_size(16)));
  Greys greys = ~Greys();
  std::memcpy(&greys, row, static_cast<size_t>(pixels));
  const auto is_dark = greys < threshold;
#ifdef __SSE2__
  using Mask = char __attribute__((vector_size(16)));
  const auto last_first = __builtin_shufflevector(is_dark, is_dark, 15, 14, 13, 12, 11, 10, 9, 8, 7,
                                                  6, 5, 4, 3, 2, 1, 0);
  return static_cast<uint32_t>(__builtin_ia32_pmovmskb128(reinterpret_cast<Mask>(last_first)));
#else
  uint32_t bits = 0;
  for (int32_t x = 0; x < 16; ++x) bits = bits << 1 | (is_dark[x] != 0);
  return bits;
#endif
}

// Blackens those of a row of 1 bit a pixel whose grey in a plain row is darker.
void SetDarkBits(const uint8_t* row, int32_t width, uint8_t threshold, uint32_t* dark);

// The pixels of a picture that are darker than a grey, with 1 bit a pixel.
PixPointer DarkerThan(Pix* grey, int32_t threshold);

// The area as an image of its own, without what lies beyond the edges.
PixPointer Clipped(Pix* pix, int32_t left, int32_t top, int32_t width, int32_t height);

// Some pixels of an image: the black ones of a mask that lies on it.
struct PixPart {
  PixPointer mask;
  int32_t left, top;
};

// With the pixels around it, so many to each side. The mask grows as well.
PixPart Grown(const PixPart& part, int32_t by);
PixPart RingAround(const PixPart& part, int32_t width);  // only the pixels that growing adds

// Those of its pixels that are black in the ink, too.
PixPointer Within(const PixPart& part, Pix* ink);

// The shapes of an image of 1 bit a pixel, whose pixels touch at 4 or at all 8 sides and corners,
// from the top down. Smaller ones are left out.
std::vector<PixPart> ConnectedShapes(Pix* ink, int32_t connectivity, int32_t least_width = 1,
                                     int32_t least_height = 1);

// The rectangles around the shapes whose pixels touch at sides or corners, from the top down. They
// are those of pixConnCompBB(), in a third of its time, and in less where much is black.
struct ShapeBox {
  int32_t Right() const { return left + width; }  // behind it
  int32_t Bottom() const { return top + height; }

  int32_t left, top, width, height;
};
std::vector<ShapeBox> ShapeBoxes(Pix* ink);

ShapeBox BoxOf(const PixPart& part);

// All of its pixels get one value.
void FillBox(Pix* pix, const ShapeBox& box, uint32_t value);

// Adds what stands between two black pixels of a row.
void FillRows(Pix* ink);

int32_t UsualHeight(const std::vector<ShapeBox>& shapes);  // 0 when there are none

int64_t CountPixels(Pix* ink);  // the black ones

// That grey which this share of the pixels under a mask falls short of. The mask lies at this place
// of the picture.
float GreyUnder(Pix* grey, Pix* mask, int32_t left, int32_t top, float share);

// How dark a grey image is where the ink is: this share of its pixels is darker.
int32_t GreyOfInk(Pix* grey, Pix* ink, float share);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PIX_PARTS_H_
