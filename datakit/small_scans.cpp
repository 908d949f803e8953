/*
 * Makes pairs of small-print images: a black-and-white scan with its flaws and the clean print
 * behind it, with a map of the characters. The constructor gathers running prose, dictionary words
 * and, for languages without a word list, letters to build words from. Draw takes all its choices
 * from one generator made from the seed and sets the same lines twice at double resolution, once
 * clean and once with thicker or thinner ink. Scan turns the second into the scan, using the first
 * to judge how much black to leave, and the first also becomes the clean print.
 */
#include "datakit/small_scans.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <functional>
#include <iterator>
#include <numeric>
#include <sstream>
#include <stdexcept>
#include <string_view>

#include "datakit/languages.h"
#include "datakit/program_output.h"
#include "datakit/random.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

using testkit::Font;
using testkit::GreyImage;
using testkit::PageImage;

// FromUtf8 throws on malformed text, so words are tried here first and one bad word doesn't end
// the gathering.
bool IsUtf8(const std::string& word) {
  try {
    testkit::FromUtf8(word);
    return true;
  } catch (const std::invalid_argument&) {
    return false;
  }
}

constexpr int kWidth = SmallScan::kWidth, kHeight = SmallScan::kHeight;
// The grid of 256 by 192 that print is drawn on, the same as that of SmallScan::printed. Blur
// takes its row length from here.
constexpr int kFineWidth = 2 * kWidth, kFineHeight = 2 * kHeight;

// Nearly as the normal distribution has them, with a deviation of 1.
double Stray(Random& random) {
  // The sum stays within -3 and 3, so nothing strays without limit.
  return random.Between(-1, 1) + random.Between(-1, 1) + random.Between(-1, 1);
}

// The same words at twice the resolution of a scan: as they should be, and as their ink has spread
// or worn off.
struct Print {
  GreyImage as_meant = {kFineWidth, kFineHeight}, on_paper = {kFineWidth, kFineHeight};
};

void DrawRule(bool is_upright, int at, double thickness, GreyImage& image) {
  const int length = is_upright ? image.height : image.width,
            end = is_upright ? image.width : image.height;
  for (; thickness > 0 && at < end; ++at, --thickness) {
    const auto ink = static_cast<uint8_t>(std::lround(255 * std::min(thickness, 1.0)));
    for (int i = 0; i < length; ++i) {
      uint8_t& pixel = is_upright ? image.Row(i)[at] : image.Row(at)[i];
      // The darker one wins, so a rule never lightens a letter that it crosses.
      pixel = std::max(pixel, ink);
    }
  }
}

// As a lens does.
void Blur(std::vector<float>& greys, double deviation) {
  constexpr size_t kReach = 3;
  std::array<float, kReach + 1> shares;
  float all = 0;
  for (size_t i = 0; i <= kReach; ++i) {
    const auto distance = static_cast<double>(i) / deviation;
    shares[i] = static_cast<float>(std::exp(-distance * distance / 2));
    // Each share but the middle one is used on both sides, so it counts twice. Dividing by this
    // sum keeps an even grey as it was.
    all += (i == 0 ? 1 : 2) * shares[i];
  }
  // First along the rows, then down the columns, which together blur in both directions. Each pass
  // reads from a copy, as it would otherwise blur its own results again. Pixels within three steps
  // of either end of the buffer stay as the pass found them.
  for (const size_t step : {size_t{1}, size_t{kFineWidth}}) {
    const std::vector<float> from = greys;
    for (size_t i = kReach * step; i + kReach * step < from.size(); ++i) {
      float sum = shares[0] * from[i];
      for (size_t k = 1; k <= kReach; ++k) {
        sum += shares[k] * (from[i - k * step] + from[i + k * step]);
      }
      greys[i] = sum / all;
    }
  }
}

// Where it stands, as high as a small letter.
void NoteCharacter(char32_t character, double left, double right, double foot, double em,
                   GreyImage& letters) {
  // A square of the map is 4 fine pixels wide, which are 2 pixels of ink. With the foot at 100 and
  // an em of 48, the top is at 78.4, so rows 20 to 24 are filled.
  constexpr double kSquare = 4, kHigh = 0.45;
  // The map has one byte for each square, so characters past Latin-1 leave it as it is.
  if (character > UINT8_MAX) return;
  const auto square = [](double place, int end) {
    return std::clamp(static_cast<int>(std::lround(place / kSquare)), 0, end);
  };
  const int first = square(left, letters.width), end = square(right, letters.width);
  for (int row = square(foot - kHigh * em, letters.height); row < square(foot, letters.height);
       ++row) {
    std::fill(letters.Row(row) + first, letters.Row(row) + end, static_cast<uint8_t>(character));
  }
}

