/*
 * Joins runs into blobs with a list of fronts, the latest runs of the components still open,
 * ordered from left to right. NextBlob pulls runs from the source, and TrackRun moves current_
 * along the fronts while it starts, continues, joins or retires them. When the last front of a
 * component retires, the component is closed and queued as a finished blob. This relies on runs
 * that arrive row by row and from left to right; an end code is held back until the queue is
 * empty.
 */
#include "engine/lines/fragment_tracker.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {

struct IntermediateFragment {
  EngineVector<Span> spans;
  // The number of fronts that point here. The component is closed and freed when it drops to 0, so
  // merging, branching and cutting must keep it exact.
  int front_count = 1;
  int32_t top = 0;
  int32_t bottom = 0;
  int32_t left = 0;
  int32_t right = 0;
  uint32_t pixel_count = 0;
  uint16_t hole_count = 0;
  bool is_cut = false;
  bool is_merged = false;  // the spans of one part stand behind those of another
};

namespace {

constexpr int32_t kNoColumn = -32'767;
constexpr int32_t kNoRow = -32'767;

constinit Pool<IntermediateFragment> g_components{"ifrag", kPageLifetime | kPassLifetime, 40};

void Add(IntermediateFragment& component, const Span& run) {
  component.spans.push_back(run);
  // Rows never go back within a zone, so the latest run is also the lowest.
  component.bottom = run.row;
  component.left = std::min(component.left, run.first);
  component.right = std::max(component.right, run.last);
  component.pixel_count += static_cast<uint32_t>(run.last - run.first + 1);
}

void StartWith(IntermediateFragment& component, const Span& run) {
  // The component must be empty. Its sides are set before Add, which would otherwise widen a box
  // that begins at column 0.
  component.top = run.row;
  component.left = run.first;
  component.right = run.last;
  Add(component, run);
}

IntermediateFragment* NewComponent(const Span& run, bool is_cut) {
  IntermediateFragment* const component = g_components.New();
  component->is_cut = is_cut;
  StartWith(*component, run);
  return component;
}

void Merge(IntermediateFragment& into, IntermediateFragment& other) {
  into.spans.insert(into.spans.end(), other.spans.begin(), other.spans.end());
  // The appended spans may lie in rows above the last one here, so CloseComponent has to sort
  // them.
  into.is_merged = true;
  into.front_count += other.front_count;
  into.top = std::min(into.top, other.top);
  into.bottom = std::max(into.bottom, other.bottom);
  into.left = std::min(into.left, other.left);
  into.right = std::max(into.right, other.right);
  into.pixel_count += other.pixel_count;
  into.hole_count = static_cast<uint16_t>(into.hole_count + other.hole_count);
  into.is_cut |= other.is_cut;
}

int32_t TallestBlob() {
  constexpr int32_t kWithoutResolution = 199;
  const RecognitionResolution& resolution = CurrentResolution();
  if (resolution.y == 0) return kWithoutResolution;
  // One less, because it is compared with a difference of rows. With a y resolution of 300 and
  // letters of at most 150 rows this gives 149, so a blob spans up to 150 rows.
  return std::max(resolution.y / 2, resolution.max_char_height) - 1;
}

}  // namespace

FragmentTracker::FragmentTracker(IpConnectivity connectivity)
    : touch_(connectivity == IpConnectivity::kEight ? 1 : 0),
      longest_speck_(AcqIsLowResolution() ? 0 : 1),
      most_rows_(TallestBlob()),
      last_row_(kNoRow),
      previous_right_(kNoColumn) {
  // These two stay at the ends of the list and have no component. The right one lies beyond the
  // columns of a page, so the loops that walk along the fronts stop there without a test for the
  // end.
  fronts_.push_back({.left = 0, .right = 0});
  fronts_.push_back({.left = kNever, .right = kNever});
  current_ = std::next(fronts_.begin());
}

FragmentTracker::~FragmentTracker() {
  for (Front& front : fronts_) {
    // Several fronts may share a component, so it is freed with the last of them.
    if (front.component != nullptr && --front.component->front_count == 0) {
      g_components.Free(front.component);
    }
  }
  while (finished_ != nullptr) BlobFree(std::exchange(finished_, finished_->next));
}

void FragmentTracker::SetTolerances(int32_t width, int32_t height) {
  width_tolerance_ = std::max(width, 0);
  height_tolerance_ = std::max(height, 0);
}

