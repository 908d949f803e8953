// How bytes get into the engine and out of it.
//
// The engine opens no files: page images, recognition data, lexicons and page text pass through an
// EngineStream that the caller provides. A stream that is only read need not write, and the other
// way round.
//
// Only tests call the big-endian calls so far.
#ifndef DORVANE_ENGINE_RUNTIME_STREAM_H_
#define DORVANE_ENGINE_RUNTIME_STREAM_H_

#include <cstddef>
#include <cstdint>
#include <span>

namespace dorvane {

class EngineStream {
 public:
  virtual ~EngineStream() = default;

  // The next byte, or -1 when none is left.
  virtual int GetByte() { return -1; }

  // Both answer how many whole items were moved. The bytes of a last, partial item may be gone.
  virtual uint32_t Read(void* buffer, int32_t item_size, int32_t item_count);
  virtual uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count);

  virtual bool AtEnd() { return true; }   // nothing more can be read
  virtual bool IsFull() { return true; }  // nothing more can be written
};

// A queue of bytes in a block of the caller's: what is written at its end is read from its front.
class MemStream : public EngineStream {
 public:
  // The first `used` bytes of the block are there to be read.
  explicit MemStream(std::span<uint8_t> block, size_t used = 0);

  int GetByte() override;
  uint32_t Read(void* buffer, int32_t item_size, int32_t item_count) override;
  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override;
  bool AtEnd() override { return used_ == 0; }
  bool IsFull() override { return used_ == block_.size(); }

 private:
  std::span<uint8_t> block_;
  size_t read_ = 0;
  size_t used_;
};

// Numbers of the data files, the highest byte first. True when all were read or written; numbers
// that arrived before a stream ended are stored. To read none at all is a failure.
bool ReadBigEndian16(uint16_t* values, int32_t count, EngineStream& stream);
bool ReadBigEndian16(int16_t* values, int32_t count, EngineStream& stream);
bool ReadBigEndian32(uint32_t* values, int32_t count, EngineStream& stream);
bool ReadBigEndian32(int32_t* values, int32_t count, EngineStream& stream);
bool WriteBigEndian16(const uint16_t* values, int32_t count, EngineStream& stream);
bool WriteBigEndian32(const uint32_t* values, int32_t count, EngineStream& stream);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_STREAM_H_
