// A FragmentTracker joins runs of ink into blobs: letters whose strokes were cut apart are put
// together again with it. Runs come row by row, each row from left to right; a blob is finished as
// soon as no run can touch it any more.
//
//   FragmentTracker tracker(IpConnectivity::kEight);
//   Blob* blob;
//   while (TrackerNextBlob(blob, tracker, source) == TrackerEndCode::kNone) ...
#ifndef DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_
#define DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_

#include <cstdint>
#include <memory>

#include "engine/lines/blob.h"
#include "ipcore/ip_components.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

enum class TrackerEndCode : int {
  kNone = 0,
  kNoSpan = -1,      // open components stay, but for very long ones
  kRetries = -2,     // from a source: nothing now, ask again
  kZoneChange = -4,  // runs of another zone follow
  kCancelled = -6,
  kEndOfInput = -7,
  kPause = -8,  // open components stay
};

// Delivers the next run and its zone, or says why there is none.
using RunSource = IpFunctionRef<TrackerEndCode(Span& run, int& zone_id)>;

struct TrackerState;

class FragmentTracker {
 public:
  explicit FragmentTracker(IpConnectivity connectivity);
  ~FragmentTracker();
  FragmentTracker(const FragmentTracker&) = delete;
  FragmentTracker& operator=(const FragmentTracker&) = delete;

  // Blobs lower and narrower than these are dropped; both are 2 at first.
  void SetTolerances(int32_t width, int32_t height);

  TrackerState& State() { return *state_; }

 private:
  std::unique_ptr<TrackerState> state_;
};

// The next finished blob, which belongs to the caller; null with any other answer than kNone.
TrackerEndCode TrackerNextBlob(Blob*& blob, FragmentTracker& tracker, RunSource source);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_
