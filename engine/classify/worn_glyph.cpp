/*
 * Lets small neural networks judge glyphs of bad print where other readings are weak or at odds. A
 * glyph becomes a grid of ink densities and its proportions, a network turns those into votes, and
 * fixed limits decide whether the votes may change anything. Some functions reorder or replace
 * guesses and candidates; others, such as InkRefutes, only answer and leave the change to the
 * caller. Characters of one shape share an output of the letter network, so WornLetterOf stands
 * between character codes and its votes.
 */
#include "engine/classify/worn_glyph.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/touching_tops.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Trained by datakit.
constexpr uint8_t kStoredLetterNet[] = {
#include "engine/classify/worn_letter_net.inc"
};
constexpr uint8_t kStoredDigitNet[] = {
#include "engine/classify/worn_digit_net.inc"
};
constexpr uint8_t kStoredMoneySignNet[] = {
#include "engine/classify/money_sign_net.inc"
};
constexpr uint8_t kStoredPieceNet[] = {
#include "engine/classify/piece_net.inc"
};

constinit BuiltInNet g_letter_net(kStoredLetterNet);
constinit BuiltInNet g_digit_net(kStoredDigitNet);
constinit BuiltInNet g_money_sign_net(kStoredMoneySignNet);
constinit BuiltInNet g_piece_net(kStoredPieceNet);

constexpr int kColumns = 10, kRows = 14;
// The last input is for the proportions, and the cells of the grid must fill the others exactly.
static_assert(kWornGlyphInputs == kColumns * kRows + 1);

NnValues InputOf(const InkGrid& ink) {
  constexpr int kOne = 512;
  constexpr size_t kCells = kWornGlyphInputs - 1;
  NnValues input{};
  int32_t* value = input.data();
  ink.ForEachCell([&](uint32_t cell) { *value++ = static_cast<int32_t>(cell); });
  // Processors divide floating-point numbers several at a time, and the quotients are the same.
  const double full = static_cast<double>(ink.Width()) * ink.Height();
  // A sum of Width() * Height() becomes 512, and half of it 256.
  for (int32_t& cell : std::span(input).first<kCells>()) {
    cell = static_cast<int32_t>(static_cast<double>(cell) * kOne / full);
  }
  // Capped at 1024, so that a glyph more than twice as wide as high looks no wider to the network.
  input[kCells] = std::min(ink.Width() * kOne / ink.Height(), 2 * kOne);
  return input;
}

bool ReadsDigit(const Guess& guess) {
  return guess.IsSingleChar() && guess.FirstCode() >= '0' && guess.FirstCode() <= '9';
}

// A figure with another one, or with a capital: "8B", "0D". Only figures have been learnt in
// italics.
bool MayBeMixedUp(const Guess& a, const Guess& b) {
  const auto is_capital = [](const Guess& guess) {
    return guess.IsSingleChar() && CharClassTest(guess.FirstCode(), kCapital) &&
           WornLetterOf(guess.FirstCode()) != kWornLetters.npos;
  };
  // Two guesses of the same digit leave nothing to tell apart.
  if (ReadsDigit(a) && ReadsDigit(b)) return a.text[0] != b.text[0];
  if (a.style.italic == kMarkYes) return false;
  return (ReadsDigit(a) && is_capital(b)) || (ReadsDigit(b) && is_capital(a));
}

// Whether the glyph shows the reading, and nothing of the other one that is mixed up with it. None
// does when the network takes both for one, as 0 and O.
bool SurelyShows(const ByteMap& glyph, const Guess& reading, const Guess& other) {
  constexpr float kSureDigit = 0.97f, kSure = 0.9f, kHardlyAny = 0.05f;
  if (ReadsDigit(reading) && ReadsDigit(other)) {
    // Goes through VoteForDigits rather than straight to the network, so that a zero with a bar
    // isn't taken for an 8 here.
    return VoteForDigits(glyph)[static_cast<size_t>(reading.text[0] - '0')] >= kSureDigit;
  }
  // The letter network can weigh a figure against a capital, as it has outputs for 2 to 9, and 0
  // and 1 share those of o and l.
  const auto votes = NnVote<kWornLetters.size()>(g_letter_net.Get(), WornGlyphInput(glyph));
  return votes[WornLetterOf(reading.FirstCode())] >= kSure &&
         votes[WornLetterOf(other.FirstCode())] <= kHardlyAny;
}

