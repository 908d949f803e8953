/*
 * Turns numbers, bytes and texts into archive bytes and back. Reading goes through Take, which
 * alone moves the read position and leaves it in place when it fails.
 */
#include "engine/runtime/archive_stream.h"

#include <algorithm>
#include <cstring>

namespace dorvane {
namespace {

constexpr size_t kUnit = 4;

constexpr size_t Padded(size_t count) {
  return (count + kUnit - 1) / kUnit * kUnit;
}

}  // namespace

const uint8_t* ArchiveStream::Take(size_t count) {
  // Near the largest size_t, Padded wraps round to a small number that would pass the second
  // check, so the count is compared first.
  if (count > read_.size() || Padded(count) > read_.size()) {
    is_sound_ = false;
    return nullptr;
  }
  const uint8_t* taken = read_.data();
  read_ = read_.subspan(Padded(count));
  return taken;
}

uint32_t ArchiveStream::Get() {
  const uint8_t* bytes = Take(kUnit);
  if (bytes == nullptr) return 0;
  return uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
}

void ArchiveStream::Put(uint32_t value) {
  for (const int shift : {24, 16, 8, 0}) written_->push_back(static_cast<uint8_t>(value >> shift));
}

void ArchiveStream::Bytes(std::span<uint8_t> bytes) {
  if (!IsReading()) {
    written_->insert(written_->end(), bytes.begin(), bytes.end());
    // This rounds the size of the whole archive, so the block must start at a multiple of four.
    written_->resize(Padded(written_->size()));
  } else if (const uint8_t* taken = Take(bytes.size())) {
    std::copy_n(taken, bytes.size(), bytes.begin());
  } else {
    std::ranges::fill(bytes, uint8_t{0});
  }
}

void ArchiveStream::Text(std::span<char> text) {
  uint32_t length = 0;
  if (!IsReading()) length = static_cast<uint32_t>(strnlen(text.data(), text.size() - 1));
  Number<uint32_t>(length);
  // The closing 0 needs a place, so 7 characters hold at most 6 bytes.
  if (length >= text.size()) {
    is_sound_ = false;
    length = 0;
  }
  Bytes({reinterpret_cast<uint8_t*>(text.data()), length});
  if (IsReading()) std::ranges::fill(text.subspan(length), '\0');
}

}  // namespace dorvane
