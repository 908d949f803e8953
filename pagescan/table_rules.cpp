#include "pagescan/table_rules.h"

#include <leptonica/allheaders.h>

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
#include "engine/runtime/rect.h"
#include "engine/runtime/ruled_rows.h"
#include "ipcore/ip_wide_loops.h"
#include "pagescan/ways.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kStrip = 16;  // pixels along a rule whose mean grey tells it from grain
constexpr int32_t kReach = 8;   // pixels from the middle of a rule to its ground

// The greys of each strip, summed up along each way.
IP_WIDE_LOOPS
std::vector<std::vector<uint16_t>> StripSums(const Ways& ways) {
  const int32_t across = ways.across();
  const PixRows& rows = ways.rows();
  static_assert(kStrip * 255 <= UINT16_MAX);  // so that many are added at once
  const auto strips = static_cast<size_t>(ways.along() / kStrip);
  std::vector<std::vector<uint16_t>> sums(strips,
                                          std::vector<uint16_t>(static_cast<size_t>(across)));
  if (ways.are_rows()) {
    for (int32_t way = 0; way < across; ++way) {
      const uint8_t* greys = rows.Plain(way);  // whole words, in any order
      for (size_t strip = 0; strip < strips; ++strip, greys += kStrip) {
        uint16_t sum = 0;
        for (int32_t i = 0; i < kStrip; ++i) sum = static_cast<uint16_t>(sum + greys[i]);
        sums[strip][static_cast<size_t>(way)] = sum;
      }
    }
    return sums;
  }
  std::vector<uint16_t> in_memory(4 * ((static_cast<size_t>(across) + 3) / 4));
  for (size_t strip = 0; strip < strips; ++strip) {
    std::ranges::fill(in_memory, uint16_t{0});
    for (int32_t i = 0; i < kStrip; ++i) {
      const uint8_t* const greys = rows.Plain(static_cast<int32_t>(strip) * kStrip + i);
      for (size_t way = 0; way < in_memory.size(); ++way) {
        in_memory[way] = static_cast<uint16_t>(in_memory[way] + greys[way]);
      }
    }
    std::vector<uint16_t>& ordered = sums[strip];
    for (size_t way = 0; way < ordered.size(); ++way) ordered[way] = in_memory[way ^ 3];
  }
  return sums;
}

// Where a strip has something thin and dark. Greys are means.
struct Dip {
  int32_t strip;
  float way;            // its middle
  float ground, depth;  // how bright it is beside it, and how much darker there
  int32_t reach;        // pixels from its middle to the ground
  bool is_taken = false;
};

constexpr float kLeastDepth = 14;

constexpr int32_t kLeastInStrip = static_cast<int32_t>(kLeastDepth) * kStrip;

// Whether each way is far darker than some on both its sides, as few are on most pages.
IP_WIDE_LOOPS
std::vector<uint8_t> AreDark(const std::vector<uint16_t>& sums) {
  std::vector<uint8_t> are_dark(sums.size());
  uint8_t* const to = are_dark.data();
  const uint16_t* const from = sums.data();
  const auto end = static_cast<ptrdiff_t>(sums.size()) - kReach;
  for (ptrdiff_t way = kReach; way < end; ++way) {
    uint16_t ground = 0;
    for (ptrdiff_t r = 2; r <= kReach; ++r) {
      ground = std::max(ground, std::min(from[way - r], from[way + r]));
    }
    to[way] = ground >= static_cast<uint16_t>(from[way] + kLeastInStrip);
  }
  return are_dark;
}

