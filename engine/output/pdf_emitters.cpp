/*
 * Converts page places from tenths of a millimetre to hundredths of a point and writes them as
 * operands of PDF operators. PdfUnits makes the conversion and PdfNumber the text. No state is
 * kept here, so callers must pair the Begin and End and the Open and Close functions themselves.
 */
#include "engine/output/pdf_emitters.h"

#include <charconv>
#include <cstdlib>

#include "engine/output/fixed_number.h"
#include "engine/output/page_text_buffer.h"

namespace dorvane {
namespace {

void MoveTo(const PdfPoint& point) {
  PageTextPrint("%s %s m\n", PdfNumber(point.x).text, PdfNumber(point.y).text);
}

void LineTo(const PdfPoint& point) {
  PageTextPrint("%s %s l\n", PdfNumber(point.x).text, PdfNumber(point.y).text);
}

}  // namespace

// A point is 0.353 mm, so 353 becomes 10000, which is 100 points. Adding 176, half the divisor,
// rounds lengths from zero up. The product is taken in 64 bits, as it is 10000 times the argument.
int32_t PdfUnits(int32_t tenths_of_millimetre) {
  return static_cast<int32_t>((int64_t{tenths_of_millimetre} * 100 * kPdfPoint + 176) / 353);
}

PdfNumber::PdfNumber(int32_t hundredths) {
  char* end = text;
  // Written apart from the digits: -25 has the whole part 0, which carries no sign.
  if (hundredths < 0) *end++ = '-';
  const auto [whole, rest] = std::div(std::abs(hundredths), 100);
  end = std::to_chars(end, std::end(text), whole).ptr;
  if (rest != 0) {
    *end++ = '.';
    *end++ = static_cast<char>('0' + rest / 10);
    // A last zero is dropped, but not one before it: 1250 gives "12.5" and 1205 gives "12.05".
    if (rest % 10 != 0) *end++ = static_cast<char>('0' + rest % 10);
  }
  *end = 0;
}

// Turns y round, as PDF counts it upwards: 706 on a page 3000 high gives 84986 - 20000 = 64986.
PdfPoint PdfPointAt(int32_t x, int32_t y, int32_t page_height) {
  return {PdfUnits(x), PdfUnits(page_height) - PdfUnits(y)};
}

// The width comes first because PDF allows no change of the graphics state between building a path
// and painting it.
void PdfRuleLine(const PdfPoint& start, const PdfPoint& end, int32_t width) {
  PageTextPrint("%s w\n", PdfNumber(width).text);
  MoveTo(start);
  LineTo(end);
  PageTextPut("S\n");
}

void PdfZoneFrame(const PdfPoint& top_left, const PdfPoint& bottom_right, const Rect& borders) {
  // A side without a border still moves the pen, so that the next side starts at its own corner.
  const auto draw = [](bool is_drawn, const PdfPoint& end) { (is_drawn ? LineTo : MoveTo)(end); };
  PageTextPut("1 w\n");
  MoveTo(top_left);
  draw(borders.left != 0, {top_left.x, bottom_right.y});
  draw(borders.bottom != 0, bottom_right);
  draw(borders.right != 0, {bottom_right.x, top_left.y});
  draw(borders.top != 0, top_left);
  PageTextPut("S\n");
}

// The operator b fills and strokes in the current colours, so this must come before PdfFillWhite.
void PdfBlackBox(const PdfPoint& top_left, const PdfPoint& bottom_right) {
  MoveTo(top_left);
  LineTo({top_left.x, bottom_right.y});
  LineTo(bottom_right);
  LineTo({bottom_right.x, top_left.y});
  LineTo(top_left);
  PageTextPut("b\n");
}

void PdfTextBegin() {
  PageTextPut("BT\n");
}

void PdfTextEnd() {
  PageTextPut("ET\n");
}

void PdfRenderMode(bool is_hidden) {
  PageTextPut(is_hidden ? "3 Tr\n" : "0 Tr\n");
}

void PdfFillWhite() {
  PageTextPut("1 g\n");
}

void PdfFillBlack() {
  PageTextPut("0 g\n");
}

void PdfTextMatrix(const PdfPoint& place) {
  PageTextPrint("1 0 0 1 %s %s Tm\n", PdfNumber(place.x).text, PdfNumber(place.y).text);
}

void PdfFontSelect(const StandardFont& font) {
  PageTextPrint("/F%d %d Tf\n", font.Index() + 1, font.size);
}

void PdfHorizScale(int32_t percent) {
  PageTextPrint("%s Tz\n", PdfNumber(percent).text);
}

void PdfTextRise(int32_t points) {
  PageTextPrint("%d Ts\n", points);
}

void PdfRunOpen() {
  PageTextPut("(");
}

void PdfRunClose() {
  PageTextPut(") Tj\n");
}

// The q saves the graphics state until the Q of PdfInlineImageEnd, which keeps both matrices away
// from later text. PDF paints an image into a unit square: the second matrix stretches that to the
// picture's size, the first moves it into place.
void PdfInlineImageBegin(const PdfInlineImage& image, const PdfPoint& bottom_left) {
  PageTextPrint("q\n1 0 0 1 %s %s cm\n%s 0 0 %s 0 0 cm\n", PdfNumber(bottom_left.x).text,
                PdfNumber(bottom_left.y).text, PictureLength(image.width, image.x_resolution).text,
                PictureLength(image.height, image.y_resolution).text);
  PageTextPrint("BI\n/W %d\n/H %d\n/BPC 1\n/CS /G\n/F /A85\nID\n", image.width, image.height);
}

void PdfInlineImageEnd() {
  PageTextPut("\nEI\nQ\n");
}

}  // namespace dorvane
