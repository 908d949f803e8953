/*
 * Revises the borders of a word once its letters are read, and rejects what turns out to be noise.
 * WordLetterPass first cuts a word that may hold several, then merges it with its neighbours, then
 * tries it together with the next word and across the line end. What no step has settled goes
 * through the noise test. The steps signal to each other by flag bits on the words, so an early
 * one can close a later one. Trials against the lexicon use a copied WordChunk over letters that
 * LetterSplice chains for the moment.
 */
#include "engine/words/letter_pass.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/word_event.h"
#include "engine/words/letter_gaps.h"
#include "engine/words/word_merge.h"
#include "engine/words/word_noise.h"
#include "engine/words/word_records.h"
#include "engine/words/word_split.h"
#include "engine/words/word_stages.h"
#include "engine/words/word_verification.h"
#include "engine/words/zone_text_lines.h"

namespace dorvane {
namespace {

// WordChunk::state of a word that is finished after its next run.
constexpr uint8_t kFinishNextRun = 4;

bool HasFlags(const WordChunk& word, uint32_t flags) {
  return (word.flags & flags) != 0;
}

Letter* LastLetter(const WordChunk& word) {
  Letter* letter = word.letters;
  while (letter != nullptr && letter->next != nullptr) letter = letter->next;
  return letter;
}

// Two words' letters as one list, while this lives.
class LetterSplice {
 public:
  // The destructor ends the first list with null and puts no old link back, so `last` has to be
  // the true end of its list; letters behind it would be lost.
  LetterSplice(Letter* last, Letter* next) : last_(last) { last->next = next; }
  ~LetterSplice() { last_->next = nullptr; }
  LetterSplice(const LetterSplice&) = delete;
  LetterSplice& operator=(const LetterSplice&) = delete;

 private:
  Letter* last_;
};

// The host sees the word while it is being cut and joined, and once more as it comes out.
class ReportWord {
 public:
  explicit ReportWord(const WordChunk& word) : word_(word) {}
  ~ReportWord() {
    if (is_on_) ReportBoxEvent(WordEventKind::kInWork, word_.box);
  }
  ReportWord(const ReportWord&) = delete;
  ReportWord& operator=(const ReportWord&) = delete;

  void Start() {
    is_on_ = true;
    ReportBoxEvent(WordEventKind::kInWork, word_.box);
  }

