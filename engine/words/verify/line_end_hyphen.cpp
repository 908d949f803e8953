/*
 * Tells whether a word may be half of one that a line's end cuts, and makes the hyphen at the end
 * of a finished line soft where the verdicts call for it. The first two functions only read the
 * words; SoftHyphenMark changes a reading and relies on the lexicon flags of both neighbours, so
 * these must be set before it runs.
 */
#include "engine/words/verify/line_end_hyphen.h"

#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/records/word_records.h"

namespace dorvane {

bool MayEndWithHyphen(const WordChunk& word) {
  const Letter* last = LastLetter(word);
  const int code = last != nullptr ? last->LastCode() : 0;
  return code == 0 || CharClassTest(code, kHyphenMark);
}

bool IsCutByLineEnd(const WordChunk& word) {
  const TextLineRec* line = word.line;
  // For the first word of a line the word above alone decides, even if this one is also the last
  // of its line.
  if (line != nullptr && line->first_word == &word && line->previous != nullptr) {
    return line->previous->last_word != nullptr && MayEndWithHyphen(*line->previous->last_word);
  }
  return (line == nullptr || line->last_word == &word) && MayEndWithHyphen(word);
}

void SoftHyphenMark(const TextLineRec& line) {
  const WordChunk* word = line.last_word;
  if (word == nullptr || IsHostsWord(*word)) return;
  bool has_letters = false;
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    // A digit anywhere keeps the hyphen plain, as in "1990-".
    if (TextHasClass(letter->Text(), kDigit)) return;
    has_letters |= TextHasClass(letter->Text(), kLetterClass);
  }
  if (!has_letters) return;
  const std::string_view text = LastLetter(*word)->Text();
  if (!text.ends_with('-')) return;
  const WordChunk* next = line.next != nullptr ? line.next->first_word : nullptr;
  const bool is_word = (word->flags & kMatchedLexicon) != 0;
  // With both sides known, as in "well-" and "known", the hyphen stays; one unknown side is enough
  // to make it soft. Without a next word, the first half decides alone.
  if (is_word && (next == nullptr || (next->flags & kMatchedLexicon) != 0)) return;
  LastLetter(*word)->guesses->text[text.size() - 1] = static_cast<char>(kSoftHyphen);
}

}  // namespace dorvane
