/*
 * Builds small PDF files in memory and reads them back through their own offsets, so a single
 * miscounted byte makes the checks fail. PdfReader follows the table at the end to each object;
 * the tests then look at the objects by number. Many expected numbers follow from the order of
 * writing, and a change in that order moves them.
 */
#include "engine/output/pdf_document.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "engine/classify/languages.h"
#include "engine/document/page_document.h"
#include "engine/output/pdf_page_writer.h"
#include "engine/output/picture_info.h"
#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/text_file.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::TextFile;
using testkit::ToldPage;

// Finds its objects as a reader does: from the end, by their offsets.
class PdfReader {
 public:
  // Goes from the last "startxref" to the table, and from each row to its object, whose head must
  // carry the same number. The body is kept up to "endobj".
  explicit PdfReader(const std::string& file) : file_(file) {
    const size_t table = Number(file.rfind("startxref\n") + 10);
    EXPECT_EQ(file.substr(table, 7), "xref\n0 ");
    count = static_cast<int>(Number(table + 7));
    // Rows begin after the line "0 <count>". Each has exactly 20 bytes, so row n lies 20 * n
    // further on. Row 0 heads the list of free entries and describes no object, so the loop starts
    // at 1.
    const size_t rows = file.find('\n', table + 7) + 1;
    for (int number = 1; number < count; ++number) {
      const size_t row = rows + 20 * static_cast<size_t>(number);
      EXPECT_EQ(file.substr(row + 10, 10), " 00000 n \n") << number;
      const size_t start = Number(row);
      const std::string head = std::to_string(number) + " 0 obj\n";
      EXPECT_EQ(file.substr(start, head.size()), head);
      const size_t body = start + head.size();
      objects[number] = file.substr(body, file.find("endobj\n", body) - body);
    }
    EXPECT_EQ(file.substr(rows + 20 * static_cast<size_t>(count), 8), "trailer\n");
  }

  std::string StreamOf(int number) const {
    const std::string& object = objects.at(number);
    const size_t length_at = object.find("/Length ") + 8;
    // /Length holds a reference such as "22 0 R". The inner stoi reads 22, the outer one the
    // length in that object.
    const int length = std::stoi(objects.at(std::stoi(object.substr(length_at))));
    const size_t start = object.find("stream\n") + 7;
    // Between the counted end of the data and "endstream" nothing but line ends may stand. A
    // length that is too short leaves other characters there, and the two positions differ.
    EXPECT_EQ(object.substr(start + static_cast<size_t>(length)).find_first_not_of('\n'),
              object.substr(start + static_cast<size_t>(length)).find("endstream"));
    return object.substr(start, static_cast<size_t>(length));
  }

  // Includes the free entry 0, so the highest object number is one less.
  int count = 0;
  std::map<int, std::string> objects;

 private:
  // Takes up to ten characters, the width of an offset in the table; stoul stops at the first that
  // is no digit.
  size_t Number(size_t at) const { return std::stoul(file_.substr(at, 10)); }

  const std::string& file_;
};

class PdfDocumentTest : public testkit::PageWriterFixture {
 protected:
  static void TellPage(std::string_view word) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word(word).EndLine().End();
  }
  // The order is the one that the offsets rely on: the text is copied into the file directly after
  // it is written, before a picture or the lists are added.
  void AddPage(std::string_view word, PdfStart start, const PictureInfo* picture = nullptr) {
    TellPage(word);
    EXPECT_EQ(PdfDocumentBegin(file, start), 0);
    PdfPageWriter();
    file.text += TakePageText();
    if (picture != nullptr) {
      uint8_t rows[] = {0x80, 0x01};
      MemStream stream(rows, 2);
      EXPECT_EQ(PdfImageFromStream(stream, *picture, file), 0);
    }
    EXPECT_EQ(PdfPageResourcesWrite(file), 0);
  }

  TextFile file;
};

TEST_F(PdfDocumentTest, FileOfOnePage) {
  AddPage("word", PdfStart::kFile);
  EXPECT_EQ(PdfDocumentEnd(file), 0);
  const PdfReader reader(file.text);
  // The fonts take 3 to 14 and the other fixed objects end at 19. The page is 20, its text 21 and
  // the length of the text 22, which with entry 0 makes 23.
  EXPECT_EQ(reader.count, 23);
  EXPECT_NE(reader.StreamOf(21).find("(word) Tj\n"), std::string::npos);
  EXPECT_NE(reader.objects.at(16).find("39/quotesingle"), std::string::npos)
      << "a search for \"don't\" finds no other apostrophe";
  EXPECT_EQ(reader.objects.at(17), "<<\n>>\n");
  EXPECT_EQ(reader.objects.at(18), "[ 21 0 R ]\n");
  EXPECT_EQ(reader.objects.at(2), "<<\n/Type /Pages\n/Kids [ 20 0 R\n ]\n/Count 1\n>>\n");
}

