#include "engine/classify/page_digits.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/worn_digit.h"

namespace dorvane {
namespace {

using Cells = std::array<uint8_t, (kWornDigitInputs + 15) / 16 * 16>;  // as fast loops like them
using Votes = std::array<float, kNoDigit + 1>;  // as DigitScores, 1 in all

constexpr int kFullCell = 128;

struct PageDigit {
  Rect box;
  char reading = 0;
  Cells cells{};  // what the network for worn digits sees
  Votes votes{};
};

EngineVector<PageDigit> g_digits;

size_t BestOf(const Votes& votes) {
  return static_cast<size_t>(std::max_element(votes.begin(), votes.end()) - votes.begin());
}

Cells CellsOf(const ByteMap& glyph) {
  const NnValues input = WornDigitInput(glyph);
  Cells cells{};
  for (size_t i = 0; i < kWornDigitInputs; ++i) {
    cells[i] = static_cast<uint8_t>(std::min(input[i] / 4, kFullCell));
  }
  return cells;
}

int Difference(const Cells& a, const Cells& b) {
  int sum = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    const int difference = a[i] - b[i];
    sum += difference * difference;
  }
  return sum;
}

Votes OwnVotes(const ByteMap& glyph, char reading) {
  constexpr float kSoftness = 120, kOfReading = 0.3f;
  const bool is_digit = CharClassTest(static_cast<uint8_t>(reading), kDigit);
  const size_t read = is_digit ? static_cast<size_t>(reading - '0') : kNoDigit;
  const DigitScores scores = ScoreDigits(glyph);
  Votes votes;
  float sum = 0;
  for (size_t i = 0; i < votes.size(); ++i) {
    sum += votes[i] = std::exp(static_cast<float>(scores[i]) / kSoftness);
  }
  for (float& vote : votes) vote *= (1 - kOfReading) / sum;
  votes[read] += kOfReading;
  return votes;
}

// The mean votes of the digits that look most like this one, which is among them.
Votes VotesOfAlike(size_t place) {
  constexpr size_t kMost = 9, kReach = 1000;
  constexpr int kFarthest = 9 * kFullCell * kFullCell;
  struct Alike {
    int difference;
    const PageDigit* digit;
  };
  const PageDigit& own = g_digits[place];
  std::array<Alike, kMost + 1> nearest;
  size_t count = 0;
  const size_t end = std::min(g_digits.size(), place + kReach);
  for (size_t i = place - std::min(place, kReach); i < end; ++i) {
    const PageDigit& other = g_digits[i];
    const int height = own.box.Height();
    if (8 * std::abs(other.box.Height() - height) > height) continue;
    const int difference = Difference(own.cells, other.cells);
    if (difference > kFarthest) continue;
    size_t at = count;
    for (; at > 0 && nearest[at - 1].difference > difference; --at) nearest[at] = nearest[at - 1];
    nearest[at] = {difference, &other};
    count = std::min(count + 1, kMost);
  }
  Votes votes{};
  for (size_t i = 0; i < count; ++i) {
    for (size_t k = 0; k < votes.size(); ++k) {
      votes[k] += nearest[i].digit->votes[k] / static_cast<float>(count);
    }
  }
  return votes;
}

// More digits than anything else.
bool IsNumber(const WordChunk& word) {
  int digits = 0, others = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++(FirstReadingIs(letter, kDigit) ? digits : others);
  }
  return digits >= others;
}

}  // namespace

void NotePageDigits(const WordChunk& word) {
  if (!IsNumber(word)) return;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || !letter->guesses->IsSingleChar()) continue;
    const char reading = letter->guesses->text[0];
    if (!FirstReadingIs(letter, kDigit) && reading != '$') continue;
    // A word that the host has looked at comes again without its ink.
    if (letter->glyph.IsEmpty() && letter->combs == nullptr) continue;
    ByteMap scratch;
    const ByteMap& glyph = LetterGlyph(*letter, scratch);
    g_digits.push_back({letter->box, reading, CellsOf(glyph), OwnVotes(glyph, reading)});
  }
}

EngineVector<SettledDigit> SettlePageDigits() {
  constexpr int kRounds = 2;
  for (int round = 0; round < kRounds; ++round) {
    EngineVector<Votes> votes;
    for (size_t i = 0; i < g_digits.size(); ++i) votes.push_back(VotesOfAlike(i));
    for (size_t i = 0; i < g_digits.size(); ++i) g_digits[i].votes = votes[i];
  }
  EngineVector<SettledDigit> settled;
  for (const PageDigit& digit : g_digits) {
    const size_t best_vote = BestOf(digit.votes);
    const char best = static_cast<char>('0' + best_vote);
    if (best_vote != kNoDigit && best != digit.reading) settled.push_back({digit.box, digit.reading, best});
  }
  return settled;
}

void PageDigitsReset() {
  g_digits = {};
}

}  // namespace dorvane
