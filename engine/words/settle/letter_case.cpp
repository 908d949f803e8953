#include "engine/words/settle/letter_case.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/reference_bands.h"
#include "engine/words/settle/sentence_context.h"

namespace dorvane {
namespace {

bool Reads(const Letter* letter, uint32_t char_class) {
  return letter != nullptr && letter->guesses != nullptr && letter->guesses->IsSingleChar() &&
         CharClassTest(letter->guesses->FirstCode(), char_class);
}

// The horns of Vietnamese letters stand out of them.
bool MayHaveHorn(int code) {
  return VietnameseEnabled() && (code < 'a' || code > 'z');
}

bool IsOfXHeight(const Letter& letter) {
  return Reads(&letter, kSmallLetter) && !MayHaveHorn(letter.FirstCode()) &&
         CharExtentGet(letter.guesses->FirstCode(), kTopMask | kBottomMask) ==
             (kTopAtXLine | kBottomAtBaseline);
}

// The nearest letter of the word that is as high as an x.
const Letter* NearestOfXHeight(const WordChunk& word, const Letter& letter) {
  const Letter* nearest = nullptr;
  const auto distance = [&letter](const Letter& other) {
    return std::abs(other.box.left - letter.box.left);
  };
  for (const Letter* other = word.letters; other != nullptr; other = other->next) {
    if (IsOfXHeight(*other) && (nearest == nullptr || distance(*other) < distance(*nearest))) {
      nearest = other;
    }
  }
  return nearest;
}

bool IsTyped(const WordChunk& word) {
  return word.line != nullptr && !word.line->references.places.IsNone();
}

bool Hangs(int code) {
  return CharExtentTest(code, kBottomAtDescender);
}

bool MayHang(int code) {
  return Hangs(code) || Hangs(CharAltCode(code));
}

// How much higher a typed letter is than small ones; a capital is by `step`. Typewriters set each
// letter a little higher or lower, so only its own height tells, or the tail that a small y has. A
// Ş has its own in both cases.
int32_t RiseOfTyped(const Letter& letter, int32_t baseline, int32_t small, int32_t step) {
  const int code = letter.FirstCode();
  if (!MayHang(code)) return letter.box.Height() - small;
  return Hangs(code) == Hangs(CharAltCode(code)) ? baseline - letter.box.top + 1 - small
                                                 : step - (letter.box.bottom - baseline);
}

// The stroke through an ø stands out of it, but not as far as a capital.
bool IsHigher(const WordChunk& word, const Letter& letter, const Letter& small) {
  const int32_t height = small.box.Height();
  const int32_t rise = IsTyped(word) ? RiseOfTyped(letter, small.box.bottom, height, height / 3)
                                     : small.box.top - letter.box.top;
  return 5 * rise > height;
}

int CountSmallLetters(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += Reads(letter, kSmallLetter);
  }
  return count;
}

// Whether the letter's other case has the same shape.
bool HasTwinCase(const Letter* letter) {
  return Reads(letter, kLetterClass) && CharRoleTest(letter->FirstCode(), kOfferAltCode) &&
         CharExtentTest(letter->FirstCode(), kTopAtXLine | kTopAtCapitalLine);
}

void PreferOtherCase(Letter& letter) {
  const StyleMarks style = letter.guesses->style;
  Guess* other = GuessInsert(letter, CodeText(CharAltCode(letter.FirstCode())), &style,
                             letter.guesses->confidence, kFromVerification);
  if (other != nullptr) LetterMakeFirstGuess(letter, other, 0);
}

// --- The case by height ---

// How high the letters of a line stand on the baseline; 0 where none tells.
struct CaseHeights {
  int32_t small = 0, capital = 0;
};

int32_t Median(EngineVector<int32_t>& values) {
  if (values.empty()) return 0;
  const auto middle = values.begin() + static_cast<ptrdiff_t>(values.size() / 2);
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

// By letters of known words that have a shape of their own in each case, and by digits.
CaseHeights HeightsBeside(const WordChunk& word) {
  EngineVector<int32_t> small, capital;
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    if ((other->flags & kMatchedLexicon) == 0) continue;
    for (const Letter* letter = other->letters; letter != nullptr; letter = letter->next) {
      if (!Reads(letter, kLetterOrDigit) || letter->HasFlags(kStackedPieces) ||
          MayHaveHorn(letter->FirstCode()) || CharRoleTest(letter->FirstCode(), kOfferAltCode)) {
        continue;
      }
      const uint32_t extent = CharExtentGet(letter->FirstCode(), kTopMask | kBottomMask);
      if (extent == (kTopAtXLine | kBottomAtBaseline)) small.push_back(letter->box.Height());
      if (extent == (kTopAtCapitalLine | kBottomAtBaseline)) {
        capital.push_back(letter->box.Height());
      }
    }
  }
  CaseHeights heights = {Median(small), Median(capital)};
  if (heights.small == 0) heights.small = 3 * heights.capital / 4;
  if (heights.capital == 0) heights.capital = 4 * heights.small / 3;
  return heights;
}

// Dots and accents may touch their letter.
bool MayStandOut(int code) {
  return MayHaveHorn(code) || CharShapeTest(code, kSeparateParts) ||
         CharShapeTest(CharAltCode(code), kSeparateParts);
}

// Where the word's letters stand, if it has such without tails.
std::optional<int32_t> BaselineOf(const WordChunk& word) {
  EngineVector<int32_t> bottoms;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (Reads(letter, kLetterClass) && !MayHang(letter->FirstCode())) {
      bottoms.push_back(letter->box.bottom);
    }
  }
  if (bottoms.empty()) return std::nullopt;
  return Median(bottoms);
}

