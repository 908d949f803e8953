// Any picture becomes the page image that a host shows the engine: 1 bit a pixel, with a resolution
// that the engine takes. Each step has a file of its own; MakePageScan() tells their order.
#ifndef DORVANE_HOSTKIT_PAGE_SCAN_H_
#define DORVANE_HOSTKIT_PAGE_SCAN_H_

#include <cstdint>
#include <vector>

#include "hostkit/host_api.h"
#include "hostkit/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// A picture whose lines are steep is turned around its middle, and gets wider and higher by that.
struct PictureTurn {
  double angle = 0;               // clockwise, in radians
  int32_t width = 0, height = 0;  // before
};

struct PageScan {
  IMG_INFO info = {};
  std::vector<uint8_t> bits;            // rows of info.row_bytes, ink = 1
  PictureTurn turn = {};                // of the picture it was made from, before it was scaled
  double x_scale = 1.0, y_scale = 1.0;  // pixels here for one of that picture
  // Small print gets a resolution that makes it larger. This is how much of that size the paper
  // has.
  double size_on_paper = 1.0;
  bool is_level = false;  // its letters stand in level lines, whatever else slopes
};

// Throws std::runtime_error with the reason, in a few words, when the picture cannot be a page.
PageScan MakePageScan(PixPointer picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_PAGE_SCAN_H_
