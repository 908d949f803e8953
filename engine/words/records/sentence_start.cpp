/*
 * Decides from the text before a word whether a sentence starts there. StartsSentence asks the
 * word before it, then the last word of the line above, and at last the note that NoteFinishedLine
 * left. That note holds values, not pointers, so it outlives the line, but it must be taken while
 * the line's words still exist.
 */
#include "engine/words/records/sentence_start.h"

#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

// A quote or a bracket; » may still read ">>".
bool MayStandBehindSentence(const Letter& letter) {
  constexpr std::string_view kGoesOn = ",;:";
  return letter.guesses != nullptr && !FirstReadingIs(&letter, kSentenceEnd | kLetterOrDigit) &&
         kGoesOn.find(letter.guesses->text[0]) == kGoesOn.npos;
}

// The full stop of "am 31. Mai" ends none.
bool EndsSentence(const WordChunk* word) {
  constexpr int kLongestOrdinal = 2;
  if (word == nullptr) return true;
  const Letter* last = nullptr;
  int digits = 0, count = 0;  // figures right before the last letter, and up to it
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    if (last != nullptr && MayStandBehindSentence(*letter)) {
      count = kLongestOrdinal + 1;
      continue;
    }
    last = letter;
    digits = count;
    // Anything but a figure puts the count beyond an ordinal's length. "31." ends with digits at 2
    // and is an ordinal; "1995." gives 4 and "a1." gives 4 as well, so both may end a sentence.
    count = FirstReadingIs(letter, kDigit) ? count + 1 : kLongestOrdinal + 1;
  }
  const bool is_ordinal = 0 < digits && digits <= kLongestOrdinal && last->Text() == ".";
  return !is_ordinal && FirstReadingIs(last, kSentenceEnd);
}

// The last line that was finished.
struct FinishedLine {
  int zone = 0;
  bool ends_sentence = true;
};
FinishedLine g_line_above;
const ReadingState g_line_above_state(g_line_above);

}  // namespace

bool StartsSentence(const WordChunk& word) {
  if (word.previous != nullptr) return EndsSentence(word.previous);
  const TextLineRec* above = word.line != nullptr ? word.line->previous : nullptr;
  if (above != nullptr) return EndsSentence(above->last_word);
  // A note from another zone says nothing about this one, whose first line then starts a sentence.
  return word.zone_id != g_line_above.zone || g_line_above.ends_sentence;
}

void NoteFinishedLine(const TextLineRec& line) {
  const WordChunk* last = line.last_word;
  g_line_above = {last != nullptr ? last->zone_id : 0, EndsSentence(last)};
}

}  // namespace dorvane
