// A LineBuilder turns the fragments of a zone into lines of text. It lives while BuildZoneLines
// (zone_lines.h) works on the zone; its passes run in the order of ZoneLinePass.
//
//   source --WideFragmentPass--> working --grouping, leftovers--> lines
//                          `---> rules ------------------------'
#ifndef DORVANE_ENGINE_LINES_LINE_BUILDER_H_
#define DORVANE_ENGINE_LINES_LINE_BUILDER_H_

#include <cstdint>

#include "engine/fragments/fragment_containers.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/line_record.h"
#include "engine/lines/rule_segments.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// What the page's resolution means for its lines, in pixels.
struct LineBuildParams {
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  int32_t max_text_height = 0;  // two inches
  int32_t min_text_height = 0;  // 40 thousandths of an inch
  int32_t x_small_size = 0;     // 6 thousandths of an inch
  int32_t y_small_size = 0;
};

LineBuildParams LineBuildParamsFor(int32_t x_resolution, int32_t y_resolution);

struct LineBuilder {
  LineBuilder(const LineBuildParams& build_params, const LevelShift& line_course, int zone,
              FragmentVector& fragments, const RegionQuery& region_query, ZoneLineList& line_list)
      : params(build_params),
        course(line_course),
        zone_id(zone),
        source(fragments),
        query(region_query),
        lines(line_list) {}

  const LineBuildParams& params;
  const LevelShift course;  // of the lines
  const int zone_id;
  bool is_rule_zone = false;  // vertical rules cross the lines of the zone

  FragmentVector& source;  // empty after WideFragmentPass
  FragmentList working;    // not in a line yet
  FragmentList rules;      // bars that were cut out of wide fragments
  const RegionQuery& query;
  ZoneLineList& lines;
  EngineVector<RuleSegment> rule_segments;  // which words may be underlined by

  // For each deskewed row of the zone. Grouping uses them again and again.
  EngineVector<int32_t> profile;
  EngineVector<int32_t> bottom_counts;
  EngineVector<int32_t> height_counts;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_BUILDER_H_
