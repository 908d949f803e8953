#include "engine/words/page/mark_context.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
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

// --- By the words before the mark ---

// How often each of them had a tail in manuals, reports and articles.
double OddsBehind(const std::string& text) {
  constexpr size_t kShort = 3;
  constexpr double kFullStop = 0.8;       // "etc.,"
  constexpr double kClosed = -0.4;        // "(left),"
  constexpr double kItem = -0.8;          // "2."
  constexpr double kNumber = 1.2;         // "1887,"
  constexpr double kInitial = -2.2;       // "J."
  constexpr double kLetter = -1.1;        // "n."
  constexpr double kAbbreviation = -3.6;  // "Mr."
  constexpr double kShortWord = 0, kWord = 0.3;
  constexpr double kShortCode = 0.3, kCode = 0.7;  // that no lexicon knows
  const auto last = static_cast<uint8_t>(text.back());
  const bool is_short = text.size() <= kShort;
  if (last == '.') return kFullStop;
  if (!CharClassTest(last, kLetterOrDigit)) return kClosed;
  if (CharClassTest(last, kDigit)) return text.size() < kShort ? kItem : kNumber;
  if (text.size() == 1) return CharClassTest(last, kCapital) ? kInitial : kLetter;
  if (IsAbbreviation(text)) return kAbbreviation;
  if (LexiconsAcceptString(text)) return is_short ? kShortWord : kWord;
  return is_short ? kShortCode : kCode;
}

bool MayBeItem(const std::string& text) {
  return text.size() == 1 || CharClassTest(static_cast<uint8_t>(text.back()), kDigit);
}

bool BeginsBehindFullStop(const WordChunk& word) {
  constexpr std::string_view kEnds = ".!?";
  if (word.previous == nullptr || !FirstReadingIs(word.letters, kCapital)) return false;
  std::string text;
  for (const Letter* letter = word.previous->letters; letter != nullptr; letter = letter->next) {
    if (!IsClosingBehindMark(letter->FirstCode())) text += letter->Text();
  }
  if (text.empty() || kEnds.find(text.back()) == kEnds.npos) return false;
  text.pop_back();
  return !IsAbbreviation(text);
}

// "In Leeds, Tom": the word would end a sentence of one or two words.
bool IsNearStartOfSentence(const WordChunk& word) {
  return BeginsBehindFullStop(word) ||
         (word.previous != nullptr && BeginsBehindFullStop(*word.previous));
}

// --- By the word behind it ---

// Nearly all sentences begin with a known word, and many names are none. An I stands anywhere, and
// so does "OR".
bool MayBeginSentence(const std::string& text) {
  if (text.size() > 1 && CharClassTest(static_cast<uint8_t>(text[1]), kCapital)) return false;
  return text != "I" && LexiconsAcceptString(text);
}

// In "the fear. 2. a worry" and "507. 17. Kelly" a number begins something new.
bool IsItemsNumber(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (FirstReadingIs(letter, kDigit)) letter = letter->next;
  return word.next != nullptr && letter != nullptr && letter->Text() == "." &&
         letter->next == nullptr && FirstReadingIs(word.next->letters, kLetterClass);
}

double OddsBefore(const WordChunk* word) {
  constexpr double kNothing = -0.7, kFigure = 0, kItemsNumber = -0.3;
  constexpr double kSentence = -2.7, kName = -0.2, kInitial = 0.2;
  constexpr double kSmallWord = 2.4, kSmallCode = 0.8;  // no lexicon knows the second
  constexpr double kAbbreviation = 0.9;                 // "v.i.", "adj."
  constexpr double kThatIs = 1.6;                       // "i.e.", "e.g.", "etc."
  const Letter* letter = word != nullptr ? FirstLetterFrom(word->letters) : nullptr;
  if (letter == nullptr) return kNothing;
  if (FirstReadingIs(letter, kDigit)) return IsItemsNumber(*word) ? kItemsNumber : kFigure;
  const bool is_capital = FirstReadingIs(letter, kCapital);
  const std::string text = LettersFrom(letter);
  const bool has_full_stop = letter != nullptr && letter->Text() == ".";
  if (is_capital) {
    if (text.size() == 1 && has_full_stop) return kInitial;
    return MayBeginSentence(text) ? kSentence : kName;
  }
  const bool is_that = (text == "i" || text == "e") && has_full_stop && letter->next != nullptr;
  if (is_that || text == "etc") return kThatIs;
  if (has_full_stop && (text.size() == 1 || IsAbbreviation(text))) return kAbbreviation;
  return LexiconsAcceptString(text) ? kSmallWord : kSmallCode;
}

bool IsBeforeSmallLetter(const WordChunk* word) {
  return word != nullptr && FirstReadingIs(FirstLetterFrom(word->letters), kSmallLetter);
}

double OddsBeforeMark(const WordChunk& word) {
  constexpr double kBracket = -1.7, kOther = -0.4;  // "a stew. (c. 1850)"
  const int first = word.letters != nullptr ? word.letters->FirstCode() : 0;
  if (first == 0 || CharClassTest(first, kLetterOrDigit)) return 0;
  return first == '(' || first == '[' ? kBracket : kOther;
}

// --- Within numbers ---

// With a figure behind it.
bool PartsFigures(const Letter& letter) {
  return (letter.Text() == "." || letter.Text() == ",") && FirstReadingIs(letter.next, kDigit);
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

bool IsShortened(const std::string& text) {
  return (text.size() == 1 && CharClassTest(static_cast<uint8_t>(text[0]), kCapital)) ||
         IsAbbreviation(text);
}

bool IsClosingBehindMark(int code) {
  return code == '\'' || code == '"' || code == ')' || code == kClosingSingleQuote ||
         code == kClosingDoubleQuote || code == kClosingAngleQuote;
}

double TailOddsByWords(const WordChunk& word, const std::string& text, bool is_double) {
  constexpr double kDouble = -2.8, kEndOfParagraph = -3.5, kEndOfLine = -1.4, kNearStart = 1,
                   kItem = -1.5;  // of a dictionary, as in "n. a jump. 2. by foot", or an ordinal
  const WordChunk* behind = WordBehind(word);
  const bool ends_paragraph = EndsParagraph(word);
  double odds = is_double ? kDouble : OddsBehind(text);
  // Whatever ended the last one, a paragraph begins with a capital: "Dear Tom, / Thank you".
  odds += ends_paragraph ? std::max(OddsBefore(behind), 0.0) : OddsBefore(behind);
  if (behind != nullptr) odds += OddsBeforeMark(*behind);
  if (!is_double && MayBeItem(text) && IsBeforeSmallLetter(behind)) odds += kItem;
  if (IsNearStartOfSentence(word)) odds += kNearStart;
  if (word.next != nullptr) return odds;
  return odds + (ends_paragraph ? kEndOfParagraph : kEndOfLine);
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
  if (behind_mark == 0 || !is_number) return InNumber::kNone;
  return behind_mark < whole ? InNumber::kEndsThousands : InNumber::kBeginsDecimals;
}

double TailOddsInNumber(const WordChunk& word, InNumber place) {
  constexpr double kInRoundAmount = 9, kEnglishDecimals = -2.5;
  constexpr double kOther = -0.7;  // "1.2" is a section, too
  if (place == InNumber::kBeginsDecimals && LanguageIsEnglish()) return kEnglishDecimals;
  return place == InNumber::kEndsThousands && IsRoundAmount(word) ? kInRoundAmount : kOther;
}

}  // namespace dorvane