// What a scanner makes of it that has a row for so many.
PageImage Scan(const Print& print, size_t rows, Random& random) {
  constexpr size_t kFinePixels = size_t{kFineWidth} * kFineHeight;
  // A grey pixel is two fine ones wide and `rows` high: 4 fine pixels for rows = 2, and 8 for a
  // coarse fax with rows = 4, which leaves 48 rows of greys instead of 96.
  const auto pixels = static_cast<float>(2 * rows);  // that become one
  const double roughness = random.Between(0, 0.25), noise = random.Between(0, 0.05);
  std::vector<float> fine(kFinePixels), greys(kFinePixels / (2 * rows));
  for (size_t i = 0; i < kFinePixels; ++i) {
    fine[i] = static_cast<float>(print.on_paper.ink[i] / 255.0 + roughness * Stray(random));
  }
  // The roughness of the ink is blurred along with the print, while the noise added further down
  // is the scanner's own and stays sharp.
  Blur(fine, random.Between(0.5, 1.4));
  for (size_t i = 0; i < kFinePixels; ++i) {
    // The row must be divided before it is multiplied by kWidth. Fine row 5, column 7 goes to 2 *
    // 128 + 3 = 259 for rows = 2, and to 1 * 128 + 3 = 131 for rows = 4.
    greys[i / kFineWidth / rows * kWidth + i % kFineWidth / 2] += fine[i] / pixels;
  }
  for (float& grey : greys) grey += static_cast<float>(noise * Stray(random));

  // Many scanners cut about halfway between ink and paper, which costs thin letters up to half of
  // their ink. Others leave about as much as there is in print.
  const double printed =
      std::accumulate(print.as_meant.ink.begin(), print.as_meant.ink.end(), 0.0) / 255 / pixels;
  // How many grey pixels are to become black. Stray keeps the factor between 0.52 and 1.48, so it
  // can't be negative.
  double black = (1 + 0.16 * Stray(random)) * printed;
  if (random.Below(2) == 0) {
    const auto halfway = static_cast<float>(random.Between(0.35, 0.75));
    const auto darker = std::ranges::count_if(greys, [=](float grey) { return grey > halfway; });
    // Blur or heavy ink could otherwise lose the print or flood it.
    black = std::clamp(static_cast<double>(darker), 0.5 * printed, 1.5 * printed);
  }
  std::vector<float> sorted = greys;
  // With `black` at 900, the element at 900 has 900 others before it that are at least as dark.
  // Only greys above it become ink, so ties make for fewer. The index is held to the last element.
  const auto palest =
      sorted.begin() + std::min<ptrdiff_t>(std::lround(black), std::ssize(greys) - 1);
  std::ranges::nth_element(sorted, palest, std::greater());
  // Without these limits a nearly empty patch would turn its noise into ink, and a very dark one
  // could lose solid strokes.
  const float threshold = std::clamp(*palest, 0.15f, 0.85f);
  PageImage ink(kWidth, kHeight);
  for (int y = 0; y < kHeight; ++y) {
    // For rows = 4 this is grey row y / 2, so each row comes out twice.
    const float* const row = &greys[static_cast<size_t>(2 * y) / rows * kWidth];
    for (int x = 0; x < kWidth; ++x) ink.Set(x, y, row[x] > threshold);
  }
  return ink;
}

// One size of speck, 1 or 2 pixels, serves for the whole patch, which gets up to 59 of them. Fill
// takes its last column and row as inclusive, hence the - 1; at x = 127 a speck of 2 is cut to one
// column.
void AddDust(Random& random, PageImage& ink) {
  const int side = 1 + static_cast<int>(random.Below(2));
  for (size_t specks = random.Below(60); specks > 0; --specks) {
    const auto x = static_cast<int>(random.Below(kWidth)),
               y = static_cast<int>(random.Below(kHeight));
    ink.Fill({x, y, std::min(x + side, kWidth) - 1, std::min(y + side, kHeight) - 1});
  }
}

}  // namespace

