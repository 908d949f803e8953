#include "engine/words/page/case_judge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <string>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/known_word.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/reading_listener.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/sentence_start.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

enum class Case : uint8_t { kNone, kSmall, kCapital };

// What characters prove, as far as that was asked: a page has many letters, of which few differ.
struct ProvenCases {
  const CharacterSet* characters = nullptr;
  bool figures_are_old_style = false;
  std::array<std::optional<Case>, 256> by_code = {};
};

struct {
  // How many times as high as small letters capitals are in prose, and in typed words, by the lines
  // that show both kinds.
  std::array<EngineVector<float>, 2> ratios;
  // The same for lines of names, which lexicons know few of. They count where others tell nothing.
  EngineVector<float> ratios_of_names;
  ProvenCases proven;
} g_case;
const ReadingState g_case_state(g_case);

float RatioOfPage(bool is_typed) {
  constexpr std::array<float, 2> kUsualRatios = {1.4f, 1.3f};
  const bool has_known_words = is_typed || !g_case.ratios[false].empty();
  EngineVector<float>& ratios = has_known_words ? g_case.ratios[is_typed] : g_case.ratios_of_names;
  return ratios.empty() ? kUsualRatios[is_typed] : Median(ratios);
}

bool IsSingle(const Letter& letter) {
  return letter.guesses != nullptr && letter.guesses->IsSingleChar();
}

// --- Letters ---

// A Greek κ looks like its capital, though not at all like a k.
bool IsKappa(int code) {
  constexpr int kCapitalKappa = 0xCA, kSmallKappa = 0xEA;
  return StatusGet(StatusWord::kCodePage) == kGreekCodePage &&
         (code == kCapitalKappa || code == kSmallKappa);
}

// An í is a stroke below its accent, and so is an Í.
bool IsAccentedStroke(int code) {
  return CharPlainLetter(code) == 'i' && code != 'i' && code != 'I' &&
         CharShapeTest(code, kSeparateParts);
}

bool LooksLikeOtherCase(int code) {
  return CharClassTest(code, kLetterClass) && CharIsKnown(CharAltCode(code)) &&
         (CharRoleTest(code, kOfferAltCode) || IsKappa(code) || IsAccentedStroke(code));
}

// Several parts in both cases, which a letter with a dot has only in one.
bool HasPartsInBothCases(int code) {
  const bool has_few = !VietnameseEnabled() && StatusGet(StatusWord::kCodePage) != kGreekCodePage;
  return has_few && CharShapeTest(code, kSeparateParts) &&
         CharShapeTest(CharAltCode(code), kSeparateParts);
}

// One of them is an accent above it. Those of a Cyrillic Ы stand side by side.
bool HasAccentAbove(int code) {
  return HasPartsInBothCases(code) && (CharExtentTest(code, kTopAboveCapital) ||
                                       CharExtentTest(CharAltCode(code), kTopAboveCapital));
}

// What has a dot in one case only, or the accents and horns of Vietnamese: its height says little.
bool StandsOut(int code) {
  if (IsKappa(code) || HasPartsInBothCases(code)) return false;
  const bool is_plain = ('a' <= code && code <= 'z') || ('A' <= code && code <= 'Z');
  return (VietnameseEnabled() && !is_plain) || CharShapeTest(code, kSeparateParts) ||
         CharShapeTest(CharAltCode(code), kSeparateParts);
}

bool Hangs(int code) {
  return CharExtentTest(code, kBottomAtDescender);
}

bool MayHang(int code) {
  return Hangs(code) || Hangs(CharAltCode(code));
}

// Of old-style figures, only these are as high as capitals.
bool IsLowFigure(int code) {
  return CharClassTest(code, kDigit) && FiguresAreOldStyle() && code != '6' && code != '8';
}

// What a character proves by a shape of its own. Figures are as high as capitals.
Case CaseProvenBy(int code) {
  const uint32_t extent = CharExtentGet(code, kTopMask | kBottomMask);
  const bool is_low = extent == (kTopAtXLine | kBottomAtBaseline);
  if (!is_low && extent != (kTopAtCapitalLine | kBottomAtBaseline)) return Case::kNone;
  if (!CharClassTest(code, kLetterOrDigit) || LooksLikeOtherCase(code) || StandsOut(code) ||
      HasAccentAbove(code) || IsLowFigure(code)) {
    return Case::kNone;
  }
  if (is_low) return Case::kSmall;
  return CharClassTest(code, kSmallLetter) ? Case::kNone : Case::kCapital;
}

