// Lines of blobs without ink, for tests that look at boxes alone.
#ifndef DORVANE_TESTKIT_BLOB_CHAIN_H_
#define DORVANE_TESTKIT_BLOB_CHAIN_H_

#include <utility>
#include <vector>

#include "engine/lines/blob.h"

namespace dorvane::testkit {

// From left to right, as word building expects them.
inline Blob* MakeBlobChain(const std::vector<Rect>& boxes, int zone = 1) {
  Blob* first = nullptr;
  for (const Rect& box : boxes) {
    Blob* blob = BlobAlloc();
    blob->box = box;
    blob->zone_id = static_cast<uint16_t>(zone);
    first = BlobChainMergeByLeft(first, blob);
  }
  return first;
}

// Letters of one size on rows 100 to 130: each has the given gap before it, from right edge to left
// edge.
inline std::vector<Rect> LetterBoxes(const std::vector<int>& gaps, int width = 20) {
  std::vector<Rect> boxes;
  int left = 100;
  for (const int gap : gaps) {
    left += gap;
    boxes.push_back({left, 100, left + width, 130});
    left += width;
  }
  return boxes;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_BLOB_CHAIN_H_
