/*
 * Checks that full stops and commas which run into the letter before them are parted from it.
 * Three tests draw small, tightly tracked lines and expect the whole reader to return the same
 * text; there SegmentWord calls the parting, after it has joined broken letters. The other two
 * build a word from given readings, put a drawn picture of letter and mark into one letter, set
 * the line's measures and call PartTouchingMarks directly, so nothing before it can change the
 * outcome.
 */
#include "engine/words/cut/touching_marks.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "testkit/blob_chain.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// The tails of t, l and d run into the marks behind them.
TEST(TouchingMarks, StandBehindTheirLetters) {
  testkit::WordReader reader;
  const testkit::TextStyle style = {
      .font = testkit::InstalledFont("Caladea", "Italic"), .points = 11, .tracking = -0.4};
  // Commas follow t and l, and the full stop follows d; the other t, l and d must not gain a mark.
  const std::string text = "at last, the mill, they said.\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  EXPECT_EQ(reader.live_records(), 0);
}

// A 1 with a decimal point at its foot looks like an L, as codes have.
TEST(TouchingMarks, StandBehindTheFiguresOfAmounts) {
  // Each amount has a 1 before its point. In "11.25" the first 1 has none, so a point found there
  // fails, too.
  const struct {
    double points, weight, tracking;
    std::string text;
  } kCases[] = {{7, 0.15, -0.3, "$41.66 and $81.22 or $2,351.55\n"},
                {7, 0.15, -0.1, "41.37 231.76\n"},
                {8, 0.15, -0.1, "841.98 701.44\n"},
                {7, 0.15, -0.3, "11.25 41.75 31.00 1.3127\n"},
                {7, 0.2, -0.3, "11.45 11.75 61.50\n"}};
  for (const auto& [points, weight, tracking, text] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle style = {.font = testkit::InstalledFont("Caladea"),
                                      .points = points,
                                      .weight = weight,
                                      .tracking = tracking};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  }
}

// At the foot of the 1, a part of the next figure looks like a point. No hour has one.
TEST(TouchingMarks, AnHourHasNoPoint) {
  SetRecognitionResolution(300, 300);
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::Font font({.font = testkit::InstalledFont("Caladea"), .points = 9, .tracking = -0.4},
                     300);
  // The picture is the same both times, and only the third reading differs: 12715 becomes 1.2715,
  // but 12:15 must not become 1.2:15.
  for (const auto& [third, text] : {std::pair(": 800", "12:15"), {"7 800", "1.2715"}}) {
    testkit::MadeWord word({"1 700", "2 850", third, "1 800", "5 800"});
    Letter& one = word.letter(0);
    one.glyph = testkit::GlyphFromImage(Worn(font.Draw(U"1.", 3).ink, testkit::kCleanScan, 1));
    // Box edges are inclusive: a picture 10 columns wide with its left edge at 5 ends at 14.
    one.box.right = one.box.left + one.glyph.width - 1;
    one.box.bottom = one.box.top + one.glyph.height - 1;
    word.line().references = {
        .is_known = true, .baseline = one.box.bottom, .x_height = 2 * one.glyph.height / 3};
    PartTouchingMarks(*word, kFinalRun);
    EXPECT_EQ(word.Text(), text);
  }
}

// Where letters lean, the mark lies below the end of the last one.
TEST(TouchingMarks, StandBehindHeavyItalics) {
  const struct {
    // The marks follow s, e, h, t and l, so the rule can't rest on the shape of one ending.
    const char *font, *style;
    double points, weight;
    std::string text;
  } kCases[] = {{"Caladea", "Italic", 8, 0.15, "six days, then move.\n"},
                {"Caladea", "Italic", 8, 0.15, "an inch. The line.\n"},
                {"Liberation Serif", "Bold Italic", 9, 0, "if this is right, it is his.\n"},
                {"Charis SIL", "Italic", 8, 0, "six mills, pl. and al. alike.\n"}};
  for (const auto& [font, style, points, weight, text] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle heavy = {.font = testkit::InstalledFont(font, style),
                                      .points = points,
                                      .weight = weight,
                                      .tracking = -0.3};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, heavy)), text);
  }
}

// When the word was cut anew, the full stop under the arm went with the f.
TEST(TouchingMarks, AFullStopUnderAnArmIsNoPartOfTheLetter) {
  SetRecognitionResolution(300, 300);
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::Font font({.font = testkit::InstalledFont("P052", "Italic"), .points = 9}, 300);
  // The second letter reads as f alone, so the word starts as "cf)" and the full stop must come
  // from the picture.
  testkit::MadeWord word({"c 900", "f 750", ") 600"});
  Letter& f = word.letter(1);
  f.glyph = testkit::GlyphFromImage(Worn(font.Draw(U"f.", 3).ink, testkit::kCleanScan, 1));
  f.box.right = f.box.left + f.glyph.width - 1;
  f.box.bottom = f.box.top + f.glyph.height - 1;
  LineReferences& line = word.line().references;
  line.is_known = true;
  line.x_height = 17;
  line.baseline = f.box.top + 27;
  // Four rows and columns with both edges counted, standing on the baseline and ending at the
  // letter's right edge.
  const Rect dot = {f.box.right - 3, line.baseline - 3, f.box.right, line.baseline};
  // The dot is a blob of its own here, though the letter's picture and box take it in.
  word->blobs = testkit::MakeBlobChain({word.letter(0).box, f.box, dot, word.letter(2).box});
  PartTouchingMarks(*word, kFinalRun);
  EXPECT_EQ(word.Text(), "cf.)");
}

}  // namespace
}  // namespace dorvane
