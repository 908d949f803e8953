// Fonts for drawn text: a finder over the installed font files, and the Font, which keeps a file
// open at one size and draws characters fast.
//
// Outlines are drawn as they are, without hinting, at any fraction of a pixel: a printed letter
// falls onto the grid of a scanner by chance, too.
#ifndef DORVANE_TESTKIT_FONT_H_
#define DORVANE_TESTKIT_FONT_H_

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/page_image.h"

namespace dorvane::testkit {

struct FontFile {
  std::string family;  // "Liberation Serif"
  std::string style;   // "Bold Italic"
  std::string path;
  int index = 0;  // of the face within a collection
  bool bold = false, italic = false, fixed_width = false;
};

// The scalable fonts with Unicode codes in a folder and the folders below it, ordered by path.
std::vector<FontFile> FindFonts(const std::string& folder);

// The same for /usr/share/fonts, searched once.
const std::vector<FontFile>& InstalledFonts();

// A font by its names, out of the packages that testkit/packages.txt lists: any other may be
// missing on the next machine. "Regular" also finds what other makers call "Book" or "Roman".
// Throws when there is none.
const FontFile& InstalledFont(std::string_view family, std::string_view style = "Regular");

struct TextStyle {
  FontFile font = {};   // without a path: Liberation Serif
  double points = 10;   // size
  double stretch = 1;   // width, as a factor
  double slant = 0;     // shift to the right per height: 0.2 makes italics of an upright font
  double weight = 0;    // thickness added to every stroke, in points
  double tracking = 0;  // space added behind every character, in points
  bool underline = false;
  bool old_style =
      false;  // figures that reach below the line, where the font has some beside others
};

// A character or short string drawn by itself.
struct DrawnText {
  GreyImage ink;
  double baseline = 0;      // the row that letters like x end on; see TrueChar
  std::vector<Rect> boxes;  // of the characters, tight around their ink
};

// Threads can draw at the same time, each with Fonts of its own.
class Font {
 public:
  Font(const TextStyle& style, double dpi);
  ~Font();
  Font(Font&&) noexcept;

  bool Has(char32_t code) const;

  // All in pixels, with their fractions.
  double Advance(char32_t code);  // with the tracking
  double Kerning(char32_t code, char32_t next) const;
  double Ascent() const;
  double Descent() const;            // positive
  double UnderlinePosition() const;  // of its middle, below the baseline
  double UnderlineThickness() const;

  // Adds a character to `image`. Its origin is (x, y), in pixels from the top left corner of the
  // image; letters stand on y. Answers the tight box of the pixels that are at least half covered.
  // What lies outside the image is cut off. Throws when the font lacks the character.
  Rect Draw(char32_t code, double x, double y, GreyImage& image);

  // Draws text into an image of its own, with `margin` pixels of paper around it. (shift_x,
  // shift_y), from 0 to 1, moves it against the pixel grid.
  DrawnText Draw(std::u32string_view text, int margin = 0, double shift_x = 0, double shift_y = 0);

 private:
  struct Face;
  std::unique_ptr<Face> face_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_FONT_H_