Case CaseProvenBy(const Letter& letter) {
  if (!IsSingle(letter) || letter.HasFlags(kStackedPieces)) return Case::kNone;
  ProvenCases& proven = g_case.proven;
  if (proven.characters != CurrentCharacterSet() ||
      proven.figures_are_old_style != FiguresAreOldStyle()) {
    proven = {CurrentCharacterSet(), FiguresAreOldStyle()};
  }
  std::optional<Case>& known = proven.by_code[static_cast<uint8_t>(letter.FirstCode())];
  if (!known) known = CaseProvenBy(letter.FirstCode());
  return *known;
}

// --- Heights ---

struct Heights {
  float small = 0, capital = 0;
  float Of(Case kind) const { return kind == Case::kSmall ? small : capital; }
  bool IsNone() const { return small == 0 && capital == 0; }
};

// What may tell them. An h or an l is nearly as high as a capital.
enum class Proof { kKnownWords, kAllWords, kTallSmallLetters };

bool IsTallSmallLetter(const Letter& letter) {
  return IsSingle(letter) && FirstReadingIs(&letter, kSmallLetter) &&
         CharExtentGet(letter.FirstCode(), kTopMask) == kTopAtCapitalLine;
}

// How high an x is in the type of a letter that has this height.
float SizeBy(float height, Case kind, bool is_typed) {
  return kind == Case::kCapital ? height / RatioOfPage(is_typed) : height;
}

bool AreOfOneSize(float size, float other) {
  constexpr float kOtherSize = 0.12f;
  return std::abs(size - other) < kOtherSize * other + 1;
}

// How large the type of a word is, as far as its letters tell; 0 where none does.
struct WordSize {
  float sure = 0;
  float most = 0;  // if it has any small letter
};

// The first letter is a larger capital in "Physics", set in small capitals.
WordSize SizeOf(const WordChunk& word) {
  const bool is_typed = SpacingOf(word).is_typed;
  EngineVector<float> sure;
  float most = 0;
  const Letter* first = word.letters;
  while (first != nullptr && !FirstReadingIs(first, kLetterClass)) first = first->next;
  for (const Letter* letter = first; letter != nullptr; letter = letter->next) {
    const auto height = static_cast<float>(letter->box.Height());
    if (FirstReadingIs(letter, kLetterClass)) most = most == 0 ? height : std::min(most, height);
    const Case kind = CaseProvenBy(*letter);
    const bool is_of_note = letter->box.bottom < first->box.MiddleY() ||  // as in "off.2"
                            IsInRaisedPrint(word, letter->box);
    if (kind != Case::kNone && letter != first && !is_of_note) {
      sure.push_back(SizeBy(height, kind, is_typed));
    }
  }
  return {sure.empty() ? 0 : Median(sure), most};
}

// A line may begin in larger type. Where a word isn't sure of its size, it has that of the words
// before or behind it.
float SizeAround(const WordChunk& word) {
  const WordSize own = SizeOf(word);
  if (own.sure > 0) return own.sure;
  const auto nearest = [&word](WordChunk* WordChunk::*next) {
    float size = 0;
    for (const WordChunk* other = word.*next; other != nullptr && size == 0; other = other->*next) {
      if (SpacingOf(*other).is_typed == SpacingOf(word).is_typed) size = SizeOf(*other).sure;
    }
    return size;
  };
  const float before = nearest(&WordChunk::previous), behind = nearest(&WordChunk::next);
  if (before == 0 || behind == 0) return std::max(before, behind);
  return std::abs(own.most - before) <= std::abs(own.most - behind) ? before : behind;
}

