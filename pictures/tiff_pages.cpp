#include "pictures/tiff_pages.h"

#include <leptonica/allheaders.h>
#include <tiffio.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <memory>
#include <utility>

#include "pictures/grey_rows.h"
#include "pictures/jpeg_orientation.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// A file as libtiff reads it.
struct TiffSource {
  static tmsize_t Read(thandle_t file, void* buffer, tmsize_t size) {
    return static_cast<tmsize_t>(std::fread(buffer, 1, static_cast<size_t>(size), File(file)));
  }
  static tmsize_t Write(thandle_t, void*, tmsize_t) { return -1; }
  static toff_t Seek(thandle_t file, toff_t offset, int whence) {
    const bool found = fseeko(File(file), static_cast<off_t>(offset), whence) == 0;
    return found ? static_cast<toff_t>(ftello(File(file))) : static_cast<toff_t>(-1);
  }
  static int Close(thandle_t) { return 0; }
  static toff_t Size(thandle_t file) { return SizeOf(File(file)); }

 private:
  static std::FILE* File(thandle_t handle) { return static_cast<std::FILE*>(handle); }
};

using TiffPointer = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

TiffPointer OpenTiff(std::FILE* file) {
  std::rewind(file);
  // 'm': the library must not ask for the file's memory.
  return {TIFFClientOpen("page", "rm", file, TiffSource::Read, TiffSource::Write, TiffSource::Seek,
                         TiffSource::Close, TiffSource::Size, nullptr, nullptr),
          TIFFClose};
}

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

bool HasOpacity(TIFF* tiff) {
  return Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 4 &&
         Field(tiff, TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_RGB;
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

// Of greys or colours. Null when they are damaged.
PixPointer GreyOfRows(TIFF* tiff, int32_t times_smaller) {
  const uint32_t width = Width(tiff), height = Height(tiff);
  GreyRows rows(static_cast<int32_t>(width), static_cast<int32_t>(height), times_smaller);
  if (!rows.HasRoom()) return nullptr;
  TakeResolution(tiff, rows.picture());
  const bool has_colours = Field(tiff, TIFFTAG_SAMPLESPERPIXEL) == 3;
  std::vector<uint8_t> colours(has_colours ? size_t{3} * width : 0);
  for (uint32_t y = 0; y < height; ++y) {
    uint8_t* const greys = rows.Next();
    if (TIFFReadScanline(tiff, has_colours ? colours.data() : greys, y, 0) < 0) return nullptr;
    if (has_colours) SetGreys(colours.data(), width, greys);
    rows.Take();
  }
  return rows.Picture();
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
  if (!rows.HasRoom() || !TIFFRGBAImageBegin(&image, tiff, 1, problem.data())) return nullptr;
  TakeResolution(tiff, rows.picture());
  image.req_orientation = image.orientation;
  bool is_sound = true;
  for (uint32_t top = 0; is_sound && top < height; top += at_once) {
    const uint32_t count = std::min(at_once, height - top);
    image.row_offset = static_cast<int>(top);
    is_sound = TIFFRGBAImageGet(&image, colours.data(), width, count);
    for (size_t y = 0; y < count; ++y) {
      std::transform(
          &colours[y * width], &colours[y * width] + width, rows.Next(), [](uint32_t colour) {
            const uint32_t paper = 255 - TIFFGetA(colour);  // shows through
            return static_cast<uint8_t>(
                Brightness(TIFFGetR(colour), TIFFGetG(colour), TIFFGetB(colour)) + paper);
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
                                 orientation, 1)) {
    return nullptr;
  }
  TurnFromPlain(picture.get());
  pixSetSpp(picture.get(), HasOpacity(tiff) ? 4 : 3);
  return TurnedUpright(std::move(picture), orientation);
}

}  // namespace

std::vector<int32_t> TiffPages(std::FILE* file) {
  std::vector<int32_t> pages;
  const TiffPointer opened = OpenTiff(file);
  TIFF* const tiff = opened.get();
  if (tiff == nullptr) return pages;
  for (int32_t directory = 0;; ++directory) {
    uint32_t kind = 0;
    TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &kind);
    if ((kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0) pages.push_back(directory);
    if (TIFFLastDirectory(tiff)) break;
    if (!TIFFReadDirectory(tiff)) {
      pages.push_back(directory + 1);
      break;
    }
  }
  return pages;
}

StatedSize SizeOfTiffPage(PictureSource& source) {
  const TiffPointer opened = OpenTiff(source.file());
  TIFF* const tiff = opened.get();
  if (tiff == nullptr || !TIFFSetDirectory(tiff, static_cast<tdir_t>(source.image()))) return {};
  constexpr uint32_t kMostStored = 1 << 16;
  const uint32_t samples = Field(tiff, TIFFTAG_SAMPLESPERPIXEL);
  const auto stored =
      static_cast<int32_t>(std::min(samples * Field(tiff, TIFFTAG_BITSPERSAMPLE), kMostStored));
  constexpr int32_t kBlended = 112;  // what is transparent takes some copies of the picture
  StatedSize size = {.width = static_cast<int32_t>(Width(tiff)),
                     .height = static_cast<int32_t>(Height(tiff)),
                     .has_grey_rows = HasRowsOfColours(tiff) || HasRowsOfGreys(tiff),
                     .bits = HasOpacity(tiff)                   ? kBlended
                             : samples > 1 || TIFFIsTiled(tiff) ? 32 + 8
                                                                : stored};
  const int64_t of_block = int64_t{stored + 32} * RowsOfBlock(tiff);
  size.least_bits =
      size.has_grey_rows ? 0 : static_cast<int32_t>(of_block / std::max(size.height, 1)) + 1;
  return size;
}

PixPointer ReadTiffPage(PictureSource& source, Colours colours, int32_t times_smaller) {
  const TiffPointer opened = OpenTiff(source.file());
  TIFF* const tiff = opened.get();
  if (tiff == nullptr || !TIFFSetDirectory(tiff, static_cast<tdir_t>(source.image()))) {
    return nullptr;
  }
  const bool has_colours = HasRowsOfColours(tiff);
  if (times_smaller > 1) {
    return has_colours || HasRowsOfGreys(tiff) ? GreyOfRows(tiff, times_smaller)
                                               : GreyOfBlocks(tiff, times_smaller);
  }
  if (colours == Colours::kMayBecomeGrey && has_colours) return GreyOfRows(tiff, 1);
  // Leptonica knows no tiles. It fills up what is damaged in colours, and turns some the wrong way.
  if (Field(tiff, TIFFTAG_SAMPLESPERPIXEL) > 2 || TIFFIsTiled(tiff)) return ReadColours(tiff);
  std::rewind(source.file());
  return PixPointer(pixReadStreamTiff(source.file(), source.image()));
}

}  // namespace dorvane
