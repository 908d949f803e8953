#include "engine/words/page/page_digits.h"

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>

#include "engine/classify/text_characters.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// A digit's ink in the middle of a grid, at the scale that most digits of the page share. Wear that
// has added ink on one side leaves the others where they are.
class Silhouette {
 public:
  Silhouette() = default;
  Silhouette(const ByteMap& glyph, double scale);

  Silhouette Moved(int columns, int rows) const;

  // In how many cells they differ.
  friend int Difference(const Silhouette& a, const Silhouette& b);

  // The ink of its left and right halves, four rows at a time.
  static constexpr size_t kParts = 10;
  using Parts = std::array<uint8_t, 16>;  // the others hold none
  Parts InkOfParts() const;

  static constexpr int kUsualHeight = 17;
  static constexpr int kColumns = 16, kRows = 20;

 private:
  static constexpr int kWordRows = 4;

  int Row(int y) const {
    return static_cast<int>(words_[static_cast<size_t>(y / kWordRows)] >> y % kWordRows * kColumns &
                            0xffff);
  }
  void AddToRow(int y, int ink) {
    words_[static_cast<size_t>(y / kWordRows)] |= uint64_t{static_cast<uint16_t>(ink)}
                                                  << y % kWordRows * kColumns;
  }

  std::array<uint64_t, kRows / kWordRows> words_{};  // four rows in each
};

Silhouette::Silhouette(const ByteMap& glyph, double scale) {
  const int width = static_cast<int>(glyph.width / scale);
  const int height = static_cast<int>(glyph.height / scale);
  const int left = kColumns / 2 - width / 2, top = kRows / 2 - height / 2;
  for (int y = std::max(-top, 0); y < std::min(height, kRows - top); ++y) {
    const uint8_t* row = glyph.Row(static_cast<int>((y + 0.5) * scale));
    for (int x = std::max(-left, 0); x < std::min(width, kColumns - left); ++x) {
      const bool is_ink = row[static_cast<int>((x + 0.5) * scale)] != 0;
      AddToRow(top + y, is_ink << (left + x));
    }
  }
}

Silhouette Silhouette::Moved(int columns, int rows) const {
  Silhouette moved;
  for (int y = std::max(rows, 0); y < std::min(kRows + rows, kRows); ++y) {
    const int row = Row(y - rows);
    moved.AddToRow(y, columns < 0 ? row >> -columns : row << columns);
  }
  return moved;
}

int Difference(const Silhouette& a, const Silhouette& b) {
  int sum = 0;
  for (size_t i = 0; i < a.words_.size(); ++i) sum += std::popcount(a.words_[i] ^ b.words_[i]);
  return sum;
}

Silhouette::Parts Silhouette::InkOfParts() const {
  constexpr uint64_t kLeftHalves = 0x00ff'00ff'00ff'00ff;
  Parts parts{};
  for (size_t i = 0; i < kParts; ++i) {
    parts[i] = static_cast<uint8_t>(
        std::popcount(words_[i / 2] & (i % 2 == 0 ? kLeftHalves : ~kLeftHalves)));
  }
  return parts;
}

struct PageDigit {
  static constexpr int kSure = 750;

  char Reading() const { return word->text[place]; }
  int Height() const { return word->characters[place].box.Height(); }
  int Confidence() const { return word->characters[place].confidence; }
  bool IsSure() const { return IsFigure(Reading()) && Confidence() >= kSure; }
  bool IsDoubtful() const { return IsFigure(Reading()) && Confidence() < kSure; }

  PageWord* word;
  size_t place;
  const FigureInk* own;
  DigitVotes votes;
  Silhouette silhouette = {};  // when all are there
  Silhouette::Parts ink = {};
};
using PageDigits = EngineVector<PageDigit>;

PageDigits DigitsOf(PageWords& page) {
  PageDigits digits;
  for (PageWord& word : page.words) {
    for (size_t place = 0; place < word.text.size(); ++place) {
      const FigureInk* ink = page.FigureInkOf(word.characters[place]);
      if (ink != nullptr) digits.push_back({&word, place, ink, ink->votes});
    }
  }
  return digits;
}

void DrawSilhouettes(PageDigits& digits) {
  EngineVector<int> heights;
  for (const PageDigit& digit : digits) heights.push_back(digit.Height());
  const double scale = std::max(Median(heights) / double{Silhouette::kUsualHeight}, 1.0);
  for (PageDigit& digit : digits) {
    // The small ones of notes would all look alike.
    constexpr double kSmall = 0.75;
    const double own_scale = digit.own->glyph.height / double{Silhouette::kUsualHeight};
    const double least_scale = digit.own->glyph.height / double{Silhouette::kRows};
    digit.silhouette = Silhouette(
        digit.own->glyph, own_scale < kSmall * scale ? own_scale : std::max(scale, least_scale));
    digit.ink = digit.silhouette.InkOfParts();
  }
}

