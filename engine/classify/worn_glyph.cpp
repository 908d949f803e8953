#include "engine/classify/worn_glyph.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>

#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// Trained by datakit.
constexpr uint8_t kStoredLetterNet[] = {
#include "engine/classify/worn_letter_net.inc"
};
constexpr uint8_t kStoredDigitNet[] = {
#include "engine/classify/worn_digit_net.inc"
};

constinit BuiltInNet g_letter_net(kStoredLetterNet);
constinit BuiltInNet g_digit_net(kStoredDigitNet);

constexpr int kColumns = 10, kRows = 14;
static_assert(kWornGlyphInputs == kColumns * kRows + 1);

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

// What the outputs of a network speak for, 1 in all.
template <size_t kCount>
std::array<float, kCount> Vote(BuiltInNet& net, const ByteMap& glyph) {
  constexpr float kSoftness = 120;  // of outputs that reach from -499 to 499
  const NnValues outputs = NnForward(net.Get(), WornGlyphInput(glyph));
  std::array<float, kCount> votes;
  float sum = 0;
  for (size_t i = 0; i < kCount; ++i) {
    sum += votes[i] = std::exp(static_cast<float>(outputs[i]) / kSoftness);
  }
  for (float& vote : votes) vote /= sum;
  return votes;
}

void ScaleConfidences(EngineVector<SignatureCandidate>& candidates, float factor) {
  for (SignatureCandidate& candidate : candidates) {
    candidate.confidence = static_cast<uint16_t>(static_cast<float>(candidate.confidence) * factor);
  }
}

}  // namespace

size_t WornLetterOf(int code) {
  constexpr std::string_view kTwins = "COSUVWXZ01I", kKnown = "cosuvwxzoll";
  if (code <= ' ' || code > '~') return kWornLetters.npos;
  const size_t twin = kTwins.find(static_cast<char>(code));
  return kWornLetters.find(twin == kTwins.npos ? static_cast<char>(code) : kKnown[twin]);
}

void WeighWornLetter(SignatureCandidateList& list, const ByteMap& glyph) {
  constexpr int kWellRead = 500;
  constexpr float kShareOfNet = 0.7f, kLeastVote = 0.015f;
  constexpr int kStyleBits = 0xf000;
  auto& candidates = list.candidates;
  if (candidates.empty()) return;
  const SignatureCandidate first = candidates.front();
  if (first.confidence >= kWellRead || WornLetterOf(first.Code()) == kWornLetters.npos) return;

  const auto votes = Vote<kWornLetters.size()>(g_letter_net, glyph);
  const auto best = static_cast<float>(first.confidence);
  ScaleConfidences(candidates, 1 - kShareOfNet);
  for (size_t i = 0; i < votes.size(); ++i) {
    const auto share = static_cast<uint16_t>(best * kShareOfNet * votes[i]);
    bool is_there = false;
    for (SignatureCandidate& candidate : candidates) {
      if (WornLetterOf(candidate.Code()) != i) continue;
      candidate.confidence += share;
      is_there = true;
    }
    if (is_there || votes[i] < kLeastVote) continue;
    SignatureCandidate added = first;
    added.code_word = static_cast<uint16_t>(kWornLetters[i] | (first.code_word & kStyleBits));
    added.confidence = share;
    candidates.push_back(added);
  }
  std::ranges::stable_sort(candidates, std::greater(), &SignatureCandidate::confidence);
  const int highest = std::max<int>(candidates.front().confidence, 1);
  ScaleConfidences(candidates, best / static_cast<float>(highest));
}

size_t BestDigit(const DigitVotes& votes) {
  return static_cast<size_t>(std::ranges::max_element(votes) - votes.begin());
}

NnValues WornGlyphInput(const ByteMap& glyph) {
  constexpr int kOne = 512;
  NnValues input{};
  for (int y = 0; y < glyph.height; ++y) {
    std::array<int32_t, kColumns> row_ink{};
    for (int x = 0; x < glyph.width; ++x) {
      if (glyph.Row(y)[x] == 0) continue;
      ForEachCellOver(x, glyph.width, kColumns, [&](int column, int columns) {
        row_ink[static_cast<size_t>(column)] += columns;
      });
    }
    ForEachCellOver(y, glyph.height, kRows, [&](int row, int rows) {
      int32_t* const cells = &input[static_cast<size_t>(row * kColumns)];
      for (size_t column = 0; column < kColumns; ++column) cells[column] += rows * row_ink[column];
    });
  }
  const int64_t full = int64_t{glyph.width} * glyph.height;
  for (int32_t& ink : input) ink = static_cast<int32_t>(int64_t{ink} * kOne / full);
  input[kWornGlyphInputs - 1] = std::min(glyph.width * kOne / glyph.height, 2 * kOne);
  return input;
}

DigitVotes VoteForDigits(const ByteMap& glyph) {
  return Vote<kNoDigit + 1>(g_digit_net, glyph);
}

void SettleWornDigit(Letter& letter) {
  constexpr int kWellRead = 700;
  constexpr float kSure = 0.8f;
  Guess* digit = FirstDigitGuess(letter);
  if (digit == nullptr || digit->confidence > kWellRead) return;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  if (glyph.IsEmpty()) return;
  const DigitVotes votes = VoteForDigits(glyph);
  const size_t best = BestDigit(votes);
  const char text = static_cast<char>('0' + best);
  if (best == kNoDigit || votes[best] < kSure || digit->text[0] == text) return;
  LetterPreferGuess(letter, LetterFindGuess(letter, {&text, 1}), digit, text);
}

void WornGlyphNetsFree() {
  g_letter_net.Free();
  g_digit_net.Free();
}

}  // namespace dorvane
