/*
 * Hands out the text of zones line by line, each as a chain of blobs with its reference rows. One
 * shared state keeps the source of zones, the zone in work and the next line in it.
 * ZoneLineIterStart must come first and enters the first zone. NextLineBlobs then turns one line
 * after another into blobs, and moves on to the next zone when the lines run out. ZoneLineIterEnd
 * drops what is left. The same state tells how much of the text is done and which rows have been
 * reached.
 */
#include "engine/lines/next_line.h"

#include <algorithm>
#include <utility>

#include "engine/fragments/fragment.h"
#include "engine/fragments/fragment_shape.h"
#include "engine/lines/blob_shape.h"
#include "engine/lines/level_text.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/typed_places.h"
#include "engine/lines/zone_lines.h"
#include "engine/runtime/median.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_row_scan.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// The iterator points into the list that lines points to, so both hold only while zone isn't 0.
struct State {
  ZoneSource zones;
  int zone = 0;  // whose lines are taken; 0 when there is none
  ZoneLineList* lines = nullptr;
  ZoneLineList::iterator next;
  int32_t lowest_row = 0;  // that a line of the zone has reached
  bool keeps_lines = false;
  double page_pitch = 0;  // of typewriter print

  // Pixels of all text zones, of those whose lines were taken, and of the one in work.
  double text_area = 0, taken_area = 0, zone_area = 0;
  size_t zone_lines = 0, taken_lines = 0;
};
State g_state;

double AreaOf(int zone) {
  const Rect box = ZoneGetBox(zone);
  return 1.0 * box.Width() * box.Height();
}

// The right edges, from left to right, of the zones within a compound zone that a row runs through.
EngineVector<int32_t> ChainedZoneEdgesAt(int zone, int32_t row) {
  EngineVector<int32_t> edges;
  // The walk begins behind the zone itself, so its own box gives no edge.
  for (int part = ZoneGetInt(zone, ZoneProperty::kNextInChain); part > 0;
       part = ZoneGetInt(part, ZoneProperty::kNextInChain)) {
    const Rect box = ZoneGetBox(part);
    if (box.top < row && row < box.bottom) edges.push_back(box.right);
  }
  std::ranges::sort(edges);
  return edges;
}

// In a compound zone the text of every other part gets a side mark, so that no word reaches from
// one part into the next.
void ZoneMarkFragmentSides(int zone, ZoneLineList& lines) {
  // Needs fragments from left to right. With edges at 100 and 200, centres at 50, 150 and 250 get
  // false, true and false. A fragment that skips a whole part flips the side just once, so it
  // still differs from its neighbour.
  for (LineRecord& line : lines) {
    const int32_t middle = (line.references.baseline + line.references.top) / 2;
    const EngineVector<int32_t> edges = ChainedZoneEdgesAt(zone, middle);
    auto edge = edges.begin();
    bool side = false;
    bool is_first = true;
    for (SmartFragmentPointer& fragment : line.main) {
      const int32_t centre = fragment->box.MiddleX();
      if (!is_first && edge != edges.end() && centre > *edge) side = !side;
      edge = std::lower_bound(edge, edges.end(), centre);
      fragment->side_mark = side;
      is_first = false;
    }
  }
}

// Shifts the blobs to level, then measures the line anew, since its old rows belong to the slanted
// text.
void MakeLevel(BlobLine& line) {
  LineReferences& references = line.references;
  Rect text;
  EngineVector<int32_t> bottoms;
  for (Blob* blob = line.blobs; blob != nullptr; blob = blob->next) {
    BlobMakeLevel(*blob, references.level);
    BoxUnion(text, blob->box);
    g_state.lowest_row = std::max(g_state.lowest_row, blob->box.bottom);
    // Low marks such as stops would pull the baseline off. With an x-height of 20, a blob counts
    // from 16 rows up. If none does, the old baseline stays.
    if (blob->box.Height() > 3 * references.x_height / 4) bottoms.push_back(blob->box.bottom);
  }
  references.top = text.top;
  references.bottom = text.bottom;
  if (bottoms.empty()) return;
  references.baseline = Median(bottoms);
}

void EnterNextZone() {
  g_state.lowest_row = 0;
  g_state.lines = nullptr;
  g_state.zone = 0;
  // The zone just left now counts with its whole area. At the start this adds nothing, as the area
  // has been cleared.
  g_state.taken_area += std::exchange(g_state.zone_area, 0);
  g_state.taken_lines = 0;
  const int zone = g_state.zones ? g_state.zones() : 0;
  // Zone stays 0, and from then on NextLineBlobs answers that there are no more zones.
  if (zone < 1) return;
  ZoneLineList& lines = BuildZoneLines(zone);
  FileZoneRules(zone);
  if (ZoneGetType(zone) == ZoneType::kFramed) ZoneMarkFragmentSides(zone, lines);
  g_state.zone = zone;
  g_state.lines = &lines;
  g_state.next = lines.begin();
  g_state.zone_area = AreaOf(zone);
  // Counted now, because lines may be erased as they are taken.
  g_state.zone_lines = lines.size();
  const EngineVector<LevelShift> levels = LevelShiftsOf(zone, lines);
  const EngineVector<TypedPlaces> places = TypedPlacesOf(lines, g_state.page_pitch);
  size_t i = 0;
  for (LineRecord& line : lines) {
    // Must be set before the first line is taken, since NextLineBlobs copies the references.
    line.references.level = levels[i];
    line.references.places = places[i++];
  }
}

