/*
 * Measures how strongly boxes gather in level rows, by comparing their profile down the area with
 * one taken along a slant. Each box is counted in both, in the strip that holds its middle. The
 * strips are then merged step by step, both sets alike, and the width at which the two profiles
 * differ most gives the result.
 */
#include "engine/bitmap/box_strips.h"

#include <algorithm>
#include <cstdlib>

#include "engine/bitmap/int_profile.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

// Scales have 15 binary places, so 32,768 stands for one and 16,384 halves: 100 becomes 50. The
// product is taken in 64 bits.
constexpr int32_t Scaled(int64_t pixels, int32_t scale) {
  return static_cast<int32_t>(pixels * scale >> 15);
}

// One profile for each strip, all of one length.
class StripProfiles {
 public:
  StripProfiles(int32_t strip_count, int32_t last)
      : last_(last), profiles_(static_cast<size_t>(strip_count), IntProfile(size_t(last) + 1)) {}

  // Counts a box from a fifth of its height on: letters are less even at their tops than below.
  void Count(int32_t strip, int32_t from, int32_t to) {
    // Positions outside the profile are cut off first. From 10 to 34 the count starts at 10 + 24 /
    // 5 = 14. If `from` ends up past `to`, nothing is counted.
    from = std::max(from, 0);
    to = std::min(to, last_);
    IntProfile& profile = profiles_[static_cast<size_t>(strip)];
    for (int32_t i = from + (to - from) / 5; i <= to; ++i) ++profile[static_cast<size_t>(i)];
  }

  // Sums the steps between neighbouring places: 0, 3, 3, 1 gives 3 + 0 + 2 = 5. Rows with clear
  // gaps give high steps, evenly scattered boxes low ones.
  int64_t Variation() const {
    int64_t variation = 0;
    for (const IntProfile& profile : profiles_) {
      for (size_t i = 1; i < profile.size(); ++i)
        variation += std::abs(profile[i] - profile[i - 1]);
    }
    return variation;
  }

  bool IsOne() const { return profiles_.size() == 1; }

  // Adds up pairs of neighbouring strips, and up to three all at once. An odd one joins the last
  // pair.
  void Merge() {
    const size_t merged = profiles_.size() < 4 ? 1 : profiles_.size() / 2;
    const size_t strips_each = merged == 1 ? profiles_.size() : 2;
    for (size_t i = 0; i < profiles_.size(); ++i) {
      // Seven strips become three, of strips 0 and 1, 2 and 3, and 4 to 6. Targets never lie ahead
      // of the strip being read, so merging in place loses nothing.
      const size_t into = std::min(i / strips_each, merged - 1);
      if (i == into) continue;
      // The first strip of a group replaces what its target held, which has been added elsewhere
      // by now.
      if (i == into * strips_each) {
        profiles_[into] = profiles_[i];
      } else {
        std::transform(profiles_[i].begin(), profiles_[i].end(), profiles_[into].begin(),
                       profiles_[into].begin(), std::plus<>());
      }
    }
    profiles_.resize(merged);
  }

 private:
  int32_t last_;
  EngineVector<IntProfile> profiles_;
};

}  // namespace

std::optional<StripVariation> BoxStripProfiles(std::span<const Rect> boxes, const Rect& area,
                                               const ProjectionScale& scale, int32_t strip_width) {
  strip_width = std::min(strip_width, area.right - area.left + 1);
  if (boxes.empty() || strip_width <= 0) return std::nullopt;
  const int32_t width = area.Across(), height = area.Down();
  const int32_t strip_count = width / strip_width + 1;
  StripProfiles vertical(strip_count, Scaled(height, scale.vertical));
  StripProfiles diagonal(strip_count,
                         Scaled(height, scale.diagonal_y) + Scaled(width, scale.diagonal_x));
  for (const Rect& box : boxes) {
    const int32_t left = box.left - area.left, right = box.right - area.left;
    const int32_t top = box.top - area.top, bottom = box.bottom - area.top;
    const int32_t strip = std::clamp((left + right) / 2 / strip_width, 0, strip_count - 1);
    vertical.Count(strip, Scaled(top, scale.vertical), Scaled(bottom, scale.vertical));
    // With a positive diagonal_x the range runs from the top right corner to the bottom left one,
    // so a wide, flat box may count nowhere.
    diagonal.Count(strip, Scaled(top, scale.diagonal_y) + Scaled(right, scale.diagonal_x),
                   Scaled(bottom, scale.diagonal_y) + Scaled(left, scale.diagonal_x));
  }

  // Skewed lines blur in wide strips, and narrow strips hold too little: the best width decides.
  int64_t sharpness = vertical.Variation();
  int64_t difference = sharpness - diagonal.Variation();
  while (!vertical.IsOne()) {
    vertical.Merge();
    diagonal.Merge();
    const int64_t merged = vertical.Variation();
    // Sharpness and difference come from the same width, and on a tie the narrower strips stay.
    if (merged - diagonal.Variation() > difference) {
      sharpness = merged;
      difference = merged - diagonal.Variation();
    }
  }
  const auto per_50_boxes = [&boxes](int64_t variation) {
    return static_cast<int32_t>(50 * variation / static_cast<int64_t>(boxes.size()));
  };
  return StripVariation{.difference = per_50_boxes(difference),
                        .sharpness = per_50_boxes(sharpness)};
}

}  // namespace dorvane