// Dutch names begin with two capitals, as "IJssel" does. A j would have a dot.
void SettleDutchCapitals(WordChunk& word) {
  const Letter* first = word.letters;
  Letter* second = first != nullptr ? first->next : nullptr;
  if (second == nullptr || first->Text() != "I" || second->Text() != "j" ||
      second->piece_count != 1) {
    return;
  }
  LetterReadAs(*second, "J", kFromVerification);
}

// A Greek κ looks like its capital, but is as low as the letters beside it.
void SettleKappas(WordChunk& word) {
  constexpr int kCapitalKappa = 0xCA, kSmallKappa = 0xEA;
  if (StatusGet(StatusWord::kCodePage) != kGreekCodePage) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->FirstCode() != kCapitalKappa) continue;
    const Letter* small = NearestOfXHeight(word, *letter);
    if (small == nullptr || IsHigher(word, *letter, *small)) continue;
    GuessChangeText(*letter->guesses, CodeText(kSmallKappa));
  }
}

// The height of an ụ tells little, but in "MỤC" it stands among capitals.
void SettleAccentsAmongCapitals(WordChunk& word) {
  const Letter* before = nullptr;
  int capitals = 0;  // side by side
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    const bool ends_capitals = capitals > 1 && !Reads(letter->next, kLetterClass);
    if (HasTwinCase(letter) && Reads(letter, kSmallLetter) && MayStandOut(letter->FirstCode()) &&
        Reads(before, kCapital) && (Reads(letter->next, kCapital) || ends_capitals)) {
      PreferOtherCase(*letter);
    }
    capitals = Reads(letter, kCapital) ? capitals + 1 : 0;
  }
}

// A stroke that may be an I: an i would have a dot.
bool MayBeCapitalI(const Letter& letter) {
  constexpr std::string_view kStrokes = "il";  // a 1 may belong to a code
  return letter.piece_count == 1 && letter.Text().size() == 1 &&
         kStrokes.find(letter.Text()) != kStrokes.npos;
}

// A capital behind the first letter that has a shape of its own. Null when there is none, or a
// small letter among them.
const Letter* InnerCapital(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (letter != nullptr && !Reads(letter, kLetterClass)) letter = letter->next;
  const Letter* capital = nullptr;
  while (letter != nullptr && (letter = letter->next) != nullptr) {
    if (!Reads(letter, kLetterClass) || HasTwinCase(letter) || MayBeCapitalI(*letter)) continue;
    if (Reads(letter, kSmallLetter)) return nullptr;
    capital = letter;
  }
  return capital;
}

}  // namespace

void SettleSmallCapitals(WordChunk& word) {
  const Letter* capital = InnerCapital(word);
  if (capital == nullptr) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!StandAlike(letter->box, capital->box, capital->box.Height() / 12 + 1)) continue;
    if (HasTwinCase(letter) && Reads(letter, kSmallLetter)) PreferOtherCase(*letter);
    if (MayBeCapitalI(*letter)) LetterReadAs(*letter, "I", kFromVerification);
  }
}

void SettleInnerCapitals(WordChunk& word) {
  SettleDutchCapitals(word);
  SettleAccentsAmongCapitals(word);
  SettleKappas(word);
  if (CountSmallLetters(word) < 2) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    // Lines full of accents don't tell how high a capital is, so the first letter is looked at,
    // too.
    const bool is_first = VietnameseEnabled() && before == nullptr;
    if (!Reads(letter, kCapital) || !(is_first || Reads(before, kSmallLetter)) ||
        (Reads(letter->next, kLetterClass) && !Reads(letter->next, kSmallLetter)) ||
        !CharRoleTest(letter->guesses->FirstCode(), kOfferAltCode)) {
      continue;
    }
    const Letter* small = NearestOfXHeight(word, *letter);
    if (small == nullptr || IsHigher(word, *letter, *small)) continue;
    PreferOtherCase(*letter);
  }
}

void SettleCaseByLine(WordChunk& word) {
  constexpr int32_t kLeastStep = 3;  // less may be the scanner's grid
  constexpr int kLeastPercent = 20;  // less are small capitals
  const std::optional<int32_t> baseline = BaselineOf(word);
  if (!baseline || word.line == nullptr) return;
  const CaseHeights heights = HeightsBeside(word);
  const int32_t step = heights.capital - heights.small;
  if (step < kLeastStep || 100 * step < kLeastPercent * heights.small) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (!HasTwinCase(letter) || MayStandOut(letter->FirstCode())) continue;
    const int32_t above = IsTyped(word) ? RiseOfTyped(*letter, *baseline, heights.small, step)
                                        : *baseline - letter->box.top + 1 - heights.small;
    // Typed capitals may be worn, but sentences begin with one.
    const int32_t least = IsTyped(word) && before == nullptr && StartsSentence(word) ? 1 : 2;
    const bool is_other = Reads(letter, kCapital)
                              ? 3 * above <= step
                              : 3 * above >= least * step && !Reads(before, kSmallLetter);
    if (is_other && std::abs(above) <= 2 * step) PreferOtherCase(*letter);
  }
}

void SettleCaseByNeighbour(WordChunk& word) {
  Letter* first = word.letters;
  ReferenceBands bands;
  if (!HasTwinCase(first) || !FirstReadingIs(first->next, kSmallLetter) || word.line == nullptr ||
      WordReferenceBands(word, BandsFor::kWordItself, bands) ||
      NeighbourReferenceBands(word, bands) == nullptr || bands.x.count == 0 ||
      bands.cap.count == 0) {
    return;
  }
  const int32_t step = bands.x.value - bands.cap.value, above = bands.x.value - first->box.top;
  const bool is_capital = FirstReadingIs(first, kCapital);
  if (is_capital ? 4 * above > step : 4 * above < 3 * step) return;
  PreferOtherCase(*first);
}

}  // namespace dorvane
