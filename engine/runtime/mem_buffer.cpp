/*
 * Keeps unread bytes between read and write in one block of storage. A write first makes sure
 * there is room, by growing or by cutting itself to whole items, then closes the gap at the front
 * if the tail is too short, and only then copies. Reads just advance read, so the space they free
 * is won back by a later write.
 */
#include "engine/runtime/mem_buffer.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// Moves the unread bytes to the front of new storage with room for `bytes` more.
bool Grow(MemBuffer& buffer, size_t bytes) {
  const std::span<const uint8_t> unread = buffer.Unread();
  const auto step = static_cast<size_t>(buffer.growth_step);
  // At least half as much again, so that a long text does not copy itself at every step.
  const size_t wanted = std::max(unread.size() + bytes, buffer.storage.size() * 3 / 2);
  // Rounds up to whole steps, so the step must be at least 1: 10 full bytes, 1 more and a step of
  // 10 want 15 and get 20.
  const size_t capacity = (wanted + step - 1) / step * step;
  if (capacity > INT32_MAX) return false;
  try {
    // Allocated before the buffer is touched, so a failure leaves its bytes and positions as they
    // were.
    EngineVector<uint8_t> storage(capacity);
    std::copy(unread.begin(), unread.end(), storage.begin());
    buffer.write = unread.size();
    buffer.read = 0;
    buffer.storage.swap(storage);
    return true;
  } catch (const EngineStop&) {
    return false;
  }
}

void MoveToFront(MemBuffer& buffer) {
  const std::span<const uint8_t> unread = buffer.Unread();
  // The two areas may overlap, which memcpy does not allow.
  std::memmove(buffer.storage.data(), unread.data(), unread.size());
  buffer.write = unread.size();
  buffer.read = 0;
}

}  // namespace

std::unique_ptr<MemBuffer> MemBufferCreate(int32_t size, int32_t growth_step) {
  if (size < 1) return nullptr;
  try {
    auto buffer = std::make_unique<MemBuffer>();
    buffer->storage.resize(static_cast<size_t>(size));
    buffer->growth_step = growth_step;
    return buffer;
  } catch (const EngineStop&) {
    // The storage reports a lack of memory this way, the record itself through std::bad_alloc.
    return nullptr;
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

int32_t MemBufferWrite(MemBuffer& buffer, const void* source, int32_t item_size,
                       int32_t item_count) {
  if (item_size < 1 || item_count < 1) return 0;
  const auto item = static_cast<size_t>(item_size);
  size_t bytes = item * static_cast<size_t>(item_count);

  // Bytes already read count as room, since moving the rest to the front frees them.
  const size_t room = buffer.storage.size() - buffer.Unread().size();
  if (bytes > room) {
    if (buffer.growth_step < 1) {
      // With 3 bytes of room and items of 2, one item goes in and a byte stays free.
      bytes = room / item * item;
    } else if (!Grow(buffer, bytes)) {
      buffer.growth_failed = true;
      return 0;
    }
  }
  if (bytes > buffer.storage.size() - buffer.write) MoveToFront(buffer);

  std::memcpy(buffer.storage.data() + buffer.write, source, bytes);
  buffer.write += bytes;
  return static_cast<int32_t>(bytes / item);
}

int32_t MemBufferRead(MemBuffer& buffer, void* destination, int32_t item_size, int32_t item_count) {
  if (item_size < 1 || item_count < 1) return 0;
  const auto item = static_cast<size_t>(item_size);
  const size_t items = std::min(buffer.Unread().size() / item, static_cast<size_t>(item_count));
  std::memcpy(destination, buffer.Unread().data(), items * item);
  buffer.read += items * item;
  return static_cast<int32_t>(items);
}

int32_t MemBufferCopyTo(MemBuffer& buffer, EngineStream& stream) {
  int32_t copied = 0;
  while (!buffer.Unread().empty() && !stream.IsFull()) {
    const auto unread = buffer.Unread();
    const uint32_t taken = stream.Write(unread.data(), 1, static_cast<int32_t>(unread.size()));
    // A stream that takes nothing without being full would otherwise keep the loop running
    // forever.
    if (taken == 0) break;
    buffer.read += taken;
    copied += static_cast<int32_t>(taken);
  }
  return copied;
}

bool MemBufferPutByte(MemBuffer& buffer, uint8_t byte) {
  return MemBufferWrite(buffer, &byte, 1, 1) == 1;
}

int MemBufferGetByte(MemBuffer& buffer) {
  // A byte comes back as 0 to 255, so 0xFF is not mistaken for the -1 of an empty buffer.
  return buffer.read < buffer.write ? buffer.storage[buffer.read++] : -1;
}

}  // namespace dorvane
