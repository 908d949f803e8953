// Writes the numbers of a data file, highest byte first, into memory, and reads a file back as the
// stream that the engine takes.
#ifndef DORVANE_TESTKIT_DATA_WRITER_H_
#define DORVANE_TESTKIT_DATA_WRITER_H_

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/runtime/stream.h"

namespace dorvane::testkit {

class DataWriter {
 public:
  DataWriter& U8(uint32_t value) {
    bytes.push_back(static_cast<char>(value));
    return *this;
  }
  DataWriter& U16(uint32_t value) { return U8(value >> 8).U8(value); }
  DataWriter& U32(uint32_t value) { return U16(value >> 16).U16(value); }
  DataWriter& Bytes(std::string_view text) {
    bytes += text;
    return *this;
  }
  // Padded with zeros, or cut.
  DataWriter& Text(std::string_view text, size_t length) {
    bytes += text.substr(0, length);
    bytes.resize(bytes.size() + length - std::min(length, text.size()));
    return *this;
  }

  std::string bytes;
};

// The bytes must outlive it.
class DataStream : public MemStream {
 public:
  explicit DataStream(const std::string& bytes)
      : MemStream({reinterpret_cast<uint8_t*>(const_cast<char*>(bytes.data())), bytes.size()},
                  bytes.size()) {}
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DATA_WRITER_H_
