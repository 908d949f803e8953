/*
 * Puts together words that a line end divides. HyphenJoinLines finds the two parts, chains their
 * letters for a trial with a soft hyphen between them and, if the lexicon knows the whole, gives
 * both parts its verdict; if not, the printed mark comes back. MayEndWithHyphen and IsCutByLineEnd
 * just ask whether a word may be divided, and change nothing. SoftHyphenMark makes no trial: it
 * goes by the characters and the lexicon flags that the words already have. Both ways of marking
 * leave the host's words alone.
 */
#include "engine/words/line_end_hyphen.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/host_words.h"
#include "engine/words/word_records.h"
#include "engine/words/word_stages.h"
#include "engine/words/word_verification.h"

namespace dorvane {
namespace {

struct WordPair {
  WordChunk* upper = nullptr;
  WordChunk* lower = nullptr;
};

WordPair PairAtLineEnd(WordChunk& word) {
  // Applied to the neighbour first and to the word itself further down, so a host's word on either
  // side prevents the pair.
  const auto is_read = [](const WordChunk* other) {
    return other != nullptr && other->letters != nullptr && other->letters->guesses != nullptr &&
           !IsHostsWord(*other);
  };
  const TextLineRec& line = *word.line;
  WordPair pair;
  if (line.first_word == &word && line.previous != nullptr && is_read(line.previous->last_word)) {
    pair = {line.previous->last_word, &word};
  } else if (line.last_word == &word && line.next != nullptr && is_read(line.next->first_word)) {
    pair = {&word, line.next->first_word};
  }
  const auto is_mark = [](const WordChunk& part) {
    return part.letters->next == nullptr && part.letters->guesses->IsSingleChar();
  };
  if (!is_read(pair.upper) || !is_read(pair.lower) || is_mark(*pair.upper) ||
      is_mark(*pair.lower)) {
    return {};
  }
  return pair;
}

bool EndsWithHyphen(const Guess& guess) {
  return CharClassTest(guess.LastCode(), kHyphenMark);
}

// The first reading that ends with a hyphen; it is the only one then. Without any, a dash that is
// read first may be one: some fonts have hyphens as long as a dash.
Guess* FindHyphen(Letter& letter) {
  Guess* hyphen = letter.guesses;
  while (hyphen != nullptr && !EndsWithHyphen(*hyphen) && hyphen->LastCode() != kSoftHyphen) {
    hyphen = hyphen->next;
  }
  if (hyphen == nullptr) {
    // For a dash just the first reading counts, while a hyphen is accepted from further down the
    // list.
    return CharIsLongDash(letter.LastCode()) ? letter.guesses : nullptr;
  }
  Guess* cursor = hyphen;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (EndsWithHyphen(*cursor)) LetterRemoveGuess(letter, cursor);
  }
  return hyphen;
}

// Two parts of one word share the verdict on the whole.
void ShareVerdict(const WordPair& pair, const WordChunk& whole) {
  for (WordChunk* part : {pair.upper, pair.lower}) {
    part->flags |= whole.flags & (kPassesDone | kMatchedLexicon);
    part->verification_signature = whole.verification_signature;
    part->verification_class = whole.verification_class;
    part->verification_flags = whole.verification_flags;
    part->state = kLastRun;
  }
  uint16_t& upper_font = pair.upper->font_id;
  uint16_t& lower_font = pair.lower->font_id;
  if ((upper_font == 0) == (lower_font == 0)) return;
  upper_font = lower_font = std::max(upper_font, lower_font);
  pair.upper->flags |= kFontPassDone;
  pair.lower->flags |= kFontPassDone;
}

}  // namespace

bool MayEndWithHyphen(const WordChunk& word) {
  const Letter* last = LastLetter(word);
  // A word without letters gives 0 as well, and 0 counts as a possible hyphen: an end that isn't
  // read can't rule one out.
  const int code = last != nullptr ? last->LastCode() : 0;
  return code == 0 || CharClassTest(code, kHyphenMark);
}

bool IsCutByLineEnd(const WordChunk& word) {
  const TextLineRec* line = word.line;
  if (line != nullptr && line->first_word == &word && line->previous != nullptr) {
    return line->previous->last_word != nullptr && MayEndWithHyphen(*line->previous->last_word);
  }
  // A first word gets here only if no line precedes it. A word without a line is taken to stand at
  // a line end.
  return (line == nullptr || line->last_word == &word) && MayEndWithHyphen(word);
}

void HyphenJoinLines(WordChunk& word, int mode) {
  const WordPair pair = PairAtLineEnd(word);
  if (pair.upper == nullptr) return;
  Letter* last = LastLetter(*pair.upper);
  Guess* hyphen = FindHyphen(*last);
  if (hyphen == nullptr) return;
  char& mark = hyphen->text[hyphen->Text().size() - 1];
  // Writes into the reading itself, so the upper word keeps the soft hyphen once the join holds.
  const char printed = std::exchange(mark, static_cast<char>(kSoftHyphen));

  WordChunk whole = *pair.upper;
  whole.next = pair.lower->next;
  const Letter* before = whole.letters;
  while (before->next != nullptr && before->next != last) before = before->next;
  const bool may_be_one = before != last && before != whole.letters &&
                          FirstReadingIs(before, kLetterClass) &&
                          FirstReadingIs(pair.lower->letters, kLetterClass);
  const LetterSplice splice(last, pair.lower->letters);
  if ((VerifyWordScore(whole, mode).flags & kMatchedLexicon) == 0 || !may_be_one) {
    mark = printed;
    return;
  }
  WordChunk* verified = &whole;
  VerifyWord(verified, mode);
  ShareVerdict(pair, whole);
}

void SoftHyphenMark(const TextLineRec& line) {
  const WordChunk* word = line.last_word;
  if (word == nullptr || IsHostsWord(*word)) return;
  bool has_letters = false;
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    // One digit anywhere in the word keeps the hyphen as printed, as in "1990-".
    if (TextHasClass(letter->Text(), kDigit)) return;
    has_letters |= TextHasClass(letter->Text(), kLetterClass);
  }
  if (!has_letters) return;
  const std::string_view text = LastLetter(*word)->Text();
  if (!text.ends_with('-')) return;
  const WordChunk* next = line.next != nullptr ? line.next->first_word : nullptr;
  const bool is_word = (word->flags & kMatchedLexicon) != 0;
  // A known word keeps its hyphen if the next one is known too or there is none, as with "well-"
  // before "known". An unknown word gets the soft hyphen whatever follows.
  if (is_word && (next == nullptr || (next->flags & kMatchedLexicon) != 0)) return;
  // The text ends in '-', so there is a first reading to write to.
  LastLetter(*word)->guesses->text[text.size() - 1] = static_cast<char>(kSoftHyphen);
}

}  // namespace dorvane
