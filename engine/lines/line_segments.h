// A second way from the ink of zones to lines of text, beside the line builder (zone_lines.h): the
// page's runs become blobs, blobs that stand together become line segments of up to two thirds of
// an inch, and segments that continue each other become lines. It knows nothing of skew or bent
// lines, and recognition doesn't use it.
//
//   LineSegmentPass pass(ZoneSourceTextZones());
//   BlobLine line;
//   while (pass.TrackLineSegments(line) != NextLine::kNoMoreZones) ...
#ifndef DORVANE_ENGINE_LINES_LINE_SEGMENTS_H_
#define DORVANE_ENGINE_LINES_LINE_SEGMENTS_H_

#include <array>
#include <cstdint>
#include <list>

#include "engine/lines/fragment_tracker.h"
#include "engine/lines/next_line.h"
#include "engine/lines/run_sources.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/zone_row_scan.h"

namespace dorvane {

struct LineSegment {
  Rect box;
  Blob* blobs = nullptr;  // from left to right
  uint32_t pixel_count = 0;
  LineSegment* right = nullptr;  // the one that continues it
  bool is_continued = false;     // from one to its left
  bool starts_zone = false;      // stands at the zone's upper left corner, like an initial
  bool is_text = false;          // for sure
  bool spans_lines = false;      // reaches over others that are text, and stays by itself
};

class LineSegmentPass {
 public:
  explicit LineSegmentPass(ZoneSource zones);
  ~LineSegmentPass();
  LineSegmentPass(const LineSegmentPass&) = delete;
  LineSegmentPass& operator=(const LineSegmentPass&) = delete;

  // The next line, as NextLineBlobs hands them out, but without references. kNotNow when the host
  // has cancelled.
  NextLine TrackLineSegments(BlobLine& line);

 private:
  // Segments lie in the slot of their middle column, the lowest one first.
  using Slot = std::list<LineSegment, PartitionAllocator<LineSegment>>;
  static constexpr size_t kSlotCount = 55;

  TrackerEndCode ReadZone();
  bool AcceptBlob(Blob* blob, Blob*& pieces);
  void DropSpecks();
  void File(Blob* blob);
  void DropTexture(Slot& slot);
  void MarkText();
  void JoinWithinSlot(Slot& slot);
  void JoinAcrossSlots(size_t slot);
  void Link();
  Blob* TakeLine(LineSegment& first);
  Slot& SlotOf(const Rect& box);

  ZoneRowSource source_;
  FragmentTracker tracker_;
  std::array<Slot, kSlotCount> slots_;
  EngineVector<Blob*> blobs_;     // of the zone that is being read
  EngineVector<BlobLine> lines_;  // still to be handed out, the last one first
  int zone_ = 0;
  Rect zone_box_;
  bool is_at_end_ = false;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_SEGMENTS_H_
