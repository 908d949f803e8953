/*
 * Writes PDFs of one page through ScanPdf and looks at them from outside: with the tools
 * pdfimages, pdftoppm, pdftotext and pdfinfo, or by inflating the streams and reading their
 * numbers. The fixture puts each picture and its PDF into a temporary folder. Pages and letters
 * are made up here rather than recognized, so that the tests know where each word has to lie. Some
 * tests compare pixels, the others the hidden text.
 */
#include "scanpdf/scan_pdf.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>
#include <libdeflate.h>

#include <fstream>
#include <sstream>

#include "pictures/file_numbers.h"
#include "pictures/pix_parts.h"
#include "scanpdf/words_in_file.h"
#include "testkit/pdf_text.h"
#include "testkit/pix.h"
#include "testkit/temporary_folder.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

// A point is 1/72 inch, so a pixel of a BlankPage is one point wide and high on paper.
constexpr int kDpi = 72;

std::string Content(const std::string& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return content.str();
}

HostPage BlankPage(int32_t width, int32_t height) {
  // Rows have one bit per pixel and end on a whole byte: 61 pixels take 8 bytes.
  const int32_t row_bytes = (width + 7) / 8;
  return HostPage({.width = width,
                   .height = height,
                   .x_resolution = kDpi,
                   .y_resolution = kDpi,
                   .row_bytes = row_bytes,
                   .bits = std::vector<uint8_t>(static_cast<size_t>(row_bytes * height))});
}

// Each channel runs its own way, so a picture that is turned, mirrored or has its channels swapped
// differs from the right one. At 61 by 43, red falls to 75, green rises to 210 and blue to 204:
// larger pictures may leave the range of a byte.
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
  // The stream is closed when this returns, so the file is complete before a test reads it. The
  // letters are a copy because AddPage takes them by a reference that isn't const.
  void Write(const std::string& picture, const HostPage& page, CLetterCont letters = {}) {
    std::ofstream stream(pdf_, std::ios::binary);
    ScanPdf pdf(stream, "Кошка.png", "ru");
    pdf.AddPage(ReadShownPicture(ImageFile(picture), 0, false), page, letters);
    pdf.Finish();
  }

  // What a reader makes of the page, or of the picture on it.
  PixPointer Shown(const std::string& program, const std::string& file) const {
    // The programs get "shown" as the beginning of a name and add the rest themselves, which is
    // why callers name the file. All depths become 32 bits, so that pictures can be compared
    // whatever the program wrote.
    testkit::OutputOf(program + " " + pdf_ + " " + folder_.Path("shown"));
    return Checked(pixConvertTo32(Checked(pixRead(folder_.Path(file).c_str())).get()));
  }

  // The folder has to be declared before the path, which is made from it.
  const testkit::TemporaryFolder folder_;
  const std::string pdf_ = folder_.Path("scan.pdf");
};

// For each way a picture can be stored, its coding must be named in the PDF and its pixels must
// come out as they are in the file.
TEST_F(ScanPdfTest, PicturesKeepTheirPixels) {
  const PixPointer colours = Colours(61, 43);
  const PixPointer grey = Checked(pixConvertRGBToGray(colours.get(), 0, 0, 0));
  const PixPointer ink = Checked(pixThresholdToBinary(grey.get(), 128));
  const PixPointer numbers = Checked(pixOctreeColorQuant(colours.get(), 128, 0));
  // A copy, so that colours itself stays without alpha. The grey picture serves as alpha, which
  // makes the glass more or less clear from place to place.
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
    Write(path, BlankPage(61, 43));
    EXPECT_NE(Content(pdf_).find(coding), std::string::npos);
    // This is read back from the file and not taken from the picture drawn above, as JPEG has
    // changed the pixels before ScanPdf sees them.
    const PixPointer expected =
        Checked(pixConvertTo32(OnWhitePaper(ImageFile(path).ReadPicture(0).pixels).get()));
    const PixPointer shown = Shown("pdfimages -png", "shown-000.png");
    l_int32 is_same = 0;
    pixEqual(shown.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same);
  }
}

// Without any loss, photographs from the web would grow more than tenfold.
TEST_F(ScanPdfTest, WebpsLoseOnlyWhatTheyMay) {
  const std::string path = folder_.Path("photo.webp");
  for (const bool is_lossless : {true, false}) {
    pixWriteWebP(path.c_str(), Colours(61, 43).get(), 80, is_lossless);
    Write(path, BlankPage(61, 43));
    // Only the picture's own dictionary has a predictor. The filter's name alone would prove
    // nothing here, as the font's streams are deflated as well.
    EXPECT_NE(Content(pdf_).find(is_lossless ? "/Predictor" : "/DCTDecode"), std::string::npos);
  }
}

