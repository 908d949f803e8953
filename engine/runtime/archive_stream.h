// An ArchiveStream moves records between memory and an archive, in the External Data Representation
// of RFC 4506: each number takes four bytes, the highest first, and bytes are padded to a multiple
// of four.
//
// A record is described once for both directions:
//
//   void Archive(ArchiveStream& archive, FontVotes& votes) {
//     archive.Number<int32_t>(votes.first);
//     archive.Number<int32_t>(votes.second);
//   }
//
// Nothing is read beyond an archive's end: what isn't there reads as 0, and IsSound answers false
// from then on.
#ifndef DORVANE_ENGINE_RUNTIME_ARCHIVE_STREAM_H_
#define DORVANE_ENGINE_RUNTIME_ARCHIVE_STREAM_H_

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class ArchiveStream {
 public:
  explicit ArchiveStream(EngineVector<uint8_t>& written) : written_(&written) {}
  explicit ArchiveStream(std::span<const uint8_t> read) : read_(read) {}

  bool IsReading() const { return written_ == nullptr; }
  bool IsSound() const { return is_sound_; }
  bool AtEnd() const { return read_.empty(); }
  size_t BytesLeft() const { return read_.size(); }
  void Fail() { is_sound_ = false; }  // what was read can't be

  // The archive has the value as a `Stored`: the largest one where a wider value is too large.
  template <std::integral Stored, std::integral Value>
  void Number(Value& value) {
    if (IsReading()) {
      value = static_cast<Value>(static_cast<Stored>(Get()));
    } else if constexpr (sizeof(Value) > sizeof(Stored)) {
      const auto stored = std::min<Value>(value, std::numeric_limits<Stored>::max());
      Put(static_cast<uint32_t>(static_cast<Stored>(stored)));
    } else {
      Put(static_cast<uint32_t>(static_cast<Stored>(value)));
    }
  }

  void Bytes(std::span<uint8_t> bytes);

  // A text that ends with a 0 and has at most `text.size() - 1` bytes.
  void Text(std::span<char> text);

 private:
  uint32_t Get();
  void Put(uint32_t value);
  const uint8_t* Take(size_t count);  // with its padding; null when there is less

  EngineVector<uint8_t>* written_ = nullptr;
  std::span<const uint8_t> read_;
  bool is_sound_ = true;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ARCHIVE_STREAM_H_
