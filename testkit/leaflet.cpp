/*
 * Paints small random leaflets out of a seed. Text blocks are drawn first, then shapes are laid
 * over their ink, and the result is thresholded or worn like a scan and perhaps turned. The
 * drawing steps share one random generator and one grey image, so a random number drawn more or
 * less in one step changes everything after it. Each leaflet has a Painter of its own, and those
 * drawn before it have no influence.
 */
#include "testkit/leaflet.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane::testkit {
namespace {

constexpr const char* kWords[] = {"the",    "Sale",    "only",    "kilos.", "Limit:", "harbour",
                                  "well-",  "of",      "I",       "a",      "ill",    "minimum",
                                  "NEW!",   "SPECIAL", "AVAILA-", "1/2",    "e.g.",   "O'Neil",
                                  "(tide)", "\"No,\"", "été",     "größer", "©",      "•",
                                  "—",      "...",     "_____",   "= = =",  ". . .",  "@home"};
constexpr char kMarks[] = ".,;:!?'\"()[]{}<>/\\|-_=+*&%$#@^~`1lIi0O";

struct FontName {
  const char* family;
  const char* style;
};
constexpr FontName kFonts[] = {{"Liberation Serif", "Regular"},
                               {"Liberation Serif", "Italic"},
                               {"Liberation Sans", "Regular"},
                               {"Liberation Sans", "Bold"},
                               {"Liberation Mono", "Regular"},
                               {"Lato", "Regular"},
                               {"Lato", "Bold"},
                               {"Caladea", "Italic"},
                               {"DejaVu Serif", "Book"}};

class Painter {
 public:
  // The seed is kept beside the generator, as Worn gets it directly and draws nothing from the
  // generator.
  explicit Painter(unsigned seed) : seed_(seed), random_(seed) {}

  Leaflet Paint() {
    // Repeating 300 makes it three times as likely as 200 or 400.
    constexpr int kResolutions[] = {300, 300, 300, 200, 400};
    const int dpi = AnyOf(kResolutions);
    const int width = Pick(40, 320), height = Pick(20, 160);
    std::vector<TextBlock> blocks;
    for (int count = Pick(1, 3); count > 0; --count) blocks.push_back(Block(width, height));
    TextPage page = DrawPage({.width = static_cast<double>(width),
                              .height = static_cast<double>(height),
                              .margin = 4,
                              .dpi = dpi},
                             blocks);
    // Shape and Scanned work on this image, so it has to be filled before either runs. After it,
    // 35 of 100 leaflets get a shape, and about 12 a second one.
    ink_ = std::move(page.ink);
    while (Chance(35)) Shape(dpi / 72.0);
    return {Turned(Scanned()), dpi};
  }

 private:
  // Both ends are included, and low may be negative: Pick(-40, 40) takes one of 81 values. It
  // needs low <= high, as the remainder of a division by 0 is undefined.
  int Pick(int low, int high) {
    return low + static_cast<int>(random_() % static_cast<unsigned>(high - low + 1));
  }
  bool Chance(int percent) { return Pick(1, 100) <= percent; }
  template <typename T, size_t kSize>
  const T& AnyOf(const T (&items)[kSize]) {
    // For a string literal the count includes its closing zero: ".,-/:" has six items, not five.
    // Word takes the zeros out again.
    return items[random_() % kSize];
  }

  // --- Text ---

  std::string Word() {
    std::string word;
    // Three of the six values fall to the list of words, one each to numbers, marks and random
    // letters.
    switch (Pick(0, 5)) {
      case 0:  // a number
        for (int digits = Pick(1, 6); digits > 0; --digits) {
          word += static_cast<char>('0' + Pick(0, 9));
          if (Chance(15)) word += AnyOf(".,-/:");
        }
        break;
      case 1:
        for (int marks = Pick(1, 3); marks > 0; --marks) word += AnyOf(kMarks);
        break;
      case 2:  // no word at all
        for (int letters = Pick(1, 12); letters > 0; --letters) {
          word += static_cast<char>((Chance(20) ? 'A' : 'a') + Pick(0, 25));
        }
        break;
      default:
        word = AnyOf(kWords);
    }
    // A word can end up empty here, when a single mark was picked and it was the zero. The run
    // then just gets more spaces.
    std::erase(word, '\0');  // the end of a list of characters
    return word;
  }

  TextRun Run() {
    constexpr double kSizes[] = {5, 6, 7, 8, 9, 10, 11, 12, 14, 16, 20, 24, 36, 60};
    const FontName& font = AnyOf(kFonts);
    TextRun run{.text = {},
                .style = {.font = InstalledFont(font.family, font.style), .points = AnyOf(kSizes)}};
    for (int words = Pick(1, 5); words > 0; --words) {
      // 85 of 100 words are followed by one space, the others by 0 to 6; with 0 the next word is
      // joined on.
      run.text += Word() + std::string(Chance(85) ? 1 : static_cast<size_t>(Pick(0, 6)), ' ');
    }
    if (Chance(25)) run.text += '\n';
    return run;
  }

  // Blocks may lie over each other.
  TextBlock Block(int width, int height) {
    // Blocks start in the left half and the upper two thirds: with a height of 90, no lower than
    // 60. What follows may still run beyond the leaflet. Line spacing goes from 0.8, where lines
    // can touch, to 1.6.
    TextBlock block{.runs = {},
                    .left = static_cast<double>(Pick(0, width / 2)),
                    .top = static_cast<double>(Pick(0, height * 2 / 3)),
                    .line_spacing = Pick(8, 16) / 10.0};
    for (int runs = Pick(1, 5); runs > 0; --runs) block.runs.push_back(Run());
    return block;
  }

