// A FragmentTracker joins runs of ink into blobs: what is left of a blob when a stroke was cut out
// of it falls into its parts this way. Runs come row by row, each row from left to right, and a
// blob is finished as soon as no later run can touch it.
//
//   FragmentTracker tracker(IpConnectivity::kEight);
//   while (tracker.NextBlob(source, blob) == TrackerEndCode::kNone) ...
//
// Blobs that would grow taller than any letter are cut.
#ifndef DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_
#define DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_

#include <cstdint>
#include <list>

#include "engine/lines/blob.h"
#include "engine/runtime/engine_vector.h"
#include "ipcore/ip_components.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

enum class TrackerEndCode : int {
  kNone = 0,
  kZoneChange = -4,  // the blobs of the next zone follow
  kCancelled = -6,
  kEndOfInput = -7,
};

// Delivers the next run and its zone, or answers kEndOfInput.
using RunSource = IpFunctionRef<TrackerEndCode(Span& run, int& zone)>;

// A blob that may still grow.
struct IntermediateFragment;

class FragmentTracker {
 public:
  explicit FragmentTracker(IpConnectivity connectivity);
  ~FragmentTracker();
  FragmentTracker(const FragmentTracker&) = delete;
  FragmentTracker& operator=(const FragmentTracker&) = delete;

  // Blobs that are both narrower and lower are dropped. A blob of one row is 0 high. Both are 2 at
  // first.
  void SetTolerances(int32_t width, int32_t height);

  // kNone with the next finished blob, which then belongs to the caller; otherwise why there is
  // none, and null.
  TrackerEndCode NextBlob(RunSource source, Blob*& blob);

 private:
  // The latest run of a component; a component with several arms has several fronts.
  struct Front {
    IntermediateFragment* component = nullptr;  // null where a cut has taken it away
    int32_t left = 0;
    int32_t right = 0;
    int32_t branch_row = kNever;       // where it branched off the front to its left
    int32_t last_branch_row = kNever;  // where a front branched off it to the right
  };
  using Fronts = std::list<Front, PartitionAllocator<Front>>;
  static constexpr int32_t kNever = 32'767;

  void TrackRun(const Span& run);
  void ContinueFront(const Span& run);
  void StartFront(const Span& run);
  void ChangeZone(int zone);
  void ChangeRow(int32_t row);
  void RetireFront();
  void RetireAllFronts();
  void JoinFronts(Front& first, Front& second, bool second_is_left, int32_t row);
  void CutComponent(Front& front);
  void CloseComponent(IntermediateFragment& component);
  Front& BeforeCurrent() { return *std::prev(current_); }

  const int32_t touch_;          // how far apart two runs may be that touch
  const int32_t longest_speck_;  // a run by itself must be longer to start a blob
  const int32_t most_rows_;
  int32_t width_tolerance_ = 2;
  int32_t height_tolerance_ = 2;

  // From left to right, between one that stands left of the page and one right of it.
  Fronts fronts_;
  Fronts::iterator current_;  // the next one that a run may touch
  int32_t last_row_;
  int32_t previous_right_;  // where the front before the current one ended in the row above
  int zone_ = 0;

  Blob* finished_ = nullptr;  // in the order in which they were closed
  Blob** finished_end_ = &finished_;
  TrackerEndCode end_ = TrackerEndCode::kNone;  // follows the finished ones
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_FRAGMENT_TRACKER_H_
