/*
 * Turns a picture of any depth into a 1-bit page image with its resolution. Grey and coloured
 * pictures are flattened to 8 bits, seen from above if a sheet is found, and cleaned as greys
 * before ink is taken from them; plain 1-bit ones are cleaned as ink. Both are then turned if
 * steep, measured, and scaled to the resolution that their print asks for. Ink and shape boxes
 * describe the current picture, so they are made again after a step that changes it, as long as
 * they are still needed.
 */
#include "hostkit/page_scan.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>

#include "hostkit/creases.h"
#include "hostkit/dot_grid.h"
#include "hostkit/dot_screen.h"
#include "hostkit/dotted_panels.h"
#include "hostkit/even_light.h"
#include "hostkit/faint_print.h"
#include "hostkit/ink.h"
#include "hostkit/light_print.h"
#include "hostkit/page_resolution.h"
#include "hostkit/pale_print.h"
#include "hostkit/pale_rules.h"
#include "hostkit/panels.h"
#include "hostkit/print_size.h"
#include "hostkit/scaling.h"
#include "hostkit/sheet.h"
#include "hostkit/specks.h"
#include "hostkit/steep_page.h"

namespace dorvane {
namespace {

// With a colormap the two values may be any colours, so such a picture goes the way of the grey
// ones.
bool IsPlainOneBit(Pix* picture) {
  return pixGetDepth(picture) == 1 && pixGetColormap(picture) == nullptr;
}

// What is transparent shows white paper.
PixPointer OnWhitePaper(PixPointer picture) {
  if (PixColormap* colormap = pixGetColormap(picture.get())) {
    l_int32 opaque = 1;
    pixcmapIsOpaque(colormap, &opaque);
    // This puts the transparency into a fourth channel, which the next step blends with white.
    if (!opaque) picture = Checked(pixRemoveColormap(picture.get(), REMOVE_CMAP_WITH_ALPHA));
  }
  if (pixGetDepth(picture.get()) == 32 && pixGetSpp(picture.get()) == 4) {
    picture = Checked(pixAlphaBlendUniform(picture.get(), 0xFFFFFF00));
  }
  return picture;
}

void RefuseLongSides(Pix* picture) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  if (std::max(width, height) <= kLongestPageSide) return;
  throw std::runtime_error("is " + std::to_string(width) + " x " + std::to_string(height) +
                           " pixels; a page has at most " + std::to_string(kLongestPageSide) +
                           " a side");
}

// Goes on with what the page's picture became.
void Replace(PixPointer* picture, MovedPicture by, PageScan* scan) {
  std::optional<PlaceInFile>& place = scan->place;
  // Before the first change the picture still has its size in the file, so this must come before
  // it is overwritten.
  if (!place) place = {{}, pixGetWidth(picture->get()), pixGetHeight(picture->get())};
  // Maps are chained from the new picture back: first to the former one, then by all earlier
  // changes to the file.
  place->to_file = by.to_former.Then(place->to_file);
  *picture = std::move(by.picture);
}

void CopyBits(Pix* ink, PageScan* scan) {
  // Whole words are copied, so what lies right of the last pixel goes along and must be 0.
  pixSetPadBits(ink, 0);
  const size_t words_per_row = static_cast<size_t>(pixGetWpl(ink));
  scan->info.width = pixGetWidth(ink);
  scan->info.height = pixGetHeight(ink);
  scan->info.row_bytes = static_cast<int32_t>(4 * words_per_row);
  scan->info.bits_per_pixel = 1;
  scan->bits.resize(4 * words_per_row * static_cast<size_t>(scan->info.height));
  const l_uint32* words = pixGetData(ink);
  for (size_t i = 0; i < scan->bits.size(); i += 4, ++words) {
    // Leptonica keeps the leftmost pixel in the highest bit of a word, which a little-endian
    // machine stores last. Swapped, 0x80000000 lies in memory as 80 00 00 00, with the first pixel
    // in the first byte.
    const uint32_t first_pixel_first = __builtin_bswap32(*words);
    std::memcpy(&scan->bits[i], &first_pixel_first, 4);
  }
}

// A picture of 8 bits a pixel as a page of dark print on evenly lit paper.
PixPointer DarkPrintOnPaper(PixPointer picture) {
  picture = WithoutDots(WellExposed(std::move(picture)));
  // The steps from here on look for dark print, so light print has to be inverted first.
  if (IsLightOnDark(picture.get())) {
    picture = Checked(pixInvert(nullptr, picture.get()));
    TurnBackBoxes(picture.get());
  }
  RemovePaleRules(picture.get());
  PaperLight light = LightOf(picture.get());
  const bool has_shadows = light.is_uneven;
  // A panel is told by its grey, which means nothing in the shade.
  if (has_shadows) picture = EvenlyLit(picture.get(), light);
  // Kept to compare addresses only: the picture may be gone after the next line, so this must not
  // be read.
  const Pix* const with_panels = picture.get();
  picture = WithoutPanels(std::move(picture));
  // The light measured above holds only for an unchanged picture. One with shadows was lit evenly
  // meanwhile, and one without its panels is a new picture.
  if (has_shadows || picture.get() != with_panels) light = LightOf(picture.get());
  picture = EvenlyLit(picture.get(), light);
  // Grain that was lit up is as dark as pale print.
  if (!has_shadows) SettlePalePrint(picture.get());
  return picture;
}

// For scans in black and white, whose ink is all there is.
PrintSizes CleanAndMeasure(std::vector<ShapeBox>& shapes, Pix* ink) {
  const bool had_dots = RemoveDotGrids(shapes, ink);
  RemoveDust(shapes, ink);
  const PrintSizes print = MeasurePrint(shapes, ink);
  // Thickened print has other sizes, so it is boxed and measured again.
  if (had_dots || !ThickenFaintPrint(shapes, print.text, ink)) return print;
  return MeasurePrint(ShapeBoxes(ink), ink);
}

}  // namespace

