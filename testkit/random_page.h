// A page-text document made by chance, the same for each seed: pieces of text, tables, lists and
// forms below each other, all of them a little irregular.
#ifndef DORVANE_TESTKIT_RANDOM_PAGE_H_
#define DORVANE_TESTKIT_RANDOM_PAGE_H_

#include <algorithm>
#include <iterator>
#include <random>
#include <string_view>

#include "testkit/told_page.h"

namespace dorvane::testkit {

inline constexpr std::string_view kRandomWords[] = {
    "the", "harbour", "of",    "nails", "Total", "12.50", "$",     "1998", "N/A",
    "-",   "1.",      "(a)",   "IV",    "I",     "3,400", "well-", "tide", "*",
    "7",   "A",       "wall:", "_",     "\x95",  "x,",    "\x02"};

// The constructor makes the whole page. All choices draw on the one generator in turn, so an added
// or moved Pick or Chance changes what follows for the same seed.
class RandomPage {
 public:
  explicit RandomPage(unsigned seed) : random_(seed) {
    page_.Zone(1, {100, 100, 1500, 2800});
    if (Chance(30)) page_.Zone(2, {1600, 100, 1900, 2800});
    const int last_zone = Chance(50) ? 2 : 1;
    // Stops early once the baseline has reached 2700, even with parts left to make.
    for (int parts = Pick(1, 8); parts > 0 && baseline_ < 2700; --parts) Part(Pick(1, last_zone));
    page_.End();
  }

 private:
  int Pick(int low, int high) { return std::uniform_int_distribution(low, high)(random_); }
  bool Chance(int percent) { return Pick(1, 100) <= percent; }

  void Word() { page_.Word(kRandomWords[Pick(0, static_cast<int>(std::size(kRandomWords)) - 1)]); }

  void Part(int zone) {
    const int columns = Pick(1, 7), column_width = Pick(60, 260), pitch = Pick(30, 90);
    const int indent = Pick(0, 3) * 40, wobble = Chance(50) ? 0 : Pick(1, 60);
    // A fifth of the parts have a leader, dots or underscores alike; '\0' stands for plain gaps
    // between columns.
    const char leader = Chance(20) ? (Chance(50) ? '.' : '_') : '\0';
    baseline_ += Pick(0, 120);
    for (int lines = Pick(1, 18); lines > 0; --lines) {
      baseline_ += pitch + (Chance(10) ? Pick(0, 60) : 0);
      page_.Line(zone, baseline_, indent + Pick(0, wobble));
      const int start = page_.x();
      if (Chance(5) && leader != '\0') page_.Leader(leader, 80);
      for (int column = 0; column < columns; ++column) {
        const int next = start + column * column_width + Pick(0, wobble);
        // When earlier words have run past the column's place, the gap would be negative: with
        // next at 220 and x() at 250 it becomes 10, and the column shifts right.
        const int gap = std::max(next - page_.x(), 10);
        if (column > 0) leader != '\0' ? page_.Leader(leader, gap) : page_.Gap(gap);
        Word();
        // A single column gets up to 9 further words, like running text; cells of a table get one
        // at most.
        for (int words = Pick(0, columns == 1 ? 9 : 1); words > 0; --words) {
          page_.Gap(Chance(10) ? 100 : 16);
          Word();
        }
      }
      if (Chance(5)) page_.Gap(60);
      page_.EndLine();
    }
  }

  std::mt19937 random_;
  ToldPage page_;
  int baseline_ = 120;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_RANDOM_PAGE_H_
