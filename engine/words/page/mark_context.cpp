#include "engine/words/page/mark_context.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/records/letter_choice.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

const WordChunk* WordBehind(const WordChunk& word) {
  if (word.next != nullptr || word.line->next == nullptr) return word.next;
  return word.line->next->first_word;
}

// The first word of the next line would have had room behind it.
bool EndsParagraph(const WordChunk& word) {
  if (word.next != nullptr || word.line->next == nullptr) return false;
  const WordChunk* next = word.line->next->first_word;
  const int32_t space = word.line->references.x_height;
  return next != nullptr &&
         word.box.right + 2 * space + next->box.Width() < ZoneGetBox(word.zone_id).right;
}

const Letter* FirstLetterFrom(const Letter* letter) {
  while (letter != nullptr && !FirstReadingIs(letter, kLetterOrDigit)) letter = letter->next;
  return letter;
}

std::string LettersFrom(const Letter*& letter) {
  std::string text;
  for (; FirstReadingIs(letter, kLetterClass); letter = letter->next) text += letter->Text();
  return text;
}

// "Mr" is no word without its full stop. Lexicons know "etc" with and without.
bool IsAbbreviation(const std::string& text) {
  constexpr size_t kLongest = 5;  // "f.eks"
  if (text == "etc" || (text.size() <= kLongest && text.find('.') != text.npos)) return true;
  return !LexiconsAcceptString(text) && LexiconsAcceptString(text + ".");
}

// Lexicons know "in" and "Fig" with and without a full stop, too. In many languages, numbers that
// count things in order have one.
bool MayBeShortened(const std::string& text) {
  constexpr size_t kLongest = 3;
  if (IsFigure(text.back())) return !LanguageIsEnglish();
  return text.size() <= kLongest;
}

// The "J." of a name, or the "v." of a dictionary.
bool IsInitial(const Letter& letter) {
  return letter.next != nullptr && letter.next->Text() == "." && letter.next->next == nullptr;
}

// Nearly all sentences begin with a known word, and many names are none. An I stands anywhere, and
// so does "OR".
bool MayBeginSentence(const Letter* letter) {
  if (!FirstReadingIs(letter, kCapital) || FirstReadingIs(letter->next, kCapital)) return false;
  const std::string text = LettersFrom(letter);
  return text != "I" && LexiconsAcceptString(text);
}

double OddsBefore(const WordChunk* word, bool is_behind_number) {
  constexpr double kSmall = 3, kItem = 1.7, kSentence = -3;  // "2. by foot"
  const Letter* letter = word != nullptr ? FirstLetterFrom(word->letters) : nullptr;
  if (letter == nullptr) return kSentence;
  if (IsInitial(*letter)) return 0;
  if (FirstReadingIs(letter, kSmallLetter)) return is_behind_number ? kItem : kSmall;
  return MayBeginSentence(letter) ? kSentence : 0;
}

// --- Within numbers ---

// With a figure behind it.
bool PartsFigures(const Letter& letter) {
  return (letter.Text() == "." || letter.Text() == ",") && FirstReadingIs(letter.next, kDigit);
}

// Of how many figures the day, the month and the year are.
bool MayBeDate(const EngineVector<int>& groups) {
  return groups.size() == 3 && groups[0] <= 2 && groups[1] <= 2 &&
         (groups[2] == 2 || groups[2] == 4);
}

// "$276,000", but petrol costs "$1.200", and a screw "$0.050".
bool IsRoundAmount(const WordChunk& word) {
  constexpr std::string_view kPoundOrDollar = "$\xA3";
  constexpr int kThousands = 3;
  const Letter* sign = FirstBehindOpeningMarks(word);
  if (sign == nullptr || sign->Text().size() != 1 ||
      kPoundOrDollar.find(sign->Text()) == kPoundOrDollar.npos || !LanguageIsEnglish() ||
      !FirstReadingIs(sign->next, kDigit) || sign->next->Text() == "0") {
    return false;
  }
  int noughts = 0;
  for (const Letter* letter = sign; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kLetterOrDigit)) noughts = letter->Text() == "0" ? noughts + 1 : 0;
  }
  const bool is_over_ten = FirstReadingIs(sign->next->next, kDigit);
  return noughts >= (is_over_ten ? kThousands - 1 : kThousands);
}

}  // namespace

bool IsClosingBehindMark(int code) {
  return code == '\'' || code == '"' || code == ')' || code == kClosingSingleQuote ||
         code == kClosingDoubleQuote || code == kClosingAngleQuote;
}

double TailOddsByWords(const WordChunk& word, const std::string& text, bool is_double) {
  constexpr double kAny = 2.2, kDouble = -2.9;
  constexpr double kBehindFullStop = 1.2;  // "etc.,"
  constexpr double kBehindAbbreviation = -3.4, kBehindShort = -1.3;
  constexpr double kEndOfLine = -1.1, kEndOfParagraph = -3.2;
  double odds = kAny;
  if (is_double) {
    odds += kDouble;
  } else if (text.back() == '.') {
    odds += kBehindFullStop;
  } else if (IsAbbreviation(text)) {
    odds += kBehindAbbreviation;
  } else if (MayBeShortened(text)) {
    odds += kBehindShort;
  }
  if (EndsParagraph(word)) return odds + kEndOfParagraph;  // whatever the next one begins with
  const bool is_behind_number = IsFigure(text.back());
  odds += OddsBefore(WordBehind(word), is_behind_number);
  return word.next == nullptr ? odds + kEndOfLine : odds;
}

InNumber PlaceInNumber(const WordChunk& word, const Letter& mark) {
  constexpr int kThousands = 3;
  if (!PartsFigures(mark)) return InNumber::kNone;
  EngineVector<int> groups = {0};  // how many figures each has
  size_t behind_mark = 0;          // the group there
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kDigit)) {
      ++groups.back();
    } else if (groups.back() > 0 && PartsFigures(*letter)) {
      if (letter == &mark) behind_mark = groups.size();
      groups.push_back(0);
    } else if (behind_mark > 0) {
      break;
    } else {
      groups = {0};
    }
  }
  const size_t whole = groups.size() - (groups.back() < kThousands ? 1 : 0);  // but "4.5", "0.75"
  const bool is_number =
      whole <= 1 ||
      (groups[0] <= kThousands && std::all_of(&groups[1], &groups[whole - 1] + 1,
                                              [](int figures) { return figures == kThousands; }));
  if (behind_mark == 0) return InNumber::kNone;
  if (!is_number) return MayBeDate(groups) ? InNumber::kPartsDate : InNumber::kNone;
  return behind_mark < whole ? InNumber::kEndsThousands : InNumber::kBeginsDecimals;
}

double TailOddsInNumber(const WordChunk& word, InNumber place) {
  constexpr double kInRoundAmount = 9, kEnglishDecimals = -2, kInDate = -3;
  if (place == InNumber::kPartsDate) return kInDate;
  if (place == InNumber::kBeginsDecimals && LanguageIsEnglish()) return kEnglishDecimals;
  return place == InNumber::kEndsThousands && IsRoundAmount(word) ? kInRoundAmount : 0;
}

}  // namespace dorvane
