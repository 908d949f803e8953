/*
 * Turns random images with each of the three operations and compares every pixel, margins
 * included, with the one its coordinates lead to in the source. CheckAllTurns does this for one
 * size and depth, using Turn to pass on the full sizes and ExpectPixels to compare. The other
 * tests cover margin pixels that a turn carries along, refused arguments, cancelling and lack of
 * memory; the last two are brought about through the fixture's context.
 */
#include "ipcore/ip_turn.h"

#include <gtest/gtest.h>

#include <functional>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// 32 and 64 pixels fill whole words at every depth below; 33 and 65 leave a single pixel in the
// last word, so that ReverseRow has to shift the row.
constexpr int kWidths[] = {1, 3, 31, 32, 33, 64, 65};
constexpr int kDepths[] = {1, 2, 4, 8};

class IpTurn : public testing::Test {
 protected:
  void SetUp() override { IpContextInit(&context, {}); }

  using Operation = IpStatus (*)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t, int);
  IpStatus Turn(Operation operation, const PackedImage& source, PackedImage& destination) {
    return operation(&context, {destination.Buffer(), destination.stride},
                     {source.words.data(), source.stride}, source.FullWidth(), source.FullHeight(),
                     source.depth);
  }

  // `expected(x, y)` is the pixel that the turned image has there.
  void ExpectPixels(const PackedImage& image, const std::function<uint32_t(int, int)>& expected) {
    for (int y = -kIpMargin; y < image.height + kIpMargin; ++y) {
      for (int x = -kIpMargin; x < image.width + kIpMargin; ++x) {
        // In the margin the pixel must be 0 and `expected` is not called, so it gets no
        // coordinates beyond the source.
        const bool inside = x >= 0 && y >= 0 && x < image.width && y < image.height;
        ASSERT_EQ(image.Get(x, y), inside ? expected(x, y) : 0)
            << x << ", " << y << " of " << image.width << " x " << image.height << " at depth "
            << image.depth;
      }
    }
  }

  void CheckAllTurns(int width, int height, int depth) {
    const PackedImage source =
        PackedImage::Random(width, height, static_cast<unsigned>(width), 50, kIpMargin, depth);
    const auto half_turned = [&](int x, int y) {
      return source.Get(width - 1 - x, height - 1 - y);
    };
    PackedImage half(width, height, kIpMargin, depth);
    ASSERT_EQ(Turn(IpRotate180, source, half), kIpOk);
    ExpectPixels(half, half_turned);

    // A copy, as the source is still needed for comparison. Equal first rows make IpRotate180 take
    // TurnInPlace.
    PackedImage in_place = source;
    ASSERT_EQ(Turn(IpRotate180, in_place, in_place), kIpOk);
    ExpectPixels(in_place, half_turned);

    PackedImage left(height, width, kIpMargin, depth);
    ASSERT_EQ(Turn(IpRotate90Ccw, source, left), kIpOk);
    ExpectPixels(left, [&](int x, int y) { return source.Get(width - 1 - y, x); });

    PackedImage right(height, width, kIpMargin, depth);
    ASSERT_EQ(Turn(IpRotate90Cw, source, right), kIpOk);
    ExpectPixels(right, [&](int x, int y) { return source.Get(y, height - 1 - x); });
  }

  IpContext context;
};

TEST_F(IpTurn, MovesEveryPixel) {
  for (const int depth : kDepths) {
    for (const int width : kWidths) {
      // Odd heights have a middle row that TurnInPlace pairs with itself; 70 rows at depth 1 make
      // two full bands and one of 6.
      for (const int height : {1, 5, 32, 70}) CheckAllTurns(width, height, depth);
    }
  }
  CheckAllTurns(2480, 33, 1);
}

// The columns that share a word with the image's last ones come from the margin that the turn
// brings there.
TEST_F(IpTurn, QuarterTurnsCarryTheMarginIntoTheLastWord) {
  // A band takes 32 rows, two more than the image has. Counter-clockwise it reads rows 0 to 31, so
  // column 30 gets row 30; clockwise it reads from 29 down to -2, so column 30 gets row -1. Source
  // column 7 becomes row 39 - 7 = 32 or row 7.
  PackedImage source(40, 30, kIpMargin);
  source.Set(7, 30, 1);
  source.Set(7, -1, 1);
  PackedImage left(30, 40, kIpMargin);
  ASSERT_EQ(Turn(IpRotate90Ccw, source, left), kIpOk);
  EXPECT_EQ(left.Get(30, 32), 1u);
  EXPECT_EQ(left.Get(-1, 32), 0u);
  PackedImage right(30, 40, kIpMargin);
  ASSERT_EQ(Turn(IpRotate90Cw, source, right), kIpOk);
  EXPECT_EQ(right.Get(30, 7), 1u);
  EXPECT_EQ(right.Get(-1, 7), 0u);
}

TEST_F(IpTurn, RefusesWhatItCannotTurnAndWritesNothing) {
  for (const Operation operation : {&IpRotate180, &IpRotate90Ccw, &IpRotate90Cw}) {
    PackedImage source = PackedImage::Random(40, 40, 1, 50, kIpMargin);
    PackedImage target(40, 40, kIpMargin);
    const IpRows rows{target.Buffer(), target.stride};
    const IpSourceRows from{source.Buffer(), source.stride};
    const int full = source.FullWidth();
    EXPECT_EQ(operation(&context, rows, from, full, full, 16), kIpBadDepth);
    EXPECT_EQ(operation(&context, rows, from, full, 63, 1), kIpBadArgument);
    // The width is widened to 64 bits before the margins are subtracted, so it stays negative
    // instead of overflowing.
    EXPECT_EQ(operation(&context, rows, from, INT32_MIN, full, 1), kIpBadArgument);
    EXPECT_EQ(operation(&context, {}, from, full, full, 1), kIpBadArgument);
    EXPECT_EQ(operation(&context, rows, {nullptr, 16}, full, full, 1), kIpBadArgument);
    EXPECT_EQ(operation(nullptr, rows, from, full, full, 1), kIpNoMemory);
    EXPECT_EQ(operation(&context, {target.Buffer(), 4}, from, full, full, 1), kIpBadArgument);
    EXPECT_TRUE(target.SamePixels(PackedImage(40, 40)));
  }
}

TEST_F(IpTurn, EndsWhenTheHostAsksOrMemoryIsOut) {
  PackedImage source = PackedImage::Random(40, 70, 1, 50, kIpMargin);
  PackedImage turned(70, 40, kIpMargin);
  int calls = 0;
  context.progress_user = &calls;
  context.progress = [](void* user) { return ++*static_cast<int*>(user) == 2 ? 1 : 0; };
  EXPECT_EQ(Turn(IpRotate90Cw, source, turned), kIpCancelled);
  EXPECT_EQ(calls, 2) << "asked once for every 32 rows";
  // Counting on from 2 would not meet 2 again, and the turn would run to its end.
  calls = 0;
  EXPECT_EQ(Turn(IpRotate180, source, source), kIpCancelled);

  context.progress = nullptr;
  context.memory.allocate = [](size_t, void*) -> void* { return nullptr; };
  // Taken only now, as the cancelled turn has already moved rows. TurnInPlace asks for its scratch
  // row before it writes, so a failed allocation leaves the image as it was.
  const PackedImage before = source;
  EXPECT_EQ(Turn(IpRotate180, source, source), kIpNoMemory);
  EXPECT_EQ(source.words, before.words);
}

}  // namespace
}  // namespace dorvane