 private:
  const WordChunk& word_;
  bool is_on_ = false;
};

// --- Cutting and joining in the line ---

bool MayBeSeveralWords(const WordChunk& word) {
  constexpr uint32_t kIsSettled =
      kMatchedLexicon | kSpecialOrJoined | kKeepPassResults | kCommaRefused | kVerdictOpen;
  constexpr int32_t kOneWordClasses = 0x20 | 0x80, kNumberClass = 8;
  if (!HasFlags(word, kIsSettled)) {
    // A negative class has its high bits set and would look like one of the one-word classes, so
    // zero or less is tested first. Class 8 gives 8 & 0xA0 = 0 and may be cut; class 0x28 leaves
    // 0x20 and may not.
    return word.verification_class <= 0 || (word.verification_class & kOneWordClasses) == 0;
  }
  return HasFlags(word, kVerdictOpen) && word.verification_class == kNumberClass &&
         word.verification_flags == kLettersAndDigits;
}

constexpr int kOrdinaryLine = 10;
constexpr int kLineOfSingleLetters = 11;

bool IsOfSingleLetters(const TextLineRec& line) {
  const auto is_wide_beside = [](const WordChunk* neighbour, const WordChunk& word) {
    // More than two thirds as wide: beside a word 30 wide a neighbour of 21 counts (63 > 60),
    // while one of 20 gives 60 and does not.
    return neighbour != nullptr && 3 * neighbour->box.Width() > 2 * word.box.Width();
  };
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    const int letters = WordLetterCount(*word);
    if (letters == 1) continue;
    if (letters != 2 ||
        (!is_wide_beside(word->previous, *word) && !is_wide_beside(word->next, *word))) {
      return false;
    }
  }
  return true;
}

bool MayBeJoined(const WordChunk& word) {
  if ((word.marks & kCutFromWord) != 0 || HasFlags(word, kSpecialOrJoined | kKeepPassResults)) {
    return false;
  }
  // True for a lexicon match without kFitsPattern. A match with both bits may still be joined, and
  // so may a code number.
  const bool is_word = (word.flags & (kMatchedLexicon | kFitsPattern)) == kMatchedLexicon;
  return !is_word || (word.verification_flags & kCodeNumber) != 0;
}

void JoinNeighbours(WordChunk& word, int mode) {
  constexpr int kEnoughLetters = 3;
  SpacingStats stats;
  WideSides sides;
  if (WordLetterCount(word) >= kEnoughLetters && LetterSpacingStats(word, stats)) {
    sides = WordGapSides(word, stats);
  }
  GapLimits limits = GapLimitsOf(word);
  if (!sides.right) MergeWithNext(word, limits, mode);
  if (!sides.left) MergeWithPrevious(word, limits, mode);
}

// Letters of a special kind may be one word with what follows, as an initial is.
void TryWithNextWord(WordChunk& word, int mode) {
  WordChunk* next = word.next;
  if (!HasFlags(word, kSpecialOrJoined) || next == nullptr || next->letters == nullptr ||
      HasFlags(*next, kSpecialOrJoined) ||
      (word.previous != nullptr && HasFlags(*word.previous, kSpecialOrJoined))) {
    return;
  }
  constexpr uint32_t kIsPart = kPassesDone | kMatchedLexicon | kKeepPassResults;
  WordChunk joined = word;
  // The copy shares its letters with the word, so this chain lengthens both for the trial. The two
  // words stay apart in the line.
  const LetterSplice splice(LastLetter(word), next->letters);
  if ((VerifyWordScore(joined, mode).flags & kMatchedLexicon) == 0) {
    // Takes back the flag that WordLetterPass set on entry, so the word stays open while the next
    // one is still unknown and another run may follow.
    if (mode != kFinalRun && !HasFlags(*next, kMatchedLexicon)) word.flags &= ~kLetterPassDone;
    return;
  }
  WordChunk* verified = &joined;
  VerifyWord(verified, mode);
  // kKeepPassResults settles both parts: MayBeJoined refuses them, and the hyphen step and the
  // noise test pass them by. Without kSpecialOrJoined the next word starts no trial of its own.
  word.flags |= kIsPart | kSpecialOrJoined;
  next->flags = (next->flags & ~kSpecialOrJoined) | kIsPart;
  for (WordChunk* part : {&word, next}) {
    part->verification_signature = joined.verification_signature;
    part->verification_class = joined.verification_class;
    part->verification_flags = 0;
  }
}

// --- Words that go on in the next line ---

struct WordPair {
  WordChunk* upper = nullptr;
  WordChunk* lower = nullptr;
};

// Yields both words or neither. A word alone in its line is paired with the line above first, and
// with the line below if that fails.
WordPair PairAtLineEnd(WordChunk& word) {
  const auto is_read = [](const WordChunk* other) {
    return other != nullptr && other->letters != nullptr && other->letters->guesses != nullptr;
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
  // So far just the neighbour was tested, not the word itself. is_read has to come first, because
  // is_mark follows letters and guesses without a null test.
  if (!is_read(pair.upper) || !is_read(pair.lower) || is_mark(*pair.upper) ||
      is_mark(*pair.lower)) {
    return {};
  }
  return pair;
}

bool EndsWithHyphen(const Guess& guess) {
  return !guess.Text().empty() &&
         CharClassTest(static_cast<uint8_t>(guess.Text().back()), kHyphenMark);
}

// Some fonts have hyphens as long as a dash.
bool EndsWithDash(const Guess& guess) {
  return guess.Text().ends_with(CodeText(kEnDash)) || guess.Text().ends_with(CodeText(kEmDash));
}

// The first reading that ends with a hyphen; it is the only one then. Without any, a dash that is
// read first may be one.
Guess* FindHyphen(Letter& letter) {
  Guess* hyphen = letter.guesses;
  // A soft hyphen counts too: HyphenJoinLines leaves one in the text after a join, and a later run
  // has to find that reading again.
  while (hyphen != nullptr && !EndsWithHyphen(*hyphen) &&
         !hyphen->Text().ends_with(CodeText(kSoftHyphen))) {
    hyphen = hyphen->next;
  }
  if (hyphen == nullptr) {
    return letter.guesses != nullptr && EndsWithDash(*letter.guesses) ? letter.guesses : nullptr;
  }
  Guess* cursor = hyphen;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (EndsWithHyphen(*cursor)) LetterRemoveGuess(letter, cursor);
  }
  return hyphen;
}

bool ReadsLetter(const Letter& letter) {
  return letter.guesses != nullptr && CharClassTest(letter.guesses->FirstCode(), kLetterClass);
}

// Two parts of one word share the verdict on the whole.
void ShareVerdict(const WordPair& pair, const WordChunk& whole) {
  for (WordChunk* part : {pair.upper, pair.lower}) {
    part->flags |= whole.flags & (kPassesDone | kMatchedLexicon);
    part->verification_signature = whole.verification_signature;
    part->verification_class = whole.verification_class;
    part->verification_flags = whole.verification_flags;
    part->state = kFinishNextRun;
  }
  uint16_t& upper_font = pair.upper->font_id;
  uint16_t& lower_font = pair.lower->font_id;
  // Goes on when exactly one font is known, which the maximum then picks: 0 and 7 give 7 for both.
  // Two known fonts stay, even if they differ.
  if ((upper_font == 0) == (lower_font == 0)) return;
  upper_font = lower_font = std::max(upper_font, lower_font);
  pair.upper->flags |= kFontPassDone;
  pair.lower->flags |= kFontPassDone;
}

void HyphenJoinLines(WordChunk& word, int mode) {
  const WordPair pair = PairAtLineEnd(word);
  if (pair.upper == nullptr) return;
  Letter* last = LastLetter(*pair.upper);
  Guess* hyphen = FindHyphen(*last);
  if (hyphen == nullptr) return;
  char& mark = hyphen->text[hyphen->Text().size() - 1];
  const char printed = std::exchange(mark, static_cast<char>(kSoftHyphen));

  WordChunk whole = *pair.upper;
  whole.next = pair.lower->next;
  const Letter* before = whole.letters;
  while (before->next != nullptr && before->next != last) before = before->next;
  // At least two letters must come before the hyphen, the nearer one read as a letter: in "re-"
  // `before` is the e and passes, in "a-" it is the first letter and fails.
  const bool may_be_one = before != last && before != whole.letters && ReadsLetter(*before) &&
                          ReadsLetter(*pair.lower->letters);
  const LetterSplice splice(last, pair.lower->letters);
  if ((VerifyWordScore(whole, mode).flags & kMatchedLexicon) == 0 || !may_be_one) {
    mark = printed;
    return;
  }
  WordChunk* verified = &whole;
  VerifyWord(verified, mode);
  ShareVerdict(pair, whole);
}

// --- No text ---

void RejectWord(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* guess = GuessAlloc();
    GuessSetText(*guess, CodeText(kRejectedCode));
    GuessSetConfidence(*guess, kFullConfidence, 0);
    guess->next = letter->guesses;
    letter->guesses = guess;
  }
  // The lexicon flag is set although nothing matched. It makes the word count as settled, so the
  // noise test passes it by in another run.
  word.flags |= kWordFinished | kMatchedLexicon | kPassesDone | kWordVerified | kPunctuationDone |
                kFontPassDone | kLetterPassDone;
}

