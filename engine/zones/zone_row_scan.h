// The ink of the page as far as it lies in zones: zone by zone, row by row, run by run.
//
//   ZoneRowScan scan;
//   if (const int error = scan.Begin(ZoneSourceTextZones())) return error;
//   for (ZoneRun run; scan.Next(run);) ...
//
// In a zone that is white on black the white runs are its ink.
#ifndef DORVANE_ENGINE_ZONES_ZONE_ROW_SCAN_H_
#define DORVANE_ENGINE_ZONES_ZONE_ROW_SCAN_H_

#include <cstdint>
#include <functional>
#include <optional>

#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// Which zones a recognition run reads: answers the next one at each call, and 0 at the end.
class ZoneSource : public std::function<int()> {
 public:
  using function::function;
};

ZoneSource ZoneSourceTextZones();  // in output order, without table cells
ZoneSource ZoneSourceSingle(int zone);

struct ZoneRun {
  int zone = 0;
  int32_t row = 0;
  ShapeRun columns = {};
};

class ZoneRowScan {
 public:
  ZoneRowScan() = default;
  ZoneRowScan(const ZoneRowScan&) = delete;
  ZoneRowScan& operator=(const ZoneRowScan&) = delete;

  // 0 or an error. Also starts a scan again.
  int Begin(ZoneSource zones);

  bool Next(ZoneRun& run);

 private:
  bool NextShapeRow();
  void ReadRow(int32_t row);

  RunShape built_;  // of the current zone, where it has none of its own
  std::optional<ZoneShapeRowIterator> shape_rows_;
  int32_t row_ = 0;  // the next one to read, and where those of the current shape row end
  int32_t end_row_ = 0;
  EngineVector<ShapeRun> runs_;  // of the row before it
  size_t next_run_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONE_ROW_SCAN_H_
