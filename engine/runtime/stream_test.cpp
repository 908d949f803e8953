/*
 * Checks MemStream and the big-endian calls on small blocks. Partial items are followed down to
 * their single bytes, a long random run is compared with a std::deque that takes the same steps,
 * and numbers are read and written as bytes of known value.
 */
#include "engine/runtime/stream.h"

#include <gtest/gtest.h>

#include <array>
#include <deque>
#include <random>

namespace dorvane {
namespace {

TEST(MemStream, MovesWholeItemsAndTheBytesOfAPartialOne) {
  std::array<uint8_t, 10> block{};
  MemStream stream(block);
  const char text[] = "abcdefghijkl";
  EXPECT_EQ(stream.GetByte(), -1);
  // Twelve bytes are offered and ten fit: two whole items, then i and j of the third.
  EXPECT_EQ(stream.Write(text, 4, 3), 2u);
  EXPECT_TRUE(stream.IsFull());

  char read[12] = {};
  EXPECT_EQ(stream.Read(read, 5, 1), 1u);
  // Five bytes are left, fghij: one item of four, and j as part of a second.
  EXPECT_EQ(stream.Read(read, 4, 2), 1u);
  EXPECT_EQ(read[4], 'j');
  EXPECT_TRUE(stream.AtEnd());
  EXPECT_EQ(stream.Read(read, -4, 2), 0u);
}

// More passes through than the block holds, so that the queue has to move back.
TEST(MemStream, IsAQueueForEver) {
  // The fixed seed makes a failure repeat.
  std::mt19937 random(1);
  std::array<uint8_t, 16> block{};
  MemStream stream(block);
  std::deque<uint8_t> expected;
  for (int step = 0; step < 2000; ++step) {
    std::array<uint8_t, 8> bytes;
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
    const auto count = static_cast<int32_t>(random() % 9);
    if (random() % 2 == 0) {
      const uint32_t written = stream.Write(bytes.data(), 1, count);
      ASSERT_EQ(written, std::min<size_t>(count, block.size() - expected.size()));
      expected.insert(expected.end(), bytes.begin(), bytes.begin() + written);
    } else {
      const uint32_t read = stream.Read(bytes.data(), 1, count);
      ASSERT_EQ(read, std::min<size_t>(count, expected.size()));
      ASSERT_TRUE(std::equal(bytes.begin(), bytes.begin() + read, expected.begin()));
      expected.erase(expected.begin(), expected.begin() + read);
    }
  }
}

TEST(BigEndian, NumbersHaveTheirHighestByteFirst) {
  std::array<uint8_t, 16> block = {0, 0, 1, 2, 0xFF, 0xFE, 0x80, 0};
  MemStream stream(block, 8);
  uint32_t wide = 0;
  EXPECT_TRUE(ReadBigEndian32(&wide, 1, stream));
  EXPECT_EQ(wide, 258u);
  int16_t narrow[3] = {};
  // Fails without touching the stream, so the next call still finds 0xFF, 0xFE, which is -2.
  EXPECT_FALSE(ReadBigEndian16(narrow, 0, stream));
  EXPECT_FALSE(ReadBigEndian16(narrow, 3, stream));  // only two are left
  EXPECT_EQ(narrow[0], -2);
  EXPECT_EQ(narrow[1], -32768);

  const uint16_t shorts[] = {0x1234, 0xABCD};
  const uint32_t longs[] = {0x12345678};
  // Eight bytes have been read, so the eight written fit exactly behind them.
  EXPECT_TRUE(WriteBigEndian16(shorts, 2, stream));
  EXPECT_TRUE(WriteBigEndian32(longs, 1, stream));
  for (const int byte : {0x12, 0x34, 0xAB, 0xCD, 0x12, 0x34, 0x56, 0x78, -1}) {
    EXPECT_EQ(stream.GetByte(), byte);
  }
}

}  // namespace
}  // namespace dorvane
