// The ink of a drawn image as the glyph that letters carry.
#ifndef DORVANE_TESTKIT_GLYPH_IMAGE_H_
#define DORVANE_TESTKIT_GLYPH_IMAGE_H_

#include "engine/bitmap/byte_map.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

inline ByteMap GlyphFromImage(const PageImage& image) {
  const Rect box = image.InkBox();
  ByteMap glyph(box.Width(), box.Height());
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      glyph.Row(y)[x] = image.Get(box.left + x, box.top + y);
    }
  }
  return glyph;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_GLYPH_IMAGE_H_
