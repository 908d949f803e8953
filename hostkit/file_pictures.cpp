/*
 * Cuts pictures out of a page's file and finds the photographs on it. Both public methods first
 * call Read, which loads the page once and keeps it as 8-bit grey or 32-bit colour on white paper.
 * They then take corners of the page into the file's pixels, straighten the area between them and
 * scale it to the size asked for. Scans of pure ink get special care, since their greys exist only
 * as patterns of dots.
 */
#include "hostkit/file_pictures.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <utility>

#include "hostkit/photographs.h"
#include "hostkit/pix_parts.h"
#include "hostkit/sheet.h"

namespace dorvane {
namespace {

constexpr l_int32 kWhite = 255;

// Printed dots become the greys that they stand for.
PixPointer ShadesOfDots(Pix* grey, l_int32 around = 2) {  // pixels: dots are about so far apart
  // Each pixel becomes the mean of a square that reaches `around` pixels to every side, so 2 means
  // 5 by 5 pixels.
  return Checked(pixBlockconv(grey, around, around));
}

// With white paper, whatever the scanner made of it.
PixPointer OnWhite(PixPointer picture) {
  constexpr l_int32 kGrain = 6;  // greys by which paper is darker in places
  const bool is_grey = pixGetDepth(picture.get()) == 8;
  const PaperGrey paper =
      PaperOf(is_grey ? picture.get() : Grey(Checked(pixClone(picture.get()))).get());
  // A straight line from 0 to the paper's grey less the grain: with paper of 236, greys from 230
  // up become 255 and 115 becomes about 127.
  return Checked(pixGammaTRC(nullptr, picture.get(), 1, 0, paper.grey - kGrain));
}

// Colours are straightened one plane at a time and joined again. The same corners serve for all
// three, so the planes still fit each other.
PixPointer Upright(const PictureCorners& corners, Pix* picture) {
  if (pixGetDepth(picture) == 8) return SeenFromAbove(picture, corners).picture;
  const auto plane = [&](l_int32 colour) {
    return SeenFromAbove(Checked(pixGetRGBComponent(picture, colour)).get(), corners).picture;
  };
  return Checked(
      pixCreateRGBImage(plane(COLOR_RED).get(), plane(COLOR_GREEN).get(), plane(COLOR_BLUE).get()));
}

// Whether many places are neither paper nor ink all over. Drawings have greys at edges alone.
bool HasShades(Pix* grey) {
  // A place counts when its lightest pixel is darker than kPaper and its darkest is paler than
  // kInk. At the edge of a line the paper makes the lightest too light, and inside solid ink the
  // darkest is too dark. Of 100 by 100 places, more than 1000 must count.
  constexpr l_int32 kPlace = 4;  // pixels
  constexpr l_int32 kInk = 40, kPaper = 225;
  constexpr double kMany = 0.1;
  if (std::min(pixGetWidth(grey), pixGetHeight(grey)) < kPlace) return false;
  const auto extremes = [&](l_int32 choice) {
    return Checked(pixScaleGrayMinMax(grey, kPlace, kPlace, choice));
  };
  const PixPointer darkest = extremes(L_CHOOSE_MIN), lightest = extremes(L_CHOOSE_MAX);
  const l_int32 width = pixGetWidth(darkest.get()), height = pixGetHeight(darkest.get());
  int64_t shades = 0;
  for (l_int32 y = 0; y < height; ++y) {
    const uint32_t* const dark = PixRow(darkest.get(), y);
    const uint32_t* const light = PixRow(lightest.get(), y);
    for (l_int32 x = 0; x < width; ++x) {
      shades += GET_DATA_BYTE(light, x) < kPaper && GET_DATA_BYTE(dark, x) > kInk;
    }
  }
  return static_cast<double>(shades) > kMany * width * height;
}

// Panels have one grey.
bool HasManyGreys(Pix* grey) {
  // The 256 greys fall into 16 steps, and at least 5 of them must each hold more than 3% of the
  // pixels. In a picture of 100 by 50 pixels that is more than 150 for a step.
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

// As where only the text was, which is cut out.
bool IsBlank(Pix* picture) {
  constexpr l_int32 kPaper = 200;
  constexpr double kSpecks = 0.002;
  const PixPointer grey = Grey(Checked(pixClone(picture)));
  // Ink is what is darker than kPaper. A picture of 500 by 400 pixels is blank with fewer than 400
  // such pixels.
  const PixPointer ink = Checked(pixThresholdToBinary(grey.get(), kPaper));
  return static_cast<double>(CountPixels(ink.get())) <
         kSpecks * pixGetWidth(picture) * pixGetHeight(picture);
}

// Empty when the picture can't be coded. The library allocates `data`, so it is copied and then
// released with the library's own function.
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

void FilePictures::Read() {
  // Later calls reuse the picture, whatever corners they ask for.
  if (picture_ != nullptr) return;
  PixPointer picture = OnWhitePaper(file_.ReadPicture(page_.GetPage()));
  is_ink_ = pixGetDepth(picture.get()) == 1 && pixGetColormap(picture.get()) == nullptr;
  if (is_ink_) {
    // Ink, which is 1, becomes 0, and the rest becomes white. Paper needs no correction here, so
    // OnWhite is left out.
    picture_ = Checked(pixConvert1To8(nullptr, picture.get(), kWhite, 0));
    return;
  }
  picture = Checked(pixRemoveColormap(picture.get(), REMOVE_CMAP_BASED_ON_SRC));
  if (pixGetDepth(picture.get()) != 32) picture = Grey(std::move(picture));
  picture_ = OnWhite(std::move(picture));
}

// The search runs at a third of the size. The corners shrink with the file's picture, and the
// straightened page is brought to a third of `size`, so a box from 10 to 60 there is reported as
// 30 to 180.
std::vector<HostRect> FilePictures::Photographs(const PictureCorners& corners, HostPoint size) {
  constexpr int32_t kSmaller = 3;  // then printed dots are greys
  constexpr int32_t kPlace = 4, kPaper = 225, kGap = 5;
  Read();
  PixPointer page = Grey(Checked(pixClone(picture_.get())));
  const int32_t width = pixGetWidth(page.get()), height = pixGetHeight(page.get());
  page = Checked(pixScaleToSize(page.get(), width / kSmaller, height / kSmaller));
  if (is_ink_) page = ShadesOfDots(page.get(), 1);
  PictureCorners small = page_.CornersInFile(corners);
  for (PicturePoint& corner : small) corner = {corner.x / kSmaller, corner.y / kSmaller};
  page = SeenFromAbove(page.get(), small).picture;
  page = Checked(pixScaleToSize(page.get(), size.x / kSmaller, size.y / kSmaller));
  std::vector<HostRect> photographs;
  for (const auto& [box, share] : FindCoveredAreas(page.get(), kPlace, kPaper, kGap)) {
    const PixPointer part = Clipped(page.get(), box.left, box.top, box.width, box.height);
    // Taking the lightest pixel of each place drops thin dark strokes with paper beside them, so
    // their greys don't make text look like a photograph.
    const PixPointer lightest =
        Checked(pixScaleGrayMinMax(part.get(), kPlace, kPlace, L_CHOOSE_MAX));
    if (!HasManyGreys(lightest.get())) continue;
    photographs.push_back({kSmaller * box.left, kSmaller * box.top,
                           kSmaller * (box.left + box.width), kSmaller * (box.top + box.height)});
  }
  return photographs;
}

PagePicture FilePictures::Part(const PictureCorners& corners, HostPoint size,
                               std::span<const HostRect> text) {
  Read();
  PixPointer part = Upright(page_.CornersInFile(corners), picture_.get());
  if (is_ink_) {
    PixPointer shades = ShadesOfDots(part.get());
    // Drawings in pure ink stay sharp: the blurred copy is used only when it shows real shades.
    // This is decided before scaling, while the dots still have their distance in the file.
    if (HasShades(shades.get())) part = std::move(shades);
  }
  part = Checked(pixScaleToSize(part.get(), size.x, size.y));
  // The rectangles are in pixels of the finished part, so the text can be painted white only after
  // scaling. Right and bottom lie beyond the area, so plain differences give its size.
  for (const HostRect& rect : text) {
    Box* box = boxCreate(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
    pixSetInRect(part.get(), box);
    boxDestroy(&box);
  }
  // An empty result tells that nothing but text was there.
  if (IsBlank(part.get())) return {};
  return {.jpeg = Jpeg(part.get()), .is_colour = pixGetDepth(part.get()) == 32};
}

}  // namespace dorvane
