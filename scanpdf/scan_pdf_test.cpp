#include "scanpdf/scan_pdf.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <fstream>
#include <sstream>

#include "pictures/pix_parts.h"
#include "testkit/pdf_text.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

constexpr int kDpi = 72;

std::string Content(const std::string& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return content.str();
}

HostPage BlankPage(int32_t width, int32_t height) {
  const int32_t row_bytes = (width + 7) / 8;
  return HostPage({.width = width,
                   .height = height,
                   .x_resolution = kDpi,
                   .y_resolution = kDpi,
                   .row_bytes = row_bytes,
                   .bits = std::vector<uint8_t>(static_cast<size_t>(row_bytes * height))});
}

PixPointer Colours(int32_t width, int32_t height) {
  PixPointer colours = Checked(pixCreate(width, height, 32));
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      pixSetRGBPixel(colours.get(), x, y, 255 - 3 * x, 5 * y, 2 * (x + y));
    }
  }
  return colours;
}

class ScanPdfTest : public testing::Test {
 protected:
  void Write(const std::string& picture, CLetterCont letters = {}) {
    const ImageFile file(picture);
    const ShownPicture shown = ReadShownPicture(file, 0, false);
    const bool is_turned = shown.picture.orientation > 4;
    const HostPage page = is_turned ? BlankPage(shown.picture.height, shown.picture.width)
                                    : BlankPage(shown.picture.width, shown.picture.height);
    std::ofstream stream(pdf_, std::ios::binary);
    ScanPdf pdf(stream, "Кошка.png");
    pdf.AddPage(shown, page, letters);
    pdf.Finish();
  }

  // What a reader makes of the page, or of the picture on it.
  PixPointer Shown(const std::string& program, const std::string& file) const {
    testkit::OutputOf(program + " " + pdf_ + " " + folder_.Path("shown"));
    return Checked(pixConvertTo32(Checked(pixRead(folder_.Path(file).c_str())).get()));
  }

  const testkit::TemporaryFolder folder_;
  const std::string pdf_ = folder_.Path("scan.pdf");
};

TEST_F(ScanPdfTest, PicturesKeepTheirPixels) {
  const PixPointer colours = Colours(61, 43);
  const PixPointer grey = Checked(pixConvertRGBToGray(colours.get(), 0, 0, 0));
  const PixPointer ink = Checked(pixThresholdToBinary(grey.get(), 128));
  const PixPointer numbers = Checked(pixOctreeColorQuant(colours.get(), 128, 0));
  const PixPointer glass = Checked(pixCopy(nullptr, colours.get()));
  pixSetSpp(glass.get(), 4);
  pixSetRGBComponent(glass.get(), grey.get(), L_ALPHA_CHANNEL);
  const struct {
    const char* name;
    Pix* picture;
    int format;
    const char* coding;
  } cases[] = {
      {"colours.png", colours.get(), IFF_PNG, "/FlateDecode"},
      {"grey.png", grey.get(), IFF_PNG, "/FlateDecode"},
      {"numbers.png", numbers.get(), IFF_PNG, "[/Indexed /DeviceRGB"},
      {"glass.png", glass.get(), IFF_PNG, "/FlateDecode"},
      {"ink.png", ink.get(), IFF_PNG, "/CCITTFaxDecode"},
      {"colours.jpg", colours.get(), IFF_JFIF_JPEG, "/DCTDecode"},
      {"grey.jpg", grey.get(), IFF_JFIF_JPEG, "/DCTDecode"},
      {"colours.jp2", colours.get(), IFF_JP2, "/JPXDecode"},
      {"colours.tif", colours.get(), IFF_TIFF_LZW, "/FlateDecode"},
      {"strip.tif", colours.get(), IFF_TIFF_JPEG, "/DCTDecode"},
      {"ink.tif", ink.get(), IFF_TIFF_G4, "/CCITTFaxDecode"},
      {"packed.tif", ink.get(), IFF_TIFF_PACKBITS, "/CCITTFaxDecode"},
      {"colours.bmp", colours.get(), IFF_BMP, "/FlateDecode"},
  };
  for (const auto& [name, picture, format, coding] : cases) {
    SCOPED_TRACE(name);
    const std::string path = folder_.Path(name);
    ASSERT_EQ(pixWrite(path.c_str(), picture, format), 0);
    Write(path);
    EXPECT_NE(Content(pdf_).find(coding), std::string::npos);
    const PixPointer expected =
        Checked(pixConvertTo32(OnWhitePaper(ImageFile(path).ReadPicture(0).pixels).get()));
    const PixPointer shown = Shown("pdfimages -png", "shown-000.png");
    l_int32 is_same = 0;
    pixEqual(shown.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same);
  }
}

// Cameras tell beside the pixels how they were held, and who they are. Behind the picture,
// telephones put another one with notes of its own.
TEST_F(ScanPdfTest, PhotographsAreTurnedAndKeepTheirSecrets) {
  using std::string_literals::operator""s;
  const std::string path = folder_.Path("photo.jpg");
  pixWrite(path.c_str(), Colours(61, 43).get(), IFF_JFIF_JPEG);
  std::string jpeg = Content(path);
  jpeg.insert(2,
              "\xFF\xE1\0,Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0"
              "\0\0\0\0My Camera\0"s);
  folder_.Write("photo.jpg", jpeg + jpeg);
  Write(path);
  EXPECT_EQ(Content(pdf_).find("My Camera"), std::string::npos);
  const PixPointer shown = Shown("pdftoppm -r 72 -singlefile", "shown.ppm");
  const PixPointer expected = ImageFile(path).ReadPicture(0).pixels;
  for (const auto& [x, y] : {std::pair(5, 5), {38, 5}, {5, 55}, {38, 55}}) {
    l_uint32 colour = 0, true_colour = 0;
    pixGetPixel(shown.get(), x, y, &colour);
    pixGetPixel(expected.get(), x, y, &true_colour);
    for (const int shift : {L_RED_SHIFT, L_GREEN_SHIFT, L_BLUE_SHIFT}) {
      EXPECT_NEAR(colour >> shift & 255, true_colour >> shift & 255, 10) << x << ", " << y;
    }
  }
}

// One letter after the other, on lines of 100 pixels.
CLetterCont LettersOn(const std::vector<std::u16string>& lines) {
  CLetterCont letters;
  uint16_t y = 100;
  for (const std::u16string& line : lines) {
    uint16_t x = 50;
    for (const char16_t code : line) {
      LETTER letter = {};
      letter.x = x += 20;
      letter.y = y;
      letter.width = 18;
      letter.height = letter.font_height = 30;
      letter.code = code;
      letters.AddLetter(letter);
    }
    letters.AddLineEnd();
    y += 100;
  }
  return letters;
}

TEST_F(ScanPdfTest, EveryAlphabetIsCopied) {
  const std::string path = folder_.Path("white.png");
  const PixPointer white = Checked(pixCreate(600, 400, 1));
  pixWrite(path.c_str(), white.get(), IFF_PNG);
  Write(path, LettersOn({u"The cat is кошка", u"η γάτα, mèo"}));
  EXPECT_EQ(testkit::OutputOf("pdftotext " + pdf_ + " -"), "The cat is кошка\nη γάτα, mèo\n\n\f");
  EXPECT_NE(testkit::OutputOf("pdfinfo " + pdf_).find("Кошка.png\n"), std::string::npos);
}

}  // namespace
}  // namespace dorvane
