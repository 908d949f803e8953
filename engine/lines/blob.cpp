#include "engine/lines/blob.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<Blob> g_blobs{"fragment", kPageLifetime | kPassLifetime, 70};

}  // namespace

Blob* BlobAlloc() {
  return g_blobs.New();
}
void BlobFree(Blob* blob) {
  g_blobs.Free(blob);
}

int ByteMapPaintRuns(const Blob& blob, const Rect& frame, uint8_t label, ByteMap& map) {
  int painted = 0;
  for (const Span& span : blob.spans) {
    if (span.row < frame.top || span.row > frame.bottom) continue;
    const int first = std::max(span.first, frame.left);
    const int last = std::min(span.last, frame.right);
    if (first > last) continue;
    std::memset(map.Row(span.row - frame.top) + first - frame.left, label,
                static_cast<size_t>(last - first + 1));
    painted += last - first + 1;
  }
  return painted;
}

}  // namespace dorvane
