/*
 * Prints worn digits, trains a network on them and writes its bytes as source numbers.
 * DrawExamples sets three random characters in a random font, wears the picture, has CutOut take
 * the middle one and passes its network input on with the answer. WriteWornDigitNet gathers such
 * examples from upright training fonts, trains, has Report count right answers for those and for
 * held-out fonts, and then writes. An answer is the digit itself, or kNoDigit for a sign.
 */
#include "datakit/worn_digit_training.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/net_trainer.h"
#include "datakit/source_numbers.h"
#include "engine/classify/worn_digit.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/wear.h"

namespace dorvane::datakit {
namespace {

using testkit::DrawnText;
using testkit::Font;
using testkit::PageImage;

// What else stands in numbers, and must be left as it is.
constexpr std::u32string_view kSigns = U"$$$€£%/()+#&";
// Drawing below kNoDigit + 1 makes a sign as likely as any single digit, one in eleven.
constexpr int kNoDigit = 10;

class Random {
 public:
  explicit Random(uint32_t seed) : engine_(seed) {}
  uint32_t Below(uint32_t end) { return static_cast<uint32_t>(engine_() % end); }
  double Between(double low, double high) {
    // The engine gives 32 bits and the divisor is 2^32: a draw of 2,147,483,648 between 0.9 and
    // 1.4 gives 1.15.
    return low + (high - low) * static_cast<double>(engine_()) / 4294967296.0;
  }

 private:
  std::mt19937 engine_;
};

// Many a typewriter's 3 has a flat top, as this letter.
char32_t CharacterToDraw(const Font& font, int digit, Random& random) {
  constexpr char32_t kFlatThree = U'Ʒ';
  if (digit == kNoDigit) {
    const char32_t sign = kSigns[random.Below(static_cast<uint32_t>(kSigns.size()))];
    return font.Has(sign) ? sign : U'/';
  }
  const bool is_flat = digit == 3 && font.Has(kFlatThree) && random.Below(2) == 0;
  return is_flat ? kFlatThree : U'0' + static_cast<char32_t>(digit);
}

// The second of three digits as it's cut out between the others, with what of them has run into it.
ByteMap CutOut(const DrawnText& drawn, const PageImage& print) {
  constexpr int kMostScrap = 2;
  const Rect &before = drawn.boxes[0], &digit = drawn.boxes[1], &after = drawn.boxes[2];
  // Cuts midway between the boxes, but at most two pixels from the digit. With a neighbour ending
  // at 10 and the digit starting at 20 that is 18, not 15. Where they overlap, as 24 and 22, it is
  // 23, inside the digit.
  const int left = std::max((before.right + digit.left) / 2, digit.left - kMostScrap);
  const int right = std::min((digit.right + after.left) / 2, digit.right + kMostScrap);
  // Scraps at the very edges are no part of its height.
  const Rect core = print.InkBox({left + 1, 0, right - 1, print.height - 1});
  return testkit::GlyphFromImage(print.Crop({left, core.top, right, core.bottom}));
}

// Calls use(input, digit) for `count` digits of the fonts, from small print at 150 dots an inch to
// large type at 300, from faint to filled in.
template <typename Use>
void DrawExamples(const std::vector<testkit::FontFile>& fonts, int count, Use use) {
  constexpr int kPerFont = 10, kMargin = 4;
  constexpr double kPointsPerInch = 72, kSmallestEm = 18, kLargestEm = 36;
  // The seed is fixed, so calls with the same fonts draw the same examples. One more or one fewer
  // draw below changes all that follow.
  Random random(1);
  for (int i = 0; i < count; i += kPerFont) {
    const testkit::FontFile& file = fonts[random.Below(static_cast<uint32_t>(fonts.size()))];
    // Spreads sizes evenly by ratio: the middle draw, 0.5, gives about 25.5 and not 27.
    const double em =
        kSmallestEm * std::pow(kLargestEm / kSmallestEm, random.Between(0, 1));
    Font font({.font = file,
               .points = kPointsPerInch,
               .stretch = random.Between(0.9, 1.4),
               .weight = random.Between(-0.02, 0.05) * kPointsPerInch},
              em);
    for (int k = 0; k < kPerFont; ++k) {
      std::u32string text;
      int digits[3];
      for (int& digit : digits) {
        digit = static_cast<int>(random.Below(kNoDigit + 1));
        text += CharacterToDraw(font, digit, random);
      }
      const DrawnText drawn =
          font.Draw(text, kMargin, random.Between(0, 1), random.Between(0, 1));
      const testkit::Wear wear = {.blur = random.Between(0.4, 0.9),
                                  .spread = random.Between(-0.1, 1.5) * em / 24,
                                  .roughness = random.Between(0.08, 0.28),
                                  .unevenness = random.Between(0, 0.4),
                                  .patch = 15};
      const ByteMap glyph = CutOut(drawn, Worn(drawn.ink, wear, random.Below(1U << 31)));
      // Cut-outs without ink are skipped, so there can be fewer examples than asked for. The
      // answer is the digit meant, so a 3 drawn with a flat top still counts as 3.
      if (!glyph.IsEmpty()) use(WornDigitInput(glyph), digits[1]);
    }
  }
}

// Slanted digits need a network of their own.
std::vector<testkit::FontFile> Upright(std::vector<testkit::FontFile> fonts) {
  std::erase_if(fonts, [](const testkit::FontFile& font) { return font.italic; });
  return fonts;
}

void Report(const NeuralNet& net, const std::vector<testkit::FontFile>& fonts, const char* name,
            std::ostream& report) {
  int samples = 0, right = 0;
  DrawExamples(fonts, 5000, [&](const NnValues& input, int digit) {
    ++samples;
    right += Answer(net, input) == digit;
  });
  report << name << ": " << right << " of " << samples << " digits\n";
}

}  // namespace

void WriteWornDigitNet(testkit::DataWriter& writer, std::ostream& report) {
  constexpr int kExamples = 200'000;
  const std::vector<testkit::FontFile> fonts = Upright(TrainingFonts());
  Examples examples(kWornDigitInputs);
  DrawExamples(fonts, kExamples,
               [&](const NnValues& input, int digit) { examples.Add(input, digit); });
  report << examples.size() << " examples" << std::endl;

  TrainingPlan plan{.hidden = 80, .codes = {}, .epochs = 20};
  // The order matters, as an answer is an index into these codes: '0' to '9' take 0 to 9, and '$'
  // lands on 10, which is kNoDigit.
  for (uint16_t digit = '0'; digit <= '9'; ++digit) plan.codes.push_back(digit);
  plan.codes.push_back('$');
  const testkit::Network network = TrainNetwork(examples, plan);
  const NeuralNet net = LoadedNetwork(network);
  Report(net, fonts, "fonts learnt from", report);
  Report(net, Upright(HeldOutFonts()), "other fonts", report);

  testkit::DataWriter stored;
  WriteNetwork(stored, network);
  WriteNumbers(writer, stored.bytes);
}

}  // namespace dorvane::datakit
