// Letters and their readings.
//
// A Letter is one segmented character image of a word: its box, the blobs it is made of, and its
// Guesses, the readings that passes and classifiers have found for it. The list of guesses is kept
// in order of confidence, highest first; a reading that is there already grows stronger instead of
// standing twice. The first guess is what the letter reads as.
#ifndef DORVANE_ENGINE_CLASSIFY_LETTER_H_
#define DORVANE_ENGINE_CLASSIFY_LETTER_H_

#include <cstdint>
#include <memory>
#include <string_view>

#include "engine/bitmap/byte_map.h"
#include "engine/lines/blob.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct MpdClass;
struct MpdTemplate;

inline constexpr int kFullConfidence = 1000;

// Votes on the print of a reading; 0 is undecided.
inline constexpr uint8_t kMarkYes = 1;
inline constexpr uint8_t kMarkNo = 255;
struct StyleMarks {
  uint8_t serif = 0;
  uint8_t italic = 0;

  friend bool operator==(const StyleMarks&, const StyleMarks&) = default;
};

// Which passes found or confirmed a reading.
enum GuessSource : uint16_t {
  kFromClassifier = 0x1,  // signatures, adaptive templates and alternate generators
  kFromResegmentation = 0x2,
  kFromNet = 0x4,
  kFromSegmentTest = 0x8,
  kFromLearnt = 0x10,
  kFromHost = 0x20,
  kFromPassOneNet = 0x80,
  kFromConfusables = 0x100,
  kFromVerification = 0x200,
  kFromFontPass = 0x400,
  kFromSteadiestTemplate = 0x800,
  kFromSteadyTemplate = 0x1000,
  kMarkAccepted = 0x8000,
};

// Marks by which passes select readings.
enum GuessMark : uint16_t {
  kLexiconMayTry = 0x1,
  kRaisedReading = 0x2,  // these two are no part of a lexicon's word
  kLoweredReading = 0x4,
  kGuessLearnt = 0x8,
  kLoweredByBands = 0x10,  // by a band check; ends with every merge
  kFedToEstimate = 0x40,
  kSplitMark = 0x80,
  kFiveOfGenerator = 0x100,
  kNamedByStroke = 0x200,
  kInsertedHyphen = 0x400,
  kRestrictedReading = 0x800,
  kAgainstItsLook = 0x1000,    // of a lexicon's word, for a letter that was clearly read otherwise
  kToldByNeighbours = 0x2000,  // whatever others of its kind look like
};

struct Guess {
  static constexpr int kMaxText = 6;

  bool IsSingleChar() const { return text[1] == 0; }
  std::string_view Text() const {
    size_t length = 0;  // most have one character, which is counted before strlen is called
    while (length < kMaxText && text[length] != 0) ++length;
    return {text, length};
  }

  // Of its characters, as "fi" has two; 0 without any.
  int FirstCode() const { return static_cast<uint8_t>(text[0]); }
  int LastCode() const { return text[0] != 0 ? static_cast<uint8_t>(Text().back()) : 0; }

  Guess* next = nullptr;
  MpdClass* learnt_class = nullptr;  // the adaptive template that it comes from
  uint16_t match_distance = 0;
  uint16_t confidence = 0;  // 0 to 1000
  uint16_t sources = 0;     // GuessSource
  uint16_t marks = 0;       // GuessMark
  StyleMarks style;
  char text[kMaxText + 1] = {};  // in the engine's code page
};

enum LetterFlag : uint32_t {
  kChosenInMode0 = 0x1,
  kChosenInMode1 = 0x2,
  kChosenInMode2 = 0x4,
  kCutLeft = 0x8,  // the cut at this edge crosses ink
  kCutRight = 0x10,
  kResegmentedMode1 = 0x20,
  kResegmentedMode2 = 0x40,
  kJoinsNext = 0x200,
  kJoinsPrevious = 0x400,
  kHoldsSplitPiece = 0x800,
  kPiecesCutAway = 0x1000,
  kSuspect = 0x2000,
  kStackedPieces = 0x4000,
  kClassifyAgain = 0x8000,
  kHasRaisedReading = 0x10000,
  kBandChecked = 0x20000,
  kPositionChecked = 0x40000,
  kSkipTemplates = 0x80000,
  kMinorityKind = 0x100000,
  kMergeRequested = 0x200000,
  kCapitalDropped = 0x400000,
  kBlankBehind = 0x800000,  // a speck had joined two words
  kIsSettled = 0x1000000,   // whether it's kept, at the end of a search for cuts
};

struct LetterComb {
  LetterComb* next = nullptr;
  Blob* blob = nullptr;
};

struct Letter {
  bool HasFlags(uint32_t mask) const { return (flags & mask) != 0; }

  // Of the first reading; 0 and empty without one.
  int FirstCode() const { return guesses != nullptr ? guesses->FirstCode() : 0; }
  int LastCode() const { return guesses != nullptr ? guesses->LastCode() : 0; }
  std::string_view Text() const { return guesses != nullptr ? guesses->Text() : ""; }