// Cameras tell beside the pixels how they were held, and who they are. Behind the picture,
// telephones put another one with notes of its own.
TEST_F(ScanPdfTest, PhotographsAreTurnedAndKeepTheirSecrets) {
  using std::string_literals::operator""s;
  const std::string path = folder_.Path("photo.jpg");
  pixWrite(path.c_str(), Colours(61, 43).get(), IFF_JFIF_JPEG);
  std::string jpeg = Content(path);
  // The notes go right behind the two bytes that start a JPEG. The literal needs its s: it has
  // zeros in it, and a plain one would end at the first.
  jpeg.insert(2,
              "\xFF\xE1\0,Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0"
              "\0\0\0\0My Camera\0"s);
  // Both copies name the camera. If the PDF doesn't, the first has lost its notes and the second
  // was left out.
  folder_.Write("photo.jpg", jpeg + jpeg);
  // The sides are swapped, as the picture of 61 by 43 is shown after a quarter turn.
  Write(path, BlankPage(43, 61));
  EXPECT_EQ(Content(pdf_).find("My Camera"), std::string::npos);
  const PixPointer shown = Shown("pdftoppm -r 72 -singlefile", "shown.ppm");
  const PixPointer expected = ImageFile(path).ReadPicture(0).pixels;
  // One point near each corner is enough to tell the turns and mirrorings apart. The colours may
  // differ a little, since two programs decode the JPEG.
  for (const auto& [x, y] : {std::pair(5, 5), {38, 5}, {5, 55}, {38, 55}}) {
    l_uint32 colour = 0, true_colour = 0;
    pixGetPixel(shown.get(), x, y, &colour);
    pixGetPixel(expected.get(), x, y, &true_colour);
    for (const int shift : {L_RED_SHIFT, L_GREEN_SHIFT, L_BLUE_SHIFT}) {
      EXPECT_NEAR(colour >> shift & 255, true_colour >> shift & 255, 10) << x << ", " << y;
    }
  }
}

// One letter after the other, on lines that fall by so much from left to right. Words nearly touch.
CLetterCont LettersOn(const std::vector<std::u16string>& lines, int32_t to_next = 100,
                      double slope = 0) {
  CLetterCont letters;
  int32_t y = 100;
  for (const std::u16string& line : lines) {
    uint16_t x = 50;
    for (const char16_t code : line) {
      LETTER letter = {};
      // The step is taken first, so a line's first letter is at 70. It ends at 88 and the next
      // begins at 90. With a space between, that one begins at 92: 4 pixels part words and 2 part
      // letters.
      letter.x = x += code == u' ' ? 2 : 20;
      // Here y counts downwards, so a slope above 0 makes the line fall.
      letter.y = static_cast<uint16_t>(y + slope * x);
      letter.width = 18;
      letter.height = letter.font_height = 30;
      letter.code = code;
      letters.AddLetter(letter);
    }
    letters.AddLineEnd();
    y += to_next;
  }
  return letters;
}

// All of a page's letters, as if they had been read on its scan. That was made from a file in which
// the page lies on its side.
CLetterCont LettersOf(const testkit::TextPage& page, const PageScan& scan) {
  CLetterCont letters;
  for (size_t i = 0; i < page.chars.size(); ++i) {
    const testkit::TrueChar& character = page.chars[i];
    // Follows a corner the way its pixels went: a quarter turn clockwise into the file, then to
    // where the scan has it, then to the scan's scale. The page's upper left corner, 0 and 0, is
    // at the right end of the file's top edge.
    const auto on_scan = [&](int32_t x, int32_t y) {
      const PicturePoint point = {1.0 * page.image.height - y, 1.0 * x};
      const PicturePoint in_picture = scan.place ? scan.place->FromFile(point) : point;
      return PicturePoint{in_picture.x * scan.x_scale, in_picture.y * scan.y_scale};
    };
    const Rect& box = character.box;
    // Boxes include their last pixel, hence the 1. After the turns either corner may be the left
    // or the upper one, so the smaller value and the distance are taken below.
    const PicturePoint a = on_scan(box.left, box.top), b = on_scan(box.right + 1, box.bottom + 1);
    LETTER letter = {};
    letter.x = static_cast<uint16_t>(std::min(a.x, b.x));
    letter.y = static_cast<uint16_t>(std::min(a.y, b.y));
    letter.width = static_cast<uint16_t>(std::abs(a.x - b.x));
    letter.height = static_cast<uint16_t>(std::abs(a.y - b.y));
    letter.font_height = 30;
    letter.code = static_cast<char16_t>(character.code);
    const bool is_last = i + 1 == page.chars.size();
    // The last letter has none behind it to compare with, so is_last is asked first. It ends both
    // its word and its line.
    if (is_last || page.chars[i + 1].word != character.word) letter.flags = kLetterWordEnd;
    letters.AddLetter(letter);
    if (is_last || page.chars[i + 1].line != character.line) letters.AddLineEnd();
  }
  return letters;
}

