/*
 * Draws random lines of text twice, as printed and with thinner strokes, and turns the second into
 * a black and white scan with blur and noise. The constructor gathers words from plain lists, and
 * letters for languages that have none; Word draws on both, WordWithMarks adds marks, and Text
 * strings the results together. Draw has DrawLine make both images at twice the scan's resolution,
 * halves the faint one and hands the other to Weights. All chance comes from one Random made from
 * the seed, so the order of the draws is part of the result.
 */
#include "datakit/thin_scans.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <random>
#include <stdexcept>
#include <string_view>

#include "datakit/languages.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

using testkit::Font;
using testkit::GreyImage;

// FromUtf8 throws on bytes that aren't UTF-8, so the conversion itself is the test. A bad line in
// a list is then passed over instead of ending the constructor.
bool IsUtf8(const std::string& word) {
  try {
    testkit::FromUtf8(word);
    return true;
  } catch (const std::invalid_argument&) {
    return false;
  }
}

// A rule along a line or across it, from one end to the other.
struct Rule {
  // Counted from the image's left edge if upright, otherwise from its top.
  double from, to;  // in pixels
  bool is_upright;
};

// Some text that is drawn more than once.
struct Line {
  std::u32string text;
  double em, across, down;  // in pixels
  double slope;
  std::vector<Rule> rules;
};

// DrawLine works at twice the resolution of the scan, so these 32 pixels become the 16 of
// ThinScan::kMargin once Draw halves the image.
constexpr int kLineMargin = 2 * static_cast<int>(ThinScan::kMargin);
constexpr double kLineHeight = 1.4;  // times the font's size

void DrawRule(const Rule& rule, GreyImage& image) {
  for (int y = kLineMargin; y < image.height - kLineMargin; ++y) {
    for (int x = kLineMargin; x < image.width - kLineMargin; ++x) {
      const double at = rule.is_upright ? x : y;
      // The part of this pixel that the rule covers, at most 1. A rule from 40.25 to 41.5 covers
      // 0.75 of pixel 40 and 0.5 of pixel 41, which gives 191 and 128. Where thinning has brought
      // `to` below `from` this is negative, and nothing is drawn.
      const double covered = std::min(at + 1, rule.to) - std::max(at, rule.from);
      uint8_t& ink = image.Row(y)[x];
      if (covered > 0) ink = std::max(ink, static_cast<uint8_t>(std::lround(255 * covered)));
    }
  }
}

// As a scanner sees it whose paper lies askew.
GreyImage Sloping(const GreyImage& image, double slope) {
  GreyImage sloping(image.width, image.height);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      // Goes back from each new pixel to its source, so that no holes are left. With a slope of
      // 0.02, a pixel 100 to the right of the centre takes its grey from 2 rows higher up.
      const double from_x = x + slope * (y - image.height / 2.0),
                   from_y = y - slope * (x - image.width / 2.0);
      const int left = static_cast<int>(std::floor(from_x)),
                top = static_cast<int>(std::floor(from_y));
      if (left < 0 || top < 0 || left + 1 >= image.width || top + 1 >= image.height) continue;
      const uint8_t *const upper = image.Row(top) + left, *const lower = upper + image.width;
      const double above = std::lerp(upper[0], upper[1], from_x - left),
                   below = std::lerp(lower[0], lower[1], from_x - left);
      sloping.Row(y)[x] = static_cast<uint8_t>(std::lround(std::lerp(above, below, from_y - top)));
    }
  }
  return sloping;
}

// `thinner` is what its rules lack, in pixels; the font tells the rest.
GreyImage DrawLine(Font& font, const Line& line, double thinner) {
  double width = 0;
  for (const char32_t character : line.text) width += font.Advance(character);
  // Drops the fraction, then goes up to a multiple of 4: 101.7 gives 104. Draw halves both sides,
  // and ThinScan wants the halves even.
  const auto rounded_up = [](double side) { return (static_cast<int>(side) + 3) & ~3; };
  GreyImage image(rounded_up(width + 2 * kLineMargin),
                  rounded_up(kLineHeight * line.em + 2 * kLineMargin));
  double x = kLineMargin + line.across;
  for (const char32_t character : line.text) {
    font.Draw(character, x, kLineMargin + line.em + line.down, image);
    x += font.Advance(character);
  }
  for (const Rule& rule : line.rules) {
    // Half is taken from either side, so the rule stays centred where it was printed.
    DrawRule({rule.from + thinner / 2, rule.to - thinner / 2, rule.is_upright}, image);
  }
  return Sloping(image, line.slope);
}

