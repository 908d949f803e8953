/*
 * Draws pages as ink of one bit, hands RemoveUprightLines the ink with the boxes of its shapes,
 * and compares what is left, pixel by pixel, with an expected page. The call changes the ink in
 * place, so each test keeps the expected page in a picture of its own. The result doesn't tell
 * whether ink went: it's false where a turned heading is removed from a page, but true for strips
 * and for the headings of columns. The canvas is square, so a drawing turned by 90 degrees still
 * covers it exactly.
 */
#include "pagescan/upright_lines.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>

#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr l_int32 kSide = 1500;

PixPointer Drawn(const std::string& text, double line_spacing = 1.2) {
  const testkit::PageImage image =
      testkit::DrawPage({}, {{.runs = {{text}}, .line_spacing = line_spacing}}).image;
  PixPointer ink = Checked(pixCreate(kSide, kSide, 1));
  for (int y = 0; y < std::min(image.height, kSide); ++y) {
    for (int x = 0; x < std::min(image.width, kSide); ++x) {
      pixSetPixel(ink.get(), x, y, image.Get(x, y));
    }
  }
  return ink;
}

// A column of dates, whose slashes are higher than their figures at both ends.
PixPointer Dates() {
  // A slash has 17 + 2 * 4 = 25 rows, which leaves only 8 blank ones before the slash below it.
  // The blank columns 111 and 123 keep the three blocks of a row apart as shapes.
  constexpr l_int32 kPitch = 33, kFigure = 17, kBeyond = 4;
  PixPointer ink = Checked(pixCreate(kSide, kSide, 1));
  const auto fill = [&ink](l_int32 left, l_int32 top, l_int32 height) {
    pixRasterop(ink.get(), left, top, 11, height, PIX_SET, nullptr, 0, 0);
  };
  for (l_int32 top = 20; top < 20 + 9 * kPitch; top += kPitch) {
    fill(100, top, kFigure);
    fill(112, top - kBeyond, kFigure + 2 * kBeyond);
    fill(124, top, kFigure);
  }
  return ink;
}

// Those of a table on paper that lies askew.
PixPointer SlopingRules() {
  // Each rule falls by 90 pixels, but the next begins only 36 further down, so that their boxes
  // overlap: the first spans about rows 100 to 190, and the next two begin at 136 and 172.
  constexpr l_int32 kPitch = 36, kLength = 940, kRise = 90;
  PixPointer ink = Checked(pixCreate(kSide, kSide, 1));
  for (l_int32 top = 100; top < 100 + 9 * kPitch; top += kPitch) {
    pixRenderLine(ink.get(), 200, top, 200 + kLength, top + kRise, 3, L_SET_PIXELS);
  }
  return ink;
}

// A picture of dark and light stripes, as high as several lines of the text beside it.
PixPointer StripesBesideText() {
  PixPointer ink = Drawn("Jill Oakes\nOllie Hill\nZara Quill\nJill Oakes\nOllie Hill\nZara Quill");
  l_int32 left = kSide, top = kSide, right = 0, bottom = 0;
  for (const ShapeBox& shape : ShapeBoxes(ink.get())) {
    left = std::min(left, shape.left);
    top = std::min(top, shape.top);
    right = std::max(right, shape.Right());
    bottom = std::max(bottom, shape.Bottom());
  }
  constexpr l_int32 kStripes = 5;
  // Beside a text 250 pixels high, the stripes are 50 apart, each 40 high and 300 wide, with 10
  // blank rows between them.
  const l_int32 pitch = (bottom - top) / kStripes;
  for (l_int32 i = 0; i < kStripes; ++i) {
    pixRasterop(ink.get(), right + 10, top + i * pitch, 6 * pitch, 4 * pitch / 5, PIX_SET, nullptr,
                0, 0);
  }
  return ink;
}

