/*
 * Hands out blobs from one shared pool, judges their shape by box and ink, relinks their chains
 * and paints them into byte maps. Chains run through the blobs' own next pointers, so merging or
 * moving allocates nothing, and a blob can be in one chain at a time. The shape tests compare
 * whole numbers in 64 bits, which avoids both rounding and overflow.
 */
#include "engine/lines/blob.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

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
// The exchange steps on to the next blob before the current one is freed, so no freed blob is
// read.
void BlobFreeChain(Blob* first) {
  while (first != nullptr) BlobFree(std::exchange(first, first->next));
}

bool BlobIsSolid(const Blob& blob) {
  const int64_t area = int64_t{blob.box.Width()} * blob.box.Height();
  return 10 * int64_t{blob.pixel_count} >= 7 * area;
}

// A box of 7 by 7 needs 35 pixels to count as full, but only 25 if each of its 7 rows has a single
// run.
bool MayBeRoundDot(const Rect& box, int64_t ink, int64_t runs) {
  const int64_t area = int64_t{box.Width()} * box.Height();
  return 10 * ink >= 7 * area || (runs == box.Height() && 2 * ink >= area);
}

// The sides may differ by a quarter of their sum: 5 by 3 still passes, 6 by 3 doesn't.
bool BlobIsRound(const Blob& blob) {
  const Rect& box = blob.box;
  return 10 * int64_t{blob.pixel_count} >= 6 * int64_t{box.Width()} * box.Height() &&
         4 * std::abs(box.Width() - box.Height()) <= box.Width() + box.Height();
}

Blob* BlobChainMergeByLeft(Blob* a, Blob* b) {
  Blob* merged = nullptr;
  Blob** end = &merged;
  while (a != nullptr && b != nullptr) {
    // A reference to whichever head is taken, so that the step below advances that chain itself.
    Blob*& nearer = a->box.left <= b->box.left ? a : b;
    *end = nearer;
    end = &nearer->next;
    nearer = nearer->next;
  }
  *end = a != nullptr ? a : b;
  return merged;
}

// The two must be different blobs. The search has no end of its own and relies on the moved blob
// being in the chain, whose head changes if that blob was first.
void BlobMoveBehind(Blob*& chain, Blob& moved, Blob& place) {
  if (place.next == &moved) return;
  Blob** link = &chain;
  while (*link != &moved) link = &(*link)->next;
  *link = moved.next;
  moved.next = std::exchange(place.next, &moved);
}

// Row 0 and column 0 of the map stand for the frame's top left corner, so the map must be at least
// as large as the frame.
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
