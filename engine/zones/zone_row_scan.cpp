/*
 * Turns zones into runs of ink: a ZoneSource names the zones, ZoneShapeRowIterator gives the rows
 * of their shapes, and ReadRow cuts the page's pixels to them. Begin has to come before Next,
 * which refills runs_ row by row and passes over rows without ink.
 */
#include "engine/zones/zone_row_scan.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {

ZoneSource ZoneSourceTextZones() {
  return [walk = ZoneWalk(kTextZonesInOutputOrder)]() mutable {
    int zone = walk.Next();
    while (zone != 0 && ZoneGetType(zone) == ZoneType::kTableCell) zone = walk.Next();
    return zone;
  };
}

ZoneSource ZoneSourceSingle(int zone) {
  return [zone]() mutable { return std::exchange(zone, 0); };
}

int ZoneRowScan::Begin(ZoneSource zones) {
  // Cleared before anything can fail, so that Next answers false after a failed Begin.
  shape_rows_.reset();
  row_ = end_row_ = 0;
  runs_.clear();
  next_run_ = 0;
  if (const int error = ZonesRefreshAfterLoad()) return error;
  shape_rows_.emplace([this, source = std::move(zones)](ZoneShape& next) {
    const int zone = source ? source() : 0;
    if (zone != 0) next = ZoneGetRunShape(zone, built_);
    return zone != 0;
  });
  return 0;
}

bool ZoneRowScan::Next(ZoneRun& run) {
  while (next_run_ == runs_.size()) {
    if (row_ < end_row_) {
      ReadRow(row_++);
    } else if (!NextShapeRow()) {
      return false;
    }
  }
  run = {shape_rows_->Zone(), row_ - 1, runs_[next_run_++]};
  return true;
}

bool ZoneRowScan::NextShapeRow() {
  if (!shape_rows_ || !shape_rows_->NextRow()) return false;
  const int shift = shape_rows_->RowShift();
  // With a shift of 3, shape row 4 stands for page rows 32 to 39. On a page of 40 rows, shape row
  // 5 starts and ends at 40 and gives nothing.
  row_ = shape_rows_->Row() << shift;
  end_row_ = std::min((shape_rows_->Row() + 1) << shift, CurrentPage().height);
  return true;
}

void ZoneRowScan::ReadRow(int32_t row) {
  runs_.clear();
  next_run_ = 0;
  const PageRecord& page = CurrentPage();
  const uint8_t* pixels = page.Row(row);
  const bool is_inverted = ZoneIsInvertedFlag(shape_rows_->Zone());
  for (const ShapeRun& part : shape_rows_->Runs()) {
    int x = part.first;
    // Exclusive and cut to the page: a part from 64 to 95 on a width of 90 ends at 90, so column
    // 89 is the last.
    const int end = std::min(part.last + 1, page.width);
    if (is_inverted) {
      while (BitRowNextClear(pixels, x, end) >= 0) {
        const int first = x;
        runs_.push_back({first, BitRowWhiteRunEnd(pixels, x, end)});
      }
    } else {
      BitRowVisitRuns(pixels, x, end, [this](int first, int last) {
        runs_.push_back({first, last});
      });
    }
  }
}

}  // namespace dorvane
