/*
 * Trains two networks, one for ordinary and one for coarse pages, that judge from the engine's own
 * inputs whether it read a letter right. ReadPages draws and wears pages and has the engine read
 * them; meanwhile a witness set for the engine passes letters to Judge, which checks them against
 * the page's true characters. This path runs twice for each network: UnknownFonts give the
 * examples, HeldOutFonts the report. The witness, the resolution mode and Judge's members are
 * shared state, so readings must follow one another.
 */
#include "datakit/confidence_training.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "datakit/babble.h"
#include "datakit/fonts.h"
#include "datakit/net_trainer.h"
#include "datakit/source_numbers.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/networks.h"
#include "engine/runtime/settings.h"
#include "engine/words/verify/word_confidence.h"
#include "testkit/text_page.h"
#include "testkit/utf8.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane::datakit {
namespace {

constexpr int kRight = 0, kWrong = 1;  // which output answers; there is only the first
constexpr int kInputs = kNnLetterInputs + kNnWordInputs;

// From fresh print to the tenth copy: most letters are sure, and enough aren't.
constexpr testkit::Wear kPrints[] = {
    testkit::kCleanScan,
    testkit::kOfficeScan,
    {.blur = 0.8, .spread = 0.5, .roughness = 0.25, .unevenness = 0.3, .specks = 10},
    testkit::kPhotocopy,
    testkit::kLightPrint,
    {.blur = 1.0, .spread = 0.9, .roughness = 0.12, .unevenness = 0.4},
};
constexpr int kPoints[] = {8, 9, 10, 11, 12, 14};

// Marks that the engine writes as the language has them count as the plain ones.
char Plain(char code) {
  switch (static_cast<uint8_t>(code)) {
    case kOpeningSingleQuote:
    case kClosingSingleQuote:
      return '\'';
    case kOpeningDoubleQuote:
    case kClosingDoubleQuote:
      return '"';
    case kEnDash:
    case kEmDash:
    case kSoftHyphen:
      return '-';
    default:
      return code;
  }
}

// What the engine reads on the current page, and whether it's true.
class Judge {
 public:
  struct Sample {
    NnValues inputs;
    bool is_right;
  };

  // Joins all characters whose middle falls in the letter's box, in page order. An m read where r
  // and n stand is compared with "rn" and counts as wrong; so does a fragment read as a letter
  // when it holds no character's middle, as its truth stays empty.
  static void Take(const Letter& letter, const NnValues& inputs) {
    std::string truth, read(letter.guesses->Text());
    std::ranges::transform(read, read.begin(), Plain);
    for (const testkit::TrueChar& character : page_->chars) {
      const Rect &ink = character.box, &box = letter.box;
      const int x = (ink.left + ink.right) / 2;
      // Sideways the middle decides, so that a neighbour reaching in doesn't count: for a box from
      // 40 to 60, ink from 55 to 75 has its middle at 65 and is left out. Vertically any overlap
      // is enough.
      if (x < box.left || x > box.right || ink.bottom < box.top || ink.top > box.bottom) continue;
      truth += static_cast<char>(character.code);
    }
    samples_.push_back({inputs, read == truth});
  }

  // Keeps only the page's address, so Take may run only while this call does.
  static std::vector<Sample> Read(testkit::WordReader& reader, const testkit::TextPage& page) {
    page_ = &page;
    samples_.clear();
    const testkit::ZonedPage zoned(page.image, page.dpi);
    reader.Read(zoned.AddPageZone());
    return std::move(samples_);
  }

