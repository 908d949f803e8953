/*
 * Pins down the exact bytes of an archive, the way back from them, and what happens to cut, too
 * large or too long values. One Archive method serves the writer, the reader and the cut streams,
 * so both directions visit the fields in the same order.
 */
#include "engine/runtime/archive_stream.h"

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <vector>

namespace dorvane {
namespace {

struct Record {
  int32_t number = 0;
  uint32_t large = 0;
  int32_t word = 0;
  int8_t byte = 0;
  std::array<uint8_t, 3> bytes = {};
  std::array<char, 7> text = {};

  void Archive(ArchiveStream& archive) {
    archive.Number<int32_t>(number);
    archive.Number<uint32_t>(large);
    // Only 16 bits are kept: -3 is written as 0xFFFD and comes back as 65533, without its sign.
    archive.Number<uint16_t>(word);
    archive.Number<int8_t>(byte);
    archive.Bytes(bytes);
    archive.Text(text);
  }
};

TEST(ArchiveStream, WritesWhatItReads) {
  Record record = {-2, 60156, -3, -1, {1, 2, 3}, {'a', 'b', 'c', 'd', 'e', 'f'}};
  EngineVector<uint8_t> bytes;
  ArchiveStream writer(bytes);
  record.Archive(writer);
  const std::vector<uint8_t> expected = {0xFF, 0xFF, 0xFF, 0xFE, 0,    0,   0xEA, 0xFC, 0, 0, 0xFF,
                                         0xFD, 0xFF, 0xFF, 0xFF, 0xFF, 1,   2,    3,    0, 0, 0,
                                         0,    6,    'a',  'b',  'c',  'd', 'e',  'f',  0, 0};
  EXPECT_EQ(std::vector<uint8_t>(bytes.begin(), bytes.end()), expected);

  // The old characters show that reading also clears what follows the text.
  Record read = {.text = {'x', 'x', 'x', 'x', 'x', 'x', 'x'}};
  ArchiveStream reader{std::span<const uint8_t>(bytes)};
  read.Archive(reader);
  EXPECT_TRUE(reader.IsSound() && reader.AtEnd());
  EXPECT_EQ(read.number, -2);
  EXPECT_EQ(read.large, 60156u);
  EXPECT_EQ(read.word, 65533);
  EXPECT_EQ(read.byte, -1);
  EXPECT_EQ(read.bytes, record.bytes);
  EXPECT_STREQ(read.text.data(), "abcdef");

  // Even 31 of the 32 bytes fail, though only padding is missing, because Take wants whole units.
  for (size_t length = 0; length < bytes.size(); ++length) {
    ArchiveStream cut{std::span<const uint8_t>(bytes).first(length)};
    read.Archive(cut);
    EXPECT_FALSE(cut.IsSound()) << length;
  }
}

TEST(ArchiveStream, CutsCountsToTheLargestValue) {
  int32_t count = 70'000;
  EngineVector<uint8_t> bytes;
  // The limit applies to a copy, so writing leaves the count at 70,000; only reading back changes
  // it.
  ArchiveStream(bytes).Number<uint16_t>(count);
  EXPECT_EQ(count, 70'000);
  ArchiveStream(std::span<const uint8_t>(bytes)).Number<uint16_t>(count);
  EXPECT_EQ(count, 65535);
}

TEST(ArchiveStream, RefusesLongTexts) {
  const uint8_t bytes[] = {0, 0, 0, 7, 'a', 'b', 'c', 'd', 'e', 'f', 'g', 0};
  // Left unset, so the empty string below must come from Text, which clears the array even when it
  // refuses the length.
  std::array<char, 7> text;
  ArchiveStream archive{std::span<const uint8_t>(bytes)};
  archive.Text(text);
  EXPECT_FALSE(archive.IsSound());
  EXPECT_STREQ(text.data(), "");
}

}  // namespace
}  // namespace dorvane
