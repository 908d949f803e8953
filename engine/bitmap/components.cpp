/*
 * Feeds the rows of an image region to the image library's component extractor and passes on what
 * it finds. CcrExtract keeps records of the components its filter accepts; it builds on the
 * region's extraction, which builds on the one for any row source. That last layer holds back
 * exceptions of the callbacks until the library has returned.
 */
#include "engine/bitmap/components.h"

#include <exception>

#include "engine/bitmap/image_library.h"
#include "engine/runtime/prep_abort.h"

namespace dorvane {
namespace {

constexpr int32_t kRowsPerWorkUnit = 600;
constexpr size_t kMostRuns = 65'536;

}  // namespace

CcrResult CcrExtract(const ImageRegion& region, const CcrOptions& options, CcrFilter filter) {
  CcrResult result;
  ExtractComponents(region, options, [&](const IpFoundComponent& found) {
    // The filter comes first, so no shape is copied for a component that is refused.
    if (filter(found)) {
      result.push_back({.box = BoxOf(found),
                        .pixel_count = found.pixel_count,
                        .run_count = found.run_count,
                        .seed_x = found.seed_column,
                        .seed_y = found.seed_row,
                        .shape = RunShapeFromRunList(found)});
    }
    return IpNext::kGoOn;
  });
  return result;
}

void ExtractComponents(const ImageRegion& region, const CcrOptions& options, IpComponentSink sink) {
  const Rect& bounds = region.bounds();
  const InkColour colour = options.white ? InkColour::kWhite : InkColour::kBlack;
  int32_t y = bounds.top;
  const auto next_row = [&](IpRowRuns& row) {
    // Each call delivers the next row, so the rows must be asked for once each and from the top
    // down.
    region.VisitRuns(y++, colour, [&row](IpRun run) { row.Add(run); });
    // `y` has already moved on: the host is asked after rows 600, 1200 and so on, not at every
    // row.
    const bool is_unit = (y - bounds.top) % kRowsPerWorkUnit == 0;
    return is_unit && PrepAbortRequested() ? IpNext::kStop : IpNext::kGoOn;
  };
  ExtractComponents({.first_row = bounds.top,
                     .row_count = bounds.Height(),
                     .least_width = options.least_width,
                     .least_height = options.least_height,
                     .connectivity = options.connectivity,
                     .with_runs = options.with_shapes},
                    next_row, sink);
}

// The library must not be left by an exception, so one of a callback waits until it has returned.
void ExtractComponents(const IpCcRequest& request, IpRowSource source, IpComponentSink sink) {
  std::exception_ptr failure;
  const auto guarded = [&failure](const auto& callback, auto& argument) {
    try {
      return callback(argument);
    } catch (...) {
      failure = std::current_exception();
      return IpNext::kStop;
    }
  };
  IpCcExtractor extractor(EngineIpContext());
  const IpStatus status = extractor.Extract(
      request, [&](IpRowRuns& row) { return guarded(source, row); },
      [&](const IpFoundComponent& component) { return guarded(sink, component); });
  // This goes before the status, which would tell no more than that a callback stopped the
  // extraction.
  if (failure) std::rethrow_exception(failure);
  // Other statuses pass in silence; a cancelled extraction thus returns normally with what the
  // sink has received.
  if (status == kIpNoMemory) IpResult(status);
}

RunShape RunShapeFromRunList(const IpFoundComponent& component) {
  RunShape shape;
  if (component.runs.empty() || component.runs.size() > kMostRuns) return shape;
  shape.box = BoxOf(component);
  shape.runs.assign(component.runs.begin(), component.runs.end());
  shape.rows.assign(component.rows.begin(), component.rows.end());
  return shape;
}

}  // namespace dorvane
