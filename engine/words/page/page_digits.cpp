#include "engine/words/page/page_digits.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <span>
#include <utility>

#include "engine/classify/text_characters.h"
#include "engine/words/page/page_alphabet.h"

namespace dorvane {
namespace {

// What may be a digit, in the order of the page.
struct PageDigits {
  EngineVector<PageLetter> letters;
  EngineVector<DigitVotes> own, votes;  // what speaks for each by itself, and with those like it
};

PageDigits DigitsOf(const PageWords& page) {
  PageDigits digits;
  for (const PageWord& word : page.words) {
    for (size_t place = 0; place < word.text.size(); ++place) {
      const PageCharacter& character = word.characters[place];
      const FigureInk* ink = page.FigureInkOf(character);
      if (ink == nullptr) continue;
      digits.letters.push_back(
          {&word, word.text, place, &ink->shade, character.box.Width(), character.box.Height()});
      digits.own.push_back(ink->votes);
    }
  }
  digits.votes = digits.own;
  return digits;
}

size_t DigitRead(const PageLetter& digit) {
  return IsFigure(digit.Reading()) ? static_cast<size_t>(digit.Reading() - '0') : kNoDigit;
}

bool IsDoubtful(const PageLetter& digit) {
  constexpr int kSure = 750;
  return digit.word->characters[digit.place].confidence < kSure;
}

// How much the votes of a digit count for one from which it differs so much.
float WeightOf(int difference) {
  constexpr float kFade = 30000;
  return std::exp(static_cast<float>(-difference) / kFade);
}

// What digits of a kind take from those like them spreads to all that look the same. In clean
// print, comparing all with each other would take long, and mend nothing.
void SpreadVotes(PageDigits& digits, bool is_clean) {
  constexpr size_t kReach = 1000;  // of the digits before and behind it
  constexpr int kOwn = 90000;      // its own votes count as those of one that differs so much
  constexpr int kRounds = 20;
  const std::span<const PageLetter> letters = digits.letters;
  EngineVector<NearestLetters> alike(letters.size());
  for (size_t i = 0; i < letters.size(); ++i) {
    if (is_clean && !IsDoubtful(letters[i])) continue;
    const size_t first = i - std::min(i, kReach), end = std::min(letters.size(), i + kReach);
    FindNearest(letters[i], letters.subspan(first, end - first), alike[i]);
  }
  for (int round = 0; round < kRounds; ++round) {
    EngineVector<DigitVotes> next = digits.own;
    for (size_t i = 0; i < next.size(); ++i) {
      float sum = WeightOf(kOwn);
      for (float& vote : next[i]) vote *= sum;
      for (const NearLetter& near : alike[i]) {
        if (near.letter == nullptr) break;
        const float weight = WeightOf(near.difference);
        const DigitVotes& votes = digits.votes[static_cast<size_t>(near.letter - letters.data())];
        for (size_t kind = 0; kind < votes.size(); ++kind) next[i][kind] += votes[kind] * weight;
        sum += weight;
      }
      for (float& vote : next[i]) vote /= sum;
    }
    digits.votes = std::move(next);
  }
}

bool AreOfOneType(const PageLetter& a, const PageLetter& b) {
  return a.word->is_italic == b.word->is_italic && 8 * std::abs(a.height - b.height) <= a.height;
}

// Where two kinds of one type are both taken for one digit, and hardly any for another, the less
// clear one is that.
void BalanceVotes(PageDigits& digits) {
  constexpr float kClear = 0.7f, kRare = 0.05f, kFrequent = 0.2f;
  const auto count = static_cast<float>(digits.votes.size());
  DigitVotes means{};
  std::array<EngineVector<const PageLetter*>, kNoDigit + 1> clear;
  for (size_t i = 0; i < digits.votes.size(); ++i) {
    const DigitVotes& votes = digits.votes[i];
    for (size_t kind = 0; kind < means.size(); ++kind) means[kind] += votes[kind] / count;
    const size_t best = BestDigit(votes);
    if (votes[best] > kClear) clear[best].push_back(&digits.letters[i]);
  }
  for (size_t i = 0; i < digits.votes.size(); ++i) {
    DigitVotes& votes = digits.votes[i];
    const size_t best = BestDigit(votes);
    const auto is_like = [&](const PageLetter* other) {
      return AreOfOneType(*other, digits.letters[i]);
    };
    if (best == kNoDigit || votes[best] > kClear || std::ranges::none_of(clear[best], is_like)) {
      continue;
    }
    for (size_t kind = 0; kind < kNoDigit; ++kind) {
      votes[kind] /= std::clamp(means[kind], kRare, kFrequent);
    }
  }
}

}  // namespace

void SettlePageDigits(PageWords& page) {
  constexpr size_t kFewest = 10, kPartOfMean = 3;
  constexpr float kClear = 0.85f;
  PageDigits digits = DigitsOf(page);
  const size_t count = digits.letters.size(), fewest = std::max(kFewest, count / 10 / kPartOfMean);
  std::array<size_t, kNoDigit + 1> counts{};
  size_t misread = 0;
  for (size_t i = 0; i < count; ++i) {
    const size_t best = BestDigit(digits.own[i]);
    misread += best != DigitRead(digits.letters[i]);
    ++counts[best];
  }
  const bool is_clean = 100 * misread <= count;
  SpreadVotes(digits, is_clean);
  if (!is_clean) BalanceVotes(digits);
  for (size_t i = 0; i < count; ++i) {
    // A digit that is rare on the page has no others to be compared with, and would be taken for
    // what it resembles. What still reads as none was misread: signs of money are known by now.
    const PageLetter& digit = digits.letters[i];
    const size_t read = DigitRead(digit), best = BestDigit(digits.votes[i]);
    if (is_clean && (!IsDoubtful(digit) || digits.votes[i][best] < kClear)) continue;
    if (best == kNoDigit || best == read) continue;
    if (read != kNoDigit && counts[BestDigit(digits.own[i])] < fewest) continue;
    page.ReadAs(page.words[static_cast<size_t>(digit.word - page.words.data())], digit.place,
                static_cast<char>('0' + best), "page digits");
  }
}

}  // namespace dorvane
