// A picture of a page with things drawn over it in colours: boxes, lines and short labels. Made to
// be looked at when a test or a benchmark finds something odd.
//
//   Overlay picture(page.image);
//   picture.Boxes(page.Boxes(&TrueChar::word), kBlue);
//   picture.WritePng("words.png");
//
// What the engine finds has its own layers, in overlay_layers.h.
//
// All coordinates are pixels of the page, whatever part of it is shown and however large. The ink
// of the page is grey; what lies outside the picture is cut off.
#ifndef DORVANE_TESTKIT_OVERLAY_H_
#define DORVANE_TESTKIT_OVERLAY_H_

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/colour.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

class Overlay {
 public:
  explicit Overlay(const PageImage& page);

  // Shows a part of the page, each pixel `zoom` wide.
  Overlay(const PageImage& page, const Rect& region, int zoom);

  // Boxes run around their pixels and cover none of them.
  void Box(const Rect& box, Colour colour);
  void Boxes(std::span<const Rect> boxes, Colour colour);

  // Covers all pixels of a box.
  void Fill(const Rect& box, Colour colour);

  // Colours the paper of a box and leaves its ink readable.
  void Tint(const Rect& box, Colour colour);

  // From the middle of one pixel to the middle of another.
  void Line(double x1, double y1, double x2, double y2, Colour colour);

  // UTF-8 text whose lower left corner is at (x, y): the top left corner of a box names the box.
  void Label(double x, double y, std::string_view text, Colour colour);

  // From one label to the next above it, in pixels of the page.
  double LabelSpacing() const;

  void WritePng(const std::string& path) const;

 private:
  // Where a coordinate of the page lies in the picture.
  double AcrossOf(double x) const { return (x - region_.left) * zoom_; }
  double DownOf(double y) const { return (y - region_.top) * zoom_; }

  void PaintBox(const Rect& box, Colour colour, int percent);

  // Mixes a colour into the pixels of an upright box of the picture, ends exclusive.
  void Paint(int left, int top, int right, int bottom, Colour colour, int percent = 100);

  Rect region_;
  int zoom_;
  int width_, height_;  // of the picture
  int thickness_;       // of lines: a large page is looked at from afar
  std::vector<uint32_t> pixels_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_OVERLAY_H_
