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

bool IsUtf8(const std::string& word) {
  try {
    testkit::FromUtf8(word);
    return true;
  } catch (const std::invalid_argument&) {
    return false;
  }
}

GreyImage DrawLine(Font& font, const std::u32string& text, double em, double across, double down) {
  constexpr int kMargin = 2 * static_cast<int>(ThinScan::kMargin);
  constexpr double kHeight = 1.4;  // times the font's size
  double width = 0;
  for (const char32_t character : text) width += font.Advance(character);
  GreyImage line((static_cast<int>(width) + 2 * kMargin + 1) & ~1,
                 (static_cast<int>(kHeight * em) + 2 * kMargin) & ~1);
  double x = kMargin + across;
  for (const char32_t character : text) {
    font.Draw(character, x, kMargin + em + down, line);
    x += font.Advance(character);
  }
  return line;
}

void Blur(std::vector<float>& greys, size_t width, double deviation) {
  const auto side = static_cast<float>(std::exp(-1 / (2 * deviation * deviation)));
  const float all = 1 + 2 * side;
  for (const size_t step : {size_t{1}, width}) {
    const std::vector<float> from = greys;
    for (size_t i = step; i + step < from.size(); ++i) {
      greys[i] = (from[i] + side * (from[i - step] + from[i + step])) / all;
    }
  }
}

}  // namespace

class ThinScans::Random {
 public:
  explicit Random(uint32_t seed) : engine_(seed) {}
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
        if (word.size() <= kLongest && ++number % kOneIn == 0 && IsUtf8(word)) {
          words_.push_back(testkit::FromUtf8(word));
        }
      }
    }
    if (number == 0 && !language.letters_by_frequency.empty()) {
      letters_.push_back({testkit::FromUtf8(language.letters_by_frequency),
                          testkit::FromUtf8(language.alphabet), language.code_page});
    }
  }
  if (words_.empty()) throw std::runtime_error("no words in " + std::string(kPlainLists));
}

std::u32string ThinScans::Any(std::u32string_view characters, size_t most, Random& random) {
  std::u32string text;
  for (size_t length = 1 + random.Below(most); text.size() < length;) {
    text += characters[random.Below(characters.size())];
  }
  return text;
}

std::u32string ThinScans::Word(Random& random) const {
  constexpr size_t kLongest = 9;
  if (random.Below(4) != 0) {
    std::u32string word = words_[random.Below(words_.size())];
    if (random.Below(8) == 0 && word[0] >= U'a' && word[0] <= U'z') word[0] -= U'a' - U'A';
    return word;
  }
  const Letters& letters = letters_[random.Below(letters_.size())];
  std::u32string word;
  for (size_t length = 2 + random.Below(kLongest - 1); word.size() < length;) {
    const size_t count = letters.by_frequency.size();
    const size_t frequent = std::min(random.Below(count), random.Below(count));
    word += random.Below(8) == 0 ? letters.all[random.Below(letters.all.size())]
                                 : letters.by_frequency[frequent];
  }
  if (random.Below(6) == 0) word[0] = CapitalOf(word[0], letters.code_page);
  return word;
}

std::u32string ThinScans::WordWithMarks(Random& random) const {
  switch (random.Below(20)) {
    case 0:
      return Any(U"0123456789", 5, random);
    case 1:
      return Any(U"ABCDEFGHIJKLMNOPQRSTUVWXYZ", 6, random);
    case 2:
      return Any(U"()[]{}/\\\"'#$%&*+-=<>@_|~^:;!?.,", 4, random);
    default:
      break;
  }
  const std::u32string word = Word(random);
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
  while (text.size() < length) {
    for (const char32_t character : WordWithMarks(random)) {
      if (font.Has(character)) text += character;
    }
    text += U' ';
  }
  return text;
}

ThinScan ThinScans::Draw(const std::vector<testkit::FontFile>& fonts, uint32_t seed) const {
  constexpr double kPointsPerInch = 72, kSmallestEm = 14, kLargestEm = 34;
  constexpr size_t kLength = 12;
  constexpr int kLeastInk = 100;  // of 255, in print: its hairlines must all be there
  Random random(seed);
  const testkit::FontFile& file = fonts[random.Below(fonts.size())];
  const double em = 2 * kSmallestEm * std::pow(kLargestEm / kSmallestEm, random.Between(0, 1));
  testkit::TextStyle style = {.font = file,
                              .points = kPointsPerInch,
                              .stretch = random.Between(0.92, 1.12),
                              .weight = random.Between(-0.005, 0.01) * kPointsPerInch};
  Font print(style, em);
  style.weight -= std::max(0.0, random.Between(-0.01, 0.03)) * kPointsPerInch;
  Font thin(style, em);
  const std::u32string text = Text(kLength, print, random);
  const double across = random.Between(0, 2), down = random.Between(0, 2);
  const GreyImage printed = DrawLine(print, text, em, across, down);
  const GreyImage faint = DrawLine(thin, text, em, across, down);

  const int width = printed.width / 2, height = printed.height / 2;
  const auto size = static_cast<size_t>(width * height);
  ThinScan scan = {.width = static_cast<size_t>(width),
                   .ink = std::vector<uint8_t>(size),
                   .printed = std::vector<std::array<uint8_t, 4>>(size)};
  std::vector<float> greys(size);
  for (int i = 0; i < static_cast<int>(4 * size); ++i) {
    const int x = 2 * (i / 4 % width) + i % 2, y = 2 * (i / 4 / width) + i % 4 / 2;
    const auto place = static_cast<size_t>(i / 4);
    greys[place] += static_cast<float>(faint.Row(y)[x]) / (4 * 255);
    scan.printed[place][static_cast<size_t>(i % 4)] = printed.Row(y)[x] >= kLeastInk;
  }
  Blur(greys, scan.width, random.Between(0.4, 0.8));
  const double noise = random.Between(0, 0.05), threshold = random.Between(0.42, 0.75);
  for (size_t y = ThinScan::kMargin; y < size / scan.width - ThinScan::kMargin; ++y) {
    for (size_t x = ThinScan::kMargin; x < scan.width - ThinScan::kMargin; ++x) {
      const size_t place = y * scan.width + x;
      scan.ink[place] = greys[place] + noise * random.Stray() > threshold;
    }
  }
  return scan;
}

}  // namespace dorvane::datakit
