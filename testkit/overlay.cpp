/*
 * Copies a region of a page into a colour picture, enlarged by a whole number, and paints over it.
 * The drawing methods turn page coordinates into picture pixels with AcrossOf and DownOf, and all
 * their painting ends in Paint, which cuts off what lies outside and mixes the colour in. Later
 * calls paint over earlier ones, so their order shows. The page is read only while the picture is
 * constructed.
 */
#include "testkit/overlay.h"

#include <algorithm>
#include <cmath>

#include "testkit/font.h"
#include "testkit/png.h"
#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

constexpr Colour kPaper = {255, 255, 255};
constexpr Colour kInk = {90, 90, 90};

// Pictures up to this size are seen pixel by pixel; larger ones get thicker lines and labels.
constexpr int kScreenSide = 1500;

constexpr double kLabelSize = 11;  // pixels, where lines are one pixel thick

// Red takes the highest byte and the lowest stays 0, the layout Mix takes apart again with the
// same shifts.
constexpr uint32_t PixelOf(Colour colour) {
  return uint32_t{colour.red} << 24 | uint32_t{colour.green} << 16 | uint32_t{colour.blue} << 8;
}

// At 100 percent the old value is gone. At 25 percent towards 0, paper goes from 255 to 192 and
// ink from 90 to 68, so ink stays darker.
void Mix(uint32_t& pixel, Colour colour, int percent) {
  const auto mix = [&](int shift, int to) {
    const int from = static_cast<int>(pixel >> shift & 255);
    return static_cast<uint8_t>(from + (to - from) * percent / 100);
  };
  pixel = PixelOf({mix(24, colour.red), mix(16, colour.green), mix(8, colour.blue)});
}

}  // namespace

Overlay::Overlay(const PageImage& page)
    : Overlay(page, {0, 0, page.width - 1, page.height - 1}, 1) {}

// The thickness is the longer side divided by 1500, rounded up: 1500 pixels give 1 and 1501 give
// 2. It is worked out from width_ and height_, which therefore have to be declared before it.
Overlay::Overlay(const PageImage& page, const Rect& region, int zoom)
    : region_(region),
      zoom_(zoom),
      width_(region.Width() * zoom),
      height_(region.Height() * zoom),
      thickness_((std::max(width_, height_) + kScreenSide - 1) / kScreenSide),
      pixels_(static_cast<size_t>(width_) * static_cast<size_t>(height_)) {
  for (int y = 0; y < height_; ++y) {
    uint32_t* row = &pixels_[static_cast<size_t>(y) * static_cast<size_t>(width_)];
    for (int x = 0; x < width_; ++x) {
      const bool ink = page.Get(region.left + x / zoom, region.top + y / zoom);
      row[x] = PixelOf(ink ? kInk : kPaper);
    }
  }
}

// Rect includes its last pixel, hence the + 1.0. With the region at (40, 20) and zoom 2, pixel
// (42, 21) covers columns 4 and 5, and its side lines stand at 3 and 6.
void Overlay::Box(const Rect& box, Colour colour) {
  if (box.IsEmpty()) return;
  const int left = static_cast<int>(AcrossOf(box.left)), top = static_cast<int>(DownOf(box.top));
  const int right = static_cast<int>(AcrossOf(box.right + 1.0));
  const int bottom = static_cast<int>(DownOf(box.bottom + 1.0));
  // The upper and lower strips take the corners, the side strips only what lies between.
  Paint(left - thickness_, top - thickness_, right + thickness_, top, colour);
  Paint(left - thickness_, bottom, right + thickness_, bottom + thickness_, colour);
  Paint(left - thickness_, top, left, bottom, colour);
  Paint(right, top, right + thickness_, bottom, colour);
}

void Overlay::Boxes(std::span<const Rect> boxes, Colour colour) {
  for (const Rect& box : boxes) Box(box, colour);
}

void Overlay::Fill(const Rect& box, Colour colour) {
  PaintBox(box, colour, 100);
}

void Overlay::Tint(const Rect& box, Colour colour) {
  PaintBox(box, colour, 25);
}

void Overlay::Line(double x1, double y1, double x2, double y2, Colour colour) {
  const double across = AcrossOf(x1 + 0.5), down = DownOf(y1 + 0.5);
  const double to_right = AcrossOf(x2 + 0.5) - across, to_bottom = DownOf(y2 + 0.5) - down;
  // One step more than the longer extent leaves no gaps between the squares, and avoids a division
  // by zero when both ends are the same.
  const int steps = 1 + static_cast<int>(std::max(std::abs(to_right), std::abs(to_bottom)));
  for (int i = 0; i <= steps; ++i) {
    const int x = static_cast<int>(std::floor(across + to_right * i / steps)) - thickness_ / 2;
    const int y = static_cast<int>(std::floor(down + to_bottom * i / steps)) - thickness_ / 2;
    Paint(x, y, x + thickness_, y + thickness_, colour);
  }
}

void Overlay::Label(double x, double y, std::string_view text, Colour colour) {
  static const FontFile& file = InstalledFont("DejaVu Sans");
  // At 72 dots per inch a point is a pixel, so the size can be given in pixels.
  Font font({.font = file, .points = kLabelSize * thickness_}, 72);
  std::u32string codes = FromUtf8(text);
  for (char32_t& code : codes) {
    if (!font.Has(code)) code = U'\uFFFD';
  }
  const GreyImage drawn = font.Draw(codes, thickness_).ink;
  const int left = static_cast<int>(AcrossOf(x));
  // Ends one line thickness above y, which keeps the text clear of the upper line of a box whose
  // top is y.
  const int top = static_cast<int>(DownOf(y)) - thickness_ - drawn.height;
  Paint(left, top, left + drawn.width, top + drawn.height, kPaper, 70);
  for (int row = 0; row < drawn.height; ++row) {
    for (int column = 0; column < drawn.width; ++column) {
      const int percent = drawn.Row(row)[column] * 100 / 255;
      if (percent > 0) {
        Paint(left + column, top + row, left + column + 1, top + row + 1, colour, percent);
      }
    }
  }
}

double Overlay::LabelSpacing() const {
  // Labels are sized in picture pixels, so dividing by the zoom gives page pixels: 13.2 at zoom 1
  // with thin lines.
  return 1.2 * kLabelSize * thickness_ / zoom_;
}

void Overlay::WritePng(const std::string& path) const {
  // The qualifier is needed because the member of the same name hides the free function.
  testkit::WritePng(path, width_, height_, 32, pixels_);
}

void Overlay::PaintBox(const Rect& box, Colour colour, int percent) {
  if (box.IsEmpty()) return;
  Paint(static_cast<int>(AcrossOf(box.left)), static_cast<int>(DownOf(box.top)),
        static_cast<int>(AcrossOf(box.right + 1.0)), static_cast<int>(DownOf(box.bottom + 1.0)),
        colour, percent);
}

void Overlay::Paint(int left, int top, int right, int bottom, Colour colour, int percent) {
  for (int y = std::max(0, top); y < std::min(height_, bottom); ++y) {
    uint32_t* row = &pixels_[static_cast<size_t>(y) * static_cast<size_t>(width_)];
    for (int x = std::max(0, left); x < std::min(width_, right); ++x) Mix(row[x], colour, percent);
  }
}

}  // namespace dorvane::testkit
