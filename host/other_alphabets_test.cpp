/*
 * Reads a made-up Cyrillic page of three lines, lays two lines of Latin letters over it and looks
 * at the document that results. One of them covers the second line and must replace it with its
 * gap and its divided word; the other lies where nothing was read and must vanish. The letters are
 * compared through the page's TextEncoding, as a writer of documents would see them.
 */
#include "host/other_alphabets.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "engine/document/page_document.h"
#include "engine/output/text_encoding.h"
#include "testkit/engine_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

class OtherAlphabetsTest : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    ASSERT_EQ(testkit::LoadPage(Bitmap(1000, 500), testkit::ToldPage::kResolution), 0);
  }
};

// Where testkit::ToldPage puts the letters of a line.
void AddLine(std::u16string_view text, int x, uint16_t baseline, CLetterCont& letters) {
  using testkit::ToldPage;
  for (const char16_t character : text) {
    LETTER letter = {};
    letter.x = static_cast<uint16_t>(x);
    // The box reaches from kHeight above the baseline down to the baseline itself, and the
    // letter's own baseline is one below. LinesOf thus puts the baseline on the lower edge of the
    // box.
    letter.y = static_cast<uint16_t>(baseline - ToldPage::kHeight);
    letter.width = ToldPage::kWidth;
    letter.height = ToldPage::kHeight + 1;
    letter.baseline = baseline + 1;
    letter.code = character;
    letters.AddLetter(letter);
    x += ToldPage::kPitch;
  }
  letters.AddLineEnd();
}

// The text of a zone as documents show it.
std::u16string LettersOf(const DocPage& page) {
  const TextEncoding encoding = EncodingOf(page);
  std::u16string text;
  for (const char code : testkit::TextOf(*page.zones.first)) {
    // Codes from 0x80 up may be negative as char and would miss the table.
    text += encoding.letters[static_cast<uint8_t>(code)];
  }
  return text;
}

TEST_F(OtherAlphabetsTest, LinesTakeTheirLettersAlongOnAPageOfAnother) {
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 900, 400}).Token('e', {1}).Token('O', {1251, 36});
  page.Line(1, 100).Word("\xEC\xE8\xF0").EndLine();
  page.Line(1, 150).Word("xTo").Gap().Word("x").Gap().Word("rn").EndLine();
  // \xB3 is in use here, so it must not be given to one of the Polish letters.
  page.Line(1, 200).Word("\xB3\xE3\xEE\xE4").EndLine().End();

  CLetterCont lines;
  AddLine(u"\u0142\u0105 \u017B\u00F3\u0142-", 0, 150, lines);
  AddLine(u"nowhere", 0, 350, lines);
  DocPage& document = CurrentDocument().page;
  TakeLinesOfOtherAlphabets(lines, document);

  // The third line has the code of a letter that is none of its language: it stays.
  EXPECT_EQ(LettersOf(document),
            u"\u043C\u0438\u0440/\u0142\u0105 \u017B\u00F3\u0142/"
            u"\u0456\u0433\u043E\u0434/");
  const DocLine& line = *document.zones.first->lines.first->next;
  ASSERT_NE(line.events.first, nullptr);
  EXPECT_EQ(line.events.first->tag, 'H') << "the hyphen of a divided word";
  EXPECT_EQ(line.whites.first->start, 37);
  // The space takes a pitch as well: the second word starts with the fourth character, at 3 * 20.
  // Boxes are in pixels, while the gap above is in tenths of a millimetre.
  EXPECT_EQ(line.whites.first->word.box.left, 60);
}

}  // namespace
}  // namespace dorvane