// Their fonts come once for all pages with the same letters. Those of western pages always do.
TEST_F(PdfDocumentTest, PagesHaveTheirOwnLetters) {
  constexpr int kEnglish = 1, kPolish = 32;
  const struct {
    int code_page, language;
    // Number of the page's /F1. On the first page the encoding takes 20 and the letters 21 and 22,
    // so the fonts start at 23. They end at 34, the page and its text take 35 to 37, and the
    // second page's lists 38 and 39. Its encoding is then 40, its letters 41 and 42, and its fonts
    // start at 43.
    int fonts;
    const char* glyph;   // of the code 0xFE
    const char* letter;  // likewise
  } pages[] = {
      {1250, kPolish, 23, "\n254/tcommaaccent/dotaccent\n", "<FE> <0163>\n"},
      {1250, kRomanianId, 43, "\n254/tcommaaccent/dotaccent\n", "<FE> <021B>\n"},
      {1252, kEnglish, 3, "/thorn/ydieresis\n", ""},
      {1250, kPolish, 23, "\n254/tcommaaccent/dotaccent\n", "<FE> <0163>\n"},
      {1253, kEnglish, 73, "/uni03CE\n", "<FE> <03CE>\n"},
  };
  for (const auto& [code_page, language, fonts, glyph, letter] : pages) {
    TellPage("\xFE");
    // Set before PdfDocumentBegin, which chooses the fonts by the page's encoding. The two
    // languages on code page 1250 differ in the letter of 0xFE, so they need separate fonts, while
    // the second Polish page gets the first one's back.
    DocZone& zone = *CurrentDocument().page.zones.first;
    zone.code_page = code_page;
    zone.languages = {language};
    EXPECT_EQ(PdfDocumentBegin(file, file.text.empty() ? PdfStart::kFile : PdfStart::kPage), 0);
    PdfPageWriter();
    file.text += TakePageText();
    EXPECT_EQ(PdfPageResourcesWrite(file), 0);
  }
  EXPECT_EQ(PdfDocumentEnd(file), 0);
  const PdfReader reader(file.text);
  auto page = reader.objects.begin();
  for (const auto& [code_page, language, fonts, glyph, letter] : pages) {
    while (page->second.find("/Type /Page\n") == std::string::npos) ++page;
    // Steps past the page that was found, so that the next search begins behind it.
    const std::string& object = (page++)->second;
    const int font = std::stoi(object.substr(object.find("/F1 ") + 4));
    EXPECT_EQ(font, fonts);
    const auto referred = [&](const std::string& key) {
      const std::string& text = reader.objects.at(font);
      const size_t at = text.find(key);
      // 0 stands for a key that the font lacks, as with /ToUnicode on the western page.
      return at == text.npos ? 0 : std::stoi(text.substr(at + key.size()));
    };
    EXPECT_NE(reader.objects.at(referred("/Encoding ")).find(glyph), std::string::npos);
    const int letters = referred("/ToUnicode ");
    EXPECT_EQ(letters == 0, *letter == 0);
    if (letters == 0) continue;
    EXPECT_NE(reader.StreamOf(letters).find(letter), std::string::npos);
  }
}

TEST_F(PdfDocumentTest, PageIsAsLargeAsItsPaper) {
  TellPage("word");
  // 353 units of the box come to 100 points, so this page would measure 200 by 400 at full size
  // and measures 100 by 200 at half.
  CurrentDocument().page.box = {0, 0, 706, 1412};
  CurrentDocument().page.size_on_paper = 0.5;
  EXPECT_EQ(PdfDocumentBegin(file, PdfStart::kFile), 0);
  PdfPageWriter();
  file.text += TakePageText();
  EXPECT_EQ(PdfPageResourcesWrite(file), 0);
  EXPECT_EQ(PdfDocumentEnd(file), 0);
  const PdfReader reader(file.text);
  EXPECT_NE(reader.objects.at(20).find("/MediaBox [ 0 0 100 200 ]\n"), std::string::npos)
      << reader.objects.at(20);
  EXPECT_EQ(reader.StreamOf(21), "0.500000 0 0 0.500000 0 0 cm\n");
  // Object 22 is the length of the scaling content, so the text moves on to 23. The scaling has to
  // stand first to act on it.
  EXPECT_EQ(reader.objects.at(18), "[ 21 0 R 23 0 R ]\n") << "the text shrinks with it";
}

