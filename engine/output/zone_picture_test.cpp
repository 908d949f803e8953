/*
 * Checks that a picture zone, and words shown as pictures, leave the PostScript and PDF writers
 * with the very pixels of the page image. The fixture makes a random image, a zoned page on a copy
 * of it, and a document with one picture and the line "ab cd". The usual path is settings,
 * finalisation, a writer, then TakePageText, whose text is compared with the same part cut out of
 * image_. Settings, state and buffers outlive a test, so TearDown resets them.
 */
#include "engine/output/zone_picture.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/pdf_document.h"
#include "engine/output/pdf_page_writer.h"
#include "engine/output/ps_page_writer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/bitmap_art.h"
#include "testkit/failing_heap.h"
#include "testkit/page_text_taken.h"
#include "testkit/text_file.h"
#include "testkit/tiff_strip.h"
#include "testkit/told_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::RandomBitmap;
using testkit::TakePageText;
using testkit::TextFile;
using testkit::TiffStrip;
using testkit::ToldPage;
using testkit::ZonedPage;

// A page of 254 dots per inch, with a picture and a doubtful word.
class PagePicturesTest : public testing::Test {
 protected:
  // Both edges belong to a Rect: this one is 452 - 353 + 1 = 100 pixels wide and 50 high.
  static constexpr Rect kPicture = {353, 706, 452, 755};
  static constexpr Rect kWord = {100, 116, 138, 140};

  void SetUp() override {
    SettingsDefaults();
    StateSet(EngineState::kImageLoaded);
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    // The picture's token below has to carry the id that the zone gets here; the text takes the
    // next number.
    const int zone =
        ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList{kPicture});
    ToldPage page;
    const Rect& box = kPicture;
    constexpr std::string_view kNone;
    page.Token('x', {zone, 1, 1, box.left, box.top, box.right, box.bottom, kNone});
    page.Zone(zone + 1, {100, 100, 900, 500}).Line(zone + 1, 140).Word("ab", 20).Gap();
    page.Word("cd").EndLine().End();
  }
  void TearDown() override {
    StateClear(EngineState::kImageLoaded);
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
    PageDocumentNewPage();
    PageTextBufferFree();
    PdfDocumentFree();
    SettingsDefaults();
  }

  Bitmap Part(const Rect& box) const {
    Bitmap part(box.Width(), box.Height());
    for (int y = 0; y < part.height(); ++y) {
      for (int x = 0; x < part.width(); ++x) {
        // Copied by pixels, since a box may begin inside a byte (353 = 44 * 8 + 1) while the rows
        // of the part begin at one.
        if (BitmapGetPixel(image_, box.left + x, box.top + y)) BitSpanSet(part.Row(y), x, x);
      }
    }
    return part;
  }

  // The packed rows of a part of the image.
  std::string Rows(const Rect& box) const {
    const Bitmap part = Part(box);
    std::string rows;
    for (int y = 0; y < part.height(); ++y) {
      // Only the bytes that hold pixels: a row of kWord, 39 pixels wide, gives (39 + 7) / 8 = 5.
      rows.append(reinterpret_cast<const char*>(part.Row(y)),
                  static_cast<size_t>(part.width() + 7) / 8);
    }
    return rows;
  }

  // Must stand before page_, which is initialised from it. The page gets a clone, so this one
  // stays for comparison.
  const Bitmap image_ = RandomBitmap(2000, 3000, 4);
  const ZonedPage page_{BitmapClone(image_), ToldPage::kResolution};
};

// Takes a picture out of the program. It is written in hexadecimal digits, 0 for ink.
std::string TakeMask(std::string& program) {
  constexpr std::string_view kStart = "imagemask\n", kEnd = "\nend\n";
  const size_t start = program.find(kStart) + kStart.size(), end = program.find(kEnd, start);
  std::string digits = program.substr(start, end - start), rows;
  std::erase(digits, '\n');
  for (size_t i = 0; i < digits.size(); i += 2) {
    // Inverted, as set bits are ink in a Bitmap: the digits "0f" become the byte 0xF0.
    rows += static_cast<char>(~std::stoi(digits.substr(i, 2), nullptr, 16));
  }
  // Cuts off all up to the end of this picture, so that the next call finds the one after it.
  program.erase(0, end);
  return rows;
}

TEST_F(PagePicturesTest, InPostScript) {
  SettingSet(Setting::kPsZonePictures, 1);
  SettingSet(Setting::kPsWordPictures, 1);
  FinalizePageDocument(Finalisation::kAnalysis);
  PsPageWriter(1);
  std::string program = TakePageText();
  // In points from the lower left corner: 353 * 72 / 254 is 100, (3000 - 756) * 72 / 254 is 636,
  // and the width of 100 pixels is 28.346457.
  EXPECT_NE(program.find("100 636 translate\n28.346457 14.173228  scale\n"), program.npos)
      << program.substr(program.find("translate") - 9, 80);
  EXPECT_EQ(TakeMask(program), Rows(kPicture));
  EXPECT_EQ(TakeMask(program), Rows(kWord));
  EXPECT_EQ(program.find("(ab)"), program.npos);
  EXPECT_NE(program.find("(cd)"), program.npos);
}

