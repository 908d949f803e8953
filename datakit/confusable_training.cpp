#include "datakit/confusable_training.h"

#include <algorithm>
#include <string>

#include "datakit/fonts.h"
#include "datakit/glyph_samples.h"
#include "datakit/net_trainer.h"
#include "datakit/source_numbers.h"
#include "engine/classify/confusable_net.h"

namespace dorvane::datakit {
namespace {

constexpr std::u32string_view kLetters[] = {U"иИ", U"нН", U"пП", U"u", U"n"};
constexpr std::u32string_view kOthers =
    U"абвгдежзйклморстуфхцчшщъыьэюяАБВГДЕЖЗЙКЛМОРСТУФХЦЧШЩЪЫЬЭЮЯ0123456789N";
constexpr int kOther = std::size(kLetters);

// What is settled about the net; training finds the other weights.
const testkit::NetworkLayer kGivenLayers[] = {
    {.inputs = 81,
     .bias = {25, -31, 22, -1, -30, -21, -103, 56, 10, -41},
     .weights = {16, 5, 3, -12, -26, -25, 9, 3, -12, 4},
     .scale = 502},
    {.inputs = 10, .bias = {-69, -73, -71, -47, -52, -48}, .weights = {}, .scale = 1552},
};

int AnswerFor(char32_t character) {
  const auto* letters =
      std::find_if(std::begin(kLetters), std::end(kLetters),
                   [=](std::u32string_view group) { return group.find(character) != group.npos; });
  return static_cast<int>(letters - std::begin(kLetters));
}

// Calls use(input, answer) for all letters of the fonts, and for some of the others: the net is
// only asked when a letter was read as one of its own, and mostly it is.
template <typename Use>
void DrawExamples(const std::vector<testkit::FontFile>& fonts, Use use) {
  std::u32string characters(kOthers);
  for (const std::u32string_view letters : kLetters) characters += letters;
  int others = 0;
  DrawGlyphSamples(fonts, characters, [&](const GlyphSample& sample) {
    const int answer = AnswerFor(sample.character);
    if (answer == kOther && others++ % 12 != 0) return;
    // In italics the Cyrillic letters for i and p look like these two.
    const bool is_latin = sample.character == U'u' || sample.character == U'n';
    if (is_latin && sample.font->italic) return;
    ByteMap glyph = sample.glyph;
    ConfusableDeslant(glyph);
    use(ConfusableGridInput(glyph), answer);
  });
}

void Report(const NeuralNet& net, const std::vector<testkit::FontFile>& fonts, const char* name,
            std::ostream& report) {
  int samples = 0, right = 0;
  DrawExamples(fonts, [&](const NnValues& input, int answer) {
    ++samples;
    right += Answer(net, input) == answer;
  });
  report << name << ": " << right << " of " << samples << " letters\n";
}

}  // namespace

void WriteConfusableNet(testkit::DataWriter& writer, std::ostream& report) {
  const std::vector<testkit::FontFile> fonts = TrainingFonts();
  Examples examples(kGivenLayers[0].inputs);
  DrawExamples(fonts, [&](const NnValues& input, int answer) { examples.Add(input, answer); });
  report << examples.size() << " examples" << std::endl;

  TrainingPlan plan{.hidden = kGivenLayers[1].inputs,
                    .codes = {std::begin(kConfusableCodes), std::end(kConfusableCodes)},
                    .epochs = 200,
                    .given = {kGivenLayers[0], kGivenLayers[1]}};
  const testkit::Network network = TrainNetwork(examples, plan);
  const NeuralNet net = LoadedNetwork(network);
  Report(net, fonts, "fonts learnt from", report);
  Report(net, HeldOutFonts(), "other fonts", report);

  testkit::DataWriter stored;
  WriteNetwork(stored, network);
  WriteNumbers(writer, stored.bytes);
}

}  // namespace dorvane::datakit
