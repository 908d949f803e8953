#include "pictures/grey_jpeg.h"

#include <jpeglib.h>  // needs <cstdio> before it
#include <leptonica/allheaders.h>

#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <utility>
#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

class JpegReader {
 public:
  explicit JpegReader(std::span<const uint8_t> content) : content_(content) {
    jpeg_.err = jpeg_std_error(&errors_);
    jpeg_.client_data = this;
    errors_.error_exit = [](j_common_ptr jpeg) {
      std::longjmp(static_cast<JpegReader*>(jpeg->client_data)->on_error_, 1);
    };
  }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg_); }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;

  PixPointer Read() { return ReadRows() ? std::move(grey_) : nullptr; }

 private:
  // The library leaves by a jump when the file is damaged, so everything that must be freed belongs
  // to the reader.
  bool ReadRows() {
    if (setjmp(on_error_) != 0) return false;
    jpeg_create_decompress(&jpeg_);
    jpeg_mem_src(&jpeg_, content_.data(), content_.size());
    jpeg_read_header(&jpeg_, TRUE);
    jpeg_start_decompress(&jpeg_);
    const int channels = jpeg_.output_components;
    if (channels != 1 && channels != 3) return false;
    grey_.reset(pixCreateNoInit(static_cast<int32_t>(jpeg_.output_width),
                                static_cast<int32_t>(jpeg_.output_height), 8));
    if (!grey_) return false;
    pixSetInputFormat(grey_.get(), IFF_JFIF_JPEG);
    pixSetResolution(grey_.get(), DotsPerInch(jpeg_.X_density), DotsPerInch(jpeg_.Y_density));
    row_.resize(static_cast<size_t>(channels) * jpeg_.output_width);
    while (jpeg_.output_scanline < jpeg_.output_height) {
      uint8_t* const greys = PlainRow(grey_.get(), static_cast<int32_t>(jpeg_.output_scanline));
      JSAMPLE* row = channels == 1 ? greys : row_.data();
      jpeg_read_scanlines(&jpeg_, &row, 1);
      if (channels == 3) SetGreys(row, jpeg_.output_width, greys);
    }
    jpeg_finish_decompress(&jpeg_);
    TurnFromPlain(grey_.get());
    return errors_.num_warnings == 0;
  }

  int32_t DotsPerInch(int density) const {
    constexpr int kPerInch = 1, kPerCentimetre = 2;
    if (jpeg_.density_unit == kPerCentimetre) return static_cast<int32_t>(density * 2.54 + 0.5);
    return jpeg_.density_unit == kPerInch ? density : 0;
  }

  std::span<const uint8_t> content_;
  jpeg_decompress_struct jpeg_ = {};
  jpeg_error_mgr errors_ = {};
  std::jmp_buf on_error_;
  PixPointer grey_;
  std::vector<uint8_t> row_;
};

}  // namespace

PixPointer GreyOfJpeg(std::span<const uint8_t> content) {
  return JpegReader(content).Read();
}

}  // namespace dorvane
