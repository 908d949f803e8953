// The blobs of a drawn image, as the tracker finds them.
#ifndef DORVANE_TESTKIT_PAGE_BLOBS_H_
#define DORVANE_TESTKIT_PAGE_BLOBS_H_

#include <vector>

#include "engine/lines/fragment_tracker.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

// The caller frees them.
inline std::vector<Blob*> PageBlobs(const PageImage& image, int of_zone = 1) {
  // The search goes on after run.last, so -1 makes the first call begin at column 0. The lambda
  // holds this by reference and thus remembers its place between calls.
  Span run = {0, 0, -1};
  const auto next_run = [&](Span& next, int& zone) {
    // Row by row, left to right: "##.#" gives the runs 0 to 1 and 3 to 3, and a row without
    // further ink leads to the next.
    for (int x = run.last + 1; run.row < image.height; ++run.row, x = 0) {
      while (x < image.width && !image.Get(x, run.row)) ++x;
      if (x == image.width) continue;
      run.first = x;
      while (x < image.width && image.Get(x, run.row)) ++x;
      run.last = x - 1;
      next = run;
      zone = of_zone;
      return TrackerEndCode::kNone;
    }
    return TrackerEndCode::kEndOfInput;
  };
  std::vector<Blob*> blobs;
  FragmentTracker tracker(IpConnectivity::kEight);
  for (Blob* blob = nullptr; tracker.NextBlob(next_run, blob) == TrackerEndCode::kNone;) {
    blobs.push_back(blob);
  }
  return blobs;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PAGE_BLOBS_H_
