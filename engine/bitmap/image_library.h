// The image library as the engine calls it: one context for the whole engine. Its work memory
// comes from the current partition, and it has no progress callback, so that no operation is ever
// cancelled.
#ifndef DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
#define DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_

#include "ipcore/ip_context.h"

namespace dorvane {

IpContext* EngineIpContext();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_IMAGE_LIBRARY_H_
