#include "hostkit/image_file.h"

#include <leptonica/allheaders.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "hostkit/host_api.h"
#include "pagescan/page_resolution.h"
#include "pictures/grey_jpeg.h"
#include "pictures/grey_png.h"
#include "pictures/jpeg_orientation.h"
#include "pictures/plain_pixels.h"
#include "pictures/small_webp.h"
#include "pictures/stated_size.h"
#include "pictures/tiff_pages.h"

namespace dorvane {
namespace {

// The libraries that decode images print to `stderr` by themselves. What the user needs to know
// comes from here, once, so they get a file that nobody reads.
class QuietLibraries {
 public:
  QuietLibraries() : nowhere_(std::fopen("/dev/null", "w")) {
    if (nowhere_ != nullptr) std::swap(stderr, nowhere_);
  }
  QuietLibraries(const QuietLibraries&) = delete;
  QuietLibraries& operator=(const QuietLibraries&) = delete;
  ~QuietLibraries() {
    if (nowhere_ == nullptr) return;
    std::swap(stderr, nowhere_);
    std::fclose(nowhere_);
  }

 private:
  std::FILE* nowhere_;
};

constexpr char kStandardInput[] = "-";
constexpr char kTooLarge[] = "needs more memory than there is";

[[noreturn]] void Fail(const std::string& path, const std::string& reason) {
  throw std::runtime_error(path + " " + reason);
}

// What can only be read once, as a pipe, is copied to a file that goes away with the program. Of
// what is no image, its beginning is enough to tell so.
std::FILE* OpenSeekable(const std::string& path) {
  std::FILE* file =
      path == kStandardInput ? fdopen(dup(STDIN_FILENO), "rb") : fopenU8(path.c_str(), "rb");
  if (file == nullptr || std::fseek(file, 0, SEEK_SET) == 0) return file;
  std::FILE* copy = std::tmpfile();
  char block[1 << 14];
  bool is_start = true;
  for (size_t read; copy != nullptr && (read = std::fread(block, 1, sizeof(block), file)) > 0;) {
    if (std::fwrite(block, 1, read, copy) == read) {
      l_int32 format = IFF_UNKNOWN;
      if (std::exchange(is_start, false) && read == sizeof(block)) {
        findFileFormatBuffer(reinterpret_cast<const l_uint8*>(block), &format);
        if (format == IFF_UNKNOWN) break;
      }
      continue;
    }
    std::fclose(copy);
    copy = nullptr;
  }
  std::fclose(file);
  return copy;
}

// From the beginning; fewer bytes than `most` only at the end.
std::vector<uint8_t> ReadBytes(std::FILE* file, size_t most) {
  std::vector<uint8_t> bytes(most);
  std::rewind(file);
  bytes.resize(std::fread(bytes.data(), 1, most, file));
  return bytes;
}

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

// The codestream of a JPEG 2000, which may stand in boxes.
std::span<const uint8_t> Jpeg2000Codestream(std::span<const uint8_t> content) {
  constexpr uint32_t kStart = 0xFF4FFF51, kCodestreamBox = 0x6A703263;
  Jpeg2000Bytes bytes(content);
  if (Jpeg2000Bytes(content).Take(4) == kStart) return content;
  while (!bytes.left().empty()) {
    uint64_t length = bytes.Take(4), header = 8;
    const uint64_t kind = bytes.Take(4);
    if (length == 1) {
      length = bytes.Take(8);
      header = 16;
    }
    if (kind == kCodestreamBox) return bytes.left();
    if (length < header) break;  // the last box
    bytes.Skip(length - header);
  }
  return {};
}

// As which telephones save their photographs.
bool IsHeif(std::span<const uint8_t> start) {
  if (start.size() < 12) return false;
  const std::string_view type(reinterpret_cast<const char*>(start.data()) + 4, 8);
  return type == "ftypheic" || type == "ftypheix" || type == "ftypmif1";
}

// Leptonica reads all components at the size of the first one.
bool ComponentsDifferInSize(std::span<const uint8_t> jpeg2000) {
  constexpr int kToComponentCount = 40;
  Jpeg2000Bytes header(Jpeg2000Codestream(jpeg2000));
  header.Skip(kToComponentCount);
  const uint64_t components = header.Take(2);
  uint64_t first_steps = 0;
  for (uint64_t i = 0; i < components; ++i) {
    header.Skip(1);  // its depth
    const uint64_t steps = header.Take(2);
    if (i == 0) first_steps = steps;
    if (steps != first_steps) return true;
  }
  return false;
}

// How much memory a picture may take while it's decoded, and its file before that.
constexpr int64_t kMostBytes = 257'000'000;

constexpr int32_t kMostTimes = 8;  // smaller; so much JPEGs can become while they're decoded

// A page of A3 at 600 dpi is read as it is. More than the most for what can't be read at all.
int32_t TimesTooLarge(const StatedSize& size, Colours colours, size_t file_bytes) {
  constexpr int64_t kMostGreys = 72'000'000, kMostColours = 40'000'000;
  constexpr int32_t kInk = 2;  // see SmallerIfInk()
  const bool becomes_grey = colours == Colours::kMayBecomeGrey;
  const int64_t pixels = int64_t{size.width} * size.height;
  const auto fits = [&](int32_t times) {
    const int64_t smaller = pixels / (times * times);
    const bool is_whole = times == 1 && !(becomes_grey && size.has_grey_rows);
    const int64_t room = is_whole ? pixels * size.bits / 8 : pixels * size.least_bits / 8 + smaller;
    return static_cast<int64_t>(file_bytes) + room <= kMostBytes &&
           (size.bits <= kInk || smaller <= (becomes_grey ? kMostGreys : kMostColours));
  };
  int32_t times = 1;
  while (times <= kMostTimes && !fits(times)) times *= 2;
  return times;
}

// Ink takes little room until it's looked at.
ImageFile::Picture SmallerIfInk(ImageFile::Picture picture) {
  constexpr int64_t kMostInk = 150'000'000;
  constexpr l_int32 kHalfOfThem = 2;  // of four pixels, that make a black one
  const auto pixels = [&picture]() -> Pix* { return picture.pixels.get(); };
  while (pixels() != nullptr && pixGetDepth(pixels()) == 1 &&
         int64_t{pixGetWidth(pixels())} * pixGetHeight(pixels()) > kMostInk) {
    picture.pixels = Checked(pixReduceRankBinary2(pixels(), kHalfOfThem, nullptr));
    picture.times_smaller *= 2;
  }
  return picture;
}

// The scan was made from a picture of this size, which was smaller than that of the file.
void PlaceInLargerFile(int32_t width, int32_t height, int32_t times, PageScan* scan) {
  PlaceInFile place = scan->place.value_or(PlaceInFile{{}, width, height});
  const double right = 1.0 * times * place.width, bottom = 1.0 * times * place.height;
  place.to_file = place.to_file.Then(PictureMap::OfCorners(
      place.width, place.height, {{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}}));
  place.width *= times;
  place.height *= times;
  scan->place = place;
}

}  // namespace

ImageFile::ImageFile(std::string path) : path_(std::move(path)), file_(OpenSeekable(path_)) {
  constexpr size_t kLongestSignature = 12;
  if (path_ == kStandardInput) path_ = "standard input";
  const QuietLibraries quiet;
  const std::vector<uint8_t> start =
      file_ ? ReadBytes(file_.get(), kLongestSignature) : std::vector<uint8_t>();
  if (!file_ || std::ferror(file_.get())) {
    Fail(path_, "cannot be read: " + std::string(std::strerror(errno)));
  }
  if (start.empty()) Fail(path_, "is empty");
  l_int32 format = IFF_UNKNOWN;
  // Short files would be read beyond their end in search of a format.
  if (start.size() == kLongestSignature) findFileFormatBuffer(start.data(), &format);
  if (format == IFF_LPDF) Fail(path_, "is a PDF; only images can be read");
  if (IsHeif(start)) Fail(path_, "is a HEIC picture; only when saved as a JPEG can it be read");
  if (format == IFF_UNKNOWN) Fail(path_, "is not an image that can be read");
  if (format == IFF_JP2 && ComponentsDifferInSize(Content())) {
    Fail(path_,
         "is a JPEG 2000 whose colours have fewer pixels than its brightness; "
         "these can't be read");
  }
  is_tiff_ = L_FORMAT_IS_TIFF(format);
  directories_ = is_tiff_ ? TiffPages(file_.get()) : std::vector<int32_t>{0};
  if (directories_.empty()) Fail(path_, "is a damaged image");
}

std::vector<uint8_t> ImageFile::Content() const try {
  const auto size = SizeOf(file_.get());
  if (std::cmp_greater(size, kMostBytes)) Fail(path_, "is too large a file to be read");
  return ReadBytes(file_.get(), size);
} catch (const std::bad_alloc&) {
  Fail(path_, kTooLarge);
}

std::string ImageFile::NameOf(int32_t number) const {
  return PageCount() == 1 ? path_ : path_ + ", page " + std::to_string(number + 1) + ",";
}

ImageFile::Picture ImageFile::Decode(int32_t number, Colours colours) const {
  const int32_t image = directories_[static_cast<size_t>(number)];
  StatedSize size = is_tiff_ ? SizeOfTiffPage(file_.get(), image) : SizeOfPlainPixels(file_.get());
  if (SizeOf(file_.get()) < size.least_bytes) return {};
  const bool is_plain = !is_tiff_ && size.has_grey_rows;
  std::vector<uint8_t> content;
  if (!is_tiff_ && !is_plain) {
    content = Content();
    if (size.width == 0) size = StatedSizeOf(content);
  }
  const auto refuse_unless = [&](bool has_room) {
    if (has_room) return;
    Fail(NameOf(number), "can't be read at its size of " + std::to_string(size.width) + " x " +
                             std::to_string(size.height) +
                             " pixels: its kind of file has to be decoded as a whole");
  };
  const auto is_side = [](int32_t side) {
    return side >= 0 && side <= kMostTimes * kLongestPageSide;
  };
  refuse_unless(is_side(size.width) && is_side(size.height));
  const int32_t times = TimesTooLarge(size, colours, content.size());
  refuse_unless(times <= kMostTimes);

  const bool becomes_grey = colours == Colours::kMayBecomeGrey || times > 1;
  if (is_tiff_) return SmallerIfInk({ReadTiffPage(file_.get(), image, colours, times), times});
  if (is_plain && becomes_grey) return {GreyOfPlainPixels(file_.get(), times), times};
  if (is_plain) content = Content();
  PixPointer picture;
  if (becomes_grey) {
    picture = GreyOfPng(content, times);
    if (!picture && times > 1) picture = SmallGreyOfWebp(content, times);
    if (picture) return {std::move(picture), times};
    picture = GreyOfJpeg(content, times);
    if (!picture && times > 1) {  // nothing but a JPEG 2000 is read by this
      picture.reset(pixReadMemJp2k(content.data(), content.size(), static_cast<l_uint32>(times),
                                   nullptr, 0, 0));
    }
  }
  if (!picture) {
    refuse_unless(times == 1);
    picture.reset(pixReadMem(content.data(), content.size()));
  }
  if (picture != nullptr && pixGetInputFormat(picture.get()) == IFF_JFIF_JPEG) {
    picture = TurnedUpright(std::move(picture), JpegOrientation(content));
  }
  return SmallerIfInk({std::move(picture), times});
}

ImageFile::Picture ImageFile::ReadPicture(int32_t number) const {
  const QuietLibraries quiet;
  constexpr int64_t kMostColours = 18'000'000;  // pixels, of which documents make some copies
  Picture picture = Decode(number, Colours::kKeep);
  if (!picture.pixels) Fail(NameOf(number), "is a damaged image");
  while (pixGetDepth(picture.pixels.get()) == 32 &&
         int64_t{pixGetWidth(picture.pixels.get())} * pixGetHeight(picture.pixels.get()) >
             kMostColours) {
    picture.pixels = Checked(pixScaleAreaMap2(picture.pixels.get()));
    picture.times_smaller *= 2;
  }
  return picture;
}

PageScan ImageFile::ReadPage(int32_t number, PixPointer* overview) const try {
  const std::string page = NameOf(number);
  const QuietLibraries quiet;
  errno = 0;
  auto [picture, times_smaller] = Decode(number, Colours::kMayBecomeGrey);
  if (!picture) Fail(page, errno == ENOMEM ? kTooLarge : "is a damaged image");
  const int32_t width = pixGetWidth(picture.get()), height = pixGetHeight(picture.get());
  pixSetResolution(picture.get(), pixGetXRes(picture.get()) / times_smaller,
                   pixGetYRes(picture.get()) / times_smaller);
  try {
    PageScan scan = MakePageScan(std::move(picture), overview);
    if (times_smaller == 1) return scan;
    PlaceInLargerFile(width, height, times_smaller, &scan);
    if (overview != nullptr && *overview) {  // its places are told by those in the file
      const auto times = static_cast<float>(times_smaller);
      *overview = Checked(pixScale(overview->get(), times, times));
    }
    return scan;
  } catch (const std::runtime_error& error) {
    Fail(page, error.what());
  }
} catch (const std::bad_alloc&) {
  Fail(NameOf(number), kTooLarge);
}

}  // namespace dorvane
