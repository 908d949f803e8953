/*
 * Finds thin dark courses in a picture by cutting it into strips along the rules. StripsOf sums up
 * the greys of each way within a strip and notes where a sum dips below those on both sides.
 * Follow goes from one dip through the later strips, gathers the dips that fit its slope and
 * depth, and marks them as taken in the strips themselves. HasPaperBeside then judges a course.
 * Dips name their strip by its index, so the strips must keep their order.
 */
#include "pagescan/rule_course.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Of a strip in a row: eight bytes at a time, then four sums in one product.
uint16_t SumOf(const uint8_t* greys) {
  // Each eight bytes become four sums of 16 bits, and the product gathers these in its highest 16.
  // The total is at most 16 * 255 = 4080, so none spills into the next.
  constexpr uint64_t kEveryOther = 0x00FF00FF00FF00FF, kAll = 0x0001000100010001;
  uint64_t sums = 0;
  for (int32_t i = 0; i < kStrip; i += 8) {
    uint64_t eight;
    std::memcpy(&eight, greys + i, sizeof(eight));
    sums += (eight & kEveryOther) + (eight >> 8 & kEveryOther);
  }
  return static_cast<uint16_t>(sums * kAll >> 48);
}

// The greys of each strip, summed up along each way.
std::vector<std::vector<uint16_t>> StripSums(const Ways& ways) {
  const int32_t across = ways.across();
  const PixRows& rows = ways.rows();
  static_assert(kStrip * 255 <= UINT16_MAX);  // so that many are added at once
  // Pixels after the last whole strip are left out: 100 along make 6 strips, and 4 pixels go
  // unused.
  const auto strips = static_cast<size_t>(ways.along() / kStrip);
  std::vector<std::vector<uint16_t>> sums(strips,
                                          std::vector<uint16_t>(static_cast<size_t>(across)));
  if (ways.are_rows()) {
    for (int32_t way = 0; way < across; ++way) {
      const uint8_t* greys = rows.Plain(way);  // whole words, in any order
      for (std::vector<uint16_t>& of_strip : sums) {
        of_strip[static_cast<size_t>(way)] = SumOf(greys);
        greys += kStrip;
      }
    }
    return sums;
  }
  // Rounded up to whole words of four, whose bytes are put in order below. With 10 columns there
  // are 12 places, as pixels 8 and 9 lie in places 11 and 10.
  std::vector<uint16_t> in_memory(4 * ((static_cast<size_t>(across) + 3) / 4));
  int32_t y = 0;
  for (std::vector<uint16_t>& of_strip : sums) {
    std::ranges::fill(in_memory, uint16_t{0});
    for (int32_t i = 0; i < kStrip; ++i) {
      AddGreys(rows.Plain(y++), in_memory.size(), in_memory.data());
    }
    for (auto word = in_memory.begin(); word != in_memory.end(); word += 4) {
      std::reverse(word, word + 4);
    }
    std::copy_n(in_memory.begin(), of_strip.size(), of_strip.begin());
  }
  return sums;
}

constexpr float kLeastDepth = 14;

// Sums are compared rather than means, so a depth of 14 becomes 224.
constexpr int32_t kLeastInStrip = static_cast<int32_t>(kLeastDepth) * kStrip;

// Whether each way is far darker than some on both its sides, as few are on most pages.
IP_WIDE_LOOPS
void FindDark(const uint16_t* sums, ptrdiff_t ways, uint8_t* are_dark) {
  // Ways within kReach of an edge stay unmarked, so DipsOf can look that far to both sides of a
  // marked one.
  for (ptrdiff_t way = kReach; way < ways - kReach; ++way) {
    uint16_t ground = 0;
    for (ptrdiff_t r = 2; r <= kReach; ++r) {
      // The darker side counts, so the edge of a large dark area is no dip.
      ground = std::max(ground, std::min(sums[way - r], sums[way + r]));
    }
    are_dark[way] = ground >= static_cast<uint16_t>(sums[way] + kLeastInStrip);
  }
}

std::vector<Dip> DipsOf(int32_t strip, const std::vector<uint16_t>& sums) {
  std::vector<Dip> dips;
  const auto size = static_cast<int32_t>(sums.size());
  const auto at = [&sums](int32_t way) { return int32_t{sums[static_cast<size_t>(way)]}; };
  std::vector<uint8_t> are_dark(sums.size() + 1);
  FindDark(sums.data(), size, are_dark.data());
  // A mark behind the last way ends the search: next_dark finds it at the latest, and answers
  // `size`.
  are_dark.back() = true;
  const auto next_dark = [&](int32_t from) {
    const auto* const first = are_dark.data();
    const void* const dark =
        std::memchr(first + from, true, are_dark.size() - static_cast<size_t>(from));
    return static_cast<int32_t>(static_cast<const uint8_t*>(dark) - first);
  };
  for (int32_t way = next_dark(0); way < size; way = next_dark(way + 1)) {
    const int32_t here = at(way);
    // Of two equally dark ways side by side only the second passes, so they give one dip and not
    // two.
    if (here > at(way - 1) || here >= at(way + 1) || here > at(way - 2) || here > at(way + 2)) {
      continue;
    }
    int32_t depth = 0, reach = 0;
    for (int32_t r = 2; r <= kReach; ++r) {
      const int32_t beside = std::min(at(way - r), at(way + r)) - here;
      // The ground begins where it hardly gets brighter any more: after a depth of 320, only one
      // over 340 counts.
      if (beside > depth + depth / 16) {
        depth = beside;
        reach = r;
      }
    }
    // FindDark went by the brightest ground, but the loop above may settle for less: if 220 is
    // followed by 230, it keeps 220, which is too little.
    if (depth < kLeastInStrip) continue;
    const int32_t ground = here + depth;
    int64_t weight = 0, moment = 0;
    // The middle is the centre of weight of the darkness: with 320 at the way and 160 just after
    // it, it moves by 160 / 480, a third of a pixel. The weight can't be 0, since the way itself
    // adds its depth.
    for (int32_t r = -reach; r <= reach; ++r) {
      const int32_t dark = std::max(ground - at(way + r), 0);
      weight += dark;
      moment += int64_t{dark} * r;
    }
    const float middle =
        static_cast<float>(way) + static_cast<float>(moment) / static_cast<float>(weight);
    dips.push_back({strip, middle, static_cast<float>(ground) / kStrip,
                    static_cast<float>(depth) / kStrip, reach});
  }
  return dips;
}

