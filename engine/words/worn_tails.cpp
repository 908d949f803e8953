#include "engine/words/worn_tails.h"

#include <algorithm>
#include <optional>
#include <string>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/words/estimate.h"

namespace dorvane {
namespace {

// The word behind this one, in the next line if need be.
const WordChunk* NextWord(const WordChunk& word) {
  if (word.next != nullptr) return word.next;
  return word.line->next != nullptr ? word.line->next->first_word : nullptr;
}

bool IsClosingQuote(int code) {
  return code == '\'' || code == '"' || code == kClosingSingleQuote || code == kClosingDoubleQuote;
}

// What stands before the mark at the word's end.
struct MarkedWord {
  Letter* mark = nullptr;  // null: there is none
  std::string text;
};

// Quotation marks may follow: "Indeed," she said.
MarkedWord MarkedWordOf(const WordChunk& word) {
  MarkedWord found;
  std::string text;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!IsClosingQuote(letter->FirstCode())) found.mark = nullptr;
    if (letter->Text() == "." || letter->Text() == ":") found = {letter, text};
    text += letter->Text();
  }
  return found;
}

// Only abbreviations and ordinals have a full stop before a small letter. Most are short, and few
// of the others are words without it.
bool MayBeAbbreviation(const std::string& text, bool hangs_low) {
  constexpr size_t kShort = 3;
  if (text.size() <= kShort) return !text.ends_with(')');
  if (text.find('.') != std::string::npos) return true;
  return !hangs_low && CharClassTest(static_cast<uint8_t>(text.back()), kLetterClass) &&
         !LexiconsAcceptString(text);
}

// An l may be a capital I, and a single letter stand in an abbreviation, as in "Bros. v. Lane".
bool StartsSmall(const WordChunk& word) {
  const Letter* first = word.letters;
  return FirstReadingIs(first, kSmallLetter) && FirstReadingIs(first->next, kSmallLetter) &&
         !CharShapeTest(first->FirstCode(), kSingleStroke);
}

bool IsWornComma(const WordChunk& word, const MarkedWord& found, int32_t depth) {
  const WordChunk* next = NextWord(word);
  const int32_t height = found.mark->box.Height();
  return LexiconHeader().comma_before_small_letter && next != nullptr && StartsSmall(*next) &&
         depth > 0 && height >= found.mark->box.Width() &&
         !MayBeAbbreviation(found.text, 5 * depth > height);
}

// The dots of a colon are of one height, and the lower one stands on the baseline.
bool IsWornSemicolon(const Letter& colon, int32_t depth) {
  const LetterComb* first = colon.combs;
  if (first == nullptr || first->next == nullptr || first->next->next != nullptr) return false;
  const Rect *upper = &first->blob->box, *lower = &first->next->blob->box;
  if (upper->top > lower->top) std::swap(upper, lower);
  return upper->bottom < lower->top && lower->Height() >= upper->Height() + 2 &&
         4 * depth >= lower->Height();
}

}  // namespace

void RestoreWornTails(WordChunk& word) {
  const MarkedWord found = word.line != nullptr ? MarkedWordOf(word) : MarkedWord();
  if (found.mark == nullptr || found.text.empty()) return;
  Letter& mark = *found.mark;
  const std::optional<int32_t> baseline = BaselineUnder(*word.line, mark);
  if (!baseline) return;
  const int32_t depth = mark.box.bottom - *baseline;
  const bool is_stop = mark.Text() == ".";
  if (!(is_stop ? IsWornComma(word, found, depth) : IsWornSemicolon(mark, depth))) return;
  const int confidence = std::min(mark.guesses->confidence + 1, kFullConfidence);
  GuessInsertCode(mark, is_stop ? ',' : ';', confidence, kFromClassifier);
}

}  // namespace dorvane
