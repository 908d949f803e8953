/*
 * Moves bytes through a block of memory and turns big-endian numbers into the machine's and back.
 * MemStream keeps its unread bytes as one unbroken run that starts at read_ and is used_ bytes
 * long. Reading moves the start on, and writing appends at the end, shifting the run to the front
 * when the space behind it is too short. The big-endian calls work on any EngineStream through its
 * Read and Write.
 */
#include "engine/runtime/stream.h"

#include <algorithm>
#include <cassert>
#include <cstring>

namespace dorvane {
namespace {

// A number as the data files have it, turned into one of the machine.
template <typename T>
T FromBigEndian(T stored) {
  uint8_t bytes[sizeof(T)];
  std::memcpy(bytes, &stored, sizeof(T));
  uint32_t value = 0;
  // Built by value, so it holds whatever the machine's own byte order is: 0, 0, 1, 2 gives 258.
  for (const uint8_t byte : bytes) value = value << 8 | byte;
  return static_cast<T>(value);
}

template <typename T>
bool ReadBigEndian(T* values, int32_t count, EngineStream& stream) {
  if (count < 1) return false;
  const auto read = static_cast<int32_t>(stream.Read(values, sizeof(T), count));
  // Turned in place, and only as many as arrived whole.
  for (int32_t i = 0; i < read; ++i) values[i] = FromBigEndian(values[i]);
  return read == count;
}

template <typename T>
bool WriteBigEndian(const T* values, int32_t count, EngineStream& stream) {
  // A count of 0 succeeds here, unlike in reading.
  for (int32_t i = 0; i < count; ++i) {
    const T stored = FromBigEndian(values[i]);  // the same turn leads back
    if (stream.Write(&stored, sizeof(T), 1) != 1) return false;
  }
  return true;
}

// The bytes of some items; 0 for sizes that make no sense.
size_t ItemBytes(int32_t item_size, int32_t item_count) {
  if (item_size < 1 || item_count < 1) return 0;
  return static_cast<size_t>(item_size) * static_cast<size_t>(item_count);
}

}  // namespace

uint32_t EngineStream::Read(void*, int32_t, int32_t) {
  return 0;
}
uint32_t EngineStream::Write(const void*, int32_t, int32_t) {
  return 0;
}

MemStream::MemStream(std::span<uint8_t> block, size_t used) : block_(block), used_(used) {
  assert(used <= block.size());
}

int MemStream::GetByte() {
  if (used_ == 0) return -1;
  --used_;
  return block_[read_++];
}

uint32_t MemStream::Read(void* buffer, int32_t item_size, int32_t item_count) {
  // Counted in bytes: with 5 unread, two items of 4 move 5 bytes and the answer is 1.
  const size_t moved = std::min(ItemBytes(item_size, item_count), used_);
  // Also keeps an item size of 0 out of the division below.
  if (moved == 0) return 0;
  std::memcpy(buffer, block_.data() + read_, moved);
  read_ += moved;
  used_ -= moved;
  return static_cast<uint32_t>(moved / static_cast<size_t>(item_size));
}

uint32_t MemStream::Write(const void* buffer, int32_t item_size, int32_t item_count) {
  const size_t moved = std::min(ItemBytes(item_size, item_count), block_.size() - used_);
  if (moved == 0) return 0;
  // In a block of 16 with read_ at 10 and 4 unread, only 2 bytes are free behind the run but 12 in
  // all; to write 5, the 4 go to the front first. The two places may overlap, hence memmove.
  if (moved > block_.size() - read_ - used_) {
    std::memmove(block_.data(), block_.data() + read_, used_);
    read_ = 0;
  }
  std::memcpy(block_.data() + read_ + used_, buffer, moved);
  used_ += moved;
  return static_cast<uint32_t>(moved / static_cast<size_t>(item_size));
}

bool ReadBigEndian16(uint16_t* values, int32_t count, EngineStream& stream) {
  return ReadBigEndian(values, count, stream);
}
bool ReadBigEndian16(int16_t* values, int32_t count, EngineStream& stream) {
  return ReadBigEndian(values, count, stream);
}
bool ReadBigEndian32(uint32_t* values, int32_t count, EngineStream& stream) {
  return ReadBigEndian(values, count, stream);
}
bool ReadBigEndian32(int32_t* values, int32_t count, EngineStream& stream) {
  return ReadBigEndian(values, count, stream);
}
bool WriteBigEndian16(const uint16_t* values, int32_t count, EngineStream& stream) {
  return WriteBigEndian(values, count, stream);
}
bool WriteBigEndian32(const uint32_t* values, int32_t count, EngineStream& stream) {
  return WriteBigEndian(values, count, stream);
}

}  // namespace dorvane
