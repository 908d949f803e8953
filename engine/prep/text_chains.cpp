/*
 * Tells letters from other pieces by whether they stand in a line. ChainLineFit has the boxes
 * joined into chains, then fits a straight line through the feet of each chain and checks its
 * slope, its spread and the heights of its boxes. Pieces outside chains, or in chains that fail,
 * go to the rest. The groups hold indexes into `components`, so its order must stay the same while
 * they're in use.
 */
#include "engine/prep/text_chains.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// A straight line through the feet of boxes, relative to the first of them.
struct FootLine {
  double slope = 0, spread = 0;  // the mean squared distance from it
};

std::optional<FootLine> FitFeet(std::span<const CcrObject> components, const BoxIds& chain) {
  const auto foot = [&](int32_t id) {
    const Rect& box = components[static_cast<size_t>(id)].box;
    return std::pair((box.left + box.right) / 2.0, static_cast<double>(box.bottom));
  };
  const auto [x0, y0] = foot(chain.front());
  double x_sum = 0, y_sum = 0, xx = 0, xy = 0, yy = 0;
  for (const int32_t id : chain) {
    const auto [x1, y1] = foot(id);
    const double x = x1 - x0, y = y1 - y0;
    x_sum += x;
    y_sum += y;
    xx += x * x;
    xy += x * y;
    yy += y * y;
  }
  // Least squares: feet at (0, 0), (10, 1) and (20, 2) give across = 500 - 300 = 200 and both = 50
  // - 30 = 20, so the slope is 0.1 and the spread 0.
  const auto n = static_cast<double>(chain.size());
  const double across = xx - x_sum * x_sum / n, both = xy - x_sum * y_sum / n;
  // Feet right above one another, or a single box, have no slope, and the division would be by
  // zero.
  if (across <= 0) return std::nullopt;
  const double slope = both / across;
  // Rounding may bring a perfect fit slightly below zero.
  return FootLine{slope, std::max((yy - y_sum * y_sum / n - slope * both) / n, 0.0)};
}

// Two or three letters say little of their line's slope. The lines of an open book are steep
// towards its back, and so many pieces of a picture don't stand in a line by chance.
double SteepestSlope(size_t letters) {
  constexpr size_t kNoChance = 5;
  constexpr double kSteepest = 0.1, kSteepestBend = 0.25;
  if (letters >= kNoChance) return kSteepestBend;
  // Two letters may have a slope of 0.5, three 0.22 and four 0.125.
  return std::max(kSteepest, 2.0 / static_cast<double>(letters * letters));
}

bool IsTextLine(std::span<const CcrObject> components, const BoxIds& chain,
                const PageRecord& page) {
  constexpr size_t kLongest = 199;
  if (chain.size() > kLongest) return false;
  const std::optional<FootLine> line = FitFeet(components, chain);
  if (!line) return false;
  EngineVector<int32_t> heights;
  for (const int32_t id : chain) {
    heights.push_back(components[static_cast<size_t>(id)].box.Height());
  }
  const int32_t median = Median(heights);
  // With a median of 25, heights from 13 to 37 are in order. Up to half of the chain may lie
  // outside, as commas and tall letters do.
  const auto outliers = std::ranges::count_if(heights, [median](int32_t height) {
    return height < median - median / 2 || height > median + median / 2;
  });
  // Slopes are measured in pixels, so the limit follows the resolutions: at 200 across and 100
  // down, 0.25 becomes 0.125. The spread may reach the square of a quarter of the median height,
  // 36 for letters 24 high.
  return std::abs(line->slope) <
             SteepestSlope(chain.size()) * page.y_resolution / page.x_resolution &&
         line->spread <= median * median / 16.0 &&
         2 * outliers <= static_cast<ptrdiff_t>(chain.size());
}

// What has many more runs than rows is no letter.
bool IsFrayed(const CcrObject& component) {
  return component.run_count > 8 * component.box.Height();
}

}  // namespace

CcrResult ExtractLargeComponents(const ImageRegion& region, int32_t width, int32_t height,
                                 SmallComponents& small) {
  return CcrExtract(region, {}, [&](const IpFoundComponent& component) {
    // One side that's long enough keeps a piece. The others are added to `small`, which isn't
    // cleared here.
    if (component.width >= width || component.height >= height) return true;
    ++small.count;
    small.pixel_count += component.pixel_count;
    return false;
  });
}

std::optional<BoxGroups> ChainLineFit(std::span<const CcrObject> components,
                                      const PageRecord& page) {
  EngineVector<Rect> boxes;
  for (const CcrObject& component : components) boxes.push_back(component.box);
  const int32_t x = page.x_resolution, y = page.y_resolution;
  // The weights make up for unequal resolutions by their rounded ratio: at 100 across and 200 down
  // gap_weight is (200 + 50) / 100 = 2 and edge_weight stays 1.
  const std::optional<BoxChainTable> table =
      BoxChainBuild(boxes, {.gap_weight = x < y ? (y + x / 2) / x : 1,
                            .edge_weight = x > y ? (x + y / 2) / y : 1,
                            .score_limit = x,
                            .cell_width = x / 4,
                            .cell_height = y / 4});
  if (!table) return std::nullopt;
  BoxGroups groups;
  for (size_t i = 0; i < boxes.size(); ++i) {
    if (table->entries[i].chain < 0) groups.rest.push_back(static_cast<int32_t>(i));
  }
  for (const BoxIds& chain : table->chains) {
    // The chain is judged as a whole, frayed pieces included. Only then are these sent to the rest
    // one by one, while their neighbours stay letters.
    const bool is_line = IsTextLine(components, chain, page);
    for (const int32_t id : chain) {
      const bool is_letter = is_line && !IsFrayed(components[static_cast<size_t>(id)]);
      (is_letter ? groups.fitted : groups.rest).push_back(id);
    }
  }
  return groups;
}

}  // namespace dorvane
