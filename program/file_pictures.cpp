/*
 * Cuts parts out of a page's file, straightens them and codes them as JPEG. Part() has Read()
 * decode the page at the first call and keep it for later ones, then maps the corners to that
 * copy, takes the part upright, scales it to the size asked for and whitens the text in it.
 * Photographs() needs only the overview. A part with nothing on it comes back without a JPEG.
 */
#include "program/file_pictures.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <utility>

#include "pagescan/page_overview.h"
#include "pagescan/sheet.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Printed dots become the greys that they stand for. Flat pictures have no room for any.
PixPointer ShadesOfDots(Pix* grey) {
  constexpr l_int32 kAround = 2;  // pixels: they are about so far apart
  // The window is 2 * around + 1 pixels wide and has to fit: a picture 3 pixels high has room for
  // 1, so 3 by 3, and from 5 pixels on it is 5 by 5.
  const l_int32 room = (std::min(pixGetWidth(grey), pixGetHeight(grey)) - 1) / 2;
  const l_int32 around = std::min(kAround, room);
  return Checked(pixBlockconv(grey, around, around));
}

PixPointer Upright(const PictureCorners& corners, Pix* picture) {
  if (pixGetDepth(picture) == 8) return SeenFromAbove(picture, corners).picture;
  const auto plane = [&](l_int32 colour) {
    return SeenFromAbove(Checked(pixGetRGBComponent(picture, colour)).get(), corners).picture;
  };
  return Checked(
      pixCreateRGBImage(plane(COLOR_RED).get(), plane(COLOR_GREEN).get(), plane(COLOR_BLUE).get()));
}

// How many places of a picture, as a part of all, have such extremes of grey.
template <class Test>
double ShareOfPlaces(Pix* grey, l_int32 place, Test test) {
  const auto extremes = [&](l_int32 choice) {
    return Checked(pixScaleGrayMinMax(grey, place, place, choice));
  };
  // Each place becomes one pixel, once of its darkest and once of its lightest grey. With places
  // of 4, a width of 10 gives 2 columns, and the last 2 pixels don't count.
  const PixPointer darkest = extremes(L_CHOOSE_MIN), lightest = extremes(L_CHOOSE_MAX);
  const l_int32 width = pixGetWidth(darkest.get()), height = pixGetHeight(darkest.get());
  int64_t count = 0;
  for (l_int32 y = 0; y < height; ++y) {
    const uint32_t* const dark = PixRow(darkest.get(), y);
    const uint32_t* const light = PixRow(lightest.get(), y);
    for (l_int32 x = 0; x < width; ++x) {
      count += test(GET_DATA_BYTE(dark, x), GET_DATA_BYTE(light, x));
    }
  }
  return static_cast<double>(count) / std::max(width * height, 1);
}

// Whether many places are neither paper nor ink all over. Drawings have greys at edges alone.
bool HasShades(Pix* grey) {
  constexpr l_int32 kPlace = 4;  // pixels
  constexpr l_int32 kInk = 40, kPaper = 225;
  constexpr double kMany = 0.1;
  return std::min(pixGetWidth(grey), pixGetHeight(grey)) >= kPlace &&
         ShareOfPlaces(grey, kPlace, [](l_int32 darkest, l_int32 lightest) {
           return lightest < kPaper && darkest > kInk;
         }) > kMany;
}

// Paper without an edge, be it in uneven light, as where only the text was, which is cut out.
bool IsBlank(Pix* picture) {
  constexpr l_int32 kPlace = 4, kEdge = 24, kShadow = 100;
  constexpr double kSpecks = 0.005;
  const PixPointer grey = Grey(Checked(pixClone(picture)));
  const l_int32 place = std::min({kPlace, pixGetWidth(picture), pixGetHeight(picture)});
  // A place counts when its greys are 24 or more apart, or when all of it is darker than 100. A
  // part of 200 by 100 has 1250 places: 6 that count are still specks, 7 make a picture.
  return ShareOfPlaces(grey.get(), place, [](l_int32 darkest, l_int32 lightest) {
           return lightest - darkest >= kEdge || lightest < kShadow;
         }) < kSpecks;
}

