#include "pictures/picture_source.h"

#include <stdexcept>
#include <utility>

namespace dorvane {

uint64_t SizeOf(std::FILE* file) {
  return fseeko(file, 0, SEEK_END) == 0 ? static_cast<uint64_t>(ftello(file)) : 0;
}

std::vector<uint8_t> ReadBytes(std::FILE* file, size_t most) {
  std::vector<uint8_t> bytes(most);
  std::rewind(file);
  bytes.resize(std::fread(bytes.data(), 1, most, file));
  return bytes;
}

std::span<const uint8_t> PictureSource::Content() {
  if (content_.empty()) {
    const uint64_t size = SizeOf(file_);
    if (std::cmp_greater(size, kMostPictureBytes)) {
      throw std::runtime_error("is too large a file to be read");
    }
    content_ = ReadBytes(file_, size);
  }
  return content_;
}

}  // namespace dorvane
