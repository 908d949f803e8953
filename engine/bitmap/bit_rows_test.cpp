/*
 * Checks the row scans and span writers against slow versions that work on text, one character for
 * each pixel. Row turns such text into packed bytes, and RandomArt supplies rows with short and
 * long runs. The generators have fixed seeds, so a failing round comes back on the next run, and
 * the messages print what is needed to repeat it by hand.
 */
#include "engine/bitmap/bit_rows.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

namespace dorvane {
namespace {

// The bytes of a row of '#' and '.', exactly as many as it takes: the sanitizer sees any read
// behind them.
std::vector<uint8_t> Row(const std::string& art) {
  std::vector<uint8_t> row((art.size() + 7) / 8);
  for (size_t x = 0; x < art.size(); ++x) {
    if (art[x] == '#') row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
  }
  return row;
}

std::string RandomArt(std::mt19937& random, int length) {
  std::string art;
  while (static_cast<int>(art.size()) < length) {
    // About a third of the runs may be up to 150 pixels long, enough to span several loads of 64
    // pixels; the others have 1 to 4 and change colour within a byte.
    const size_t run = random() % 3 == 0 ? 1 + random() % 150 : 1 + random() % 4;
    art.append(run, random() % 2 == 0 ? '#' : '.');
  }
  art.resize(static_cast<size_t>(length));
  return art;
}

TEST(BitRows, ScansAgreeWithSinglePixels) {
  std::mt19937 random(1);
  for (int round = 0; round < 3000; ++round) {
    const int length = 1 + static_cast<int>(random() % 400);
    // May be 0 or lie before `from`, so searches that are over before they begin are tried too.
    const int end = static_cast<int>(random() % static_cast<unsigned>(length + 1));
    const int from = static_cast<int>(random() % static_cast<unsigned>(length));
    const std::string art = RandomArt(random, length);
    const std::vector<uint8_t> row = Row(art);
    const auto find = [&](char colour) {
      int x = from;
      while (x < end && art[static_cast<size_t>(x)] != colour) ++x;
      return x;
    };
    ASSERT_EQ(BitRowTest(row.data(), from), art[static_cast<size_t>(from)] == '#');

    // The end of a run is found by searching for the other colour, so each scan is listed with the
    // colour that stops it.
    const struct {
      int (*scan)(const uint8_t*, int&, int);
      char wanted;
      bool run_end;
    } scans[] = {{BitRowNextSet, '#', false},
                 {BitRowNextClear, '.', false},
                 {BitRowBlackRunEnd, '.', true},
                 {BitRowWhiteRunEnd, '#', true}};
    for (const auto& [scan, wanted, run_end] : scans) {
      // Behind the end a run scan answers end - 1, which the formula below does not give: from 7
      // with end 5 yields 4, not 6.
      if (run_end && from >= end) continue;
      int x = from;
      const int answer = scan(row.data(), x, end);
      const int found = find(wanted);
      ASSERT_EQ(answer, run_end ? found - 1 : found < end ? found : -1) << art << ' ' << from;
      if (found < end) {
        ASSERT_EQ(x, found);
      } else {
        // Without a hit x may stop at the byte boundary behind the end, such as 16 for an end of
        // 13.
        ASSERT_GE(x, end);
      }
    }
  }
}

TEST(BitRows, RunsBehindTheEndAreCutOff) {
  const std::vector<uint8_t> row = Row("..####...###......######");
  std::vector<std::pair<int, int>> runs;
  BitRowVisitRuns(row.data(), 3, 20, [&](int first, int last) { runs.emplace_back(first, last); });
  EXPECT_EQ(runs, (std::vector<std::pair<int, int>>{{3, 5}, {9, 11}, {18, 19}}));
}

TEST(BitRows, SpansChangeTheirPixelsOnly) {
  std::mt19937 random(2);
  for (int round = 0; round < 2000; ++round) {
    std::string art = RandomArt(random, 100);
    std::vector<uint8_t> row = Row(art);
    const int first = static_cast<int>(random() % 100);
    // Ranges from first - 1, an empty span that must change nothing, up to 99, the last pixel.
    const int last = first - 1 + static_cast<int>(random() % static_cast<unsigned>(101 - first));
    const bool ink = round % 2 == 0;
    (ink ? BitSpanSet : BitSpanClear)(row.data(), first, last);
    for (int x = first; x <= last; ++x) art[static_cast<size_t>(x)] = ink ? '#' : '.';
    ASSERT_EQ(row, Row(art)) << first << ' ' << last;
  }
}

TEST(BitRows, CopiesSpansToAnyPlace) {
  std::mt19937 random(3);
  for (int round = 0; round < 5000; ++round) {
    const int length = 1 + static_cast<int>(random() % 60);
    const std::string art = RandomArt(random, length);
    const int first = static_cast<int>(random() % static_cast<unsigned>(length));
    const int last =
        first - 1 + static_cast<int>(random() % static_cast<unsigned>(length + 1 - first));
    const int x = static_cast<int>(random() % 20);
    // Ink in front of column x, which the copy must leave standing even in the byte it shares with
    // the span.
    std::string expected(static_cast<size_t>(x), '#');
    expected += art.substr(static_cast<size_t>(first), static_cast<size_t>(last - first + 1));
    std::vector<uint8_t> row = Row(std::string(static_cast<size_t>(x), '#'));
    row.resize((expected.size() + 7) / 8);
    BitSpanAdd(Row(art).data(), first, last, row.data(), x);
    ASSERT_EQ(row, Row(expected)) << art << ' ' << first << ' ' << last << ' ' << x;
  }
}

}  // namespace
}  // namespace dorvane
