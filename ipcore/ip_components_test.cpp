/*
 * Components from the run-based extractor are compared with those of a plain flood fill and, for
 * their boxes, with Leptonica's. Extracted copies each report and unfolds its runs into pixels;
 * Flooded builds the same records from single pixels in the order of reports, so the two lists can
 * be compared index by index. The remaining tests use small fixed inputs or a limited allocator to
 * check the seed, stopping, running out of memory and refused arguments.
 */
#include "ipcore/ip_components.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <map>
#include <tuple>
#include <vector>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

struct Component {
  int32_t left, top, width, height, pixel_count, run_count;
  std::vector<std::pair<int, int>> pixels;  // (row, column) in raster order
  int32_t seed_column, seed_row;

  // The seed is left out, as Flooded doesn't set it and any pixel of the component will do.
  auto Measures() const {
    return std::tuple(left, top, width, height, pixel_count, run_count, pixels);
  }
};

PackedImage Drawn(const std::vector<std::string>& rows) {
  PackedImage image(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) image.Set(x, y, rows[y][x] == '#');
  }
  return image;
}

std::vector<Component> Extracted(PackedImage& image, IpRun columns, const IpCcRequest& request) {
  IpContext context;
  IpContextInit(&context, {});
  std::vector<Component> result;
  const auto sink = [&](const IpFoundComponent& found) {
    Component c{found.left,      found.top, found.width,       found.height,  found.pixel_count,
                found.run_count, {},        found.seed_column, found.seed_row};
    // Row starts of {0, 2, 3} mean two runs on the top row and one on the next. Without runs
    // `rows` is empty, and this condition ends the loop at once, where size() - 1 would wrap
    // around.
    for (size_t i = 0; i + 1 < found.rows.size(); ++i) {
      for (uint32_t k = found.rows[i]; k < found.rows[i + 1]; ++k) {
        for (int x = found.runs[k].first; x <= found.runs[k].last; ++x) {
          c.pixels.push_back({found.top + static_cast<int>(i), x});
        }
      }
    }
    result.push_back(c);
    return IpNext::kGoOn;
  };
  EXPECT_EQ(IpCcExtractImage(&context, image.Buffer(), image.stride, columns, request, sink),
            kIpOk);
  return result;
}

// Floods pixel by pixel from every pixel not yet reached, and sorts by the order of reports.
std::vector<Component> Flooded(const PackedImage& image, IpRun columns,
                               const IpCcRequest& request) {
  // Holds only ink inside the requested rows and columns, so the flood can't leave them. A reached
  // pixel is set to false rather than erased, which keeps the loop's iterators valid.
  std::map<std::pair<int, int>, bool> open;  // by (row, column)
  for (int y = request.first_row; y < request.first_row + request.row_count; ++y) {
    for (int x = columns.first; x <= columns.last; ++x) {
      if (image.Get(x, y)) open[{y, x}] = true;
    }
  }
  // The key is a component's last pixel in raster order, so by last row and then by rightmost
  // column, as the reports come.
  std::map<std::pair<int, int>, Component> by_last_pixel;
  for (auto& [start, is_open] : open) {
    if (!is_open) continue;
    std::vector<std::pair<int, int>> pixels{start};
    is_open = false;
    // `pixels` is also the queue and grows during the loop. It is walked by index because
    // push_back may move its elements.
    for (size_t i = 0; i < pixels.size(); ++i) {
      for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
          if (request.connectivity == IpConnectivity::kFour && dx * dy != 0) continue;
          const auto next = open.find({pixels[i].first + dy, pixels[i].second + dx});
          if (next == open.end() || !next->second) continue;
          next->second = false;
          pixels.push_back(next->first);
        }
      }
    }
    std::sort(pixels.begin(), pixels.end());
    Component c{};
    c.top = pixels.front().first;
    c.height = pixels.back().first - c.top + 1;
    c.left = columns.last;
    int right = 0;
    for (const auto& [y, x] : pixels) {
      c.left = std::min(c.left, x);
      right = std::max(right, x);
      // A run is counted at its first pixel, which has white to its left or lies in the first
      // requested column, where a longer run is cut. Testing the column first also avoids asking
      // for column -1.
      c.run_count += x == columns.first || !image.Get(x - 1, y);
    }
    c.width = right - c.left + 1;
    c.pixel_count = static_cast<int32_t>(pixels.size());
    c.pixels = pixels;
    if (c.width >= request.least_width && c.height >= request.least_height) {
      by_last_pixel[pixels.back()] = c;
    }
  }
  std::vector<Component> result;
  for (const auto& [last, c] : by_last_pixel) result.push_back(c);
  return result;
}

