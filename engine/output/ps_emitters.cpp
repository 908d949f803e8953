/*
 * Writes the fragments of PostScript that make up a document, from prolog to pictures, into the
 * page-text buffer. Nothing is remembered between calls, so the caller keeps the order.
 * PsFontSetup defines the operators and fonts that font selection, labels and other letters use,
 * and PsVintShowDefine must precede fitted text. Runs, other letters and image masks are opened
 * and closed by separate calls that must pair up. Positions become whole points with y growing
 * upwards.
 */
#include "engine/output/ps_emitters.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/output/fixed_number.h"
#include "engine/output/page_text_buffer.h"

namespace dorvane {
namespace {

// Makes a font anew, with another encoding.
constexpr std::string_view kReencode =
    "/F {findfont exch scalefont setfont} bind def\n"
    "/RE {\n"
    "findfont begin\n"
    "currentdict dup length dict begin\n"
    "{\n"
    "  1 index /FID ne {def} {pop pop} ifelse\n"
    "   } forall\n"
    "   /FontName exch def dup length 0 ne {\n"
    "  /Encoding Encoding 256 array copy def\n"
    "  0 exch {\n"
    "     dup type /nametype eq {\n"
    "        Encoding 2 index 2 index put\n"
    "        pop 1 add\n"
    "     } {\n"
    "        exch pop\n"
    "     } ifelse\n"
    " } forall\n"
    "    } if pop\n"
    "  currentdict dup end end\n"
    "/FontName get exch definefont pop\n"
    "} bind def\n";

// RE reads a number as the next code to fill and a name as the glyph for it. The 32 names here
// fill 128 to 159, so those that PsFontSetup appends go on at 160. Each /.notdef holds a place;
// without it all later names would shift. The bracket stays open until PsFontSetup closes it.
constexpr std::string_view kEncodingStart =
    "/stdencoding [ 128/Euro/.notdef/quotesinglbase/florin/quotedblbase/ellipsis/dagger\n"
    " /daggerdbl/circumflex/perthousand/Scaron/guilsinglleft/OE/.notdef/Zcaron\n"
    "/.notdef/.notdef/quoteleft/quoteright/quotedblleft/quotedblright/bullet/endash\n"
    "/emdash/tilde/trademark/scaron/guilsinglright/oe/.notdef/zcaron/Ydieresis\n";

// Programs that take the text out of a page know letters by the names of their glyphs, and these by
// their old meaning, with a cedilla.
constexpr std::string_view kRomanianNames =
    "/RU {\n"
    "  dup findfont dup length dict copy dup /FID undef\n"
    "  dup /FontInfo known {\n"
    "    dup /FontInfo get dup length 1 add dict copy\n"
    "    dup /GlyphNames2Unicode << /Tcommaaccent 16#021A /tcommaaccent 16#021B >> put\n"
    "    1 index exch /FontInfo exch put\n"
    "  } if\n"
    "  definefont pop\n"
    "} bind def\n";

// PsFontSelect puts its names together from family and style, and each result must be in this
// list, or the page asks for a font that was never made.
constexpr const char* kFontNames[] = {"Times-Roman",
                                      "Times-Italic",
                                      "Times-Bold",
                                      "Times-BoldItalic",
                                      "Courier",
                                      "Courier-Oblique",
                                      "Courier-Bold",
                                      "Courier-BoldOblique",
                                      "Helvetica",
                                      "Helvetica-Oblique",
                                      "Helvetica-Bold",
                                      "Helvetica-BoldOblique",
                                      "Helvetica-Narrow",
                                      "Helvetica-Narrow-Oblique",
                                      "Helvetica-Narrow-Bold",
                                      "Helvetica-Narrow-BoldOblique"};

// A text that is too narrow is spread, a wide one is compressed.
constexpr std::string_view kVintShow =
    "/VintShow {\n"
    "       /rightXcoordinate exch def\n"
    "       currentpoint /baseline exch def /leftXcoordinate exch def\n"
    "       /boxwidth rightXcoordinate leftXcoordinate sub def\n"
    "       /thestring exch def\n"
    "       gsave\n"
    "           0 setlinewidth\n"
    "           thestring false charpath pathbbox\n"
    "           /y2 exch def /x2 exch def\n"
    "           /y1 exch def /x1 exch def\n"
    "           /bboxwidth x2 x1 sub def\n"
    "       grestore\n"
    "       false\n"
    "       {\n"
    "       x1 y1 moveto x1 y2 lineto rightXcoordinate y2 lineto\n"
    "       rightXcoordinate y1 lineto closepath stroke\n"
    "       } if\n"
    "\n"
    "       /scalefactor boxwidth bboxwidth div def\n"
    "       scalefactor 1.0 gt\n"
    "       {\n"
    "               /spacing boxwidth bboxwidth sub def\n"
    "               leftXcoordinate baseline moveto\n"
    "               thestring length 1 eq\n"
    "               { 0 }\n"
    "               { spacing thestring length 1 sub div }\n"
    "               ifelse\n"
    "               0 thestring ashow\n"
    "       }\n"
    "       {\n"
    "               /spacing boxwidth bboxwidth sub def\n"
    "               leftXcoordinate baseline moveto\n"
    "               gsave\n"
    "                       scalefactor 1 scale\n"
    "               thestring show\n"
    "               grestore\n"
    "       }\n"
    "       ifelse\n"
    " } bind def\n";

// The leading newline lets this follow unfinished text. The font exists only after PsFontSetup.
constexpr std::string_view kLabelFont = "\n9 /_Times-Roman F\n";

void Put(std::string_view text) {
  PageTextPut(text);
}

void LineTo(const PsPoint& point) {
  PageTextPrint("%d %d lineto\n", point.x, point.y);
}

}  // namespace

int32_t PsUnits(int32_t tenths_of_millimetre) {
  // A point is about 3.53 tenths of a millimetre: a height of 2970 gives 841.
  return static_cast<int32_t>(tenths_of_millimetre / 3.53);
}

PsPoint PsPointAt(int32_t x, int32_t y, int32_t page_height) {
  // PostScript counts y from the bottom, so y is taken from the page height. Both are truncated
  // first: y = 1000 on a page 2970 high gives 841 - 283 = 558.
  return {PsUnits(x), PsUnits(page_height) - PsUnits(y)};
}

PsBox PsBoxAt(const Rect& box, int32_t page_height) {
  const PsPoint top_left = PsPointAt(box.left, box.top, page_height);
  const PsPoint bottom_right = PsPointAt(box.right, box.bottom, page_height);
  // The values follow the order of PsBox's fields: top left, top right, bottom left, bottom right.
  return {top_left, {bottom_right.x, top_left.y}, {top_left.x, bottom_right.y}, bottom_right};
}

// ---- The start of a document ----

void PsPrologWrite() {
  Put("%!PS-Adobe-3.0\n");
}

// F and RE must be defined before the loop uses RE. Each built-in font gets a re-encoded copy
// whose name starts with an underscore, such as /_Courier, and the original stays as it was.
void PsFontSetup() {
  Put(kReencode);
  Put(kEncodingStart);
  Put(kLatinGlyphNames);
  Put("] def\n");
  for (const char* name : kFontNames) PageTextPrint("stdencoding /_%s /%s RE\n", name, name);
}

void PsVintShowDefine() {
  Put(kVintShow);
}

// ---- The page ----

void PsPageComment(int32_t page_number) {
  // Each pair of percent signs prints as one, so the line starts with two. The number serves both
  // as the page's label and as its position in the document.
  PageTextPrint("%%%%Page: %d %d\n", page_number, page_number);
}

// The save comes first, so that PsOtherLettersEnd can undo all that follows. The fonts are
// replaced under their usual names, so PsFontSelect works unchanged in between. RU runs before RE
// because RE copies the font's entries, including the glyph names that RU adds. The letters go
// inside an array in the form RE reads.
void PsOtherLettersBegin(std::string_view letters) {
  Put("/pagestate save def\n/pageencoding [");
  Put(letters);
  Put("\n] def\n");
  Put(kRomanianNames);
  for (const char* name : kFontNames) {
    PageTextPrint("/_%s RU pageencoding /_%s /_%s RE\n", name, name, name);
  }
}

// Brings back the fonts, too.
void PsOtherLettersEnd() {
  Put("pagestate restore\n");
}

// The position is in the coordinates in force, so it is near the top of a sheet 792 points high
// only while PsPageScale has not changed them. The gsave keeps colour, font and current point from
// leaking into the page.
void PsDocumentLabel(const char* name) {
  Put("gsave\n");
  PsSetColour(kPsMagenta);
  Put("20 775 moveto\n");
  Put(kLabelFont);
  Put("(");
  for (const char* character = name; *character != 0; ++character) {
    // Parentheses and backslashes have a meaning within a PostScript string, so a(b is written as
    // a\(b.
    if (std::string_view("()\\").find(*character) != std::string_view::npos) Put("\\");
    PageTextPutByte(static_cast<uint8_t>(*character));
  }
  Put(") show\ngrestore\n");
}

// Large pages are made smaller, small ones begin at the top of the sheet.
void PsPageScale(const Rect& page, double size_on_paper) {
  constexpr int32_t kSheetWidth = 532, kSheetHeight = 752, kSheetTop = 792, kMargin = 40;
  const int32_t width = PsUnits(page.right);
  const int32_t height = PsUnits(page.bottom);
  const auto paper_percent = static_cast<int32_t>(std::lround(100 * size_on_paper));
  // Both sides are multiplied by 100 to compare in whole numbers.
  if (width * paper_percent > 100 * kSheetWidth || height * paper_percent > 100 * kSheetHeight) {
    // The side that exceeds the sheet by more points sets the scale. A page of 1000 by 1500 points
    // exceeds it by 468 and 748, so height decides: 75200 / 1500 gives 50 percent. The margin is
    // moved after scaling, so it shrinks as well, here to 20 points.
    const bool is_tall = width - kSheetWidth <= height - kSheetHeight;
    const int32_t percent = is_tall ? 100 * kSheetHeight / height : 100 * kSheetWidth / width;
    if (percent > 1) {
      PageTextPrint(".%02d .%02d scale\n%d %d translate\n", percent, percent, kMargin, kMargin);
      return;
    }
  }
  // The number is printed as two decimals, and 100 would read as .100, a tenth; full size
  // therefore needs no scale.
  if (paper_percent < 100) PageTextPrint(".%02d .%02d scale\n", paper_percent, paper_percent);
  // The sheet's height is divided by the scale, as the move is in scaled units. At 50 percent a
  // page 841 high moves up by 1584 - 841 = 743, and its top lands at (743 + 841) / 2 = 792.
  PageTextPrint("0 %d translate\n", 100 * kSheetTop / paper_percent - height);
}

void PsBoxOutline(const PsBox& box) {
  Put("\nnewpath\n1 setlinewidth\n");
  PsMoveTo(box.top_left);
  for (const PsPoint& corner : {box.bottom_left, box.bottom_right, box.top_right, box.top_left}) {
    LineTo(corner);
  }
  Put("stroke\n");
}

void PsRuleLine(const PsPoint& start, const PsPoint& end, int32_t width) {
  PageTextPrint("\nnewpath\n%d setlinewidth\n", width);
  PsMoveTo(start);
  LineTo(end);
  Put("stroke\n");
}

// The fields of borders serve as flags, one for each side. A side without a border is still drawn,
// but in yellow.
void PsZoneFrame(const PsBox& box, const Rect& borders, PsColour colour_afterwards) {
  const auto draw = [](bool is_drawn, const PsPoint& end) {
    PsSetColour(is_drawn ? kPsBlack : kPsYellow);
    LineTo(end);
    Put("stroke\n");
  };
  Put("\nnewpath\n1 setlinewidth\n");
  PsSetColour(kPsBlack);
  // A stroke has one colour and clears the path along with the current point, so each side is a
  // path of its own with its own move.
  PsMoveTo(box.top_left);
  draw(borders.left != 0, box.bottom_left);
  PsMoveTo(box.bottom_left);
  draw(borders.bottom != 0, box.bottom_right);
  PsMoveTo(box.bottom_right);
  draw(borders.right != 0, box.top_right);
  PsMoveTo(box.top_right);
  draw(borders.top != 0, box.top_left);
  PsSetColour(colour_afterwards);
}

void PsShowpage() {
  Put("showpage\n");
}

void PsMoveTo(const PsPoint& point) {
  PageTextPrint("%d %d moveto\n", point.x, point.y);
}

void PsSetColour(PsColour colour) {
  // The colour is text with three numbers, which become the operands of setrgbcolor.
  Put(colour);
  Put(" setrgbcolor\n");
}

// ---- Text ----

void PsFontSelect(const StandardFont& font) {
  // The style is the index: 0 plain, 1 bold, 2 slanted, 3 both. This order differs from that of
  // kFontNames. Size 10, narrow Helvetica and style 3 give "10 /_Helvetica-Narrow-BoldOblique F".
  constexpr const char* kTimesStyles[] = {"-Roman", "-Bold", "-Italic", "-BoldItalic"};
  constexpr const char* kStyles[] = {"", "-Bold", "-Oblique", "-BoldOblique"};
  const char* family = "Courier";
  if (font.family == StandardFamily::kTimes) family = "Times";
  if (font.family == StandardFamily::kHelvetica) {
    family = font.is_narrow ? "Helvetica-Narrow" : "Helvetica";
  }
  const auto& styles = font.family == StandardFamily::kTimes ? kTimesStyles : kStyles;
  PageTextPrint("%d /_%s%s F\n", font.size, family, styles[font.style]);
}

// What the caller writes until the run is closed is inside a PostScript string, so it has to be
// escaped.
void PsRunOpen() {
  Put("(");
}

void PsRunClose() {
  Put(") show\n");
}

// The right edge is in points, and the text starts at the current point. From 100 to 160, six
// letters with 50 points of ink get 10 / 5 = 2 points more between them; 75 points of ink are
// scaled by 0.8. VintShow divides by the width of the ink, so the text must have some.
void PsRunCloseFitted(int32_t right) {
  PageTextPrint(") %d VintShow\n", right);
}

// ---- Marks ----

void PsLabelFont() {
  Put(kLabelFont);
}

// Each gsave and grestore pair returns to the same current point, so square and label are both
// placed from it, and the text that follows is not moved.
void PsGroupMarker(int32_t number, bool is_centred) {
  Put("gsave\n0 4 rmoveto\n0 3 rlineto\n3 0 rlineto\n0 -3 rlineto\nfill\nstroke\ngrestore\n");
  Put("gsave\n");
  PsLabelFont();
  Put("3 0 rmoveto\n");
  if (is_centred) {
    Put("(c) show\n");
  } else {
    PageTextPrint("(%d) show\n", number);
  }
  Put("grestore\n");
}

// The path has only two lines; fill closes it into a triangle.
void PsBlockMarker(int32_t number) {
  Put("gsave\n0 6 rlineto\n6 0 rlineto\nfill\nstroke\ngrestore\n");
  Put("gsave\n");
  PsLabelFont();
  PageTextPrint("5 0 rmoveto\n(%d) show\ngrestore\n", number);
}

void PsZoneEndMark() {
  Put("gsave\n0 -4 rmoveto\n0 3 rlineto\n3 0 rlineto\n0 -3 rlineto\nfill\nstroke\ngrestore\n");
}

// ---- Pictures ----

void PsImageMask(const PictureInfo& picture, const PsPoint& bottom_left) {
  // Both this gsave and the dictionary begun below stay open until PsImageMaskEnd.
  Put("gsave\n");
  PsSetColour(kPsBlack);
  PageTextPrint("10 dict begin\n/picstr %d string def\n%d %d translate\n", picture.bytes_per_row,
                bottom_left.x, bottom_left.y);
  // An image fills the unit square, so the scale gives it its printed size.
  PageTextPrint("%s %s  scale\n\n", PictureLength(picture.width, picture.x_resolution).text,
                PictureLength(picture.height, picture.y_resolution).text);
  // The matrix turns the picture over, because its rows run from the top down while y grows
  // upwards. With "false", bits of 0 are painted.
  PageTextPrint("%d %d false\n[%d 0 0 -%d 0 %d]\n", picture.width, picture.height, picture.width,
                picture.height, picture.height);
  // The data is read from the program text itself, one row of picstr's length at a time. The rows
  // that follow must add up to height times bytes_per_row, or imagemask would read on into the
  // commands after them.
  Put("{ currentfile picstr readhexstring pop } bind\nimagemask\n");
}

// The mask paints where a bit is 0.
void PsImageHexData(std::span<const uint8_t> rows) {
  constexpr size_t kFirstLine = 32, kOtherLines = 31;
  constexpr char kDigits[] = "0123456789abcdef";
  // Room for 32 bytes as 64 digits, and a newline.
  char line[2 * kFirstLine + 1];
  size_t room = kFirstLine;
  while (!rows.empty()) {
    const size_t count = std::min(room, rows.size());
    char* digit = line;
    for (const uint8_t byte : rows.first(count)) {
      // Ink is 1 in the rows but must be 0 in the mask: 0xF0 is written as 0f.
      const auto inverse = static_cast<uint8_t>(~byte);
      *digit++ = kDigits[inverse >> 4];
      *digit++ = kDigits[inverse & 15];
    }
    // A line that isn't full gets its newline after the loop. readhexstring skips newlines, so
    // they may fall within a row.
    if (count == room) *digit++ = '\n';
    Put({line, static_cast<size_t>(digit - line)});
    rows = rows.subspan(count);
    room = kOtherLines;
  }
  Put("\n");
}

void PsImageMaskEnd() {
  // This closes the dictionary first and then the graphics state, the reverse of how PsImageMask
  // opened them.
  Put("\nend\n");
  PsSetColour(kPsBlack);
  Put("grestore\n");
}

}  // namespace dorvane
