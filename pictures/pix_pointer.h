// Leptonica's images, owned by whoever holds them.
#ifndef DORVANE_PICTURES_PIX_POINTER_H_
#define DORVANE_PICTURES_PIX_POINTER_H_

#include <memory>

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

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PIX_POINTER_H_