// Where a mistake changes what is read: in strokes of one or two pixels, in gaps as narrow, and in
// marks, of which a few pixels make others.
std::vector<float> Weights(Font& font, const Line& line, const std::vector<uint8_t>& printed,
                           size_t width) {
  constexpr float kThin = 2, kMark = 4;
  std::vector<float> weights(printed.size(), kThin);
  for (size_t y = 1; y + 1 < printed.size() / width; ++y) {
    for (size_t x = 1; x + 1 < width; ++x) {
      const auto for_each_around = [&](auto visit) {
        for (size_t row = y - 1; row <= y + 1; ++row) {
          for (size_t place = row * width + x - 1; place <= row * width + x + 1; ++place) {
            visit(place);
          }
        }
      };
      size_t ink = 0;
      for_each_around([&](size_t place) { ink += printed[place]; });
      // Nine equal pixels, all ink or all paper, bring their whole square down to 1. A stroke or
      // gap two pixels wide has no such square within it and keeps 2. `printed` must hold only 0
      // and 1, or the sum is no count.
      if (ink % 9 == 0) for_each_around([&](size_t place) { weights[place] = 1; });
    }
  }
  double left = kLineMargin + line.across;
  for (const char32_t character : line.text) {
    const double right = left + font.Advance(character);
    // This has to follow the loop above, which would bring the marks down again. Their columns get
    // the weight over the full height, paper included.
    if (std::u32string_view(U".,:;'\"`!?-_").find(character) != std::u32string_view::npos) {
      for (size_t row = 0; row < printed.size(); row += width) {
        std::fill(&weights[row + static_cast<size_t>(left)],
                  &weights[row + static_cast<size_t>(right) + 1], kMark);
      }
    }
    left = right;
  }
  return weights;
}

void Blur(std::vector<float>& greys, size_t width, double deviation) {
  // The bell curve one pixel from its middle. A deviation of 0.5 makes `side` 0.135, and a pixel
  // keeps 1 / 1.27 of its grey, about 0.79; with 0.2 it keeps nearly all.
  const auto side = static_cast<float>(std::exp(-1 / (2 * deviation * deviation)));
  const float all = 1 + 2 * side;
  // Along the rows, then down the columns, each time from a copy, as neighbours already blurred
  // would spread their grey further. The first pass runs on over the ends of rows, but that
  // reaches only their outermost pixels, which Draw doesn't read.
  for (const size_t step : {size_t{1}, width}) {
    const std::vector<float> from = greys;
    for (size_t i = step; i + step < from.size(); ++i) {
      greys[i] = (from[i] + side * (from[i - step] + from[i + step])) / all;
    }
  }
}

}  // namespace

// The C++ standard prescribes the numbers of std::mt19937, but not those of its distributions,
// which may differ between libraries. With the arithmetic done here, a seed doesn't depend on
// them.
class ThinScans::Random {
 public:
  explicit Random(uint32_t seed) : engine_(seed) {}
  // `end` must be at least 1.
  size_t Below(size_t end) { return engine_() % end; }
  double Between(double low, double high) {
    return low + (high - low) * static_cast<double>(engine_()) / 4294967296.0;
  }
  // Nearly as the normal distribution has them.
  double Stray() { return Between(-1, 1) + Between(-1, 1) + Between(-1, 1); }

 private:
  std::mt19937 engine_;
};

ThinScans::ThinScans() {
  constexpr std::string_view kPlainLists = "/usr/share/dict/";
  constexpr size_t kLongest = 14, kOneIn = 7;
  for (const Language& language : Languages()) {
    size_t number = 0;
    for (const std::string_view list : language.word_lists) {
      if (!list.starts_with(kPlainLists)) continue;
      std::ifstream file{std::string(list)};
      for (std::string word; std::getline(file, word);) {
        // Counts the short words over all plain lists of a language and takes each seventh. The
        // length is in bytes, and the encoding is checked only for a word whose turn it is.
        if (word.size() <= kLongest && ++number % kOneIn == 0 && IsUtf8(word)) {
          words_.push_back(testkit::FromUtf8(word));
        }
      }
    }
    // A list that can't be opened gives no lines, so its language ends up here as well.
    if (number == 0 && !language.letters_by_frequency.empty()) {
      letters_.push_back({testkit::FromUtf8(language.letters_by_frequency),
                          testkit::FromUtf8(language.alphabet), language.code_page});
    }
  }
  if (words_.empty()) throw std::runtime_error("no words in " + std::string(kPlainLists));
}

std::u32string ThinScans::Any(std::u32string_view characters, size_t most, Random& random) {
  std::u32string text;
  // The length, from 1 to `most`, is drawn once before the loop. `characters` mustn't be empty.
  for (size_t length = 1 + random.Below(most); text.size() < length;) {
    text += characters[random.Below(characters.size())];
  }
  return text;
}

std::u32string ThinScans::Word(Random& random) const {
  constexpr size_t kLongest = 9;
  if (random.Below(4) != 0) {
    std::u32string word = words_[random.Below(words_.size())];
    // Only a to z are changed; other first letters stay as the list has them.
    if (random.Below(4) == 0 && word[0] >= U'a' && word[0] <= U'z') word[0] -= U'a' - U'A';
    return word;
  }
  const Letters& letters = letters_[random.Below(letters_.size())];
  std::u32string word;
  for (size_t length = 2 + random.Below(kLongest - 1); word.size() < length;) {
    const size_t count = letters.by_frequency.size();
    // The smaller of two draws favours the front of the list: of 30 letters the first has a chance
    // of 59 in 900, the last of 1 in 900.
    const size_t frequent = std::min(random.Below(count), random.Below(count));
    word += random.Below(8) == 0 ? letters.all[random.Below(letters.all.size())]
                                 : letters.by_frequency[frequent];
  }
  if (random.Below(6) == 0) word[0] = CapitalOf(word[0], letters.code_page);
  return word;
}