Guess* FirstDigitGuess(const Letter& letter) {
  Guess* guess = letter.guesses;
  while (guess != nullptr && !ReadsDigit(*guess)) guess = guess->next;
  return guess;
}

// Whether wear alone makes the letter read so. It takes thin strokes, as the bars of a t and an e,
// the tail of a y and the foot of a b, and adds spots, as one over an o.
bool MayBeWorn(char read, char meant) {
  // First what is read, then what may be meant. The order counts: "rt" lets an r be a t, but not a
  // t an r.
  constexpr std::string_view kWorn[] = {"rt", "ct", "Lt", "ft", "tf", "ce",
                                        "ec", "vy", "hb", "bh", "bo"};
  return std::ranges::any_of(
      kWorn, [=](std::string_view pair) { return pair[0] == read && pair[1] == meant; });
}

// The middle of the bar between two white areas, one above the other in the column; 0 where there
// aren't two.
int MiddleOfBar(const ByteMap& glyph, int column) {
  // Counts the strokes from the top; the second is the bar. With ink in rows 0 to 1, 5 to 6 and 9
  // to 10, begin is 5 and end is 7, so the middle is 6. With three strokes the middle is never 0,
  // which leaves 0 free to mean that there is no bar.
  int strokes = 0, begin = 0, end = 0;
  for (int y = 0; y < glyph.height; ++y) {
    const bool is_ink = glyph.Row(y)[column] != 0;
    const bool was_ink = y > 0 && glyph.Row(y - 1)[column] != 0;
    if (is_ink && !was_ink && ++strokes == 2) begin = y;
    if (!is_ink && was_ink && strokes == 2) end = y;
  }
  return strokes == 3 ? (begin + end) / 2 : 0;
}

// Whether the sides stand straight between the top and the bottom, as those of a 0 do. An 8 narrows
// there.
bool HasStraightSides(const ByteMap& glyph) {
  // In a glyph of 18 x 19 pixels, each of the rows 6 to 12 needs ink somewhere in its first three
  // columns and in its last three.
  const int margin = glyph.width / 8;
  for (int y = glyph.height / 3; y < glyph.height - glyph.height / 3; ++y) {
    const uint8_t* const row = glyph.Row(y);
    const auto is_white = [](uint8_t pixel) { return pixel == 0; };
    if (std::all_of(row, row + margin + 1, is_white) ||
        std::all_of(row + glyph.width - 1 - margin, row + glyph.width, is_white)) {
      return false;
    }
  }
  return true;
}

// Many zeros of tills and of types for programs have a bar that rises to the right. That of an 8
// lies flat, or falls.
bool HasRisingBar(const ByteMap& glyph) {
  EngineVector<int> middles;
  for (int x = 0; x < glyph.width; ++x) {
    if (const int middle = MiddleOfBar(glyph, x); middle > 0) middles.push_back(middle);
  }
  constexpr int kFewest = 4;
  const int columns = static_cast<int>(middles.size());
  // Four columns at least leave two or more for the median of each half.
  if (columns < std::max(kFewest, glyph.width / 4)) return false;
  const auto half = middles.begin() + static_cast<std::ptrdiff_t>(middles.size() / 2);
  const int left = Median(EngineVector<int>(middles.begin(), half));
  const int right = Median(EngineVector<int>(half, middles.end()));
  // Rows count downwards, so a bar that rises to the right has the larger middle on its left. With
  // 8 columns and a height of 19, medians of 12 and 8 pass, as 5 * 4 > 2 * 8 and 10 * 4 >= 19.
  // Medians of 11 and 8 are too flat, as 15 isn't more than 16.
  return 5 * (left - right) > 2 * columns && 10 * (left - right) >= glyph.height;
}

void ScaleConfidences(EngineVector<SignatureCandidate>& candidates, float factor) {
  for (SignatureCandidate& candidate : candidates) {
    // The cast drops the fraction, so a confidence may come out one lower than expected.
    candidate.confidence = static_cast<uint16_t>(static_cast<float>(candidate.confidence) * factor);
  }
}

bool ReadsWornLetter(const Guess& guess, size_t place) {
  // Twins share a place, so a guess of S matches the place of s.
  return guess.IsSingleChar() && WornLetterOf(guess.FirstCode()) == place;
}

