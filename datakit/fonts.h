// The fonts that the data is made from, and those that judge it: families kept out of the making.
#ifndef DORVANE_DATAKIT_FONTS_H_
#define DORVANE_DATAKIT_FONTS_H_

#include <vector>

#include "testkit/font.h"

namespace dorvane::datakit {

// Every face in regular, bold, italic and bold italic, in a fixed order. Both throw when a family
// is not installed, but for one that judges only where it is.
std::vector<testkit::FontFile> TrainingFonts();
std::vector<testkit::FontFile> HeldOutFonts();

// Beside the training fonts, for Greek letters alone.
std::vector<testkit::FontFile> GreekFonts();

// Beside the training fonts, for what English is printed with: they only add the templates that the
// others lack.
std::vector<testkit::FontFile> ProgramTextFonts();

// The same for figures that are as high as small letters are, and reach as far below the line.
std::vector<testkit::FontFile> OldStyleFonts();

// Letters as tills and ticket machines print them, which have templates of their own.
std::vector<testkit::FontFile> PrinterFonts();

// Those of the training fonts whose letters are all equally wide.
std::vector<testkit::FontFile> TypewriterFonts();

// All that figures are learnt from: the training fonts, and many more.
std::vector<testkit::FontFile> FigureFonts();
std::vector<testkit::FontFile> TypedFigureFonts();
std::vector<testkit::FontFile> FlatThreeFonts();

// TeX's, for print with hairlines: no other common print has any as thin.
std::vector<testkit::FontFile> ThinFonts();

// Neither: fonts that show what the engine makes of letters that it doesn't know.
std::vector<testkit::FontFile> UnknownFonts();
std::vector<testkit::FontFile> BookFonts();  // faces as books of about 1900 have them

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_FONTS_H_