TEST(IpComponents, AgreeWithAFloodOfRandomImages) {
  for (const int width : {1, 31, 32, 33, 64, 65, 150}) {
    for (const int percent : {20, 45, 60, 85}) {
      for (const auto connectivity : {IpConnectivity::kFour, IpConnectivity::kEight}) {
        PackedImage image = PackedImage::Random(width, 40, width + percent, percent);
        // Wider images lose 5 columns on the left and 3 on the right, so that runs are cut at both
        // ends: width 64 leaves columns 5 to 60.
        const IpRun columns = width < 60 ? IpRun{0, width - 1} : IpRun{5, width - 4};
        const IpCcRequest request{.first_row = 2,
                                  .row_count = 37,
                                  .least_width = percent % 3 + 1,
                                  .least_height = percent % 2 + 1,
                                  .connectivity = connectivity,
                                  .with_runs = true};
        const auto expected = Flooded(image, columns, request);
        const auto found = Extracted(image, columns, request);
        ASSERT_EQ(found.size(), expected.size()) << width << " " << percent;
        for (size_t i = 0; i < found.size(); ++i) {
          ASSERT_EQ(found[i].Measures(), expected[i].Measures()) << width << " " << percent;
          const std::pair seed(found[i].seed_row, found[i].seed_column);
          EXPECT_TRUE(std::binary_search(found[i].pixels.begin(), found[i].pixels.end(), seed));
        }
      }
    }
  }
}

TEST(IpComponents, APageHasTheBoxesThatLeptonicaFinds) {
  PackedImage image = PackedImage::Random(2480, 300, 1, 30);
  PIX* pix = pixCreate(image.width, image.height, 1);
  // The copy below takes all rows as one block, so both strides must agree: 2480 pixels need 78
  // words, or 312 bytes.
  ASSERT_EQ(pixGetWpl(pix) * 4, static_cast<int>(image.stride));
  std::copy(image.words.begin(), image.words.end(), pixGetData(pix));
  for (const int connectivity : {4, 8}) {
    std::vector<std::tuple<int, int, int, int>> expected, found;
    BOXA* boxes = pixConnComp(pix, nullptr, connectivity);
    for (int i = 0; i < boxaGetCount(boxes); ++i) {
      int x, y, w, h;
      boxaGetBoxGeometry(boxes, i, &x, &y, &w, &h);
      expected.push_back({x, y, w, h});
    }
    boxaDestroy(&boxes);
    // Integer division turns 4 into 0 and 8 into 1, the values of kFour and kEight. Runs aren't
    // asked for, so this also covers extraction that keeps none.
    const IpCcRequest request{.row_count = image.height,
                              .connectivity = static_cast<IpConnectivity>(connectivity / 8)};
    for (const Component& c : Extracted(image, {0, image.width - 1}, request)) {
      found.push_back({c.left, c.top, c.width, c.height});
    }
    std::sort(expected.begin(), expected.end());
    std::sort(found.begin(), found.end());
    EXPECT_EQ(found, expected);
  }
  pixDestroy(&pix);
}

// The right arm starts on row 0, the left one at column 1 of row 1, and the bottom run joins them.
// ConnectRow lets the leftmost component it touches survive and Merge keeps that one's seed, so
// the seed isn't on the top row.
TEST(IpComponents, TheLeftArmGivesTheSeed) {
  PackedImage image = Drawn({".....#", ".#...#", ".#...#", ".#####"});
  const auto found = Extracted(image, {0, 5}, {.row_count = 4});
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(std::pair(found[0].seed_column, found[0].seed_row), std::pair(1, 1));
}

// Rows of runs by hand; every row is asked for once.
struct ListedRows {
  std::vector<std::vector<IpRun>> rows;
  size_t stop_at = 1000;
  size_t next = 0;

  IpNext operator()(IpRowRuns& row) {
    // Tested before `rows` is read, so stop_at may equal the number of rows listed.
    if (next == stop_at) return IpNext::kStop;
    for (const IpRun run : rows[next]) row.Add(run);
    ++next;
    return IpNext::kGoOn;
  }
};