TEST(UprightLines, AreNoneOfThePageItself) {
  const PixPointer heading = Drawn("Fire drill");
  const struct {
    const char* name;
    PixPointer page;
    l_int32 turns;  // of the heading, by 90 degrees; 0 if there is none
  } kCases[] = {
      {"upwards", Drawn("Jill Oakes\nOllie Hill\nZara Quill"), 3},
      {"downwards", Drawn("Jill Oakes\nOllie Hill\nZara Quill"), 1},
      {"close lines of capitals", Drawn("HILL\nHILL\nHILL\nHILL\nHILL\nHILL\nHILL", 0.9), 0},
      {"close lines that end alike",
       Drawn("a lilly 1\na lilly 3\na lilly 9\na lilly 2\na lilly 4\na lilly 7\na lilly 8", 0.9),
       0},
      {"the slashes of dates", Dates(), 0},
      {"sloping rules", SlopingRules(), 0},
      {"stripes beside text", StripesBesideText(), 0},
      {"a column of figures", Drawn("1\n8\n3\n0\n9\n2\n8\n6", 1), 0},
  };
  for (const auto& [name, page, turns] : kCases) {
    SCOPED_TRACE(name);
    PixPointer ink = Checked(pixCopy(nullptr, page.get()));
    if (turns != 0) {
      // Three clockwise quarter turns make the heading read upwards, and one makes it read
      // downwards. The expected page remains the one without it.
      const PixPointer turned = Checked(pixRotateOrth(heading.get(), turns));
      pixOr(ink.get(), ink.get(), turned.get());
      // If the heading added no ink, the comparison below would hold even when nothing was
      // removed.
      ASSERT_GT(CountPixels(ink.get()), CountPixels(page.get()));
    }
    EXPECT_FALSE(RemoveUprightLines(ShapeBoxes(ink.get()), ink.get(), nullptr));
    l_int32 is_same = 0;
    pixEqual(ink.get(), page.get(), &is_same);
    EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(page.get());
  }
}

// Their letters are level with the same ones on the strips beside them, as those of a page's lines
// are.
TEST(UprightLines, MayStandOnStripsToTearOff) {
  constexpr l_int32 kStrips = 6, kPitch = 90;
  const PixPointer notice = Drawn("Piano lessons for all\nFriendly and patient");
  const PixPointer strip = Checked(pixRotateOrth(Drawn("Mr Dale 01865 224 906").get(), 3));
  PixPointer ink = Checked(pixCopy(nullptr, notice.get()));
  // PIX_PAINT adds ink to what is there, so the copies, at 0, 90 and so on up to 450, erase
  // neither the notice nor each other. What is shifted past the right edge is clipped.
  for (l_int32 i = 0; i < kStrips; ++i) {
    pixRasterop(ink.get(), i * kPitch, 0, kSide, kSide, PIX_PAINT, strip.get(), 0, 0);
  }
  ASSERT_GT(CountPixels(ink.get()), CountPixels(notice.get()));
  EXPECT_TRUE(RemoveUprightLines(ShapeBoxes(ink.get()), ink.get(), nullptr));
  l_int32 is_same = 0;
  pixEqual(ink.get(), notice.get(), &is_same);
  EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(notice.get());
}

// Cuts a picture to the box around its ink, so that its width and height are those of the letters
// and can be used to place them.
PixPointer InkOnly(const PixPointer& picture) {
  Pix* ink = nullptr;
  pixClipToForeground(picture.get(), &ink, nullptr);
  return Checked(ink);
}

// The headings of a rota are as alike as strips, but what stands below them is its text.
TEST(UprightLines, LeaveWhatStandsBelowHeadings) {
  constexpr l_int32 kPitch = 80, kTop = 50, kGap = 25;
  const PixPointer heading = Checked(pixRotateOrth(InkOnly(Drawn("Mon 12")).get(), 3));
  const l_int32 width = pixGetWidth(heading.get()), height = pixGetHeight(heading.get());
  // The shifts are also kept by themselves, as they are what must be left when the headings are
  // gone.
  PixPointer shifts = Checked(pixCreate(kSide, kSide, 1));
  PixPointer ink = Checked(pixCreate(kSide, kSide, 1));
  l_int32 left = kPitch;
  for (const char* const shift : {"E", "E", "L", "x", "L", "E", "c"}) {
    const PixPointer letter = InkOnly(Drawn(shift));
    // Puts both on the same middle: a letter 16 wide below a heading 30 wide begins 7 pixels
    // further right.
    const l_int32 middle = left + (width - pixGetWidth(letter.get())) / 2;
    pixRasterop(shifts.get(), middle, kTop + height + kGap, pixGetWidth(letter.get()),
                pixGetHeight(letter.get()), PIX_SRC, letter.get(), 0, 0);
    pixRasterop(ink.get(), left, kTop, width, height, PIX_SRC, heading.get(), 0, 0);
    left += kPitch;
  }
  pixOr(ink.get(), ink.get(), shifts.get());
  EXPECT_TRUE(RemoveUprightLines(ShapeBoxes(ink.get()), ink.get(), nullptr));
  l_int32 is_same = 0;
  pixEqual(ink.get(), shifts.get(), &is_same);
  EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(shifts.get());
}

}  // namespace
}  // namespace dorvane
