// A stream that keeps what is written into it, until its room ends.
#ifndef DORVANE_TESTKIT_TEXT_FILE_H_
#define DORVANE_TESTKIT_TEXT_FILE_H_

#include <string>

#include "engine/runtime/stream.h"

namespace dorvane::testkit {

class TextFile : public EngineStream {
 public:
  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override {
    if (IsFull()) return 0;
    text.append(static_cast<const char*>(buffer), static_cast<size_t>(item_size * item_count));
    return static_cast<uint32_t>(item_count);
  }
  bool IsFull() override { return text.size() >= room; }

  std::string text;
  size_t room = std::string::npos;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_TEXT_FILE_H_
