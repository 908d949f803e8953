// Drawn pages as the host's steps take them.
#ifndef DORVANE_TESTKIT_PIX_H_
#define DORVANE_TESTKIT_PIX_H_

#include <leptonica/allheaders.h>

#include "pictures/pix_pointer.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

inline PixPointer ToPix(const PageImage& image) {
  PixPointer pix = Checked(pixCreate(image.width, image.height, 1));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) pixSetPixel(pix.get(), x, y, image.Get(x, y));
  }
  return pix;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PIX_H_
