// The orientation vote looks whether a zone's ink runs in straight lines of text. Where it doesn't,
// because lines bend or step across the zone, it finds the lines strip by strip and builds them
// itself, in place of the line builder's grouping.
#ifndef DORVANE_ENGINE_LINES_ORIENTATION_VOTE_H_
#define DORVANE_ENGINE_LINES_ORIENTATION_VOTE_H_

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
  float coherence = 0;       // how well the bands of the strips line up, 0 to 1
  bool is_noisy = false;     // a third of the fragments are specks
  bool is_speckled = false;  // the zone is known to be full of them
};

// The deskewed rows of the fragments, when the caller knows them.
void OrientationVoteSetLimits(OrientationVote& vote, RowRange rows);

// True when the vote has built the lines of the zone; else everything is as before.
bool OrientationVoteBuildLines(OrientationVote& vote);

// How much of the ink fits into lines of text, and how sure that is; both in percent. The lines
// that were tried stand in the vote's list afterwards.
struct OrientationVoteResult {
  int32_t ratio = 0;
  int32_t confidence = 0;
};
OrientationVoteResult OrientationVoteRun(OrientationVote& vote);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ORIENTATION_VOTE_H_