TrackerEndCode FragmentTracker::NextBlob(RunSource source, Blob*& blob) {
  while (finished_ == nullptr && end_ == TrackerEndCode::kNone) {
    Span run;
    int zone = 0;
    end_ =
        StateHasAny(EngineState::kCancelRequested) ? TrackerEndCode::kCancelled : source(run, zone);
    if (end_ != TrackerEndCode::kNone) {
      // Closes what is still open, so that those blobs are delivered before the end code.
      RetireAllFronts();
      break;
    }
    // The run already belongs to the new zone and is still tracked below, though the loop then
    // ends. Otherwise it would be lost, as the source does not deliver it again.
    if (zone != zone_) ChangeZone(zone);
    TrackRun(run);
  }
  blob = finished_;
  // The code is reported once and then cleared, so that the next call goes on with the following
  // zone.
  if (blob == nullptr) return std::exchange(end_, TrackerEndCode::kNone);
  finished_ = std::exchange(blob->next, nullptr);
  // The end pointer still points into the blob that is handed out. Without this the next finished
  // blob would be hung onto one that belongs to the caller.
  if (finished_ == nullptr) finished_end_ = &finished_;
  if (touch_ == 0) blob->flags |= kBlobFourConnected;
  return TrackerEndCode::kNone;
}

void FragmentTracker::ChangeZone(int zone) {
  if (zone_ != 0) {
    // Must come before zone_ changes, since CloseComponent stamps the blobs with it.
    RetireAllFronts();
    end_ = TrackerEndCode::kZoneChange;
    last_row_ = kNoRow;
  }
  zone_ = zone;
}

// Fronts that no run of the last row has reached are finished, and after an empty row all are.
void FragmentTracker::ChangeRow(int32_t row) {
  // Left of current_ stand the fronts that the last row continued or started. Going back to the
  // first retires them too: after row 5 this happens for a run in row 7, but not for one in row 6.
  if (row > last_row_ + 1) current_ = std::next(fronts_.begin());
  while (current_ != std::prev(fronts_.end())) RetireFront();
  current_ = std::next(fronts_.begin());
  last_row_ = row;
  previous_right_ = kNoColumn;
}

void FragmentTracker::TrackRun(const Span& run) {
  if (run.row != last_row_) ChangeRow(run.row);
  // Fronts that end left of this run can't be touched by later runs of the row either. With touch_
  // at 1, a front that ends in column 10 still reaches a run that begins in 11; with 0 it is
  // retired.
  if (run.first > previous_right_ + touch_) {
    while (run.first > current_->right + touch_) RetireFront();
  }
  if (run.last + touch_ < current_->left) {
    StartFront(run);
  } else {
    ContinueFront(run);
  }
}

// The run touches no front that is still to come. It may touch what the front before the current
// one was in the row above, though a run further left has already continued that one: then the
// component branches.
void FragmentTracker::StartFront(const Span& run) {
  Front front = {.left = run.first, .right = run.last};
  Front& previous = BeforeCurrent();
  const bool is_alone = run.first > previous_right_ + touch_;
  // A dropped speck leaves no front behind, so a run below it can't join it.
  if (is_alone && run.last - run.first + 1 <= longest_speck_) return;
  if (is_alone || previous.component == nullptr) {
    front.component = NewComponent(run, false);
  } else {
    front.component = previous.component;
    ++front.component->front_count;
    Add(*front.component, run);
    front.branch_row = run.row;
    // The new front now stands between the previous one and whatever branched off that earlier. So
    // it takes over the older row, and the previous front gets this one.
    front.last_branch_row = std::exchange(previous.last_branch_row, run.row);
  }
  fronts_.insert(current_, front);
}

