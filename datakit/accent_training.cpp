#include "datakit/accent_training.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

#include "datakit/fonts.h"
#include "datakit/glyph_samples.h"
#include "datakit/net_trainer.h"
#include "engine/classify/glyph_top.h"
#include "engine/classify/net_features.h"

namespace dorvane::datakit {
namespace {

constexpr int kAccents = 16;  // positions in a group of letters; 0 stands for none
constexpr int kBreve = 3, kCaron = 4, kBelow = 5, kOgonek = 10, kDot = 13;
constexpr int kHornedU = 21, kHornedO = 135;  // codes of Vietnamese letters

// Letters of ordinary pages, and print as worn as they bring it.
constexpr int kSizes[] = {23, 28, 34, 42, 50, 75};
constexpr testkit::Wear kPrints[] = {
    {.blur = 0.4, .spread = -0.15, .roughness = 0.1},
    {.blur = 0.5, .spread = 0.15, .roughness = 0.17},
    {.blur = 0.6, .spread = 0.4, .roughness = 0.2},
    {.blur = 0.8, .spread = 0.5, .roughness = 0.28},
};

// Plain letters are most of a page, so they count most. Some have a neck that looks like the gap
// below an accent, as the one below the arch of an a.
constexpr int kPlainSizes[] = {21, 23, 25, 26, 28, 30, 32, 34, 37, 42, 46, 50, 58, 75};
constexpr testkit::Wear kPlainPrints[] = {
    {.blur = 0.4, .spread = -0.15, .roughness = 0.1},
    {.blur = 0.5, .spread = 0.1, .roughness = 0.15},
    {.blur = 0.6, .spread = 0.2, .roughness = 0.18, .unevenness = 0.15},
    {.blur = 0.6, .spread = 0.4, .roughness = 0.2},
    {.blur = 0.7, .spread = 0.4, .roughness = 0.25, .unevenness = 0.3},
    {.blur = 0.8, .spread = 0.5, .roughness = 0.28},
    {.blur = 0.9, .spread = 0.6, .roughness = 0.3, .unevenness = 0.5},
};
constexpr int kPlainWeight = 3;

struct AccentedLetter {
  int answer = 0;
  bool has_horn = false;
};
using Letters = std::map<char32_t, AccentedLetter>;

// The engine takes breve and caron for one.
int AnswerFor(const CharInfo& info) {
  const bool is_j = info.unicode == U'j' || info.unicode == U'ј';  // with the dot of an i
  if (is_j) return kDot;
  return info.group_position == kBreve ? kCaron : info.group_position;
}

// The net is only asked about letters that have accented forms, and about those themselves. The
// upper part shows nothing of what hangs below a letter.
Letters LettersToLearn(const CodePageCharacters& characters) {
  Letters letters;
  for (const Character& character : characters.characters) {
    const CharInfo& info = character.info;
    const bool is_letter = (info.char_class & kLetterClass) != 0 && character.is_read;
    const bool has_mark_below = info.group_position == kBelow || info.group_position == kOgonek;
    const int answer = AnswerFor(info);
    if (!is_letter || has_mark_below || (info.lookalike_key == 0 && answer == 0)) continue;
    const bool has_horn = info.lookalike_key == kHornedU || info.lookalike_key == kHornedO;
    for (const char32_t drawn : character.also_drawn + char32_t{info.unicode}) {
      letters[drawn] = {answer, has_horn};
    }
  }
  return letters;
}

// Calls use(input, letter) for each print of a letter that has an upper part.
template <typename Use>
void DrawExamples(const std::vector<testkit::FontFile>& fonts, const Letters& letters, Use use) {
  std::u32string plain, accented;
  for (const auto& [character, letter] : letters) {
    (letter.answer == 0 ? plain : accented) += character;
  }
  const auto take = [&](const GlyphSample& sample) {
    const auto& letter = *letters.find(sample.character);
    const ByteMap top = NnGlyphTopCrop(sample.glyph, letter.second.has_horn);
    NnValues input;
    if (!top.IsEmpty() && NnGlyphInput(top, input)) use(input, letter);
  };
  DrawGlyphSamples(fonts, accented, take, {.em_sizes = kSizes, .prints = kPrints});
  DrawGlyphSamples(fonts, plain, take, {.em_sizes = kPlainSizes, .prints = kPlainPrints});
}

void Report(const testkit::Network& network, const Letters& letters, std::ostream& report) {
  const NeuralNet net = LoadedNetwork(network);
  std::map<int, std::pair<int, int>> scores;  // right and all, by answer
  DrawExamples(HeldOutFonts(), letters, [&](const NnValues& input, const auto& letter) {
    auto& [right, all] = scores[letter.second.answer];
    ++all;
    right += Answer(net, input) == letter.second.answer;
  });
  report << "accents in other fonts:";
  for (const auto& [answer, score] : scores) {
    report << "  " << answer << ": " << score.first << " of " << score.second;
  }
  report << std::endl;
}

// Where the net sees no accent, the letter stays what it was read as. So it does in doubt.
void FavourNoAccent(testkit::NetworkLayer& outputs) {
  constexpr float kFavour = 0.5;
  const auto favour = static_cast<int>(std::lround(kFavour * kUnitScale / outputs.scale));
  outputs.bias[0] = static_cast<int8_t>(std::min(outputs.bias[0] + favour, INT8_MAX));
}

}  // namespace

testkit::Network TrainAccentNet(const CodePageCharacters& characters, std::ostream& report) {
  const Letters letters = LettersToLearn(characters);
  Examples examples(kNnFeatures);
  DrawExamples(TrainingFonts(), letters, [&](const NnValues& input, const auto& letter) {
    examples.Add(input, letter.second.answer);
  });
  report << examples.size() << " upper parts of letters" << std::endl;

  TrainingPlan plan{.hidden = 24, .codes = {}, .epochs = 16};
  for (uint16_t accent = 0; accent < kAccents; ++accent) plan.codes.push_back(accent);
  testkit::Network network = TrainNetwork(examples, plan);
  FavourNoAccent(network.layers.back());
  Report(network, letters, report);
  return network;
}

}  // namespace dorvane::datakit