// What the glyph surely shows where it shows nothing of its first reading; npos otherwise.
size_t LetterShownInstead(const Letter& letter) {
  constexpr int kWellRead = 900, kClearLead = 600;
  constexpr float kSure = 0.9f, kHardlyAny = 0.05f;
  // The letter must have a guess: both callers test that first.
  const Guess& first = *letter.guesses;
  if (!first.IsSingleChar() || first.confidence > kWellRead || first.style.italic == kMarkYes) {
    return kWornLetters.npos;
  }
  // What leads so clearly is next to never wrong, as most letters of a clean page.
  const int rival = first.next != nullptr ? first.next->confidence : 0;
  // A first guess of 850 before one of 250 stands. So does a lone guess of 600, as its rival
  // counts as 0.
  if (first.confidence - rival >= kClearLead) return kWornLetters.npos;
  const size_t own = WornLetterOf(first.FirstCode());
  if (own == kWornLetters.npos || kWornLetters[own] == 'l') return kWornLetters.npos;
  if (!letter.HasInk()) return kWornLetters.npos;
  const auto votes = NnVote<kWornLetters.size()>(g_letter_net.Get(), WornGlyphInput(letter));
  const auto best = static_cast<size_t>(std::ranges::max_element(votes) - votes.begin());
  const char shown = kWornLetters[best];
  const bool is_sure = votes[best] >= kSure && votes[own] <= kHardlyAny;
  // Being sure implies that best isn't own, as no vote is both above 0.9 and below 0.05. The codes
  // of the digits lie before 'A', so a digit is never the answer.
  return is_sure && shown >= 'A' && shown != 'l' ? best : kWornLetters.npos;
}

}  // namespace

size_t WornLetterOf(int code) {
  // By code.
  static constexpr auto kPlaces = [] {
    constexpr std::string_view kTwins = "COSUVWXZ01I", kKnown = "cosuvwxzoll";
    std::array<size_t, 128> places;
    places.fill(kWornLetters.npos);
    for (size_t i = 0; i < kWornLetters.size(); ++i) {
      places[static_cast<size_t>(kWornLetters[i])] = i;
    }
    for (size_t i = 0; i < kTwins.size(); ++i) {
      places[static_cast<size_t>(kTwins[i])] = places[static_cast<size_t>(kKnown[i])];
    }
    return places;
  }();
  // A negative code becomes a huge number here and fails the range check, as codes above 127 do.
  const auto place = static_cast<size_t>(code);
  return place < kPlaces.size() ? kPlaces[place] : kWornLetters.npos;
}

// Mixes the confidences with the votes, 30 to 70, and scales the list back to its old best. With a
// at 300, x at 280, and votes of 0.9 for s and 0.1 for a, the a gets 90 + 21, x keeps 84, and s
// comes in with 189. Scaling by 300 / 189 then makes them about 300 for s, 176 for a and 133 for
// x.
void WeighWornLetter(SignatureCandidateList& list, const Letter& letter) {
  constexpr int kWellRead = 500;
  constexpr float kShareOfNet = 0.7f, kLeastVote = 0.015f;
  constexpr int kStyleBits = 0xf000;
  auto& candidates = list.candidates;
  if (candidates.empty()) return;
  // A copy, since the scaling changes the list and push_back may move its elements.
  const SignatureCandidate first = candidates.front();
  if (first.confidence >= kWellRead || WornLetterOf(first.Code()) == kWornLetters.npos) return;

  const auto votes = NnVote<kWornLetters.size()>(g_letter_net.Get(), WornGlyphInput(letter));
  const auto best = static_cast<float>(first.confidence);
  ScaleConfidences(candidates, 1 - kShareOfNet);
  for (size_t i = 0; i < votes.size(); ++i) {
    const auto share = static_cast<uint16_t>(best * kShareOfNet * votes[i]);
    bool is_there = false;
    for (SignatureCandidate& candidate : candidates) {
      // Several candidates may have one place, as s and S do, and each of them gets the full
      // share.
      if (WornLetterOf(candidate.Code()) != i) continue;
      candidate.confidence += share;
      is_there = true;
    }
    // Without a least vote, every letter that the list lacks would be added.
    if (is_there || votes[i] < kLeastVote) continue;
    SignatureCandidate added = first;
    // The new candidate takes the top four bits from the first one: s, 0x73, with 0x2000 gives
    // 0x2073.
    added.code_word = static_cast<uint16_t>(kWornLetters[i] | (first.code_word & kStyleBits));
    added.confidence = share;
    candidates.push_back(added);
  }
  std::ranges::stable_sort(candidates, std::greater(), &SignatureCandidate::confidence);
  // All confidences may be 0, and the next line divides by this.
  const int highest = std::max<int>(candidates.front().confidence, 1);
  ScaleConfidences(candidates, best / static_cast<float>(highest));
}

