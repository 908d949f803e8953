// Any picture becomes the page image that a host shows the engine: 1 bit a pixel, with a resolution
// that the engine takes.
#ifndef DORVANE_HOSTKIT_PAGE_SCAN_H_
#define DORVANE_HOSTKIT_PAGE_SCAN_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "hostkit/host_api.h"

struct Pix;  // Leptonica's image

#pragma GCC visibility push(default)

namespace dorvane {

struct PixDeleter {
  void operator()(Pix* pix) const;
};
using PixPointer = std::unique_ptr<Pix, PixDeleter>;

// Leptonica answers null when memory runs out, after it has taken a valid image. Then this throws
// std::bad_alloc.
PixPointer Checked(Pix* pix);

struct PageScan {
  IMG_INFO info = {};
  std::vector<uint8_t> bits;            // rows of info.row_bytes, ink = 1
  double x_scale = 1.0, y_scale = 1.0;  // pixels here for one of the picture it was made from
  // Small print gets a resolution that makes it larger. This is how much of that size the paper
  // has.
  double size_on_paper = 1.0;
};

inline constexpr int32_t kLongestPageSide = 31999;  // the engine refuses more

// Throws std::runtime_error with the reason, in a few words, when the picture cannot be a page.
PageScan MakePageScan(PixPointer picture);

// The resolution that makes an image of this size one sheet of paper, as a scanner would call it.
int32_t SheetResolution(int32_t width, int32_t height);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_PAGE_SCAN_H_
