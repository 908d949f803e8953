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
#include <utility>

#include "hostkit/host_api.h"
#include "pictures/grey_jpeg.h"
#include "pictures/grey_png.h"
#include "pictures/jpeg_orientation.h"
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

// What can only be read once, as a pipe, is copied to a file that goes away with the program.
std::FILE* OpenSeekable(const std::string& path) {
  std::FILE* file =
      path == kStandardInput ? fdopen(dup(STDIN_FILENO), "rb") : fopenU8(path.c_str(), "rb");
  if (file == nullptr || std::fseek(file, 0, SEEK_SET) == 0) return file;
  std::FILE* copy = std::tmpfile();
  char block[1 << 14];
  for (size_t read; copy != nullptr && (read = std::fread(block, 1, sizeof(block), file)) > 0;) {
    if (std::fwrite(block, 1, read, copy) == read) continue;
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
  return ReadBytes(file_.get(), SizeOf(file_.get()));
} catch (const std::bad_alloc&) {
  Fail(path_, kTooLarge);
}

std::string ImageFile::NameOf(int32_t number) const {
  return PageCount() == 1 ? path_ : path_ + ", page " + std::to_string(number + 1) + ",";
}

// Null for a damaged page.
PixPointer ImageFile::Decode(int32_t number, Colours colours) const {
  if (is_tiff_) {
    return ReadTiffPage(file_.get(), directories_[static_cast<size_t>(number)], colours);
  }
  const std::vector<uint8_t> content = Content();
  PixPointer picture;
  if (colours == Colours::kMayBecomeGrey) {
    if (PixPointer grey = GreyOfPng(content)) return grey;
    picture = GreyOfJpeg(content);
  }
  if (!picture) picture.reset(pixReadMem(content.data(), content.size()));
  if (picture == nullptr || pixGetInputFormat(picture.get()) != IFF_JFIF_JPEG) return picture;
  return TurnedUpright(std::move(picture), JpegOrientation(content));
}

PixPointer ImageFile::ReadPicture(int32_t number) const {
  const QuietLibraries quiet;
  PixPointer picture = Decode(number, Colours::kKeep);
  if (!picture) Fail(NameOf(number), "is a damaged image");
  return picture;
}

PageScan ImageFile::ReadPage(int32_t number, PixPointer* overview) const try {
  const std::string page = NameOf(number);
  const QuietLibraries quiet;
  errno = 0;
  PixPointer picture = Decode(number, Colours::kMayBecomeGrey);
  if (!picture) Fail(page, errno == ENOMEM ? kTooLarge : "is a damaged image");
  try {
    return MakePageScan(std::move(picture), overview);
  } catch (const std::runtime_error& error) {
    Fail(page, error.what());
  }
} catch (const std::bad_alloc&) {
  Fail(NameOf(number), kTooLarge);
}

}  // namespace dorvane
