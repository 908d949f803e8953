/*
 * Looks up the last word of one line and the first word of the next as a single word, and gives
 * both the same verdict if a lexicon has it. HyphenJoinLines finds the pair, turns the hyphen
 * between them soft, links their letters and scores the whole. Only a match is verified in full
 * and shared with both halves; otherwise the mark gets its old character back.
 */
#include "engine/words/verify/hyphen_join.h"

#include <algorithm>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/verify/word_verification.h"

namespace dorvane {
namespace {

struct WordPair {
  WordChunk* upper = nullptr;
  WordChunk* lower = nullptr;
};

// Either half may be passed in. A word that is alone on its line is paired with the line above
// first, and with the line below only if nothing readable ends the line above.
WordPair PairAtLineEnd(WordChunk& word) {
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
  // This also covers the word itself and the case without a neighbour. It has to come before
  // is_mark, which follows letters and guesses without a check.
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
    return CharIsLongDash(letter.LastCode()) ? letter.guesses : nullptr;
  }
  // Later readings that end with a hyphen go, so that the one returned is the only one whose mark
  // the caller has to change.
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
  // A font is passed on only when exactly one half has one: 0 and 7 become 7 and 7, while 3 and 7
  // stay as they are.
  if ((upper_font == 0) == (lower_font == 0)) return;
  upper_font = lower_font = std::max(upper_font, lower_font);
  pair.upper->flags |= kFontPassDone;
  pair.lower->flags |= kFontPassDone;
}

}  // namespace

void HyphenJoinLines(WordChunk& word, RunMode mode) {
  const WordPair pair = PairAtLineEnd(word);
  if (pair.upper == nullptr) return;
  Letter* last = LastLetter(*pair.upper);
  Guess* hyphen = FindHyphen(*last);
  if (hyphen == nullptr) return;
  char& mark = hyphen->text[hyphen->Text().size() - 1];
  // The reading is changed in place, so the old character is kept for the way back.
  const char printed = std::exchange(mark, static_cast<char>(kSoftHyphen));

  WordChunk whole = *pair.upper;
  whole.next = pair.lower->next;
  // This walk must come before the splice: if the hyphen is the only letter, it stops there only
  // while nothing follows.
  const Letter* before = whole.letters;
  while (before->next != nullptr && before->next != last) before = before->next;
  // At least two letters must precede the one with the hyphen: "recog-" passes, "a-" doesn't.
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

}  // namespace dorvane
