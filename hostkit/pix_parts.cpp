/*
 * Wraps Leptonica's pictures for the other steps: access to rows, conversion to grey, cutting out
 * and growing parts, finding connected shapes and measuring ink. Results are owned by smart
 * pointers or are plain values, so callers free nothing by hand. Greys come in two byte orders,
 * Leptonica's own, reversed within each word on little-endian machines, and a plain one with
 * pixels in the order of their addresses; a picture must be read in the order it has.
 */
#include "hostkit/pix_parts.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <memory>
#include <new>
#include <utility>

#include "ipcore/ip_components.h"
#include "ipcore/ip_memory.h"

namespace dorvane {
namespace {

struct BoxaDeleter {
  // Leptonica wants the address of the pointer to clear it, and gets that of the parameter.
  void operator()(Boxa* boxes) const { boxaDestroy(&boxes); }
};
struct PixaDeleter {
  void operator()(Pixa* shapes) const { pixaDestroy(&shapes); }
};

}  // namespace

uint32_t* PixRow(Pix* pix, int32_t y) {
  // pixGetWpl() counts 32-bit words, not bytes. The wider type keeps the product from overflowing
  // on large pictures.
  return pixGetData(pix) + ptrdiff_t{y} * pixGetWpl(pix);
}

PixPointer Grey(Pix* picture) {
  if (pixGetDepth(picture) != 32) return Checked(pixConvertTo8(picture, 0));
  PixPointer grey = Checked(pixCreateNoInit(pixGetWidth(picture), pixGetHeight(picture), 8));
  pixCopyResolution(grey.get(), picture);
  const PixRows from(picture), to(grey.get());
  for (int32_t y = 0; y < pixGetHeight(picture); ++y) {
    const uint32_t* const colours = from[y];
    uint8_t* const greys = to.Plain(y);
    for (int32_t x = 0, width = pixGetWidth(picture); x < width; ++x) {
      const uint32_t colour = colours[x];
      const uint32_t red = colour >> 24, green = colour >> 16 & 255, blue = colour >> 8 & 255;
      // The weights add up to 10, and the 5 rounds: pure red gives (765 + 5) / 10 = 77, and white
      // stays 255.
      greys[x] = static_cast<uint8_t>((3 * red + 5 * green + 2 * blue + 5) / 10);
    }
  }
  // The greys were written in plain order; Leptonica's functions need them swapped.
  pixEndianByteSwap(grey.get());
  // The picture was created without clearing, so the bytes right of its last column hold anything
  // until now.
  pixSetPadBits(grey.get(), 0);
  return grey;
}

// A swapped copy for PlainRow(); `grey` itself stays as it is.
PixPointer PlainGrey(Pix* grey) {
  return Checked(pixEndianByteSwapNew(grey));
}

uint8_t* PlainRow(Pix* plain, int32_t y) {
  return reinterpret_cast<uint8_t*>(PixRow(plain, y));
}

PixPointer Clipped(Pix* pix, int32_t left, int32_t top, int32_t width, int32_t height) {
  Box* box = boxCreate(left, top, width, height);
  Pix* const clipped = pixClipRectangle(pix, box, nullptr);
  // Freed before Checked(), which may leave by an exception.
  boxDestroy(&box);
  return Checked(clipped);
}

PixPart Grown(const PixPart& part, int32_t by) {
  // The border gives the shape room to grow. With `by` 2, a 10 x 10 mask at (30, 40) becomes 14 x
  // 14 at (28, 38); near an edge, left and top may be negative.
  const PixPointer bordered = Checked(pixAddBorder(part.mask.get(), by, 0));
  return {Checked(pixDilateBrick(nullptr, bordered.get(), 2 * by + 1, 2 * by + 1)), part.left - by,
          part.top - by};
}

std::vector<PixPart> ConnectedShapes(Pix* ink, int32_t connectivity) {
  Pixa* found = nullptr;
  const std::unique_ptr<Boxa, BoxaDeleter> boxes(pixConnComp(ink, &found, connectivity));
  // Both results get their owners before the check, so that one is freed if the other is missing.
  const std::unique_ptr<Pixa, PixaDeleter> all(found);
  if (!boxes || !all) throw std::bad_alloc();
  std::vector<PixPart> shapes(static_cast<size_t>(pixaGetCount(found)));
  l_int32 i = 0;
  for (auto& [mask, left, top] : shapes) {
    boxaGetBoxGeometry(boxes.get(), i, &left, &top, nullptr, nullptr);
    // A clone shares the pixels and keeps them alive when `all` goes.
    mask = Checked(pixaGetPix(found, i++, L_CLONE));
  }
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
  const IpStatus status =
      IpCcExtractImage(&context, pixGetData(ink), static_cast<uint32_t>(4 * pixGetWpl(ink)),
                       {0, pixGetWidth(ink) - 1}, {.row_count = pixGetHeight(ink)}, add);
  if (status != kIpOk) throw std::bad_alloc();
  std::vector<ShapeBox> shapes(boxes.begin(), boxes.end());
  // From top to bottom, and from left to right among those with the same top.
  std::ranges::sort(shapes, {}, [](const ShapeBox& box) { return std::pair(box.top, box.left); });
  return shapes;
}

int64_t CountPixels(Pix* ink) {
  l_int32 pixels = 0;
  pixCountPixels(ink, &pixels, nullptr);
  return pixels;
}

int32_t GreyOfInk(Pix* grey, Pix* ink, float share) {
  l_float32 value = 0;
  // Only greys under the ink count, from the darkest at share 0 to the lightest at 1; 0.5 gives
  // their median.
  pixGetRankValueMasked(grey, ink, 0, 0, 1, share, &value, nullptr);
  return static_cast<int32_t>(value);
}

}  // namespace dorvane