// Of letters in this size.
Heights HeightsIn(const TextLineRec& line, bool is_typed, Proof proof, float size = 0,
                  const Letter* asked = nullptr) {
  constexpr size_t kUsualLetters = 100;  // of a line
  EngineVector<float> small, capital;
  small.reserve(kUsualLetters);
  capital.reserve(kUsualLetters);
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (SpacingOf(*word).is_typed != is_typed ||
        (proof == Proof::kKnownWords && (word->flags & kMatchedLexicon) == 0)) {
      continue;
    }
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      const bool is_tall = proof == Proof::kTallSmallLetters && IsTallSmallLetter(*letter);
      const Case kind = is_tall ? Case::kCapital : CaseProvenBy(*letter);
      const auto height = static_cast<float>(letter->box.Height());
      if (kind == Case::kNone || letter == asked) continue;
      if (size > 0 && !AreOfOneSize(SizeBy(height, kind, is_typed), size)) continue;
      (kind == Case::kSmall ? small : capital).push_back(height);
    }
  }
  return {small.empty() ? 0 : Median(small), capital.empty() ? 0 : Median(capital)};
}

constexpr float kLeastRatio = 1.2f;  // less is set in small capitals

// Of the line's words in one type, but for the letter that is asked for. Nothing where no letter
// tells.
Heights HeightsOf(const TextLineRec& line, bool is_typed, float size, const Letter* asked) {
  Heights heights;
  for (const Proof proof : {Proof::kKnownWords, Proof::kAllWords, Proof::kTallSmallLetters}) {
    if (heights.IsNone()) heights = HeightsIn(line, is_typed, proof, size, asked);
  }
  if (heights.small == 0) {
    heights.small = heights.capital / RatioOfPage(is_typed);
  } else if (heights.capital <= kLeastRatio * heights.small) {
    heights.capital = heights.small * RatioOfPage(is_typed);
  }
  return heights;
}

Heights HeightsAround(const WordChunk& word, const Letter* asked = nullptr) {
  const bool is_typed = SpacingOf(word).is_typed;
  const float size = SizeAround(word);
  const Heights heights = HeightsOf(*word.line, is_typed, size, asked);
  return heights.small > 0 ? heights : HeightsOf(*word.line, !is_typed, size, asked);
}

// --- Judgement ---

void AddBottoms(const WordChunk& word, uint32_t char_class, EngineVector<int32_t>& bottoms) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsSingle(*letter) && FirstReadingIs(letter, char_class) && !MayHang(letter->FirstCode())) {
      bottoms.push_back(letter->box.bottom);
    }
  }
}

// Where the word's letters stand. If all may hang below, its figures tell, as in "35p", or those of
// its line: "1987, pp. 112".
int32_t BaselineOf(const WordChunk& word) {
  EngineVector<int32_t> bottoms;
  bottoms.reserve(static_cast<size_t>(WordLetterCount(word)));
  AddBottoms(word, kLetterClass, bottoms);
  if (bottoms.empty()) AddBottoms(word, kDigit, bottoms);
  for (const uint32_t char_class : {kLetterClass, kDigit}) {
    const WordChunk* other = bottoms.empty() ? word.line->first_word : nullptr;
    for (; other != nullptr; other = other->next) AddBottoms(*other, char_class, bottoms);
  }
  return bottoms.empty() ? word.box.bottom : Median(bottoms);
}

// How much of its height is the accent above it, down to the letter; 0 where both touch.
int32_t RowsOfAccent(const Letter& letter) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  size_t row = rows.size() / 2;
  while (row > 0 && rows[row - 1].HasInk()) --row;
  return static_cast<int32_t>(row);
}

// Where an accent touches its letter, nobody knows how high either of them is. Within a word of
// small letters it's one of them.
bool IsSmallByItsAccent(const Letter* before, const Letter& letter) {
  return IsAmongSmallLetters(before, letter) && HasAccentAbove(letter.FirstCode()) &&
         RowsOfAccent(letter) == 0;
}

// 0 for a small letter, 1 for a capital. Letters may stand higher or lower than others, so that
// only their own height tells, or how far they hang below the baseline.
float RiseOf(const Letter& letter, const Heights& heights, int32_t baseline) {
  const int code = letter.FirstCode();
  const float step = heights.capital - heights.small;
  const int32_t accent = HasAccentAbove(code) ? RowsOfAccent(letter) : 0;
  // An accent that touches its letter is about as high as a capital is higher than a small one.
  const float above = accent == 0 && HasAccentAbove(code) ? heights.small + step : heights.small;
  const Rect& box = letter.box;
  if (!MayHang(code)) return (static_cast<float>(box.Height() - accent) - above) / step;
  const float top = (static_cast<float>(baseline - box.top + 1 - accent) - above) / step;
  if (Hangs(code) == Hangs(CharAltCode(code))) return top;
  return (top + 1 - static_cast<float>(box.bottom - baseline) / step) / 2;
}

