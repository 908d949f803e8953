#include "engine/classify/confusable_net.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

// Trained by datakit, and stored as the networks of the recognition data are.
constexpr uint8_t kStoredNet[] = {
#include "engine/classify/confusable_net.inc"
};

constinit BuiltInNet g_net(kStoredNet);

constexpr int kLetters = 3;  // the outputs before those for Latin letters
constexpr int kOther = 5;
constexpr int kSmall = 32;  // the bit that parts a small letter from its capital

// The output for a reading, in either case.
int OutputOf(int code) {
  const auto* end = kConfusableCodes + kLetters;
  const auto* found = std::find(kConfusableCodes, end, code | kSmall);
  return found == end ? kOther : static_cast<int>(found - kConfusableCodes);
}

int ToConfidence(int output) {
  return output >= 0 ? 250 + output * 750 / 500 : (output + 500) * 250 / 500;
}

// Between two readings that differ in case alone, the small letter goes first.
int ForCase(int code, int confidence) {
  if ((code & kSmall) != 0) return confidence;
  return confidence < 16 ? 0 : confidence - 15;
}

void ConfusableApply(Letter& letter, const NnValues& outputs, int winner) {
  bool found = winner == kOther;
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (!guess->IsSingleChar()) continue;
    const int output = OutputOf(guess->FirstCode());
    found |= output == winner;
    const int confidence =
        (ToConfidence(outputs[static_cast<size_t>(output)]) + guess->confidence) / 2;
    GuessSetConfidence(*guess, ForCase(guess->FirstCode(), confidence), kFromNet);
  }
  if (!found) {
    const int small = kConfusableCodes[winner];
    const int confidence = ToConfidence(outputs[static_cast<size_t>(winner)]);
    for (const int code : {small, small - kSmall}) {
      GuessInsertCode(letter, code, ForCase(code, confidence), kFromClassifier | kFromNet);
    }
  }
  // Readings of equal confidence change places.
  Guess* reversed = nullptr;
  while (Guess* guess = letter.guesses) {
    letter.guesses = guess->next;
    guess->next = reversed;
    reversed = guess;
  }
  letter.guesses = reversed;
  LetterSortGuesses(letter);
}

// The paper before the first ink of a row's half, from the outside in; 0 without ink there.
int Inset(const uint8_t* row, int width, bool from_right) {
  for (int i = 0; i < width / 2; ++i) {
    if (row[from_right ? width - 1 - i : i] != 0) return i;
  }
  return 0;
}

// How far the upper quarter stands to the right of the lower one, scaled to the whole height. 0
// when its two sides don't agree: then the letter is no slanted one.
int MeasureSlant(const ByteMap& glyph) {
  const int quarter = glyph.height / 4;
  int left = 0, right = 0;
  for (int i = 0; i < quarter; ++i) {
    const uint8_t* top = glyph.Row(i);
    const uint8_t* bottom = glyph.Row(glyph.height - quarter + i);
    left += Inset(top, glyph.width, false) - Inset(bottom, glyph.width, false);
    right += Inset(bottom, glyph.width, true) - Inset(top, glyph.width, true);
  }
  if (left <= 0 || right <= 0) return 0;
  left = left * 4 / (3 * quarter);
  right = right * 4 / (3 * quarter);
  const int tolerance = std::max(1, (glyph.width + 4) / 8);
  return std::min(left, right) < 3 || std::abs(left - right) > tolerance ? 0 : left;
}

}  // namespace

void ConfusableDeslant(ByteMap& glyph) {
  int shift = MeasureSlant(glyph);
  if (shift == 0) return;
  const int rows_per_column = std::max(1, glyph.height / shift);
  for (int y = 0; y < glyph.height && shift > 0; ++y) {
    uint8_t* row = glyph.Row(y);
    std::fill(std::copy(row + shift, row + glyph.width, row), row + glyph.width, uint8_t{0});
    if ((y + 1) % rows_per_column == 0) --shift;
  }
  int top = 0, left = 0;
  ByteMapInkBox(glyph, top, left);
}

NnValues ConfusableGridInput(const ByteMap& glyph) {
  constexpr int kSide = 9, kOne = 16384;
  const int per_column = kSide * kOne / glyph.width;
  const int per_row = kSide * kOne / glyph.height;
  NnValues ink{}, pixels{};
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* row = glyph.Row(y);
    const int first_cell = y * per_row / kOne * kSide;
    for (int x = 0; x < glyph.width; ++x) {
      const auto cell = static_cast<size_t>(first_cell + x * per_column / kOne);
      ++pixels[cell];
      ink[cell] += row[x] != 0;
    }
  }
  for (size_t i = 0; i < ink.size(); ++i) {
    if (ink[i] != 0) ink[i] = ink[i] * 512 / pixels[i];
  }
  const int darkest = *std::max_element(ink.begin(), ink.end());
  for (int32_t& cell : ink) {
    if (cell != 0) cell = cell * 512 / darkest;
  }
  return ink;
}

void ConfusableLetterNet(Letter& letter) {
  const Guess* first = letter.guesses;
  if (first == nullptr || !first->IsSingleChar() || OutputOf(first->FirstCode()) == kOther) return;
  ByteMap glyph = letter.glyph;
  if (glyph.IsEmpty()) ByteMapFromRuns(letter, glyph);
  ConfusableDeslant(glyph);
  const NnValues outputs = NnForward(g_net.Get(), ConfusableGridInput(glyph));
  const auto winner =
      std::max_element(outputs.begin(), outputs.begin() + std::size(kConfusableCodes)) -
      outputs.begin();
  const bool is_latin = winner >= kLetters && winner != kOther;
  if (is_latin || OutputOf(first->FirstCode()) == winner) return;
  ConfusableApply(letter, outputs, static_cast<int>(winner));
}

void ConfusableNetFree() {
  g_net.Free();
}

}  // namespace dorvane
