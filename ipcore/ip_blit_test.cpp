/*
 * Random blits go through IpBlit and through SlowBlit, which works out the same result one pixel
 * at a time, and both images must come out equal. Target and Source point into an image's buffer,
 * so Turn can reorder the bytes beneath them. Two tests with fixed boxes then cover drawing into
 * the margins and the status returned for odd boxes, depths and targets.
 */
#include "ipcore/ip_blit.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

IpBlitTarget Target(PackedImage& image) {
  return {image.Buffer(), image.stride, image.depth, image.width, image.height};
}
IpBlitSource Source(PackedImage& image) {
  return {image.Buffer(), image.stride, image.depth, image.width, image.height};
}

// Swapping bytes is its own inverse, so the same call leads into byte order and back.
void Turn(PackedImage& image) {
  IpConvertRows(nullptr, image.Buffer(), image.stride, image.height);
}

// Bit 0 of `op` is no part of the table; the answer for s and d stands in bit 2s + d + 1. Op 24
// has bits 3 and 4 set, the two rows where s is 1, so its result is s.
uint32_t TruthTable(int op, uint32_t s, uint32_t d, int depth) {
  uint32_t result = 0;
  for (int bit = 0; bit < depth; ++bit) {
    const int row = static_cast<int>(2 * (s >> bit & 1) + (d >> bit & 1));
    result |= static_cast<uint32_t>(op >> (row + 1) & 1) << bit;
  }
  return result;
}

struct Box {
  int x, y, width, height, source_x, source_y;
};

// The blit pixel by pixel; `source` may be null.
void SlowBlit(PackedImage& destination, const Box& box, int op, const PackedImage* source) {
  // Stands in for s when there is no source: all ones or all zeros over the depth, so 65535 or 0
  // at depth 16.
  const uint32_t pattern = op >= kIpBlitOnes ? (1u << destination.depth) - 1 : 0;
  for (int j = 0; j < box.height; ++j) {
    for (int i = 0; i < box.width; ++i) {
      const int x = box.x + i, y = box.y + j, sx = box.source_x + i, sy = box.source_y + j;
      if (x < 0 || y < 0 || x >= destination.width || y >= destination.height) continue;
      // A pixel whose source lies outside the source image keeps its old value; it is not read as
      // 0.
      if (source && (sx < 0 || sy < 0 || sx >= source->width || sy >= source->height)) continue;
      const uint32_t s = source ? source->Get(sx, sy) : pattern;
      destination.Set(x, y, TruthTable(op, s, destination.Get(x, y), destination.depth));
    }
  }
}

// The images' buffers end with their last row, so that the address sanitizer sees any word read
// outside the source rectangle's.
TEST(IpBlit, AgreesWithThePixelRuleForEveryFunctionDepthOrderAndAlignment) {
  std::mt19937 random(7);
  const auto between = [&](int low, int high) {
    return low + static_cast<int>(random() % static_cast<unsigned>(high - low + 1));
  };
  const int widths[] = {1, 31, 32, 33, 64, 65, 130};
  for (int round = 0; round < 6000; ++round) {
    const int depth = 1 << between(0, 4);
    PackedImage destination =
        PackedImage::Random(widths[between(0, 6)], between(1, 4), random(), 50, 0, depth);
    PackedImage source =
        PackedImage::Random(widths[between(0, 6)], between(1, 4), random(), 50, 0, depth);
    const Box box{between(-40, 70), between(-2, 4),   between(1, 140),
                  between(1, 5),    between(-40, 70), between(-2, 4)};
    const bool with_source = random() % 4 != 0;
    const int op = 2 * between(0, 15) + (random() % 2 ? kIpBlitOnes : 0);
    // The model draws before any bytes are turned, and the destination is turned back before the
    // comparison, so both sides are compared in native order.
    PackedImage expected = destination;
    SlowBlit(expected, box, op, with_source ? &source : nullptr);
    IpBlitTarget to = Target(destination);
    IpBlitSource from = with_source ? Source(source) : IpBlitSource{};
    to.byte_order = random() % 2 == 0;
    from.byte_order = random() % 2 == 0;
    if (to.byte_order) Turn(destination);
    if (from.byte_order) Turn(source);
    IpBlit(nullptr, to, box.x, box.y, box.width, box.height, op, from, box.source_x, box.source_y);
    if (to.byte_order) Turn(destination);
    // Whole words are compared, so a stray write outside the box shows as well.
    ASSERT_EQ(destination.words, expected.words)
        << "op " << op << " depth " << depth << " widths " << destination.width << ", "
        << source.width << " box " << box.x << ", " << box.y << ", " << box.width << " x "
        << box.height << " from " << box.source_x << ", " << box.source_y;
  }
}

