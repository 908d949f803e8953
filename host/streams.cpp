/*
 * Reads a file through a block buffer and gathers writes in memory, both counting in items as
 * stdio does. GetByte and Read drain one shared block, refilled by Fill, so calls to them can be
 * mixed.
 */
#include "host/streams.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "hostkit/host_api.h"

namespace dorvane {

std::string HostDataPath(std::string_view name) {
  return buff_of<char>(kHostGetDataPathU8).add(name).data();
}

CIoFileObj::CIoFileObj(const std::string& path)
    : file_(fopenU8(path.c_str(), "rb")), tried_past_end_(file_ == nullptr) {}

// Call only with the block used up, as unread bytes are lost. Taking the last byte doesn't set
// tried_past_end_; the next, empty fill does.
bool CIoFileObj::Fill() {
  read_ = 0;
  filled_ = file_ == nullptr ? 0 : std::fread(block_.data(), 1, block_.size(), file_.get());
  tried_past_end_ = filled_ == 0;
  return filled_ != 0;
}

int CIoFileObj::GetByte() {
  return read_ < filled_ || Fill() ? block_[read_++] : -1;
}

uint32_t CIoFileObj::Read(void* buffer, int32_t item_size, int32_t item_count) {
  if (item_size <= 0 || item_count <= 0) return 0;
  const size_t wanted = static_cast<size_t>(item_size) * static_cast<size_t>(item_count);
  size_t moved = 0;
  while (moved < wanted && (read_ < filled_ || Fill())) {
    const size_t count = std::min(wanted - moved, filled_ - read_);
    std::memcpy(static_cast<uint8_t*>(buffer) + moved, &block_[read_], count);
    read_ += count;
    moved += count;
  }
  // With 10 bytes left and items of 4, all 10 are copied and consumed, but 2 is returned.
  return static_cast<uint32_t>(moved / static_cast<size_t>(item_size));
}

uint32_t CIoBufferObj::Write(const void* buffer, int32_t item_size, int32_t item_count) {
  if (item_size <= 0 || item_count <= 0) return 0;
  try {
    written_.append(static_cast<const char*>(buffer),
                    static_cast<size_t>(item_size) * static_cast<size_t>(item_count));
  } catch (const std::bad_alloc&) {
    // A failed append leaves written_ unchanged.
    return 0;
  }
  return static_cast<uint32_t>(item_count);
}

}  // namespace dorvane