  // --- Ink that is no text ---

  template <typename Ink>
  void Fill(Rect box, Ink ink) {
    // The box includes its edges and is clipped to the image first, so shapes may lie partly or
    // wholly outside. `ink` gets the place and the value there so far, and answers the new one.
    for (int y = std::max(box.top, 0); y <= std::min(box.bottom, ink_.height - 1); ++y) {
      for (int x = std::max(box.left, 0); x <= std::min(box.right, ink_.width - 1); ++x) {
        uint8_t& pixel = ink_.Row(y)[x];
        pixel = ink(x, y, pixel);
      }
    }
  }
  void FillBlack(const Rect& box) {
    Fill(box, [](int, int, uint8_t) { return uint8_t{255}; });
  }

  void Shape(double point) {
    // The corner may lie up to 10 pixels outside, and the box may be as large as the image, so
    // many shapes are cut off by an edge.
    const int left = Pick(-10, ink_.width), top = Pick(-10, ink_.height);
    const Rect box = {left, top, left + Pick(1, ink_.width), top + Pick(1, ink_.height)};
    // From half a point to 4 points, as `point` is the pixels in one: at 300 dpi 2 to 16 pixels,
    // and never less than 1.
    const int line = std::max(1, static_cast<int>(Pick(1, 8) * point / 2));
    switch (Pick(0, 6)) {
      case 0:
        FillBlack({box.left, box.top, box.right, box.top + line - 1});
        break;
      case 1:
        FillBlack({box.left, box.top, box.left + line - 1, box.bottom});
        break;
      case 2:
        FillBlack({box.left, box.top, box.right, box.top + line - 1});
        FillBlack({box.left, box.bottom - line + 1, box.right, box.bottom});
        FillBlack({box.left, box.top, box.left + line - 1, box.bottom});
        FillBlack({box.right - line + 1, box.top, box.right, box.bottom});
        break;
      case 3:
        Disc(left, top, Pick(2, 60) * point, Chance(50) ? line : 0);
        break;
      case 4:
        // Turns print into white letters on black. Where two such boxes overlap, the second
        // restores what was there.
        Fill(box, [](int, int, uint8_t ink) { return static_cast<uint8_t>(255 - ink); });
        break;
      case 5: {  // dots of a printer's screen
        // The wave `dot` runs from 0 to 1 and repeats along both diagonals at a distance of
        // `pitch` pixels. Ink falls where it's below `grey`, so 0.1 gives small dots and 0.9
        // leaves small holes. Taking the larger value keeps the print beneath.
        const double pitch = Pick(3, 12), grey = Pick(1, 9) / 10.0;
        Fill(box, [=](int x, int y, uint8_t ink) {
          const double dot =
              0.5 + 0.25 * (std::cos((x + y) * 4.44 / pitch) + std::cos((x - y) * 4.44 / pitch));
          return std::max(ink, static_cast<uint8_t>(grey > dot ? 255 : 0));
        });
        break;
      }
      default: {  // scattered pixels
        const int percent = Pick(1, 60);
        // Draws a random number for each pixel inside the image, so the clipped size of the box
        // decides how far the generator moves on.
        Fill(box, [&](int, int, uint8_t ink) {
          return std::max(ink, static_cast<uint8_t>(Chance(percent) ? 255 : 0));
        });
      }
    }
  }

  // A line of 0 fills it.
  void Disc(int x, int y, double radius, int line) {
    const int reach = static_cast<int>(radius);
    Fill({x - reach, y - reach, x + reach, y + reach}, [=](int at_x, int at_y, uint8_t ink) {
      const double distance = std::hypot(at_x - x, at_y - y);
      // With a radius of 20 and a line of 4, pixels further than 16 and up to 20 from the middle
      // are inked. A line thicker than the radius fills the disc as well.
      const bool is_inside = distance <= radius && (line == 0 || distance > radius - line);
      return is_inside ? uint8_t{255} : ink;
    });
  }

  // --- The scan ---

  PageImage Scanned() {
    if (Chance(50)) return ink_.Threshold();
    constexpr Wear kWear[] = {kCleanScan, kOfficeScan, kPhotocopy, kFax, kLightPrint};
    Wear wear = AnyOf(kWear);
    // Four in five of these skews are in tenths, from -4 to 4; the rest are whole numbers up to 40
    // either way.
    if (Chance(50)) wear.skew = Pick(-40, 40) / (Chance(80) ? 10.0 : 1.0);
    if (Chance(10)) wear.curve = Pick(1, 40);
    return Worn(ink_, wear, seed_);
  }

  PageImage Turned(const PageImage& image) {
    if (Chance(80)) return image;
    const int quarters = Pick(1, 3);
    const bool lies = quarters != 2;
    // After one or three quarter turns width and height change places.
    PageImage turned(lies ? image.height : image.width, lies ? image.width : image.height);
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) {
        if (!image.Get(x, y)) continue;
        // Quarters count clockwise: one brings the top left corner to the top right, three bring
        // it to the bottom left. Only ink is set, so the new image has to start blank.
        const int from_right = image.width - 1 - x, from_bottom = image.height - 1 - y;
        if (quarters == 1) turned.Set(from_bottom, x);
        if (quarters == 2) turned.Set(from_right, from_bottom);
        if (quarters == 3) turned.Set(y, from_right);
      }
    }
    return turned;
  }

  const unsigned seed_;
  std::mt19937 random_;
  GreyImage ink_;
};

}  // namespace

Leaflet DrawLeaflet(unsigned seed) {
  return Painter(seed).Paint();
}

}  // namespace dorvane::testkit
