#include "engine/classify/worn_digit.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// Trained by datakit.
constexpr uint8_t kStoredNet[] = {
#include "engine/classify/worn_digit_net.inc"
};

constinit BuiltInNet g_net(kStoredNet);

constexpr int kColumns = 10, kRows = 14;
static_assert(kWornDigitInputs == kColumns * kRows + 1);

Guess* FirstDigitGuess(const Letter& letter) {
  Guess* guess = letter.guesses;
  while (guess != nullptr &&
         !(guess->IsSingleChar() && guess->FirstCode() >= '0' && guess->FirstCode() <= '9')) {
    guess = guess->next;
  }
  return guess;
}

// Calls use(cell, share) for the cells that lie over one of `length` pixels, with how much of it
// each one gets, in cells' parts of which a pixel has `cells`.
template <typename Use>
void ForEachCellOver(int pixel, int length, int cells, Use use) {
  const int first = pixel * cells, end = first + cells;
  for (int cell = first / length; cell * length < end; ++cell) {
    use(cell, std::min(end, (cell + 1) * length) - std::max(first, cell * length));
  }
}

}  // namespace

size_t BestDigit(const DigitVotes& votes) {
  return static_cast<size_t>(std::ranges::max_element(votes) - votes.begin());
}

NnValues WornDigitInput(const ByteMap& glyph) {
  constexpr int kOne = 512;
  NnValues input{};
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      if (glyph.Row(y)[x] == 0) continue;
      ForEachCellOver(y, glyph.height, kRows, [&](int row, int rows) {
        ForEachCellOver(x, glyph.width, kColumns, [&](int column, int columns) {
          input[static_cast<size_t>(row * kColumns + column)] += rows * columns;
        });
      });
    }
  }
  const int64_t full = int64_t{glyph.width} * glyph.height;
  for (int32_t& ink : input) ink = static_cast<int32_t>(ink * kOne / full);
  input[kWornDigitInputs - 1] = std::min(glyph.width * kOne / glyph.height, 2 * kOne);
  return input;
}

DigitVotes VoteForDigits(const ByteMap& glyph) {
  constexpr float kSoftness = 120;  // of outputs that reach from -499 to 499
  const NnValues outputs = NnForward(g_net.Get(), WornDigitInput(glyph));
  DigitVotes votes;
  float sum = 0;
  for (size_t i = 0; i < votes.size(); ++i) {
    sum += votes[i] = std::exp(static_cast<float>(outputs[i]) / kSoftness);
  }
  for (float& vote : votes) vote /= sum;
  return votes;
}

void SettleWornDigit(Letter& letter) {
  constexpr int kWellRead = 700;
  constexpr float kSure = 0.8f;
  Guess* digit = FirstDigitGuess(letter);
  if (digit == nullptr || digit->confidence > kWellRead) return;
  ByteMap scratch;
  const DigitVotes votes = VoteForDigits(LetterGlyph(letter, scratch));
  const size_t best = BestDigit(votes);
  const char text = static_cast<char>('0' + best);
  if (best == kNoDigit || votes[best] < kSure || digit->text[0] == text) return;
  LetterPreferGuess(letter, LetterFindGuess(letter, {&text, 1}), digit, text);
}

void WornDigitNetFree() {
  g_net.Free();
}

}  // namespace dorvane
