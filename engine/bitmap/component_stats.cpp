/*
 * Turns the components of an image region into numbers and sums them up, filters them or draws
 * those that pass. Extraction hands over one component at a time, which becomes a small record
 * relative to the region's corner; the derived values are computed from the record whenever they
 * are needed. Collecting and drawing share the same record and the same test of bounds, so a
 * component is judged alike in both.
 */
#include "engine/bitmap/component_stats.h"

#include <algorithm>
#include <array>

#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Bounds, means and medians all go through this table. A field of CcValues that is missing here
// would be ignored by the filter and stay 0 in the means and medians.
constexpr std::array kValues = {&CcValues::x,       &CcValues::y,     &CcValues::width,
                                &CcValues::height,  &CcValues::ink,   &CcValues::area,
                                &CcValues::density, &CcValues::aspect};

CcRecord RecordOf(const IpFoundComponent& component, const Rect& region) {
  return {.x = component.left - region.left,
          .y = component.top - region.top,
          .width = component.width,
          .height = component.height,
          .ink = component.pixel_count};
}

// Since 0 in `greatest` means no bound, a value can't be limited to 0 from above.
bool IsWithin(const CcRecord& record, const CcValues& least, const CcValues& greatest) {
  const CcValues values = CcValuesOf(record);
  return std::all_of(kValues.begin(), kValues.end(), [&](auto value) {
    return values.*value >= least.*value &&
           (greatest.*value == 0 || values.*value <= greatest.*value);
  });
}

}  // namespace

CcValues CcValuesOf(const CcRecord& record) {
  // Widened before multiplying, so the area can't overflow 32 bits. The box must not be empty, as
  // its area and height are divisors below; the percentages are cut off, 8 of 9 pixels giving 88.
  const int64_t width = record.width, height = record.height, area = width * height;
  return {.x = record.x,
          .y = record.y,
          .width = width,
          .height = height,
          .ink = record.ink,
          .area = area,
          .density = int64_t{record.ink} * 100 / area,
          .aspect = width * 100 / height};
}

CcRecords CcStatsCollectList(const ImageRegion& region, IpConnectivity connectivity) {
  CcRecords records;
  ExtractComponents(region, {.connectivity = connectivity}, [&](const IpFoundComponent& component) {
    records.push_back(RecordOf(component, region.bounds()));
    return IpNext::kGoOn;
  });
  return records;
}

CcStats CcStatsCompute(std::span<const CcRecord> records) {
  CcStats stats{.count = static_cast<int32_t>(records.size())};
  if (records.empty()) return stats;
  int64_t sums[kValues.size()] = {};
  __int128 squares[kValues.size()] = {};  // a few page-high frames are enough to leave 64 bits
  for (const CcRecord& record : records) {
    const CcValues values = CcValuesOf(record);
    if (values.width > stats.widest.width) stats.widest = values;
    if (values.height > stats.tallest.height) stats.tallest = values;
    if (values.area > stats.largest.area) stats.largest = values;
    if (values.ink > stats.inkiest.ink) stats.inkiest = values;
    // The exact share of ink is compared with a whole percentage that was cut off. A second
    // component with 8 of 9 pixels therefore replaces the first, as 800 > 88 * 9 = 792, while a
    // second full one doesn't replace a full one.
    if (values.ink * 100 > stats.densest.density * values.area) stats.densest = values;
    for (size_t i = 0; i < kValues.size(); ++i) {
      const int64_t value = values.*kValues[i];
      sums[i] += value;
      squares[i] += static_cast<__int128>(value) * value;
    }
  }
  for (size_t i = 0; i < kValues.size(); ++i) {
    stats.mean.*kValues[i] = sums[i] / stats.count;
    stats.mean_square.*kValues[i] = static_cast<int64_t>(squares[i] / stats.count);
  }
  return stats;
}

CcValues CcStatsMedians(std::span<const CcRecord> records) {
  CcValues medians;
  if (records.empty()) return medians;
  EngineVector<int64_t> sorted(records.size());
  for (const auto value : kValues) {
    // The buffer is refilled for each value, so it doesn't matter in what order Median leaves it.
    std::transform(records.begin(), records.end(), sorted.begin(),
                   [value](const CcRecord& record) { return CcValuesOf(record).*value; });
    medians.*value = Median(sorted);
  }
  return medians;
}

CcRecords CcStatsFilter(std::span<const CcRecord> records, const CcValues& least,
                        const CcValues& greatest) {
  CcRecords kept;
  std::copy_if(records.begin(), records.end(), std::back_inserter(kept),
               [&](const CcRecord& record) { return IsWithin(record, least, greatest); });
  return kept;
}

Bitmap CcStatsDrawFiltered(const ImageRegion& region, const CcValues& least,
                           const CcValues& greatest, IpConnectivity connectivity) {
  const Rect& bounds = region.bounds();
  Bitmap image(bounds.Width(), bounds.Height());
  const auto draw = [&](const IpFoundComponent& component) {
    if (IsWithin(RecordOf(component, bounds), least, greatest)) {
      // Components come in the bitmap's coordinates, while the image begins at the region's
      // corner.
      RunRecordsDraw(component, image, {.x0 = bounds.left, .y0 = bounds.top});
    }
    return IpNext::kGoOn;
  };
  // The shapes are needed because drawing takes the runs straight from the component.
  ExtractComponents(region, {.connectivity = connectivity, .with_shapes = true}, draw);
  return image;
}

}  // namespace dorvane
