#include "pictures/tiff_pages.h"

#include <leptonica/allheaders.h>
#include <tiffio.h>

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <span>
#include <string_view>
#include <utility>

#include "pictures/grey_rows.h"
#include "pictures/jpeg_orientation.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

using std::string_view_literals::operator""sv;

// A file as libtiff reads it, whose first page is any that is wanted: libtiff finds another one
// only by looking at all those before it.
class TiffFile {
 public:
  explicit TiffFile(std::FILE* file, uint64_t page = 0) : file_(file), start_(ReadBytes(file, 16)) {
    if (page != 0) BeginWith(page);
    std::rewind(file);
    TIFFOpenOptions* const options = TIFFOpenOptionsAlloc();
    TIFFOpenOptionsSetErrorHandlerExtR(options, OnError, this);
    TIFFOpenOptionsSetWarningHandlerExtR(options, OnWarning, this);
    // 'm': the library must not ask for the file's memory.
    tiff_ = TIFFClientOpenExt("page", "rm", this, Read, Write, Seek, Close, Size, nullptr, nullptr,
                              options);
    TIFFOpenOptionsFree(options);
    is_damaged_ = false;  // as far as its pixels go
  }
  ~TiffFile() {
    if (tiff_ != nullptr) TIFFClose(tiff_);
  }
  TiffFile(const TiffFile&) = delete;
  TiffFile& operator=(const TiffFile&) = delete;

  TIFF* get() const { return tiff_; }             // null when nothing of the page can be read
  bool IsDamaged() const { return is_damaged_; }  // some of the pixels that were read

 private:
  // The file begins with its byte order, a 42, or a 43 where places take 8 bytes, and the place of
  // the first page.
  void BeginWith(uint64_t page) {
    start_.resize(16);
    const bool is_low_first = start_[0] == 'I';
    const size_t size = start_[is_low_first ? 2 : 3] == 43 ? 8 : 4;
    for (size_t i = 0; i < size; ++i, page >>= 8) {
      start_[is_low_first ? size + i : 2 * size - 1 - i] = static_cast<uint8_t>(page);
    }
  }

  // Damaged faxes and JPEGs are decoded as if all were well, but for what is said of them here.
  // Each line of an older fax begins anew, and few were sent without a fault.
  static int OnError(TIFF*, void* file, const char* decoder, const char*, va_list) {
    if (!std::string_view(decoder).starts_with("Fax3")) Of(file).is_damaged_ = true;
    return 1;
  }
  static int OnWarning(TIFF*, void* file, const char* decoder, const char* format, va_list values) {
    constexpr const char* kOfPixels[] = {"premature end of data", "bad Huffman code",
                                         "extraneous bytes before marker 0xd9"};  // their end
    std::array<char, 256> text;
    std::vsnprintf(text.data(), text.size(), format, values);
    const bool is_of_jpeg = std::ranges::any_of(
        kOfPixels, [&](const char* part) { return std::strstr(text.data(), part) != nullptr; });
    if (is_of_jpeg || decoder == "Fax4Decode"sv) Of(file).is_damaged_ = true;
    return 1;
  }

  static tmsize_t Read(thandle_t handle, void* buffer, tmsize_t size) {
    const TiffFile& file = Of(handle);
    auto* const bytes = static_cast<uint8_t*>(buffer);
    const auto place = static_cast<size_t>(ftello(file.file_));
    const size_t read = std::fread(bytes, 1, static_cast<size_t>(size), file.file_);
    for (size_t i = place; i < std::min(place + read, file.start_.size()); ++i) {
      bytes[i - place] = file.start_[i];
    }
    return static_cast<tmsize_t>(read);
  }
  static tmsize_t Write(thandle_t, void*, tmsize_t) { return -1; }
  static toff_t Seek(thandle_t handle, toff_t offset, int whence) {
    std::FILE* const file = Of(handle).file_;
    const bool found = fseeko(file, static_cast<off_t>(offset), whence) == 0;
    return found ? static_cast<toff_t>(ftello(file)) : static_cast<toff_t>(-1);
  }
  static int Close(thandle_t) { return 0; }
  static toff_t Size(thandle_t handle) { return SizeOf(Of(handle).file_); }

  static TiffFile& Of(thandle_t handle) { return *static_cast<TiffFile*>(handle); }

