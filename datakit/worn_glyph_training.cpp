#include "datakit/worn_glyph_training.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/net_trainer.h"
#include "datakit/random.h"
#include "datakit/source_numbers.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/stream.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/wear.h"

namespace dorvane::datakit {
namespace {

using testkit::DrawnText;
using testkit::Font;
using testkit::PageImage;

constexpr uint8_t kStoredDigitNet[] = {
#include "engine/classify/worn_digit_net.inc"
};

// What a network shall learn.
struct Task {
  std::u32string characters;  // those that are drawn, the frequent ones several times
  int (*answer_for)(char32_t character);
  std::string_view outputs;  // what they stand for
  double least_spread;       // of the ink, in letters of 24 pixels
  double most_spread;
  int hidden;
  int epochs;
  int examples;
  std::vector<testkit::FontFile> (*fonts)() = TrainingFonts;
  double narrowest = 0.9;  // of a face's own width
  bool learns_votes = false;
  int filled_in = 0;
  int thinned = 0;
  int of_books = 0;  // in worn print
  int broken_hairlines = 0;
  int old_style = 0;
  int typed = 0;  // with ribbons of any age
  int slanted = 0;
  int hairlines = 0;    // in italics
  int flat_threes = 0;  // and all others of their faces, filled in
  int typewriters = 0;  // as tills print
  int other_faces = 0;
  std::span<const uint8_t> stored = {};  // the network that learns on
};

Task LetterTask() {
  return {
      .characters =
          U"aabcdeefghiijklmnnoopqrsstuvwxyz"
          U"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789",
      .answer_for =
          [](char32_t letter) { return static_cast<int>(WornLetterOf(static_cast<int>(letter))); },
      .outputs = kWornLetters,
      .least_spread = -0.5,
      .most_spread = 1.4,
      .hidden = 120,
      .epochs = 12,
      .examples = 130'000,
      .of_books = 170'000};
}

bool IsDigit(char32_t character) {
  return character >= U'0' && character <= U'9';
}

// Signs that stand in numbers must be left as they are.
Task DigitTask() {
  constexpr int kDigitsForASign = 12;
  std::u32string characters = U"$$$€£%/()+#&";
  for (int i = 0; i < kDigitsForASign; ++i) characters += U"0123456789";
  return {.characters = characters,
          .answer_for =
              [](char32_t digit) {
                return IsDigit(digit) ? static_cast<int>(digit - U'0') : static_cast<int>(kNoDigit);
              },
          .outputs = "0123456789$",
          .least_spread = -0.1,
          .most_spread = 1.5,
          .hidden = 120,
          .epochs = 5,
          .examples = 300'000,
          .fonts = FigureFonts,
          .narrowest = 0.7,
          .learns_votes = true,
          .filled_in = 130'000,
          .thinned = 130'000,
          .broken_hairlines = 100'000,
          .old_style = 60'000,
          .typed = 120'000,
          .slanted = 120'000,
          .hairlines = 120'000,
          .flat_threes = 90'000,
          .stored = kStoredDigitNet};
}

Task MoneySignTask() {
  constexpr int kTimesForSigns = 14, kTimesForDigits = 8;
  std::u32string characters =
      U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"
      U"((([{<&+#%*/";
  characters += U"CCEELLFSett";  // as which worn signs are read
  for (int i = 0; i < kTimesForSigns; ++i) characters += U"$£€¥";
  for (int i = 0; i < kTimesForDigits; ++i) characters += U"0123456789";
  return {.characters = characters,
          .answer_for = [](char32_t character) -> int {
            const auto is_it = [=](char16_t sign) { return sign == character; };
            const auto sign = std::ranges::find_if(kMoneySigns, is_it);
            if (sign != kMoneySigns.end()) return static_cast<int>(sign - kMoneySigns.begin());
            return static_cast<int>(IsDigit(character) ? kFigureForSign : kOtherForSign);
          },
          .outputs = "$LEY0?",
          .least_spread = -0.5,
          .most_spread = 1.5,
          .hidden = 64,
          .epochs = 14,
          .examples = 240'000,
          .filled_in = 40'000,
          .typewriters = 100'000,
          .other_faces = 80'000};
}

// Many a typewriter's 3 has a flat top, as this letter.
char32_t AsPrinted(const Font& font, char32_t character, Random& random) {
  constexpr char32_t kFlatThree = U'Ʒ';
  const bool is_flat = character == U'3' && font.Has(kFlatThree) && random.Below(2) == 0;
  return is_flat ? kFlatThree : character;
}

// The second of three characters as it's cut out between the others, with what of them has run into
// it.
ByteMap CutOut(const DrawnText& drawn, const PageImage& print) {
  constexpr int kMostScrap = 2;
  const Rect &before = drawn.boxes[0], &own = drawn.boxes[1], &after = drawn.boxes[2];
  const int left = std::max((before.right + own.left) / 2, own.left - kMostScrap);
  const int right = std::min((own.right + after.left) / 2, own.right + kMostScrap);
  // Scraps at the very edges are no part of its height.
  const Rect core = print.InkBox({left + 1, 0, right - 1, print.height - 1});
  return testkit::GlyphFromImage(print.Crop({left, core.top, right, core.bottom}));
}

struct Print {
  // How far edges stray at most, and how much the ink's spread changes within a letter.
  double roughness = 0.28, unevenness = 0.4;
  bool old_style = false;  // figures; see testkit::TextStyle
  // In ems. Slanted characters that stand close are cut out with parts of each other.
  double tracking = 0;
  double most_slant = 0;  // beyond that of the face
};

// Calls use(input, answer) for about `count` characters of the fonts, from small print at 150 dots
// an inch to large type at 300, from broken to filled in.
template <typename Use>
void DrawExamples(const Task& task, const std::vector<testkit::FontFile>& fonts, int count, Use use,
                  const Print& print = {}) {
  constexpr int kPerFont = 10, kMargin = 4;
  constexpr double kPointsPerInch = 72, kSmallestEm = 18, kLargestEm = 36;
  Random random(1);
  for (int i = 0; i < count; i += kPerFont) {
    const testkit::FontFile& file = fonts[random.Below(static_cast<uint32_t>(fonts.size()))];
    const double em = kSmallestEm * std::pow(kLargestEm / kSmallestEm, random.Between(0, 1));
    Font font({.font = file,
               .points = kPointsPerInch,
               .stretch = random.Between(task.narrowest, 1.4),
               .slant = print.most_slant > 0 ? random.Between(0, print.most_slant) : 0,
               .weight = random.Between(-0.02, 0.05) * kPointsPerInch,
               .tracking = print.tracking * kPointsPerInch,
               .old_style = print.old_style},
              em);
    for (int k = 0; k < kPerFont; ++k) {
      std::u32string text, printed;
      while (text.size() < 3) {
        const char32_t next =
            task.characters[random.Below(static_cast<uint32_t>(task.characters.size()))];
        if (!font.Has(next)) continue;
        text += next;
        printed += AsPrinted(font, next, random);
      }
      const double down = random.Between(0, 1), across = random.Between(0, 1);
      const DrawnText drawn = font.Draw(printed, kMargin, across, down);
      const testkit::Wear wear = {
          .blur = random.Between(0.4, 0.9),
          .spread = random.Between(task.least_spread, task.most_spread) * em / 24,
          .roughness = random.Between(0.08, print.roughness),
          .unevenness = random.Between(0, print.unevenness),
          .patch = 15};
      const ByteMap glyph = CutOut(drawn, Worn(drawn.ink, wear, random.Below(1U << 31)));
      if (!glyph.IsEmpty()) use(WornGlyphInput(glyph), task.answer_for(text[1]));
    }
  }
}

// With as little or as much ink as this.
Task Spread(Task task, double least, double most) {
  task.least_spread = least;
  task.most_spread = most;
  return task;
}

// Slanted letters would need networks of their own. Figures have so few shapes that one network
// knows both.
std::vector<testkit::FontFile> Upright(std::vector<testkit::FontFile> fonts) {
  std::erase_if(fonts, [](const testkit::FontFile& font) { return font.italic; });
  return fonts;
}

std::vector<testkit::FontFile> HairlineItalics() {
  std::vector<testkit::FontFile> fonts = BookFonts();
  std::ranges::copy(ThinFonts(), std::back_inserter(fonts));
  std::erase_if(fonts, [](const testkit::FontFile& font) { return !font.italic; });
  return fonts;
}

void Report(const NeuralNet& net, const Task& task, const std::vector<testkit::FontFile>& fonts,
            const char* name, std::ostream& report) {
  int samples = 0, right = 0;
  DrawExamples(task, fonts, 5000, [&](const NnValues& input, int answer) {
    ++samples;
    right += Answer(net, input) == answer;
  });
  report << name << ": " << right << " of " << samples << " characters\n";
}

struct Kind {
  Task task;
  std::vector<testkit::FontFile> fonts;
  int count;
  Print print;
};

std::vector<Kind> KindsOf(const Task& task) {
  constexpr Print kWorn = {.roughness = 0.45, .unevenness = 0.9};
  const std::vector<testkit::FontFile> fonts = Upright(task.fonts());
  return {
      {task, fonts, task.examples, {}},
      // The ink has closed most gaps: a 3 is nearly a 5, and an 8 a spot.
      {Spread(task, 0.8, 2.2), fonts, task.filled_in, {.roughness = 0.4, .unevenness = 0.7}},
      // Hairlines have gone, as where a ribbon or a printer's head is worn.
      {Spread(task, -0.6, 1), fonts, task.thinned, kWorn},
      {task, Upright(BookFonts()), task.of_books, kWorn},
      // A 9 whose bowl has opened on both sides is much like a 0.
      {Spread(task, -1.1, 0.6), Upright(BookFonts()), task.broken_hairlines, kWorn},
      {task, Upright(OldStyleFonts()), task.old_style, {.old_style = true}},
      // A new ribbon fills the small types of a typewriter in, and a worn one leaves hairlines out.
      {Spread(task, -0.5, 1.8), Upright(TypedFigureFonts()), task.typed, kWorn},
      {task, task.fonts(), task.slanted, {.tracking = 0.1, .most_slant = 0.25}},
      // The balls at the ends of a 3 nearly close it, and the lines between them are thin.
      {Spread(task, -0.4, 1.4), HairlineItalics(), task.hairlines, {.tracking = 0.1}},
      {Spread(task, 0.5, 2), Upright(FlatThreeFonts()), task.flat_threes, kWorn},
      {task, Upright(TypewriterFonts()), task.typewriters, kWorn},
      {task, Upright(UnknownFonts()), task.other_faces, {}},
  };
}

Examples DrawAll(const Task& task) {
  Examples examples(kWornGlyphInputs);
  const auto add = [&](const NnValues& input, int answer) { examples.Add(input, answer); };
  for (const auto& [of_kind, faces, count, print] : KindsOf(task)) {
    DrawExamples(of_kind, faces, count, add, print);
  }
  return examples;
}

// Has a network that the program has learn on.
void LearnOn(std::span<const uint8_t> stored, TrainingPlan& plan) {
  EngineVector<uint8_t> bytes(stored.begin(), stored.end());
  MemStream stream(bytes, bytes.size());
  NeuralNet net;
  NnNetLoad(stream, net);
  for (size_t i = 0; i < net.layers.size(); ++i) {
    const NnLayer& layer = net.layers[i];
    testkit::NetworkLayer& given = plan.given[i];
    given = {layer.inputs, {layer.bias.begin(), layer.bias.end()}, {}, layer.scale};
    for (auto row = layer.weights.begin(); row != layer.weights.end(); row += layer.Columns()) {
      given.weights.insert(given.weights.end(), row, row + layer.inputs);
    }
  }
  plan.learns_on = true;
}

void WriteNet(const Task& task, testkit::DataWriter& writer, std::ostream& report) {
  const Examples examples = DrawAll(task);
  report << examples.size() << " examples" << std::endl;

  TrainingPlan plan{.hidden = task.hidden,
                    .codes = {task.outputs.begin(), task.outputs.end()},
                    .epochs = task.epochs,
                    .learns_votes = task.learns_votes};
  if (!task.stored.empty()) LearnOn(task.stored, plan);
  const testkit::Network network = TrainNetwork(examples, plan);
  const NeuralNet net = LoadedNetwork(network);
  Report(net, task, Upright(task.fonts()), "fonts learnt from", report);
  Report(net, task, Upright(HeldOutFonts()), "other fonts", report);

  testkit::DataWriter stored;
  WriteNetwork(stored, network);
  WriteNumbers(writer, stored.bytes);
}

}  // namespace

void WriteWornLetterNet(testkit::DataWriter& writer, std::ostream& report) {
  WriteNet(LetterTask(), writer, report);
}

void WriteWornDigitNet(testkit::DataWriter& writer, std::ostream& report) {
  WriteNet(DigitTask(), writer, report);
}

void WriteMoneySignNet(testkit::DataWriter& writer, std::ostream& report) {
  WriteNet(MoneySignTask(), writer, report);
}

}  // namespace dorvane::datakit
