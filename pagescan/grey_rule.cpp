#include "pagescan/grey_rule.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"

namespace dorvane {

GreyRule::GreyRule(const Ways& ways, Course course) : ways_(ways), course_(std::move(course)) {
  std::vector<float> depths;
  for (Dip& dip : course_) {
    const float ground = GroundBeside(dip);
    dip.depth += ground - dip.ground;
    dip.ground = ground;
    depths.push_back(dip.depth);
  }
  depth_ = Median(std::vector<float>(depths));  // these keep their order
  const Course all = course_;
  course_ = Untouched(all, std::vector<float>(all.size(), depth_));
  EndBeforeOthers();
  // The dots of one cell may stand closer than those of the next.
  if (course_.size() >= kFewestOfRule && !IsSolid()) {
    course_ = Untouched(all, DepthsAround(depths));
    if (course_.size() >= kFewestOfRule) BeginWithFirstDash();
  }
}

GreyRule::Kind GreyRule::KindOfLine() const {
  if (course_.size() < kFewestOfRule || IsOfLetters()) return Kind::kNone;
  if (IsBlack()) return ways_.are_rows() && IsSolid() ? Kind::kBlackRow : Kind::kNone;
  if (IsSolid()) return Kind::kLine;
  if (!ways_.are_rows()) return Kind::kNone;  // figures may stand below one another like dashes
  const std::vector<RuleMark> marks = Marks(FirstPixel(), EndPixel());
  std::optional<DashRow> dashes = Dashes(marks);
  if (!dashes && AreFineDots(marks) && !IsOfGround())
    dashes = {0, static_cast<float>(marks.size()), 0};
  if (!dashes) return Kind::kNone;
  const Uprights uprights = UprightsThatMeetIt();
  if (uprights == Uprights::kWithin) return Kind::kLine;
  if (uprights == Uprights::kAtEnds) return Kind::kNone;
  return IsLeader(*dashes) ? Kind::kLeader : Kind::kLine;
}

std::vector<Course> GreyRule::Stretches(size_t fewest) const {
  if (course_.size() < fewest) return {};
  const std::vector<RuleMark> marks = Marks(FirstPixel(), EndPixel());
  std::vector<Course> stretches(1);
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
    const int32_t first = dip.strip * kStrip - FirstPixel();
    if (has_gap_before(first)) stretches.emplace_back();
    if (has_gap_before(first + kStrip)) {
      stretches.emplace_back();
    } else {
      stretches.back().push_back(dip);
    }
  }
  std::erase_if(stretches, [fewest](const Course& stretch) { return stretch.size() < fewest; });
  return stretches;
}

bool GreyRule::IsOfLetters() const {
  constexpr int32_t kThinnest = 32;  // for one of its reach
  return !ways_.are_rows() &&
         (2 * std::ssize(course_) < course_.back().strip - course_.front().strip ||
          (!IsPale() && EndPixel() - FirstPixel() < kThinnest * Reach()));
}

bool GreyRule::IsBehindWord() const {
  constexpr int32_t kNear = 40;    // pixels
  constexpr int32_t kUpright = 4;  // pixels of a row
  constexpr int32_t kLeans = 4;    // pixels; the upright that a rule begins at goes on below
  const int32_t first = FirstPixel(), beside = Reach() + 1;
  return Print(first - kNear, first, -beside) > kUpright &&
         Print(first - kNear, first + kLeans, beside) == 0;
}

bool GreyRule::IsUnderPrint() const {
  constexpr int32_t kNear = 48;    // pixels
  constexpr int32_t kLetters = 4;  // pixels of a row; the rest are uprights
  const int32_t first = FirstPixel(), end = EndPixel(), beside = Reach() + 1;
  int32_t least = end, most = 0;
  for (int32_t above = beside; above <= beside + kNear; ++above) {
    const int32_t print = Print(first, end, -above);
    least = std::min(least, print);
    most = std::max(most, print);
  }
  return most - least >= kLetters;
}