void SettleWornLetter(Letter& letter) {
  constexpr int kBoth = kFromLearnt | kFromClassifier;
  Guess* const first = letter.guesses;
  // Digits lie below 'A'; SettleWornDigit and SettleLearntDigit deal with them.
  if (first == nullptr || (first->sources & kBoth) == kBoth || first->FirstCode() < 'A') return;
  const size_t shown = LetterShownInstead(letter);
  if (shown == kWornLetters.npos) return;
  // A guess that was offered keeps its own code, so that an S isn't turned into an s. If there is
  // none, the letter gets the network's character, which is the small one where both cases look
  // alike.
  Guess* seen = first;
  while (seen != nullptr && !ReadsWornLetter(*seen, shown)) seen = seen->next;
  LetterPreferGuess(letter, seen, first, seen != nullptr ? seen->FirstCode() : kWornLetters[shown]);
}

void SettleLearntDigit(Letter& letter) {
  Guess* const digit = letter.guesses;
  if (digit == nullptr || (digit->sources & kFromLearnt) == 0 || digit->FirstCode() > '9') return;
  const auto is_letter = [](const Guess* guess) {
    return guess->IsSingleChar() && CharClassTest(guess->FirstCode(), kLetterClass);
  };
  const Guess* offered = digit->next;
  while (offered != nullptr && !is_letter(offered)) offered = offered->next;
  if (offered == nullptr) return;  // as for most digits
  const size_t shown = LetterShownInstead(letter);
  if (shown == kWornLetters.npos) return;
  // Kept aside, as both S and s may match. From a digit at 800, each of them gets 800 and the
  // digit falls to 640, however many match. If no guess matches, nothing changes.
  const uint16_t confidence = digit->confidence;
  for (Guess* guess = digit->next; guess != nullptr; guess = guess->next) {
    if (!ReadsWornLetter(*guess, shown)) continue;
    guess->confidence = confidence;
    digit->confidence = confidence * 80 / 100;
  }
  LetterSortGuesses(letter);
}

bool InkRefutes(const Guess& reading, const Letter& letter, int x_height) {
  constexpr float kTimesMore = 150, kAny = 0.001f;
  constexpr int kWeak = 400, kClearStem = 850;
  const auto is_letter = [](const Guess& guess) {
    return guess.IsSingleChar() && CharClassTest(guess.FirstCode(), kLetterClass);
  };
  const Guess& first = *letter.guesses;
  if (!reading.IsSingleChar()) return LacksHook(letter, reading.Text());  // "Ott" is no "Oft"
  if (!is_letter(first) || !is_letter(reading) || first.style.italic == kMarkYes) return false;
  const size_t own = WornLetterOf(first.FirstCode()), other = WornLetterOf(reading.FirstCode());
  // An S and an s have the same place, so the ink can't speak for one against the other.
  if (own == kWornLetters.npos || other == kWornLetters.npos || own == other) return false;
  const char read = kWornLetters[own], meant = kWornLetters[other];
  if (read == 'l' && meant == 'i') {
    // The extents of the rows and the x-height decide here, not the votes. Below 850 the l isn't
    // read well enough to rule out an i.
    return first.confidence >= kClearStem && IsStemOfL(LetterRowExtents(letter), x_height);
  }
  const bool may_be_other =
      first.confidence < kWeak || read == 'l' || meant == 'l' || MayBeWorn(read, meant);
  // A reading with no source but kFromConfusables has to face the votes even where wear could
  // explain it.
  const bool is_seen = (reading.sources & ~kFromConfusables) != 0;
  if (may_be_other && is_seen) return false;
  if (!letter.HasInk()) return false;
  const auto votes = NnVote<kWornLetters.size()>(g_letter_net.Get(), WornGlyphInput(letter));
  // kAny sets a floor: with no vote for the other letter, the own one needs more than 0.15. With
  // 0.005 for the other it needs more than 0.9, and from 0.006 on no vote is high enough to
  // refute.
  return kTimesMore * (votes[other] + kAny) < votes[own];
}

