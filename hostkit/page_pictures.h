// Parts of a page as its file shows them, in their shades and colours. The page image that the
// engine reads is black and white, and cleaned for reading: photographs can't be told in it.
#ifndef DORVANE_HOSTKIT_PAGE_PICTURES_H_
#define DORVANE_HOSTKIT_PAGE_PICTURES_H_

#include <cstdint>
#include <span>
#include <vector>

#include "hostkit/host_api.h"
#include "pictures/picture_map.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct PagePicture {
  std::vector<uint8_t> jpeg;  // empty when there's nothing to see
  bool is_colour = false;
};

class PagePictures {
 public:
  virtual ~PagePictures() = default;

  // Where photographs are, between these corners of the page image and told in that size.
  virtual std::vector<HostRect> Photographs(const PictureCorners& corners, HostPoint size) = 0;

  // What lies between these corners of the page image, as a picture of that size. `text` are places
  // in it that stay white.
  virtual PagePicture Part(const PictureCorners& corners, HostPoint size,
                           std::span<const HostRect> text) = 0;
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_PAGE_PICTURES_H_
