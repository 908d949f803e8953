#include "engine/lines/zone_orientation.h"

#include <utility>

#include "engine/lines/line_measures.h"

namespace dorvane {
namespace {

// The vote compares letters where they stand, so its lines have to be level.
void LevelFragments(FragmentList& fragments, double angle) {
  ApplySkewToFragments(fragments, angle);
  for (SmartFragmentPointer& fragment : fragments) {
    const int32_t rows = std::exchange(fragment->row_offset, 0);
    fragment->box.top += rows;
    fragment->box.bottom += rows;
    RunShapeExpandX(fragment->shape, 0, 0, rows);
  }
}

}  // namespace

OrientationVoteResult ZoneOrientationVote(const SpanAllocator& image, const RunShape& shape,
                                          const ShapeScale& scale) {
  const RegionQuery query{
      .allocator = &image, .connectivity = IpConnectivity::kEight, .shape = shape, .scale = scale};
  // The shapes are there from the start: nobody finds moved fragments in the image.
  const FragmentVector found = RegionQueryExtract(query, FragmentShapes::kAtOnce);
  FragmentList fragments(found.begin(), found.end());
  LevelFragments(fragments, SkewAngleFromFragments(found));
  ZoneLineList lines;
  const LineBuildParams params = LineBuildParamsFor(image.x_resolution, image.y_resolution);
  OrientationVote vote(params, 0, 0, fragments, lines);
  return OrientationVoteRun(vote);
}

}  // namespace dorvane
