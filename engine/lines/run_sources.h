// The ink of the page, run by run, for a FragmentTracker: what lies in zones, or all there is.
#ifndef DORVANE_ENGINE_LINES_RUN_SOURCES_H_
#define DORVANE_ENGINE_LINES_RUN_SOURCES_H_

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "engine/lines/blob.h"
#include "engine/lines/fragment_tracker.h"
#include "engine/zones/zone_row_scan.h"

namespace dorvane {

// Zone by zone, as a ZoneRowScan goes through them.
class ZoneRowSource {
 public:
  explicit ZoneRowSource(ZoneSource zones) { error_ = scan_.Begin(std::move(zones)); }

  int error() const { return error_; }  // 0, or why there are no runs
  TrackerEndCode operator()(Span& run, int& zone);

 private:
  ZoneRowScan scan_;
  int error_ = 0;
};

// The whole page as if it were one zone.
class PageRowSource {
 public:
  explicit PageRowSource(int zone) : zone_(zone) {}

  TrackerEndCode operator()(Span& run, int& zone);

 private:
  const int zone_;
  int32_t row_ = 0;
  int32_t column_ = 0;
};

// Runs that somebody else has found.
class RunListSource {
 public:
  RunListSource(std::span<const Span> runs, int zone) : runs_(runs), zone_(zone) {}

  TrackerEndCode operator()(Span& run, int& zone);

 private:
  std::span<const Span> runs_;
  const int zone_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_RUN_SOURCES_H_
