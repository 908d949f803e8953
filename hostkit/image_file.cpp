#include "hostkit/image_file.h"

#include <leptonica/allheaders.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <exception>
#include <new>
#include <span>
#include <stdexcept>
#include <utility>

#include "hostkit/host_api.h"
#include "pagescan/page_resolution.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// The libraries that decode images print to `stderr` by themselves. What the user needs to know
// comes from here, once, so they get a file that nobody reads. No exception may leave while it's
// there: of those that nobody catches the program's end tells on `stderr`.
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

std::FILE* Open(const std::string& path) {
  return path == kStandardInput ? fdopen(dup(STDIN_FILENO), "rb") : fopenU8(path.c_str(), "rb");
}

constexpr int32_t kMostTimes = 8;  // smaller; so much JPEGs can become while they're decoded

// A page of A3 at 600 dpi is read as it is. More than the most for what can't be read at all.
int32_t TimesTooLarge(const StatedSize& size, Colours colours, size_t file_bytes) {
  constexpr int64_t kMostGreys = 72'000'000, kMostColours = 40'000'000;
  constexpr int32_t kInk = 2;  // see SmallerIfInk()
  const bool becomes_grey = colours == Colours::kMayBecomeGrey;
  const int64_t pixels = int64_t{size.width} * size.height;
  const auto fits = [&](int32_t times) {
    if (times > 1 && !size.least_bits) return false;
    const int64_t smaller = pixels / (times * times);
    const bool is_whole = times == 1 && !(becomes_grey && size.has_grey_rows);
    const int64_t room =
        is_whole ? pixels * size.bits / 8 : pixels * *size.least_bits / 8 + smaller;
    return static_cast<int64_t>(file_bytes) + room <= kMostPictureBytes &&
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

PixPointer Turned(PixPointer picture, int32_t quarters) {
  return picture && quarters != 0 ? Checked(pixRotateOrth(picture.get(), quarters))
                                  : std::move(picture);
}

// The scan was made from a picture of this size after it was turned.
void PlaceInUnturned(int32_t width, int32_t height, PageScan* scan) {
  const bool lies = scan->quarters % 2 != 0;
  const int32_t turned_width = lies ? height : width, turned_height = lies ? width : height;
  const double right = width, bottom = height;
  PictureCorners corners = {{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}};
  std::ranges::rotate(corners, corners.end() - scan->quarters);
  PlaceInFile place = scan->place.value_or(PlaceInFile{{}, turned_width, turned_height});
  place.to_file = place.to_file.Then(PictureMap::OfCorners(turned_width, turned_height, corners));
  place.width = width;
  place.height = height;
  scan->place = place;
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

ImageFile::ImageFile(std::string path) : path_(std::move(path)), file_(Open(path_)) {
  if (path_ == kStandardInput) path_ = "standard input";
  if (file_ && std::fseek(file_.get(), 0, SEEK_SET) != 0) file_ = CopyOfStream(file_.get(), path_);
  const std::vector<uint8_t> start =
      file_ ? ReadBytes(file_.get(), kLongestStart) : std::vector<uint8_t>();
  if (!file_ || std::ferror(file_.get())) {
    Fail(path_, "cannot be read: " + std::string(std::strerror(errno)));
  }
  if (start.empty()) Fail(path_, "is empty");
  format_ = FormatOf(start);
  if (format_ == nullptr) Fail(path_, "is not an image that can be read");
  if (format_->refusal != nullptr) Fail(path_, format_->refusal);
  if (format_->pages != nullptr) {
    const QuietLibraries quiet;
    pages_ = format_->pages(file_.get());
  } else {
    pages_ = {0};
  }
  if (pages_.empty()) Fail(path_, "is a damaged image");
}

// What can only be read once, as a pipe, is copied to a file that goes away with the program. It
// may never end, so no more is taken than its pictures say that they have, or than one can have,
// and of others only the beginning. Null when reading or writing fails.
ImageFile::FilePointer ImageFile::CopyOfStream(std::FILE* stream, const std::string& name) {
  FilePointer copy(std::tmpfile());
  std::vector<uint8_t> block(1 << 14);
  const PictureFormat* format = nullptr;
  constexpr uint64_t kMostTold = uint64_t{1} << 32;
  uint64_t told = 0;  // where the pictures end that say so
  for (uint64_t size = 0, read; copy != nullptr; size += read) {
    std::fseek(copy.get(), 0, SEEK_END);
    read = std::fread(block.data(), 1, block.size(), stream);
    if (std::ferror(stream) || std::fwrite(block.data(), 1, read, copy.get()) < read)
      return nullptr;
    if (size == 0) format = FormatOf(std::span(block).first(read));
    if (read < block.size() || format == nullptr || format->refusal != nullptr) break;
    while (format->end != nullptr && size + read >= told + kMostHeader) {
      const uint64_t end = format->end(copy.get(), told);
      if (end == 0 && told > 0) return copy;  // no other picture follows
      if (end == 0) break;
      told = end;
    }
    if (told > 0 ? told > kMostTold : size > format->most_bytes) {
      Fail(name, "is too large a file to be read");
    }
  }
  return copy;
}

std::string ImageFile::NameOf(int32_t number) const {
  return PageCount() == 1 ? path_ : path_ + ", page " + std::to_string(number + 1) + ",";
}

PictureSource ImageFile::SourceOf(int32_t number) const {
  const auto page = static_cast<size_t>(number);
  const uint64_t next = page + 1 < pages_.size() ? pages_[page + 1] : UINT64_MAX;
  return PictureSource(file_.get(), pages_[page], next);
}

ImageFile::Picture ImageFile::Decode(PictureSource& source, Colours colours) const {
  const StatedSize size = format_->size(source);
  const int32_t times = TimesTooLarge(size, colours, source.BytesInMemory());
  const auto is_side = [](int32_t side) {
    return side >= 0 && side <= kMostTimes * kLongestPageSide;
  };
  if (!is_side(size.width) || !is_side(size.height) || times > kMostTimes) {
    throw std::runtime_error("can't be read at its size of " + std::to_string(size.width) + " x " +
                             std::to_string(size.height) +
                             " pixels: its kind of file has to be decoded as a whole");
  }
  if (times > 1) colours = Colours::kMayBecomeGrey;
  errno = 0;
  Picture picture = {nullptr, times};
  const bool is_whole = SizeOf(file_.get()) >= size.end;
  if (is_whole) picture.pixels = format_->read(source, colours, times);
  if (!picture.pixels) throw std::runtime_error(errno == ENOMEM ? kTooLarge : "is a damaged image");
  return SmallerIfInk(std::move(picture));
}

template <class Read>
auto ImageFile::OfPage(int32_t number, Read read) const try {
  const QuietLibraries quiet;
  return read();
} catch (const std::bad_alloc&) {
  Fail(NameOf(number), kTooLarge);
} catch (const std::runtime_error& error) {
  Fail(NameOf(number), error.what());
}

ImageFile::Picture ImageFile::ReadPicture(int32_t number) const {
  return OfPage(number, [&] {
    PictureSource source = SourceOf(number);
    return Decode(source, Colours::kKeep);
  });
}

StoredPicture ImageFile::ReadStored(int32_t number) const {
  return OfPage(number, [&] {
    PictureSource source = SourceOf(number);
    return format_->stored != nullptr ? format_->stored(source) : StoredPicture();
  });
}

// The page can do without them.
PixPointer ImageFile::ReadColoursOf(PictureSource& source, int32_t width, int32_t height) const
    try {
  const Colours kind = source.IsGrey() ? Colours::kMayBecomeGrey : Colours::kKeep;
  PixPointer colours = OnWhitePaper(Decode(source, kind).pixels);
  if (pixGetColormap(colours.get()) != nullptr) colours = Checked(pixConvertTo32(colours.get()));
  const bool is_same = pixGetWidth(colours.get()) == width && pixGetHeight(colours.get()) == height;
  const bool is_plain = pixGetDepth(colours.get()) == 8 || pixGetDepth(colours.get()) == 32;
  return is_same && is_plain ? std::move(colours) : nullptr;
} catch (const std::exception&) {
  return nullptr;
}

PageScan ImageFile::ReadPage(int32_t number, PixPointer* overview,
                             PageNotUpright not_upright) const {
  PageScan scan = ReadTurned(number, 0, overview, not_upright);
  if (not_upright == PageNotUpright::kStays || scan.has_rows.value_or(true)) return scan;
  scan = {};  // which takes room
  return ReadTurned(number, 1, nullptr, not_upright);
}

PageScan ImageFile::ReadTurned(int32_t number, int32_t quarters, PixPointer* overview,
                               PageNotUpright not_upright) const {
  return OfPage(number, [&] {
    PictureSource source = SourceOf(number);
    auto [picture, times_smaller] = Decode(source, Colours::kMayBecomeGrey);
    RefuseLongSides(picture.get(), times_smaller);
    pixSetResolution(picture.get(), pixGetXRes(picture.get()) / times_smaller,
                     pixGetYRes(picture.get()) / times_smaller);
    const int32_t width = pixGetWidth(picture.get()), height = pixGetHeight(picture.get());
    constexpr int64_t kMostCopied = 18'000'000;  // pixels in colour, of which some copies are made
    const bool can_copy = times_smaller == 1 && int64_t{width} * height <= kMostCopied;
    const auto read_colours = [&]() -> PixPointer {
      return can_copy ? Turned(ReadColoursOf(source, width, height), quarters) : nullptr;
    };
    PageScan scan =
        MakePageScan(Turned(std::move(picture), quarters), overview, read_colours, not_upright);
    scan.quarters += quarters;
    scan.is_damaged = source.IsDamaged();
    if (scan.quarters != 0) PlaceInUnturned(width, height, &scan);
    if (times_smaller == 1) return scan;
    PlaceInLargerFile(width, height, times_smaller, &scan);
    if (overview != nullptr && *overview) {  // its places are told by those in the file
      const auto times = static_cast<float>(times_smaller);
      *overview = Checked(pixScale(overview->get(), times, times));
    }
    return scan;
  });
}

}  // namespace dorvane