// The page is shown upright, but as slanted as it is. Its words are copied in their order.
TEST_F(ScanPdfTest, WordsLieOverTheirPrint) {
  std::string text;
  // The numbers show whether the order is kept, even from the foot of one column to the head of
  // the next.
  for (int i = 0; i < 230; ++i) text += "word" + std::to_string(i) + ' ';
  const testkit::TextPage page = testkit::Worn(
      testkit::DrawPage({.width = 595, .height = 250}, {{.runs = {{text}}, .columns = 2}}),
      {.skew = 3.2}, 1);
  const std::string path = folder_.Path("turned.png");
  const PixPointer turned(pixRotateOrth(testkit::ToPix(page.image).get(), 1));
  pixSetResolution(turned.get(), page.dpi, page.dpi);
  ASSERT_EQ(pixWrite(path.c_str(), turned.get(), IFF_PNG), 0);
  PageScan scan = ImageFile(path).ReadPage(0, nullptr, PageNotUpright::kIsTurned);
  // The letters need the scan's place and scales, so they're made before HostPage takes the scan
  // over.
  const CLetterCont letters = LettersOf(page, scan);
  Write(path, HostPage(std::move(scan)), letters);

  const std::vector<testkit::PdfWord> words = testkit::WordsOfPdf(pdf_);
  const std::vector<Rect> print = page.Boxes(&testkit::TrueChar::word);
  // The loop takes both lists by the same index, so it can't run if their sizes differ.
  ASSERT_EQ(words.size(), print.size());
  std::istringstream copied(testkit::OutputOf("pdftotext " + pdf_ + " -"));
  for (size_t i = 0; i < words.size(); ++i) {
    SCOPED_TRACE(words[i].text);
    // The PDF's words are in points and the print is in pixels: at 300 dots per inch, 100 pixels
    // would be 24 points.
    const double points = 72.0 / page.dpi;
    std::string word;
    copied >> word;
    EXPECT_EQ(word, "word" + std::to_string(i));
    EXPECT_NEAR(words[i].left, points * print[i].left, 1);
    EXPECT_NEAR(words[i].right, points * (print[i].right + 1), 1);
    // Only the middle of the print has to be inside the word. LevelOnPaper lays words level and
    // may shift them by up to 0.35 of their height, so their upper and lower edges needn't match.
    const double middle = points * (print[i].top + print[i].bottom) / 2;
    EXPECT_LT(words[i].top, middle);
    EXPECT_GT(words[i].bottom, middle);
  }
}

// Four tall letters are followed by sixteen low stars that end at 116. Though the stars are the
// majority, both words must stand on 130, the foot of the tall letters. All gaps are equally
// narrow, so it's the flag at the fourth letter that parts the words.
TEST_F(ScanPdfTest, WordsBesideStarsKeepTheirHeight) {
  CLetterCont letters;
  for (uint16_t i = 0; i < 20; ++i) {
    const bool is_star = i > 3;
    LETTER letter = {};
    letter.x = static_cast<uint16_t>(50 + 20 * i);
    letter.y = 100;
    letter.width = 18;
    letter.height = is_star ? 16 : 30;
    letter.font_height = 30;
    letter.code = is_star ? u'*' : u'E';
    letter.flags = i == 3 ? kLetterWordEnd : 0;
    letters.AddLetter(letter);
  }
  letters.AddLineEnd();
  const std::vector<WordInFile> words = WordsInFile(letters, BlankPage(600, 400));
  ASSERT_EQ(words.size(), 2);
  for (const WordInFile& word : words) EXPECT_NEAR(word.start.y, 130, 1);
}

