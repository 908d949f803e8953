/*
 * Checks that the truth which comes with a drawn page agrees with its pixels, and that fonts and
 * UTF-8 conversion, on which the drawing rests, behave. The page tests draw text and compare
 * character boxes, numbers and rebuilt text with the image or the source. The fonts are looked up
 * by family name, so DejaVu and Liberation have to be installed.
 */
#include "testkit/text_page.h"

#include <gtest/gtest.h>

#include <cmath>

#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

TEST(TextPage, TruthFitsTheInk) {
  // Wide tracking keeps the characters apart, so that each has its ink for itself.
  const TextStyle style = {.font = InstalledFont("DejaVu Sans"), .points = 11, .tracking = 8};
  const TextPage page = DrawText("Ägypten, ½ fix\nx", style);
  EXPECT_EQ(page.Text(), "Ägypten, ½ fix\nx");
  PageImage rest = page.image;
  for (const TrueChar& character : page.chars) {
    const Rect& box = character.box;
    // Looking 3 pixels beyond the box on each side shows both that the box is tight and that no
    // neighbour's ink comes near.
    const Rect around = {box.left - 3, box.top - 3, box.right + 3, box.bottom + 3};
    EXPECT_EQ(page.image.InkBox(around), box) << static_cast<unsigned>(character.code);
    if (character.code == 'x') {
      EXPECT_LE(std::abs(character.baseline - box.bottom), 0.5);
    }
    rest.Fill(box, false);
  }
  // With every character's box blanked, any ink left over would belong to no character.
  EXPECT_EQ(rest.InkCount(), 0);
  EXPECT_EQ(page.chars.back().line, 1);
}

TEST(TextPage, ColumnsFillOneAfterTheOtherAndKeepToTheirWidth) {
  std::string text;
  for (int i = 0; i < 200; ++i) text += "word" + std::to_string(i) + " ";
  const PageSetup setup = {.width = 200, .height = 100, .margin = 10, .dpi = 200};
  const TextPage page = DrawPage(setup, {{.runs = {{text, {.points = 8}}},
                                          .columns = 2,
                                          .gutter = 20,
                                          .alignment = Alignment::kJustified}});
  const double scale = 200 / 72.0;
  const std::vector<Rect> lines = page.Boxes(&TrueChar::line);
  ASSERT_EQ(lines.size(), 16u);  // 80 points hold 8 lines of 9.6
  for (size_t i = 0; i < lines.size(); ++i) {
    // The second column starts at 110 points: 10 of margin, 80 of column and 20 of gutter.
    const double left = (i < 8 ? 10 : 110) * scale;
    EXPECT_NEAR(lines[i].left, left, 2) << "line " << i;
    EXPECT_NEAR(lines[i].right, left + 80 * scale, 4) << "line " << i;
    EXPECT_EQ(lines[i].top > lines[i == 0 ? 8 : i - 1].top, i != 0 && i != 8) << "line " << i;
  }

  // What did not fit is missing at the end, and nowhere else.
  std::string read = page.Text();
  // Line ends replace the blanks of the source, so they are turned back before the comparison.
  for (char& c : read) c = c == '\n' ? ' ' : c;
  EXPECT_EQ(read, text.substr(0, read.size()));
}

TEST(TextPage, BlocksRunsAndStylesAreToldApart) {
  const TextStyle bold = {.font = InstalledFont("Liberation Sans", "Bold"), .points = 14};
  const TextPage page =
      DrawPage({}, {{.runs = {{"Ti", bold}, {"tle", {.points = 14, .slant = 0.2}}}},
                    {.runs = {{"\nsecond  block", {.points = 9, .underline = true}}}, .top = 40}});
  // The leading '\n' makes an empty line without a number, and the double blank counts as one gap.
  EXPECT_EQ(page.Text(), "Title\nsecond block");
  EXPECT_EQ(page.Boxes(&TrueChar::run).size(), 3u);
  // "Ti" and "tle" are two runs but one word, as no space parts them.
  EXPECT_EQ(page.Boxes(&TrueChar::word).size(), 3u);
  const std::vector<Rect> blocks = page.Boxes(&TrueChar::block);
  ASSERT_EQ(blocks.size(), 2u);
  EXPECT_LT(blocks[0].bottom, blocks[1].top);
  // The underline runs on below the gap between the words.
  const std::vector<Rect> words = page.Boxes(&TrueChar::word);
  const Rect gap = {words[1].right + 1, 0, words[2].left - 1, page.image.height - 1};
  EXPECT_EQ(page.image.InkBox(gap).Width(), gap.Width());
}

TEST(Font, DrawsTextByItself) {
  Font font({.font = InstalledFont("DejaVu Sans"), .points = 12}, 300);
  const DrawnText drawn = font.Draw(U"T.", 4);
  const PageImage image = drawn.ink.Threshold();
  ASSERT_EQ(drawn.boxes.size(), 2u);
  Rect both = drawn.boxes[0];
  BoxUnion(both, drawn.boxes[1]);
  // The boxes together must cover all ink. With 4 pixels of margin, the last inked column is width
  // - 5.
  EXPECT_EQ(image.InkBox(), both);
  EXPECT_NEAR(both.left, 4, 1);
  EXPECT_NEAR(both.right, image.width - 5, 1);
  EXPECT_NEAR(both.bottom, drawn.baseline, 0.5);
  EXPECT_NEAR(both.top, 4, 1);
  EXPECT_NEAR(both.bottom, image.height - 5, 1);
  // A private-use code point, for which the font is expected to have no glyph.
  EXPECT_THROW(font.Draw(U"\U0010FFFD"), std::runtime_error);
}

TEST(Font, FindsWhatIsInstalled) {
  EXPECT_TRUE(InstalledFont("Liberation Serif", "Bold Italic").bold);
  EXPECT_TRUE(InstalledFont("DejaVu Sans Mono").fixed_width);
  EXPECT_THROW(InstalledFont("No Such Family"), std::runtime_error);
}

TEST(Utf8, GoesThereAndBack) {
  // One character for each length in UTF-8, from one byte to four.
  const std::string text = "a\u00e4\u20ac\U0001F600";
  const std::u32string codes = FromUtf8(text);
  EXPECT_EQ(codes, U"a\u00e4\u20ac\U0001F600");
  std::string back;
  for (char32_t code : codes) AppendUtf8(back, code);
  EXPECT_EQ(back, text);
  // A lead byte with nothing behind it, one followed by a plain letter, a lone continuation byte,
  // and a byte that UTF-8 does not use.
  for (const char* broken : {"\xE4", "\xC3x", "\x80", "\xFF"}) {
    EXPECT_THROW(FromUtf8(broken), std::invalid_argument);
  }
}

}  // namespace
}  // namespace dorvane::testkit
