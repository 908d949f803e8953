/*
 * Compares two ways of finding runs, the visitor and repeated calls of IpFindRowExtent, with a
 * plain walk over the pixels, for both colours. A hand-made word then checks how IpEncodeRuns cuts
 * runs and fills its records.
 */
#include "ipcore/ip_row_scan.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

std::vector<IpRun> RunsByPixel(const PackedImage& image, IpRun columns, uint32_t colour) {
  std::vector<IpRun> runs;
  for (int x = columns.first; x <= columns.last; ++x) {
    if (image.Get(x, 0) != colour) continue;
    // A gap since the last run, or no run yet, opens a new one; otherwise the last run grows by a
    // column.
    if (runs.empty() || runs.back().last != x - 1) runs.push_back({x, x});
    runs.back().last = x;
  }
  return runs;
}

TEST(IpRowScan, EveryWayFindsTheRunsOfTheColumns) {
  for (const int width : {1, 31, 32, 33, 64, 65, 129, 2480}) {
    for (const int percent : {0, 3, 50, 97, 100}) {
      PackedImage image = PackedImage::Random(width, 1, width + percent, percent);
      // The whole row, a range cut at both sides, the last column alone, and an empty range that
      // must give no runs.
      for (const IpRun columns : {IpRun{0, width - 1},
                                  {width / 3, width - 1 - width / 4},
                                  {width - 1, width - 1},
                                  {width / 2, width / 2 - 1}}) {
        for (const bool ink : {true, false}) {
          const std::vector<IpRun> expected = RunsByPixel(image, columns, ink);
          std::vector<IpRun> visited, walked;
          IpVisitRuns(image.Buffer(), columns, ink, [&](IpRun run) { visited.push_back(run); });
          EXPECT_EQ(visited, expected) << width << " " << percent << " " << columns.first;
          IpRun rest = columns;
          while (const auto run = IpFindRowExtent(image.Buffer(), rest, ink)) {
            walked.push_back(*run);
            // After a run that ends at the last column the range is empty, and the next search
            // ends the loop.
            rest.first = run->last + 1;
          }
          EXPECT_EQ(walked, expected) << width << " " << percent << " " << columns.first;
        }
      }
    }
  }
}

TEST(IpRowScan, EncodingStopsAtAFullArray) {
  // The top bit is column 0, so ink lies in columns 0, 1, 3, 4 and 31. Starting at column 1 cuts
  // the first run to {1, 1}.
  const uint32_t row = 0b1101'1000'0000'0000'0000'0000'0000'0001;
  std::vector<IpRun> records(3, IpRun{-1, -1});
  size_t count = 0;
  EXPECT_EQ(IpEncodeRuns(&row, {1, 31}, records, &count), kIpOk);
  EXPECT_EQ(count, 3u);
  EXPECT_EQ(records, (std::vector<IpRun>{{1, 1}, {3, 4}, {31, 31}}));
  records = {{-1, -1}, {-1, -1}};
  EXPECT_EQ(IpEncodeRuns(&row, {0, 31}, records, &count), kIpRunBufferFull);
  EXPECT_EQ(records, (std::vector<IpRun>{{0, 1}, {3, 4}}));
  EXPECT_EQ(IpEncodeRuns(&row, {0, 31}, {}, &count), kIpBadArgument);
  EXPECT_EQ(IpEncodeRuns(nullptr, {0, 31}, records, &count), kIpBadArgument);
}

}  // namespace
}  // namespace dorvane
