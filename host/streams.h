// What the adapter gives the engine to read from and to write to: data files of the host, a block
// that takes the page's text, and a document's stream. A page's image is a MemStream.
#ifndef DORVANE_HOST_STREAMS_H_
#define DORVANE_HOST_STREAMS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>

#include "engine/runtime/stream.h"

namespace dorvane {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using HostFile = std::unique_ptr<std::FILE, FileCloser>;

// The path of a file in the host's folder of recognition data.
std::string HostDataPath(std::string_view name);

// Reads a file, by blocks: data files are asked for number by number.
class CIoFileObj : public EngineStream {
 public:
  explicit CIoFileObj(const std::string& path);
  bool IsOpen() const { return file_ != nullptr; }

  int GetByte() override;
  uint32_t Read(void* buffer, int32_t item_size, int32_t item_count) override;
  bool AtEnd() override { return tried_past_end_; }

 private:
  bool Fill();  // with the next block; false at the end

  HostFile file_;
  std::array<uint8_t, 1 << 14> block_;
  size_t read_ = 0;
  size_t filled_ = 0;
  bool tried_past_end_;
};

// Grows with what is written. Without memory it takes no more.
class CIoBufferObj : public EngineStream {
 public:
  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override;
  bool IsFull() override { return false; }
  std::string_view written() const { return written_; }

 private:
  std::string written_;
};

// Any stream of the standard library's.
class HostStream : public EngineStream {
 public:
  explicit HostStream(std::ostream& stream) : stream_(stream) {}

  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override {
    stream_.write(static_cast<const char*>(buffer), std::streamsize{item_size} * item_count);
    return stream_ ? static_cast<uint32_t>(item_count) : 0;
  }
  bool IsFull() override { return !stream_; }

 private:
  std::ostream& stream_;
};

}  // namespace dorvane

#endif  // DORVANE_HOST_STREAMS_H_
