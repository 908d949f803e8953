/*
 * Corrects misread digits by what similar ones on the same page were taken for. NotePageDigits
 * gathers the digits of each word in g_digits; after the last word, SettlePageDigits lets votes
 * flow between those that look alike and returns the digits whose reading changes. It overwrites
 * the votes, so a second call would start from votes already spread, and PageDigitsReset has to
 * come before the next page.
 */
#include "engine/classify/page_digits.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/worn_glyph.h"

namespace dorvane {
namespace {

using Cells = std::array<uint8_t, (kWornGlyphInputs + 15) / 16 * 16>;  // as fast loops like them

constexpr int kFullCell = 128;

struct PageDigit {
  Rect box;
  char reading = 0;
  Cells cells{};  // what the network for worn digits sees
  DigitVotes votes{};
};

struct PageDigits {
  EngineVector<PageDigit> all;  // as their words were finished
};
constinit PageDigits g_digits;

Cells CellsOf(const ByteMap& glyph) {
  const NnValues input = WornGlyphInput(glyph);
  Cells cells{};
  for (size_t i = 0; i < kWornGlyphInputs; ++i) {
    // An input of 512 or more makes a full cell of 128, which a byte holds. The cells added as
    // padding stay 0 and don't count in Difference.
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

DigitVotes OwnVotes(const ByteMap& glyph, char reading) {
  constexpr float kOfReading = 0.3f;
  const bool is_digit = CharClassTest(static_cast<uint8_t>(reading), kDigit);
  DigitVotes votes = VoteForDigits(glyph);
  for (float& vote : votes) vote *= 1 - kOfReading;
  // The reading gets 0.3 and the network 0.7: if that votes 0.6 for 7 and 0.4 for 1, a reading of
  // 1 wins with 0.58 to 0.42. A '$' counts for kNoDigit.
  votes[is_digit ? static_cast<size_t>(reading - '0') : kNoDigit] += kOfReading;
  return votes;
}

// The digits that look most like one, with what each one's votes count for it: 1 in all.
struct Alike {
  static constexpr size_t kMost = 5;

  struct Peer {
    int difference;
    // Points into g_digits.all, which mustn't grow while an Alike is in use.
    const PageDigit* digit;
    float weight;
  };
  const Peer* begin() const { return peers.data(); }
  const Peer* end() const { return peers.data() + count; }

  // The spare place takes the farthest peer when another is put into a full list; count stays at
  // kMost, so that one is dropped.
  std::array<Peer, kMost + 1> peers;
  size_t count = 0;
};

Alike FindAlike(size_t place) {
  constexpr size_t kReach = 1000;  // of the digits before and behind it
  // As much as nine cells that are full in one and empty in the other. At that distance a peer
  // weighs exp(-9 / 4), about 0.11, against 1 for an equal one.
  constexpr int kFarthest = 9 * kFullCell * kFullCell;
  constexpr float kFade = 4 * kFullCell * kFullCell;
  const PageDigit& own = g_digits.all[place];
  const int height = own.box.Height();
  Alike alike;
  const size_t end = std::min(g_digits.all.size(), place + kReach);
  for (size_t i = place - std::min(place, kReach); i < end; ++i) {
    const PageDigit& other = g_digits.all[i];
    // Heights may differ by an eighth: beside a digit of 40, those from 35 to 45 are compared.
    if (i == place || 8 * std::abs(other.box.Height() - height) > height) continue;
    const int difference = Difference(own.cells, other.cells);
    if (difference > kFarthest) continue;
    size_t at = alike.count;
    for (; at > 0 && alike.peers[at - 1].difference > difference; --at) {
      alike.peers[at] = alike.peers[at - 1];
    }
    alike.peers[at] = {difference, &other, std::exp(static_cast<float>(-difference) / kFade)};
    alike.count = std::min(alike.count + 1, Alike::kMost);
  }
  float sum = 0;
  for (const Alike::Peer& peer : alike) sum += peer.weight;
  for (size_t i = 0; i < alike.count; ++i) alike.peers[i].weight /= sum;
  return alike;
}

DigitVotes VotesOf(const Alike& alike, const DigitVotes& own) {
  constexpr float kShareOfAlike = 0.8f;
  // Without peers the sum below would leave the digit only a fifth of its votes.
  if (alike.count == 0) return own;
  DigitVotes votes;
  for (size_t i = 0; i < votes.size(); ++i) {
    votes[i] = own[i] * (1 - kShareOfAlike);
    for (const Alike::Peer& peer : alike) {
      votes[i] += peer.digit->votes[i] * peer.weight * kShareOfAlike;
    }
  }
  return votes;
}

// What digits of a kind take from those like them spreads to all that look the same.
void SpreadVotes() {
  constexpr int kRounds = 10;
  EngineVector<Alike> alike;
  EngineVector<DigitVotes> own, next(g_digits.all.size());
  for (size_t i = 0; i < g_digits.all.size(); ++i) {
    alike.push_back(FindAlike(i));
    own.push_back(g_digits.all[i].votes);
  }
  for (int round = 0; round < kRounds; ++round) {
    // All of next is worked out before any votes are replaced, so the order of the digits doesn't
    // matter. The digit's first votes enter each round anew and keep a fifth of the weight, while
    // those of its peers are from the round before.
    for (size_t i = 0; i < next.size(); ++i) next[i] = VotesOf(alike[i], own[i]);
    for (size_t i = 0; i < next.size(); ++i) g_digits.all[i].votes = next[i];
  }
}

// More digits than anything else.
bool IsNumber(const WordChunk& word) {
  int digits = 0, others = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++(FirstReadingIs(letter, kDigit) ? digits : others);
  }
  // A tie is enough: "A1" passes.
  return digits >= others;
}

}  // namespace

void NotePageDigits(const WordChunk& word) {
  if (!IsNumber(word)) return;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || !letter->guesses->IsSingleChar()) continue;
    const char reading = letter->guesses->text[0];
    // A '$' is kept as well, since digits that look like it may turn it into one of them.
    if (!FirstReadingIs(letter, kDigit) && reading != '$') continue;
    // A word that the host has looked at comes again without its ink.
    if (letter->glyph.IsEmpty() && letter->combs == nullptr) continue;
    ByteMap scratch;
    const ByteMap& glyph = LetterGlyph(*letter, scratch);
    g_digits.all.push_back({letter->box, reading, CellsOf(glyph), OwnVotes(glyph, reading)});
  }
}