// A word that is near large blobs stays so only while they are really there.
void CheckNeighbourMarks(WordChunk& word) {
  const auto check = [](WordChunk* neighbour, const WordChunk* behind, int gap) {
    if (neighbour == nullptr || (neighbour->marks & kNearLargeBlobs) == 0) return;
    // The rejected word gives no support any more, so it must come from the far side: a word of
    // blob letter size, nearer than wide_gap. With a wide_gap of 20, edges at 100 and 120 are too
    // far apart and the mark goes.
    if (behind == nullptr || gap >= CurrentResolution().wide_gap ||
        (behind->marks & kBlobLetterSize) == 0) {
      neighbour->marks &= static_cast<uint16_t>(~kNearLargeBlobs);
    }
  };
  if (WordChunk* previous = word.previous) {
    const WordChunk* behind = previous->previous;
    check(previous, behind, behind != nullptr ? previous->box.left - behind->box.right : 0);
  }
  if (WordChunk* next = word.next) {
    const WordChunk* behind = next->next;
    check(next, behind, behind != nullptr ? behind->box.left - next->box.right : 0);
  }
}

}  // namespace

void WordLetterPass(WordChunk*& word_reference, int mode) {
  WordChunk& word = *word_reference;
  if (word.line == nullptr || word.line->estimate == nullptr) WordAttachToLine(word, 0);
  if (word.letters == nullptr || word.line == nullptr) return;
  // Set before the steps below, as TryWithNextWord may clear it again.
  word.flags |= kLetterPassDone;
  if ((word.marks & kLeaderWord) != 0) return;

  ReportWord report(word);
  if (MayBeSeveralWords(word)) {
    report.Start();
    SplitWord(word, LetterGapTableOf(word), mode);
  }
  if (mode != kFirstRun && word.line->first_word == &word) {
    word.line->spacing.line_class =
        IsOfSingleLetters(*word.line) ? kLineOfSingleLetters : kOrdinaryLine;
  }
  if (MayBeJoined(word)) JoinNeighbours(word, mode);
  // Without letters LastLetter gives null, and TryWithNextWord would splice onto it.
  if (word.letters == nullptr) return;

  TryWithNextWord(word, mode);
  // A join with the next word has just set these flags, so such a word is not tried across the
  // line end as well.
  if (!HasFlags(word, kSpecialOrJoined | kKeepPassResults)) HyphenJoinLines(word, mode);
  if (HasFlags(word, kMatchedLexicon | kSegmented | kSpecialOrJoined | kKeepPassResults) ||
      !WordNoiseTest(word, mode)) {
    return;
  }
  RejectWord(word);
  CheckNeighbourMarks(word);
}

void WordLetterPassInit() {
  WordNoiseReset();
}

}  // namespace dorvane
