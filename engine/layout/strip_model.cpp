// A straight line through the borders between strips: equally wide columns have theirs at equal
// distances.
#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/layout/strip_sets.h"

namespace dorvane {
namespace {

// Border k lies at offset + k * pitch, so strip k runs from border k to border k + 1.
struct StripModel {
  float offset;
  float pitch;
};

// Sums for a line through the borders. Close and heavy ones count most: by the inverse square of
// the gap.
class BorderFit {
 public:
  void Add(int32_t border, float place, int32_t gap, int32_t lines) {
    // Calls must come border by border, as a change of number is what counts as a new border.
    if (border != last_border_) ++borders_;
    last_border_ = border;
    const auto distance = static_cast<float>(gap == 0 ? 1 : std::abs(gap));
    // 20 lines at a gap of 10 weigh 0.2, at a gap of 20 only 0.05. A gap of 0 counts as 1.
    const float weight = static_cast<float>(lines) / (distance * distance);
    const auto k = static_cast<float>(border);
    sum_ += weight;
    sum_k_ += k * weight;
    sum_kk_ += k * k * weight;
    sum_x_ += weight * place;
    sum_kx_ += k * weight * place;
  }

  std::optional<StripModel> Solve() const {
    // Weighted least squares. The determinant is 0 when all the weight sits on one border, and a
    // line needs two.
    const float determinant = sum_kk_ * sum_ - sum_k_ * sum_k_;
    if (borders_ < 2 || determinant == 0) return std::nullopt;
    return StripModel{(sum_x_ * sum_kk_ - sum_kx_ * sum_k_) / determinant,
                      (sum_kx_ * sum_ - sum_x_ * sum_k_) / determinant};
  }

 private:
  float sum_ = 0, sum_k_ = 0, sum_kk_ = 0, sum_x_ = 0, sum_kx_ = 0;
  int32_t borders_ = 0;
  int32_t last_border_ = -1;
};

std::optional<StripModel> LaStripModelFit(const LaPage& page, const LaStripSet& set) {
  BorderFit fit;
  const auto count = static_cast<int32_t>(set.strips.size());
  if (count < 1) return std::nullopt;
  // The edges of the page are borders, too, but looser ones. A region right at the edge says
  // nothing.
  const auto add_edge = [&fit](int32_t border, int32_t place, int32_t gap, int32_t lines) {
    // Doubling the gap leaves an edge a quarter of the weight.
    fit.Add(border, static_cast<float>(place), 2 * gap, gap == 0 ? 0 : lines);
  };
  for (const LATextRgn* region : set.strips.front()->regions) {
    add_edge(0, region->Left(), region->Left(), region->weight);
  }
  for (int32_t k = 1; k < count; ++k) {
    for (const LATextRgn* a : set.strips[k - 1]->regions) {
      for (const LATextRgn* b : set.strips[k]->regions) {
        // Each pair across the border counts: edges at 300 and 320 put it at 310 with a gap of 20.
        // An overlap is taken as twice its size, and so weighs less.
        const int32_t gap = b->Left() - a->Right();
        fit.Add(k, static_cast<float>(b->Left() + a->Right()) * 0.5F, gap < 0 ? 2 * gap : gap,
                a->weight + b->weight);
      }
    }
  }
  for (const LATextRgn* region : set.strips.back()->regions) {
    add_edge(count, region->Right(), page.stats.width - region->Right(), region->weight);
  }
  return fit.Solve();
}

}  // namespace

bool LaStripModelTest(const LaPage& page, const LaStripSet& set) {
  const std::optional<StripModel> model = LaStripModelFit(page, set);
  // Without a usable line nothing speaks against the strips, so they pass.
  if (!model || model->pitch <= 0) return true;
  const auto border = [&model](size_t k) {
    return static_cast<int32_t>(model->offset + static_cast<float>(k) * model->pitch + 0.5F);
  };
  for (size_t i = 0; i < set.strips.size(); ++i) {
    const LaTextBlock& strip = *set.strips[i];
    if (strip.regions.empty()) continue;
    if (strip.right == strip.left) return false;
    const int32_t left = border(i), right = border(i + 1);
    if (left == right) continue;
    const auto sticks_out = [left, right](const LATextRgn* region) {
      // With an offset of 0 and a pitch of 500, strip 1 gets 500 to 1000. A region that ends at
      // 1040 still fits; one that ends at 1060 fails the whole set.
      const int32_t outside = std::max(left - region->Left(), region->Right() - right);
      return LaRatio(outside, right - left) > 0.1F;
    };
    if (std::ranges::any_of(strip.regions, sticks_out)) return false;
  }
  return true;
}

}  // namespace dorvane
