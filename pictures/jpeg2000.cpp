#include "pictures/jpeg2000.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <span>
#include <stdexcept>

#include "pictures/whole_picture.h"

namespace dorvane {
namespace {

// Numbers of a JPEG 2000, the highest byte first.
class Jpeg2000Bytes {
 public:
  explicit Jpeg2000Bytes(std::span<const uint8_t> content) : left_(content) {}

  // Behind the end stand zeros.
  uint64_t Take(int bytes) {
    uint64_t number = 0;
    for (; bytes > 0; --bytes) {
      number = number << 8 | (left_.empty() ? 0 : left_.front());
      Skip(1);
    }
    return number;
  }
  void Skip(uint64_t bytes) { left_ = left_.subspan(std::min<uint64_t>(bytes, left_.size())); }
  std::span<const uint8_t> left() const { return left_; }

 private:
  std::span<const uint8_t> left_;
};

constexpr uint32_t kCodestream = 0x6A703263;  // as the box that holds it is called

struct Jpeg2000Box {
  uint64_t kind;  // 0 where there is none
  std::span<const uint8_t> bytes, content;
};

// The first one of what is left.
Jpeg2000Box TakeBox(std::span<const uint8_t>& left) {
  Jpeg2000Bytes bytes(left);
  uint64_t length = bytes.Take(4), header = 8;
  const uint64_t kind = bytes.Take(4);
  if (length == 1) {
    length = bytes.Take(8);
    header = 16;
  }
  if (length < header || length > left.size()) length = left.size();  // the last box
  const auto whole = left.first(length);
  left = left.subspan(length);
  return {kind, whole, whole.subspan(std::min(header, length))};
}

// The codestream of a JPEG 2000, which may stand in boxes.
std::span<const uint8_t> Jpeg2000Codestream(std::span<const uint8_t> content) {
  constexpr uint32_t kStart = 0xFF4FFF51;
  if (Jpeg2000Bytes(content).Take(4) == kStart) return content;
  while (!content.empty()) {
    const Jpeg2000Box box = TakeBox(content);
    if (box.kind == kCodestream) return box.content;
  }
  return {};
}

}  // namespace

StatedSize SizeOfJpeg2000(PictureSource& source) {
  constexpr int kToSize = 8, kTiles = 16, kNumber = 32;
  Jpeg2000Bytes header(Jpeg2000Codestream(source.Content()));
  header.Skip(kToSize);
  const uint64_t right = header.Take(4), bottom = header.Take(4), left = header.Take(4),
                 top = header.Take(4);
  header.Skip(kTiles);
  const uint64_t colours = header.Take(2);
  const auto depth = static_cast<int32_t>(header.Take(1) & 0x7F) + 1;
  const uint64_t steps = header.Take(2);
  for (uint64_t i = 1; i < colours; ++i) {
    header.Skip(1);  // its depth
    if (header.Take(2) == steps) continue;
    throw std::runtime_error(  // Leptonica reads all of them at the size of the first one
        "is a JPEG 2000 whose colours have fewer pixels than its brightness; these can't be read");
  }
  const auto side = [](uint64_t begin, uint64_t end) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t(end) - int64_t(begin), 0, INT32_MAX));
  };
  // Each colour is a number of its own at first.
  const int32_t bits = kNumber * static_cast<int32_t>(colours) + (colours > 1 ? 32 + 8 : depth);
  return {.width = side(left, right),
          .height = side(top, bottom),
          .bits = bits,
          .least_bits = bits / 4};  // of a picture half as wide and high
}

// Those without boxes have to be decoded. Boxes of other kinds hold notes, some of them the
// camera's.
StoredPicture StoredJpeg2000(PictureSource& source) {
  constexpr uint32_t kSignature = 0x6A502020, kFileType = 0x66747970, kHeader = 0x6A703268;
  constexpr size_t kToChannels = 40;
  const StatedSize size = SizeOfJpeg2000(source);
  StoredPicture picture = {.width = size.width, .height = size.height, .bits = 8};
  std::span<const uint8_t> left = source.Content();
  while (!left.empty()) {
    const Jpeg2000Box box = TakeBox(left);
    if (box.kind == kCodestream) {
      Jpeg2000Bytes codestream(box.content);
      codestream.Skip(kToChannels);
      picture.channels = static_cast<int32_t>(codestream.Take(2));
      const bool is_opaque = picture.channels == 1 || picture.channels == 3;
      if (is_opaque) picture.coding = PictureCoding::kJpeg2000;
    } else if (box.kind != kSignature && box.kind != kFileType && box.kind != kHeader) {
      continue;
    }
    picture.data.insert(picture.data.end(), box.bytes.begin(), box.bytes.end());
  }
  return picture;
}

PixPointer ReadJpeg2000(PictureSource& source, Colours colours, int32_t times_smaller) {
  const StatedSize size = SizeOfJpeg2000(source);
  // Leptonica doesn't ask whether there is room for what was decoded.
  const int32_t bits = times_smaller > 1 ? *size.least_bits : size.bits;
  Checked(pixCreateNoInit(size.width, size.height * bits / 32 + 1, 32));
  if (times_smaller == 1) return ReadWhole(source, colours, times_smaller);
  const std::span<const uint8_t> content = source.Content();
  return PixPointer(pixReadMemJp2k(content.data(), content.size(),
                                   static_cast<l_uint32>(times_smaller), nullptr, 0, 0));
}

}  // namespace dorvane
