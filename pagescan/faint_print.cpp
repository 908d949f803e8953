#include "pagescan/faint_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <iterator>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Dots and accents stand above a letter, full stops and commas at the foot of one before them. The
// letters are sorted by their left edges.
bool IsMark(const ShapeBox& piece, const std::vector<ShapeBox>& letters, int32_t text_height) {
  const int32_t bottom = piece.top + piece.height;
  auto letter =
      std::ranges::lower_bound(letters, piece.left - 2 * text_height, {}, &ShapeBox::left);
  for (; letter != letters.end() && letter->left < piece.left + piece.width; ++letter) {
    const int32_t gap = letter->top - bottom, foot = letter->top + letter->height;
    if (letter->left + letter->width > piece.left && gap >= -1 && 2 * gap < text_height) {
      return true;
    }
    if (letter->left < piece.left && piece.top > letter->top + letter->height / 2 &&
        piece.top < foot && 5 * (foot - bottom) <= text_height) {
      return true;
    }
  }
  return false;
}

// How many pieces there are for each letter. Whole letters have few beside them: hyphens and
// quotes. Where there is a picture made of dots, pieces tell nothing.
double PiecesPerLetter(const std::vector<ShapeBox>& shapes, int32_t text_height) {
  constexpr int32_t kSpeck = 2;  // pixels; clean print has some, too
  if (OutsidePictures(shapes).size() < shapes.size()) return 0;
  std::vector<ShapeBox> letters;
  std::ranges::copy_if(shapes, std::back_inserter(letters), [text_height](const ShapeBox& shape) {
    return 10 * shape.height >= 9 * text_height;
  });
  std::ranges::sort(letters, {}, &ShapeBox::left);
  const auto pieces = std::ranges::count_if(shapes, [&](const ShapeBox& shape) {
    const int32_t size = std::max(shape.width, shape.height);
    return size > kSpeck && 10 * size < 6 * text_height && !IsMark(shape, letters, text_height);
  });
  return static_cast<double>(pieces) / static_cast<double>(std::max<size_t>(letters.size(), 1));
}

// How much of the ink stands in strokes of 1 or 2 pixels. Dust is as thin, but weighs little beside
// letters.
double ShareOfThinStrokes(Pix* ink) {
  pixSetPadBits(ink, 0);
  const PixRows rows(ink);
  const int32_t words = pixGetWpl(ink);
  int64_t pixels = 0, thick = 0;
  for (int32_t y = 0; y < pixGetHeight(ink); ++y) {
    const uint32_t* const row = rows[y];
    for (int32_t i = 0; i < words; ++i) {
      if (row[i] == 0) continue;
      // With two pixels on each side.
      const uint64_t before = i > 0 ? row[i - 1] & 3 : 0;
      const uint64_t behind = i + 1 < words ? row[i + 1] >> 30 : 0;
      const uint64_t here = before << 34 | uint64_t{row[i]} << 2 | behind;
      const uint64_t within = here & here << 1 & here >> 1;  // a stroke of 3 or more
      const uint64_t of_thick = within | within << 1 | within >> 1;
      pixels += std::popcount(row[i]);
      thick += std::popcount(static_cast<uint32_t>(of_thick >> 2));
    }
  }
  return static_cast<double>(pixels - thick) / static_cast<double>(std::max<int64_t>(pixels, 1));
}

PixPointer Moved(Pix* ink, int x, int y) {
  PixPointer moved = Checked(pixCreateTemplate(ink));
  pixRasterop(moved.get(), x, y, pixGetWidth(ink), pixGetHeight(ink), PIX_SRC, ink, 0, 0);
  return moved;
}

constexpr std::pair<int, int> kSides[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

// Pixels that hang together with others by their corners at most.
PixPointer LonePixels(Pix* ink) {
  PixPointer lone = Checked(pixCopy(nullptr, ink));
  for (const auto& [x, y] : kSides) pixSubtract(lone.get(), lone.get(), Moved(ink, x, y).get());
  return lone;
}

// Those that have two of them or more beside them.
PixPointer PixelsBetween(Pix* lone) {
  const PixPointer beside = Checked(pixCreateTemplate(lone));
  PixPointer between = Checked(pixCreateTemplate(lone));
  for (const auto& [x, y] : kSides) {
    const PixPointer moved = Moved(lone, x, y);
    pixOr(between.get(), between.get(), Checked(pixAnd(nullptr, beside.get(), moved.get())).get());
    pixOr(beside.get(), beside.get(), moved.get());
  }
  return between;
}

}  // namespace

bool IsFaint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  constexpr double kManyPieces = 0.2, kManyThin = 0.06;
  return text_height > 0 &&
         PiecesPerLetter(WithoutLeaders(shapes, ink), text_height) > kManyPieces &&
         ShareOfThinStrokes(ink) > kManyThin;
}

bool JoinDottedStrokes(Pix* ink) {
  const PixPointer between = PixelsBetween(LonePixels(ink).get());
  pixOr(ink, ink, between.get());
  return CountPixels(between.get()) > 0;
}

void Thicken(Pix* ink) {
  const PixPointer thin = Checked(pixCopy(nullptr, ink));
  for (const auto& [x, y] : kSides) pixOr(ink, ink, Moved(thin.get(), x, y).get());
}

}  // namespace dorvane
