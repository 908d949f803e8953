/*
 * Searches the guesses of a word's letters for a reading that the lexicon accepts. The walk goes
 * depth first: it tries a letter's guesses in turn, moves a copy of the lexicon cursor and goes on
 * to the next letter with it. One reading is built up and taken back step by step, while the best
 * one so far is kept apart and limits the search by its cost. The search's keep_best judges the
 * words that count and can end the walk.
 */
#include "engine/classify/lexicon_walk.h"

#include <cassert>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/lines/blob.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr int kStepsPerWorkUnit = 3000;
constexpr int kFarBehind = 200;
constexpr int kShortWord = 4;  // the kept reading of a shorter one ends no search

// Without lexicons only words of these classes count.
constexpr uint32_t kAlwaysCounted = 0x100042;

// A character that the lexicon doesn't know may be written in another way there.
bool StepCharacter(const Lexicon& lexicon, uint8_t character, LexiconCursor& cursor) {
  // Passed over without moving the cursor, so the word is matched as if they weren't there.
  if (character == kRejectedCode || character == kSoftHyphen) return true;
  if (LexiconCursorStep(lexicon, character, cursor)) return true;
  if (!CharRoleTest(character, kLexiconSpelling)) return false;
  const int other = CharFirstSpellingChar(character);
  return other != 0 && LexiconCursorStep(lexicon, other, cursor);
}

bool IsStrokeLike(const Guess& guess) {
  return CharShapeTest(guess.FirstCode(), kSingleStroke);
}

bool AreOtherLetters(const Guess& guess, const Guess& other) {
  return guess.IsSingleChar() && other.IsSingleChar() &&
         CharPlainLetter(guess.FirstCode()) != CharPlainLetter(other.FirstCode());
}

// Marks may be worn letters, and strokes all look alike.
bool MayBeAnything(const Letter& letter) {
  return !FirstReadingIs(&letter, kLetterOrDigit) || IsStrokeLike(*letter.guesses);
}

// It rises to the right, and is no dot.
bool LooksLikeAcute(const Blob& mark) {
  const Span &top = mark.spans.front(), &bottom = mark.spans.back();
  return !BlobIsRound(mark) && top.first > bottom.first && top.last > bottom.last;
}

// "T-shirt" would be a word with an I, too, and with many other letters: what stands alone in front
// of a hyphen is what it looks like.
bool IsUnlikeLoneLetter(const Guess& guess, const Letter& letter) {
  constexpr int kHardlyBehind = 60;
  const Guess& first = *letter.guesses;
  return letter.next != nullptr && letter.next->Text() == "-" &&
         CharClassTest(first.FirstCode(), kLetterClass) &&
         first.confidence - guess.confidence > kHardlyBehind &&
         !(IsStrokeLike(first) && IsStrokeLike(guess));
}

class Walker {
 public:
  Walker(const LexiconSearch& search, const VerifyCandidate& candidate)
      : search_(search), has_lexicons_(LexiconsLoaded()), reading_(candidate), kept_(candidate) {
    // Both readings start as copies of the candidate, so the kept one brings its cost along as the
    // first bound. Its class is cleared to show afterwards whether a word was found.
    kept_.word_class = 0;
    reading_.cost = 0;
    reading_.loss_of_letters = 0;
    reading_.overruled = 0;
    reading_.exchanged = 0;
    reading_.penalty = 0;
    reading_.word_class = 0;
    reading_.negated_class = 0;
    reading_.depth = -1;
  }

