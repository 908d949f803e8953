#include "engine/lines/fragment_texture.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "engine/fragments/fragment_shape.h"

namespace dorvane {
namespace {

using Row = std::span<const ShapeRun>;

int32_t Reach(const ShapeRun& run) {
  return run.last - run.first;
}

bool Covers(const ShapeRun& outer, const ShapeRun& inner) {
  return outer.first <= inner.first && inner.last <= outer.last;
}

// What it costs when a run does not go on smoothly.
class TextureCosts {
 public:
  // Runs of up to `short_length` don't count.
  TextureCosts(int32_t x_resolution, int32_t short_length)
      : short_length_(short_length),
        long_reach_(x_resolution / 50),
        most_shift_(x_resolution / 140),
        inside_cost_(4 * x_resolution / 280),
        alone_cost_(10 * x_resolution / 280) {}

  int64_t Sum(const RunShape& shape) const {
    int64_t sum = 0;
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      Row above = shape.Row(y - 1);
      Row below = shape.Row(y + 1);
      for (const ShapeRun& run : shape.Row(y)) {
        if (Reach(run) >= short_length_) sum += OfRun(run, above, below);
      }
    }
    return sum;
  }

 private:
  // A run costs what its ends are shifted against the run above it. Along the upper or lower edge
  // of something solid it costs little, without any run to go on with the most.
  int64_t OfRun(const ShapeRun& run, Row& above, Row& below) const {
    SkipTo(run, above);
    for (size_t i = 0; i < above.size(); ++i) {
      const ShapeRun& other = above[i];
      const bool is_short = Reach(other) < short_length_;
      const bool has_next = i + 1 < above.size() && above[i + 1].first <= run.last + 1;
      if (is_short && has_next) continue;
      if (other.first > run.last + 1) break;
      const int32_t left = std::abs(other.first - run.first);
      const int32_t right = std::abs(other.last - run.last);
      if (std::max(left, right) <= most_shift_) return left / 2 + right / 2;
      if (Reach(other) >= long_reach_ && Covers(other, run)) return inside_cost_;
      break;
    }
    SkipTo(run, below);
    if (!below.empty() && Reach(below[0]) >= long_reach_ && Covers(below[0], run)) {
      return inside_cost_;
    }
    return alone_cost_;
  }

  // Drops the runs that end left of a run.
  static void SkipTo(const ShapeRun& run, Row& row) {
    while (!row.empty() && row[0].last + 1 < run.first) row = row.subspan(1);
  }

  const int32_t short_length_;
  const int32_t long_reach_;
  const int32_t most_shift_;
  const int32_t inside_cost_;
  const int32_t alone_cost_;
};

}  // namespace

FragmentTexture MeasureTexture(Fragment& fragment, int32_t x_resolution,
                               EngineVector<int32_t>& run_counts) {
  const RunShape& shape = FragmentGetShape(fragment);
  const auto most_runs = static_cast<int32_t>(run_counts.size());
  FragmentTexture texture = {.pixels = fragment.pixel_count};
  int32_t short_length = 0;
  if (fragment.box.Width() >= most_runs) {
    const uint32_t runs = std::max(fragment.run_count, 1u);
    texture.stroke = static_cast<int32_t>(fragment.pixel_count / runs);
  } else {
    for (const ShapeRun& run : shape.runs) {
      ++run_counts[static_cast<size_t>(Reach(run))];
      texture.longest_run = std::max(texture.longest_run, Reach(run) + 1);
    }
    // An eighth of the ink at most lies in runs that are too short to count.
    const int64_t most_short = texture.pixels / 8;
    int64_t short_pixels = 0;
    int32_t short_runs = 0;
    for (; short_length < texture.longest_run; ++short_length) {
      const int32_t count = run_counts[static_cast<size_t>(short_length)];
      const int64_t pixels = short_pixels + int64_t{count} * (short_length + 1);
      if (pixels >= most_short) break;
      short_pixels = pixels;
      short_runs += count;
    }
    texture.pixels -= short_pixels;
    // The median of the others.
    const int32_t half = short_runs + (static_cast<int32_t>(shape.runs.size()) - short_runs) / 2;
    texture.stroke = short_length;
    for (int32_t sum = short_runs; sum <= half && texture.stroke < texture.longest_run;) {
      sum += run_counts[static_cast<size_t>(texture.stroke++)];
    }
  }
  texture.stroke = std::clamp(texture.stroke, 1, most_runs);
  texture.score = TextureCosts(x_resolution, short_length).Sum(shape);
  return texture;
}

}  // namespace dorvane