EngineVector<SettledDigit> SettlePageDigits() {
  constexpr size_t kFewest = 10, kPartOfMean = 3;
  // A third of the mean count of a digit, but at least 10: for 600 digits, 600 / 10 / 3 = 20.
  const size_t fewest = std::max(kFewest, g_digits.all.size() / 10 / kPartOfMean);
  std::array<size_t, kNoDigit + 1> counts{};
  EngineVector<size_t> own;
  // The best digits are counted before SpreadVotes changes the votes; afterwards a rare digit may
  // already pass for one it resembles.
  for (const PageDigit& digit : g_digits.all) ++counts[own.emplace_back(BestDigit(digit.votes))];
  SpreadVotes();
  EngineVector<SettledDigit> settled;
  for (size_t i = 0; i < g_digits.all.size(); ++i) {
    // A digit that is rare on the page has no others to be compared with, and would be taken for
    // what it resembles.
    if (counts[own[i]] < fewest) continue;
    const PageDigit& digit = g_digits.all[i];
    const size_t best = BestDigit(digit.votes);
    const char text = static_cast<char>('0' + best);
    if (best == kNoDigit || text == digit.reading) continue;
    settled.push_back({digit.box, digit.reading, text});
  }
  return settled;
}

void PageDigitsReset() {
  g_digits = {};
}

}  // namespace dorvane
