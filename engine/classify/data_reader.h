// Reads the numbers of a data file, highest byte first. A file that ends early makes every further
// number 0 and Failed() true, so a loader may read a whole record and ask once.
#ifndef DORVANE_ENGINE_CLASSIFY_DATA_READER_H_
#define DORVANE_ENGINE_CLASSIFY_DATA_READER_H_

#include <cstdint>
#include <cstring>
#include <span>

#include "engine/runtime/stream.h"

namespace dorvane {

class DataReader {
 public:
  explicit DataReader(EngineStream& stream) : stream_(stream) {}

  uint8_t U8() { return static_cast<uint8_t>(Number<1>()); }
  uint16_t U16() { return static_cast<uint16_t>(Number<2>()); }
  uint32_t U32() { return Number<4>(); }
  int32_t I32() { return static_cast<int32_t>(U32()); }

  void Bytes(std::span<uint8_t> bytes) {
    const auto count = static_cast<int32_t>(bytes.size());
    if (!failed_ && count > 0 && stream_.Read(bytes.data(), 1, count) != bytes.size()) {
      failed_ = true;
    }
    if (failed_ && count > 0) std::memset(bytes.data(), 0, bytes.size());
  }
  // A text of a fixed length, padded with zeros; the buffer has room for one more.
  template <size_t kRoom>
  void Text(char (&text)[kRoom]) {
    Bytes({reinterpret_cast<uint8_t*>(text), kRoom - 1});
    text[kRoom - 1] = 0;
  }

  bool Failed() const { return failed_; }
  EngineStream& stream() { return stream_; }

 private:
  template <int kBytes>
  uint32_t Number() {
    uint8_t bytes[kBytes];
    Bytes(bytes);
    uint32_t value = 0;
    for (const uint8_t byte : bytes) value = value << 8 | byte;
    return value;
  }

  EngineStream& stream_;
  bool failed_ = false;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_DATA_READER_H_
