#include "datakit/letter_score.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <map>
#include <string>

#include "datakit/fonts.h"
#include "testkit/font.h"

namespace dorvane::datakit {
namespace {

using testkit::DrawnText;
using testkit::Font;
using testkit::FontFile;
using testkit::PageImage;

constexpr double kPoints[] = {8, 9, 10, 12, 14};
constexpr int kResolutions[] = {200, 300, 600};
constexpr double kGridShifts[] = {0.2, 0.7};  // a letter falls onto the scanner's grid by chance

int InkHeight(Font& font, char32_t letter) {
  return font.Draw(std::u32string(1, letter)).boxes[0].Height();
}

// Draws the characters with one font at one size.
class SampleMaker {
 public:
  SampleMaker(const FontFile& file, double points, int dpi)
      : font_({.font = file, .points = points}, dpi) {
    sample_.points = points;
    sample_.dpi = dpi;
    sample_.x_height = InkHeight(font_, 'x');
    sample_.capital_height = InkHeight(font_, 'H');
  }

  bool Has(const Character& character) const { return font_.Has(character.info.unicode); }

  const LetterSample& Draw(const Character& character, double shift) {
    const DrawnText drawn =
        font_.Draw(std::u32string(1, character.info.unicode), 1, shift, 1 - shift);
    const PageImage image = drawn.ink.Threshold();
    const Rect box = image.InkBox();
    sample_.code = character.code;
    sample_.image = image.Crop(box);
    sample_.baseline = static_cast<int>(std::lround(drawn.baseline)) - box.top;
    return sample_;
  }

 private:
  Font font_;
  LetterSample sample_;
};

std::string Printed(int code) {
  if (code == 0) return "nothing";
  return code > ' ' && code < 127 ? std::string(1, static_cast<char>(code))
                                  : "code " + std::to_string(code);
}

}  // namespace

LetterScores ScoreLetters(const CodePageCharacters& characters, const LetterClassifier& classify) {
  std::map<int, LetterScores::Character> scores;
  std::map<std::pair<int, int>, int> confusions;
  const auto count = [&](const LetterSample& sample) {
    const int read = classify(sample);
    LetterScores::Character& score = scores[sample.code];
    score.code = sample.code;
    ++score.samples;
    if (read == sample.code || characters.LookAlike(read, sample.code)) {
      ++score.right;
    } else {
      ++confusions[{sample.code, read}];
    }
  };

  for (const FontFile& font : HeldOutFonts()) {
    if (font.bold) continue;
    for (const double points : kPoints) {
      for (const int dpi : kResolutions) {
        SampleMaker maker(font, points, dpi);
        for (const Character& character : characters.characters) {
          const bool is_measured = character.code < kFirstMultiLetterCode &&
                                   (character.info.char_class & kLetterOrDigit) != 0;
          if (!is_measured || !maker.Has(character)) continue;
          for (const double shift : kGridShifts) count(maker.Draw(character, shift));
        }
      }
    }
  }

  LetterScores result;
  for (const auto& [code, score] : scores) result.characters.push_back(score);
  for (const auto& [codes, times] : confusions) {
    result.confusions.push_back({codes.first, codes.second, times});
  }
  std::stable_sort(result.characters.begin(), result.characters.end(),
                   [](const auto& a, const auto& b) { return a.Share() < b.Share(); });
  std::stable_sort(result.confusions.begin(), result.confusions.end(),
                   [](const auto& a, const auto& b) { return a.count > b.count; });
  return result;
}

double LetterScores::Share() const {
  int samples = 0, right = 0;
  for (const Character& character : characters) {
    samples += character.samples;
    right += character.right;
  }
  return samples != 0 ? static_cast<double>(right) / samples : 0;
}

void PrintScores(const LetterScores& scores, std::ostream& out) {
  constexpr size_t kShown = 12;
  out << std::fixed << std::setprecision(2);
  out << "letters and digits read: " << 100 * scores.Share() << " %\nweakest:";
  for (size_t i = 0; i < std::min(kShown, scores.characters.size()); ++i) {
    const LetterScores::Character& character = scores.characters[i];
    out << "  " << Printed(character.code) << ' ' << 100 * character.Share();
  }
  out << "\nconfusions:";
  for (size_t i = 0; i < std::min(kShown, scores.confusions.size()); ++i) {
    const LetterScores::Confusion& confusion = scores.confusions[i];
    out << "  " << Printed(confusion.code) << " as " << Printed(confusion.read_as) << ' '
        << confusion.count;
  }
  out << '\n';
}

}  // namespace dorvane::datakit
