/*
 * Finds the line on which the dark of most strips ends, and tells from it where a side runs at any
 * row or column. SideThrough tries lines through pairs of ends and keeps the places near the best
 * one; At then reads between these places.
 */
#include "pagescan/photograph_side.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace dorvane {
namespace {

struct Line {
  double At(int32_t along) const { return at + slope * (along - from); }

  int32_t from = 0, at = 0;
  double slope = 0;
};

// The first end that is near the line.
std::optional<int32_t> EndOn(const Line& line, const SideStrip& strip, int32_t tolerance) {
  const auto end = std::ranges::find_if(
      strip.ends, [&](int32_t at) { return std::abs(at - line.At(strip.middle)) <= tolerance; });
  return end == strip.ends.end() ? std::nullopt : std::optional(*end);
}

}  // namespace

int32_t PhotographSide::At(int32_t along) const {
  // Needs the places in rising order of `along`. Between two of them it follows their own slope,
  // outside them `slope_`: from 300 at 50 to 304 at 250, 150 gives 302.
  const auto next = std::ranges::upper_bound(places_, along, {}, &Place::along);
  const Place& near = next == places_.begin() ? *next : *(next - 1);
  double slope = slope_;
  if (next != places_.begin() && next != places_.end()) {
    slope = 1.0 * (next->at - near.at) / (next->along - near.along);
  }
  return near.at + static_cast<int32_t>(std::lround(slope * (along - near.along)));
}

std::optional<PhotographSide> SideThrough(const std::vector<SideStrip>& strips, int32_t tolerance) {
  constexpr double kSteepest = 0.05;
  Line best;
  int64_t most = 0;
  for (size_t i = 0; i < strips.size(); ++i) {
    // Pairs lie at least a quarter of the strips apart, as close ones tell the slope poorly.
    for (size_t j = i + std::max<size_t>(strips.size() / 4, 1); j < strips.size(); ++j) {
      for (const int32_t from : strips[i].ends) {
        for (const int32_t to : strips[j].ends) {
          const Line line = {strips[i].middle, from,
                             1.0 * (to - from) / (strips[j].middle - strips[i].middle)};
          if (std::abs(line.slope) > kSteepest) continue;
          const int64_t on_line = std::ranges::count_if(strips, [&](const SideStrip& strip) {
            return EndOn(line, strip, tolerance).has_value();
          });
          if (on_line <= most) continue;
          most = on_line;
          best = line;
        }
      }
    }
  }
  // Two of four strips aren't enough, and no strips give none.
  if (2 * most <= std::ssize(strips)) return std::nullopt;
  std::vector<PhotographSide::Place> places;
  for (const SideStrip& strip : strips) {
    // Twice the tolerance lets in ends where the side bends.
    if (const auto end = EndOn(best, strip, 2 * tolerance)) places.push_back({strip.middle, *end});
  }
  return PhotographSide(std::move(places), best.slope);
}

}  // namespace dorvane
