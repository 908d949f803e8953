// The courses of what is thin and dark on a page, as rules are: where it runs along the rows or the
// columns of a picture, strip by strip.
#ifndef DORVANE_PAGESCAN_RULE_COURSE_H_
#define DORVANE_PAGESCAN_RULE_COURSE_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "pagescan/ways.h"

namespace dorvane {

constexpr int32_t kStrip = 16;  // pixels along a rule whose mean grey tells it from grain
constexpr int32_t kReach = 8;   // pixels from the middle of a rule to its ground

// Where a strip has something thin and dark. Greys are means.
struct Dip {
  int32_t strip;
  float way;            // its middle
  float ground, depth;  // how bright it is beside it, and how much darker there
  int32_t reach;        // pixels from its middle to the ground
  bool is_taken = false;
};

using Course = std::vector<Dip>;
constexpr size_t kFewestOfRule = 8;   // of a rule; no letter is as long
constexpr size_t kBackForSlope = 24;  // its slope is that of so many

struct Strip {
  std::vector<uint16_t> sums;  // of the greys along each way
  std::vector<Dip> dips;       // in their order
};
std::vector<Strip> StripsOf(const Ways& ways);

// Follows a rule from its first dip on. Letters that touch it may hide some, and so do the bars of
// a chart.
Course Follow(std::vector<Strip>& strips, Dip& first);

// Beside a rule there is paper, but for some letters. Most lines of letters are told apart by that
// alone: within them, few places are nearly as bright as paper.
bool HasPaperBeside(const Course& course);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_RULE_COURSE_H_
