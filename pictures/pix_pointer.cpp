/*
 * Lets an owning pointer give back one reference to an image, which clones share.
 */
#include "pictures/pix_pointer.h"

#include <leptonica/allheaders.h>

#include <new>

namespace dorvane {

void PixDeleter::operator()(Pix* pix) const {
  pixDestroy(&pix);
}

PixPointer Checked(Pix* pix) {
  if (pix == nullptr) throw std::bad_alloc();
  return PixPointer(pix);
}

}  // namespace dorvane