TEST(IpComponents, AStoppedExtractionLeavesNothingToTheNext) {
  IpContext context;
  IpContextInit(&context, {});
  IpCcExtractor extractor(&context);
  int calls = 0;
  const auto stop = [&](const IpFoundComponent&) { return ++calls, IpNext::kStop; };
  const auto count = [&](const IpFoundComponent&) { return ++calls, IpNext::kGoOn; };

  // Two components are still open when the second call stops. Had they survived, the empty row of
  // the next extraction would report them.
  ListedRows stopped_by_source{{{{2, 4}, {8, 9}}}, 1};
  EXPECT_EQ(extractor.Extract({.row_count = 2}, stopped_by_source, count), kIpStoppedByCallback);
  EXPECT_EQ(calls, 0);
  ListedRows empty{{{}}};
  EXPECT_EQ(extractor.Extract({.row_count = 1}, empty, count), kIpOk);
  EXPECT_EQ(calls, 0);

  // Row 1 ends the first two components and the sink stops at the first, leaving one unreported
  // and one open. The next extraction must report just its own run, which takes `calls` from 1 to
  // 2.
  ListedRows stopped_by_sink{{{{2, 4}, {8, 9}, {20, 20}}, {{20, 20}}}};
  EXPECT_EQ(extractor.Extract({.row_count = 2}, stopped_by_sink, stop), kIpStoppedByCallback);
  EXPECT_EQ(calls, 1);
  ListedRows one{{{{3, 3}}}};
  EXPECT_EQ(extractor.Extract({.row_count = 1}, one, count), kIpOk);
  EXPECT_EQ(calls, 2);
}

TEST(IpComponents, EndsWithoutMemoryAndGivesAllOfItBack) {
  struct Budget {
    int blocks_left;
    int blocks_out = 0;
  };
  const IpAllocators budgeted{.allocate = [](size_t bytes, void* user) -> void* {
                                auto* budget = static_cast<Budget*>(user);
                                if (budget->blocks_left-- <= 0) return nullptr;
                                ++budget->blocks_out;
                                return std::malloc(bytes);
                              },
                              .release =
                                  [](void* block, void* user) {
                                    --static_cast<Budget*>(user)->blocks_out;
                                    std::free(block);
                                  }};
  PackedImage image = PackedImage::Random(400, 30, 3, 20);
  const IpCcRequest request{.row_count = 30, .with_runs = true};
  const auto ignore = [](const IpFoundComponent&) { return IpNext::kGoOn; };
  int blocks = 0;
  // Each round allows one block more, so the failure moves one allocation further until a round
  // succeeds. The counter also goes up after that success, so a final value above 5 means that
  // budgets 0 to 4 all ran out.
  for (IpStatus status = kIpNoMemory; status != kIpOk; ++blocks) {
    ASSERT_LT(blocks, 100);
    Budget budget{blocks};
    IpAllocators memory = budgeted;
    memory.user = &budget;
    IpContext context;
    IpContextInit(&context, memory);
    status = IpCcExtractImage(&context, image.Buffer(), image.stride, {0, 399}, request, ignore);
    EXPECT_TRUE(status == kIpOk || status == kIpNoMemory);
    // The extractor lives inside IpCcExtractImage, so its blocks must be back by now, after a
    // failure too.
    EXPECT_EQ(budget.blocks_out, 0);
  }
  EXPECT_GT(blocks, 5);
}

TEST(IpComponents, RefuseWhatCannotBe) {
  IpContext context;
  IpContextInit(&context, {});
  uint32_t word = ~0u;
  const auto fail = [](const IpFoundComponent&) { return ADD_FAILURE(), IpNext::kGoOn; };
  const IpCcRequest row{.row_count = 1};
  const IpCcRequest odd{.row_count = 1, .connectivity = static_cast<IpConnectivity>(2)};
  EXPECT_EQ(IpCcExtractImage(&context, &word, 4, {0, 31}, odd, fail), kIpBadArgument);
  EXPECT_EQ(IpCcExtractImage(&context, nullptr, 4, {0, 31}, row, fail), kIpBadArgument);
  // Column 32 lies in word 32 / 32 = 1, but a stride of 4 bytes has only word 0; column 31 is the
  // last one allowed.
  EXPECT_EQ(IpCcExtractImage(&context, &word, 4, {0, 32}, row, fail), kIpBadArgument);
  // With -1 the row loop isn't entered even for its closing empty row, so nothing is read or
  // reported.
  EXPECT_EQ(IpCcExtractImage(&context, &word, 4, {0, 31}, {.row_count = -1}, fail), kIpOk);
  // Without a context allocation yields null, so the answer is kIpNoMemory and not kIpNoContext.
  EXPECT_EQ(IpCcExtractImage(nullptr, &word, 4, {0, 31}, row, fail), kIpNoMemory);
}

}  // namespace
}  // namespace dorvane