  std::FILE* file_;
  std::vector<uint8_t> start_;  // of the file, as libtiff shall see it
  TIFF* tiff_;
  bool is_damaged_ = false;
};

uint16_t Field(TIFF* tiff, uint32_t tag) {
  uint16_t value = 0;
  TIFFGetFieldDefaulted(tiff, tag, &value);
  return value;
}

uint32_t Width(TIFF* tiff) {
  uint32_t width = 0;
  TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width);
  return width;
}
uint32_t Height(TIFF* tiff) {
  uint32_t height = 0;
  TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height);
  return height;
}

bool HasPlainRows(TIFF* tiff) {
  return Field(tiff, TIFFTAG_BITSPERSAMPLE) == 8 &&
         Field(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_CONTIG && !TIFFIsTiled(tiff) &&
         Field(tiff, TIFFTAG_ORIENTATION) == ORIENTATION_TOPLEFT &&
         TIFFScanlineSize64(tiff) == uint64_t{Field(tiff, TIFFTAG_SAMPLESPERPIXEL)} * Width(tiff);
}

bool HasRowsOfGreys(TIFF* tiff) {
  return Field(tiff, TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_MINISBLACK &&
         Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 1 && HasPlainRows(tiff);
}

// Whether its rows can be had as they are shown: red, green and blue in turn.
bool HasRowsOfColours(TIFF* tiff) {
  const uint16_t colours = Field(tiff, TIFFTAG_PHOTOMETRIC);
  if (colours == PHOTOMETRIC_YCBCR && Field(tiff, TIFFTAG_COMPRESSION) == COMPRESSION_JPEG) {
    TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
  } else if (colours != PHOTOMETRIC_RGB) {
    return false;
  }
  return Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 3 && HasPlainRows(tiff);
}

// What is transparent shows white paper. The library multiplies colours by their opacity where the
// file doesn't, but not greys, nor what has no name in the file.
void PutOnWhitePaper(TIFF* tiff, std::span<uint32_t> colours) {
  constexpr uint16_t kGrey = 2, kColour = 4;  // samples
  const uint16_t samples = Field(tiff, TIFFTAG_SAMPLESPERPIXEL);
  if (samples != kGrey && samples != kColour) return;
  uint16_t count = 0, *kinds = nullptr;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds);
  const int kind = count > 0 ? kinds[0] : EXTRASAMPLE_UNSPECIFIED;
  const bool is_multiplied =
      kind == EXTRASAMPLE_ASSOCALPHA || (kind == EXTRASAMPLE_UNASSALPHA && samples == kColour);
  for (uint32_t& pixel : colours) {
    const uint32_t opacity = TIFFGetA(pixel);
    const auto shown = [=](uint32_t colour) {
      return is_multiplied ? std::min<uint32_t>(colour + UINT8_MAX - opacity, UINT8_MAX)
                           : OnPaper(UINT8_MAX, colour, opacity);
    };
    pixel = shown(TIFFGetR(pixel)) | shown(TIFFGetG(pixel)) << 8 | shown(TIFFGetB(pixel)) << 16;
  }
}

int32_t DotsPerInch(TIFF* tiff, uint32_t tag) {
  constexpr float kMost = 1e6;  // and more than any
  float resolution = 0;
  if (!TIFFGetField(tiff, tag, &resolution) || !(resolution > 0 && resolution < kMost)) return 0;
  const bool is_metric = Field(tiff, TIFFTAG_RESOLUTIONUNIT) == RESUNIT_CENTIMETER;
  return static_cast<int32_t>(is_metric ? 2.54 * resolution + 0.5 : resolution);
}

void TakeResolution(TIFF* tiff, Pix* picture) {
  pixSetResolution(picture, DotsPerInch(tiff, TIFFTAG_XRESOLUTION),
                   DotsPerInch(tiff, TIFFTAG_YRESOLUTION));
}

// What is damaged becomes white; false when nothing else is there.
bool ReadRow(TIFF* tiff, uint32_t y, std::span<uint8_t> row, uint8_t white) {
  if (TIFFReadScanline(tiff, row.data(), y, 0) >= 0) return true;
  std::ranges::fill(row, white);
  return false;
}

// Of greys or colours. Null when all are damaged.
PixPointer GreyOfRows(TIFF* tiff, int32_t times_smaller) {
  const uint32_t width = Width(tiff), height = Height(tiff);
  GreyRows rows(static_cast<int32_t>(width), static_cast<int32_t>(height), times_smaller);
  TakeResolution(tiff, rows.picture());
  const bool has_colours = Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 3;
  std::vector<uint8_t> colours(has_colours ? size_t{3} * width : 0);
  bool is_there = false;
  for (uint32_t y = 0; y < height; ++y) {
    uint8_t* const greys = rows.Next();
    is_there |=
        ReadRow(tiff, y, has_colours ? std::span(colours) : std::span(greys, width), UINT8_MAX);
    if (has_colours) SetGreys(colours.data(), width, greys);
    rows.Take();
  }
  return is_there ? rows.Picture() : nullptr;
}

// Those that are decoded at a time.
uint32_t RowsOfBlock(TIFF* tiff) {
  uint32_t rows = 0;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_ROWSPERSTRIP, &rows);
  if (TIFFIsTiled(tiff)) TIFFGetField(tiff, TIFFTAG_TILELENGTH, &rows);
  return std::clamp(rows, 1U, std::max(Height(tiff), 1U));
}

