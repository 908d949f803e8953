#include "pagescan/dotted_panels.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <utility>

#include "pagescan/light_print.h"
#include "pagescan/panels.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

PixPointer FromAfar(Pix* grey, int32_t reach) {
  const PixPointer once = Checked(pixBlockconvGray(grey, nullptr, reach, reach));
  return Checked(pixBlockconvGray(once.get(), nullptr, reach, reach));
}

// The grey of the dots from afar. White letters would be hard to read on a paler one.
constexpr l_int32 kPalestGround = 212;
l_int32 GroundOf(Pix* smooth, const PixPart& area) {
  return GreyOfInk(smooth, area.mask.get(), 0.5f);
}

// The pixels that differ from the one before them in their row.
PixPointer ChangesIn(Pix* ink) {
  PixPointer changes = Checked(pixCreateTemplateNoInit(ink));
  const PixRows from(ink), to(changes.get());
  const int32_t words = pixGetWpl(ink);
  for (int32_t y = 0; y < pixGetHeight(ink); ++y) {
    const uint32_t* const row = from[y];
    uint32_t* const into = to[y];
    into[0] = row[0] ^ row[0] >> 1;
    for (int32_t i = 1; i < words; ++i) {
      into[i] = row[i] ^ (row[i] >> 1 | row[i - 1] << 31);
    }
  }
  return changes;
}

// Where ink and paper change so often that no print could stand there, with the letters among that.
// One pixel stands for a cell.
constexpr int32_t kPanelCell = 16;
PixPointer DottedCells(Pix* ink) {
  constexpr int32_t kLeast = 2, kLetter = 9;  // cells
  // All blocks of 4 x 4 pixels in a cell have a change.
  PixPointer cells = SolidCells(InkedCells(ChangesIn(ink).get()).get());
  cells = Opened(cells.get(), kLeast, kLeast);
  return Checked(pixCloseSafeBrick(nullptr, cells.get(), kLetter, kLetter));
}

constexpr int32_t kLowestLetter = 12;  // pixels; gaps between dots are lower

// The area of a scan in black and white with its dots run together, if that leaves out light print.
PixPointer SolidGround(const PixPart& area, Pix* ink) {
  constexpr int32_t kFinest = 1, kCoarsest = 4, kWhite = 255;
  constexpr l_int32 kDark = 128;  // the dots of paler grounds are too far apart for the finest
  const PixPointer grey = Checked(pixConvertTo8(ink, 0));
  for (int32_t reach = kFinest; reach <= kCoarsest; ++reach) {
    const PixPointer smooth = FromAfar(grey.get(), reach);
    const l_int32 ground = GroundOf(smooth.get(), area);
    if (ground > kPalestGround) return nullptr;
    if (reach == kFinest && ground > kDark) continue;
    const l_int32 middle = (ground + kWhite) / 2;
    PixPointer solid = DarkerThan(smooth.get(), middle);
    const PixPointer light = Checked(pixHolesByFilling(solid.get(), 4));
    if (LineHeightOfPrint(light.get(), CountPixels(solid.get()), kLowestLetter) > 0) return solid;
  }
  return nullptr;
}

// The same without its dots, if that leaves dark print.
PixPointer PrintWithoutDots(const PixPart& area, Pix* ink) {
  constexpr int32_t kLargestDot = 3;  // pixels
  PixPointer print = Checked(pixCopy(nullptr, ink));
  for (const ShapeBox& shape : ShapeBoxes(ink)) {
    if (std::max(shape.width, shape.height) <= kLargestDot) FillBox(print.get(), shape, 0);
  }
  const int64_t pixels = CountPixels(area.mask.get());
  return LineHeightOfPrint(print.get(), pixels, kLowestLetter) > 0 ? std::move(print) : nullptr;
}

}  // namespace

bool TurnLightPrintOnDots(const PixPart& area, Pix* grey) {
  constexpr int32_t kMargin = 24;  // pixels; shows what is around the area
  const int32_t left = std::max(area.left - kMargin, 0), top = std::max(area.top - kMargin, 0);
  const int32_t width = pixGetWidth(area.mask.get()), height = pixGetHeight(area.mask.get());
  const PixPointer part = Clipped(grey, left, top, area.left + width + kMargin - left,
                                  area.top + height + kMargin - top);
  const auto within_area = [&](Pix* smooth) {
    return Clipped(smooth, area.left - left, area.top - top, width, height);
  };
  // As little as it takes: thin letters run together.
  for (const int32_t reach : {1, 2, 3}) {
    PixPointer smooth = Checked(pixClone(part.get()));
    for (int32_t times = 1; times <= 2; ++times) {
      smooth = Checked(pixBlockconvGray(smooth.get(), nullptr, reach, reach));
      if (GroundOf(within_area(smooth.get()).get(), area) > kPalestGround) return false;
      const PixPointer turned = WithoutPanels(Checked(pixClone(smooth.get())), PanelPrint::kLight);
      if (turned.get() == smooth.get()) continue;
      pixCombineMaskedGeneral(grey, within_area(turned.get()).get(), area.mask.get(), area.left,
                              area.top);
      return true;
    }
  }
  return false;
}

void TellPrintFromDots(Pix* ink) {
  if (std::min(pixGetWidth(ink), pixGetHeight(ink)) < kPanelCell) return;
  const PixPointer cells = DottedCells(ink);
  for (const PixPart& shape : ConnectedShapes(cells.get(), 8)) {
    const PixPart area = Grown({Checked(pixExpandReplicate(shape.mask.get(), kPanelCell)),
                                shape.left * kPanelCell, shape.top * kPanelCell},
                               kPanelCell);
    const l_int32 width = pixGetWidth(area.mask.get()), height = pixGetHeight(area.mask.get());
    const PixPointer dots = Checked(pixCreate(width, height, 1));
    pixRasterop(dots.get(), 0, 0, width, height, PIX_SRC, ink, area.left, area.top);
    PixPointer clear = SolidGround(area, dots.get());
    if (!clear) clear = PrintWithoutDots(area, dots.get());
    if (!clear) continue;
    pixAnd(clear.get(), clear.get(), area.mask.get());
    pixRasterop(ink, area.left, area.top, width, height, PIX_NOT(PIX_SRC) & PIX_DST,
                area.mask.get(), 0, 0);
    pixRasterop(ink, area.left, area.top, width, height, PIX_SRC | PIX_DST, clear.get(), 0, 0);
  }
}

}  // namespace dorvane