// Whether to go on when memory is short. Words that end give some back; without any, the host
// decides.
bool SpanBudgetCheck(bool words_are_queued) {
  if (!MemoryIsLow()) return true;
  if (words_are_queued) return false;
  TraceStep(TraceStepCode::kMemoryLow);
  return !StateHasAny(EngineState::kCancelRequested);
}

uint16_t BlobFlagsOf(const Fragment& fragment) {
  const RecognitionResolution& resolution = CurrentResolution();
  const FragmentBox& box = fragment.box;
  int flags = 0;
  if (box.Down() >= resolution.min_char_height && box.Across() >= resolution.min_char_width) {
    flags |= kBlobLetterSize;
  }
  if (fragment.type == FragmentType::kBeforeText) flags |= kBlobSpecialFragment;
  if (fragment.type == FragmentType::kRebuiltPiece) flags |= kBlobSplitPiece;
  if (fragment.side_mark) flags |= kBlobSideMark;
  return static_cast<uint16_t>(flags);
}

// Null for a fragment without runs: nobody could read it.
Blob* BlobFromFragmentLine(Fragment& fragment, int zone) {
  const RunShape& shape = FragmentGetShape(fragment);
  if (shape.IsEmpty()) return nullptr;
  Blob* const blob = BlobAlloc();
  blob->box = fragment.box;
  blob->pixel_count = fragment.pixel_count;
  blob->flags = BlobFlagsOf(fragment);
  blob->zone_id = static_cast<uint16_t>(zone);
  const int32_t resolution =
      fragment.owner != nullptr ? fragment.owner->allocator->y_resolution : 0;
  // A hundredth of the resolution, but at least 1: 300 gives 3, and a fragment without an owner
  // gives 1.
  blob->least_hole = static_cast<uint16_t>(std::max(resolution / 100, 1));
  blob->spans.reserve(shape.runs.size());
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    for (const ShapeRun& run : shape.Row(y)) blob->spans.push_back({y, run.first, run.last});
  }
  return blob;
}

// Chains the blobs in the order of the fragments. The result is null when no fragment yields a
// blob.
Blob* BlobsOfLine(const LineRecord& line, int zone) {
  const bool is_inverted = ZoneIsInvertedFlag(zone);
  Blob* first = nullptr;
  Blob** end = &first;
  for (const SmartFragmentPointer& fragment : line.main) {
    Blob* const blob = BlobFromFragmentLine(*fragment, zone);
    if (blob == nullptr) continue;
    // Comes before the mask test, so dropped blobs count as reached too.
    g_state.lowest_row = std::max(g_state.lowest_row, blob->box.bottom);
    if (is_inverted && BlobOutsideZoningMask(*blob)) {
      BlobFree(blob);
      continue;
    }
    *end = blob;
    // The end always points to the link to fill next, so the first blob needs no case of its own.
    end = &blob->next;
  }
  return first;
}

}  // namespace

// Neither the start nor the end of a run changes this setting.
void KeepZoneLines(bool keep) {
  g_state.keeps_lines = keep;
}

void ZoneLineIterStart(ZoneSource zones) {
  g_state.zones = std::move(zones);
  g_state.page_pitch = 0;
  g_state.text_area = g_state.taken_area = g_state.zone_area = 0;
  for (const int zone : ZoneWalk(ZoneClass::kText)) g_state.text_area += AreaOf(zone);
  EnterNextZone();
}

void ZoneLineIterEnd() {
  if (g_state.zone != 0) ZoneLinesReset(g_state.zone);  // some of its lines are gone
  g_state.zones = nullptr;
  g_state.zone = 0;
  // Without text area, ShareOfTextTaken gives 1.
  g_state.text_area = 0;
}

// Any answer but kLine leaves the line empty. After kNotNow nothing has been taken, so the same
// call can be repeated.
NextLine NextLineBlobs(bool words_are_queued, BlobLine& line) {
  line = {};
  if (!SpanBudgetCheck(words_are_queued)) return NextLine::kNotNow;
  if (g_state.zone == 0) return NextLine::kNoMoreZones;
  const int zone = g_state.zone;
  if (g_state.next == g_state.lines->end()) {
    if (!g_state.keeps_lines) ZoneLinesReset(zone);
    // By the time kZoneEnd is returned, the state already stands in the next zone. A zone without
    // lines gives kZoneEnd at once.
    EnterNextZone();
    return NextLine::kZoneEnd;
  }
  // The references are copied here, before the record may be erased below.
  line = {BlobsOfLine(*g_state.next, zone), zone, g_state.next->references};
  ++g_state.taken_lines;
  if (!line.references.level.IsNone()) MakeLevel(line);
  g_state.next = g_state.keeps_lines ? std::next(g_state.next) : g_state.lines->erase(g_state.next);
  return NextLine::kLine;
}

double ShareOfTextTaken() {
  if (g_state.text_area <= 0) return 1;
  const double lines = static_cast<double>(std::max<size_t>(g_state.zone_lines, 1));
  // Lines count alike, whatever their size: 3 of 10 lines in a zone of 200 pixels give 60. With
  // 400 taken before and 1000 in all, the share is 0.46.
  const double of_zone = g_state.zone_area * static_cast<double>(g_state.taken_lines) / lines;
  return std::min((g_state.taken_area + of_zone) / g_state.text_area, 1.0);
}

bool ZoneLinesPendingBelow(int zone, int32_t row) {
  // Rows grow downwards. Zones other than the one in work give false, whether done or still to
  // come.
  return zone == g_state.zone && row > g_state.lowest_row;
}

}  // namespace dorvane