// A silhouette, and the same moved by a cell to each side.
class NearbyPlaces {
 public:
  explicit NearbyPlaces(const Silhouette& silhouette) {
    least_ink_.fill(UINT8_MAX);
    for (int i = 0; i < 9; ++i) {
      const Silhouette moved = silhouette.Moved(i % 3 - 1, i / 3 - 1);
      const Silhouette::Parts ink = moved.InkOfParts();
      for (size_t part = 0; part < ink.size(); ++part) {
        least_ink_[part] = std::min(least_ink_[part], ink[part]);
        most_ink_[part] = std::max(most_ink_[part], ink[part]);
      }
      moved_[static_cast<size_t>(i)] = moved;
    }
  }

  // In how many cells the other digit differs in each place at least, as it has more or less ink.
  int LeastDifference(const PageDigit& other) const {
    int sum = 0;
#pragma GCC unroll 1  // unrolled, it would no longer be compared in one go
    for (size_t part = 0; part < other.ink.size(); ++part) {
      const uint8_t ink = other.ink[part];
      const uint8_t nearest = std::max(std::min(ink, most_ink_[part]), least_ink_[part]);
      sum += std::abs(ink - nearest);
    }
    return sum;
  }

  // And where it differs least.
  int DifferenceFrom(const PageDigit& other) const {
    int least = INT_MAX;
    for (const Silhouette& silhouette : moved_) {
      least = std::min(least, Difference(silhouette, other.silhouette));
    }
    return least;
  }

 private:
  std::array<Silhouette, 9> moved_;
  Silhouette::Parts least_ink_, most_ink_{};
};

// The digits that look most like one, with what each one's votes count for it: 1 in all.
struct Alike {
  static constexpr size_t kMost = 5;

  struct Peer {
    int difference;
    const PageDigit* digit;
    float weight;
  };
  const Peer* begin() const { return peers.data(); }
  const Peer* end() const { return peers.data() + count; }

  std::array<Peer, kMost + 1> peers;
  size_t count = 0;
  float own_weight = 1;
};

Alike FindAlike(const PageDigits& digits, size_t place) {
  constexpr size_t kReach = 1000;  // of the digits before and behind it
  constexpr int kFarthest = 40;
  constexpr float kFade = 6;
  constexpr float kOwn = 18;  // its own votes count as those of one that differs so much
  const PageDigit& own = digits[place];
  const int height = own.Height();
  const NearbyPlaces places(own.silhouette);
  Alike alike;
  const size_t end = std::min(digits.size(), place + kReach);
  for (size_t i = place - std::min(place, kReach); i < end; ++i) {
    const PageDigit& other = digits[i];
    if (i == place || 8 * std::abs(other.Height() - height) > height) continue;
    const bool is_full = alike.count == Alike::kMost;
    const int too_far = is_full ? alike.peers[Alike::kMost - 1].difference : kFarthest + 1;
    if (places.LeastDifference(other) >= too_far) continue;
    const int difference = places.DifferenceFrom(other);
    if (difference >= too_far) continue;
    size_t at = alike.count;
    for (; at > 0 && alike.peers[at - 1].difference > difference; --at) {
      alike.peers[at] = alike.peers[at - 1];
    }
    alike.peers[at] = {difference, &other, std::exp(static_cast<float>(-difference) / kFade)};
    alike.count = std::min(alike.count + 1, Alike::kMost);
  }
  float sum = std::exp(-kOwn / kFade);
  alike.own_weight = sum;
  for (const Alike::Peer& peer : alike) sum += peer.weight;
  alike.own_weight /= sum;
  for (size_t i = 0; i < alike.count; ++i) alike.peers[i].weight /= sum;
  return alike;
}

DigitVotes VotesOf(const Alike& alike, const DigitVotes& own) {
  DigitVotes votes;
  for (size_t i = 0; i < votes.size(); ++i) {
    votes[i] = own[i] * alike.own_weight;
    for (const Alike::Peer& peer : alike) {
      votes[i] += peer.digit->votes[i] * peer.weight;
    }
  }
  return votes;
}

// How much digits differ from the one most like them, by the median.
int UsualDifference(const EngineVector<Alike>& all) {
  EngineVector<int> differences;
  for (const Alike& alike : all) {
    if (alike.count > 0) differences.push_back(alike.peers[0].difference);
  }
  return differences.empty() ? 0 : Median(differences);
}

// What digits of a kind take from those like them spreads to all that look the same. One in a type
// of its own has none like it.
void SpreadVotes(PageDigits& digits) {
  constexpr int kFar = 4, kLeast = 3;
  constexpr int kRounds = 20;
  EngineVector<Alike> alike;
  EngineVector<DigitVotes> next(digits.size());
  for (size_t i = 0; i < digits.size(); ++i) alike.push_back(FindAlike(digits, i));
  const int far = kFar * std::max(UsualDifference(alike), kLeast);
  for (Alike& one : alike) {
    if (one.count > 0 && one.peers[0].difference > far) one = {};
  }
  for (int round = 0; round < kRounds; ++round) {
    for (size_t i = 0; i < next.size(); ++i) next[i] = VotesOf(alike[i], digits[i].own->votes);
    for (size_t i = 0; i < next.size(); ++i) digits[i].votes = next[i];
  }
}