// The files are sorted so that their order doesn't hang on the file system: Draw picks words by
// their index.
SmallScans::SmallScans() {
  // Some texts are left to judge with.
  std::istringstream prose(
      OutputOf("find /usr/share/games/fortunes/ -type f ! -name '*.dat' | sort | grep -vE"
               " '/(literature|science|people|work|wisdom)$' | xargs cat"));
  for (std::string word; prose >> word;) {
    // A lone % stands between two fortunes and is no word of theirs.
    if (word != "%" && IsUtf8(word)) prose_.push_back(testkit::FromUtf8(word));
  }
  constexpr std::string_view kPlainLists = "/usr/share/dict/";
  constexpr size_t kLongest = 14, kOneIn = 7;
  for (const Language& language : Languages()) {
    size_t number = 0;
    for (const std::string_view list : language.word_lists) {
      if (!list.starts_with(kPlainLists)) continue;
      std::ifstream file{std::string(list)};
      for (std::string word; std::getline(file, word);) {
        // The length is in bytes, not letters. Only words short enough are counted, and each
        // seventh is kept, so 20 of them give two.
        if (word.size() <= kLongest && ++number % kOneIn == 0 && IsUtf8(word)) {
          words_.push_back(testkit::FromUtf8(word));
        }
      }
    }
    // Nothing was counted, so no plain list of this language could be used. A list with fewer than
    // seven short words adds none, but still keeps its language out of here.
    if (number == 0 && !language.letters_by_frequency.empty()) {
      letters_.push_back({testkit::FromUtf8(language.letters_by_frequency),
                          testkit::FromUtf8(language.alphabet), language.code_page});
    }
  }
  if (words_.empty()) throw std::runtime_error("no words in " + std::string(kPlainLists));
}

// Gives 1 to `most` characters, each drawn on its own. Neither `characters` nor `most` may be
// empty or 0.
std::u32string SmallScans::Any(std::u32string_view characters, size_t most, Random& random) {
  std::u32string text;
  for (size_t length = 1 + random.Below(most); text.size() < length;) {
    text += characters[random.Below(characters.size())];
  }
  return text;
}

std::u32string SmallScans::Word(Random& random) const {
  constexpr size_t kLongest = 9;
  if (random.Below(4) != 0) {
    std::u32string word = words_[random.Below(words_.size())];
    // Only a to z are made capitals here, as the word's code page isn't known.
    if (random.Below(4) == 0 && word[0] >= U'a' && word[0] <= U'z') word[0] -= U'a' - U'A';
    return word;
  }
  const Letters& letters = letters_[random.Below(letters_.size())];
  std::u32string word;
  for (size_t length = 2 + random.Below(kLongest - 1); word.size() < length;) {
    const size_t count = letters.by_frequency.size();
    // The lower of two draws favours the front of the list: of 10 letters the first comes up 19
    // times in 100, the last once.
    const size_t frequent = std::min(random.Below(count), random.Below(count));
    // One letter in eight comes from the whole alphabet, so that rare ones turn up too.
    word += random.Below(8) == 0 ? letters.all[random.Below(letters.all.size())]
                                 : letters.by_frequency[frequent];
  }
  if (random.Below(6) == 0) word[0] = CapitalOf(word[0], letters.code_page);
  return word;
}

// An amount, a date, a time ...
std::u32string SmallScans::Number(Random& random) {
  constexpr std::u32string_view kDigits = U"0123456789";
  std::u32string number = Any(kDigits, 4, random);
  for (size_t parts = random.Below(3); parts > 0; --parts) {
    number += U"/.,-:"[random.Below(5)] + Any(kDigits, 4, random);
  }
  return number;
}

// Three in ten are numbers, one in ten is capitals or marks alone, and the rest are built on a
// word. About 30 in 100 end up as a bare word: 6/10 * 7/8 * 8/14.
std::u32string SmallScans::WordWithMarks(Random& random) const {
  switch (random.Below(10)) {
    case 0:
    case 1:
    case 2:
      return Number(random);
    case 3:
      return random.Below(2) == 0 ? Any(U"ABCDEFGHIJKLMNOPQRSTUVWXYZ", 6, random)
                                  : Any(U"()[]{}/\\\"'#$%&*+-=<>@_|~^:;!?.,", 4, random);
    default:
      break;
  }
  const std::u32string word = Word(random);
  if (random.Below(8) == 0) {  // as programs have them
    constexpr std::u32string_view kMarks = U"\\{}[]()<>/_-+=@#$%&*;:\"'.,|~^!?0123456789";
    return Any(kMarks, 2, random) + word + Any(kMarks, 3, random);
  }
  switch (random.Below(14)) {
    case 0:
    case 1:
      return word + U',';
    case 2:
    case 3:
      return word + U'.';
    case 4:
      return U'(' + word + U')';
    case 5:
      return word + U':';
    default:
      return word;
  }
}

