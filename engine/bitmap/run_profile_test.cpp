/*
 * Compares the run measurements with slow versions that search drawings as strings. For columns
 * the drawing is transposed first, so that the same string code serves both directions. Random
 * bitmaps of many sizes cover the general case, and a table of single rows fixes what happens at
 * the edges of a box. The seeds are constant, so a failing round can be repeated.
 */
#include "engine/bitmap/run_profile.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

// Transposes the drawing: string x holds column x from top to bottom. At least one row is needed,
// for its length.
Art Columns(const Art& rows) {
  Art columns(rows[0].size());
  for (const std::string& row : rows) {
    for (size_t x = 0; x < row.size(); ++x) columns[x] += row[x];
  }
  return columns;
}

// Closes the gaps first, then counts what is left.
IntProfile SlowProfile(const Art& lines, size_t length, size_t gap_limit) {
  IntProfile profile(length + 1);
  for (const std::string& full : lines) {
    std::string line = full.substr(0, length);
    // With fewer than 8 columns the rows are cut to nothing, and no run is counted, not even a
    // blank one.
    if (line.empty()) continue;
    size_t end = line.find('#');
    // A blank line is counted here; `end` is then npos, which keeps the loop below from running,
    // and the last loop finds no ink either.
    if (end == std::string::npos) ++profile[length];
    while (end < length) {
      // From here `end` is the start of a gap and `next` the ink behind it. White before the first
      // ink or after the last is no gap and is not filled. With a limit of 3, "##..##" becomes six
      // black pixels.
      end = std::min(line.find('.', end), length);
      const size_t next = line.find('#', end);
      if (next == std::string::npos) break;
      if (next - end < gap_limit) line.replace(end, next - end, next - end, '#');
      end = next;
    }
    for (size_t start = line.find('#'); start < length; start = line.find('#', end)) {
      end = std::min(line.find('.', start), length);
      ++profile[end - start];
    }
  }
  return profile;
}

TEST(RunProfile, CountsRunsWithShortGapsBridged) {
  // A limit of 1 bridges nothing, as a gap has at least one pixel.
  const int limits[] = {1, 2, 3, 6};
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    const int width = 1 + int(random() % 100), height = 1 + int(random() % 40);
    // Ink and margins change with different periods, 2 and 3, so that they occur in all
    // combinations.
    const Bitmap bitmap = RandomBitmap(width, height, random(), round % 2 == 0 ? 10 : 60,
                                       round % 3 == 0 ? kNoMargins : kLibraryMargins);
    const size_t bytes_width = size_t(width) / 8 * 8;
    const Art rows = BitmapArt(bitmap);
    Art columns = Columns(rows);
    // Drops the columns behind the last whole byte, which the profile leaves out.
    columns.resize(bytes_width);
    const RunProfile of_rows = RunProfileRows(bitmap, limits);
    const RunProfile of_columns = RunProfileColumns(bitmap, limits);
    for (size_t i = 0; i < std::size(limits); ++i) {
      ASSERT_EQ(of_rows[i], SlowProfile(rows, bytes_width, size_t(limits[i])));
      ASSERT_EQ(of_columns[i], SlowProfile(columns, size_t(height), size_t(limits[i])));
    }
  }
}

TEST(RunProfile, WeightsCountsByLength) {
  const int32_t profile[] = {7, 5, 2'000'000'000};
  // 1 * 5 + 2 * 2'000'000'000 does not fit in 32 bits, and the 7 at index 0 lies outside the
  // range.
  EXPECT_EQ(ProfileWeightedSum(profile, 1, 2), 4'000'000'005);
  EXPECT_EQ(ProfileWeightedSum(profile, 2, 1), 0);
}

TEST(LongestRunProfile, OfRows) {
  const struct {
    const char* row;
    RunColour colour;
    int left, right;
    LongestRun expected;
  } cases[] = {
      {"................", RunColour::kWhite, 0, 15, {15, 0}},
      {"................", RunColour::kBlack, 0, 15, {0, 0}},
      {"..###..###.####.", RunColour::kBlack, 0, 15, {4, 11}},
      {"..###..###..##..", RunColour::kBlack, 0, 15, {3, 2}},
      {"#.......#......#", RunColour::kWhite, 0, 15, {7, 1}},
      {"........#.#####.", RunColour::kBlack, 3, 12, {2, 7}},
      {"........##.####.", RunColour::kBlack, 0, 9, {0, 0}},  // the longest lies behind the box
      {"................###.....", RunColour::kBlack, 17, 23, {3, 0}},
  };
  // The cut in front of the last column shows in the blank row, where 16 white pixels give 15, but
  // not for the ink from 11 to 14, since 15 - 11 is still 4. In the last case the run begins at
  // 16, one pixel before the box: it is reported from 0 with its full length of 3.
  for (const auto& c : cases) {
    const Bitmap bitmap = BitmapFromArt({c.row});
    const Rect box = {c.left, 0, c.right, 0};
    EXPECT_EQ(LongestRunProfile(bitmap, c.colour, RunDirection::kRows, box)[0], c.expected)
        << c.row;
  }
}

TEST(LongestRunProfile, OfColumns) {
  std::mt19937 random(2);
  for (int round = 0; round < 100; ++round) {
    const int width = 1 + int(random() % 70), height = 1 + int(random() % 40);
    const Bitmap bitmap = RandomBitmap(width, height, random());
    const int left = int(random() % unsigned(width)), top = int(random() % unsigned(height));
    // The left edge is mostly not at the start of a byte, so the way from a column to its row in
    // the turned copy is tested too.
    const Rect box = {left, top, width - 1, height - 1};
    const char colour = round % 2 == 0 ? '#' : '.';
    const auto runs = LongestRunProfile(
        bitmap, colour == '#' ? RunColour::kBlack : RunColour::kWhite, RunDirection::kColumns, box);
    ASSERT_EQ(runs.size(), size_t(box.Width()));
    const Art columns = Columns(BitmapArt(bitmap));
    for (size_t i = 0; i < runs.size(); ++i) {
      const std::string column = columns[size_t(left) + i].substr(size_t(top));
      // Tries lengths from the whole column downwards until a run of the colour fits; the first
      // place where it is found is the expected start, which settles ties. Unlike a row, a column
      // of one colour counts in full.
      size_t length = column.size();
      while (length > 0 && column.find(std::string(length, colour)) == std::string::npos) --length;
      const size_t start = length > 0 ? column.find(std::string(length, colour)) : 0;
      ASSERT_EQ(runs[i], (LongestRun{int(length), int(start)}));
    }
  }
}

}  // namespace
}  // namespace dorvane
