/*
 * Compares the reductions with a plain count of the black pixels in each block, repeated once per
 * threshold, and checks the white filling and the refusals. Reduce picks the function by the
 * number of thresholds and takes the sizes from the two images.
 */
#include "ipcore/ip_reduce.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

struct Context : IpContext {
  Context() { IpContextInit(this, {}); }
};

IpRows RowsOf(PackedImage& image) {
  return {image.Row(0), image.stride};
}
IpSourceRows SourceRowsOf(PackedImage& image) {
  return {image.Row(0), image.stride};
}

IpStatus Reduce(PackedImage& destination, PackedImage& source, const std::vector<int>& t) {
  Context context;
  const auto reduce = [&](auto operation, auto... thresholds) {
    return operation(&context, RowsOf(destination), destination.width, destination.height,
                     SourceRowsOf(source), source.width, thresholds...);
  };
  // `t` must hold one to four thresholds: any other number ends in the last case, which reads
  // four.
  switch (t.size()) {
    case 1:
      return reduce(IpScale, t[0]);
    case 2:
      return reduce(IpScaleXY, t[0], t[1]);
    case 3:
      return reduce(IpScaleXYThreshold, t[0], t[1], t[2]);
    default:
      return reduce(IpScaleXYThreshold2, t[0], t[1], t[2], t[3]);
  }
}

PackedImage Halved(const PackedImage& source, int threshold) {
  // Rounding down drops an odd last column or row. Done repeatedly, it gives the same size as one
  // division by the whole factor.
  PackedImage half(source.width / 2, source.height / 2);
  for (int y = 0; y < half.height; ++y) {
    for (int x = 0; x < half.width; ++x) {
      const uint32_t black = source.Get(2 * x, 2 * y) + source.Get(2 * x + 1, 2 * y) +
                             source.Get(2 * x, 2 * y + 1) + source.Get(2 * x + 1, 2 * y + 1);
      half.Set(x, y, black >= static_cast<uint32_t>(threshold));
    }
  }
  return half;
}

TEST(IpReduce, HalvesAsOftenAsThereAreThresholds) {
  const std::vector<std::vector<int>> chains = {
      {1},       {2},          {3},          {4},          {1, 1},
      {4, 4},    {3, 3},       {1, 4},       {1, 1, 1},    {4, 4, 4},
      {2, 1, 3}, {1, 1, 1, 1}, {4, 4, 4, 4}, {1, 1, 4, 4}, {1, 2, 2, 1}};
  for (const std::vector<int>& thresholds : chains) {
    const int factor = 1 << thresholds.size();
    for (const int width : {1, 31, 32, 33, 64, 65, 2480 / factor}) {
      // Thresholds of 1 and 4 need sparse and dense images to leave both colours.
      const int percent = thresholds.back() == 1 ? 60 / (factor * factor) + 1 : 80;
      // Columns too few for a block and one extra row must have no effect: for a factor of 4 and a
      // width of 33, 133 x 13 pixels still become 33 x 3.
      const int rest = width % factor;
      PackedImage source = PackedImage::Random(width * factor + rest, 3 * factor + 1, 7, percent);
      PackedImage expected = source;
      for (const int threshold : thresholds) expected = Halved(expected, threshold);

      PackedImage reduced(width, 3);
      // With all bits black beforehand, a word that was skipped or a bit left set after the last
      // pixel shows up.
      reduced.words.assign(reduced.words.size(), ~0u);
      ASSERT_EQ(Reduce(reduced, source, thresholds), kIpOk);
      ASSERT_EQ(reduced.words, expected.words) << "factor " << factor << " width " << width;
    }
  }
}

TEST(IpReduce, ColumnsWithoutASourceAreWhite) {
  // The 65th column is black but has no partner, so 64 columns count: they fill one word of the
  // result, and the other three must be white.
  PackedImage source(65, 2);
  source.words.assign(source.words.size(), ~0u);
  PackedImage reduced(97, 1);
  ASSERT_EQ(Reduce(reduced, source, {1}), kIpOk);
  EXPECT_EQ(reduced.words, (std::vector<uint32_t>{~0u, 0, 0, 0}));
}

TEST(IpReduce, RefusesWhatItCannotReduce) {
  PackedImage source(64, 8), reduced(16, 2);
  Context context;
  const IpRows rows = RowsOf(reduced);
  const IpSourceRows source_rows = SourceRowsOf(source);
  EXPECT_EQ(IpScale(&context, rows, 0, 4, source_rows, 64, 1), kIpOk);
  EXPECT_EQ(IpScale(&context, rows, 16, -1, source_rows, 64, 1), kIpOk);
  EXPECT_EQ(IpScale(&context, {}, 16, 2, source_rows, 64, 1), kIpBadArgument);
  EXPECT_EQ(IpScale(&context, rows, 33, 2, source_rows, 64, 1), kIpBadArgument);
  EXPECT_EQ(IpScaleXY(&context, rows, 16, 2, source_rows, 65, 1, 1), kIpBadArgument);
  // Both calls need work memory and therefore a context, but on different paths: 1, 1 merges rows,
  // while 1, 2 goes through an image in between.
  EXPECT_EQ(IpScaleXY(nullptr, rows, 16, 2, source_rows, 64, 1, 1), kIpNoMemory);
  EXPECT_EQ(IpScaleXY(nullptr, rows, 16, 2, source_rows, 64, 1, 2), kIpNoMemory);
}

}  // namespace
}  // namespace dorvane