// The origin puts pixel (0, 0) behind a margin of 32, so the buffer begins at column -32 and row
// -32. A box from (-40, -35) loses 8 columns and 3 rows, and the first pixel drawn comes from
// source (11, 3).
TEST(IpBlit, UnboundedClipsOnlyAtTheBuffersFirstRowAndColumn) {
  PackedImage source = PackedImage::Random(100, 50, 1);
  PackedImage destination(100, 50, kIpMargin);
  IpBlitTarget target{destination.Buffer(), destination.stride};
  target.origin_x = target.origin_y = kIpMargin;
  ASSERT_EQ(IpBlit(nullptr, target, -40, -35, 90, 50, kIpBlitCopy | kIpBlitUnbounded,
                   {source.Buffer(), source.stride}, 3, 0),
            kIpOk);
  for (int y = -kIpMargin; y < destination.height + kIpMargin; ++y) {
    for (int x = -kIpMargin; x < destination.width + kIpMargin; ++x) {
      const uint32_t expected = x < 50 && y < 15 ? source.Get(x + 43, y + 35) : 0;
      ASSERT_EQ(destination.Get(x, y), expected) << x << ", " << y;
    }
  }
}

TEST(IpBlit, AnswersWithTheStatusOfWhatIsWrong) {
  PackedImage image = PackedImage::Random(64, 8, 3);
  const PackedImage before = image;
  const IpBlitTarget target = Target(image);
  // A box that ends left of column 0 is refused, as -10 + 5 = -5. One that ends exactly there, or
  // starts at the right edge, is fine and draws nothing. INT32_MAX as both x and width gives a
  // right edge that 32 bits can't hold.
  const struct {
    int x, y, width, height, op;
    IpStatus status;
  } cases[] = {
      {0, 0, 0, 5, kIpBlitSet, kIpOk},
      {0, 0, 5, -1, kIpBlitSet, kIpBadArgument},
      {-10, 0, 5, 5, kIpBlitSet, kIpBadArgument},
      {-10, 0, 5, 5, kIpBlitSet | kIpBlitUnbounded, kIpBadArgument},
      {-10, 0, 10, 5, kIpBlitSet, kIpOk},
      {64, 0, 5, 5, kIpBlitSet, kIpOk},
      {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX, kIpBlitSet, kIpBadArgument},
      {INT32_MAX, 0, INT32_MAX, 8, kIpBlitSet, kIpOk},
      {0, 0, 64, 8, kIpBlitNothing, kIpOk},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(IpBlit(nullptr, target, c.x, c.y, c.width, c.height, c.op), c.status) << c.x;
  }
  IpBlitTarget odd = target;
  odd.depth = 3;
  EXPECT_EQ(IpBlit(nullptr, odd, 0, 0, 5, 5, kIpBlitSet), kIpBadDepth);
  IpBlitSource deep = Source(image);
  deep.depth = 8;
  EXPECT_EQ(IpBlit(nullptr, target, 0, 0, 5, 5, kIpBlitCopy, deep), kIpBadDepth);
  EXPECT_EQ(IpBlit(nullptr, {}, 0, 0, 5, 5, kIpBlitSet), kIpBadArgument);
  // None of the calls may have written, including those that answer kIpOk.
  EXPECT_EQ(image.words, before.words);
}

}  // namespace
}  // namespace dorvane