SmallScan SmallScans::Draw(const std::vector<testkit::FontFile>& fonts, uint32_t seed) const {
  constexpr double kPointsPerInch = 72, kSmallestEm = 12, kSmallestOfFax = 14, kLargestEm = 36;
  constexpr int kLeastInk = 100;  // of 255: all hairlines must be there
  // Each choice below uses up numbers of this generator, so adding, dropping or moving one changes
  // all that follows for the same seed.
  Random random(seed);
  const bool is_coarse_fax = random.Below(5) == 0, is_light = random.Below(16) == 0;
  const double smallest = is_coarse_fax ? kSmallestOfFax : kSmallestEm;
  const double size = std::pow(random.Between(0, 1), 2);  // there is more to learn from small ones
  // In fine pixels, hence the 2. It runs from 24 to 72, or from 28 for a coarse fax; a draw of 0.5
  // is squared to 0.25 and gives 24 * 3^0.25, about 31.6.
  const double em = 2 * smallest * std::pow(kLargestEm / smallest, size);
  const double spread = random.Between(-0.03, 0.02);  // of the ink, in ems
  testkit::TextStyle style = {.font = fonts[random.Below(fonts.size())],
                              .points = kPointsPerInch,
                              .stretch = random.Between(0.92, 1.12),
                              .weight = random.Between(-0.005, 0.01) * kPointsPerInch,
                              .tracking = random.Between(-0.01, 0.03) * kPointsPerInch};
  Font meant(style, em);
  // The em is 72 points here, so a share of an em times 72 is in points: a spread of -0.03 takes
  // off 2.16.
  style.weight += spread * kPointsPerInch;
  Font worn(style, em);

  SmallScan scan;
  Print print;
  const double slope = random.Between(-0.02, 0.02), spacing = random.Between(1, 1.5) * em;
  const bool is_prose = random.Below(3) != 0;
  // Goes an em past the lower edge, so that the tops of a line cut by it still show.
  for (double line = random.Between(0, spacing); line < kFineHeight + em; line += spacing) {
    size_t next = random.Below(prose_.size());
    for (double x = random.Between(-em, 0); x < kFineWidth;) {
      for (const char32_t character :
           (is_prose ? prose_[next++ % prose_.size()] : WordWithMarks(random)) + U' ') {
        // What the font lacks takes no room and isn't noted.
        if (!meant.Has(character)) continue;
        meant.Draw(character, x, line + slope * x, print.as_meant);
        worn.Draw(character, x, line + slope * x, print.on_paper);
        // Both prints advance by the clean font's width, so worn letters stay on top of those they
        // are compared with.
        const double end = x + meant.Advance(character);
        NoteCharacter(character, x, end, line + slope * x, em, scan.letters);
        x = end;
      }
    }
  }
  for (const bool is_upright : {false, true}) {
    if (random.Below(8) != 0) continue;
    const auto at = static_cast<int>(random.Below(is_upright ? kFineWidth : kFineHeight));
    const double thickness = std::max(1.0, random.Between(0.02, 0.1) * em);
    DrawRule(is_upright, at, thickness, print.as_meant);
    // Where ink wears off, a thin rule can vanish from the paper though the clean print keeps it:
    // at an em of 72, 1.44 - 2.16 is below zero.
    DrawRule(is_upright, at, thickness + spread * em, print.on_paper);
  }

  scan.ink = Scan(print, is_coarse_fax ? 4 : 2, random);
  scan.printed = print.as_meant.Threshold(kLeastInk);
  // Dust goes on the scan alone, since the clean print shows what should be left. It comes before
  // the colours are swapped, so that it has the colour of the print.
  if (random.Below(8) == 0) AddDust(random, scan.ink);
  if (is_light) {
    for (PageImage* const image : {&scan.ink, &scan.printed}) {
      for (uint8_t& pixels : image->bytes) pixels = static_cast<uint8_t>(~pixels);
    }
  }
  return scan;
}

}  // namespace dorvane::datakit