// Of 20 words two are figures, one is capitals and one is marks alone. One in eight of the rest
// gets marks as in programs, and 8 in 14 of what remains stay bare, which is two in five of all.
std::u32string ThinScans::WordWithMarks(Random& random) const {
  switch (random.Below(20)) {
    case 0:
    case 1:
      return Any(U"0123456789", 5, random);
    case 2:
      return Any(U"ABCDEFGHIJKLMNOPQRSTUVWXYZ", 6, random);
    case 3:
      return Any(U"()[]{}/\\\"'#$%&*+-=<>@_|~^:;!?.,", 4, random);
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

std::u32string ThinScans::Text(size_t length, const Font& font, Random& random) const {
  std::u32string text;
  // Whole words are added, so the text may well be longer than `length`. The space counts too, so
  // the loop ends even if the font has none of a word's characters.
  while (text.size() < length) {
    for (const char32_t character : WordWithMarks(random)) {
      if (font.Has(character)) text += character;
    }
    text += U' ';
  }
  return text;
}

ThinScan ThinScans::Draw(const std::vector<testkit::FontFile>& fonts, uint32_t seed) const {
  constexpr double kPointsPerInch = 72, kSmallestEm = 12, kLargestEm = 34, kMostSlope = 0.02;
  constexpr size_t kLength = 12;
  constexpr int kLeastInk = 100;  // of 255, in print: its hairlines must all be there
  // Each draw below takes the next numbers of this engine. Adding, dropping or moving one changes
  // all that follows it for the same seed.
  Random random(seed);
  const testkit::FontFile& file = fonts[random.Below(fonts.size())];
  // Even in ratio, not in pixels: the middle draw gives 2 * 20.2, so half of the scans have type
  // smaller than about 20 pixels. The 2 is for the doubled resolution.
  const double em = 2 * kSmallestEm * std::pow(kLargestEm / kSmallestEm, random.Between(0, 1));
  testkit::TextStyle style = {.font = file,
                              .points = kPointsPerInch,
                              .stretch = random.Between(0.92, 1.12),
                              .weight = random.Between(-0.005, 0.01) * kPointsPerInch};
  Font print(style, em);
  // A share of the em. A quarter of the range lies below zero, so one scan in four loses nothing.
  const double thinner = std::max(0.0, random.Between(-0.01, 0.03));
  style.weight -= thinner * kPointsPerInch;
  Font thin(style, em);
  Line line = {.text = Text(kLength, print, random),
               .em = em,
               .across = random.Between(0, 4),
               .down = random.Between(0, 4),
               .slope = random.Between(-kMostSlope, kMostSlope),
               .rules = {}};
  for (const bool is_upright : {false, true}) {
    if (random.Below(8) != 0) continue;
    const double from = kLineMargin + random.Between(0, is_upright ? 4 : kLineHeight) * em;
    line.rules.push_back({from, from + random.Between(0.02, 0.08) * em, is_upright});
  }
  // The loop below uses the same index for both images, so they must come out equal in size.
  const GreyImage printed = DrawLine(print, line, 0), faint = DrawLine(thin, line, thinner * em);

  const auto fine_width = static_cast<size_t>(printed.width);
  ThinScan scan = {.width = fine_width / 2,
                   .ink = std::vector<uint8_t>(printed.ink.size() / 4),
                   .printed = std::vector<uint8_t>(printed.ink.size()),
                   .weights = {}};
  std::vector<float> greys(scan.ink.size());
  for (size_t i = 0; i < printed.ink.size(); ++i) {
    // Each pixel of the scan is the mean of four fine ones, from 0 to 1. With a fine width of 200,
    // pixel 705 is in row 3, column 105, and goes to row 1, column 52, which is place 152.
    greys[i / fine_width / 2 * scan.width + i % fine_width / 2] +=
        static_cast<float>(faint.ink[i]) / (4 * 255);
    scan.printed[i] = printed.ink[i] >= kLeastInk;
  }
  scan.weights = Weights(print, line, scan.printed, fine_width);
  Blur(greys, scan.width, random.Between(0.2, 0.8));
  const double noise = random.Between(0, 0.05), threshold = random.Between(0.3, 0.7);
  // The margin is left out and stays 0, whatever the noise, as ThinScan promises.
  for (size_t y = ThinScan::kMargin; y < scan.ink.size() / scan.width - ThinScan::kMargin; ++y) {
    for (size_t x = ThinScan::kMargin; x < scan.width - ThinScan::kMargin; ++x) {
      const size_t place = y * scan.width + x;
      // The noise adds 0.05 * 3 = 0.15 at most and the threshold is at least 0.3, so bare paper
      // gets no specks and full black no holes. Only greys between, at the edges and in thin
      // strokes, can go either way.
      scan.ink[place] = greys[place] + noise * random.Stray() > threshold;
    }
  }
  return scan;
}

}  // namespace dorvane::datakit
