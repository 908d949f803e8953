// Component statistics: how large, full and long the components of an image are. Page preparation
// recognises dot-matrix print and blocks of text by them.
//
//   const CcRecords records = CcStatsCollectList(cell);
//   if (CcStatsCompute(records).widest.width > resolution / 4) ...
//   const size_t bars = CcStatsFilter(records, {.height = 10, .density = 25}).size();
#ifndef DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_
#define DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/components.h"

namespace dorvane {

// One component, or a bound, a mean or a median of all these values.
struct CcRecord {
  int64_t x = 0, y = 0;  // from the corner of the region
  int64_t width = 0, height = 0;
  int64_t ink = 0;
  int64_t area = 0;     // of the box
  int64_t density = 0;  // ink in percent of the area
  int64_t aspect = 0;   // width in percent of the height

  friend bool operator==(const CcRecord&, const CcRecord&) = default;
};
using CcRecords = EngineVector<CcRecord>;

CcRecords CcStatsCollectList(const ImageRegion& region,
                             IpConnectivity connectivity = IpConnectivity::kEight);

struct CcStats {
  int32_t count = 0;
  CcRecord mean = {}, mean_square = {};
  // The first of those that are equal.
  CcRecord widest = {}, tallest = {}, largest = {}, inkiest = {};
  CcRecord densest = {};  // of those with one density in whole percent, rather the last
};

CcStats CcStatsCompute(std::span<const CcRecord> records);
CcRecord CcStatsMedians(std::span<const CcRecord> records);

// The components with all values between the two bounds, which count as well. A bound of 0 is none.
CcRecords CcStatsFilter(std::span<const CcRecord> records, const CcRecord& least,
                        const CcRecord& greatest = {});

// An image of those components, as large as the region.
Bitmap CcStatsDrawFiltered(const ImageRegion& region, const CcRecord& least,
                           const CcRecord& greatest = {},
                           IpConnectivity connectivity = IpConnectivity::kEight);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_
