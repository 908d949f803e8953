// A Blob is the recognition stage's record of one connected component of ink. Text lines hand
// their blobs on to words, words segment them into letters, and letters refer to them.
#ifndef DORVANE_ENGINE_LINES_BLOB_H_
#define DORVANE_ENGINE_LINES_BLOB_H_

#include <cstdint>

#include "engine/bitmap/byte_map.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// One run of ink; both columns belong to it.
struct Span {
  int32_t row;
  int32_t first;
  int32_t last;
};

enum BlobFlag : uint16_t {
  kBlobCut = 0x1,              // the component was cut, or continues a cut one
  kBlobRemoved = 0x2,          // taken out of its word by re-segmentation
  kBlobSpecialFragment = 0x4,  // comes from a fragment of type 10
  kBlobClosedByFlush = 0x8,
  kBlobFourConnected = 0x10,
  kBlobSideMark = 0x20,
  kBlobLetterSize = 0x40,  // large enough for a character
  kBlobSplitPiece = 0x80,  // piece of a split blob; its underline may have been removed
  kBlobLeader = 0x100,     // of a row of dots or dashes
  kBlobEndMarker = 0x8000,
};

struct Blob {
  Rect box;
  Blob* next = nullptr;      // of the line's, the word's or the tracker's chain
  EngineVector<Span> spans;  // top row first, each row from left to right
  uint32_t pixel_count = 0;
  uint16_t flags = 0;
  uint16_t zone_id = 0;
  mutable uint16_t hole_count = 0;  // see BlobHoleCount
  mutable uint16_t least_hole = 0;  // rows; 0 once holes are counted
};

Blob* BlobAlloc();
void BlobFree(Blob* blob);
void BlobFreeChain(Blob* first);

// Whether it fills its box, as dots and dashes do.
bool BlobIsSolid(const Blob& blob);

// The same, or the ink fills half of the box with one run a row, as that of small round dots does.
bool MayBeRoundDot(const Rect& box, int64_t ink, int64_t runs);

// Whether it's as wide as high and fills most of its box, as the dot of an i does and an accent
// doesn't.
bool BlobIsRound(const Blob& blob);

// Merges two chains that are sorted by left edge. Of equal ones that of `a` comes first.
Blob* BlobChainMergeByLeft(Blob* a, Blob* b);

// Both blobs belong to the chain.
void BlobMoveBehind(Blob*& chain, Blob& moved, Blob& place);

// Paints the blob's ink into the part of the page that `frame` covers and the map shows, clipped.
// Returns the number of pixels painted.
int ByteMapPaintRuns(const Blob& blob, const Rect& frame, uint8_t label, ByteMap& map);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BLOB_H_