// It looks the same in both, so that it's as sure as it was.
void ReadInOtherCase(Letter& letter) {
  GuessChangeText(*letter.guesses, CodeText(CharAltCode(letter.FirstCode())));
}

// Whether the letters beside it are capitals, or those before it at the end of a word.
bool StandsAmongCapitals(const Letter* before, const Letter* second_before, const Letter& letter) {
  if (!FirstReadingIs(before, kCapital)) return false;
  return FirstReadingIs(letter.next, kLetterClass) ? FirstReadingIs(letter.next, kCapital)
                                                   : FirstReadingIs(second_before, kCapital);
}

// Whether a letter of the word shows how high its type is. Words of several types may share a line.
bool TellsItsSize(const WordChunk& word) {
  const auto tells = [](const Letter& letter) {
    return CaseProvenBy(letter) != Case::kNone || IsTallSmallLetter(letter);  // "kWh"
  };
  const Letter* letter = word.letters;
  while (letter != nullptr && !tells(*letter)) letter = letter->next;
  return letter != nullptr;
}

// Then its height counts for more than lexicons, which know "kWh" and "iPhone" as "kwh" and
// "iphone". Letters that wear made higher read badly.
bool ReadsClearly(const Letter& letter) {
  constexpr int kClear = 600;
  return LetterTopConfidence(&letter) >= kClear;
}

// A lexicon may know its word only with a capital there, or only with a small letter: "JavaScript"
// has one within, but not "accOrding". Where both are words, or neither is, it stays as meant.
bool IsCapitalInWord(const WordChunk& word, const Letter& letter, bool is_meant) {
  std::string text;
  size_t place = text.npos;
  for (const Letter* other = word.letters; other != nullptr; other = other->next) {
    if (other == &letter) place = text.size();
    if (FirstReadingIs(other, kLetterClass)) {
      text += other->Text();
    } else if (place == text.npos) {
      text.clear();
    } else {
      break;
    }
  }
  const bool is_known = IsKnownWord(text), is_capital = FirstReadingIs(&letter, kCapital);
  if (is_known && is_meant == is_capital) return is_meant;
  text[place] = static_cast<char>(CharAltCode(letter.FirstCode()));
  return is_known == IsKnownWord(text) ? is_meant : is_known == is_capital;
}

bool IsOfOpenCase(const Letter& letter) {
  return IsSingle(letter) && LooksLikeOtherCase(letter.FirstCode());
}

// A long word may slope.
int32_t BaselineBeside(const Letter* before, const Letter& letter, int32_t of_word) {
  for (const Letter* other : {static_cast<const Letter*>(letter.next), before}) {
    if (other != nullptr && IsSingle(*other) && FirstReadingIs(other, kLetterClass) &&
        !MayHang(other->FirstCode())) {
      return other->box.bottom;
    }
  }
  return of_word;
}

// In Cyrillic italics a small д rises as high as a capital, but stands on the baseline, while Д has
// feet below it. Behind a small letter there's no Д.
bool IsSmallDe(const Letter* before, const Letter& letter, float step, int32_t baseline) {
  constexpr int kCapitalDe = 0xC4, kSmallDe = 0xE4;
  constexpr float kLowestFoot = 0.35f;
  const int code = letter.FirstCode();
  if (StatusGet(StatusWord::kCodePage) != kCyrillicCodePage ||
      (code != kCapitalDe && code != kSmallDe)) {
    return false;
  }
  const int32_t foot = letter.box.bottom - BaselineBeside(before, letter, baseline);
  return FirstReadingIs(before, kSmallLetter) || static_cast<float>(foot) < kLowestFoot * step;
}

bool HasOpenCase(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (letter != nullptr && !IsOfOpenCase(*letter)) letter = letter->next;
  return letter != nullptr;
}

