// A MemBuffer is a growable queue of bytes: writes append at its end, reads take from its front.
// The page text, exports and coded pictures are written into one before they go out.
//
// Storage grows in whole steps, and only when the unread bytes leave no room for a write. A buffer
// with a growth step below 1 never grows; it takes as many whole items as fit.
//
// Only tests call MemBufferRead and MemBufferGetByte so far.
#ifndef DORVANE_ENGINE_RUNTIME_MEM_BUFFER_H_
#define DORVANE_ENGINE_RUNTIME_MEM_BUFFER_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

struct MemBuffer {
  EngineVector<uint8_t> storage;
  size_t read = 0;   // the first unread byte
  size_t write = 0;  // behind the last one
  int32_t growth_step = 0;
  bool growth_failed = false;  // until the owner clears it

  std::span<const uint8_t> Unread() const { return {storage.data() + read, write - read}; }
};

// Null for a size below 1 or without memory.
std::unique_ptr<MemBuffer> MemBufferCreate(int32_t size, int32_t growth_step);

// The number of whole items moved. A write that finds no memory to grow changes nothing.
int32_t MemBufferWrite(MemBuffer& buffer, const void* source, int32_t item_size,
                       int32_t item_count);
int32_t MemBufferRead(MemBuffer& buffer, void* destination, int32_t item_size, int32_t item_count);

// Hands unread bytes on until the stream takes no more, and returns their number.
int32_t MemBufferCopyTo(MemBuffer& buffer, EngineStream& stream);

bool MemBufferPutByte(MemBuffer& buffer, uint8_t byte);
int MemBufferGetByte(MemBuffer& buffer);  // -1 when nothing is unread

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_MEM_BUFFER_H_
