/*
 * Finds square brackets that were read as other characters, and a round one read as ">" or "}".
 * SettleBrackets looks a few words either way for a bracket without its partner and asks the
 * classifiers about the letter in the partner's place, except at the end of a note, where the
 * position is enough. MakeRaisedBrackets goes by geometry instead: a bracket reaches lower than
 * the raised text beside it. Both change the guesses in place, so a bracket made early counts as a
 * partner in later steps.
 */
#include "engine/words/settle/bracket_pairs.h"

#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

constexpr int kLongestText = 3;   // words within the brackets
constexpr int kLongestNote = 20;  // and if they end in a full stop

bool IsBracket(const Letter& letter) {
  return letter.Text() == "[" || letter.Text() == "]";
}

const WordChunk* WordBefore(const WordChunk& word) {
  if (word.previous != nullptr) return word.previous;
  // In front of a line's first word comes the last one of the line above, so a note may run over
  // several lines.
  const TextLineRec* above = word.line != nullptr ? word.line->previous : nullptr;
  return above != nullptr ? above->last_word : nullptr;
}

// The last bracket before `end`, here or in the words in front; null if there is none nearby.
const Letter* BracketBefore(const WordChunk& word, const Letter* end, int longest_text) {
  const WordChunk* in = &word;
  // The word itself counts, so a limit of 3 means two more words. `end` stops the first one; the
  // others are read to their ends.
  for (int words = 0; in != nullptr && words < longest_text; ++words, in = WordBefore(*in)) {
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

bool MayBeBracket(const Letter& letter, char bracket) {
  const std::string_view like_it = bracket == '[' ? "1Il|{tf" : "1Il|}Jj";
  // An empty text would be found in either list, so the size is tested first.
  return letter.Text().size() == 1 && like_it.find(letter.Text()) != like_it.npos;
}

bool MayBeBracket(const Letter& letter) {
  return IsBracket(letter) || MayBeBracket(letter, '[') || MayBeBracket(letter, ']');
}

// A 1 stands on the same row as the figure beside it, and a bracket reaches below.
bool StandsAsFigure(const WordChunk& word, const Letter& letter) {
  if (letter.Text() != "1") return false;
  for (const Letter* other = word.letters; other != nullptr; other = other->next) {
    if (other != &letter && FirstReadingIs(other, kDigit)) {
      // A twelfth of the height is allowed: a 1 of 36 rows may end 3 rows below the figure. The
      // first other figure in the word decides.
      return 12 * (letter.box.bottom - other->box.bottom) <= letter.box.Height();
    }
  }
  return false;
}

void ReadAsBracket(const WordChunk& word, Letter& letter, char bracket) {
  constexpr int kLeastShare = 20;  // percent of the first reading's confidence
  if (!MayBeBracket(letter, bracket) || StandsAsFigure(word, letter)) return;
  // Worked out from the first reading before the classifiers are asked. From 600 the bracket needs
  // more than 120, or the letter keeps its reading.
  const int needed = letter.guesses->confidence * kLeastShare / 100;
  const int code = bracket;
  ChooseBlobCandidatesFor(letter, word, 1, {&code, 1});
  Guess* const guess = LetterFindGuess(letter, {&bracket, 1});
  if (guess != nullptr && guess->confidence > needed) LetterMakeFirstGuess(letter, guess, 0);
}

// Whether a bracket was opened, and this one would close it behind a full stop: "to leap.]". There
// it reaches below the baseline, unlike the figure of "fig.1", and in "T.J" stands an initial.
bool EndsNote(const WordChunk& word, const Letter& last) {
  const Letter *stop = nullptr, *text = nullptr;
  for (const Letter* letter = word.letters; letter != &last; letter = letter->next) {
    // For "leap.J" this ends with `stop` at the full stop and `text` at the p. `last` must be in
    // the word, or the loop would run off its end.
    text = std::exchange(stop, letter);
  }
  return last.next == nullptr && Reads(stop, ".") && !FirstReadingIs(text, kCapital) &&
         12 * (last.box.bottom - stop->box.bottom) > last.box.Height() &&
         Reads(BracketBefore(word, &last, kLongestNote), "[");
}

// "(11.3 GB)", whose last character looks more like one of ">" and "}".
void SettleRoundBracket(const WordChunk& word) {
  constexpr std::string_view kBrackets = "()<>{}[]", kLikeRound = ">}";
  Letter* last = word.letters;
  const Letter* before = nullptr;
  while (last != nullptr && last->next != nullptr) before = std::exchange(last, last->next);
  if (!FirstReadingIs(before, kLetterOrDigit) || last->Text().size() != 1 ||
      kLikeRound.find(last->Text()) == kLikeRound.npos) {
    return;
  }
  // The classifiers aren't asked again here; ")" must be among the guesses already.
  Guess* const round = LetterFindGuess(*last, ")");
  if (round == nullptr) return;
  const WordChunk* in = &word;
  for (int words = 0; in != nullptr && words < kLongestText; ++words, in = in->previous) {
    std::string_view bracket;
    for (const Letter* letter = in->letters; letter != nullptr && letter != last;
         letter = letter->next) {
      const std::string_view text = letter->Text();
      if (text.size() == 1 && kBrackets.find(text) != kBrackets.npos) bracket = text;
    }
    // The nearest word with a bracket decides, by its last one: "(11.3" allows the change, "(a)"
    // ends the search without it.
    if (bracket.empty()) continue;
    if (bracket == "(") LetterMakeFirstGuess(*last, round, 0);
    return;
  }
}

}  // namespace

void SettleBrackets(WordChunk& word) {
  SettleRoundBracket(word);
  Letter* first = word.letters;
  if (first == nullptr) return;
  for (Letter* letter = first; letter != nullptr && !IsBracket(*letter); letter = letter->next) {
    if (letter->Text() == "|" && letter->next != nullptr) first = letter;  // "name|i]"
  }
  // An opening bracket is missing if the next one behind closes and the last one in front doesn't
  // open.
  if (first->next != nullptr && Reads(BracketBehind(word, *first), "]") &&
      !Reads(BracketBefore(word, first, kLongestText), "[")) {
    ReadAsBracket(word, *first, '[');
  }
  Letter* last = nullptr;
  for (Letter* letter = first; letter != nullptr; letter = letter->next) {
    // Punctuation at the end is passed over, but a "|" may be the bracket itself.
    if (!FirstReadingIs(letter, kPunctuation) || letter->Text() == "|") last = letter;
  }
  if (last == nullptr || Reads(BracketBehind(word, *last), "]")) return;
  if (MayBeBracket(*last, ']') && EndsNote(word, *last)) {
    ReadAs(*last, ']');
  } else if (Reads(BracketBefore(word, last, kLongestText), "[")) {
    ReadAsBracket(word, *last, ']');
  }
}

void MakeRaisedBrackets(WordChunk& word) {
  const auto reaches_below = [&word](const Letter& bracket, const Letter* text) {
    if (text == nullptr || !IsInRaisedPrint(word, text->box)) return false;
    const int32_t height = bracket.box.Height(), below = bracket.box.bottom - text->box.bottom;
    const bool is_mark = 3 * text->box.Height() <= height;
    // Text no higher than a third of the bracket, such as a full stop, proves nothing. A bracket
    // of 24 rows must reach 3 rows below. For one of 11 rows a twelfth would be a single row,
    // which is too little to tell.
    return !is_mark && below > 1 && 12 * below > height && bracket.box.top <= text->box.top + 1;
  };
  const Letter* previous = nullptr;
  Letter* first = nullptr;  // behind the last bracket that was closed
  for (Letter* letter = word.letters; letter != nullptr; previous = letter, letter = letter->next) {
    if (!IsInRaisedPrint(word, letter->box)) {
      first = nullptr;
      continue;
    }
    if (first == nullptr) first = letter;
    if (MayBeBracket(*letter)) {
      const bool opens = reaches_below(*letter, letter->next);
      // If it reaches below both neighbours, or below neither, the side is unknown and the letter
      // stays.
      if (opens != reaches_below(*letter, previous)) ReadOnlyAs(*letter, opens ? "[" : "]");
    }
    if (letter->Text() != "]") continue;
    // A closing bracket makes the first letter since the last pair its partner: "l2]" becomes
    // "[2]". In "l]" nothing would stand between the two, so the l stays.
    if (first != letter && first->next != letter && MayBeBracket(*first)) ReadOnlyAs(*first, "[");
    first = nullptr;
  }
}

}  // namespace dorvane