 private:
  static inline const testkit::TextPage* page_ = nullptr;
  static inline std::vector<Sample> samples_;
};

template <typename Use>
void ReadPages(const std::vector<testkit::FontFile>& fonts, bool is_coarse, Use use) {
  constexpr size_t kWordsOnPage = 150, kPagesOfFont = 6;
  constexpr std::array kDpi = {300, 400}, kCoarseDpi = {200, 150};
  Babble babble;
  testkit::WordReader reader;
  SettingSet(Setting::kResolutionMode,
             static_cast<int32_t>(is_coarse ? ResolutionMode::kCoarse : ResolutionMode::kNormal));
  SetConfidenceWitness(Judge::Take);
  for (size_t i = 0; i < kPagesOfFont * fonts.size(); ++i) {
    const testkit::TextStyle style{.font = fonts[i % fonts.size()],
                                   .points = static_cast<double>(kPoints[i % std::size(kPoints)])};
    // Size, print and resolution change every page, every two and every five, so a mix returns
    // only after 60 pages. Page 7 has 9 points, kPhotocopy and 400 dpi, or 150 if coarse.
    const int dpi = (is_coarse ? kCoarseDpi : kDpi)[i / 5 % 2];
    const testkit::TextPage page = testkit::DrawPage(
        {.width = 500, .margin = 20, .dpi = dpi}, {{.runs = {{babble.Text(kWordsOnPage), style}}}});
    const testkit::TextPage worn = Worn(page, kPrints[i / 2 % std::size(kPrints)], i);
    for (const Judge::Sample& sample : Judge::Read(reader, worn)) use(sample);
  }
  // Later readings must not reach Judge, whose page is gone by then.
  SetConfidenceWitness(nullptr);
}

// Real pages have more wrong letters than drawn English ones, so each one seen stands for several.
void ExpectMoreMistakes(testkit::NetworkLayer& output, double times) {
  // For an output shaped like tanh, whose odds grow as e^(2x), a shift by half the logarithm
  // divides the odds by times: with 4, nine to one becomes nine to four.
  const double less = std::log(times) / 2 * kUnitScale / output.scale;
  // Below INT8_MIN the cast would wrap to a high bias. Only this end is held, so times must be at
  // least 1.
  output.bias[0] =
      static_cast<int8_t>(std::max<long>(std::lround(output.bias[0] - less), INT8_MIN));
}

// For each tenth of the confidences, how many letters are right.
void Report(const NeuralNet& net, const std::vector<testkit::FontFile>& fonts, bool is_coarse,
            std::ostream& report) {
  std::array<std::pair<int, int>, 10> right;
  ReadPages(fonts, is_coarse, [&](const Judge::Sample& sample) {
    // Outputs from -500 to 499 fall into places 0 to 9: -37 gives 463, hence place 4.
    auto& [sure, all] = right[static_cast<size_t>((NnForward(net, sample.inputs)[0] + 500) / 100)];
    sure += sample.is_right;
    ++all;
  });
  report << "right in other fonts, by confidence:";
  for (size_t i = 0; i < right.size(); ++i) {
    report << "  " << 10 * i << " %: " << right[i].first << " of " << right[i].second;
  }
  report << std::endl;
}

}  // namespace

void WriteConfidenceNets(testkit::DataWriter& writer, std::ostream& report) {
  std::string numbers;
  for (const bool is_coarse : {false, true}) {
    Examples examples(kInputs);
    int wrong = 0;
    ReadPages(UnknownFonts(), is_coarse, [&](const Judge::Sample& sample) {
      examples.Add(sample.inputs, sample.is_right ? kRight : kWrong);
      wrong += !sample.is_right;
    });
    report << examples.size() << " letters, " << wrong << " of them wrong" << std::endl;
    testkit::Network network =
        TrainNetwork(examples, {.hidden = 12, .codes = {0}, .epochs = 16, .target = 1});
    // Must precede both the report and the storing, so that they have the same shifted bias.
    ExpectMoreMistakes(network.layers.back(), is_coarse ? 6 : 4);
    Report(LoadedNetwork(network), HeldOutFonts(), is_coarse, report);
    testkit::DataWriter stored;
    WriteNetwork(stored, network);
    numbers += stored.bytes;
  }
  WriteNumbers(writer, numbers);
}

}  // namespace dorvane::datakit