void JudgeWord(WordChunk& word, const Heights& heights) {
  constexpr float kLeastStep = 2, kWithinWord = 0.7f, kUnclear = 0.1f, kHighest = 2,
                  kUnclearRows = 0.5f;
  const float step = heights.capital - heights.small;
  if (step < kLeastStep) return;
  const float unclear = kUnclear + kUnclearRows / step;
  const int32_t baseline = BaselineOf(word);
  const Letter *before = nullptr, *second_before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr;
       second_before = before, before = letter, letter = letter->next) {
    if (!IsOfOpenCase(*letter)) continue;
    // Only its ink tells how high its accent is.
    if (HasAccentAbove(letter->FirstCode()) && letter->combs == nullptr) continue;
    const bool is_capital = FirstReadingIs(letter, kCapital);
    const float rise = RiseOf(*letter, heights, baseline);
    const bool stands_out = StandsOut(letter->FirstCode());
    if (!stands_out && std::abs(rise) > kHighest) continue;
    bool is_meant = is_capital || StandsAmongCapitals(before, second_before, *letter);
    bool is_sure = false;
    if (!stands_out) {
      if (std::abs(rise - 0.5f) > unclear) {
        const bool tells_size = TellsItsSize(word);
        const bool may_rise = tells_size || !FirstReadingIs(before, kSmallLetter);
        is_sure = tells_size && ReadsClearly(*letter);
        is_meant = rise > 0.5f && (is_capital || may_rise);
      } else if (before == nullptr) {
        is_meant |= StartsSentence(word);
      } else if (FirstReadingIs(before, kSmallLetter)) {
        is_meant = rise > kWithinWord;
      }
    }
    if (!is_sure && FirstReadingIs(before, kSmallLetter)) {
      is_meant = IsCapitalInWord(word, *letter, is_meant);
    }
    if (IsSmallByItsAccent(before, *letter) || IsSmallDe(before, *letter, step, baseline)) {
      is_meant = false;
    }
    if (is_meant != is_capital) ReadInOtherCase(*letter);
  }
}

// Letters that would have a dot: an i among capitals, and the second one of Dutch names, as of
// "IJssel".
void JudgeDotless(WordChunk& word) {
  const Letter *before = nullptr, *second_before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr;
       second_before = before, before = letter, letter = letter->next) {
    if (letter->piece_count != 1) continue;
    if (letter->Text() == "i" && StandsAmongCapitals(before, second_before, *letter)) {
      GuessChangeText(*letter->guesses, "I");
    } else if (letter->Text() == "j" && before == word.letters && before->Text() == "I") {
      GuessChangeText(*letter->guesses, "J");
    }
  }
}

constexpr float kLeastRise = 1.1f;  // of a capital with an accent

// 0 where the letters around don't tell.
float HeightInCapitals(const WordChunk& word, const Letter& letter) {
  if (word.line == nullptr) return 0;
  const Heights around = HeightsAround(word, &letter);
  const int32_t above_baseline = BaselineOf(word) - letter.box.top + 1;
  const int32_t height = std::min(letter.box.Height(), above_baseline);  // some stand lower
  return around.small > 0 ? static_cast<float>(height) / around.capital : 0;
}

}  // namespace

void NoteCaseHeights(const TextLineRec& line) {
  constexpr float kMostRatio = 2;  // more has a line that is set in two sizes
  const auto note = [&line](bool is_typed, Proof proof, EngineVector<float>& ratios) {
    const Heights heights = HeightsIn(line, is_typed, proof);
    if (heights.small > 0 && heights.capital > kLeastRatio * heights.small &&
        heights.capital < kMostRatio * heights.small) {
      ratios.push_back(heights.capital / heights.small);
    }
  };
  note(true, Proof::kAllWords, g_case.ratios[true]);  // few are in lexicons
  note(false, Proof::kKnownWords, g_case.ratios[false]);
  if (g_case.ratios[false].empty()) note(false, Proof::kAllWords, g_case.ratios_of_names);
}

bool IsAsHighAsCapitals(const WordChunk& word, const Letter& letter) {
  const float height = HeightInCapitals(word, letter);
  return height > 0 && height <= kLeastRise;
}

void JudgeCase(WordChunk& word) {
  if (word.line == nullptr) return;
  if (HasOpenCase(word)) {
    const Heights around = HeightsAround(word);
    if (around.small > 0) JudgeWord(word, around);
  }
  JudgeDotless(word);
  ReportPass(word, "case judge", kFinalRun);
}

}  // namespace dorvane
