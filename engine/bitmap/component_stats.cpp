#include "engine/bitmap/component_stats.h"

#include <algorithm>
#include <array>

#include "engine/bitmap/shape_drawing.h"

namespace dorvane {
namespace {

constexpr std::array kValues = {&CcRecord::x,       &CcRecord::y,     &CcRecord::width,
                                &CcRecord::height,  &CcRecord::ink,   &CcRecord::area,
                                &CcRecord::density, &CcRecord::aspect};

CcRecord RecordOf(const IpFoundComponent& component, const Rect& region) {
  const int64_t width = component.width, height = component.height;
  const int64_t ink = component.pixel_count, area = width * height;
  return {.x = component.left - region.left,
          .y = component.top - region.top,
          .width = width,
          .height = height,
          .ink = ink,
          .area = area,
          .density = ink * 100 / area,
          .aspect = width * 100 / height};
}

bool IsWithin(const CcRecord& record, const CcRecord& least, const CcRecord& greatest) {
  return std::all_of(kValues.begin(), kValues.end(), [&](auto value) {
    return record.*value >= least.*value &&
           (greatest.*value == 0 || record.*value <= greatest.*value);
  });
}

}  // namespace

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
  for (const CcRecord& record : records) {
    if (record.width > stats.widest.width) stats.widest = record;
    if (record.height > stats.tallest.height) stats.tallest = record;
    if (record.area > stats.largest.area) stats.largest = record;
    if (record.ink > stats.inkiest.ink) stats.inkiest = record;
    if (record.ink * 100 > stats.densest.density * record.area) stats.densest = record;
  }
  for (const auto value : kValues) {
    int64_t sum = 0;
    __int128 squares = 0;  // the areas of a few page-high frames are enough to leave 64 bits
    for (const CcRecord& record : records) {
      sum += record.*value;
      squares += static_cast<__int128>(record.*value) * (record.*value);
    }
    stats.mean.*value = sum / stats.count;
    stats.mean_square.*value = static_cast<int64_t>(squares / stats.count);
  }
  return stats;
}

CcRecord CcStatsMedians(std::span<const CcRecord> records) {
  CcRecord medians;
  if (records.empty()) return medians;
  EngineVector<int64_t> sorted(records.size());
  const auto middle = sorted.begin() + sorted.size() / 2;
  for (const auto value : kValues) {
    std::transform(records.begin(), records.end(), sorted.begin(),
                   [value](const CcRecord& record) { return record.*value; });
    std::nth_element(sorted.begin(), middle, sorted.end());
    medians.*value = *middle;
  }
  return medians;
}

CcRecords CcStatsFilter(std::span<const CcRecord> records, const CcRecord& least,
                        const CcRecord& greatest) {
  CcRecords kept;
  std::copy_if(records.begin(), records.end(), std::back_inserter(kept),
               [&](const CcRecord& record) { return IsWithin(record, least, greatest); });
  return kept;
}

Bitmap CcStatsDrawFiltered(const ImageRegion& region, const CcRecord& least,
                           const CcRecord& greatest, IpConnectivity connectivity) {
  const Rect& bounds = region.bounds();
  Bitmap image(bounds.Width(), bounds.Height());
  const auto draw = [&](const IpFoundComponent& component) {
    if (IsWithin(RecordOf(component, bounds), least, greatest)) {
      RunRecordsDraw(component, image, {.x0 = bounds.left, .y0 = bounds.top});
    }
    return IpNext::kGoOn;
  };
  ExtractComponents(region, {.connectivity = connectivity, .with_shapes = true}, draw);
  return image;
}

}  // namespace dorvane
