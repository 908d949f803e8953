// Bytes as numbers that a source file includes.
#ifndef DORVANE_DATAKIT_SOURCE_NUMBERS_H_
#define DORVANE_DATAKIT_SOURCE_NUMBERS_H_

#include <cstdint>
#include <string>
#include <string_view>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Each byte is followed by a comma, and the last one ends its line too: 21 bytes make two lines,
// none write nothing. The cast keeps bytes above 127 from coming out negative.
inline void WriteNumbers(testkit::DataWriter& writer, std::string_view bytes) {
  constexpr size_t kNumbersALine = 20;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const bool ends_line = i % kNumbersALine == kNumbersALine - 1 || i + 1 == bytes.size();
    writer.Bytes(std::to_string(static_cast<uint8_t>(bytes[i])) + (ends_line ? ",\n" : ","));
  }
}

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_SOURCE_NUMBERS_H_
