#include "engine/words/settle/fractions.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/letter.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Beside the slash of "1/2", both figures are as high as it is.
bool StandAcross(const Letter& upper, const Letter& slash, const Letter& lower) {
  const int32_t height = slash.box.Height();
  return 3 * (lower.box.bottom - upper.box.bottom) > height &&
         3 * (lower.box.top - upper.box.top) > height &&
         4 * std::max(upper.box.Height(), lower.box.Height()) < 3 * height;
}

// What stands before a fraction is its number. Small old-style figures read as letters: "io½".
void ReadNumberBefore(WordChunk& word, const Letter& fraction) {
  constexpr std::string_view kOnes = "iIl|", kZeros = "oO";
  const auto is_one_of = [](const Letter& letter, std::string_view characters) {
    return letter.Text().size() == 1 && characters.find(letter.Text()) != characters.npos;
  };
  const auto is_figure = [&](const Letter& letter) {
    return FirstReadingIs(&letter, kDigit) || is_one_of(letter, kOnes) || is_one_of(letter, kZeros);
  };
  const Letter* letter = word.letters;
  while (letter != &fraction && is_figure(*letter)) letter = letter->next;
  if (letter != &fraction) return;
  for (Letter* figure = word.letters; figure != &fraction; figure = figure->next) {
    if (is_one_of(*figure, kOnes)) ReadAs(*figure, '1');
    if (is_one_of(*figure, kZeros)) ReadAs(*figure, '0');
  }
}

}  // namespace

void SettleFractions(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Letter* const slash = letter->next;
    Letter* const lower = slash != nullptr ? slash->next : nullptr;
    if (lower != nullptr && slash->Text() == "/") {
      const int code =
          FractionSignOf(std::string(letter->Text()) + '/' + std::string(lower->Text()));
      if (code != 0 && StandAcross(*letter, *slash, *lower)) {
        const int confidence = std::min(
            {letter->guesses->confidence, slash->guesses->confidence, lower->guesses->confidence});
        letter = WordMergeLettersAs(word, letter, lower, CodeText(code), confidence);
      }
    }
    if (IsFractionSign(letter->FirstCode())) ReadNumberBefore(word, *letter);
  }
}

}  // namespace dorvane