// What a PDF has in deflated form.
std::vector<std::string> Inflated(const std::string& pdf) {
  std::vector<std::string> all;
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> inflater(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  constexpr std::string_view kStart = ">>\nstream\n";
  // The search goes on inside the data just read, as their length isn't looked up.
  for (size_t at = 0; (at = pdf.find(kStart, at)) != pdf.npos;) {
    at += kStart.size();
    // Room for 262144 bytes, twice the font's table of glyphs for all codes, which takes 131072.
    std::string data(1 << 18, '\0');
    size_t size = 0;
    // The input reaches to the end of the file, since deflated data tell themselves where they
    // end. Streams in other codings, such as a fax picture, fail here and are passed over.
    if (libdeflate_zlib_decompress(inflater.get(), &pdf[at], pdf.size() - at, data.data(),
                                   data.size(), &size) == LIBDEFLATE_SUCCESS) {
      all.push_back(data.substr(0, size));
    }
  }
  return all;
}

// Browsers copy two lines as one where the end of the first is nearly as low as the beginning of
// the second: by less than a unit of the text's matrix, or so that their letters overlap.
TEST_F(ScanPdfTest, LinesThatSlopeStayApart) {
  const std::string path = folder_.Path("white.png");
  pixWrite(path.c_str(), Checked(pixCreate(1200, 400, 1)).get(), IFF_PNG);
  const std::u16string line = u"These words fill a line that ends lower than it began";
  // The last letter of the first line is at x = 930 and y = 151, the first letter of the second at
  // x = 70 and y = 153. Just 2 pixels of height part them, though the lines are 50 apart.
  Write(path, BlankPage(1200, 400), LettersOn({line, line}, 50, 0.055));
  std::string font, text;
  for (const std::string& data : Inflated(Content(pdf_))) {
    if (data.find("glyf") != data.npos) font = data;
    if (data.find(" Tj") != data.npos) text = data;
  }
  const auto number = [&font](size_t place, size_t size) {
    return NumberAt({reinterpret_cast<const uint8_t*>(font.data()), font.size()}, place, size,
                    ByteOrder::kHighFirst);
  };
  // The first "glyf" in the font is its entry in the list of tables, which has the table's place 8
  // bytes in. The glyph starts with its box, whose values are in thousandths of the font's height:
  // a top of 500 gives 0.5.
  constexpr size_t kPlace = 8, kBottom = 4, kTop = 8;
  const size_t glyph = number(font.find("glyf") + kPlace, 4);
  // The two bytes are signed, so without the cast a glyph that reaches below the line would seem
  // to be very high.
  const double bottom = static_cast<int16_t>(number(glyph + kBottom, 2)) / 1000.0;
  const double top = static_cast<int16_t>(number(glyph + kTop, 2)) / 1000.0;
  struct Word {
    double unit, y;
  };
  std::vector<Word> words;
  double size = 0;
  std::sscanf(&text[text.find("BT")], "BT 3 Tr /F %lf Tf", &size);
  // Behind the last line break find answers npos, which becomes 0 when 1 is added, and that ends
  // the loop.
  for (size_t at = 0; (at = text.find('\n', at) + 1) != 0;) {
    Word word;
    // Takes the fourth and sixth number of a text matrix: how high a unit is and where the word
    // stands. Skipped numbers don't count, so 2 means a full match, and lines that begin otherwise
    // are left out.
    if (std::sscanf(&text[at], "%*f %*f %*f %lf %*f %lf Tm", &word.unit, &word.y) == 2) {
      words.push_back(word);
    }
  }
  ASSERT_EQ(words.size(), 22);
  // Each line has 11 words, so these are the last of the first line and the first of the second.
  const Word &last = words[10], &next = words[11];
  // In the PDF y counts upwards, so the upper line has the larger one. First the lines must be
  // more than a unit apart, then the letters mustn't overlap: at size 2, a unit of 15 points and a
  // top of 0.5 make them 15 points high.
  EXPECT_GT(last.y - next.y, next.unit);
  EXPECT_GT(last.y + bottom * size * last.unit, next.y + top * size * next.unit);
}

// One font has to serve Latin, Cyrillic, Greek and accented letters, and the title in the file's
// information has to survive too. pdftotext ends a page with a form feed.
TEST_F(ScanPdfTest, EveryAlphabetIsCopied) {
  const std::string path = folder_.Path("white.png");
  const PixPointer white = Checked(pixCreate(600, 400, 1));
  pixWrite(path.c_str(), white.get(), IFF_PNG);
  Write(path, BlankPage(600, 400), LettersOn({u"The cat is кошка", u"η γάτα, mèo"}));
  EXPECT_EQ(testkit::OutputOf("pdftotext -raw " + pdf_ + " -"),
            "The cat is кошка\nη γάτα, mèo\n\f");
  EXPECT_NE(testkit::OutputOf("pdfinfo " + pdf_).find("Кошка.png\n"), std::string::npos);
}

}  // namespace
}  // namespace dorvane
