#include "datakit/fonts.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

namespace dorvane::datakit {
namespace {

using testkit::FontFile;

// Text faces for long reading and for letters; no light, condensed, script or display faces.
// Makers name the four styles differently.
constexpr std::string_view kTraining[] = {
    "Liberation Serif",
    "DejaVu Serif",
    "FreeSerif",
    "Nimbus Roman",
    "C059",
    "P052",
    "URW Bookman",
    "Noto Serif",
    "Charis SIL",
    "Liberation Sans",
    "DejaVu Sans",
    "FreeSans",
    "Nimbus Sans",
    "URW Gothic",
    "Noto Sans",
    "Roboto",
    "Open Sans",
    "Liberation Mono",
    "DejaVu Sans Mono",
    "FreeMono",
    "Nimbus Mono PS",
    "Courier Prime",
    "PT Serif",
    "PT Sans",
    "EB Garamond",
    "Vollkorn",
    "Old Standard TT",
    "Cabin",
    "Linux Libertine O",
    "Baskervald ADF Std",
    "Romande ADF Std",
    "Junicode Two Beta",
};
// Greek letters have more shapes than others: some fonts curl the ρ and give the η no tail.
constexpr std::string_view kGreekTraining[] = {"GFS Artemisia", "GFS Didot"};
// Program text in mathematical manuals: its %, f and m are unlike those of all others.
constexpr std::string_view kProgramText[] = {"CMU Typewriter Text"};
// As tills, ticket machines and label printers set their letters dot by dot, with a stroke or a dot
// in their noughts.
constexpr std::string_view kPrinterDots[] = {
    "Terminus (TTF)", "Spleen 12x24", "Spleen 8x16",    "Spleen 6x12", "ProggyTinyTT",
    "Unifont",        "DotGothic16",  "IBM 3270",       "OCRA",        "OCR B",
    "Hack",           "Inconsolata",  "JetBrains Mono",
};
// Of these only the figures that are as high as small letters are, and reach below the line.
constexpr std::string_view kOldStyle[] = {
    "Junicode Two Beta",     "Linux Libertine O", "GFS Didot", "Noto Serif",
    "Linden Hill",           "EB Garamond",       "Vollkorn",  "ElstobD",
    "Goudy Bookletter 1911", "CMU Concrete",
};
// What bills, forms and lists are printed in beside all others, for their figures alone.
constexpr std::string_view kFigures[] = {
    "Nimbus Sans Narrow",
    "Roboto Condensed",
    "PT Sans Narrow",
    "PT Sans Caption",
    "PT Mono",
    "Noto Sans Display",
    "Noto Serif Display",
    "Noto Sans Mono",
    "Go Mono",
    "CMU Sans Serif",
    "CMU Typewriter Text",
    "Linux Biolinum O",
    "Inter Display",
    "Roboto Slab",
    "Cantarell",
    "Dosis",
    "Fantasque Sans Mono",
    "League Mono",
    "Comic Neue",
};
// More of them: typewriters' and terminals' faces, narrow and geometric ones.
constexpr std::string_view kMoreFigures[] = {
    "Anonymous Pro",
    "Oxygen Mono",
    "Fira Code",
    "Agave",
    "mononoki",
    "Yanone Kaffeesatz",
    "IBM 3270 Condensed",
    "Comfortaa",
    "League Spartan",
    "Accanthis ADF Std",
    "Liberation Sans Narrow",
    "Monoid",
};
// Typewriters' faces, with slabs at their 1 if nowhere else.
constexpr std::string_view kTypedFigures[] = {
    "CMU Typewriter Text", "CMU Concrete",     "FreeMono",      "Nimbus Mono PS", "Courier Prime",
    "Liberation Mono",     "DejaVu Sans Mono", "Anonymous Pro", "GNUTypewriter",
};
// Their Ʒ is a typed 3 with a flat top to the life.
constexpr std::string_view kFlatThrees[] = {
    "CMU Typewriter Text", "CMU Concrete", "FreeSerif",       "Junicode Two Beta", "DejaVu Serif",
    "Noto Serif",          "Gentium Plus", "Old Standard TT", "Vollkorn",          "FreeMono",
    "GFS Didot",
};
constexpr std::string_view kCondensedFigures[] = {"DejaVu Sans", "DejaVu Serif"};
constexpr std::string_view kBooks[] = {
    "Old Standard TT", "C059",      "Goudy Bookletter 1911", "Linden Hill", "Baskervald ADF Std",
    "Romande ADF Std", "GFS Didot", "URW Bookman",           "Prociono",    "EB Garamond",
};
// CMU Serif, which is held out below, prints the same: it can't judge what learns from these.
constexpr std::string_view kThin[] = {
    "Latin Modern Roman", "Latin Modern Roman Slanted", "Latin Modern Sans",
    "Latin Modern Mono",  "Latin Modern Mono Slanted",
};
// Templates don't know these, so they show how sure the engine may be of letters.
constexpr std::string_view kUnknown[] = {
    "Gentium Plus", "Cardo", "Prociono",   "Quattrocento", "Yrsa",
    "Carlito",      "Karla", "Clear Sans", "Inter",        "Go",
};
constexpr std::string_view kHeldOut[] = {"Caladea", "Lato"};
// Its italics are unlike all others, but tests must do without its package.
constexpr std::string_view kHeldOutWhereInstalled[] = {"CMU Serif"};

constexpr std::string_view kStyles[] = {
    "Regular",    "Book",        "Roman",        "Italic",   "Oblique",     "Book Oblique",
    "Bold",       "Bold Italic", "Bold Oblique", "Demi",     "Demi Italic", "Demi Oblique",
    "12 Regular", "12 Italic",   "12 Bold",      "Standard",
};

// Faces for small print, with heavier hairlines.
constexpr std::string_view kSmallStyles[] = {"08 Regular", "08 Italic", "8pt", "8pt Italic"};

bool IsTextStyle(const FontFile& font) {
  // What these two call light is their regular weight; the second calls every face so.
  if (font.family == "URW Bookman" || font.family == "Courier Prime") return true;
  return std::find(std::begin(kStyles), std::end(kStyles), font.style) != std::end(kStyles);
}

// Fonts of one weight often call it medium.
bool IsUprightStyle(const FontFile& font) {
  return font.style == "Regular" || font.style == "Medium" || font.style == "Bold";
}

bool IsCondensedStyle(const FontFile& font) {
  return font.style == "Condensed" || font.style == "Condensed Bold";
}
bool IsFigureStyle(const FontFile& font) {
  return IsUprightStyle(font) || IsCondensedStyle(font) || font.style == "Book";
}

bool IsFlatThreeStyle(const FontFile& font) {
  return IsUprightStyle(font) || font.style == "Condensed" || font.style == "Book" ||
         font.style == "Roman";
}

bool IsTextOrSmallStyle(const FontFile& font) {
  return IsTextStyle(font) || std::ranges::find(kSmallStyles, font.style) != std::end(kSmallStyles);
}

// Some files say nothing of their style but in their names.
FontFile WithStyle(FontFile font) {
  const auto named = [&](const char* word) { return font.path.find(word) != std::string::npos; };
  font.italic |= named("Italic") || named("Oblique");
  font.bold |= named("Bold") || named("Demi");
  return font;
}

std::string_view Format(const FontFile& font) {
  return std::string_view(font.path).substr(font.path.rfind('.'));
}

std::vector<FontFile> FacesOf(std::span<const std::string_view> families,
                              bool must_be_installed = true,
                              bool (*is_wanted)(const FontFile&) = IsTextStyle) {
  std::vector<FontFile> faces;
  for (const std::string_view family : families) {
    const size_t first = faces.size();
    for (const FontFile& font : testkit::InstalledFonts()) {
      if (font.family != family || !is_wanted(font)) continue;
      // Some packages bring every face in several formats.
      if (faces.size() > first && Format(font) != Format(faces[first])) continue;
      faces.push_back(WithStyle(font));
    }
    if (faces.size() == first && must_be_installed) {
      throw std::runtime_error("font not installed: " + std::string(family) +
                               " (datakit/packages.txt lists what is needed)");
    }
  }
  return faces;
}

}  // namespace

std::vector<FontFile> TrainingFonts() {
  return FacesOf(kTraining);
}
std::vector<FontFile> GreekFonts() {
  return FacesOf(kGreekTraining);
}
std::vector<FontFile> ProgramTextFonts() {
  return FacesOf(kProgramText);
}
std::vector<FontFile> PrinterFonts() {
  return FacesOf(kPrinterDots, true, IsUprightStyle);
}
std::vector<FontFile> OldStyleFonts() {
  return FacesOf(kOldStyle, true, IsTextOrSmallStyle);
}
std::vector<FontFile> TypewriterFonts() {
  std::vector<FontFile> fonts = TrainingFonts();
  std::erase_if(fonts, [](const FontFile& font) { return !font.fixed_width; });
  return fonts;
}
std::vector<FontFile> FigureFonts() {
  std::vector<FontFile> fonts;
  for (const std::vector<FontFile>& more :
       {TrainingFonts(), UnknownFonts(), PrinterFonts(), FacesOf(kFigures, true, IsFigureStyle),
        FacesOf(kCondensedFigures, true, IsCondensedStyle),
        FacesOf(kMoreFigures, true, IsFigureStyle)}) {
    std::ranges::copy(more, std::back_inserter(fonts));
  }
  return fonts;
}
std::vector<FontFile> TypedFigureFonts() {
  return FacesOf(kTypedFigures);
}
std::vector<FontFile> FlatThreeFonts() {
  return FacesOf(kFlatThrees, true, IsFlatThreeStyle);
}
std::vector<FontFile> BookFonts() {
  std::vector<FontFile> fonts = FacesOf(kBooks);
  std::erase_if(fonts, [](const FontFile& font) { return font.bold; });
  return fonts;
}
std::vector<FontFile> ThinFonts() {
  std::vector<FontFile> fonts = testkit::FindFonts("/usr/share/texmf/fonts/opentype/public/lm");
  std::erase_if(fonts, [](const FontFile& font) {
    return std::ranges::find(kThin, font.family) == std::end(kThin);
  });
  if (fonts.empty()) throw std::runtime_error("font not installed: Latin Modern");
  return fonts;
}
std::vector<FontFile> UnknownFonts() {
  return FacesOf(kUnknown);
}
std::vector<FontFile> HeldOutFonts() {
  std::vector<FontFile> faces = FacesOf(kHeldOut);
  std::ranges::copy(FacesOf(kHeldOutWhereInstalled, false), std::back_inserter(faces));
  return faces;
}

}  // namespace dorvane::datakit
