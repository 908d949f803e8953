// The image library as the engine calls it: one context for the whole engine. bitmap.h has the ways
// to hand a bitmap over.
//
//   PixelOrderScope order(page, PixelOrder::kLibrary);
//   return IpResult(IpScale(EngineIpContext(), ImageRows(half), ...));
#ifndef DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
#define DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_

#include "ipcore/ip_context.h"

namespace dorvane {

// Its work memory comes from the current partition, and it has no progress callback, so that no
// operation is ever cancelled.
IpContext* EngineIpContext();

// 0, or -8 for a failure of the library. Without memory the engine stops.
int IpResult(IpStatus status);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