PageScan MakePageScan(PixPointer picture) {
  constexpr double kLevel = 0.35 * kDegree;
  constexpr double kSteep = 12.5 * kDegree;  // the engine levels what slopes less
  RefuseLongSides(picture.get());
  // Read first, as the pictures made from this one need not carry it along.
  const Resolution stated = {pixGetXRes(picture.get()), pixGetYRes(picture.get())};
  const bool is_grey = !IsPlainOneBit(picture.get());
  PageScan scan;
  if (is_grey) {
    picture = Checked(pixConvertTo8(OnWhitePaper(std::move(picture)).get(), 0));
    if (const std::optional<PictureCorners> corners = FindSheet(picture.get())) {
      Replace(&picture, SeenFromAbove(picture.get(), *corners), &scan);
    }
    picture = DarkPrintOnPaper(std::move(picture));
  } else {
    JoinDotsAroundLightPrint(picture.get());
  }
  // For 1-bit pictures this is a second reference to the same pixels: what cleans the ink cleans
  // the picture too, and is still gone when ink is taken again after scaling. For grey ones the
  // ink is a picture of its own.
  const auto to_ink = [](Pix* pix) {
    return IsPlainOneBit(pix) ? Checked(pixClone(pix)) : Ink(pix);
  };
  PixPointer ink = to_ink(picture.get());

  std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  if (is_grey && RemoveCreases(shapes, ink.get(), picture.get())) {
    ink = to_ink(picture.get());
    shapes = ShapeBoxes(ink.get());
  }
  // With different resolutions across and down, a slope in pixels isn't the slope on paper. Then
  // no direction is sought, the page isn't turned, and is_level and has_rows stay false.
  const std::optional<LineDirection> lines =
      stated.x == stated.y ? DirectionOfLines(shapes) : std::nullopt;
  scan.is_level = lines && std::abs(lines->slope) < kLevel;
  scan.has_rows = lines && lines->are_upright;
  const int32_t width = pixGetWidth(ink.get()), height = pixGetHeight(ink.get());
  SheetSize sheet = {width, height};
  // No side of a turned picture is longer than the diagonal before: 3000 x 4000 gives at most
  // 5000. So turning can't make a page too long.
  if (lines && std::abs(lines->slope) > kSteep && std::hypot(width, height) < kLongestPageSide) {
    // Turning adds empty corners, so the size of the sheet is taken before it.
    sheet = SheetWithin(picture.get(), lines->slope);
    Replace(&picture, Turned(picture.get(), lines->slope), &scan);
    ink = to_ink(picture.get());
    shapes = ShapeBoxes(ink.get());
  }
  const PrintSizes print =
      is_grey ? MeasurePrint(shapes, ink.get()) : CleanAndMeasure(shapes, ink.get());
  if (is_grey) RemoveSpecks(shapes, print.text, ink.get(), picture.get());

  const Resolution resolution =
      PlausibleResolution(stated, print, SheetResolution(sheet.width, sheet.height), is_grey);
  Resolution even = EvenedResolution(resolution);
  if (is_grey) even = RoomyResolution(even, pixGetWidth(ink.get()), pixGetHeight(ink.get()));
  // A resolution of 150 where the paper has 300 gives 0.5: the paper's print is half as large.
  scan.size_on_paper = 1.0 * std::max(resolution.x, resolution.y) /
                       PaperResolution(stated, resolution, sheet.width, sheet.height);
  if (even != resolution) {
    scan.x_scale = 1.0 * even.x / resolution.x;
    scan.y_scale = 1.0 * even.y / resolution.y;
    picture = Scaled(std::move(picture), scan.x_scale, scan.y_scale);
    // Scaling up can make a page too long that passed the first check.
    RefuseLongSides(picture.get());
    ink = to_ink(picture.get());
  }
  // The text was measured before scaling, hence the factor.
  if (!is_grey) TurnLightPrint(ink.get(), print.text * scan.y_scale);
  CopyBits(ink.get(), &scan);
  scan.info.x_resolution = even.x;
  scan.info.y_resolution = even.y;
  return scan;
}

}  // namespace dorvane