  // Finished words have given theirs back.
  bool HasInk() const { return combs != nullptr || !glyph.IsEmpty(); }

  Letter* next = nullptr;  // to the right
  MpdTemplate* learnt_template = nullptr;
  Rect box = kUnknownBox;
  uint32_t flags = 0;  // LetterFlag
  ByteMap glyph;       // empty until a pass needs it
  uint16_t piece_count = 0;
  int32_t ink_count = 0;
  LetterComb* combs = nullptr;  // in the order of the word's blobs
  Guess* guesses = nullptr;
  int16_t widest_inner_gap = 0;  // between pieces that were merged into it
  uint16_t stroke_width = 0;
};

Letter* LetterAlloc();
void LetterFree(Letter* letter);  // with all it holds
void LetterFreeChain(Letter* letter);
void LetterRelease(Letter* letter);  // its contents went to another letter

// Owns a letter until it is a word's. Reading it may fail for want of memory.
struct LetterDeleter {
  void operator()(Letter* letter) const { LetterFree(letter); }
};
using LetterPointer = std::unique_ptr<Letter, LetterDeleter>;

// Frees what a letter holds: for letters that stand in local storage.
void LetterFreeContents(Letter& letter);

void LetterAddComb(Letter& letter, Blob* blob);  // behind the others
void LetterCombFree(LetterComb* comb);
void LetterDropOutsideCombs(Letter& letter);  // so far only for tests

// Draws the glyph from the blobs, each in its own value, and counts the ink.
void ByteMapFromRuns(Letter& letter, ByteMap& map);

// Counts the ink inside the box. The result is its mean column in tenths of a pixel, negative for
// a letter of several blobs.
int LetterInkColumnMean(Letter& letter);

// Whether it reads as a character of a class (CharClass), by the first one of several. False where
// there is no letter or no reading.
bool FirstReadingIs(const Letter* letter, uint32_t char_class);

// Whether it stands among the small letters of a word, of which the first may be a capital.
bool IsAmongSmallLetters(const Letter* before, const Letter& letter);

// Whether it reads as one stroke: I, l, 1 and the like.
bool ReadsSingleStroke(const Letter* letter);

// Of its first reading; 0 where there is no letter or no reading.
inline int LetterTopConfidence(const Letter* letter) {
  return letter != nullptr && letter->guesses != nullptr ? letter->guesses->confidence : 0;
}

// Whether it reads as one of the marks that stand beside figures: "(1)", "1:".
bool IsMarkOfNumbers(const Letter& letter);

// Walks and edits the guesses: null stands before the first.
Guess* LetterNextGuess(const Letter& letter, Guess*& cursor);
void LetterRemoveGuess(Letter& letter, Guess*& cursor);  // frees it; the cursor steps back
void LetterUnlinkGuess(Letter& letter, Guess*& cursor);  // keeps it; the cursor steps back
Guess* LetterDetachGuess(Letter& letter, Guess* guess);  // returns the one before it
void LetterFreeGuesses(Letter& letter);
void LetterRemoveGuessesByMask(Letter& letter, uint16_t marks);
Guess* LetterFindGuess(const Letter& letter, std::string_view text);

// Adds a reading, or strengthens the one with the same text: a source that is new to it adds its
// confidence, a known one can only raise it. Null when the letter may not read so (TextIsKnown).
Guess* GuessInsert(Letter& letter, std::string_view text, const StyleMarks* style, int confidence,
                   uint16_t sources);
Guess* GuessInsertCode(Letter& letter, int code, int confidence, uint16_t sources);

// Puts a detached guess back by the same rules. Returns the one that holds the reading now.
Guess* LetterMergeGuess(Letter& letter, Guess* guess);
void LetterInsertGuessChain(Letter& letter, Guess* chain);  // so far only for tests

void LetterSortGuesses(Letter& letter);
void LetterMakeFirstGuess(Letter& letter, Guess* guess, uint16_t sources);

// Puts a reading before all others, as sure as the first of them was. False, with nothing done, when
// the character set doesn't know it.
bool LetterReadAs(Letter& letter, std::string_view text, uint16_t sources);

// Lets one reading win over another: the winner (or a new reading of `code` when there is none)
// takes the higher confidence, the loser keeps four fifths. Returns the first guess's confidence.
int LetterPreferGuess(Letter& letter, Guess* winner, Guess* loser, int code);

Guess* GuessAlloc();
void GuessFree(Guess* guess);
void GuessSetText(Guess& guess, std::string_view text);

// For a letter's reading that turns out to be another one. What the host has read stays, and so
// does a reading whose new text has a character that isn't known. False then.
bool GuessChangeText(Guess& guess, std::string_view text);
inline void GuessSetConfidence(Guess& guess, int confidence, uint16_t sources) {
  guess.confidence = static_cast<uint16_t>(confidence);
  guess.sources |= sources;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LETTER_H_
