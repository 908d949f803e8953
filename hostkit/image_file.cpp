#include "hostkit/image_file.h"

#include <leptonica/allheaders.h>
#include <sys/stat.h>
#include <tiffio.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <stdexcept>
#include <utility>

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

constexpr char kTooLarge[] = "needs more memory than there is";

[[noreturn]] void Fail(const std::string& path, const std::string& reason) {
  throw std::runtime_error(path + " " + reason);
}

std::vector<uint8_t> ReadFile(const std::string& path) try {
  struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  const std::unique_ptr<std::FILE, CloseFile> file(fopenU8(path.c_str(), "rb"));
  std::vector<uint8_t> content;
  if (file) {
    size_t length = 0, read = 0;
    do {
      length += read;
      content.resize(std::max<size_t>(length * 2, 1 << 16));
      read = std::fread(content.data() + length, 1, content.size() - length, file.get());
    } while (read > 0);
    content.resize(length);
  }
  if (!file || std::ferror(file.get())) {
    Fail(path, "cannot be read: " + std::string(std::strerror(errno)));
  }
  if (content.empty()) Fail(path, "is empty");
  return content;
} catch (const std::bad_alloc&) {
  Fail(path, kTooLarge);
}

// A file in memory, as libtiff reads it.
struct MemoryFile {
  std::span<const uint8_t> content;
  toff_t position = 0;

  static tmsize_t Read(thandle_t handle, void* buffer, tmsize_t size) {
    auto* file = static_cast<MemoryFile*>(handle);
    const toff_t length = file->content.size();
    const toff_t count =
        std::min<toff_t>(static_cast<toff_t>(size), length - std::min(file->position, length));
    if (count > 0) std::memcpy(buffer, file->content.data() + file->position, count);
    file->position += count;
    return static_cast<tmsize_t>(count);
  }
  static tmsize_t Write(thandle_t, void*, tmsize_t) { return -1; }
  static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
    auto* file = static_cast<MemoryFile*>(handle);
    const toff_t from = whence == SEEK_CUR ? file->position : whence == SEEK_END ? Size(handle) : 0;
    return file->position = from + offset;
  }
  static int Close(thandle_t) { return 0; }
  static toff_t Size(thandle_t handle) { return static_cast<MemoryFile*>(handle)->content.size(); }
};

// Where the pages of a TIFF begin. Small versions and masks of a page are no pages of their own.
std::vector<size_t> TiffPageOffsets(std::span<const uint8_t> content) {
  std::vector<size_t> offsets;
  MemoryFile file{content};
  // 'm': the library must not ask for the file's memory.
  TIFF* tiff =
      TIFFClientOpen("page", "rm", &file, MemoryFile::Read, MemoryFile::Write, MemoryFile::Seek,
                     MemoryFile::Close, MemoryFile::Size, nullptr, nullptr);
  if (tiff == nullptr) return offsets;
  do {
    uint32_t kind = 0;
    TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &kind);
    if ((kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0) {
      offsets.push_back(TIFFCurrentDirOffset(tiff));
    }
  } while (TIFFReadDirectory(tiff));
  TIFFClose(tiff);
  return offsets;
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

ImageFile::ImageFile(std::string path) : path_(std::move(path)), content_(ReadFile(path_)) {
  const QuietLibraries quiet;
  l_int32 format = IFF_UNKNOWN;
  // Short files would be read beyond their end in search of a format.
  if (content_.size() >= 12) findFileFormatBuffer(content_.data(), &format);
  if (format == IFF_LPDF) Fail(path_, "is a PDF; only images can be read");
  if (format == IFF_UNKNOWN) Fail(path_, "is not an image that can be read");
  if (format == IFF_JP2 && ComponentsDifferInSize(content_)) {
    Fail(path_,
         "is a JPEG 2000 whose colours have fewer pixels than its brightness; "
         "these can't be read");
  }
  is_tiff_ = L_FORMAT_IS_TIFF(format);
  page_offsets_ = is_tiff_ ? TiffPageOffsets(content_) : std::vector<size_t>{0};
  if (page_offsets_.empty()) Fail(path_, "is a damaged image");
}

PixPointer ImageFile::Decode(int32_t number) const {
  if (!is_tiff_) return PixPointer(pixReadMem(content_.data(), content_.size()));
  size_t offset = page_offsets_[static_cast<size_t>(number)];
  return PixPointer(pixReadMemFromMultipageTiff(content_.data(), content_.size(), &offset));
}

PageScan ImageFile::ReadPage(int32_t number) const {
  const std::string page =
      PageCount() == 1 ? path_ : path_ + ", page " + std::to_string(number + 1) + ",";
  const QuietLibraries quiet;
  errno = 0;
  PixPointer picture = Decode(number);
  if (!picture) Fail(page, errno == ENOMEM ? kTooLarge : "is a damaged image");
  try {
    return MakePageScan(std::move(picture));
  } catch (const std::runtime_error& error) {
    Fail(page, error.what());
  } catch (const std::bad_alloc&) {
    Fail(page, kTooLarge);
  }
}

}  // namespace dorvane
