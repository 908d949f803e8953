// Any picture becomes the page image that a host shows the engine: 1 bit a pixel, with a resolution
// that the engine takes. Each step has a file of its own; MakePageScan() tells their order.
#ifndef DORVANE_PAGESCAN_PAGE_SCAN_H_
#define DORVANE_PAGESCAN_PAGE_SCAN_H_

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "pagescan/page_bend.h"
#include "pictures/picture_map.h"
#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Where a picture lies in its file when it was turned, flattened, or cut out of a photograph.
struct PlaceInFile {
  PicturePoint ToFile(PicturePoint point) const;
  PicturePoint FromFile(PicturePoint point) const;

  PictureMap to_file;     // from the picture with its bend
  int32_t width, height;  // of the file's picture
  std::optional<PageBend> bend = {};
};

struct PageScan {
  int32_t width = 0, height = 0;
  int32_t x_resolution = 0, y_resolution = 0;  // pixels an inch
  int32_t row_bytes = 0;
  std::vector<uint8_t> bits;              // the first pixel of a byte is 0x80, ink = 1
  std::optional<PlaceInFile> place = {};  // of the picture it was made from, before it was scaled
  double x_scale = 1.0, y_scale = 1.0;    // pixels here for one of that picture
  // Small print gets a resolution that makes it larger. This is how much of that size the paper
  // has.
  double size_on_paper = 1.0;
  bool is_level = false;              // its letters stand in level lines, whatever else slopes
  double slope = 0;                   // radians by which it's still to be turned, clockwise
  std::optional<bool> has_rows = {};  // or its lines run from top to bottom, where that is known
  bool has_lines = true;  // false if blank, or of noise and patterns: no way up reads better
  std::vector<ShapeBox> photographs = {};  // places that are blank for reading
  std::vector<ShapeBox> text_boxes = {};   // each text belongs together
  bool had_upright_lines = false;          // some that run up or down were left out
  bool is_damaged = false;                 // a part of it is missing in its file
  int32_t quarters = 0;  // by which the file's picture was turned clockwise before it was looked at
};

// What becomes of a page that lies on its side or head. Zones of a host are places on the page as
// it is; else it's turned, so that every step sees it as if it had lain upright.
enum class PageNotUpright { kStays, kIsTurned };

// The same picture with its colours, or as grey as it came, which few pages need. Null where it's
// not to be had.
using ReadColours = std::function<PixPointer()>;

// Throws std::runtime_error when the picture is too large for a page. The size that it tells is that
// of its file, which may be so many times larger.
void RefuseLongSides(Pix* picture, int32_t times_smaller = 1);

// Throws std::runtime_error with the reason, in a few words, when the picture cannot be a page.
// `overview` becomes what OverviewOf() makes of it. A picture that lies on its side stays so, and
// one on its head is only turned if that's plain to see: reading tells.
PageScan MakePageScan(PixPointer picture, PixPointer* overview = nullptr,
                      const ReadColours& read_colours = {},
                      PageNotUpright not_upright = PageNotUpright::kStays);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PAGE_SCAN_H_