TEST_F(PagePicturesTest, InPdf) {
  SettingSet(Setting::kPdfWordPictures, 50);
  FinalizePageDocument(Finalisation::kAnalysis);
  TextFile file;
  EXPECT_EQ(PdfDocumentBegin(file, PdfStart::kFile), 0);
  PdfPageWriter();
  const std::string page = TakePageText();
  file.text += page;
  EXPECT_EQ(PdfPagePicturesWrite(file), 0);
  EXPECT_EQ(PdfPageResourcesWrite(file), 0);
  EXPECT_EQ(PdfDocumentEnd(file), 0);

  const std::vector<uint8_t> strip = TiffStrip(Part(kPicture), COMPRESSION_CCITTFAX4);
  EXPECT_NE(file.text.find("stream\n" + std::string(strip.begin(), strip.end()) + "\nendstream"),
            std::string::npos);
  // Text rendering mode 3 is invisible and 0 is filled. So "ab" is written unseen, its picture is
  // drawn over it outside the text object, and "cd" follows as visible text.
  const size_t hidden = page.find("3 Tr\n"), visible = page.find("0 Tr\n", hidden);
  EXPECT_LT(hidden, page.find("(ab ) Tj\n"));
  EXPECT_LT(page.find("(ab ) Tj\n"), visible);
  EXPECT_LT(visible, page.find("ET\nq\n1 0 0 1 28 810 cm\n"));
  EXPECT_LT(page.find("~>\nEI\nQ\nBT\n"), page.find("(cd) Tj\n"));
}

TEST_F(PagePicturesTest, AreNeverLeftOutForLackOfMemory) {
  FinalizePageDocument(Finalisation::kAnalysis);
  std::vector<char> bytes(20'000);
  const int refusals = testkit::RefuseEachRequest([&] {
    for (const DocExtraZone& zone : CurrentDocument().page.extra_zones) {
      ZonePicture picture(zone.id, PictureCompression::kGroup4);
      // Read returns 0 at the end of a picture, which would also end this loop if memory ran out.
      // So ZonePicture throws instead when its set-up or writer reports that.
      while (picture.Read(bytes.data(), 1, static_cast<int32_t>(bytes.size())) > 0) {
      }
    }
  });
  EXPECT_GT(refusals, 0);
}

// Both words of the line, though only one has such a letter.
TEST_F(PagePicturesTest, LettersThatNoFontHasAreShownAsPrinted) {
  const struct {
    int code_page;
    uint8_t letter;
    // Expected for the line: 2 or none. The Greek alpha, 0xE1 in 1253, needs pictures, but a plain
    // 'a' in the same code page doesn't, nor does the Polish letter 0xB3 in 1250.
    int pictures;
  } cases[] = {{1253, 0xE1, 2}, {1253, 'a', 0}, {1250, 0xB3, 0}, {1252, 0x12, 2}};
  const auto count = [](const std::string& text, std::string_view part) {
    int found = 0;
    for (size_t i = 0; (i = text.find(part, i)) != text.npos; ++i) ++found;
    return found;
  };
  FinalizePageDocument(Finalisation::kAnalysis);
  DocZone& zone = *CurrentDocument().page.zones.first;
  for (const auto& [code_page, letter, pictures] : cases) {
    zone.code_page = code_page;
    // Replaces the "a" of "ab" in place. The "b" stays, so "b ) Tj" is found once in each case,
    // whether the word is hidden or not.
    zone.characters.front().code = letter;
    PdfPageWriter();
    const std::string pdf = TakePageText();
    EXPECT_EQ(count(pdf, "\n3 Tr\n"), pictures) << code_page;
    EXPECT_EQ(count(pdf, "\nBI\n"), pictures);
    EXPECT_EQ(count(pdf, "b ) Tj\n"), 1);
    PsPageWriter(1);
    // The setting for zone pictures is at its default here, so the picture zone adds no mask to
    // the count.
    EXPECT_EQ(count(TakePageText(), "\nimagemask\n"), pictures);
  }
}

// Loaded page text may have been recognised anywhere.
TEST_F(PagePicturesTest, WithoutAnImageAllTextIsVisible) {
  for (const Setting setting :
       {Setting::kPsZonePictures, Setting::kPsWordPictures, Setting::kPdfWordPictures}) {
    SettingSet(setting, 1000);
  }
  // Cleared after the settings have asked for pictures, so it's the lack of an image that keeps
  // them out.
  StateClear(EngineState::kImageLoaded);
  PsPageWriter(1);
  PdfPageWriter();
  // Both writers have added to one buffer: "(ab) show" comes from PostScript, "(ab ) Tj" from PDF.
  const std::string text = TakePageText();
  EXPECT_NE(text.find("(ab) show\n"), text.npos);
  EXPECT_NE(text.find("(ab ) Tj\n"), text.npos);
  EXPECT_EQ(text.find("3 Tr"), text.npos);
  EXPECT_EQ(text.find("imagemask"), text.npos);
}

}  // namespace
}  // namespace dorvane
