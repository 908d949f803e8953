// The phrases that the content of a PDF page is made of. All go into the page-text buffer.
//
// A PDF page is measured in points, from its lower left corner. Lengths are told in hundredths: in
// whole points, narrow gaps between words would close.
#ifndef DORVANE_ENGINE_OUTPUT_PDF_EMITTERS_H_
#define DORVANE_ENGINE_OUTPUT_PDF_EMITTERS_H_

#include <cstdint>

#include "engine/output/standard_fonts.h"
#include "engine/runtime/rect.h"

namespace dorvane {

inline constexpr int32_t kPdfPoint = 100;  // one point

struct PdfPoint {
  int32_t x = 0;
  int32_t y = 0;
};

int32_t PdfUnits(int32_t tenths_of_millimetre);  // rounded

// Hundredths as PDF reads them: "12", "12.5" or "-0.25".
struct PdfNumber {
  explicit PdfNumber(int32_t hundredths);

  char text[16];
};

// A place on a page of that height, all in tenths of a millimetre.
PdfPoint PdfPointAt(int32_t x, int32_t y, int32_t page_height);

// --- Lines. They may not stand inside a text object. ---

void PdfRuleLine(const PdfPoint& start, const PdfPoint& end, int32_t width);
void PdfZoneFrame(const PdfPoint& top_left, const PdfPoint& bottom_right, const Rect& borders);
void PdfBlackBox(const PdfPoint& top_left, const PdfPoint& bottom_right);

// --- Text objects. Fonts, scaling, rise and visibility outlast them, places don't. ---

void PdfTextBegin();
void PdfTextEnd();
void PdfRenderMode(bool is_hidden);
void PdfFillWhite();
void PdfFillBlack();
void PdfTextMatrix(const PdfPoint& place);
void PdfFontSelect(const StandardFont& font);
void PdfHorizScale(int32_t percent);  // in hundredths, too
void PdfTextRise(int32_t points);
void PdfRunOpen();
void PdfRunClose();

// --- A picture of a word, outside of text objects. Its pixels come in between, as ASCII85. ---

struct PdfInlineImage {
  int32_t width = 0;
  int32_t height = 0;
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
};
void PdfInlineImageBegin(const PdfInlineImage& image, const PdfPoint& bottom_left);
void PdfInlineImageEnd();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PDF_EMITTERS_H_
