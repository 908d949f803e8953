/*
 * Takes the compressed rows of a PNG out of its chunks, so that they can be used without decoding.
 * StoredPng goes through the file once: the header decides on the coding and on whether a palette
 * counts, and later chunks add to the picture or take the coding back. Only the colour profile is
 * inflated, with libdeflate.
 */
#include <libdeflate.h>

#include <algorithm>
#include <memory>
#include <string_view>

#include "pictures/file_numbers.h"
#include "pictures/stored_picture.h"

namespace dorvane {
namespace {

// Both point into the file and own nothing.
struct PngChunk {
  std::string_view kind;
  std::span<const uint8_t> content;
};

// The first one of what is left; without a kind where there is none.
PngChunk TakePngChunk(std::span<const uint8_t>& left) {
  constexpr size_t kKind = 4, kHeader = 8, kChecksum = 4;
  const size_t size = NumberAt(left, 0, kKind, ByteOrder::kHighFirst);
  // The size is compared with what is left rather than added to, so a huge one can't overflow. A
  // chunk of 15 bytes may have 15 - 8 - 4 = 3 of content. One that is cut off ends the file.
  if (left.size() < kHeader + kChecksum || size > left.size() - kHeader - kChecksum) return {};
  const PngChunk chunk = {{reinterpret_cast<const char*>(&left[kKind]), kHeader - kKind},
                          left.subspan(kHeader, size)};
  left = left.subspan(kHeader + size + kChecksum);
  return chunk;
}

// Whether pixels are numbers of colours. Other pictures may have a list of these, too, that is of
// no use to them.
bool TakePngHeader(std::span<const uint8_t> header, StoredPicture& picture) {
  constexpr int32_t kGrey = 0, kColours = 2, kPalette = 3;
  const auto number = [header](size_t place, size_t size) {
    return static_cast<int32_t>(NumberAt(header, place, size, ByteOrder::kHighFirst));
  };
  picture.width = number(0, 4);
  picture.height = number(4, 4);
  picture.bits = number(8, 1);
  const int32_t kind = number(9, 1);
  // Grey of one bit is left to be decoded, like interlaced rows and pixels with opacity.
  const bool is_interlaced = number(12, 1) != 0, is_ink = kind == kGrey && picture.bits == 1;
  picture.channels = kind == kColours ? 3 : 1;
  const bool is_opaque = kind == kGrey || kind == kColours || kind == kPalette;
  if (is_opaque && picture.bits <= 8 && !is_interlaced && !is_ink) {
    picture.coding = PictureCoding::kPng;  // some readers are wrong about 16 bits
  }
  return kind == kPalette;
}

// Behind its name and a zero stands how it's compressed, which is always the same.
std::vector<uint8_t> ProfileOfPng(std::span<const uint8_t> content) {
  // 4 MiB. A larger profile doesn't fit, fails to inflate and counts as none.
  constexpr size_t kMost = 1 << 22;
  const auto name_end = std::ranges::find(content, 0);
  // The zero and the byte for the compression must both be there before they are skipped.
  if (content.end() - name_end < 2) return {};
  const std::span<const uint8_t> deflated(name_end + 2, content.end());
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> inflater(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  // The chunk doesn't tell the inflated size, so there is room for the most at first, and the rest
  // is given up below.
  std::vector<uint8_t> profile(kMost);
  size_t size = 0;
  if (!inflater ||
      libdeflate_zlib_decompress(inflater.get(), deflated.data(), deflated.size(), profile.data(),
                                 profile.size(), &size) != LIBDEFLATE_SUCCESS) {
    return {};
  }
  profile.resize(size);
  profile.shrink_to_fit();
  return profile;
}

}  // namespace

StoredPicture StoredPng(std::span<const uint8_t> png) {
  constexpr size_t kSignature = 8;
  StoredPicture picture;
  bool has_palette = false;
  std::span<const uint8_t> left = png.subspan(std::min(kSignature, png.size()));
  for (PngChunk chunk = TakePngChunk(left); !chunk.kind.empty(); chunk = TakePngChunk(left)) {
    const auto& [kind, content] = chunk;
    // The header has to come first, since it sets the coding that transparency takes back and
    // tells whether to keep the palette.
    if (kind == "IHDR") has_palette = TakePngHeader(content, picture);
    if (kind == "PLTE" && has_palette) picture.palette = {content.begin(), content.end()};
    if (kind == "iCCP") picture.profile = ProfileOfPng(content);
    if (kind == "tRNS") picture.coding = PictureCoding::kOther;
    // The chunks are pieces of a single deflated stream, so they are joined in their order.
    if (kind == "IDAT") picture.data.insert(picture.data.end(), content.begin(), content.end());
  }
  return picture;
}

}  // namespace dorvane
