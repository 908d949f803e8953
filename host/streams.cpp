#include "host/streams.h"

#include <new>

#include "hostkit/host_api.h"

namespace dorvane {

std::string HostDataPath(std::string_view name) {
  return buff_of<char>(kHostGetDataPathU8).add(name).data();
}

CIoFileObj::CIoFileObj(const std::string& path) : file_(fopenU8(path.c_str(), "rb")) {}

int CIoFileObj::GetByte() {
  return file_ == nullptr ? -1 : std::fgetc(file_.get());
}

uint32_t CIoFileObj::Read(void* buffer, int32_t item_size, int32_t item_count) {
  if (file_ == nullptr || item_size <= 0 || item_count <= 0) return 0;
  return static_cast<uint32_t>(std::fread(buffer, static_cast<size_t>(item_size),
                                          static_cast<size_t>(item_count), file_.get()));
}

bool CIoFileObj::AtEnd() {
  return file_ == nullptr || std::feof(file_.get()) != 0;
}

uint32_t CIoBufferObj::Write(const void* buffer, int32_t item_size, int32_t item_count) {
  if (item_size <= 0 || item_count <= 0) return 0;
  try {
    written_.append(static_cast<const char*>(buffer),
                    static_cast<size_t>(item_size) * static_cast<size_t>(item_count));
  } catch (const std::bad_alloc&) {
    return 0;
  }
  return static_cast<uint32_t>(item_count);
}

}  // namespace dorvane
