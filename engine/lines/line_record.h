// A LineRecord is one line of text while it is being found: its fragments, and what was measured on
// them. The word stage gets the fragments as blobs, and the line's references with them.
#ifndef DORVANE_ENGINE_LINES_LINE_RECORD_H_
#define DORVANE_ENGINE_LINES_LINE_RECORD_H_

#include <cstdint>
#include <list>
#include <optional>

#include "engine/fragments/fragment_containers.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/level_shift.h"
#include "engine/lines/row_range.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct PlaceRange {
  int Count() const { return end - first; }

  int first;
  int end;
};

// Where the characters of a typewritten line stand (typed_places.h).
struct TypedPlaces {
  bool IsNone() const { return pitch == 0; }
  double LeftEdge(int place) const { return start + place * pitch; }

  // Those that one piece of ink takes. Letters that touch take one each, and heavy ones stick out
  // of theirs, but not as far as a full stop reaches into its own.
  PlaceRange Of(int32_t left, int32_t right) const;

  double pitch = 0;  // the width of a place
  double start = 0;  // the left edge of one
};

// What a line as a whole says about its letters. Rows are rows of the page; they hold for the whole
// line, as if it ran straight.
struct LineReferences {
  bool is_known = false;
  int32_t top = 0;
  int32_t bottom = 0;
  int32_t baseline = 0;
  int32_t x_height = 0;  // the mean line is x_height rows above the baseline
  int32_t median_height = 0;
  int32_t stroke_width_2_percent = 0;
  int32_t stroke_width_5_percent = 0;
  int32_t median_stroke_width_by_count = 0;
  int32_t median_stroke_width = 0;
  int32_t dot_ink = 0;    // that full stops of its zone hardly ever lack; 0 when unknown
  LevelShift level = {};  // what the line was moved by
  TypedPlaces places = {};
};

struct LineRecord {
  FragmentBox box;  // around the main fragments
  LineReferences references;
  LevelShift course;  // of the lines of its zone
  int zone_id = 0;

  FragmentList main;       // the text, from left to right
  FragmentList secondary;  // small things in the line's rows: dots, accents, noise
  FragmentList marks;      // secondary fragments close to the ink of main ones
  FragmentList rules;      // pieces of rule lines that were cut from the text

  // The first fragments of words, in the order of the main list. A word ends where the next one
  // starts. Some words start only because a vertical rule stands between them and the one before.
  using Starts = EngineVector<FragmentList::const_iterator>;
  Starts word_starts;
  Starts gap_starts;  // those that a gap sets apart

  // In deskewed rows.
  RowRange claim;  // where the line takes fragments
  RowRange band;   // of the row profile that the line was made from
  RowRange text;   // that the main fragments reach

  int32_t left_x = 0;  // of the first main fragment of some height
  int32_t right_x = 0;
  bool has_two_rows = false;  // of small fragments

  // In deskewed rows, where tops, bottoms and heights of the fragments agree about them.
  bool has_reference_rows = false;
  int32_t baseline_row = 0;
  int32_t mean_line_row = 0;
  int32_t x_height_rows = 0;

  const LineRecord* letters_beside = nullptr;  // the nearest line, of one that holds marks alone

  std::optional<FragmentRuns> mean_runs;  // of its letters, once somebody has asked for them
};

// Lines from top to bottom. A line stays where it is in memory, also when it is spliced into
// another list.
using ZoneLineList = std::list<LineRecord, PartitionAllocator<LineRecord>>;

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_RECORD_H_
