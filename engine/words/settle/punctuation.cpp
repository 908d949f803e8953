/*
 * Corrects the readings of a word by where its letters stand between the lines of the print.
 * CheckWordPunctuation first joins a small raised or lowered word to its neighbour, then measures
 * the reference bands of the whole and checks the letters against them. Where a word yields no
 * full set of bands, it gets a partial check, and in the final run also one by the bands of a
 * neighbour. Raised figures, brackets and endings come last, as they build on the readings that
 * are left. The word's flags carry the outcome to later runs.
 */
#include "engine/words/settle/punctuation.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/building/word_building.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/band_check.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/reference_bands.h"
#include "engine/words/records/word_records.h"
#include "engine/words/settle/bracket_pairs.h"
#include "engine/words/settle/marks_by_place.h"
#include "engine/words/settle/ordinals.h"
#include "engine/words/settle/yeru.h"

namespace dorvane {
namespace {

// --- Raised and lowered marks that stand apart ---

// Every letter may be printed raised or lowered, and one of them is a letter or a digit.
bool MayBeMarkWord(const WordChunk& word) {
  if ((word.marks & (kLeaderWord | kCutFromWord)) != 0) return false;
  uint32_t all = 0;
  // One fitting guess is enough for a letter, however low it ranks. A letter without guesses
  // doesn't rule the word out, but can't be the letter or digit that it needs.
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    uint32_t classes = 0;
    for (const Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
      classes |= CharClassGet(static_cast<uint8_t>(guess->text[0]), UINT32_MAX);
    }
    if (classes != 0 && (classes & kRaisedOrLowered) == 0) return false;
    all |= classes;
  }
  return (all & kLetterOrDigit) != 0;
}

// Beside a lone J or Q, whose foot looks like the baseline, any letter seems to be raised.
bool StandsOnBaseline(const WordChunk& word) {
  const LineReferences& line = word.line->references;
  // An eighth of the word's height is allowed either way: 3 rows for a height of 24.
  return line.is_known && 8 * std::abs(word.box.bottom - line.baseline) <= word.box.Height();
}

// Old-style figures reach below the line by their form: "paid 50". Lowered ones are smaller.
bool IsHangingFigure(const WordChunk& word) {
  // Full size begins at five sixths of the rows from the line's top to its baseline: with these at
  // 81 and 110, that's 25 of 30 rows.
  const LineReferences& line = word.line->references;
  return FirstReadingIs(word.letters, kDigit) && line.is_known && word.box.bottom > line.baseline &&
         6 * word.box.Height() >= 5 * (line.baseline - line.top + 1);
}

// Whether the word stands high or low enough beside the neighbour to be its mark. With a height of
// 16, a mean line at 90 and a baseline at 110, a word from 80 to 96 is raised: its foot is 14 rows
// up, where more than 4 are needed, and its top is above the mean line.
bool IsMarkOf(const WordChunk& word, int32_t height, const WordChunk& neighbour) {
  const WordLines lines = WordLineEstimate(neighbour);
  if (!lines.is_known) return false;
  // Lowers all the limits below, so a further mark joins more easily: a height of 16 counts as 12.
  if ((neighbour.marks & kHasJoinedMark) != 0) height -= height >> 2;
  const int32_t top = word.box.top, bottom = word.box.bottom;
  const int32_t quarter = height >> 2;
  const bool is_raised = lines.baseline - bottom > quarter && lines.mean_line > top;
  // A word without letters like x leaves its mean line open, so a lowered mark has to hang low,
  // too: the next word of small letters may end a pixel below the baseline.
  const bool is_lowered =
      top - lines.mean_line > quarter && bottom - lines.baseline > (height >> 3);
  // Twice the distance between the two middles, which saves halving. In the example above it's 24,
  // and 6 would do.
  const int32_t twice_off = std::abs(lines.mean_line + lines.baseline - (top + bottom));
  return (is_raised || is_lowered) && twice_off >= (height >> 3) + quarter;
}

// The mark's record is the one that lives on, even when the neighbour stands before it: "metres"
// and a raised 2 end up as "metres2" in the word of the 2.
void JoinMark(WordChunk& word, WordChunk* neighbour) {
  // A finished word has no ink any more that its letters could be cut from again.
  if (neighbour->blobs == nullptr) word.flags |= kSkipRecognition;
  word.flags |= neighbour->flags & kSkipRecognition;
  WordJoinNext(word, neighbour);
  word.marks |= kHasJoinedMark;
}

void MarkWordJoin(WordChunk& word) {
  if (word.line == nullptr || !MayBeMarkWord(word) || StandsOnBaseline(word) ||
      IsHangingFigure(word)) {
    return;
  }
  const int32_t width = SpacingOf(word).letter_width;
  // For a letter width of 20 this is 13 columns. Towards the next word the gap must also be
  // narrower than a blank, so a word_gap of 9 leaves 8.
  const int32_t widest_gap = width / 2 + width / 8 + 1;
  const int32_t height = word.box.Down();
  WordChunk* previous = word.previous;
  if (previous != nullptr && !IsHostsWord(*previous) && (previous->flags & kSpecialOrJoined) == 0 &&
      word.box.left - previous->box.right <= widest_gap && IsMarkOf(word, height, *previous)) {
    JoinMark(word, previous);
  }
  // A note begins with its number and a blank.
  const int32_t widest_before = std::min(widest_gap, SpacingOf(word).word_gap - 1);
  WordChunk* next = word.next;
  if (next != nullptr && !IsHostsWord(*next) && next->box.left - word.box.right <= widest_before &&
      IsMarkOf(word, height, *next)) {
    JoinMark(word, next);
  }
}

// --- Large initials ---

// An initial over several lines is a capital, whatever its neighbours look like.
void KeepCapitals(WordChunk& word) {
  const int32_t height = word.box.Height();
  const auto is_capital = [](const Guess& guess) {
    return guess.IsSingleChar() && CharClassTest(guess.FirstCode(), kCapital);
  };
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Only letters higher than about three quarters of the word count, so more than 30 rows of 40.
    if (letter->box.bottom - letter->box.top + 1 <= height - height / 4) continue;
    const Guess* guess = letter->guesses;
    while (guess != nullptr && !is_capital(*guess)) guess = guess->next;
    // Without a capital among its guesses, the letter keeps them all.
    if (guess == nullptr) continue;
    Guess* cursor = nullptr;
    // Readings of several characters stay. The first tall letter with a capital ends the search,
    // and those behind it aren't touched.
    while (const Guess* other = LetterNextGuess(*letter, cursor)) {
      if (other->IsSingleChar() && !is_capital(*other)) LetterRemoveGuess(*letter, cursor);
    }
    return;
  }
}