TEST_F(PdfDocumentTest, TenPages) {
  for (int page = 0; page < 10; ++page) AddPage("x", page == 0 ? PdfStart::kFile : PdfStart::kPage);
  EXPECT_EQ(PdfDocumentEnd(file), 0);
  const PdfReader reader(file.text);
  // Each further page takes five numbers: two lists, the page, its text and the length. Pages are
  // thus 20, 25, 30 and so on up to 20 + 9 * 5 = 65, with the tenth page's lists at 63 and 64.
  EXPECT_NE(reader.objects.at(2).find("60 0 R\n 65 0 R ]\n/Count 10\n"), std::string::npos)
      << reader.objects.at(2);
  EXPECT_NE(reader.objects.at(65).find("/Contents 63 0 R\n"), std::string::npos);
  EXPECT_EQ(reader.objects.at(63), "[ 66 0 R ]\n");
}

TEST_F(PdfDocumentTest, Pictures) {
  // At 254 pixels per inch a pixel is a tenth of a millimetre, so the places can be read as page
  // units. A depth of 1 makes the picture a mask.
  constexpr auto kCoded = [](PictureCompression compression) {
    return PictureInfo{.width = 8,
                       .height = 2,
                       .x_resolution = 254,
                       .y_resolution = 254,
                       .depth = 1,
                       .compression = compression,
                       .top = 1000,
                       .bottom = 1999,
                       .left = 353};
  };
  const struct {
    PictureCompression compression;
    const char* coding;
  } cases[] = {
      {PictureCompression::kPackedRows, "/ImageMask true\n/Decode [ 1 0 ]\n/Length"},
      {PictureCompression::kGroup4,
       "/Filter /CCITTFaxDecode\n"
       "/DecodeParms << /K -1 /Columns 8 /Rows 2 /EndOfBlock false >>\n/Length"},
      {PictureCompression::kModifiedHuffman, "<< /K 0 /EncodedByteAlign true /Columns 8"},
  };
  for (const auto& [compression, coding] : cases) {
    file.text.clear();
    const PictureInfo picture = kCoded(compression);
    AddPage("x", PdfStart::kFile, &picture);
    EXPECT_EQ(PdfDocumentEnd(file), 0);
    const PdfReader reader(file.text);
    // The picture follows the text in 21 and 22, so it is 23, its length 24 and its placement 25.
    EXPECT_NE(reader.objects.at(23).find(coding), std::string::npos) << reader.objects.at(23);
    EXPECT_EQ(reader.StreamOf(23), "\x80\x01");
    // The left edge of 353 becomes 100 points. The size is 8 / 254 * 72 = 2.2677 by 2 / 254 * 72 =
    // 0.5669 points.
    EXPECT_EQ(reader.StreamOf(25),
              "q\n1 0 0 1 100 283.57 cm\n2.267716 0 0 0.566929 0 0 cm\n/im23 Do\nQ\n");
    EXPECT_EQ(reader.objects.at(17), "<<\n/im23 23 0 R\n>>\n");
    // The mask's placement comes after the text and so is painted over it.
    EXPECT_EQ(reader.objects.at(18), "[ 21 0 R 25 0 R ]\n");
  }
  MemStream none({});
  EXPECT_EQ(PdfImageFromStream(none, kCoded(PictureCompression::kPackBits), file),
            Result(EngineError::kPictureCodingUnsupported));
}

TEST_F(PdfDocumentTest, FailuresAreTold) {
  EXPECT_EQ(PdfDocumentBegin(file, PdfStart::kFile), Result(EngineError::kNothingToOutput));
  TellPage("x");
  // Leaves room for 100 more bytes, too few for the twelve fonts, so the shortage appears within
  // the start of the file.
  file.room = file.text.size() + 100;
  constexpr int kShort = Result(EngineError::kShortTransfer);
  EXPECT_EQ(PdfDocumentBegin(file, PdfStart::kFile), kShort);
  // The shortage sticks: each later call reports it too, up to PdfDocumentEnd, which then clears
  // the state.
  EXPECT_EQ(PdfPageResourcesWrite(file), kShort);
  EXPECT_EQ(PdfDocumentEnd(file), kShort);
}

}  // namespace
}  // namespace dorvane