std::vector<Dip> DipsOf(int32_t strip, const std::vector<uint16_t>& sums) {
  std::vector<Dip> dips;
  const auto size = static_cast<int32_t>(sums.size());
  const auto at = [&sums](int32_t way) { return int32_t{sums[static_cast<size_t>(way)]}; };
  const std::vector<uint8_t> are_dark = AreDark(sums);
  for (int32_t way = kReach; way < size - kReach; ++way) {
    if (!are_dark[static_cast<size_t>(way)]) continue;
    const int32_t here = at(way);
    if (here > at(way - 1) || here >= at(way + 1) || here > at(way - 2) || here > at(way + 2)) {
      continue;
    }
    int32_t depth = 0, reach = 0;
    for (int32_t r = 2; r <= kReach; ++r) {
      const int32_t beside = std::min(at(way - r), at(way + r)) - here;
      if (beside > depth + depth / 16) {
        depth = beside;
        reach = r;
      }
    }
    if (depth < kLeastInStrip) continue;
    const int32_t ground = here + depth;
    int64_t weight = 0, moment = 0;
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

using Course = std::vector<Dip>;
constexpr size_t kFewest = 8;  // of a rule; no letter is as long
constexpr size_t kBack = 24;   // its slope is that of so many

// Follows a rule from its first dip on. Letters that touch it may hide some.
Course Follow(std::vector<std::vector<Dip>>& strips, Dip& first) {
  constexpr size_t kKnown = 6;  // dips that tell the slope
  constexpr int32_t kFewHidden = 2, kMostHidden = 24;
  constexpr float kSteepest = 0.035f;  // pixels
  Course course = {first};
  std::vector<Dip*> taken = {&first};
  for (auto strip = static_cast<size_t>(first.strip) + 1; strip < strips.size(); ++strip) {
    const Dip& last = course.back();
    const bool is_known = course.size() >= kKnown;
    const int32_t ahead = static_cast<int32_t>(strip) - last.strip;
    if (ahead > 1 + (is_known ? kMostHidden : kFewHidden)) break;
    const Dip& back = course[course.size() - std::min(course.size(), kBack)];
    const float slope =
        is_known ? (last.way - back.way) / static_cast<float>(last.strip - back.strip) : 0;
    const float expected = last.way + slope * static_cast<float>(ahead);
    const float most = is_known ? 0.8f + 0.04f * static_cast<float>(ahead)
                                : 0.4f + kSteepest * kStrip * static_cast<float>(ahead);
    const float usual = course[course.size() / 2].depth;  // letters make some darker
    Dip* next = nullptr;
    std::vector<Dip>& dips = strips[strip];  // in their order
    for (auto dip = std::ranges::lower_bound(dips, expected - most, {}, &Dip::way);
         dip != dips.end() && dip->way <= expected + most; ++dip) {
      if (dip->depth > 2 * usual || 2 * dip->depth < usual) continue;
      if (next == nullptr || std::abs(dip->way - expected) < std::abs(next->way - expected)) {
        next = &*dip;
      }
    }
    if (next == nullptr) continue;
    course.push_back(*next);
    taken.push_back(next);
  }
  for (Dip* const dip : taken) dip->is_taken = true;
  return course;
}

// Beside a rule there is paper, but for some letters. Most lines of letters are told apart by that
// alone: within them, few places are nearly as bright as paper.
bool HasPaperBeside(const Course& course) {
  constexpr float kPaper = 0.9f;  // for one of its brightest
  const float brightest = std::ranges::max(course, {}, &Dip::ground).ground;
  const auto bright = std::ranges::count_if(
      course, [=](const Dip& dip) { return dip.ground >= kPaper * brightest; });
  return 3 * bright >= std::ssize(course);
}

// Where a rule runs, in pixels.
struct Line {
  float WayAt(float at) const {
    return first_way + (at - first) / (last - first) * (last_way - first_way);
  }

  float first, last;  // along it
  float first_way, last_way;
};

// A rule is the same all along; what differs is touched by letters.
class Rule {
 public:
  Rule(const Ways& ways, Course course) : ways_(ways), course_(std::move(course)) {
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
    if (course_.size() >= kFewest && !IsSolid()) {
      course_ = Untouched(all, DepthsAround(depths));
    }
  }

  // A row of dots or dashes may lead from a word to its number.
  enum class Kind { kNone, kLeader, kLine };
  Kind KindOfLine() const {
    if (course_.size() < kFewest || IsBlack() || IsOfLetters()) return Kind::kNone;
    if (IsSolid()) return Kind::kLine;
    if (!ways_.are_rows()) return Kind::kNone;  // figures may stand below one another like dashes
    const std::vector<Mark> marks = Marks(FirstPixel(), EndPixel());
    std::optional<Stretch> dashes = Dashes(marks);
    if (!dashes && AreFineDots(marks) && !IsOfGround())
      dashes = {0, static_cast<float>(marks.size()), 0};
    if (!dashes) return Kind::kNone;
    const Uprights uprights = UprightsThatMeetIt();
    if (uprights == Uprights::kWithin) return Kind::kLine;
    if (uprights == Uprights::kAtEnds) return Kind::kNone;
    return IsLeader(*dashes) ? Kind::kLeader : Kind::kLine;
  }

  // Tables that stand below one another have sides in one line, and letters beyond its end may do
  // so, too. These are the stretches without paper between them.
  std::vector<Course> Stretches() const {
    if (course_.size() < 2) return {};
    const std::vector<Mark> marks = Marks(FirstPixel(), EndPixel());
    std::vector<Course> stretches(1);
    int32_t at = 0;
    const auto has_gap_before = [&](int32_t end) {
      int32_t gap = 0, longest = 0;
      for (; at < end; ++at) {
        gap = marks[static_cast<size_t>(at)] == Mark::kGap ? gap + 1 : 0;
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
    return stretches;
  }

  // Black ones stay whole in black and white, where they tell frames and columns.
  bool IsPale() const { return depth_ <= 0.45f * course_.front().ground; }
  bool IsBlack() const { return depth_ > 0.8f * course_.front().ground; }

  // Letters that stand below one another have paper between them, unlike a rule between columns,
  // which no letters hide.
  bool IsOfLetters() const {
    return !ways_.are_rows() &&
           2 * std::ssize(course_) < course_.back().strip - course_.front().strip;
  }

  // The blanks of a form begin behind a word, at its foot, and the last rule of a table at an
  // upright.
  bool IsBehindWord() const {
    constexpr int32_t kNear = 40;    // pixels
    constexpr int32_t kUpright = 4;  // pixels of a row
    constexpr int32_t kLeans = 4;    // pixels; the upright that a rule begins at goes on below
    const int32_t first = FirstPixel(), beside = Reach() + 1;
    return Print(first - kNear, first, -beside) > kUpright &&
           Print(first - kNear, first + kLeans, beside) == 0;
  }

  // Letters stand on a table's rules, but not on a line to be signed.
  bool IsUnderPrint() const {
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

  // A box as low as a line of text, like those around the links of a document, stays whole: its
  // uprights would look like letters. From one end of its rules an upright goes one way only,
  // unlike from those within a grid, and no farther than a line is high.
  bool IsSideOfLowBox() const {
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

  bool EndsLike(const Rule& other) const {
    constexpr int32_t kNear = 2;  // strips
    return std::abs(course_.front().strip - other.course_.front().strip) <= kNear &&
           std::abs(course_.back().strip - other.course_.back().strip) <= kNear;
  }

  // The bars of a code end alike, too, but stand closer than any columns.
  bool IsBarOfCode() const {
    constexpr int32_t kNear = 40, kLeast = 8;  // pixels; those of other bars
    const int32_t first = FirstPixel(), end = EndPixel();
    int32_t of_bars = 0;
    for (int32_t beside = -kNear; beside <= kNear; ++beside) {
      if (std::abs(beside) <= Reach()) continue;
      of_bars += 4 * Print(first, end, beside) > 3 * (end - first);
    }
    return of_bars >= kLeast;
  }

  // On the other side of a column.
  bool IsOpposite(const Rule& other) const {
    return EndsLike(other) && std::abs(course_.front().way - other.course_.front().way) > kStrip;
  }

  Line Middle() const {
    const auto at = [](const Dip& dip) { return (static_cast<float>(dip.strip) + 0.5f) * kStrip; };
    const Dip &first = course_.front(), &last = course_.back();
    return {at(first), at(last), first.way, last.way};
  }

  void Remove() {
    const std::vector<float> profile = Profile();
    GoOnBetweenLetters();
    Remove(profile, FirstPixel() - kStrip, EndPixel() + kStrip);
  }

  // Takes away the sides of cells, which may be as short as letters, but go from one of these rows
  // to the next.
  void RemoveBetween(const std::vector<Line>& rows) {
    constexpr int32_t kThickness = 4;  // pixels, of a row
    if (course_.size() < 2) return;
    std::vector<int32_t> places;
    for (const Line& row : rows) {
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
      const std::vector<Mark> marks = Marks(from + kThickness, to - kThickness);
      if (10 * std::ranges::count(marks, Mark::kInk) < 9 * std::ssize(marks)) continue;
      Remove(Profile(), from - kThickness, to + kThickness);
    }
  }

 private:
  static constexpr float kPrint = 0.15f;     // for one of the ground's grey
  static constexpr int32_t kParts = 4;       // of a pixel
  static constexpr int32_t kLongestGap = 6;  // pixels of a solid rule

  void Remove(const std::vector<float>& profile, int32_t first, int32_t end) {
    first = std::max(first, 0);
    end = std::min(end, ways_.along());
    const int32_t reach = Reach();
    const std::vector<Mark> marks = Marks(first, end);
    size_t next = 1;
    for (int32_t at = first; at < end; ++at) {
      const Place place = PlaceFrom(next, at);
      const auto middle = static_cast<int32_t>(std::lround(place.way));
      if (marks[static_cast<size_t>(at - first)] != Mark::kLetter) {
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

  // How far an upright goes from an end of the rule.
  struct Turn {
    int32_t up, down;
  };
  // The end is looked for from `at` on, to the left or to the right. A frame that touches this one
  // may end only a few pixels before it.
  Turn TurnAt(int32_t at, int32_t step) const {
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
  static Course Untouched(const Course& course, const std::vector<float>& usual) {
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
  void EndBeforeOthers() {
    constexpr int32_t kNear = 3;  // strips; dots and dashes aren't farther apart
    if (course_.size() < kFewest) return;
    const auto shows_paper = [this](const Dip& a, const Dip& b) {
      if (b.strip - a.strip <= kNear) return false;
      const std::vector<Mark> marks = Marks((a.strip + 1) * kStrip, b.strip * kStrip);
      return 2 * std::ranges::count(marks, Mark::kGap) > std::ssize(marks);
    };
    const auto last =
        std::adjacent_find(course_.begin() + std::ssize(course_) / 2, course_.end(), shows_paper);
    if (last != course_.end()) course_.erase(last + 1, course_.end());
  }

  // The usual depth near each dip.
  std::vector<float> DepthsAround(const std::vector<float>& depths) const {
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

  // Letters close beside its end hide it from the means of strips, but not where it shows between
  // them.
  void GoOnBetweenLetters() {
    constexpr int32_t kFarthest = 24;        // strips
    constexpr int32_t kWidest = 2 * kStrip;  // pixels without print; behind them is another column
    const Dip last = course_.back(),
              &back = course_[course_.size() - std::min(course_.size(), kBack)];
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
    const std::vector<Mark> marks = Marks(beyond, EndPixel());
    course_.pop_back();
    int32_t end = 0, gap = 0;
    for (int32_t at = 0; at < std::ssize(marks) && gap <= kWidest; ++at) {
      const Mark mark = marks[static_cast<size_t>(at)];
      gap = mark == Mark::kGap ? gap + 1 : 0;
      if (mark == Mark::kInk) end = at + 1;
    }
    if (end > 0) go_on_by((end + kStrip - 1) / kStrip);
  }

  int32_t FirstPixel() const { return course_.front().strip * kStrip; }
  int32_t EndPixel() const { return (course_.back().strip + 1) * kStrip; }

  // Letters close beside it hide how near its ground is.
  int32_t Reach() const {
    std::vector<float> reaches;
    for (const Dip& dip : course_) reaches.push_back(static_cast<float>(dip.reach));
    return static_cast<int32_t>(Median(std::move(reaches)));
  }

  // What each pixel along it shows, as long as `go_on` says so. At some, letters touch it.
  enum class Mark : uint8_t { kInk, kGap, kLetter };
  template <typename GoOn>
  void VisitMarks(int32_t first, int32_t end, GoOn go_on) const {
    const int32_t reach = Reach();
    size_t next = 1;
    for (int32_t at = first; at < end; ++at) {
      const Place place = PlaceFrom(next, at);
      const auto way = static_cast<int32_t>(place.way + 0.5f);
      const auto lightest = static_cast<int32_t>(place.ground - depth_ / 2);
      const auto is_dark = [&](int32_t beside) {
        return ways_.Grey(at, std::clamp(way + beside, 0, ways_.across() - 1)) <= lightest;
      };
      const Mark mark = is_dark(-reach) || is_dark(reach) ? Mark::kLetter
                        : is_dark(0)                      ? Mark::kInk
                                                          : Mark::kGap;
      if (!go_on(mark)) return;
    }
  }

  std::vector<Mark> Marks(int32_t first, int32_t end) const {
    std::vector<Mark> marks;
    marks.reserve(static_cast<size_t>(end - first));
    VisitMarks(first, end, [&marks](Mark mark) {
      marks.push_back(mark);
      return true;
    });
    return marks;
  }

  // Lines of letters soon show that they are not.
  bool IsSolid() const {
    int32_t gap = 0, gaps = 0, letters = 0;
    VisitMarks(FirstPixel(), EndPixel(), [&](Mark mark) {
      gap = mark == Mark::kGap ? gap + 1 : 0;
      gaps += gap > 0;
      letters += mark == Mark::kLetter;
      return gap <= kLongestGap;
    });
    const int32_t length = EndPixel() - FirstPixel();
    return gap <= kLongestGap && 12 * gaps < length && 3 * letters < 2 * length;
  }

  struct Stretch {
    float first, last;  // where its first and last dash begin
    float period;       // from one to the next
  };

  // Dots and dashes come at even distances, if not quite the same ones in each cell, and where two
  // cells meet, two dashes may join. Letters of a line, which may look like dashes where it's cut
  // through, are less even: a few of them are longer or shorter than the next few. Decimal points
  // are as even on a page that lies on its side, but they stand as far apart as its lines.
  static std::optional<Stretch> Dashes(const std::vector<Mark>& marks) {
    constexpr size_t kFew = 4, kFewestLengths = 8;
    constexpr float kUneven = 1.5f;        // pixels, for a few
    constexpr float kCellsDiffer = 0.05f;  // for one of the distance
    constexpr float kFewestEven = 0.69f;   // for one of all; small letters have fewer
    constexpr ptrdiff_t kFarthest = 4;     // from one to the next, in their own lengths
    const auto ink = std::ranges::count(marks, Mark::kInk);
    if (kFarthest * ink < ink + std::ranges::count(marks, Mark::kGap)) return std::nullopt;
    std::vector<float> starts;  // of the dashes since a letter
    std::vector<Stretch> few;
    for (size_t at = 1; at < marks.size(); ++at) {
      if (marks[at] == Mark::kLetter) starts.clear();
      if (marks[at] != Mark::kInk || marks[at - 1] != Mark::kGap) continue;
      starts.push_back(static_cast<float>(at));
      if (starts.size() <= kFew) continue;
      const float first = *(starts.end() - 1 - kFew), last = starts.back();
      few.push_back({first, last, (last - first) / kFew});
    }
    if (few.size() < kFewestLengths) return std::nullopt;
    const auto all = static_cast<float>(few.size());
    std::vector<float> periods;
    for (const Stretch& stretch : few) periods.push_back(stretch.period);
    const float usual = Median(std::move(periods));
    const float most = std::max(kUneven / kFew, kCellsDiffer * usual);
    std::erase_if(few,
                  [=](const Stretch& stretch) { return std::abs(stretch.period - usual) > most; });
    const auto even = static_cast<float>(few.size());
    if (even <= kFewestEven * all || 2 * even * usual <= static_cast<float>(marks.size())) {
      return std::nullopt;
    }
    return Stretch{few.front().first, few.back().last, usual};
  }

  // Dots so close that the scan joins some of them. No row of letters has gaps as narrow
  // throughout.
  static bool AreFineDots(const std::vector<Mark>& marks) {
    constexpr int32_t kWidest = 2;  // pixels
    int32_t gap = 0, in_wide_gaps = 0;
    for (const Mark mark : marks) {
      gap = mark == Mark::kGap ? gap + 1 : 0;
      in_wide_gaps += gap > kWidest;
    }
    return 100 * in_wide_gaps < std::ssize(marks) &&
           3 * std::ranges::count(marks, Mark::kLetter) < std::ssize(marks);
  }

  // The dots of a printed ground stand in rows, too, one close beside the other.
  bool IsOfGround() const {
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
  // Between a rule and the letters above it there is white.
  bool IsLeader(const Stretch& dashes) const {
    constexpr int32_t kNear = 100, kHigh = 6;  // pixels
    const auto holds_letters = [this](int32_t from, int32_t to) {
      const int32_t least = Reach() + kHigh;
      int32_t above = 0, below = 1;
      while (above <= least && Print(from, to, -above) > 0) ++above;
      while (above > 0 && above + below <= least + 1 && Print(from, to, below) > 0) ++below;
      return above + below > least + 1;
    };
    const auto first = FirstPixel() + static_cast<int32_t>(dashes.first);
    const auto next = FirstPixel() + static_cast<int32_t>(dashes.last + dashes.period / 2);
    return holds_letters(first - kNear, first) || holds_letters(next, next + kNear);
  }

  // Dark lines that cross or end it. Dashes that run from the axis of a chart tell that it is one;
  // thin lines within are those between the columns of a table.
  enum class Uprights : uint8_t { kNone, kAtEnds, kWithin };
  Uprights UprightsThatMeetIt() const {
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

  // How many dark pixels there are `beside` it, from one place along it to another.
  int32_t Print(int32_t from, int32_t to, int32_t beside) const {
    constexpr float kPrintedGrey = 0.65f;  // for one of the ground
    int32_t dark = 0;
    size_t next = 1;
    for (int32_t at = std::max(from, 0); at < std::min(to, ways_.along()); ++at) {
      const Place place = PlaceFrom(next, at);
      const int32_t way = static_cast<int32_t>(std::lround(place.way)) + beside;
      if (way < 0 || way >= ways_.across()) continue;
      dark += static_cast<float>(ways_.Grey(at, way)) < kPrintedGrey * place.ground;
    }
    return dark;
  }

  struct Place {
    float way, ground;
  };

  // `next` is 1 at first, and goes on with places further along.
  Place PlaceFrom(size_t& next, int32_t at) const {
    const float strip = (static_cast<float>(at) + 0.5f) / kStrip - 0.5f;
    while (next + 1 < course_.size() && static_cast<float>(course_[next].strip) <= strip) ++next;
    const Dip &a = course_[next - 1], &b = course_[next];
    // Neighbours that are far apart tell the slope best.
    const float share =
        (strip - static_cast<float>(a.strip)) / static_cast<float>(b.strip - a.strip);
    return {a.way + share * (b.way - a.way), std::min(a.ground, b.ground)};
  }

  // Letters that end on the rule darken the mean beside it.
  float GroundBeside(const Dip& dip) const {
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
  std::vector<float> Profile() const {
    std::vector<float> sums(2 * kReach * kParts + 1), counts(sums.size());
    for (const Dip& dip : course_) {
      const auto middle = static_cast<int32_t>(std::lround(dip.way));
      for (int32_t way = std::max(middle - kReach, 0);
           way <= std::min(middle + kReach, ways_.across() - 1); ++way) {
        float grey = 0;
        for (int32_t i = 0; i < kStrip; ++i)
          grey += static_cast<float>(ways_.Grey(dip.strip * kStrip + i, way));
        const auto part =
            std::lround((static_cast<float>(way) - dip.way) * kParts) + kReach * kParts;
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

  static float DarknessAt(const std::vector<float>& profile, float off) {
    const auto part = std::lround(off * kParts) + kReach * kParts;
    return part < 0 || part >= static_cast<long>(profile.size())
               ? 0
               : profile[static_cast<size_t>(part)];
  }

  const Ways& ways_;
  Course course_;
  float depth_ = 0;
};

constexpr int32_t kFew = 3;  // of the rules of a table

// Tables have several that end alike, however dark. Fewer may be a frame, whose dark ones stay.
bool IsOfTable(const Rule& rule, const std::vector<Rule>& rules, bool are_rows) {
  std::vector<const Rule*> alike;
  for (const Rule& other : rules) {
    if (rule.EndsLike(other)) alike.push_back(&other);
  }
  return std::ssize(alike) >= kFew ||
         (std::ranges::any_of(alike, &Rule::IsPale) &&
          (!are_rows || std::ranges::any_of(alike, &Rule::IsUnderPrint)));
}

struct FoundLines {
  std::vector<Rule> rules;
  std::vector<Rule> doubtful;  // may be leaders or blanks to fill in
  std::vector<Rule> parts;     // rules that go on as something else
  std::vector<Rule> sides;     // too short to be told, unless rows end there
};

FoundLines FindLines(const Ways& ways, bool are_rows, bool may_be_sides) {
  std::vector<std::vector<Dip>> strips;
  for (const std::vector<uint16_t>& sums : StripSums(ways)) {
    strips.push_back(DipsOf(static_cast<int32_t>(strips.size()), sums));
  }
  FoundLines found;
  for (auto& strip : strips) {
    for (Dip& dip : strip) {
      if (dip.is_taken) continue;
      Course course = Follow(strips, dip);
      const bool may_be_side = may_be_sides && course.size() > 1;
      if ((course.size() < kFewest && !may_be_side) || !HasPaperBeside(course)) continue;
      Rule rule(ways, std::move(course));
      const Rule::Kind kind = rule.KindOfLine();
      if (kind == Rule::Kind::kNone && !are_rows) {
        for (Course& stretch : rule.Stretches()) {
          if (stretch.size() < 2) continue;
          Rule part(ways, std::move(stretch));
          const bool is_rule = part.KindOfLine() == Rule::Kind::kLine;
          (is_rule ? found.parts : found.sides).push_back(std::move(part));
        }
      }
      if (kind == Rule::Kind::kNone) continue;
      const bool is_in_doubt = kind == Rule::Kind::kLeader ||
                               (are_rows && (rule.IsBehindWord() || rule.IsSideOfLowBox()));
      (is_in_doubt ? found.doubtful : found.rules).push_back(std::move(rule));
    }
  }
  return found;
}

// Adds those that others prove to be rules.
void SettleRules(FoundLines& found) {
  auto& [rules, doubtful, parts, sides] = found;
  // The line that joins the rings of a drawing has no other side.
  for (const Rule& part : parts) {
    const auto is_opposite = [&part](const Rule& rule) { return rule.IsOpposite(part); };
    if (std::ranges::any_of(rules, is_opposite) || std::ranges::any_of(parts, is_opposite)) {
      rules.push_back(part);
    }
  }
  // Letters may stand on a rule as they do before leaders and blanks, but not on all rules of a
  // table. Its first and its last one are like the sides of a box.
  for (Rule& doubt : std::exchange(doubtful, {})) {
    const auto is_alike = [&doubt](const Rule& rule) { return rule.EndsLike(doubt); };
    const bool is_rule = std::ranges::count_if(rules, is_alike) >= kFew;
    (is_rule ? rules : doubtful).push_back(std::move(doubt));
  }
}

// Rows that lean a little, as level ones.
std::vector<Rect> Levelled(const std::vector<Line>& rows) {
  std::vector<Rect> rules;
  for (const Line& row : rows) {
    const auto way = static_cast<int32_t>((row.first_way + row.last_way) / 2);
    rules.push_back({static_cast<int32_t>(row.first), way, static_cast<int32_t>(row.last), way});
  }
  return rules;
}

}  // namespace

std::vector<ShapeBox> RemoveTableRules(Pix* grey) {
  constexpr int32_t kRowsOfPage = 12;  // it has room for more
  constexpr int32_t kPlay = 2 * kStrip;
  std::vector<Line> rows;                  // that were removed
  std::array<std::vector<Line>, 2> lines;  // all rows, and all uprights
  for (const bool are_rows : {true, false}) {
    const Ways ways(grey, are_rows);
    FoundLines found = FindLines(ways, are_rows, !are_rows && !rows.empty());
    SettleRules(found);
    // Beside the foot of a word, the lower side of a frame looks like a blank to fill in.
    for (const std::vector<Rule>* some : {&found.rules, &found.doubtful}) {
      for (const Rule& rule : *some) lines[are_rows ? 0 : 1].push_back(rule.Middle());
    }
    for (Rule& rule : found.rules) {
      if (!IsOfTable(rule, found.rules, are_rows) || (!are_rows && rule.IsBarOfCode())) continue;
      if (are_rows) rows.push_back(rule.Middle());
      rule.Remove();
    }
    for (Rule& side : found.sides) side.RemoveBetween(rows);
  }
  std::vector<Rect> boxes = RuledRows(Levelled(rows), pixGetHeight(grey) / kRowsOfPage);
  std::vector<Rect> uprights = Levelled(lines[1]);
  for (Rect& side : uprights) side = {side.top, side.left, side.bottom, side.right};
  const std::vector<Rect> frames = FramesOf(Levelled(lines[0]), uprights, kPlay);
  boxes.insert(boxes.end(), frames.begin(), frames.end());
  std::vector<ShapeBox> tables;
  for (const Rect& box : boxes) {
    tables.push_back({box.left, box.top, box.Width(), box.Height()});
  }
  return tables;
}

}  // namespace dorvane
