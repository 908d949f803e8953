/*
 * Scores a glyph as each of the ten digits with a small neural network, and corrects weak digit
 * readings by the scores. The glyph is turned into ink densities on a grid and its proportions,
 * the network runs on those, and SettleWornDigit compares the best score with that of the present
 * reading. The network is decoded from its stored bytes at first use and kept in g_net for later
 * calls.
 */
#include "engine/classify/worn_digit.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// Trained by datakit, and stored as the networks of the recognition data are.
constexpr uint8_t kStoredNet[] = {
#include "engine/classify/worn_digit_net.inc"
};

constinit NeuralNet g_net;

const NeuralNet& Net() {
  if (g_net.IsEmpty()) {
    uint8_t bytes[sizeof kStoredNet];
    std::copy(std::begin(kStoredNet), std::end(kStoredNet), bytes);
    MemStream stream(bytes, sizeof bytes);
    NnNetLoad(stream, g_net);
  }
  return g_net;
}

constexpr int kOne = 512;  // of the network's inputs

bool IsDigit(const Guess& guess) {
  return guess.IsSingleChar() && guess.FirstCode() >= '0' && guess.FirstCode() <= '9';
}

Guess* BestDigit(const Letter& letter) {
  // The digit found may stand behind letters in the list; null when there is none.
  Guess* guess = letter.guesses;
  while (guess != nullptr && !IsDigit(*guess)) guess = guess->next;
  return guess;
}

}  // namespace

NnValues WornDigitInput(const ByteMap& glyph) {
  constexpr int kColumns = 10, kRows = 14;
  // In units that divide both pixels and cells, a pixel is kColumns x kRows large, and a cell as
  // large as the glyph has pixels.
  NnValues input{};
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* pixels = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (pixels[x] == 0) continue;
      // In a glyph of 20 x 28 pixels, a pixel is 10 x 14 units and a cell 20 x 28, so a pixel
      // fills a quarter of one cell. In a glyph of 5 x 7, a pixel fills four cells.
      const int top = y * kRows, bottom = top + kRows;
      const int left = x * kColumns, right = left + kColumns;
      for (int row = top / glyph.height; row * glyph.height < bottom; ++row) {
        const int rows = std::min(bottom, (row + 1) * glyph.height) - std::max(top, row * glyph.height);
        for (int column = left / glyph.width; column * glyph.width < right; ++column) {
          const int columns =
              std::min(right, (column + 1) * glyph.width) - std::max(left, column * glyph.width);
          input[static_cast<size_t>(row * kColumns + column)] += rows * columns;
        }
      }
    }
  }
  const int64_t cell = int64_t{glyph.width} * glyph.height;
  for (int i = 0; i < kColumns * kRows; ++i) {
    int32_t& ink = input[static_cast<size_t>(i)];
    // A cell full of ink becomes 512. With 20 x 28 pixels, one inked pixel adds 140 of 560 units,
    // which makes 128.
    ink = static_cast<int32_t>(ink * kOne / cell);
  }
  // 20 x 28 pixels give 365. From twice as wide as high on, the value stays at 1024.
  input[kColumns * kRows] = std::min(glyph.width * kOne / glyph.height, 2 * kOne);
  return input;
}

DigitScores ScoreDigits(const ByteMap& glyph) {
  constexpr int kLowest = -499;
  const NnValues outputs = NnForward(Net(), WornDigitInput(glyph));
  DigitScores scores;
  // Moves the outputs up by 499, so that -499 becomes 0.
  for (size_t i = 0; i < scores.size(); ++i) scores[i] = outputs[i] - kLowest;
  return scores;
}

void SettleWornDigit(Letter& letter) {
  constexpr int kWellRead = 700, kLeastLead = 300;
  Guess* digit = BestDigit(letter);
  if (digit == nullptr || digit->confidence > kWellRead) return;
  ByteMap scratch;
  const DigitScores scores = ScoreDigits(LetterGlyph(letter, scratch));
  const auto best = static_cast<size_t>(std::max_element(scores.begin(), scores.end()) - scores.begin());
  // If the network agrees with the reading, the lead is 0 and the letter stays. A 5 that scores
  // 420 against 800 for a 3 is behind by 380, and becomes a 3.
  const int lead = scores[best] - scores[static_cast<size_t>(digit->FirstCode() - '0')];
  if (best == kNoDigit || lead < kLeastLead) return;
  const int code = '0' + static_cast<int>(best);
  const char text = static_cast<char>(code);
  LetterPreferGuess(letter, LetterFindGuess(letter, {&text, 1}), digit, code);
}

void WornDigitNetFree() {
  // Net() finds it empty at the next use and decodes the bytes again.
  g_net = {};
}

}  // namespace dorvane