// Of pixels however they are stored. Null when they are damaged.
PixPointer GreyOfBlocks(TIFF* tiff, int32_t times_smaller) {
  const uint32_t width = Width(tiff), height = Height(tiff), at_once = RowsOfBlock(tiff);
  GreyRows rows(static_cast<int32_t>(width), static_cast<int32_t>(height), times_smaller);
  std::array<char, 1024> problem;
  TIFFRGBAImage image;
  std::vector<uint32_t> colours(size_t{width} * at_once);
  if (!TIFFRGBAImageBegin(&image, tiff, 0, problem.data())) return nullptr;
  TakeResolution(tiff, rows.picture());
  image.req_orientation = image.orientation;
  bool is_sound = true;
  for (uint32_t top = 0; is_sound && top < height; top += at_once) {
    const uint32_t count = std::min(at_once, height - top);
    image.row_offset = static_cast<int>(top);
    is_sound = TIFFRGBAImageGet(&image, colours.data(), width, count);
    PutOnWhitePaper(tiff, colours);
    for (size_t y = 0; y < count; ++y) {
      std::transform(&colours[y * width], &colours[y * width] + width, rows.Next(),
                     [](uint32_t colour) {
                       return Brightness(TIFFGetR(colour), TIFFGetG(colour), TIFFGetB(colour));
                     });
      rows.Take();
    }
  }
  TIFFRGBAImageEnd(&image);
  return is_sound ? TurnedUpright(rows.Picture(), image.orientation) : nullptr;
}

// However they are stored. Null when they are damaged.
PixPointer ReadColours(TIFF* tiff) {
  PixPointer picture(
      pixCreateNoInit(static_cast<int32_t>(Width(tiff)), static_cast<int32_t>(Height(tiff)), 32));
  if (!picture) return nullptr;
  TakeResolution(tiff, picture.get());
  const uint16_t orientation = Field(tiff, TIFFTAG_ORIENTATION);
  if (!TIFFReadRGBAImageOriented(tiff, Width(tiff), Height(tiff), pixGetData(picture.get()),
                                 orientation, 0)) {
    return nullptr;
  }
  PutOnWhitePaper(tiff, {pixGetData(picture.get()), size_t{Width(tiff)} * Height(tiff)});
  TurnFromPlain(picture.get());
  return TurnedUpright(std::move(picture), orientation);
}

// The colours that the numbers of a picture stand for.
PixPointer WithColours(TIFF* tiff, PixPointer numbers) {
  uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
  const l_int32 bits = pixGetDepth(numbers.get());
  if (bits > 8 || !TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) return nullptr;
  PixColormap* const colours = pixcmapCreate(bits);
  for (int i = 0; i < 1 << bits; ++i) {
    pixcmapAddColor(colours, red[i] >> 8, green[i] >> 8, blue[i] >> 8);
  }
  pixSetColormap(numbers.get(), colours);
  if (bits > 1) return numbers;
  return PixPointer(pixRemoveColormap(numbers.get(), REMOVE_CMAP_BASED_ON_SRC));
}