// --- Bands ---

std::string FirstReadings(const WordChunk& word) {
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    text += letter->Text();
  }
  return text;
}

// Checks all letters against the bands and marks the word as done. The match with the lexicon
// holds for one reading only, so if the check changes the first readings, the match and its
// verification class are taken back.
void WordBandCheck(WordChunk& word, int floor, const ReferenceBands& bands) {
  word.flags |= kPunctuationDone;
  if (word.letters == nullptr) return;
  const bool is_matched = (word.flags & kMatchedLexicon) != 0;
  const std::string reading = is_matched ? FirstReadings(word) : std::string();
  const int32_t width = word.line != nullptr ? SpacingOf(word).letter_width : word.box.Height();
  const bool is_close =
      word.previous != nullptr && word.box.left - word.previous->box.right < width + width / 4;
  // True only after a lookup that found nothing; a word that wasn't looked up yet is not
  // unmatched.
  const bool is_unmatched = (word.flags & (kMatchedLexicon | kWordVerified)) == kWordVerified;
  LetterBandCheck(word, *word.letters, floor, bands, is_close, is_unmatched);
  if (!is_matched || FirstReadings(word) == reading) return;
  word.flags &= ~(kMatchedLexicon | kFitsPattern);
  word.verification_class = 0;
}

void CheckByNeighbour(WordChunk& word, int floor) {
  ReferenceBands bands;
  const WordChunk* donor = NeighbourReferenceBands(word, bands);
  if (donor == nullptr) {
    word.flags |= kPunctuationDone;
    return;
  }
  // Lines may slope between the two words, so the limits widen by a row for every 200 columns: 500
  // columns apart gives 2 rows. The tolerance more than doubles, from 4 to 9.
  const int32_t doubt = std::abs(word.box.MiddleX() - donor->box.MiddleX()) / 200;
  for (RefBand* band : {&bands.cap, &bands.x, &bands.base, &bands.descender}) {
    band->lower_limit -= doubt;
    band->upper_limit += doubt;
    band->tolerance = band->tolerance / 4 + 2 * band->tolerance;
  }
  WordBandCheck(word, floor, bands);
}