Guess* FigureOrCapitalShownInstead(const Letter& letter) {
  constexpr int kFarBehind = 250;  // some types have a 7 like the 1 of others
  Guess* const first = letter.guesses;
  if (first == nullptr || !letter.HasInk()) return nullptr;
  for (Guess* guess = first->next; guess != nullptr; guess = guess->next) {
    // Relies on the guesses standing in order of falling confidence. Behind a first guess of 705,
    // one of 456 is still looked at, and one of 455 ends the search.
    if (guess->confidence + kFarBehind <= first->confidence) break;
    if (!MayBeMixedUp(*first, *guess)) continue;
    ByteMap scratch;
    const ByteMap& glyph = LetterGlyph(letter, scratch);
    if (!glyph.IsEmpty() && SurelyShows(glyph, *guess, *first)) return guess;
  }
  return nullptr;
}

size_t BestDigit(const DigitVotes& votes) {
  // The first of equal votes wins. The result may be kNoDigit, so callers must test for that
  // before they make a character of it.
  return static_cast<size_t>(std::ranges::max_element(votes) - votes.begin());
}

NnValues WornGlyphInput(const ByteMap& glyph) {
  return InputOf(InkGrid(glyph, kColumns, kRows));
}

NnValues WornGlyphInput(const Letter& letter) {
  return InputOf(LetterInkGrid(letter, kColumns, kRows));
}

DigitVotes VoteForDigits(const ByteMap& glyph) {
  constexpr size_t kZero = 0, kEight = 8;
  auto votes = NnVote<kNoDigit + 1>(g_digit_net.Get(), WornGlyphInput(glyph));
  // The shape is looked at only when the network says 8. Swapping the two votes keeps their sum,
  // and the 0 gets all the certainty that the 8 had.
  if (BestDigit(votes) == kEight && HasStraightSides(glyph) && HasRisingBar(glyph)) {
    std::swap(votes[kZero], votes[kEight]);
  }
  return votes;
}

bool MayBeTwoOnes(const Letter& letter) {
  constexpr float kSure = 0.9f;
  constexpr size_t kOne = 1;
  ByteMap scratch;
  const ByteMap& both = LetterGlyph(letter, scratch);
  // With an odd width, the middle column belongs to neither half: 9 columns give 0 to 3 and 5 to
  // 8.
  const int width = both.width / 2;
  for (const int left : {0, both.width - width}) {
    ByteMap half(width, both.height);
    ByteMapPaste(both, half, -left, 0);
    int top = 0, inset = 0;
    if (!ByteMapInkBox(half, top, inset)) continue;
    const DigitVotes votes = VoteForDigits(half);
    const size_t best = BestDigit(votes);
    // Only a sure sight of another digit speaks against two ones. A half that is doubtful, or
    // shows no digit, doesn't.
    if (best != kOne && best != kNoDigit && votes[best] >= kSure) return false;
  }
  return true;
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
  // For kNoDigit this is ':', and the next line returns before it can be used.
  const char text = static_cast<char>('0' + best);
  if (best == kNoDigit || votes[best] < kSure || digit->text[0] == text) return;
  LetterPreferGuess(letter, LetterFindGuess(letter, {&text, 1}), digit, text);
}

MoneySignVotes VoteForMoneySigns(const ByteMap& glyph) {
  return NnVote<std::tuple_size_v<MoneySignVotes>>(g_money_sign_net.Get(), WornGlyphInput(glyph));
}

size_t PieceLetterOf(int code) {
  constexpr int kFirstAccented = 0xc0;
  constexpr int kTimes = 0xd7, kDivided = 0xf7;  // signs among them
  switch (code) {
    case '1':
    case 'I':
    case '|':
      return kPieceLetters.find('l');
    case '0':
      return kPieceLetters.find('O');
    case kOpeningSingleQuote:
    case kClosingSingleQuote:
      return kPieceLetters.find('\'');
    case kOpeningDoubleQuote:
    case kClosingDoubleQuote:
      return kPieceLetters.find('"');
    // In kPieceLetters the '~' stands for accented letters, so a real tilde must not reach the
    // search below. The two signs lie in the range of those letters and would be taken for one.
    case '~':
    case kTimes:
    case kDivided:
      return kPieceLetters.npos;
    default:
      // An é, 0xe9, gets the place of '~'.
      if (code >= kFirstAccented) return kPieceLetters.find('~');
      return kPieceLetters.find(static_cast<char>(code));
  }
}

PieceVotes VoteForPiece(const NnValues& input) {
  // The caller makes the input itself: WornGlyphInput fills 141 values, and this network's
  // kPieceInputs is 245.
  return NnVote<kNoLetter + 1>(g_piece_net.Get(), input);
}

void WornGlyphNetsFree() {
  g_letter_net.Free();
  g_digit_net.Free();
  g_money_sign_net.Free();
  g_piece_net.Free();
}

}  // namespace dorvane
