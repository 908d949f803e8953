/*
 * Turns misread letters into square brackets, on two kinds of evidence. SettleBarsAroundWord goes
 * by the ink: bars at both ends of a word become a pair when their ends hook inwards.
 * SettleBrackets goes by the partner: when a bracket nearby lacks its other half, the first or
 * last letter of the word is tried as the missing one. Both change only the guesses of letters in
 * the given word; its neighbours are just read.
 */
#include "engine/words/bracket_pairs.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

constexpr int kLongestText = 3;  // words within the brackets

bool IsBracket(const Letter& letter) {
  return letter.Text() == "[" || letter.Text() == "]";
}

// The last bracket before `end`, here or in the words in front; null if there is none nearby.
const Letter* BracketBefore(const WordChunk& word, const Letter* end) {
  const WordChunk* in = &word;
  // The word itself counts as one of the three, so at most two words in front are searched. `end`
  // is not in those, which are therefore scanned to their last letter.
  for (int words = 0; in != nullptr && words < kLongestText; ++words, in = in->previous) {
    const Letter* last = nullptr;
    for (const Letter* letter = in->letters; letter != nullptr && letter != end;
         letter = letter->next) {
      if (IsBracket(*letter)) last = letter;
    }
    if (last != nullptr) return last;
  }
  return nullptr;
}

const Letter* BracketBehind(const WordChunk& word, const Letter& place) {
  const WordChunk* in = &word;
  const Letter* letter = place.next;
  for (int words = 0; words < kLongestText; ++words) {
    for (; letter != nullptr; letter = letter->next) {
      if (IsBracket(*letter)) return letter;
    }
    in = in->next;
    if (in == nullptr) return nullptr;
    letter = in->letters;
  }
  return nullptr;
}

bool Reads(const Letter* bracket, std::string_view text) {
  return bracket != nullptr && bracket->Text() == text;
}

void ReadAsBracket(const WordChunk& word, Letter& letter, char bracket) {
  const std::string_view like_it = bracket == '[' ? "1Il|{tf" : "1Il|}Jj";
  constexpr int kLeastShare = 20;  // percent of the first reading's confidence
  // The size test also keeps out an empty text, which find() would report at position 0.
  if (letter.Text().size() != 1 || like_it.find(letter.Text()) == like_it.npos) return;
  // With a first reading at 600, the bracket must come out above 120.
  const int needed = letter.guesses->confidence * kLeastShare / 100;
  const int code = bracket;
  if (ChooseBlobCandidatesFor(letter, word, 1, {&code, 1}) <= needed) return;
  LetterMakeFirstGuess(letter, LetterFindGuess(letter, {&bracket, 1}), 0);
}

// At how many of its two ends the bar reaches further to the right than its stem does; to the left
// for `side` -1.
int CountHooks(const Letter& bar, int side) {
  const Rect& box = bar.box;
  EngineVector<int32_t> reach(static_cast<size_t>(box.Height()), INT32_MIN);  // of each row
  for (const LetterComb* comb = bar.combs; comb != nullptr; comb = comb->next) {
    for (const Span& span : comb->blob->spans) {
      if (span.row < box.top || span.row > box.bottom) continue;
      int32_t& row = reach[static_cast<size_t>(span.row - box.top)];
      // Columns are negated for the left side, so that the larger number reaches further in both
      // cases.
      row = std::max(row, side > 0 ? span.last : -span.first);
    }
  }
  // A bar of 30 rows has ends of 3 rows each. Hooks take up few rows, so the median of them all
  // gives the edge of the stem.
  const auto rows_of_end = static_cast<ptrdiff_t>(reach.size() / 12 + 1);
  const int32_t upper = *std::max_element(reach.begin(), reach.begin() + rows_of_end);
  const int32_t lower = *std::max_element(reach.end() - rows_of_end, reach.end());
  const int32_t stem = Median(reach);
  return (upper > stem) + (lower > stem);
}

}  // namespace

void SettleBarsAroundWord(WordChunk& word) {
  constexpr int kEnoughHooks = 3;
  Letter* const first = word.letters;
  Letter* last = nullptr;
  for (Letter* letter = first; letter != nullptr; letter = letter->next) {
    if (letter->Text() == "|") last = letter;
  }
  // A lone bar is both first and last and fails here, because the letter behind it would have to
  // be a letter or digit and also not be one. Of the four hooks one may be missing.
  if (last == nullptr || first->Text() != "|" || !FirstReadingIs(first->next, kLetterOrDigit) ||
      FirstReadingIs(last->next, kLetterOrDigit) ||
      CountHooks(*first, 1) + CountHooks(*last, -1) < kEnoughHooks) {
    return;
  }
  for (const auto& [bar, bracket] : {std::pair(first, "["), std::pair(last, "]")}) {
    Guess* guess = GuessInsert(*bar, bracket, nullptr, bar->guesses->confidence, kFromVerification);
    if (guess != nullptr) LetterMakeFirstGuess(*bar, guess, 0);
  }
}

void SettleBrackets(WordChunk& word) {
  Letter* first = word.letters;
  if (first == nullptr) return;
  // The nearest bracket to the right must be a closing one, and the nearest to the left no opening
  // one, or else the pair would be complete already.
  if (first->next != nullptr && Reads(BracketBehind(word, *first), "]") &&
      !Reads(BracketBefore(word, first), "[")) {
    ReadAsBracket(word, *first, '[');
  }
  Letter* last = nullptr;
  for (Letter* letter = first; letter != nullptr; letter = letter->next) {
    // Punctuation at the end of the word is passed over, so that a comma does not hide the bracket
    // before it. A bar still counts, since it may be the bracket itself.
    if (!FirstReadingIs(letter, kPunctuation) || letter->Text() == "|") last = letter;
  }
  if (last != nullptr && Reads(BracketBefore(word, last), "[") &&
      !Reads(BracketBehind(word, *last), "]")) {
    ReadAsBracket(word, *last, ']');
  }
}

}  // namespace dorvane
