/*
 * Gathers the ink of the current page under a shape, levels it and puts it to the orientation
 * vote. The course of the lines is measured from the fragments as they were found; then they are
 * shifted by it, and the vote runs over the result. A current page has to be there.
 */
#include "engine/lines/zone_orientation_vote.h"

#include <utility>

#include "engine/fragments/region_query.h"
#include "engine/lines/line_course.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// The vote compares letters where they stand, so its lines have to be level.
void LevelFragments(FragmentList& fragments, const LevelShift& course) {
  DeskewFragments(fragments, course);
  for (SmartFragmentPointer& fragment : fragments) {
    // The offset moves into box and shape and is set to zero, or it would count twice.
    const int32_t rows = std::exchange(fragment->row_offset, 0);
    fragment->box.top += rows;
    fragment->box.bottom += rows;
    RunShapeExpandX(fragment->shape, 0, 0, rows);
  }
}

}  // namespace

ZoneOrientation ZoneOrientationVote(const OutlineShape& shape) {
  const PageRecord& page = CurrentPage();
  const Bitmap image(
      {.width = page.width, .height = page.height, .margins = kNoMargins, .stride = page.stride},
      reinterpret_cast<uint32_t*>(page.data), PixelOrder::kEngine);
  const SpanAllocator allocator{
      .image = image, .x_resolution = page.x_resolution, .y_resolution = page.y_resolution};
  // Just the rows are scaled: with a row_shift of 2, one row of the shape stands for four rows of
  // the page.
  const RegionQuery query{.allocator = &allocator,
                          .connectivity = IpConnectivity::kEight,
                          .shape = shape.shape,
                          .scale = {.y_shift = shape.row_shift}};
  // The shapes are there from the start: nobody finds moved fragments in the image.
  const FragmentVector found = RegionQueryExtract(query, FragmentShapes::kAtOnce);
  FragmentList fragments(found.begin(), found.end());
  LevelFragments(fragments, CourseOfFragments(found));
  ZoneLineList lines;
  const LineBuildParams params = LineBuildParamsFor(page.x_resolution, page.y_resolution);
  OrientationVote vote(params, {}, 0, fragments, lines);
  return OrientationVoteRun(vote);
}

}  // namespace dorvane