// One number a pixel, as it's stored: ink, a grey, or which of a list of colours. Null when all are
// damaged. Of an older fax, lines with a fault are left out, so that others are missing at its end.
PixPointer ReadNumbers(TIFF* tiff, PictureSource& source) {
  constexpr int32_t kUsual = 20;  // one line in so many
  const uint16_t bits = Field(tiff, TIFFTAG_BITSPERSAMPLE);
  const auto width = static_cast<int32_t>(Width(tiff)), height = static_cast<int32_t>(Height(tiff));
  PixPointer picture(pixCreate(width, height, bits));
  if (!picture) return nullptr;
  TakeResolution(tiff, picture.get());
  std::vector<uint8_t> row(static_cast<size_t>(TIFFScanlineSize(tiff)));
  if (row.size() > size_t{4} * static_cast<size_t>(pixGetWpl(picture.get()))) return nullptr;
  uint16_t photometric = bits == 1 ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK;
  TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric);
  const uint8_t white = photometric == PHOTOMETRIC_MINISWHITE ? 0 : UINT8_MAX;
  int32_t missing = 0;
  for (int32_t y = 0; y < height; ++y) {
    missing += !ReadRow(tiff, static_cast<uint32_t>(y), row, white);
    std::copy(row.begin(), row.end(), PlainRow(picture.get(), y));
  }
  if (missing == height) return nullptr;
  if (kUsual * missing > height) source.NoteDamage();
  if (bits == 16) {
    pixEndianTwoByteSwap(picture.get());
  } else {
    TurnFromPlain(picture.get());
  }
  if (photometric == PHOTOMETRIC_PALETTE) {
    picture = WithColours(tiff, std::move(picture));
  } else if ((photometric == PHOTOMETRIC_MINISBLACK) == (bits == 1)) {
    pixInvert(picture.get(), picture.get());
  }
  return TurnedUpright(std::move(picture), Field(tiff, TIFFTAG_ORIENTATION));
}

