// The standard fonts that every reader of PostScript and PDF brings along, and how wide their
// characters are. Documents that use no other fonts need not carry any.
#ifndef DORVANE_ENGINE_OUTPUT_STANDARD_FONTS_H_
#define DORVANE_ENGINE_OUTPUT_STANDARD_FONTS_H_

#include <cstdint>
#include <string_view>

#include "engine/document/document_records.h"

namespace dorvane {

enum class StandardFamily : int { kCourier = 0, kHelvetica = 1, kTimes = 2 };

struct StandardFont {
  StandardFamily family = StandardFamily::kCourier;
  int style = 0;  // 0 roman, 1 bold, 2 italic, 3 both
  bool is_narrow = false;
  int32_t size = 1;  // in points

  int Index() const { return 4 * static_cast<int>(family) + style; }  // 0 to 11
};
constexpr StandardFont StandardFontAt(int index) {
  return {.family = static_cast<StandardFamily>(index / 4), .style = index % 4};
}

// PostScript shows fonts with an unknown name by their pitch, PDF in Courier.
StandardFont PsFontOf(const DocFont& font);
StandardFont PdfFontOf(const DocFont& font);

// The glyphs of the codes from 160 on, as both languages name them in an encoding.
extern const std::string_view kLatinGlyphNames;

// The advance of a character of code page 1252, in thousandths of the font's size.
int StdFontWidth(const StandardFont& font, uint8_t code);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_STANDARD_FONTS_H_
