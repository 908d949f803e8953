#include "pictures/grey_jpeg.h"

#include <jerror.h>
#include <jpeglib.h>  // needs <cstdio> before it
#include <leptonica/allheaders.h>

#include <algorithm>
#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <span>
#include <utility>
#include <vector>

#include "pictures/grey_rows.h"
#include "pictures/jpeg_orientation.h"
#include "pictures/whole_picture.h"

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
    errors_.emit_message = [](j_common_ptr jpeg, int level) {
      const bool is_warning = level < 0;
      if (is_warning && jpeg->err->num_warnings++ == 0) {
        static_cast<JpegReader*>(jpeg->client_data)->first_warning_ = jpeg->err->msg_code;
      }
    };
  }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg_); }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;

  PixPointer Read(int32_t times_smaller) {
    return ReadRows(times_smaller) ? greys_.Picture() : nullptr;
  }

  // Null unless the file is sound and has the usual three colours.
  PixPointer ReadColours() { return DecodeColours() ? std::move(colours_) : nullptr; }

  // Whether the file ends too early. What is missing of the picture is white.
  bool IsCutOff() const { return lacks_rows_; }
  bool IsGrey() const { return jpeg_.num_components == 1; }

  StatedSize Size() {
    if (!ReadHeader()) return {};
    // Of one that becomes clearer step by step all is kept until the last step. Most have fewer
    // pixels of colour than of brightness.
    int32_t kept = 0;
    for (int i = 0; jpeg_has_multiple_scans(&jpeg_) && i < jpeg_.num_components; ++i) {
      const jpeg_component_info& colour = jpeg_.comp_info[i];
      const jpeg_component_info& brightness = jpeg_.comp_info[0];
      kept += 16 * colour.h_samp_factor * colour.v_samp_factor /
              (brightness.h_samp_factor * brightness.v_samp_factor);
    }
    const int32_t shown = jpeg_.num_components > 1 ? 32 + 8 : 8;
    return {.width = static_cast<int32_t>(jpeg_.image_width),
            .height = static_cast<int32_t>(jpeg_.image_height),
            .has_grey_rows = jpeg_.num_components == 1 || jpeg_.num_components == 3,
            .bits = kept + shown,
            .least_bits = kept};
  }

 private:
  // The library leaves by a jump when the file is damaged, so everything that must be freed belongs
  // to the reader.
  bool ReadHeader() {
    if (setjmp(on_error_) != 0) return false;
    OpenHeader();
    return true;
  }

  void OpenHeader() {
    jpeg_create_decompress(&jpeg_);
    jpeg_mem_src(&jpeg_, content_.data(), content_.size());
    jpeg_read_header(&jpeg_, TRUE);
  }

  bool ReadRows(int32_t times_smaller) {
    if (setjmp(on_error_) != 0) return false;
    OpenHeader();
    jpeg_.scale_num = 1;
    jpeg_.scale_denom = static_cast<unsigned>(times_smaller);
    jpeg_start_decompress(&jpeg_);
    const int channels = jpeg_.output_components;
    const bool is_for_printers = channels == 4;
    if (channels == 2 || (is_for_printers && times_smaller == 1)) return false;
    greys_ = GreyRows(static_cast<int32_t>(jpeg_.output_width),
                      static_cast<int32_t>(jpeg_.output_height), 1);
    pixSetResolution(greys_.picture(), DotsPerInch(jpeg_.X_density), DotsPerInch(jpeg_.Y_density));
    row_.resize(static_cast<size_t>(channels) * jpeg_.output_width);
    // The first warning tells that the file has ended, those behind it that something is missing. A
    // picture that becomes clearer step by step may lack only the last steps.
    const long warnings = std::max(errors_.num_warnings, 1L);
    lacks_rows_ = warnings > 1;
    while (jpeg_.output_scanline < jpeg_.output_height) {
      uint8_t* const greys = greys_.Next();
      JSAMPLE* row = channels == 1 ? greys : row_.data();
      jpeg_read_scanlines(&jpeg_, &row, 1);
      if (is_for_printers) TakeBlack(row);
      if (channels > 1) SetGreys(row, jpeg_.output_width, greys);
      if (errors_.num_warnings > warnings) {
        if (jpeg_.output_scanline == 1) return false;  // nothing is there
        lacks_rows_ = true;
        std::fill_n(greys, jpeg_.output_width, UINT8_MAX);
      }
      greys_.Take();
    }
    jpeg_finish_decompress(&jpeg_);
    return errors_.num_warnings == 0 || first_warning_ == JWRN_JPEG_EOF;
  }

  bool DecodeColours() {
    if (setjmp(on_error_) != 0) return false;
    OpenHeader();
    if (jpeg_.num_components != 3) return false;
    jpeg_start_decompress(&jpeg_);
    colours_.reset(pixCreateNoInit(static_cast<int32_t>(jpeg_.output_width),
                                   static_cast<int32_t>(jpeg_.output_height), 32));
    if (!colours_) return false;
    pixSetResolution(colours_.get(), DotsPerInch(jpeg_.X_density), DotsPerInch(jpeg_.Y_density));
    row_.resize(size_t{3} * jpeg_.output_width + 1);
    for (int32_t y = 0; y < pixGetHeight(colours_.get()); ++y) {
      JSAMPLE* row = row_.data();
      jpeg_read_scanlines(&jpeg_, &row, 1);
      SetColours(row, jpeg_.output_width, PixRow(colours_.get(), y));
    }
    jpeg_finish_decompress(&jpeg_);
    return errors_.num_warnings == 0;
  }

  // What four inks leave of red, green and blue. Files have how much paper each leaves.
  void TakeBlack(JSAMPLE* row) const {
    for (size_t i = 0; i < jpeg_.output_width; ++i) {
      for (size_t colour = 0; colour < 3; ++colour) {
        row[3 * i + colour] = static_cast<JSAMPLE>(row[4 * i + colour] * row[4 * i + 3] / 255);
      }
    }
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
  int first_warning_ = 0;
  bool lacks_rows_ = false;
  GreyRows greys_;
  PixPointer colours_;
  std::vector<uint8_t> row_;
};

}  // namespace

StatedSize SizeOfJpeg(PictureSource& source) {
  return JpegReader(source.Content()).Size();
}

PixPointer ReadJpeg(PictureSource& source, Colours colours, int32_t times_smaller) {
  PixPointer picture;
  const std::span<const uint8_t> content = source.Content();
  if (colours == Colours::kMayBecomeGrey) {
    JpegReader reader(content);
    picture = reader.Read(times_smaller);
    if (picture && reader.IsCutOff()) source.NoteDamage();
    if (picture && reader.IsGrey()) source.NoteGrey();
  }
  if (!picture && times_smaller == 1) picture = JpegReader(content).ReadColours();
  if (!picture) picture = ReadWhole(source, colours, times_smaller);
  if (!picture && colours == Colours::kKeep) {  // its greys were read, so something is there
    picture.reset(pixReadMemJpeg(content.data(), content.size(), 0, 1, nullptr,
                                 L_JPEG_CONTINUE_WITH_BAD_DATA));
  }
  return picture ? TurnedUpright(std::move(picture), JpegOrientation(content)) : nullptr;
}

}  // namespace dorvane
