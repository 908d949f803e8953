// An image file as its decoders see it.
#ifndef DORVANE_PICTURES_PICTURE_SOURCE_H_
#define DORVANE_PICTURES_PICTURE_SOURCE_H_

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <vector>

#pragma GCC visibility push(default)

namespace dorvane {

// How much memory a picture may take while it's decoded, and its file before that.
inline constexpr int64_t kMostPictureBytes = 257'000'000;

// How large a file says that its picture is. A few bytes may claim any size, so this is asked
// before anything makes room for it.
struct StatedSize {
  int32_t width = 0, height = 0;  // 0 when that can't be told
  bool has_grey_rows = false;     // it can become grey row by row
  int32_t bits = 0;               // of memory for each pixel while the whole picture is decoded
  std::optional<int32_t> least_bits = {};  // while one that is made smaller is; none: it can't be
  uint64_t end = 0;  // of the picture in its file, which is damaged if it's shorter; 0: unknown
};

inline constexpr size_t kMostHeader = 2048;  // bytes that tell where a picture ends, if any do

uint64_t SizeOf(std::FILE* file);  // in bytes

// Fewer bytes than `most` only at the end.
std::vector<uint8_t> ReadBytes(std::FILE* file, size_t most, uint64_t place = 0);

// One picture of a file. Decoders that can do with parts of it take no memory for the rest.
class PictureSource {
 public:
  explicit PictureSource(std::FILE* file, uint64_t place = 0, uint64_t next = UINT64_MAX)
      : file_(file), place_(place), next_(next) {}

  std::FILE* file() const { return file_; }
  uint64_t place() const { return place_; }  // in the file, which may have several

  // The file from this picture's place to that of the next one, which is read when this is first
  // asked for. Throws std::runtime_error with the reason when it's too large.
  std::span<const uint8_t> Content();

  size_t BytesInMemory() const { return content_.size(); }

  // The file is damaged or ends too early, but a part of the picture is there.
  void NoteDamage() { is_damaged_ = true; }
  bool IsDamaged() const { return is_damaged_; }

  // The picture became grey and lost no colours by it.
  void NoteGrey() { is_grey_ = true; }
  bool IsGrey() const { return is_grey_; }

 private:
  std::FILE* file_;
  uint64_t place_, next_;
  std::vector<uint8_t> content_;
  bool is_damaged_ = false, is_grey_ = false;
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PICTURE_SOURCE_H_
