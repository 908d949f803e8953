// The image library as the engine calls it: one context for the whole engine, and the ways to hand
// a bitmap over.
//
//   PixelOrderScope order(page, PixelOrder::kLibrary);
//   return IpResult(IpScale(EngineIpContext(), ImageRows(half), ...));
#ifndef DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
#define DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_

#include <cassert>

#include "engine/bitmap/bitmap.h"
#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// Its work memory comes from the current partition, and it has no progress callback, so that no
// operation is ever cancelled.
IpContext* EngineIpContext();

// 0, or -8 for a failure of the library. Without memory the engine stops.
int IpResult(IpStatus status);

// The image from its first pixel on.
inline IpRows ImageRows(Bitmap& bitmap) {
  return {bitmap.Words(0), static_cast<uint32_t>(bitmap.stride())};
}
inline IpSourceRows ImageRows(const Bitmap& bitmap) {
  return {bitmap.Words(0), static_cast<uint32_t>(bitmap.stride())};
}

// The image with the border of kIpMargin pixels that many operations ask for. Sizes that go with
// it count the border: BorderedWidth and BorderedHeight.
inline IpRows BorderedRows(Bitmap& bitmap) {
  assert(bitmap.HasLibraryMargins());
  return {bitmap.Words(-kIpMargin) - 1, static_cast<uint32_t>(bitmap.stride())};
}
inline IpSourceRows BorderedRows(const Bitmap& bitmap) {
  assert(bitmap.HasLibraryMargins());
  return {bitmap.Words(-kIpMargin) - 1, static_cast<uint32_t>(bitmap.stride())};
}
inline int BorderedWidth(const Bitmap& bitmap) {
  return bitmap.width() + 2 * kIpMargin;
}
inline int BorderedHeight(const Bitmap& bitmap) {
  return bitmap.height() + 2 * kIpMargin;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
