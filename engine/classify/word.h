// The recognition stage's records of a word and of a text line.
//
// A word owns its chain of blobs, sorted by left edge, and the letters that were cut from them. A
// line owns its reference-line estimate; its words are linked from left to right.
#ifndef DORVANE_ENGINE_CLASSIFY_WORD_H_
#define DORVANE_ENGINE_CLASSIFY_WORD_H_

#include <algorithm>
#include <cstdint>
#include <optional>

#include "engine/lines/line_record.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// The run that a word goes through: all passes are told.
enum RunMode : int { kFirstRun, kLaterRun, kFinalRun };

struct Blob;
struct Estimate;
struct Letter;
struct TextLineRec;

enum WordFlag : uint32_t {
  kPassesDone = 0x1,
  kWordVerified = 0x2,
  kPunctuationDone = 0x4,
  kFontPassDone = 0x8,
  kLetterPassDone = 0x10,
  kKeepLetters = 0x20,  // recognise the letters that are there again
  kLineVoteDone = 0x40,
  kMatchedLexicon = 0x80,
  kNewWord = 0x100,
  kFitsPattern = 0x200,  // accepted, though no lexicon has it as a word
  kSegmented = 0x800,    // letters were cut from the blobs
  kWordFinished = 0x1000,
  kVerdictOpen = 0x2000,  // verification could not decide yet
  kSpecialOrJoined = 0x4000,
  kKeepPassResults = 0x8000,
  kTeachesNothing = 0x10000,
  kCommaRefused = 0x20000,  // what follows doesn't say yet whether the mark at its end is a comma
  kSkipRecognition = 0x40000,
  kTopsFitUpperLine = 0x80000,
};

// Beside these, a word's marks hold the flags of its blobs (BlobFlag).
enum WordMark : uint16_t {
  kLeaderWord = 0x100,
  kNearLargeBlobs = 0x200,
  kHasJoinedMark = 0x400,  // a raised or lowered mark that stood apart
  kFillerRun = 0x800,      // of like dots or dashes
  kUnderlined = 0x1000,
  kCutFromWord = 0x2000,
  kOutsideRowBand = 0x4000,
  kRunPassesAgain = 0x8000,
};

// What verification saw in a word's reading.
enum VerificationFlag : uint16_t {
  kNotReadable = 0x1,  // a letter has no reading
  kReadByLetters = 0x2,
  kMixedCase = 0x4,
  kOtherReading = 0x8,  // a different word fits nearly as well
  kCodeNumber = 0x10,   // of capitals and digits alone
  kClassRefused = 0x20,
  kLostCapital = 0x40,
  kLettersAndDigits = 0x80,
  kHasRaisedLetters = 0x100,
  kMustBeInLexicon = 0x200,
  kMixedSlant = 0x400,
  kHasStrokeLetter = 0x8000,
};

// How a line is set. With a fixed pitch, letters keep their distances from centre to centre rather
// than their gaps.
enum LineClass : int32_t {
  kProportionalLine = 0,
  kFixedPitchLine = 1,
  kUndecidedLine = 2,
  // From the second run on, one of these stands in their place.
  kOrdinaryLine = 10,
  kLineOfSingleLetters = 11,
};

// Gaps run from a right edge to the next left one; width and height are measured without the + 1.
struct LineSpacing {
  int32_t letter_gap = 0;
  int32_t word_gap = 0;  // the smallest gap between two words
  int32_t wide_word_gap = 0;
  int32_t word_gap_floor = 0;
  int32_t letter_width = 0;
  int32_t letter_height = 0;
  int32_t line_class = kProportionalLine;
  bool is_typed = false;  // each character takes a place, and a free one is a blank
};

struct WordChunk {
  Rect box = kUnknownBox;
  WordChunk* next = nullptr;
  WordChunk* previous = nullptr;
  WordChunk* queue_next = nullptr;
  WordChunk* queue_previous = nullptr;
  TextLineRec* line = nullptr;
  Blob* blobs = nullptr;
  Letter* letters = nullptr;
  uint32_t flags = 0;  // WordFlag
  uint16_t marks = 0;  // WordMark and BlobFlag
  uint16_t zone_id = 0;
  uint16_t font_id = 0;
  uint16_t confidence = 0;     // the lowest of its letters, 0 when not computed
  uint32_t template_mark = 0;  // how many templates must be learnt before the next run of passes
  uint16_t retry_line = 0;     // 0 unset, 65535 used
  int16_t sequence = 0;
  uint8_t state = 0;  // WordState of the pass runner
  uint8_t pass_count = 0;
  int32_t baseline_row = 0;  // 0 or less: not set
  int8_t serif = 0;          // 1 yes, -1 no
  int8_t italic = 0;
  int32_t verification_class = 0;
  uint16_t verification_flags = 0;
  uint64_t verification_signature = 0;
  std::optional<LineSpacing> own_spacing;  // of a word in another type than its line's
  TypedPlaces places;                      // of a typewritten word
  std::optional<double> blank_behind;      // columns of white beyond what letters have between them
};

struct TextLineRec {
  Rect box = kUnknownBox;
  TextLineRec* next = nullptr;
  TextLineRec* previous = nullptr;
  Estimate* estimate = nullptr;  // null until computed
  WordChunk* first_word = nullptr;
  WordChunk* last_word = nullptr;
  LineSpacing spacing;
  LineReferences references;  // of the line that the words were built from
  uint16_t ink_density = 0;   // ink pixels in 10,000; 0 when not measured
  bool light_ink = false;
  bool has_voted = false;
  uint16_t serif_votes = 0;
  uint16_t sans_serif_votes = 0;
};

// Where a box of the word stands on the page. Its line may be read as if it ran level.
inline Rect BoxOnPage(const WordChunk& word, const Rect& box) {
  return word.line != nullptr ? word.line->references.level.OnPage(box) : box;
}

// How the letters around the word's are spaced. It must belong to a line.
inline const LineSpacing& SpacingOf(const WordChunk& word) {
  return word.own_spacing ? *word.own_spacing : word.line->spacing;
}

// That of the word's own type, which may be much larger or smaller than the line's; 0 where it
// isn't known.
inline int32_t XHeightOf(const WordChunk& word) {
  if (word.line == nullptr) return 0;
  const int32_t x_height = word.line->references.x_height;
  const int32_t of_line = word.line->spacing.letter_height;
  const int32_t own = SpacingOf(word).letter_height;
  const bool is_one_size = 2 * std::min(own, of_line) > std::max(own, of_line);
  return is_one_size || own <= 0 || of_line <= 0 ? x_height : x_height * own / of_line;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_WORD_H_