bool AreOfOneType(const PageDigit& a, const PageDigit& b) {
  return a.word->is_italic == b.word->is_italic &&
         8 * std::abs(a.Height() - b.Height()) <= a.Height();
}

// Where two kinds of one type are both taken for one digit, and hardly any for another, the less
// clear one is that.
void BalanceVotes(PageDigits& digits) {
  constexpr float kClear = 0.7f, kRare = 0.05f, kFrequent = 0.2f;
  const auto count = static_cast<float>(digits.size());
  DigitVotes means{};
  for (const PageDigit& digit : digits) {
    for (size_t i = 0; i < means.size(); ++i) means[i] += digit.votes[i] / count;
  }
  std::array<EngineVector<const PageDigit*>, kNoDigit + 1> clear;
  for (const PageDigit& digit : digits) {
    const size_t best = BestDigit(digit.votes);
    if (digit.votes[best] > kClear) clear[best].push_back(&digit);
  }
  for (PageDigit& digit : digits) {
    const size_t best = BestDigit(digit.votes);
    const auto is_like = [&digit](const PageDigit* other) { return AreOfOneType(*other, digit); };
    if (best == kNoDigit || digit.votes[best] > kClear ||
        std::ranges::none_of(clear[best], is_like)) {
      continue;
    }
    for (size_t i = 0; i < kNoDigit; ++i) digit.votes[i] /= std::clamp(means[i], kRare, kFrequent);
  }
}

// What a doubtful digit is, where it's unlike all that were surely read as it was, and like one of
// another kind. Nothing for all others, and where none of its own kind is sure. Those may be in
// another typeface, so what its ink clearly shows stands.
std::optional<char> KindShownBySureOnes(const PageDigits& digits, const PageDigit& digit) {
  constexpr int kAlike = 18;  // worn ones of one kind differ more
  constexpr float kClear = 0.95f;
  if (digit.votes[static_cast<size_t>(digit.Reading() - '0')] >= kClear) return std::nullopt;
  const NearbyPlaces places(digit.silhouette);
  int from_own_kind = INT_MAX, from_others = kAlike + 1;
  std::optional<char> shown;
  for (const PageDigit& other : digits) {
    if (!other.IsSure() || !AreOfOneType(digit, other)) continue;
    const bool is_own_kind = other.Reading() == digit.Reading();
    int& least = is_own_kind ? from_own_kind : from_others;
    if (places.LeastDifference(other) >= least) continue;
    const int difference = places.DifferenceFrom(other);
    if (difference >= least) continue;
    least = difference;
    if (!is_own_kind) {
      shown = other.Reading();
    } else if (difference <= kAlike) {
      return std::nullopt;  // as nearly always, and soon
    }
  }
  const bool is_clear = from_own_kind != INT_MAX && 5 * from_others <= 4 * from_own_kind;
  return is_clear ? shown : std::nullopt;
}

// Clean print is misread where its type has a digit that looks like another one of most types, as
// some have a 6 much like a 5. The scan made this one a little thinner, and the others were read.
void SettleDoubtfulDigits(PageWords& page, PageDigits& digits) {
  if (std::ranges::none_of(digits, &PageDigit::IsDoubtful)) return;
  DrawSilhouettes(digits);
  for (const PageDigit& digit : digits) {
    if (!digit.IsDoubtful()) continue;
    if (const std::optional<char> shown = KindShownBySureOnes(digits, digit)) {
      page.ReadAs(*digit.word, digit.place, *shown, "sure digits");
    }
  }
}

}  // namespace

void SettlePageDigits(PageWords& page) {
  constexpr size_t kFewest = 10, kPartOfMean = 3;
  PageDigits digits = DigitsOf(page);
  const size_t fewest = std::max(kFewest, digits.size() / 10 / kPartOfMean);
  std::array<size_t, kNoDigit + 1> counts{};
  EngineVector<size_t> own;
  size_t doubtful = 0;
  for (const PageDigit& digit : digits) {
    const size_t best = BestDigit(digit.votes);
    doubtful +=
        best != (IsFigure(digit.Reading()) ? static_cast<size_t>(digit.Reading() - '0') : kNoDigit);
    own.push_back(best);
    ++counts[best];
  }
  // In clean print, comparing all with each other would take long, and mend nothing.
  if (100 * doubtful <= digits.size()) {
    SettleDoubtfulDigits(page, digits);
    return;
  }
  DrawSilhouettes(digits);
  SpreadVotes(digits);
  BalanceVotes(digits);
  for (size_t i = 0; i < digits.size(); ++i) {
    // A digit that is rare on the page has no others to be compared with, and would be taken for
    // what it resembles. What still reads as none was misread: signs of money are known by now.
    const PageDigit& digit = digits[i];
    const char reading = digit.Reading();
    const bool is_lost = !IsFigure(reading);
    const size_t best = BestDigit(digit.votes);
    if (best == kNoDigit || (counts[own[i]] < fewest && !is_lost)) continue;
    const char meant = static_cast<char>('0' + best);
    if (meant == reading) continue;
    page.ReadAs(*digit.word, digit.place, meant, "page digits");
  }
}

}  // namespace dorvane
