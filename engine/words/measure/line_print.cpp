#include "engine/words/measure/line_print.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "engine/classify/character_properties.h"
#include "engine/classify/letter.h"
#include "engine/lines/blob.h"
#include "engine/lines/tick_shape.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

// Of the line's other words. None where most letters are in doubt: everything may be dirt there.
EngineVector<Rect> WellReadLetters(const WordChunk& word) {
  constexpr int kFairReading = 400;
  EngineVector<Rect> letters;
  size_t count = 0;
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    if (other == &word) continue;
    for (const Letter* letter = other->letters; letter != nullptr; letter = letter->next) {
      ++count;
      if (FirstReadingIs(letter, kLetterOrDigit) && LetterTopConfidence(letter) >= kFairReading) {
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
  return 3 * box.Width() >= box.Height() && !BlobIsSolid(blob) && !BlobIsTick(blob);
}

}  // namespace

bool IsPrint(const WordChunk& word) {
  constexpr int kFewestFellows = 3;
  constexpr int32_t kReach = 20;  // heights
  const EngineVector<Rect> letters = WellReadLetters(word);
  const auto stands_in_row = [&letters](const Rect& piece) {
    return std::ranges::count_if(letters, [&piece](const Rect& letter) {
             const int32_t height = letter.Height();
             const int32_t gap = std::max(letter.left - piece.right, piece.left - letter.right);
             return gap < kReach * height && StandAlike(piece, letter, height / 4);
           }) >= kFewestFellows;
  };
  int64_t ink = 0, of_letters = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    ink += blob->pixel_count;
    if (MayBeLetter(*blob) && stands_in_row(blob->box)) of_letters += blob->pixel_count;
  }
  return 2 * of_letters > ink;
}

}  // namespace dorvane
