/*
 * Counts how long the runs in a bitmap's lines are, as histograms for several gap limits at once
 * or as the longest run per line of a box. The work is done on rows; for columns the area is first
 * turned a quarter anticlockwise, so that a column reads from top to bottom as a row, the
 * rightmost column first. The longest runs are put back into left-to-right order, while a
 * histogram does not depend on the order of its lines.
 */
#include "engine/bitmap/run_profile.h"

#include <algorithm>
#include <cassert>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_turn.h"

namespace dorvane {
namespace {

// The columns of an area as rows, the rightmost first. The area is extended to whole bytes.
Bitmap ColumnsAsRows(const Bitmap& bitmap, int x, int y, int width, int height) {
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  return BitmapRotate90Ccw(BitmapCopyArea(bitmap, x, y, width, height));
}

// The profile of all rows, of which only the first `length` pixels count.
RunProfile ProfileOfRows(const Bitmap& bitmap, int length, std::span<const int> gap_limits) {
  // One entry more than `length`, so that a run across the full line has its place.
  RunProfile profile(gap_limits.size(), IntProfile(static_cast<size_t>(length + 1)));
  if (length == 0) return profile;
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  EngineVector<int> starts(gap_limits.size());  // of the open run under each limit
  for (int y = 0; y < bitmap.height(); ++y) {
    int end = 0;  // of the ink so far
    const auto close_run = [&](size_t i) { ++profile[i][static_cast<size_t>(end - starts[i])]; };
    BitRowVisitRuns(bitmap.Row(y), 0, length, [&](int first, int last) {
      for (size_t i = 0; i < starts.size(); ++i) {
        // Under this limit the gap is bridged and the run stays open. With ink at 0 to 1 and 4 to
        // 5 the gap is 2: a limit of 3 yields one run of 6, a limit of 2 two runs of 2. As `end`
        // moves on after the loop, close_run still measures to the end of the earlier ink.
        if (end > 0 && first - end < gap_limits[i]) continue;
        if (end > 0) close_run(i);
        starts[i] = first;
      }
      end = last + 1;
    });
    // No ink ends at 0, so this marks a blank row, which is made to count as one run from 0 to
    // `length`. The starts have to be reset, as they still hold those of an earlier row.
    if (end == 0) {
      end = length;
      std::ranges::fill(starts, 0);
    }
    for (size_t i = 0; i < starts.size(); ++i) close_run(i);
  }
  return profile;
}

LongestRun FindLongestRun(const uint8_t* row, int end, RunColour colour) {
  const bool black = colour == RunColour::kBlack;
  const auto next = black ? BitRowNextSet : BitRowNextClear;
  const auto run_end = black ? BitRowBlackRunEnd : BitRowWhiteRunEnd;
  LongestRun longest;
  // The loop has no step of its own: `next` moves x to the next run and `run_end` moves it past
  // that run. The strict comparison keeps the first of equal runs.
  for (int x = 0; next(row, x, end) >= 0;) {
    const int start = x;
    const int length = run_end(row, x, end) - start + 1;
    if (length > longest.length) longest = {length, start};
  }
  return longest;
}

EngineVector<LongestRun> LongestRunOfRows(const Bitmap& bitmap, RunColour colour, const Rect& box) {
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  // The search window runs from the byte of the left edge to the end of the right edge's byte, and
  // `left` and `right` are the box's edges within it. For a box from 3 to 12 the window is 0 to
  // 16; a run of 5 found at 10 is cut to 12 - 10 = 2 and reported from 10 - 3 = 7.
  const int first_byte = box.left / 8, window_end = 8 * (box.right / 8 - first_byte + 1);
  const int left = box.left - 8 * first_byte, right = box.right - 8 * first_byte;
  EngineVector<LongestRun> longest;
  for (int y = box.top; y <= box.bottom; ++y) {
    LongestRun run = FindLongestRun(bitmap.Row(y) + first_byte, window_end, colour);
    run.length = std::min(run.length, right - run.start);
    if (run.length < 0) run = {};
    run.start = std::max(run.start - left, 0);
    longest.push_back(run);
  }
  return longest;
}

EngineVector<LongestRun> LongestRunOfColumns(const Bitmap& bitmap, RunColour colour,
                                             const Rect& box) {
  const int height = box.Height();
  const Bitmap columns = ColumnsAsRows(bitmap, box.left, box.top, box.Width(), height);
  // The copied area begins at a byte, so the box's first column is box.left % 8 rows above the
  // last row. For columns 10 to 12 the area is 8 to 15: column 10 is row 7 - 2 = 5, and column 11
  // is row 4.
  const int left = columns.height() - 1 - box.left % 8;
  EngineVector<LongestRun> longest;
  for (int i = 0; i < box.Width(); ++i) {
    longest.push_back(FindLongestRun(columns.Row(left - i), height, colour));
  }
  return longest;
}

}  // namespace

RunProfile RunProfileRows(const Bitmap& bitmap, std::span<const int> gap_limits) {
  return ProfileOfRows(bitmap, bitmap.width() / 8 * 8, gap_limits);
}

RunProfile RunProfileColumns(const Bitmap& bitmap, std::span<const int> gap_limits) {
  // Rounded down beforehand, because copying extends the area to whole bytes and would bring the
  // left-out columns back.
  const Bitmap columns = ColumnsAsRows(bitmap, 0, 0, bitmap.width() / 8 * 8, bitmap.height());
  return ProfileOfRows(columns, bitmap.height(), gap_limits);
}

int64_t ProfileWeightedSum(std::span<const int32_t> profile, size_t first, size_t last) {
  // An empty range, first > last, is allowed and sums to 0.
  assert(first > last || last < profile.size());
  int64_t sum = 0;
  // Widened before the product, which can exceed 32 bits even for a small i.
  for (size_t i = first; i <= last; ++i) sum += static_cast<int64_t>(i) * profile[i];
  return sum;
}

EngineVector<LongestRun> LongestRunProfile(const Bitmap& bitmap, RunColour colour,
                                           RunDirection direction, const Rect& box) {
  return direction == RunDirection::kRows ? LongestRunOfRows(bitmap, colour, box)
                                          : LongestRunOfColumns(bitmap, colour, box);
}

}  // namespace dorvane
