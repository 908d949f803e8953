/*
 * Settles letters that have both a 0 and an O among their guesses by comparing their width with
 * the median width of similarly high figures in the line. Up to 115 percent of it the O goes, from
 * 135 percent on the 0 goes, and between them both stay. Wide capitals in the word can save the O,
 * and a word that is a number keeps its 0. Lines and words with a fixed pitch are left alone,
 * since width tells nothing there.
 */
#include "engine/words/settle/zero_width.h"

#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// A 1 is narrower in many fonts. What looks like a 0 is one between other figures.
bool IsWideFigure(const Letter& letter, const Letter* before) {
  // A 0 at the edge of a number may itself be an O, and would spoil the median it is measured by.
  const int code = letter.FirstCode();
  return FirstReadingIs(&letter, kDigit) && letter.guesses->IsSingleChar() && code != '1' &&
         (code != '0' || (FirstReadingIs(before, kDigit) && FirstReadingIs(letter.next, kDigit)));
}

// Those of the word's line that are as high as the letter.
EngineVector<int32_t> FigureWidths(const WordChunk& word, const Letter& letter) {
  EngineVector<int32_t> widths;
  const int32_t height = letter.box.Height();
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    const Letter* before = nullptr;
    for (const Letter* figure = other->letters; figure != nullptr;
         before = figure, figure = figure->next) {
      // Heights may differ by an eighth: for a letter 24 high, figures from 21 to 27 count.
      if (IsWideFigure(*figure, before) && 8 * std::abs(figure->box.Height() - height) <= height) {
        widths.push_back(figure->box.Width());
      }
    }
  }
  return widths;
}

// In fonts whose letters all have one width, an O is no wider than a 0.
bool IsAsWideAsCapitals(const WordChunk& word, const Letter& letter) {
  constexpr std::string_view kWideCapitals = "CDGMQW";
  EngineVector<int32_t> widths;
  for (const Letter* other = word.letters; other != nullptr; other = other->next) {
    const std::string_view text = other->Text();
    const bool is_wide = text.size() == 1 && kWideCapitals.find(text) != text.npos;
    // A capital that may be a 0 is itself in doubt, so it can't serve as a measure.
    if (is_wide && LetterFindGuess(*other, "0") == nullptr) widths.push_back(other->box.Width());
  }
  // With capitals 24 wide, a letter of 20 is wide enough to be one (2400 >= 2400). Without such
  // capitals the answer is no, and the 0 may win.
  return !widths.empty() && 120 * letter.box.Width() >= 100 * Median(widths);
}

// All but what may be zeros is figures and marks: "$187,000".
bool IsNumber(const WordChunk& word) {
  constexpr int kFewest = 2;
  int figures = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Comes before the letter test, so that a zero read as O doesn't make the word less of a
    // number; it isn't counted as a figure either.
    if (LetterFindGuess(*letter, "0") != nullptr) continue;
    if (FirstReadingIs(letter, kLetterClass)) return false;
    figures += FirstReadingIs(letter, kDigit);
  }
  return figures >= kFewest;
}

// "000" or "OOO"
bool IsAllRound(const WordChunk& word) {
  int letters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    if (LetterFindGuess(*letter, "0") == nullptr) return false;
  }
  return letters > 1;
}

}  // namespace

void TellZerosByWidth(WordChunk& word) {
  if (word.line == nullptr || SpacingOf(word).line_class == kFixedPitchLine ||
      !WordTypedPlaces(word).IsNone()) {
    return;
  }
  // Taken once, before guesses are removed: when the first O of "OOO" loses its 0, the word is no
  // longer all round, and the others would face the higher limit.
  const int least_width = IsAllRound(word) ? 120 : 135;  // of a capital, in percent of a figure's
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess *zero = LetterFindGuess(*letter, "0"), *capital = LetterFindGuess(*letter, "O");
    if (zero == nullptr || capital == nullptr) continue;
    EngineVector<int32_t> widths = FigureWidths(word, *letter);
    if (widths.empty()) continue;
    const int32_t figure = Median(widths), width = letter->box.Width();
    const bool is_zero = 100 * width <= 115 * figure;
    // With figures 20 wide, 23 is still a zero and 27 a capital; 24 to 26 keep both, unless the
    // word is all round, where 24 is enough.
    if (is_zero ? IsAsWideAsCapitals(word, *letter)
                : 100 * width < least_width * figure || IsNumber(word)) {
      continue;
    }
    Guess* wrong = is_zero ? capital : zero;
    LetterRemoveGuess(*letter, wrong);
  }
}

}  // namespace dorvane
