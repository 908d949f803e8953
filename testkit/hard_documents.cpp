/*
 * Composes pages that are hard to read and pairs some of them with a function that spoils the
 * drawn picture. Sheet gives the pages a common setup, and builders such as Letter or Chart place
 * parts on it in points. A spoiling function takes over a picture with its dpi and returns the one
 * to use from then on, which may be the same picture or a new one. Lengths in points are converted
 * with that dpi, so that folds, strokes and shadows stay in place at any resolution. HardDocuments
 * makes the list once and hands out the same one afterwards.
 */
#include <leptonica/allheaders.h>

#include <cmath>
#include <cstdint>
#include <numbers>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "testkit/document_pages.h"
#include "testkit/document_parts.h"

namespace dorvane::testkit {
namespace {

constexpr Colour kTeal = {70, 150, 160};
constexpr Colour kSteel = {60, 90, 140};
constexpr Colour kViolet = {110, 70, 190};

// Of the 400 points of width, margins of 40 on both sides leave 320, the width that the full lines
// and columns below are given.
Document Sheet(std::vector<DocumentPart> parts, const char* font = "Liberation Serif") {
  return {.width = 400, .margin = 40, .font = font, .points = 11, .parts = std::move(parts)};
}

// Places are fixed: the prose starts at 84 and the closing at 340, so the prose has 256 points of
// height. Longer prose or a larger font needs a new place for the closing.
Document Letter() {
  return Sheet({At({0, 0, 200}, "Mrs. Clara Winter\n18 Orchard Street\nUpper Town"),
                At({0, 60, 320}, "Dear Mrs. Winter,"), Column({0, 84, 320}, Prose(0, 14)),
                At({0, 340, 200}, "Yours sincerely,\nPaula Marten")});
}

// `light(x, y)` is how much of it is left at a place, in points from the upper left corner.
template <class Light>
void Shade(Pix* picture, int dpi, const Light& light) {
  // Pixels are read as whole 32-bit words, so the picture has to be one of 32 bits per pixel.
  const int width = pixGetWidth(picture), height = pixGetHeight(picture);
  for (int y = 0; y < height; ++y) {
    // A row's length is counted in 32-bit words, not bytes, which is what the pointer steps by.
    // The product is made as ptrdiff_t so that it can't overflow an int.
    uint32_t* row = pixGetData(picture) + static_cast<ptrdiff_t>(y) * pixGetWpl(picture);
    for (int x = 0; x < width; ++x) {
      int red = 0, green = 0, blue = 0;
      extractRGBValues(row[x], &red, &green, &blue);
      const double left = light(72.0 * x / dpi, 72.0 * y / dpi);
      // The light has to stay between 0 and 1. A channel above 255 would spill into the bits of
      // its neighbour when the pixel is put together.
      const auto darker = [left](int value) { return static_cast<int>(value * left); };
      composeRGBPixel(darker(red), darker(green), darker(blue), &row[x]);
    }
  }
}

// Through these points. Print shows through it.
void Stroke(const std::vector<std::pair<double, double>>& points, double thickness, Colour colour,
            Pix* picture, int dpi) {
  // Drawn on a copy first, as the line replaces the pixels it covers. The minimum taken below then
  // brings black print back: over white paper a channel of 70 stays 70, over black it becomes 0.
  const PixPointer stroke(pixCopy(nullptr, picture));
  // Cuts off the fraction: at 300 dpi a thickness of 2 points is 8 pixels, one of 1.5 is 6.
  const auto pixels = [dpi](double length) { return static_cast<int>(length * dpi / 72); };
  // Joins neighbouring points, so fewer than two draw nothing, and a closed shape has to repeat
  // its first point at the end.
  for (size_t i = 1; i < points.size(); ++i) {
    pixRenderLineArb(stroke.get(), pixels(points[i - 1].first), pixels(points[i - 1].second),
                     pixels(points[i].first), pixels(points[i].second), pixels(thickness),
                     colour.red, colour.green, colour.blue);
  }
  pixMinOrMax(picture, picture, stroke.get(), L_CHOOSE_MIN);
}

// Turns by 17 degrees. Passing the picture's width and height lets Leptonica enlarge the result to
// hold the turned page; with zeros the corners would be cut off. The new area is filled with
// white. The result is a new picture, and the old one is freed with the parameter.
PixPointer LaidAslant(PixPointer picture, int) {
  constexpr float kSlope = 17 * std::numbers::pi_v<float> / 180;
  return PixPointer(pixRotate(picture.get(), kSlope, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE,
                              pixGetWidth(picture.get()), pixGetHeight(picture.get())));
}

// Both strokes are placed from the corner of the picture. The stamp is a slightly tilted box, the
// pen a wave of 60 points from x 60 to 296 that swings 25 points up and down around 290 and
// repeats about every 126 points.
PixPointer Stamped(PixPointer picture, int dpi) {
  Stroke({{150, 150}, {330, 130}, {336, 190}, {156, 210}, {150, 150}}, 2, kViolet, picture.get(),
         dpi);
  std::vector<std::pair<double, double>> pen;
  for (int i = 0; i < 60; ++i) pen.push_back({60 + 4 * i, 290 + 25 * std::sin(i / 5.0)});
  Stroke(pen, 1.5, kBlue, picture.get(), dpi);
  return picture;
}

PixPointer OutOfFocus(PixPointer picture, int dpi) {
  // The blur is 0.8 points wide as a standard deviation, about 3.3 pixels at 300 dpi. The kernel
  // reaches 8 pixels to each side whatever the dpi, so at much higher ones it would cut the curve
  // off early.
  const float blur = static_cast<float>(dpi) / 72 * 0.8F;
  L_KERNEL* kernel = makeGaussianKernel(8, 8, blur, 1);
  PixPointer blurred(pixConvolveRGB(picture.get(), kernel));
  // The kernel is a plain pointer that nothing else frees. Its peak of 1 doesn't brighten the
  // picture, since the convolution normalizes it.
  kernelDestroy(&kernel);
  return blurred;
}

// Answers a picture of one bit per pixel: grey values below the threshold become black, and the
// colours are gone. It can't be passed on to Shade, which needs 32 bits.
PixPointer Copied(PixPointer picture, int) {
  constexpr int kSpecks = 3000, kMiddle = 128;
  const PixPointer grey(pixConvertRGBToLuminance(picture.get()));
  PixPointer copy(pixThresholdToBinary(grey.get(), kMiddle));
  // The seed is fixed, so the dust falls on the same places each time. Specks may lie over each
  // other, and what reaches beyond the edge is clipped by pixRasterop.
  std::mt19937 random(1);
  for (int i = 0; i < kSpecks; ++i) {
    const int x = static_cast<int>(random() % static_cast<uint32_t>(pixGetWidth(copy.get())));
    const int y = static_cast<int>(random() % static_cast<uint32_t>(pixGetHeight(copy.get())));
    const int size = 1 + static_cast<int>(random() % 2);
    pixRasterop(copy.get(), x, y, size, size, PIX_SET, nullptr, 0, 0);
  }
  return copy;
}

PixPointer Folded(PixPointer picture, int dpi) {
  Shade(picture.get(), dpi, [](double, double y) {
    double light = 1;
    // On a fold 0.4 of the light is left, two points beside it about 0.78. The folds are 93 points
    // apart, too far to darken each other noticeably.
    for (const double fold : {185.0, 278.0}) light -= 0.6 * std::exp(-std::abs(y - fold) / 2);
    return light;
  });
  return picture;
}

// At its right side the page sinks into the spine, and a strip of the next one shows behind it.
PixPointer BesideSpine(PixPointer picture, int dpi) {
  // The strip starts 4 points right of the spine, at 376, and shows what stands from 40 on in the
  // page itself, which is where its lines begin. 28 points from there would end at 404, so on a
  // sheet of 400 the rest is clipped.
  constexpr double kSpine = 372, kStrip = 28;
  const auto pixels = [dpi](double length) { return static_cast<int>(length * dpi / 72); };
  const PixPointer page(pixCopy(nullptr, picture.get()));
  pixRasterop(picture.get(), pixels(kSpine + 4), 0, pixels(kStrip), pixGetHeight(picture.get()),
              PIX_SRC, page.get(), pixels(40), 0);
  // Shaded after the strip is in place, so that it darkens with the page. The light is 0.9 far
  // away, 0.3 at the spine and about 0.68 at 16 points from it.
  Shade(picture.get(), dpi,
        [](double x, double) { return 0.9 - 0.6 * std::exp(-std::abs(x - kSpine) / 16); });
  return picture;
}

PixPointer Opened(PixPointer picture, int dpi) {
  // Half the width in points, as 36 is half of 72: a book 840 points wide has its spine at 420.
  // The light there falls from 0.95 to 0.45.
  const double spine = 36.0 * pixGetWidth(picture.get()) / dpi;
  Shade(picture.get(), dpi,
        [spine](double x, double) { return 0.95 - 0.5 * std::exp(-std::abs(x - spine) / 12); });
  return picture;
}

// A value is also the height of its bar in points, so the bars start at different heights and all
// end at 216.
Document Chart() {
  Document page = Sheet({At({0, 0, 320}, "Passengers of the ferry, in thousands", 1.2, "Bold")},
                        "Liberation Sans");
  constexpr int kValues[] = {181, 173, 157, 141, 129, 96};
  for (int i = 0; i < 6; ++i) {
    // The number stands 16 points above its bar: for 181 it starts at 19 and the bar at 35. A
    // value above 200 would lift the number over the top of the page's parts.
    const double left = 54.0 * i, height = kValues[i];
    page.parts.push_back(At({left + 8, 200 - height, 40}, std::to_string(kValues[i])));
    page.parts.push_back(Filled({left, 216 - height, 40}, height, kSteel));
  }
  page.parts.push_back(
      Rows({6, 222, 320}, {0, 54, 108, 162, 216, 270}, "2014\t2015\t2016\t2017\t2018\t2019"));
  page.parts.push_back(Column({0, 250, 320}, Prose(3, 4)));
  return page;
}

Document Steps() {
  Document page = Sheet({At({0, 0, 320}, "How to moor a boat", 1.4, "Bold")}, "Liberation Sans");
  for (int i = 0; i < 6; ++i) {
    // Steps are 40 points apart, from 32 to 232, and the text beside a number has to fit into that
    // height.
    const double top = 32 + 40.0 * i;
    DocumentPart number = At({0, top, 20}, std::to_string(i + 1), 1, "Bold");
    // The number is white on a disc of its own colour, so it can't be found as dark ink on light
    // paper as the text beside it can.
    number.ink = kWhite;
    number.ground = kSteel;
    number.filling = Filling::kDisc;
    number.alignment = Alignment::kCentre;
    number.padding = 3.5;
    page.parts.push_back(number);
    page.parts.push_back(At({32, top + 3, 288}, Prose(static_cast<size_t>(i), 1)));
  }
  return page;
}

// Seven rows, with the heading, share the 124 points between the outer lines, and no dashes part
// them. The upright lines at 124 and 224 keep left of the stops at 130 and 230; moving a stop
// means moving its line.
Document DashedTable() {
  constexpr double kTop = 30, kHeight = 124;
  Document page =
      Sheet({At({0, 0, 320}, "Depth of water at the landings, in feet", 1.2, "Bold"),
             Rows({6, kTop + 4, 310}, {0, 130, 230},
                  "Landing\tSpring\tAutumn\nLower Town\t11.4\t8.8\nQuarry\t9.1\t6.9\n"
                  "Orchard Bank\t14.7\t11.5\nMill Stairs\t5.6\t3.3\nNorth Pier\t21.0\t19.9\n"
                  "Old Bridge\t8.3\t6.0"),
             Column({0, 170, 320}, Prose(3, 4))});
  for (const double top : {kTop, kTop + kHeight}) {
    page.parts.push_back(Filled({0, top, 320}, 0.7, kBlack, Filling::kDashes));
  }
  for (const double left : {0, 124, 224, 320}) {
    page.parts.push_back(Filled({left, kTop, 0.7}, kHeight, kBlack, Filling::kDashes));
  }
  return page;
}

// Each row is a part of its own with the same stops, which is all that holds the columns together.
Document DashedRows() {
  Document page = Sheet({});
  double top = 0;
  for (const char* const row :
       {"Landing\tSpring\tAutumn", "Lower Town\t11.4\t8.8", "Quarry\t9.1\t6.9",
        "Orchard Bank\t14.7\t11.5", "Mill Stairs\t5.6\t3.3", "Old Bridge\t8.3\t6.0"}) {
    page.parts.push_back(Rows({0, top, 310}, {0, 130, 230}, row));
    // The dashes lie 16 points below the top of their row and 6 above the next one. After six rows
    // the top is 132, and the prose follows at 138.
    page.parts.push_back(Filled({0, top + 16, 320}, 0.7, kBlack, Filling::kDashes));
    top += 22;
  }
  page.parts.push_back(Column({0, top + 6, 320}, Prose(3, 4)));
  return page;
}

// The black area reaches from 90 to 260 over the full width. The text box starts at 150 within it
// and brings its own white ground, 8 points wider than the text on each side.
Document PictureWithText() {
  DocumentPart box = At({90, 150, 140}, "Open each day\nfrom nine to five");
  box.ground = kWhite;
  box.padding = 8;
  return Sheet({Column({0, 0, 320}, Prose(0, 5)), Filled({0, 90, 320}, 170, kBlack), box,
                Column({0, 275, 320}, Prose(5, 5))});
}

// Both pages have two columns below each of their headings, at the same heights.
Document Book() {
  // A page is 330 points wide: the second column starts at 175 and is 155 wide. The right page
  // starts 430 after the left one, which leaves 100 points between them for the spine. A section
  // has 130 points of height, 24 of them for its heading.
  constexpr double kPage = 430, kColumn = 175, kWidth = 155, kSection = 130;
  Document book = Sheet({});
  book.width = 840;
  const char* const headings[] = {"The ferry", "Hard winters", "An old engine", "Music by night"};
  for (size_t i = 0; i < 4; ++i) {
    // The first two sections stack on the left page, the next two on the right. Section 2 stands
    // at 430, 0 and takes its prose from 8 and 10, so no columns share their text.
    const double left = i < 2 ? 0 : kPage, top = i % 2 == 0 ? 0 : kSection;
    book.parts.push_back(At({left, top, 330}, headings[i], 1.3, "Bold"));
    book.parts.push_back(Column({left, top + 24, kWidth}, Prose(4 * i, 2)));
    book.parts.push_back(Column({left + kColumn, top + 24, kWidth}, Prose(4 * i + 2, 2)));
  }
  return book;
}

// Entries with a third value name the function that spoils the picture; for the others the
// difficulty lies in the composition or the colours themselves.
std::vector<DocumentKind> MakeKinds() {
  Document white_on_colour = Letter();
  white_on_colour.paper = kTeal;
  white_on_colour.ink = kWhite;
  return {
      {"sheet laid aslant", Letter(), LaidAslant},
      {"stamp and pen", Letter(), Stamped},
      {"white on coloured paper", white_on_colour},
      {"out of focus", Letter(), OutOfFocus},
      {"dust of a copier", Letter(), Copied},
      {"bar chart", Chart()},
      {"numbers on discs", Steps()},
      {"folded letter", Letter(), Folded},
      {"signs of programs", Sheet({At({0, 0, 320},
                                      "The method __init__ sets the limit to 4.5 ± 0.2 mm.\n"
                                      "Call __main__ or __name__ first, then __init__ again.\n"
                                      "At 20 ± 1 degrees the length is 118 ± 3 mm, and\n"
                                      "__del__ frees what __new__ took.")})},
      {"table of dashes", DashedTable()},
      {"rows with dashes between them", DashedRows()},
      {"spine of a book", Letter(), BesideSpine},
      {"black picture with text", PictureWithText()},
      {"open book", Book(), Opened},
  };
}

}  // namespace

// Made at the first call, which C++ guards against threads that arrive together. The reference
// stays good until the program ends.
const std::vector<DocumentKind>& HardDocuments() {
  static const std::vector<DocumentKind> kinds = MakeKinds();
  return kinds;
}

}  // namespace dorvane::testkit
