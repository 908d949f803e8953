/*
 * Follows the unread bytes through moving, growing, a fixed size and a failed allocation, checking
 * the storage size where it tells moving from growing.
 */
#include "engine/runtime/mem_buffer.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

std::string Unread(const MemBuffer& buffer) {
  return {buffer.Unread().begin(), buffer.Unread().end()};
}

int32_t Write(MemBuffer& buffer, std::string_view text, int32_t item_size = 1) {
  return MemBufferWrite(buffer, text.data(), item_size,
                        static_cast<int32_t>(text.size()) / item_size);
}

TEST(MemBuffer, MovesUnreadBytesBeforeItGrows) {
  const auto buffer = MemBufferCreate(10, 10);
  EXPECT_EQ(Write(*buffer, "0123456789"), 10);
  char read[8] = {};
  EXPECT_EQ(MemBufferRead(*buffer, read, 4, 3), 2);  // whole items only
  EXPECT_EQ(std::string(read, 8), "01234567");

  // The 8 bytes read make just enough room, but at the front, so the unread 89 must move there
  // first.
  EXPECT_EQ(Write(*buffer, "abcdefgh"), 8);
  EXPECT_EQ(buffer->storage.size(), 10u);
  EXPECT_EQ(Unread(*buffer), "89abcdefgh");

  EXPECT_TRUE(MemBufferPutByte(*buffer, 'i'));
  // One byte too many for 10; half as much again is 15, rounded up to two steps.
  EXPECT_EQ(buffer->storage.size(), 20u);
  EXPECT_EQ(MemBufferGetByte(*buffer), '8');
  EXPECT_EQ(Unread(*buffer), "9abcdefghi");
}

TEST(MemBuffer, FixedOneTakesTheItemsThatFit) {
  const auto buffer = MemBufferCreate(10, 0);
  EXPECT_EQ(Write(*buffer, "0123456789"), 10);
  EXPECT_EQ(MemBufferGetByte(*buffer), '0');
  EXPECT_EQ(MemBufferGetByte(*buffer), '1');
  EXPECT_EQ(MemBufferGetByte(*buffer), '2');
  // 7 unread bytes leave room for 3, which is one item of 2.
  EXPECT_EQ(Write(*buffer, "abcdef", 2), 1);
  EXPECT_EQ(Unread(*buffer), "3456789ab");
  EXPECT_EQ(Write(*buffer, "cdef", 2), 0);
  EXPECT_FALSE(buffer->growth_failed);
  EXPECT_EQ(MemBufferCreate(0, 10), nullptr);
}

TEST(MemBuffer, KeepsItsBytesWhenItCannotGrow) {
  const auto buffer = MemBufferCreate(4, 4);
  Write(*buffer, "text");
  {
    const testkit::FailingHeap heap(1);
    EXPECT_EQ(Write(*buffer, std::string_view("more")), 0);
  }
  EXPECT_TRUE(buffer->growth_failed);
  EXPECT_EQ(Unread(*buffer), "text");
  // Refused for its size before anything is allocated or the source is read.
  EXPECT_EQ(MemBufferWrite(*buffer, "", INT32_MAX, INT32_MAX), 0);  // more than there can be
  // The flag is still set from before and does not stop a later write from growing.
  EXPECT_EQ(Write(*buffer, "more"), 4);
  EXPECT_EQ(Unread(*buffer), "textmore");
}

}  // namespace
}  // namespace dorvane