// A full stop that is too large for one, in a word by itself.
void MakeBullet(WordChunk& word) {
  const Letter* letter = word.letters;
  if ((word.marks & kLeaderWord) != 0 || letter == nullptr || letter->next != nullptr ||
      letter->guesses == nullptr || word.previous == nullptr || word.next == nullptr) {
    return;
  }
  Guess& guess = *letter->guesses;
  if (!guess.IsSingleChar() || (guess.FirstCode() != '.' && guess.FirstCode() != kBulletMark))
    return;
  const int32_t height = word.box.Height();
  const int32_t least = CurrentResolution().min_char_height;
  // Both neighbours must be clearly higher than the dot, but not of a much larger print: for a dot
  // of 12 rows, from 19 to 35.
  const auto is_text = [height](const WordChunk& neighbour) {
    const int32_t other = neighbour.box.Height();
    return height + height / 2 < other && other < 3 * height;
  };
  if (height <= least / 4 + least / 2 || !is_text(*word.previous) || !is_text(*word.next)) return;
  if (!GuessChangeText(guess, CodeText(kBulletMark))) return;
  word.flags |= kWordFinished | kMatchedLexicon;
}

}  // namespace

// Joining has to come before the bands are measured, since it changes which letters the word has.
void CheckWordPunctuation(WordChunk*& ref, RunMode mode) {
  constexpr std::array<int, 3> kFloors = {120, 100, kLastBandFloor};
  WordChunk& word = *ref;
  // The run mode is an index here, so its values have to be 0 to 2 in the order of the floors.
  const int floor = kFloors[static_cast<size_t>(mode)];
  if (word.line == nullptr || word.line->estimate == nullptr) WordAttachToLine(word, 0);
  if ((word.flags & kSpecialOrJoined) != 0) {
    word.flags |= kPunctuationDone;
    KeepCapitals(word);
    return;
  }
  MarkWordJoin(word);
  JoinYeru(word);

  ReferenceBands bands;
  const bool is_found = WordReferenceBands(word, BandsFor::kWordItself, bands);
  const bool is_settled = (word.flags & kMatchedLexicon) != 0 && word.verification_flags == 0;
  // The baseline is kept even if the other bands weren't found.
  if (bands.base.count > 0) word.baseline_row = bands.base.value;
  TellMarksByPlace(word, bands);
  if ((word.flags & (kMatchedLexicon | kPunctuationDone)) == 0) ReadStrokesWithDots(word, bands);
  if (is_found) {
    WordBandCheck(word, floor, bands);
  } else if (is_settled) {
    word.flags |= kPunctuationDone;
  } else {
    WordPartialBandCheck(word, floor, bands);
    MakeBullet(word);
    if (mode == kFinalRun) CheckByNeighbour(word, floor);
  }
  MakeRaisedFigures(word);
  MakeRaisedBrackets(word);
  // Needs the figures settled, as the last two choose the ending: 21 takes "st", but 11 takes
  // "th".
  ReadRaisedEnding(word);
}

}  // namespace dorvane
