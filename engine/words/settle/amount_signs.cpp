/*
 * Turns a letter that was misread beside an amount into the euro or pound sign. Both settlers
 * first look up the sign's code in the current code page and do nothing if there is none. Then the
 * neighbours must fit, and the classifiers, asked for the sign alone, must be sure enough compared
 * with the first reading. The word is changed in place, by a new first guess.
 */
#include "engine/words/settle/amount_signs.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/runtime/status.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

// 0 where the code page lacks it.
int CodeOfSign(char16_t sign) {
  // The table begins at code 0x80, so place 0x23 stands for 0xA3.
  constexpr int kUpperHalf = 0x80;
  const CodePage* page = FindCodePage(StatusGet(StatusWord::kCodePage));
  if (page == nullptr) return 0;
  const auto place = std::ranges::find(page->upper_half, sign);
  if (place == std::end(page->upper_half)) return 0;
  return kUpperHalf + static_cast<int>(place - std::begin(page->upper_half));
}

// Asks the classifiers for the sign alone. `least_share` is in percent of the first reading's
// confidence.
void ReadAsSignIfAlike(const WordChunk& word, Letter& letter, int sign, int least_share) {
  // Worked out from the first reading before the classifiers are asked. With 600 and a share of 30
  // the sign needs more than 180; with a share of 0, anything above 0 will do.
  const int needed = letter.guesses->confidence * least_share / 100;
  if (ChooseBlobCandidatesFor(letter, word, 1, {&sign, 1}) <= needed) return;
  LetterMakeFirstGuess(letter, LetterFindGuess(letter, CodeText(sign)), 0);
}

// The word ends, or goes on with `end`, behind an amount such as "12,50".
bool EndsInCents(const WordChunk& word, const Letter* end) {
  // The last four letters, moved up by one for each new one: "12,50" leaves "2", ",", "5" and "0".
  // A shorter text leaves nulls in front.
  const Letter* last[4] = {};
  for (const Letter* letter = word.letters; letter != nullptr && letter != end;
       letter = letter->next) {
    std::shift_left(std::begin(last), std::end(last), 1);
    last[3] = letter;
  }
  const bool has_point = last[1] != nullptr && (last[1]->Text() == "," || last[1]->Text() == ".");
  return has_point && FirstReadingIs(last[0], kDigit) && FirstReadingIs(last[2], kDigit) &&
         FirstReadingIs(last[3], kDigit);
}

}  // namespace

void SettleEuroSigns(WordChunk& word) {
  constexpr std::string_view kLikeEuro = "ECGec6";
  constexpr int kLeastShare = 30;
  const int euro = CodeOfSign(u'€');
  if (euro == 0) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (FirstReadingIs(before, kDigit) && letter->Text() == "6") continue;  // "12,506"
    // A sign that begins its word is judged by the word in front, which is then read to its end,
    // as `letter` isn't in it.
    const WordChunk* amount = before != nullptr ? &word : word.previous;
    if (letter->Text().size() != 1 || kLikeEuro.find(letter->Text()) == kLikeEuro.npos ||
        FirstReadingIs(letter->next, kLetterOrDigit) || amount == nullptr ||
        !EndsInCents(*amount, letter)) {
      continue;
    }
    ReadAsSignIfAlike(word, *letter, euro, kLeastShare);
  }
}

void SettlePoundSigns(WordChunk& word) {
  // "E330" may be a number, too. "t330" hardly is one, and "&330" never.
  constexpr struct {
    std::string_view readings;
    int least_share;
  } kLikePound[] = {{"CEL", 50}, {"cet", 35}, {"&", 0}};
  const int pound = CodeOfSign(u'£');
  Letter* sign = FirstBehindOpeningMarks(word);
  // A letter without guesses must stop here: its text is empty, and an empty text would be found
  // in the first list below.
  if (pound == 0 || sign == nullptr || sign->guesses == nullptr ||
      !FirstReadingIs(sign->next, kDigit)) {
    return;
  }
  for (const auto& [readings, least_share] : kLikePound) {
    if (readings.find(sign->Text()) == readings.npos) continue;
    ReadAsSignIfAlike(word, *sign, pound, least_share);
    return;
  }
}

}  // namespace dorvane
