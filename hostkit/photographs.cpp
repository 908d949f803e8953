/*
 * Finds photographs on a small grey copy of a page. OverviewOf() makes that copy, a third as wide
 * and high; FindPhotographs() later straightens the part between four corners and looks there for
 * large areas that have no paper and many greys. Sizes pass through three units, pixels of the
 * page, pixels of the overview and places of 4 x 4 of those, and are multiplied back on the way
 * out.
 */
#include "hostkit/photographs.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

#include "hostkit/even_light.h"
#include "hostkit/pix_parts.h"
#include "hostkit/sheet.h"

namespace dorvane {
namespace {

constexpr int32_t kSmaller = 3;    // an overview than its picture: then printed dots are greys
constexpr int32_t kPlace = 4;      // pixels of an overview
constexpr int32_t kSmallest = 12;  // places

// Sorts the greys into 16 bins of 16 and asks for five that each hold more than 3% of the pixels:
// of 100 x 100 pixels, more than 300 each.
bool HasManyGreys(Pix* grey) {
  constexpr l_int32 kStep = 16, kFewest = 5;
  constexpr double kShare = 0.03;  // of the picture that a grey takes
  std::array<int32_t, 256 / kStep> counts = {};
  const l_int32 width = pixGetWidth(grey), height = pixGetHeight(grey);
  for (l_int32 y = 0; y < height; ++y) {
    const uint32_t* const row = PixRow(grey, y);
    for (l_int32 x = 0; x < width; ++x) ++counts[GET_DATA_BYTE(row, x) / kStep];
  }
  return std::ranges::count_if(
             counts, [=](int32_t count) { return count > kShare * width * height; }) >= kFewest;
}

// Areas without any paper that have many greys. Between the letters and lines of text is paper, and
// panels have one grey.
std::vector<ShapeBox> AreasWithShades(Pix* grey) {
  constexpr l_int32 kPaper = 225;
  constexpr l_int32 kLine = 3, kGap = 5;  // places: more than a line of text has, or a light spot
  // A place is as light as its lightest pixel, so a single pixel of paper keeps it from being
  // covered.
  const PixPointer lightest = Checked(pixScaleGrayMinMax(grey, kPlace, kPlace, L_CHOOSE_MAX));
  PixPointer covered = Checked(pixThresholdToBinary(lightest.get(), kPaper));
  // Opening comes first and drops what is less than 3 places thick. If gaps were closed before,
  // lines of text could grow together into an area.
  covered = Checked(pixOpenBrick(nullptr, covered.get(), kLine, kLine));
  covered = Checked(pixCloseSafeBrick(nullptr, covered.get(), kGap, kGap));
  std::vector<ShapeBox> photographs;
  for (const ShapeBox& box : ShapeBoxes(covered.get())) {
    // 12 places are 48 pixels of the overview, or 144 of the page.
    if (std::min(box.width, box.height) < kSmallest) continue;
    const PixPointer part = Clipped(lightest.get(), box.left, box.top, box.width, box.height);
    if (!HasManyGreys(part.get())) continue;
    photographs.push_back(
        {kPlace * box.left, kPlace * box.top, kPlace * box.width, kPlace * box.height});
  }
  return photographs;
}

}  // namespace

PixPointer OverviewOf(Pix* picture) {
  const int32_t width = pixGetWidth(picture) / kSmaller, height = pixGetHeight(picture) / kSmaller;
  if (std::min(width, height) < kSmallest) return nullptr;
  const bool is_ink = pixGetDepth(picture) == 1;
  // Ink becomes black on white, so that scaling can mix its dots into greys.
  const PixPointer grey =
      is_ink ? Checked(pixConvert1To8(nullptr, picture, UINT8_MAX, 0)) : WithWhitePaper(picture);
  PixPointer overview = Checked(pixScaleToSize(grey.get(), width, height));
  // Averaging over 3 x 3 pixels smooths what is left of the dots.
  return is_ink ? Checked(pixBlockconv(overview.get(), 1, 1)) : std::move(overview);
}

std::vector<HostRect> FindPhotographs(Pix* overview, const PictureCorners& corners,
                                      HostPoint size) {
  const int32_t width = size.x / kSmaller, height = size.y / kSmaller;
  // Null is what OverviewOf() gives for tiny pictures. A part with a side below 144 can't hold the
  // smallest area either.
  if (overview == nullptr || std::min(width, height) < kSmallest * kPlace) return {};
  PictureCorners small = corners;
  for (PicturePoint& corner : small) corner = {corner.x / kSmaller, corner.y / kSmaller};
  const PixPointer seen = SeenFromAbove(overview, small).picture;
  // Brought to exactly a third of `size`, so that boxes times 3 are in its pixels.
  const PixPointer page = Checked(pixScaleToSize(seen.get(), width, height));
  std::vector<HostRect> photographs;
  for (const ShapeBox& box : AreasWithShades(page.get())) {
    // HostRect takes right and bottom edges, not width and height: left 40 and width 50 become 120
    // and 270.
    photographs.push_back({kSmaller * box.left, kSmaller * box.top,
                           kSmaller * (box.left + box.width), kSmaller * (box.top + box.height)});
  }
  return photographs;
}

}  // namespace dorvane
