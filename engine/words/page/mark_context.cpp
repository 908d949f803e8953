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

// Only abbreviations and ordinals have a full stop before a small letter. Most are short, and few
// of the others are words without it. Dictionaries are full of "n." and "1."
double CommaOddsBeforeSmallLetter(const std::string& text) {
  constexpr size_t kShort = 3;
  constexpr double kOfShortWord = 2, kOfWord = 4;
  const bool is_number = CharClassTest(static_cast<uint8_t>(text.back()), kDigit);
  const bool may_be_item = text.size() == 1 || (is_number && text.size() < kShort);
  if (may_be_item || text.find('.') != std::string::npos || !LexiconsAcceptString(text)) return 0;
  return text.size() <= kShort ? kOfShortWord : kOfWord;
}

// "Mr" is no word without its full stop.
bool IsAbbreviation(const std::string& text) {
  return !LexiconsAcceptString(text) && LexiconsAcceptString(text + ".");
}

// Sentences begin with a word that is small elsewhere, and few names do. An I stands anywhere.
bool IsSmallElsewhere(const Letter& capital) {
  std::string text(CodeText(CharAltCode(capital.FirstCode())));
  for (const Letter* letter = capital.next; FirstReadingIs(letter, kLetterClass);
       letter = letter->next) {
    text += letter->Text();
  }
  return text != "i" && LexiconsAcceptString(text);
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

double OddsBeforeCapital(const WordChunk& word, const Letter& capital) {
  constexpr double kBeforeSentence = -1.5, kBeforeName = -0.5, kNearStart = 1;
  // "Dear Sir," ends a line.
  const double odds =
      word.next != nullptr && IsSmallElsewhere(capital) ? kBeforeSentence : kBeforeName;
  return IsNearStartOfSentence(word) ? odds + kNearStart : odds;
}

bool IsBeforeFullStop(const Letter& letter) {
  return letter.next != nullptr && letter.next->Text() == ".";
}

// In "the fear. 2. a worry" and "507. 17. Kelly" a number begins something new. `word` stands
// before it.
bool IsBeforeItem(const WordChunk& word) {
  const WordChunk* number = WordBehind(word);
  if (number == nullptr || number->next == nullptr) return false;
  const Letter* letter = number->letters;
  while (FirstReadingIs(letter, kDigit)) letter = letter->next;
  return letter != nullptr && letter->Text() == "." && letter->next == nullptr &&
         FirstReadingIs(number->next->letters, kLetterClass);
}

// "Press, 1887", "34 (5), 17" and "churches, 8, 19", but "vol. 10" and "pp. 3".
double OddsBeforeFigure(const WordChunk& word, const std::string& text) {
  constexpr size_t kShort = 4;
  constexpr double kOfShortWord = -0.5, kOfStrangeWord = 1.5, kOfWord = 2;
  constexpr double kWithinList = 3, kBeforeItem = -1.5;
  const auto last = static_cast<uint8_t>(text.back());
  const bool is_name =
      text.size() > kShort && CharClassTest(static_cast<uint8_t>(text[0]), kCapital);
  if (!is_name && IsBeforeItem(word)) return kBeforeItem;
  if (CharClassTest(last, kDigit)) return kWithinList;
  if (text.back() == ')') return kOfWord;
  if (text.size() <= kShort) return kOfShortWord;
  return LexiconsAcceptString(text) ? kOfWord : kOfStrangeWord;
}

// "Harris, J. S." is a name, while "the liver. J. Biol." may be a title and where it was printed.
bool IsNameBeforeInitial(const std::string& text, const Letter& behind) {
  constexpr size_t kShortName = 3;
  return text.size() > kShortName && CharClassTest(static_cast<uint8_t>(text[0]), kCapital) &&
         FirstReadingIs(&behind, kCapital) && IsBeforeFullStop(behind) &&
         LexiconsAcceptString(text);
}

// "v.i.", "adj.", but not "etc.", which lexicons also know without its full stop.
bool BeginsAbbreviation(const Letter& first) {
  std::string text;
  const Letter* letter = &first;
  for (; FirstReadingIs(letter, kLetterClass); letter = letter->next) text += letter->Text();
  return letter != nullptr && letter->Text() == "." && (text.size() == 1 || IsAbbreviation(text));
}

// "A kind of stew. (c. 1850)", "to cook. adj. 2."
bool MayBeginRemark(const Letter& next, const Letter& behind) {
  return next.FirstCode() == '(' || next.FirstCode() == '[' || BeginsAbbreviation(behind);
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

bool IsClosingBehindMark(int code) {
  return code == '\'' || code == '"' || code == ')' || code == kClosingSingleQuote ||
         code == kClosingDoubleQuote || code == kClosingAngleQuote;
}

double TailOddsByWords(const WordChunk& word, const std::string& text, bool is_double) {
  constexpr double kBehindFullStop = 4;  // "etc.,"
  constexpr double kBehindAbbreviation = -3, kBeforeNothing = -3;
  constexpr double kBehindName = 2;
  constexpr double kSemicolonBeforeSmallLetter = 1.2;
  if (text.back() == '.') {
    return is_double || LexiconsAcceptString(text.substr(0, text.size() - 1)) ? 0 : kBehindFullStop;
  }
  const WordChunk* next_word = WordBehind(word);
  const Letter* next = next_word != nullptr ? next_word->letters : nullptr;
  const Letter* behind = FirstLetterFrom(next);
  if (behind == nullptr) return kBeforeNothing;
  if (FirstReadingIs(behind, kSmallLetter)) {
    if (EndsParagraph(word) || MayBeginRemark(*next, *behind)) return 0;
    return is_double ? kSemicolonBeforeSmallLetter : CommaOddsBeforeSmallLetter(text);
  }
  const bool is_initial =
      text.size() == 1 && CharClassTest(static_cast<uint8_t>(text[0]), kCapital);
  if (is_initial || IsAbbreviation(text)) return kBehindAbbreviation;
  if (FirstReadingIs(behind, kDigit)) return is_double ? 0 : OddsBeforeFigure(word, text);
  if (!is_double && IsNameBeforeInitial(text, *behind)) return kBehindName;
  return OddsBeforeCapital(word, *behind);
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
  constexpr double kInRoundAmount = 4;
  return place == InNumber::kEndsThousands && IsRoundAmount(word) ? kInRoundAmount : 0;
}

}  // namespace dorvane
