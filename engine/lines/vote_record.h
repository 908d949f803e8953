// What the orientation vote (zone_orientation_vote.h) knows of a zone while it looks for lines:
// strips, the bands in them, and the tracks that run from strip to strip.
#ifndef DORVANE_ENGINE_LINES_VOTE_RECORD_H_
#define DORVANE_ENGINE_LINES_VOTE_RECORD_H_

#include <cstdint>
#include <list>

#include "engine/fragments/fragment_containers.h"
#include "engine/lines/line_builder.h"
#include "engine/lines/line_track.h"

namespace dorvane {

// A stretch of rows of a profile that may be a line.
struct ProfileBand {
  RowRange rows;
  int32_t peak = 0;
  int32_t start_valley = 0;  // the profile where the band starts and ends
  int32_t end_valley = 0;
};

// One of the columns of text that a zone is cut into.
struct VoteStrip {
  EngineVector<LineTrack*> tracks;  // those that pass through it, top to bottom
  EngineVector<ProfileBand> bands;
  EngineVector<uint32_t> profile;  // for each row of the vote, until the bands are known
  int32_t first_column = 0;
  int32_t last_column = 0;
  int32_t median_gap = 0;  // between bands; -1 with fewer than two
};

struct OrientationVote {
  OrientationVote(const LineBuildParams& build_params, const LevelShift& line_course, int zone,
                  FragmentList& fragment_list, ZoneLineList& line_list)
      : params(build_params),
        course(line_course),
        zone_id(zone),
        fragments(fragment_list),
        lines(line_list),
        min_height(build_params.min_text_height) {}

  const LineBuildParams& params;
  const LevelShift course;
  const int zone_id;
  FragmentList& fragments;  // the vote takes out what it places
  ZoneLineList& lines;

  FragmentBox box;
  RowRange rows;  // deskewed rows of the fragments
  bool has_rows = false;

  EngineVector<VoteStrip> strips;  // from left to right
  std::list<LineTrack, PartitionAllocator<LineTrack>> tracks;

  int32_t median_width = 0;
  int32_t median_height = 0;
  int32_t median_thickness = 0;
  int32_t min_height;
  int64_t small_mass = 0;  // ink of the fragments below a 25th of an inch
  int64_t large_mass = 0;
  float coherence = 0;          // how well the bands of the strips line up, 0 to 1
  bool holds_no_lines = false;  // but noise or a pattern
  bool is_noisy = false;        // a third of the fragments are specks
  bool is_speckled = false;     // the zone is known to be full of them
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_VOTE_RECORD_H_
