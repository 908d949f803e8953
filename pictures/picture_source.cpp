/*
 * Reads bytes of an image file, and one picture's content as a whole when it is first asked for,
 * which is then kept for later calls.
 */
#include "pictures/picture_source.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace dorvane {

uint64_t SizeOf(std::FILE* file) {
  return fseeko(file, 0, SEEK_END) == 0 ? static_cast<uint64_t>(ftello(file)) : 0;
}

std::vector<uint8_t> ReadBytes(std::FILE* file, size_t most, uint64_t place) {
  std::vector<uint8_t> bytes(most);
  const bool is_there = fseeko(file, static_cast<off_t>(place), SEEK_SET) == 0;
  bytes.resize(is_there ? std::fread(bytes.data(), 1, most, file) : 0);
  return bytes;
}

std::span<const uint8_t> PictureSource::Content() {
  if (content_.empty()) {
    // Up to the next picture or the end of the file, whichever comes first.
    const uint64_t size = std::min(SizeOf(file_), next_) - place_;
    if (std::cmp_greater(size, kMostPictureBytes)) {
      throw std::runtime_error("is too large a file to be read");
    }
    content_ = ReadBytes(file_, size, place_);
  }
  return content_;
}

}  // namespace dorvane
