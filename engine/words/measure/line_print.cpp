#include "engine/words/measure/line_print.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "engine/classify/character_properties.h"
#include "engine/classify/letter.h"
#include "engine/lines/blob.h"
#include "engine/lines/tick_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Worn as it may be, a word that the lexicons know is text.
bool IsKnownText(const WordChunk& word) {
  constexpr int kLongWord = 3;
  return (word.flags & (kMatchedLexicon | kFitsPattern)) != 0 && WordLetterCount(word) >= kLongWord;
}

// Of the line's other words. None where most letters are in doubt: everything may be dirt there.
EngineVector<Rect> WellReadLetters(const WordChunk& word) {
  constexpr int kFairReading = 250;
  EngineVector<Rect> letters;
  size_t count = 0;
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    if (other == &word) continue;
    const int least = IsKnownText(*other) ? 0 : kFairReading;
    for (const Letter* letter = other->letters; letter != nullptr; letter = letter->next) {
      ++count;
      if (FirstReadingIs(letter, kLetterOrDigit) && LetterTopConfidence(letter) >= least) {
        letters.push_back(letter->box);
      }
    }
  }
  if (2 * letters.size() < count) letters.clear();
  return letters;
}

// Bars, dashes and discs are the signs of a drawing or what is left of a rule.
bool MayBeLetter(const Blob& blob) {
  const Rect& box = blob.box;
  return 4 * box.Width() >= box.Height() && !BlobIsSolid(blob) && !BlobIsTick(blob);
}

// A piece of a broken letter may end higher up.
bool StandsBeside(const Rect& piece, const Rect& letter) {
  constexpr int32_t kReach = 20;  // heights
  const int32_t height = letter.Height();
  const int32_t gap = std::max(letter.left - piece.right, piece.left - letter.right);
  return gap < kReach * height && 5 * std::abs(piece.bottom - letter.bottom) <= height &&
         2 * piece.Height() >= height && 2 * piece.Height() <= 3 * height;
}

}  // namespace

bool IsPrint(const WordChunk& word) {
  constexpr int kFewestFellows = 3, kFewestLetters = 4;
  const EngineVector<Rect> fellows = WellReadLetters(word);
  const auto stands_in_row = [&fellows](const Rect& piece) {
    const auto is_beside = [&piece](const Rect& letter) { return StandsBeside(piece, letter); };
    return std::ranges::count_if(fellows, is_beside) >= kFewestFellows;
  };
  int64_t ink = 0, of_letters = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    ink += blob->pixel_count;
    if (MayBeLetter(*blob) && stands_in_row(blob->box)) of_letters += blob->pixel_count;
  }
  if (2 * of_letters > ink) return true;
  // The letters of dots and short strokes, as some receipts have, may have come apart.
  int letters_in_row = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    letters_in_row += stands_in_row(letter->box);
  }
  return letters_in_row >= kFewestLetters && 2 * letters_in_row > WordLetterCount(word);
}

}  // namespace dorvane