// Whether all is solid where the rule would be, and as dark as that.
bool IsCovered(const Strip& strip, const Dip& rule, float way) {
  const auto middle = static_cast<int32_t>(std::lround(way));
  if (middle < kReach || middle + kReach >= std::ssize(strip.sums)) return false;
  // With a ground of 240 and a depth of 80, the means at the middle and at both sides must all be
  // below 200.
  const float lightest = kStrip * (rule.ground - rule.depth / 2);
  return std::ranges::all_of(std::array{-kReach, 0, kReach}, [&](int32_t beside) {
    return static_cast<float>(strip.sums[static_cast<size_t>(middle + beside)]) < lightest;
  });
}

}  // namespace

std::vector<Strip> StripsOf(const Ways& ways) {
  std::vector<Strip> strips;
  for (std::vector<uint16_t>& sums : StripSums(ways)) {
    std::vector<Dip> dips = DipsOf(static_cast<int32_t>(strips.size()), sums);
    strips.push_back({std::move(sums), std::move(dips)});
  }
  return strips;
}

Course Follow(std::vector<Strip>& strips, Dip& first) {
  constexpr size_t kKnown = 6;  // dips that tell the slope
  constexpr int32_t kFewHidden = 2, kMostHidden = 24;
  constexpr float kSteepest = 0.035f;  // pixels
  // The course holds copies made before the mark is set, so `is_taken` is to be read in the
  // strips, not here.
  Course course = {first};
  first.is_taken = true;
  int32_t hidden = 0;  // strips since the last dip, but for those below bars
  for (auto strip = static_cast<size_t>(first.strip) + 1; strip < strips.size(); ++strip) {
    const Dip& last = course.back();
    const bool is_known = course.size() >= kKnown;
    const int32_t ahead = static_cast<int32_t>(strip) - last.strip;
    // Strips that are covered don't add to `hidden`, but they do to `ahead`, so at most 24 in a
    // row are passed over.
    if (ahead > 1 + kMostHidden || (!is_known && hidden > kFewHidden)) break;
    // With 6 dips this is the first, with 30 the one at index 6. Below 6 a slope would be too
    // unsure, so it counts as 0.
    const Dip& back = course[course.size() - std::min(course.size(), kBackForSlope)];
    const float slope =
        is_known ? (last.way - back.way) / static_cast<float>(last.strip - back.strip) : 0;
    const float expected = last.way + slope * static_cast<float>(ahead);
    // One strip ahead, a dip may be 0.84 pixels off if the slope is known and 0.96 if not; ten
    // ahead, 1.2 and 6.
    const float most = is_known ? 0.8f + 0.04f * static_cast<float>(ahead)
                                : 0.4f + kSteepest * kStrip * static_cast<float>(ahead);
    const float usual = course[course.size() / 2].depth;  // letters make some darker
    Dip* next = nullptr;
    std::vector<Dip>& dips = strips[strip].dips;
    // The search needs the dips sorted by `way`.
    for (auto dip = std::ranges::lower_bound(dips, expected - most, {}, &Dip::way);
         dip != dips.end() && dip->way <= expected + most; ++dip) {
      if (dip->depth > 2 * usual || 2 * dip->depth < usual) continue;
      if (next == nullptr || std::abs(dip->way - expected) < std::abs(next->way - expected)) {
        next = &*dip;
      }
    }
    if (next == nullptr) {
      hidden += !IsCovered(strips[strip], last, expected);
      continue;
    }
    hidden = 0;
    course.push_back(*next);
    next->is_taken = true;
  }
  return course;
}

bool HasPaperBeside(const Course& course) {
  constexpr float kPaper = 0.9f;  // for one of its brightest
  // The course must not be empty; one from Follow has at least its first dip. If the brightest
  // ground is 240, others count from 216 on, and 4 of 12 dips are enough.
  const float brightest = std::ranges::max(course, {}, &Dip::ground).ground;
  const auto bright = std::ranges::count_if(
      course, [=](const Dip& dip) { return dip.ground >= kPaper * brightest; });
  return 3 * bright >= std::ssize(course);
}

}  // namespace dorvane
