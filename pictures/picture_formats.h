// The kinds of image files that can be read, each a row of the table in picture_formats.cpp: how
// they begin, and who decodes them.
#ifndef DORVANE_PICTURES_PICTURE_FORMATS_H_
#define DORVANE_PICTURES_PICTURE_FORMATS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <span>
#include <string_view>
#include <vector>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"
#include "pictures/stored_picture.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct PictureFormat {
  std::array<std::string_view, 8> starts;  // of its files, one of them; '?' is any byte

  // Throws std::runtime_error with the reason when it can't read such a picture.
  StatedSize (*size)(PictureSource& source) = nullptr;

  // Null when the picture is damaged. One that is made smaller becomes grey.
  PixPointer (*read)(PictureSource& source, Colours colours, int32_t times_smaller) = nullptr;

  // Null where every such picture has to be decoded.
  StoredPicture (*stored)(PictureSource& source) = nullptr;

  // The places of a file's pages; null: it has only one.
  std::vector<uint64_t> (*pages)(std::FILE* file) = nullptr;

  uint64_t most_bytes = kMostPictureBytes;  // that are taken of a pipe, which may never end

  // Where the picture ends that begins at a place, told by its first kMostHeader bytes; 0 when none
  // begins there, or when that can't be told, as it never can where this is null.
  uint64_t (*end)(std::FILE* file, uint64_t place) = nullptr;

  const char* refusal = nullptr;  // why such files can't be read at all
};

inline constexpr size_t kLongestStart = 12;  // bytes that tell the format

// Null when no format begins so.
const PictureFormat* FormatOf(std::span<const uint8_t> start);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PICTURE_FORMATS_H_
