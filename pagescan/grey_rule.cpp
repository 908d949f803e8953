/*
 * Measures a rule of a table from the dips of its course, tells what kind of line it is, and takes
 * it out of the page while letters that touch it stay. The constructor settles one depth for the
 * whole rule, which later tests compare greys with. PlaceFrom() turns the dips into a position and
 * a ground for a pixel along the rule, and VisitMarks() sorts such pixels into ink, gap and
 * letter. Removal writes through `ways_`, which the measuring reads too, so the order of the two
 * matters.
 */
#include "pagescan/grey_rule.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"

namespace dorvane {

GreyRule::GreyRule(const Ways& ways, Course course) : ways_(ways), course_(std::move(course)) {
  std::vector<float> depths;
  for (Dip& dip : course_) {
    const float ground = GroundBeside(dip);
    // The depth moves along with the ground, so the grey of the rule itself stays: with a ground
    // of 200 and a depth of 60 it's 140, and with a new ground of 180 the depth becomes 40.
    dip.depth += ground - dip.ground;
    dip.ground = ground;
    depths.push_back(dip.depth);
  }
  // The median has to be known before the dips are sorted out by it. With a depth of 80, those
  // from 60 to 100 stay.
  depth_ = Median(std::move(depths));
  // Letters that touch it made some darker.
  std::erase_if(course_,
                [this](const Dip& dip) { return std::abs(dip.depth - depth_) > depth_ / 4; });
}

// The count is tested first, since IsOfLetter() reads the first dip and IsSolid() needs two of
// them to place a pixel.
GreyRule::Kind GreyRule::KindOfLine() const {
  if (course_.size() < kFewestOfRule || IsOfLetter() || !IsSolid()) return Kind::kNone;
  return IsBlack() ? Kind::kBlack : Kind::kLine;
}

std::vector<Course> GreyRule::Stretches(size_t fewest) const {
  if (course_.size() < fewest) return {};
  const std::vector<RuleMark> marks = Marks(FirstPixel(), EndPixel());
  std::vector<Course> stretches(1);
  // Both calls for a dip go on from here and never back: the first covers what lies between the
  // last strip and this one, the second the strip itself.
  int32_t at = 0;
  const auto has_gap_before = [&](int32_t end) {
    int32_t gap = 0, longest = 0;
    for (; at < end; ++at) {
      gap = marks[static_cast<size_t>(at)] == RuleMark::kGap ? gap + 1 : 0;
      longest = std::max(longest, gap);
    }
    return longest > kLongestGap;
  };
  for (const Dip& dip : course_) {
    // Marks are counted from the rule's first pixel, not from that of the page.
    const int32_t first = dip.strip * kStrip - FirstPixel();
    if (has_gap_before(first)) stretches.emplace_back();
    if (has_gap_before(first + kStrip)) {
      // A strip with a long gap inside belongs to neither side, so its dip is dropped. Empty
      // stretches that this leaves are erased below.
      stretches.emplace_back();
    } else {
      stretches.back().push_back(dip);
    }
  }
  std::erase_if(stretches, [fewest](const Course& stretch) { return stretch.size() < fewest; });
  return stretches;
}

// Rows are never taken for letters, nor are pale rules. Otherwise the length decides: with a reach
// of 3, a rule shorter than 96 pixels counts as a stroke.
bool GreyRule::IsOfLetter() const {
  constexpr int32_t kThinnest = 32;  // for one of its reach
  return !ways_.are_rows() && !IsPale() && EndPixel() - FirstPixel() < kThinnest * Reach();
}

bool GreyRule::IsBehindWord() const {
  constexpr int32_t kNear = 40;    // pixels
  constexpr int32_t kUpright = 4;  // pixels of a row
  constexpr int32_t kLeans = 4;    // pixels; the upright that a rule begins at goes on below
  const int32_t first = FirstPixel(), beside = Reach() + 1;
  // Looks one pixel beyond the reach, where the rule itself no longer darkens the paper. A word
  // before the rule leaves more than 4 dark pixels on the upper side, while the lower side must
  // have none at all.
  return Print(first - kNear, first, -beside) > kUpright &&
         Print(first - kNear, first + kLeans, beside) == 0;
}

bool GreyRule::IsSideOfLowBox() const {
  constexpr int32_t kLeast = 12, kMost = 80, kMostOfLargePage = 100;  // pixels
  // A twenty-fifth of the page's length, within limits: 2000 pixels give 80, 2300 give 92, and
  // 2500 or more give 100.
  const int32_t most = std::clamp(ways_.along() / 25, kMost, kMostOfLargePage);
  // Both walks begin a strip inside the rule and go outwards to its end.
  const Turn first = TurnAt(FirstPixel() + kStrip, -1), last = TurnAt(EndPixel() - kStrip, 1);
  // The pointers to members let one test serve for both directions. Uprights must go the same way
  // from both ends, but one clean corner is enough: with 30 up and 3 down at one end, the other
  // may have 30 both ways.
  const auto is_side = [&](int32_t Turn::*to, int32_t Turn::*from) {
    const auto is_corner = [&](const Turn& turn) {
      return turn.*to <= most && turn.*from < kLeast;
    };
    return std::min(first.*to, last.*to) >= kLeast && (is_corner(first) || is_corner(last));
  };
  return is_side(&Turn::up, &Turn::down) || is_side(&Turn::down, &Turn::up);
}

bool GreyRule::EndsLike(const GreyRule& other) const {
  constexpr int32_t kNear = 2;  // strips
  return std::abs(course_.front().strip - other.course_.front().strip) <= kNear &&
         std::abs(course_.back().strip - other.course_.back().strip) <= kNear;
}

bool GreyRule::IsOpposite(const GreyRule& other) const {
  return EndsLike(other) && std::abs(course_.front().way - other.course_.front().way) > kStrip;
}

// The span goes from the middle of the first strip to that of the last, not from end to end. It
// needs two dips, as RuleSpan::WayAt() divides by its length.
RuleSpan GreyRule::Middle() const {
  const auto at = [](const Dip& dip) { return (static_cast<float>(dip.strip) + 0.5f) * kStrip; };
  const Dip &first = course_.front(), &last = course_.back();
  return {at(first), at(last), first.way, last.way};
}

void GreyRule::Remove() {
  // This comes before the course is lengthened: the dip added there is only reckoned from the
  // slope, and its pixels would spoil the profile.
  const std::vector<float> profile = Profile();
  if (ways_.are_rows()) GoOnBetweenLetters();  // those below an upright may stand in line with it
  Remove(profile, FirstPixel() - kStrip, EndPixel() + kStrip);
}

void GreyRule::RemoveBetween(const std::vector<RuleSpan>& rows) {
  constexpr int32_t kThickness = 4;  // pixels, of a row
  if (course_.size() < 2) return;
  std::vector<int32_t> places;
  for (const RuleSpan& row : rows) {
    // The way of an upright is a place along the rows, so it tells which rows reach it, with two
    // strips to spare. WayAt() then gives the place along the upright where such a row crosses.
    const float at = course_.front().way;
    if (at < row.first - 2 * kStrip || at > row.last + 2 * kStrip) continue;
    places.push_back(static_cast<int32_t>(row.WayAt(at)));
  }
  std::ranges::sort(places);
  // A side of cells ends at the outermost rows. What sticks out by more than a strip is something
  // else, and is left whole.
  const bool goes_beyond = places.empty() || FirstPixel() < places.front() - kStrip ||
                           EndPixel() > places.back() + kStrip;
  if (goes_beyond) return;
  for (size_t i = 1; i < places.size(); ++i) {
    const int32_t from = places[i - 1], to = places[i];
    if (to <= FirstPixel() || from >= EndPixel() || to - from <= 2 * kStrip) continue;
    // The rows' own thickness is left out, since it would be marked as letters. Nine tenths of the
    // rest must be ink: 36 of 40 pixels.
    const std::vector<RuleMark> marks = Marks(from + kThickness, to - kThickness);
    if (10 * std::ranges::count(marks, RuleMark::kInk) < 9 * std::ssize(marks)) continue;
    Remove(Profile(), from - kThickness, to + kThickness);
  }
}

// The line of a chart may cross it at any angle, and letters may stand in line with it.
void GreyRule::Remove(const std::vector<float>& profile, int32_t first, int32_t end) {
  constexpr float kOfPrint = 1.5f;  // times as dark as the rule
  first = std::max(first, 0);
  end = std::min(end, ways_.along());
  const int32_t reach = Reach();
  // All marks are taken before the first pixel changes, so what is removed at one place can't
  // alter what the next ones are taken for.
  const std::vector<RuleMark> marks = Marks(first, end);
  const auto is_near_letter = [&](int32_t at) {
    const auto from = marks.begin() + std::max(at - kStrip, first) - first;
    const auto to = marks.begin() + std::min(at + kStrip, end) - first;
    return std::find(from, to, RuleMark::kLetter) != to;
  };
  size_t next = 1;
  for (int32_t at = first; at < end; ++at) {
    const Place place = PlaceFrom(next, at);
    const auto middle = static_cast<int32_t>(std::lround(place.way));
    if (marks[static_cast<size_t>(at - first)] != RuleMark::kLetter) {
      const int32_t from = std::max(middle - reach, 0);
      const int32_t to = std::min(middle + reach, ways_.across() - 1);
      // A shaded cell may end here.
      const int32_t ground = std::max(static_cast<int32_t>(std::lround(place.ground)),
                                      std::min(ways_.Grey(at, from), ways_.Grey(at, to)));
      // With a ground of 200 and a depth of 60 this is the lesser of 110 and 130. Darker pixels
      // stay only where a letter is near; elsewhere they go with the rule.
      const auto print = static_cast<int32_t>(
          std::min(place.ground - kOfPrint * depth_, kPrintedGrey * place.ground));
      for (int32_t way = from; way <= to; ++way) {
        const int32_t grey = ways_.Grey(at, way);
        if (grey < print && is_near_letter(at)) continue;
        ways_.Set(at, way, std::max(grey, ground));
      }
      continue;
    }
    const int32_t end_of_bar = EndOfCover(at, end, middle, reach);
    if (end_of_bar - at >= kStrip) {
      // The loop adds one, so it goes on with the first pixel where the rule shows again.
      at = end_of_bar - 1;
      continue;
    }
    for (int32_t way = std::max(middle - kReach, 0);
         way <= std::min(middle + kReach, ways_.across() - 1); ++way) {
      const float dark = DarknessAt(profile, static_cast<float>(way) - place.way);
      if (dark <= 0) continue;
      const auto grey = static_cast<float>(ways_.Grey(at, way));
      // `of_rule` is what the rule alone would leave here. With a ground of 200 and a darkness of
      // 60 it's 140, and print is 30. A pixel of 140 gets all 60 back and becomes 200, one of 85
      // gets half and becomes 115, and one of 30 stays.
      const float of_rule = place.ground - dark, print = place.ground * kPrint;
      // Where print covers a part of a pixel, the rule has only the rest.
      const float share = std::clamp((grey - print) / (of_rule - print), 0.0f, 1.0f);
      const float without = std::max(grey, std::min(grey + dark * share, place.ground));
      ways_.Set(at, way, std::min(static_cast<int32_t>(std::lround(without)), 255));
    }
  }
}

// Up to where something hides it from `at` on, as the bars of a chart do.
int32_t GreyRule::EndOfCover(int32_t at, int32_t end, int32_t middle, int32_t reach) const {
  const int32_t above = std::max(middle - reach, 0);
  const int32_t below = std::min(middle + reach, ways_.across() - 1);
  const auto shows = [&](int32_t x) {
    // The lighter side counts, so a letter that touches only one side doesn't hide the rule.
    const int32_t beside = std::max(ways_.Grey(x, above), ways_.Grey(x, below));
    return static_cast<float>(beside - ways_.Grey(x, middle)) >= depth_ / 4;
  };
  while (at < end && !shows(at)) ++at;
  return at;
}

// The end is looked for from `at` on, to the left or to the right. A frame that touches this one
// may end only a few pixels before it.
GreyRule::Turn GreyRule::TurnAt(int32_t at, int32_t step) const {
  constexpr int32_t kFarthest = 120, kThinnest = 2;  // pixels
  size_t next = 1;
  const Place place = PlaceFrom(next, at);
  // The walk follows a leaning rule, straight on if it can and otherwise a pixel aside. The ground
  // stays that of the start, and the page's edge ends the walk, as nothing beyond it is dark.
  auto way = static_cast<int32_t>(std::lround(place.way));
  const auto is_dark = [&](int32_t x, int32_t y) {
    return x >= 0 && x < ways_.along() && y >= 0 && y < ways_.across() &&
           static_cast<float>(ways_.Grey(x, y)) <= place.ground - depth_ / 2;
  };
  const auto goes_on = [&] {
    for (const int32_t slope : {0, -1, 1}) {
      if (!is_dark(at, way + slope)) continue;
      way += slope;
      return true;
    }
    return false;
  };
  while (goes_on()) at += step;
  // `at` is now the first place without ink, so these are the last two columns of the rule. A
  // length is the distance to the first light pixel: 1 if nothing goes that way, and 121 at most.
  Turn longest = {0, 0};
  for (int32_t i = 1; i <= kThinnest; ++i) {
    const auto length = [&](int32_t side) {
      int32_t beside = side;
      while (std::abs(beside) <= kFarthest && is_dark(at - i * step, way + beside)) {
        beside += side;
      }
      return std::abs(beside);
    };
    longest = {std::max(longest.up, length(-1)), std::max(longest.down, length(1))};
  }
  return longest;
}

// Letters close beside its end hide it from the means of strips, but not where it shows between
// them.
void GreyRule::GoOnBetweenLetters() {
  constexpr int32_t kFarthest = 24;        // strips
  constexpr int32_t kWidest = 2 * kStrip;  // pixels without print; behind them is another column
  // `last` is a copy because push_back() may move the dips; `back` is read only before that.
  const Dip last = course_.back(),
            &back = course_[course_.size() - std::min(course_.size(), kBackForSlope)];
  const float slope = (last.way - back.way) / static_cast<float>(last.strip - back.strip);
  const auto go_on_by = [&](int32_t strips) {
    course_.push_back(last);
    course_.back().strip += strips;
    course_.back().way += slope * static_cast<float>(strips);
  };
  const int32_t beyond = EndPixel();
  const int32_t strips = std::min(kFarthest, ways_.along() / kStrip - 1 - last.strip);
  if (strips <= 0) return;
  // The far dip is there only for a while, so that EndPixel() and the places of the marks follow
  // the slope. The real one is added once the end is known.
  go_on_by(strips);
  const std::vector<RuleMark> marks = Marks(beyond, EndPixel());
  course_.pop_back();
  int32_t end = 0, gap = 0;
  for (int32_t at = 0; at < std::ssize(marks) && gap <= kWidest; ++at) {
    const RuleMark mark = marks[static_cast<size_t>(at)];
    gap = mark == RuleMark::kGap ? gap + 1 : 0;
    if (mark == RuleMark::kInk) end = at + 1;
  }
  // Rounded up to whole strips, so that the last ink lies within the rule.
  if (end > 0) go_on_by((end + kStrip - 1) / kStrip);
}

// Letters close beside it hide how near its ground is.
int32_t GreyRule::Reach() const {
  std::vector<float> reaches;
  for (const Dip& dip : course_) reaches.push_back(static_cast<float>(dip.reach));
  return static_cast<int32_t>(Median(std::move(reaches)));
}

// What each pixel along it shows, as long as `go_on` says so.
template <typename GoOn>
void GreyRule::VisitMarks(int32_t first, int32_t end, GoOn go_on) const {
  const int32_t reach = Reach();
  size_t next = 1;
  for (int32_t at = first; at < end; ++at) {
    const Place place = PlaceFrom(next, at);
    const auto way = static_cast<int32_t>(place.way + 0.5f);
    const auto lightest = static_cast<int32_t>(place.ground - depth_ / 2);
    const auto is_dark = [&](int32_t beside) {
      return ways_.Grey(at, std::clamp(way + beside, 0, ways_.across() - 1)) <= lightest;
    };
    const RuleMark mark = is_dark(-reach) || is_dark(reach) ? RuleMark::kLetter
                          : is_dark(0)                      ? RuleMark::kInk
                                                            : RuleMark::kGap;
    if (!go_on(mark)) return;
  }
}

std::vector<GreyRule::RuleMark> GreyRule::Marks(int32_t first, int32_t end) const {
  std::vector<RuleMark> marks;
  marks.reserve(static_cast<size_t>(end - first));
  VisitMarks(first, end, [&marks](RuleMark mark) {
    marks.push_back(mark);
    return true;
  });
  return marks;
}

// Lines of letters soon show that they are not.
bool GreyRule::IsSolid() const {
  int32_t gap = 0, gaps = 0, letters = 0;
  VisitMarks(FirstPixel(), EndPixel(), [&](RuleMark mark) {
    gap = mark == RuleMark::kGap ? gap + 1 : 0;
    gaps += gap > 0;
    letters += mark == RuleMark::kLetter;
    // Stopping here leaves `gap` above the limit, which the test below relies on. A rule of 240
    // pixels may have at most 19 pixels of gaps and 159 of letters.
    return gap <= kLongestGap;
  });
  const int32_t length = EndPixel() - FirstPixel();
  return gap <= kLongestGap && 12 * gaps < length && 3 * letters < 2 * length;
}

int32_t GreyRule::Print(int32_t from, int32_t to, int32_t beside, float grey) const {
  int32_t dark = 0;
  size_t next = 1;
  for (int32_t at = std::max(from, 0); at < std::min(to, ways_.along()); ++at) {
    const Place place = PlaceFrom(next, at);
    const int32_t way = static_cast<int32_t>(std::lround(place.way)) + beside;
    if (way < 0 || way >= ways_.across()) continue;
    dark += static_cast<float>(ways_.Grey(at, way)) < grey * place.ground;
  }
  return dark;
}

// `next` is 1 at first, and goes on with places further along.
GreyRule::Place GreyRule::PlaceFrom(size_t& next, int32_t at) const {
  const float strip = (static_cast<float>(at) + 0.5f) / kStrip - 0.5f;
  while (next + 1 < course_.size() && static_cast<float>(course_[next].strip) <= strip) ++next;
  const Dip &a = course_[next - 1], &b = course_[next];
  // Neighbours that are far apart tell the slope best.
  const float share = (strip - static_cast<float>(a.strip)) / static_cast<float>(b.strip - a.strip);
  return {a.way + share * (b.way - a.way), std::min(a.ground, b.ground)};
}

// Letters that end on the rule darken the mean beside it.
float GreyRule::GroundBeside(const Dip& dip) const {
  const auto middle = static_cast<int32_t>(std::lround(dip.way));
  // The median along the strip ignores letters that cover less than about half of it, where a mean
  // would get darker.
  const auto usual = [&](int32_t way) {
    std::array<int32_t, kStrip> greys;
    for (int32_t i = 0; i < kStrip; ++i) {
      greys[static_cast<size_t>(i)] =
          ways_.Grey(dip.strip * kStrip + i, std::clamp(way, 0, ways_.across() - 1));
    }
    std::ranges::nth_element(greys, greys.begin() + kStrip / 2);
    return greys[kStrip / 2];
  };
  return static_cast<float>(std::min(usual(middle - dip.reach), usual(middle + dip.reach)));
}

// How dark the rule is at each distance from its middle, in parts of a pixel.
std::vector<float> GreyRule::Profile() const {
  std::vector<float> sums(2 * kReach * kParts + 1), counts(sums.size());
  for (const Dip& dip : course_) {
    const auto middle = static_cast<int32_t>(std::lround(dip.way));
    for (int32_t way = std::max(middle - kReach, 0);
         way <= std::min(middle + kReach, ways_.across() - 1); ++way) {
      float grey = 0;
      for (int32_t i = 0; i < kStrip; ++i)
        grey += static_cast<float>(ways_.Grey(dip.strip * kStrip + i, way));
      // Leaning rules meet the pixels at many fractions, which fills the quarters: 1.7 pixels from
      // the middle is 6.8 quarters, so the 7th part behind the central one.
      const auto part = std::lround((static_cast<float>(way) - dip.way) * kParts) + kReach * kParts;
      if (part < 0 || part >= static_cast<long>(sums.size())) continue;
      sums[static_cast<size_t>(part)] += dip.ground - grey / kStrip;
      ++counts[static_cast<size_t>(part)];
    }
  }
  // Print may stand close beside it.
  for (const ptrdiff_t step : {-1, 1}) {
    // Going outwards, the darkness may only fall, so print farther out adds nothing, and parts
    // without a sample take the value before them. With a depth of 64, means of 60, 30, 45 and 3
    // become 60, 30, 30 and 0, and it stays 0 from there on.
    float least = depth_;
    for (ptrdiff_t i = kReach * kParts + step; i >= 0 && i < static_cast<ptrdiff_t>(sums.size());
         i += step) {
      const auto part = static_cast<size_t>(i);
      if (counts[part] > 0) least = std::min(least, sums[part] / counts[part]);
      if (16 * least < depth_) least = 0;
      sums[part] = least;
    }
  }
  sums[kReach * kParts] = depth_;
  return sums;
}

// Must reckon the part just as Profile() does. Beyond the profile the rule darkens nothing.
float GreyRule::DarknessAt(const std::vector<float>& profile, float off) {
  const auto part = std::lround(off * kParts) + kReach * kParts;
  return part < 0 || part >= static_cast<long>(profile.size()) ? 0
                                                               : profile[static_cast<size_t>(part)];
}

}  // namespace dorvane
