// Looks a word's letters up in a lexicon, with all their readings.
//
// The walk goes from letter to letter and tries each reading that is marked for it, best first.
// Whenever the last letter ends a word of the lexicon, the caller judges the reading and may keep
// it. What a reading costs is the confidence that it gives up against the best guess of each
// letter; one that already costs more than the kept reading is not followed further.
#ifndef DORVANE_ENGINE_CLASSIFY_LEXICON_WALK_H_
#define DORVANE_ENGINE_CLASSIFY_LEXICON_WALK_H_

#include <array>
#include <cstdint>

#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"

namespace dorvane {

// One reading of a word, with the verdict on it.
struct VerifyCandidate {
  static constexpr int kMaxLetters = 68;

  std::array<Guess*, kMaxLetters> guesses{};  // the chosen one of each letter
  std::array<char, kMaxLetters> text{};
  uint32_t cost = 0;
  uint32_t accepted_classes = 0;
  uint32_t user_classes = 0;  // the same for words that were added at run time
  int32_t word_class = 0;     // as LexiconCursorAccept gives it
  uint32_t negated_class = 0;
  uint32_t previous_word_class = 0;
  uint32_t next_word_class = 0;
  uint64_t signature = 0;
  uint32_t loss_of_letters = 0;  // the part of the cost that no mark and no stroke brings
  uint16_t first_loss = 0;       // what the best candidate of every letter gives up
  int16_t penalty = 0;
  uint16_t options = 0;
  uint16_t match_flags = 0;  // VerificationFlag
  int8_t depth = -1;         // index of the last letter
  int8_t overruled = 0;      // letters that were read clearly, and otherwise
  int8_t exchanged = 0;      // those that were read as others, not only in another form
  uint8_t length = 0;
  uint8_t span_start = 0;
  uint8_t span_end = 0;
};

struct LexiconSearch {
  const Lexicon& lexicon;
  LexiconCursor start;

  // Judges a reading that the lexicon accepts and may copy it to `kept`. True ends the walk: there
  // is no better reading.
  bool (*keep_best)(VerifyCandidate& reading, VerifyCandidate& kept);

  // Stands for a letter that the guess before it covers, too.
  Guess& wildcard;

  // Leaves out guesses that are far behind their letter's best.
  bool is_strict = false;
};

// Reads the characters of a guess, as far as they are part of the word. False when no word goes on
// like this.
bool LexiconStepGuess(const Lexicon& lexicon, const Guess& guess, LexiconCursor& cursor);

// Whether the letter was read clearly, and as something else than this guess of it. Among strokes
// nothing is clear: an I looks like an l.
bool GoesAgainstLook(const Guess& guess, const Letter& letter);

// Whether no word makes the letter what it looks like with this confidence, as another one was read
// surely: "labore" is no "lahore".
bool IsSurelyOther(const Letter& letter, int confidence);

// Whether it's an i where no dot stands over the stem, but the accent of another reading. Lexicons
// may know the word without it only: "stoji" for "stojí".
bool LacksItsAccent(const Guess& guess, const Letter& letter);

// Walks the letters from `first` on. True when a reading was found; it is in `candidate` then.
bool LexiconWalkRun(const Letter& first, const LexiconSearch& search, VerifyCandidate& candidate);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LEXICON_WALK_H_