std::vector<uint8_t> Jpeg(Pix* picture) {
  constexpr l_int32 kQuality = 80;
  l_uint8* data = nullptr;
  size_t size = 0;
  const bool is_coded = pixWriteMemJpeg(&data, &size, picture, kQuality, 0) == 0;
  std::vector<uint8_t> jpeg;
  if (is_coded) jpeg.assign(data, data + size);
  lept_free(data);
  return jpeg;
}

}  // namespace

FilePictures::FilePictures(const ImageFile& file, const HostPage& page, PixPointer overview)
    : file_(file), page_(page), overview_(std::move(overview)) {
  // Leptonica keeps this for the whole process, not for this object.
  setMsgSeverity(L_SEVERITY_NONE);  // the user is told what went wrong, once
}

void FilePictures::Read() {
  if (picture_ != nullptr) return;
  constexpr int64_t kMostCopied = 18'000'000;  // pixels in colour, of which some copies are made
  auto [pixels, times_smaller] = file_.ReadPicture(page_.GetPage());
  // Each turn halves both sides: 6000 by 8000 is 48 million pixels, and 3000 by 4000 passes, with
  // times_smaller doubled.
  while (pixGetDepth(pixels.get()) == 32 &&
         int64_t{pixGetWidth(pixels.get())} * pixGetHeight(pixels.get()) > kMostCopied) {
    pixels = Checked(pixScaleAreaMap2(pixels.get()));
    times_smaller *= 2;
  }
  times_smaller_ = times_smaller;
  PixPointer picture = OnWhitePaper(std::move(pixels));
  // Has to be asked before the conversion to 8 bits hides it. With a colormap the two values may
  // be any colours, so that isn't plain ink.
  is_ink_ = pixGetDepth(picture.get()) == 1 && pixGetColormap(picture.get()) == nullptr;
  if (is_ink_) {
    picture_ = Checked(pixConvert1To8(nullptr, picture.get(), UINT8_MAX, 0));
    return;
  }
  picture = Checked(pixRemoveColormap(picture.get(), REMOVE_CMAP_BASED_ON_SRC));
  if (pixGetDepth(picture.get()) != 32) picture = Grey(std::move(picture));
  picture_ = WithWhitePaper(picture.get());
}

std::vector<HostRect> FilePictures::Photographs(const PictureCorners& corners, HostPoint size) {
  std::vector<HostRect> photographs;
  for (const auto& [left, top, width, height] :
       PhotographsIn(overview_.get(), page_.CornersInFile(corners), size.x, size.y)) {
    photographs.push_back({left, top, left + width, top + height});
  }
  return photographs;
}

PagePicture FilePictures::Part(const PictureCorners& corners, HostPoint size,
                               std::span<const HostRect> text) {
  Read();
  PictureCorners place = page_.CornersInFile(corners);
  for (PicturePoint& corner : place) {
    corner = {corner.x / times_smaller_, corner.y / times_smaller_};
  }
  PixPointer part = Upright(place, picture_.get());
  if (is_ink_) {
    // The blurred copy replaces the part only if it has shades, so line drawings keep their sharp
    // edges.
    PixPointer shades = ShadesOfDots(part.get());
    if (HasShades(shades.get())) part = std::move(shades);
  }
  part = Checked(pixScaleToSize(part.get(), size.x, size.y));
  // The boxes are in pixels of the scaled part, so this comes after scaling, but before IsBlank(),
  // which mustn't see the text.
  for (const HostRect& rect : text) {
    Box* box = boxCreate(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
    pixSetInRect(part.get(), box);
    boxDestroy(&box);
  }
  if (IsBlank(part.get())) return {};
  return {.jpeg = Jpeg(part.get()), .is_colour = pixGetDepth(part.get()) == 32};
}

}  // namespace dorvane
