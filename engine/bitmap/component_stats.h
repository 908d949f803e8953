// Component statistics: how large, full and long the components of an image are. Page preparation
// recognises dot-matrix print and blocks of text by them.
//
//   const CcRecords records = CcStatsCollectList(cell);
//   if (CcStatsCompute(records).widest.width > resolution / 4) ...
//   const size_t bars = CcStatsFilter(records, {.height = 10, .density = 25}).size();
//
// Only tests call CcStatsCompute and CcStatsMedians so far.
#ifndef DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_
#define DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/components.h"

namespace dorvane {

// One component. A halftone has many thousands of them.
struct CcRecord {
  int32_t x = 0, y = 0;  // from the corner of the region
  int32_t width = 0, height = 0;
  int32_t ink = 0;

  friend bool operator==(const CcRecord&, const CcRecord&) = default;
};
using CcRecords = EngineVector<CcRecord>;

// All that can be said of one, or a bound, a mean or a median of it.
struct CcValues {
  int64_t x = 0, y = 0;
  int64_t width = 0, height = 0;
  int64_t ink = 0;
  int64_t area = 0;     // of the box
  int64_t density = 0;  // ink in percent of the area
  int64_t aspect = 0;   // width in percent of the height

  friend bool operator==(const CcValues&, const CcValues&) = default;
};
CcValues CcValuesOf(const CcRecord& record);

CcRecords CcStatsCollectList(const ImageRegion& region,
                             IpConnectivity connectivity = IpConnectivity::kEight);

struct CcStats {
  int32_t count = 0;
  CcValues mean = {}, mean_square = {};
  // The first of those that are equal.
  CcValues widest = {}, tallest = {}, largest = {}, inkiest = {};
  CcValues densest = {};  // of those with one density in whole percent, rather the last
};

CcStats CcStatsCompute(std::span<const CcRecord> records);
CcValues CcStatsMedians(std::span<const CcRecord> records);

// The components with all values between the two bounds, which count as well. A bound of 0 is none.
CcRecords CcStatsFilter(std::span<const CcRecord> records, const CcValues& least,
                        const CcValues& greatest = {});

// An image of those components, as large as the region.
Bitmap CcStatsDrawFiltered(const ImageRegion& region, const CcValues& least,
                           const CcValues& greatest = {},
                           IpConnectivity connectivity = IpConnectivity::kEight);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_COMPONENT_STATS_H_