// The data of a page, as others can take them over. None where it isn't stored in strips.
std::vector<std::vector<uint8_t>> StripsOf(TIFF* tiff) {
  std::vector<std::vector<uint8_t>> strips;
  const bool has_strips =
      !TIFFIsTiled(tiff) && Field(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_CONTIG;
  uint64_t left = TIFFGetSizeProc(tiff)(TIFFClientdata(tiff));
  for (uint32_t i = 0; has_strips && i < TIFFNumberOfStrips(tiff); ++i) {
    const uint64_t size = TIFFRawStripSize64(tiff, i);
    if (size > left) return {};
    left -= size;
    std::vector<uint8_t>& strip = strips.emplace_back(static_cast<size_t>(size));
    const tmsize_t read = TIFFReadRawStrip(tiff, i, strip.data(), std::ssize(strip));
    strip.resize(static_cast<size_t>(std::max<tmsize_t>(read, 0)));
  }
  return strips;
}

StoredPicture StoredFax(TIFF* tiff) {
  if (Field(tiff, TIFFTAG_FILLORDER) != FILLORDER_MSB2LSB || TIFFNumberOfStrips(tiff) != 1) {
    return {};
  }
  std::vector<std::vector<uint8_t>> strips = StripsOf(tiff);
  if (strips.empty()) return {};
  return {.coding = PictureCoding::kFax,
          .width = static_cast<int32_t>(Width(tiff)),
          .height = static_cast<int32_t>(Height(tiff)),
          .bits = 1,
          .channels = 1,
          .data = std::move(strips.front()),
          .is_negative = Field(tiff, TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_MINISBLACK};
}

// Its tables may stand elsewhere, as a JPEG without pixels. Whether its first channel is a
// brightness only the TIFF tells, and not all readers of a PDF guess that well.
StoredPicture StoredJpegOf(TIFF* tiff) {
  constexpr size_t kMarker = 2;  // bytes, at the beginning and the end of both
  std::vector<uint8_t> jpeg = JoinedJpeg(StripsOf(tiff), static_cast<int32_t>(Height(tiff)));
  if (jpeg.size() <= kMarker) return {};
  uint32_t size = 0;
  const uint8_t* tables = nullptr;
  if (TIFFGetField(tiff, TIFFTAG_JPEGTABLES, &size, &tables) && size > 2 * kMarker) {
    jpeg.insert(jpeg.begin() + kMarker, tables + kMarker, tables + size - kMarker);
  }
  const uint16_t colours = Field(tiff, TIFFTAG_PHOTOMETRIC);
  const uint8_t has_brightness = colours == PHOTOMETRIC_YCBCR;
  jpeg.insert(jpeg.begin() + kMarker,
              {0xFF, 0xEE, 0, 14, 'A', 'd', 'o', 'b', 'e', 0, 100, 0, 0, 0, 0, has_brightness});
  StoredPicture picture = StoredJpeg(jpeg);
  if (picture.channels > 3 || colours == PHOTOMETRIC_MINISWHITE) {
    picture.coding = PictureCoding::kOther;
  }
  return picture;
}

}  // namespace

std::vector<uint64_t> TiffPages(std::FILE* file) {
  std::vector<uint64_t> pages;
  const TiffFile opened(file);
  TIFF* const tiff = opened.get();
  if (tiff == nullptr) return pages;
  for (;;) {
    uint32_t kind = 0;
    TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &kind);
    if ((kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0) {
      pages.push_back(TIFFCurrentDirOffset(tiff));
    }
    if (TIFFLastDirectory(tiff)) break;
    if (!TIFFReadDirectory(tiff)) {
      pages.push_back(SizeOf(file));  // where there is nothing
      break;
    }
  }
  return pages;
}

StatedSize SizeOfTiffPage(PictureSource& source) {
  const TiffFile opened(source.file(), source.place());
  TIFF* const tiff = opened.get();
  if (tiff == nullptr) return {};
  constexpr uint32_t kMostStored = 1 << 16;
  const uint32_t samples = Field(tiff, TIFFTAG_SAMPLESPERPIXEL);
  const auto stored =
      static_cast<int32_t>(std::min(samples * Field(tiff, TIFFTAG_BITSPERSAMPLE), kMostStored));
  StatedSize size = {.width = static_cast<int32_t>(Width(tiff)),
                     .height = static_cast<int32_t>(Height(tiff)),
                     .has_grey_rows = HasRowsOfColours(tiff) || HasRowsOfGreys(tiff),
                     .bits = samples > 1 || TIFFIsTiled(tiff) ? 32 + 8 : stored};
  const int64_t of_block = int64_t{stored + 32} * RowsOfBlock(tiff);
  size.least_bits =
      size.has_grey_rows ? 0 : static_cast<int32_t>(of_block / std::max(size.height, 1)) + 1;
  return size;
}

StoredPicture StoredTiffPage(PictureSource& source) {
  const TiffFile opened(source.file(), source.place());
  TIFF* const tiff = opened.get();
  if (tiff == nullptr) return {};
  const uint16_t compression = Field(tiff, TIFFTAG_COMPRESSION);
  StoredPicture picture;
  if (compression == COMPRESSION_JPEG) picture = StoredJpegOf(tiff);
  if (compression == COMPRESSION_CCITTFAX4) picture = StoredFax(tiff);
  if (picture.data.empty()) picture.coding = PictureCoding::kOther;
  picture.orientation = std::clamp<int>(Field(tiff, TIFFTAG_ORIENTATION), 1, 8);
  uint32_t size = 0;
  const uint8_t* profile = nullptr;
  if (TIFFGetField(tiff, TIFFTAG_ICCPROFILE, &size, &profile)) {
    picture.profile = {profile, profile + size};
  }
  return picture;
}

PixPointer ReadTiffPage(PictureSource& source, Colours colours, int32_t times_smaller) {
  const TiffFile opened(source.file(), source.place());
  TIFF* const tiff = opened.get();
  if (tiff == nullptr) return nullptr;
  const bool has_colours = HasRowsOfColours(tiff);
  const bool has_grey_rows = has_colours || HasRowsOfGreys(tiff);
  PixPointer picture;
  if (times_smaller > 1) {
    picture = has_grey_rows ? GreyOfRows(tiff, times_smaller) : GreyOfBlocks(tiff, times_smaller);
  } else if (colours == Colours::kMayBecomeGrey && has_colours) {
    picture = GreyOfRows(tiff, 1);
  } else {
    const bool is_plain = Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 1 && !TIFFIsTiled(tiff);
    picture = is_plain ? ReadNumbers(tiff, source) : ReadColours(tiff);
  }
  if (opened.IsDamaged()) source.NoteDamage();
  return picture;
}

}  // namespace dorvane