void FragmentTracker::ContinueFront(const Span& run) {
  Front& front = *current_;
  int32_t old_right = kNoColumn;
  if (front.component == nullptr) {
    // A cut took the component away, so this is the rest of a larger one and is marked as cut.
    front.component = NewComponent(run, true);
  } else if (run.row - front.component->top > most_rows_) {
    CutComponent(front);
    StartWith(*front.component, run);
  } else {
    Add(*front.component, run);
    // Kept just when the component goes on. After a cut it stays at kNoColumn, so that a run
    // further right is not tied to the part above the cut.
    old_right = front.right;
  }
  front.left = run.first;
  front.right = run.last;
  if (Front& previous = BeforeCurrent();
      run.first <= previous_right_ + touch_ && previous.component != nullptr) {
    JoinFronts(front, previous, true, run.row);
    // The two fronts are linked through the run above, so white between them begins anew in this
    // row. JoinFronts needs the older rows and has to come first.
    previous.last_branch_row = run.row;
    front.branch_row = run.row;
  }
  ++current_;
  previous_right_ = old_right;

  // The run may reach across the fronts that follow.
  while (current_->left <= run.last + touch_) {
    if (current_->component != nullptr) {
      // Joining comes before retiring; otherwise the other component could lose its last front and
      // be closed as a blob of its own.
      JoinFronts(front, *current_, false, run.row);
      if (current_->last_branch_row != kNever) front.last_branch_row = current_->last_branch_row;
    }
    // A later run of this row may still touch what the absorbed front was in the row above.
    previous_right_ = current_->right;
    RetireFront();
  }
}

void FragmentTracker::RetireFront() {
  if (IntermediateFragment* const component = current_->component;
      component != nullptr && --component->front_count == 0) {
    CloseComponent(*component);
    g_components.Free(component);
  }
  // Erasing moves current_ on to the next front, which is what lets the callers loop.
  current_ = fronts_.erase(current_);
}

void FragmentTracker::RetireAllFronts() {
  current_ = std::next(fronts_.begin());
  while (current_ != std::prev(fronts_.end())) RetireFront();
  previous_right_ = kNoColumn;
}

// Two fronts of one component that meet have closed a ring around some white, unless they parted
// only just before.
void FragmentTracker::JoinFronts(Front& first, Front& second, bool second_is_left, int32_t row) {
  constexpr int32_t kLowestHole = 3;
  IntermediateFragment* const joined = first.component;
  IntermediateFragment* const other = second.component;
  if (joined == other) {
    const Front& left = second_is_left ? second : first;
    const Front& right = second_is_left ? first : second;
    // Fronts that part in row 10 and meet in row 13 have 3 rows of white between them and make a
    // hole; meeting in row 12 they don't. If neither row is known, kNever is far from an ordinary
    // row and the ring counts.
    const int32_t parted = std::min(left.last_branch_row, right.branch_row);
    if (std::abs(row - parted) >= kLowestHole) ++joined->hole_count;
    return;
  }
  Merge(*joined, *other);
  // The other component may have further arms anywhere in the list. They have to be moved over
  // before it is freed, and Merge has already counted them.
  for (Front& front : fronts_) {
    if (front.component == other) front.component = joined;
  }
  g_components.Free(other);
}

// What was found so far becomes a blob, and the component starts again, empty, with this front
// alone.
void FragmentTracker::CutComponent(Front& front) {
  IntermediateFragment& component = *front.component;
  component.is_cut = true;
  CloseComponent(component);
  // Resets the front count to 1 as well, which fits because the loop below detaches the other
  // fronts. Those start components of their own if a run continues them.
  component = {};
  component.is_cut = true;
  for (Front& other : fronts_) {
    if (&other != &front && other.component == &component) other.component = nullptr;
  }
}

void FragmentTracker::CloseComponent(IntermediateFragment& component) {
  const int32_t height = component.bottom - component.top;
  const int32_t width = component.right - component.left;
  // Both sizes are one less than the pixels they span. With tolerances of 2, a blob of 2 by 2
  // pixels is dropped, while a single row of 3 is kept.
  if (height < height_tolerance_ && width < width_tolerance_) return;
  if (component.is_merged) {
    // Runs of one row don't overlap, so their last columns put them in order as well as their
    // first would.
    std::ranges::sort(component.spans, {},
                      [](const Span& span) { return std::pair(span.row, span.last); });
  }
  Blob* const blob = BlobAlloc();
  blob->box = {component.left, component.top, component.right, component.bottom};
  blob->spans = std::move(component.spans);
  blob->pixel_count = component.pixel_count;
  blob->zone_id = static_cast<uint16_t>(zone_);
  blob->hole_count = component.hole_count;
  int flags = component.is_cut ? kBlobCut : 0;
  const RecognitionResolution& resolution = CurrentResolution();
  if (height >= resolution.min_char_height && width >= resolution.min_char_width) {
    flags |= kBlobLetterSize;
  }
  blob->flags = static_cast<uint16_t>(flags);
  *finished_end_ = blob;
  // The next blob is hung on here, which keeps the queue in the order of closing.
  finished_end_ = &blob->next;
}

}  // namespace dorvane