  // True when the walk was ended.
  bool Walk(const Letter& letter, LexiconCursor cursor, bool is_covered) {
    const int top = LetterTopConfidence(&letter);
    for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
      if ((guess->marks & kLexiconMayTry) == 0) continue;
      // Leaving the loop instead of skipping the guess relies on the guesses standing in falling
      // order of confidence.
      if (search_.is_strict && top - guess->confidence > kFarBehind) return false;
      // The guess before covers this letter, too, so a wildcard without any loss stands here and
      // the cursor doesn't move.
      if (is_covered) {
        GuessSetConfidence(search_.wildcard, top, 0);
        return Try(letter, search_.wildcard, top, cursor);
      }
      if (reading_.depth < 0 && IsUnlikeLoneLetter(*guess, letter)) continue;
      // A copy, because a failed step may have moved it already, and the next guess has to begin
      // from the same place.
      LexiconCursor next = cursor;
      // What thin strokes may have lost in faint print was offered on purpose.
      const bool is_offered = (guess->marks & kRestrictedReading) != 0;
      if (!is_offered && IsSurelyOther(letter, guess->confidence)) continue;
      if (LacksItsAccent(*guess, letter)) continue;
      if (!LexiconStepGuess(search_.lexicon, *guess, next)) continue;
      if (Try(letter, *guess, top, next)) return true;
    }
    return false;
  }

  const VerifyCandidate& kept() const { return kept_; }

 private:
  // Goes on with one guess of a letter chosen.
  bool Try(const Letter& letter, Guess& guess, int top, LexiconCursor cursor) {
    CountStep();
    const auto loss = static_cast<uint32_t>(top - guess.confidence);
    ++reading_.depth;
    assert(reading_.depth < VerifyCandidate::kMaxLetters);
    reading_.guesses[static_cast<size_t>(reading_.depth)] = &guess;
    const bool is_overruled = GoesAgainstLook(guess, letter);
    const bool is_exchanged = is_overruled && AreOtherLetters(guess, *letter.guesses);
    // The loss still counts in the cost, but not as a loss of letters when the look proves little.
    const uint32_t loss_of_letter = MayBeAnything(letter) ? 0 : loss;
    reading_.cost += loss;
    reading_.loss_of_letters += loss_of_letter;
    reading_.overruled = static_cast<int8_t>(reading_.overruled + is_overruled);
    reading_.exchanged = static_cast<int8_t>(reading_.exchanged + is_exchanged);
    // Losses only add up, so a reading dearer than the kept one with its penalty can't recover.
    // With a cost of 100 and a penalty of 20 kept, 120 goes on and 121 is given up.
    const bool is_hopeless =
        reading_.cost > kept_.cost + static_cast<uint32_t>(int32_t{kept_.penalty}) &&
        kept_.length >= kShortWord;
    bool ended = false;
    if (!is_hopeless) {
      ended = letter.next != nullptr
                  ? Walk(*letter.next, cursor, (guess.sources & kFromVerification) != 0)
                  : EndWord(cursor);
    }
    // Each sum is taken back by just what was added above, so that the next guess starts from the
    // same state; a new sum needs both halves.
    reading_.cost -= loss;
    reading_.loss_of_letters -= loss_of_letter;
    reading_.overruled = static_cast<int8_t>(reading_.overruled - is_overruled);
    reading_.exchanged = static_cast<int8_t>(reading_.exchanged - is_exchanged);
    --reading_.depth;
    reading_.match_flags = 0;
    return ended;
  }

  bool EndWord(LexiconCursor cursor) {
    const int32_t found = LexiconCursorAccept(search_.lexicon, cursor);
    if (found == 0) return false;
    reading_.word_class = found;
    reading_.negated_class = 0;
    return (has_lexicons_ || CountsAlways(found)) && search_.keep_best(reading_, kept_);
  }

  bool CountsAlways(int32_t found) const {
    const auto classes = static_cast<uint32_t>(found);
    // Words added at run time have their classes negated: -4 gives back 4, which counts if
    // user_classes is 20 and not if it is 16.
    if (found < 0) return ((0 - classes) & reading_.user_classes) != 0;
    return reading_.length > 1 && (classes & kAlwaysCounted) != 0;
  }

  void CountStep() {
    // The first 3000 calls only count down; the next one reports a work unit and starts over.
    if (steps_left_-- > 0) return;
    steps_left_ = kStepsPerWorkUnit;
    TraceStep(TraceStepCode::kWorkUnit);
  }

  const LexiconSearch& search_;
  const bool has_lexicons_;
  VerifyCandidate reading_;
  VerifyCandidate kept_;
  int steps_left_ = kStepsPerWorkUnit;
};

}  // namespace

bool LexiconStepGuess(const Lexicon& lexicon, const Guess& guess, LexiconCursor& cursor) {
  // A raised or lowered reading uses up no character of the word and leaves the cursor in place.
  if ((guess.marks & (kRaisedReading | kLoweredReading)) != 0) return true;
  for (const char character : guess.Text()) {
    if (!StepCharacter(lexicon, static_cast<uint8_t>(character), cursor)) return false;
  }
  return !guess.Text().empty();
}

bool GoesAgainstLook(const Guess& guess, const Letter& letter) {
  constexpr int kClearLetter = 700, kOffItsPlace = 500;
  const Guess& first = *letter.guesses;
  // Strokes all look alike; only their place in the line sets one of them so far back.
  const bool are_strokes = IsStrokeLike(guess) && IsStrokeLike(first);
  const int far_behind = are_strokes ? kOffItsPlace : kFarBehind;
  // With a best reading of 750, a guess at 540 is 210 behind and goes against the look; for two
  // strokes it would have to be below 250.
  return first.confidence >= kClearLetter && first.confidence - guess.confidence > far_behind;
}

bool IsSurelyOther(const Letter& letter, int confidence) {
  constexpr int kSure = 800, kLeastPercent = 65;
  if (MayBeAnything(letter)) return false;
  const Guess* best = letter.guesses;  // as a letter: what reads as a 0 first may be an O
  while (best != nullptr && !CharClassTest(best->FirstCode(), kLetterClass)) best = best->next;
  const int own = best != nullptr ? best->confidence : 0;
  // With the best letter at 800 the line is at 520: 519 is surely another letter, 520 isn't.
  return own >= kSure && 100 * confidence < kLeastPercent * own;
}

bool LacksItsAccent(const Guess& guess, const Letter& letter) {
  constexpr int kAcute = 1;  // its position in a group
  const LetterComb* comb = letter.combs;
  if (guess.Text() != "i" || comb == nullptr || comb->next == nullptr ||
      comb->next->next != nullptr) {
    return false;
  }
  const Blob *mark = comb->blob, *stem = comb->next->blob;
  // Either piece may come first in the list; after this, mark is the upper one, as top grows
  // downwards.
  if (stem->box.top < mark->box.top) std::swap(mark, stem);
  if (mark->box.bottom >= stem->box.top || !LooksLikeAcute(*mark)) return false;
  for (const Guess* other = letter.guesses; other != nullptr; other = other->next) {
    // Only an accented reading at least as confident as the plain i speaks against it.
    if (other->confidence < guess.confidence) return false;
    const int code = other->FirstCode();
    if (other->IsSingleChar() && CharLookalikeKey(code) == 'i' &&
        CharSecondMapping(code) == kAcute && !CharIsScriptLetter(code)) {
      return true;
    }
  }
  return false;
}

bool LexiconWalkRun(const Letter& first, const LexiconSearch& search, VerifyCandidate& candidate) {
  Walker walker(search, candidate);
  const bool ended = walker.Walk(first, search.start, false);
  const VerifyCandidate& kept = walker.kept();
  // Words that were added at run time only have a negated class.
  if (!ended && kept.word_class == 0 && kept.negated_class == 0) return false;
  // Written only on success, so a failed search leaves the caller's candidate as it was.
  candidate = kept;
  return true;
}

}  // namespace dorvane
