// The gaps between the letters of a word and to its neighbours, and how wide they may be: where the
// letters are known, they tell more than the blobs did when the line was cut into words.
//
// Gaps run from a right edge to the next left one. Widths are those of boxes, in pixels.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_LETTER_GAPS_H_
#define DORVANE_ENGINE_WORDS_MEASURE_LETTER_GAPS_H_

#include <array>
#include <optional>

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// At least half of its letters lean to the right.
bool WordIsItalic(const WordChunk& word);

// More than half of its letters are figures or marks of numbers.
bool IsMostlyNumber(const WordChunk& word);

// Whether the letter on the left hides a part of the white behind it, as T does in "To".
bool HangsOver(const Letter& left, const Letter& right);

// The white between neighbouring letters, without what slanted and overhanging letters take of it.
struct LetterGapTable {
  static constexpr int kMostLetters = 120;  // those behind are left out
  static constexpr int kNoPreviousWord = -10'001;
  static constexpr int kNoNextWord = -10'000;

  int ToPreviousWord() const { return gaps[0]; }
  int ToNextWord() const { return gaps[static_cast<size_t>(letters)]; }

  int letters = 0;
  std::array<int, kMostLetters + 1> gaps{};  // gaps[i] lies before letter i; the last one is behind
};
LetterGapTable LetterGapTableOf(const WordChunk& word);

// --- Where a word may be cut ---

int SplitGapThreshold(const WordChunk& word);

// --- Where two words may be one ---

struct GapLimits {
  int tight = 0;               // words so near are joined without a lexicon's word
  int join = 0;                // the widest ordinary gap within a word
  int outer = 0;               // between the marks of a leader
  bool attaches_left = false;  // a closing mark that stands apart from its word
  bool attaches_right = false;
};
GapLimits GapLimitsOf(const WordChunk& word);

// Whether the word reads as a mark that ends a word, and stands `gap` away from the next.
bool WordEndMarkTest(const WordChunk& word, int gap, int letter_gap);

// "1.2 l", "21": a stroke by itself behind a number is its last 1 or a unit. An l stands behind a
// blank, farther away than the next figure, and is higher in many types.
bool IsUnitBehind(const WordChunk& number, const WordChunk& word);

// Whether neighbouring words stand as near as parts of one number; nothing unless they are read as
// such. A 1 may leave much of its place free, so that the gap alone doesn't tell.
std::optional<bool> StandInOneNumber(const WordChunk& left, const WordChunk& right);

// The spacing of a word of single characters.
struct SpacingStats {
  int ordinary_width = 0;  // mean widths of characters by their usual width
  int wide_width = 0;
  bool is_monospaced = false;
  int mean_gap = 1;
  int largest_gap = 1;
  int left = 0;  // of the cell that its first letter stands in
  int right = 0;
};

// False when the word's letters are no measure.
bool LetterSpacingStats(const WordChunk& word, SpacingStats& stats);

// Sides on which the word stands apart by its own spacing.
struct WideSides {
  bool left = false;
  bool right = false;
};
WideSides WordGapSides(const WordChunk& word, const SpacingStats& stats);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_LETTER_GAPS_H_