bool GreyRule::IsSideOfLowBox() const {
  constexpr int32_t kLeast = 12, kMost = 80;  // pixels
  const Turn first = TurnAt(FirstPixel() + kStrip, -1), last = TurnAt(EndPixel() - kStrip, 1);
  const auto is_side = [&](int32_t Turn::*to, int32_t Turn::*from) {
    const auto is_corner = [&](const Turn& turn) {
      return turn.*to <= kMost && turn.*from < kLeast;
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

bool GreyRule::IsBarOfCode() const {
  constexpr int32_t kNear = 40, kLeast = 8;  // pixels; those of other bars
  const int32_t first = FirstPixel(), end = EndPixel();
  int32_t of_bars = 0;
  for (int32_t beside = -kNear; beside <= kNear; ++beside) {
    if (std::abs(beside) <= Reach()) continue;
    of_bars += 4 * Print(first, end, beside) > 3 * (end - first);
  }
  return of_bars >= kLeast;
}

bool GreyRule::IsOpposite(const GreyRule& other) const {
  return EndsLike(other) && std::abs(course_.front().way - other.course_.front().way) > kStrip;
}

RuleSpan GreyRule::Middle() const {
  const auto at = [](const Dip& dip) { return (static_cast<float>(dip.strip) + 0.5f) * kStrip; };
  const Dip &first = course_.front(), &last = course_.back();
  return {at(first), at(last), first.way, last.way};
}

void GreyRule::Remove() {
  const std::vector<float> profile = Profile();
  GoOnBetweenLetters();
  const int32_t first = FirstPixel() - kStrip, end = EndPixel() + kStrip;
  Remove(profile, first + PixelsOnDarkHead(first, 1), end - PixelsOnDarkHead(end - 1, -1));
}

int32_t GreyRule::PixelsOnDarkHead(int32_t at, int32_t step) const {
  constexpr int32_t kLightRule = 16;  // so much lighter than the head, it goes on there
  const int32_t reach = Reach() + 1;
  int32_t count = 0, lighter = 0;
  for (; count < 2 * kStrip && at >= 0 && at < ways_.along(); ++count, at += step) {
    size_t next = 1;
    const Place place = PlaceFrom(next, at);
    const auto middle = static_cast<int32_t>(std::lround(place.way));
    if (middle < reach || middle + reach >= ways_.across()) break;
    const int32_t beside = std::max(ways_.Grey(at, middle - reach), ways_.Grey(at, middle + reach));
    if (static_cast<float>(beside) >= kPrintedGrey * place.ground) break;
    lighter += ways_.Grey(at, middle) - beside;
  }
  return lighter > kLightRule * count ? 0 : count;
}

void GreyRule::RemoveBetween(const std::vector<RuleSpan>& rows) {
  constexpr int32_t kThickness = 4;  // pixels, of a row
  if (course_.size() < 2) return;
  std::vector<int32_t> places;
  for (const RuleSpan& row : rows) {
    const float at = course_.front().way;
    if (at < row.first - 2 * kStrip || at > row.last + 2 * kStrip) continue;
    places.push_back(static_cast<int32_t>(row.WayAt(at)));
  }
  std::ranges::sort(places);
  const bool goes_beyond = places.empty() || FirstPixel() < places.front() - kStrip ||
                           EndPixel() > places.back() + kStrip;
  if (goes_beyond) return;
  for (size_t i = 1; i < places.size(); ++i) {
    const int32_t from = places[i - 1], to = places[i];
    if (to <= FirstPixel() || from >= EndPixel() || to - from <= 2 * kStrip) continue;
    const std::vector<RuleMark> marks = Marks(from + kThickness, to - kThickness);
    if (10 * std::ranges::count(marks, RuleMark::kInk) < 9 * std::ssize(marks)) continue;
    Remove(Profile(), from - kThickness, to + kThickness);
  }
}

void GreyRule::Remove(const std::vector<float>& profile, int32_t first, int32_t end) {
  first = std::max(first, 0);
  end = std::min(end, ways_.along());
  const int32_t reach = Reach();
  const std::vector<RuleMark> marks = Marks(first, end);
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
      for (int32_t way = from; way <= to; ++way) {
        ways_.Set(at, way, std::max(ways_.Grey(at, way), ground));
      }
      continue;
    }
    for (int32_t way = std::max(middle - kReach, 0);
         way <= std::min(middle + kReach, ways_.across() - 1); ++way) {
      const float dark = DarknessAt(profile, static_cast<float>(way) - place.way);
      if (dark <= 0) continue;
      const auto grey = static_cast<float>(ways_.Grey(at, way));
      const float of_rule = place.ground - dark, print = place.ground * kPrint;
      // Where print covers a part of a pixel, the rule has only the rest.
      const float share = std::clamp((grey - print) / (of_rule - print), 0.0f, 1.0f);
      const float without = std::max(grey, std::min(grey + dark * share, place.ground));
      ways_.Set(at, way, std::min(static_cast<int32_t>(std::lround(without)), 255));
    }
  }
}

// The end is looked for from `at` on, to the left or to the right. A frame that touches this one
// may end only a few pixels before it.
GreyRule::Turn GreyRule::TurnAt(int32_t at, int32_t step) const {
  constexpr int32_t kFarthest = 100, kThinnest = 2;  // pixels
  size_t next = 1;
  const Place place = PlaceFrom(next, at);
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

// Without the dips that letters made darker than is usual there. On shaded cells a rule is as
// dark as elsewhere, but differs less from its ground.
Course GreyRule::Untouched(const Course& course, const std::vector<float>& usual) {
  constexpr float kShade = 0.75f;  // for one of the paper's grey
  std::vector<float> greys, grounds;
  for (const Dip& dip : course) {
    greys.push_back(dip.ground - dip.depth);
    grounds.push_back(dip.ground);
  }
  const float grey = Median(std::move(greys)), paper = Median(std::move(grounds));
  Course untouched;
  for (size_t i = 0; i < course.size(); ++i) {
    const Dip& dip = course[i];
    const float most = usual[i] / 4;
    const bool is_on_shade = dip.ground < paper && dip.ground >= kShade * paper &&
                             std::abs(dip.ground - dip.depth - grey) <= most;
    if (is_on_shade || std::abs(dip.depth - usual[i]) <= most) untouched.push_back(dip);
  }
  return untouched;
}

// Text beyond its end may have something dark in its line. Letters hide a rule; paper doesn't.
void GreyRule::EndBeforeOthers() {
  constexpr int32_t kNear = 3;  // strips; dots and dashes aren't farther apart
  if (course_.size() < kFewestOfRule) return;
  const auto shows_paper = [this](const Dip& a, const Dip& b) {
    if (b.strip - a.strip <= kNear) return false;
    const std::vector<RuleMark> marks = Marks((a.strip + 1) * kStrip, b.strip * kStrip);
    return 2 * std::ranges::count(marks, RuleMark::kGap) > std::ssize(marks);
  };
  const auto last =
      std::adjacent_find(course_.begin() + std::ssize(course_) / 2, course_.end(), shows_paper);
  if (last != course_.end()) course_.erase(last + 1, course_.end());
}

// The usual depth near each dip.
std::vector<float> GreyRule::DepthsAround(const std::vector<float>& depths) const {
  constexpr ptrdiff_t kNear = 6;  // dips to both sides
  constexpr float kMost = 1.6f;   // for one of the rule's depth; the rest are letters
  const std::ptrdiff_t size = std::ssize(depths);
  std::vector<float> around;
  for (ptrdiff_t i = 0; i < size; ++i) {
    const ptrdiff_t first =
        std::clamp<ptrdiff_t>(i - kNear, 0, std::max(size - 2 * kNear, ptrdiff_t{0}));
    const auto near = depths.begin() + first;
    around.push_back(
        std::min(Median(std::vector<float>(near, near + std::min(2 * kNear, size - first))),
                 kMost * depth_));
  }
  return around;
}

// Dashes about as long as a strip make some strips far darker than others, so that a course may
// begin behind many of them.
void GreyRule::BeginWithFirstDash() {
  constexpr int32_t kFarthest = 24;        // strips
  constexpr int32_t kWidest = 2 * kStrip;  // pixels without a dash
  constexpr int32_t kLong = kStrip / 2;    // the dots of a printed ground are many in each strip
  const Dip first = course_.front(), &ahead = course_[std::min(course_.size(), kBackForSlope) - 1];
  const int32_t strips = std::min(kFarthest, first.strip), end = FirstPixel();
  if (strips == 0) return;
  const float slope = (ahead.way - first.way) / static_cast<float>(ahead.strip - first.strip);
  const auto begin_before = [&](int32_t by) {
    course_.insert(course_.begin(), first);
    course_.front().strip -= by;
    course_.front().way -= slope * static_cast<float>(by);
  };
  begin_before(strips);
  const std::vector<RuleMark> marks = Marks(FirstPixel(), end);
  course_.erase(course_.begin());
  int32_t length = 0, gap = 0, dash = 0;
  for (int32_t before = 1; before <= std::ssize(marks) && gap <= kWidest; ++before) {
    const RuleMark mark = marks[marks.size() - static_cast<size_t>(before)];
    if (mark == RuleMark::kLetter) break;
    gap = mark == RuleMark::kGap ? gap + 1 : 0;
    dash = mark == RuleMark::kInk ? dash + 1 : 0;
    if (dash >= kLong) length = before;
  }
  if (length > 0) begin_before((length + kStrip - 1) / kStrip);
}

// Letters close beside its end hide it from the means of strips, but not where it shows between
// them.
void GreyRule::GoOnBetweenLetters() {
  constexpr int32_t kFarthest = 24;        // strips
  constexpr int32_t kWidest = 2 * kStrip;  // pixels without print; behind them is another column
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
  go_on_by(strips);
  const std::vector<RuleMark> marks = Marks(beyond, EndPixel());
  course_.pop_back();
  int32_t end = 0, gap = 0;
  for (int32_t at = 0; at < std::ssize(marks) && gap <= kWidest; ++at) {
    const RuleMark mark = marks[static_cast<size_t>(at)];
    gap = mark == RuleMark::kGap ? gap + 1 : 0;
    if (mark == RuleMark::kInk) end = at + 1;
  }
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

std::vector<RuleMark> GreyRule::Marks(int32_t first, int32_t end) const {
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
    return gap <= kLongestGap;
  });
  const int32_t length = EndPixel() - FirstPixel();
  return gap <= kLongestGap && 12 * gaps < length && 3 * letters < 2 * length;
}

// The dots of a printed ground stand in rows, too, one close beside the other.
bool GreyRule::IsOfGround() const {
  const auto has_row = [this](int32_t side) {
    for (int32_t beside = Reach() + 1; beside <= kReach; ++beside) {
      float darkness = 0;
      size_t next = 1;
      for (int32_t at = FirstPixel(); at < EndPixel(); ++at) {
        const Place place = PlaceFrom(next, at);
        const int32_t way = static_cast<int32_t>(std::lround(place.way)) + side * beside;
        darkness += place.ground -
                    static_cast<float>(ways_.Grey(at, std::clamp(way, 0, ways_.across() - 1)));
      }
      if (2 * darkness > depth_ * static_cast<float>(EndPixel() - FirstPixel())) return true;
    }
    return false;
  };
  return has_row(-1) && has_row(1);
}

// Leaders stand on the foot of a line, and the stars of "************1234" at half its height.
// Between a rule and the letters above it there is white. Faint letters are as pale as their stars.
bool GreyRule::IsLeader(const DashRow& dashes) const {
  constexpr int32_t kNear = 100, kHigh = 10;  // pixels
  constexpr float kPalest = 0.8f;             // for one of the ground; grain is paler
  const float grey = std::clamp(1 - depth_ / course_.front().ground, kPrintedGrey, kPalest);
  const auto holds_letters = [&](int32_t from, int32_t to) {
    int32_t above = 0, below = 1;
    while (above < kHigh && Print(from, to, -above, grey) > 0) ++above;
    while (above > 0 && above + below <= kHigh && Print(from, to, below, grey) > 0) ++below;
    return above + below > kHigh;
  };
  const auto first = FirstPixel() + static_cast<int32_t>(dashes.first);
  const auto next = FirstPixel() + static_cast<int32_t>(dashes.last + dashes.period / 2);
  return holds_letters(first - kNear, first) || holds_letters(next, next + kNear);
}

GreyRule::Uprights GreyRule::UprightsThatMeetIt() const {
  constexpr int32_t kLength = 32, kStep = 2;  // pixels to both sides
  constexpr int32_t kThickest = 12;           // others are the bars of a chart
  const int32_t near = 2 * kStrip;
  Uprights found = Uprights::kNone;
  int32_t thickness = 0;
  for (int32_t at = FirstPixel() - near; at <= EndPixel() + near; ++at) {
    int32_t beside = -kLength;
    while (beside <= kLength && Print(at, at + 1, beside) > 0) beside += kStep;
    if (beside > kLength) {
      ++thickness;
      continue;
    }
    if (thickness == 0) continue;
    const bool is_within = at - thickness > FirstPixel() + near && at < EndPixel() - near;
    if (is_within && thickness <= kThickest) return Uprights::kWithin;
    found = Uprights::kAtEnds;
    thickness = 0;
  }
  return found;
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
      const auto part = std::lround((static_cast<float>(way) - dip.way) * kParts) + kReach * kParts;
      if (part < 0 || part >= static_cast<long>(sums.size())) continue;
      sums[static_cast<size_t>(part)] += dip.ground - grey / kStrip;
      ++counts[static_cast<size_t>(part)];
    }
  }
  // Print may stand close beside it.
  for (const ptrdiff_t step : {-1, 1}) {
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

float GreyRule::DarknessAt(const std::vector<float>& profile, float off) {
  const auto part = std::lround(off * kParts) + kReach * kParts;
  return part < 0 || part >= static_cast<long>(profile.size()) ? 0
                                                               : profile[static_cast<size_t>(part)];
}

}  // namespace dorvane
