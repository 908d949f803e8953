#include "engine/words/zone_dust.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {

// Most dust reads as full stops, commas and dashes, and little of the rest like any letter. Even of
// a badly worn text, the average is twice what is asked for.
bool ZoneDust::IsDust(const WordChunk& word) {
  constexpr int64_t kEnough = 1000, kLeastConfidence = 150;
  if (word.zone_id != zone_) *this = {};
  zone_ = word.zone_id;
  if ((word.marks & kLeaderWord) != 0) return false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++shapes_;
    const Guess* guess = letter->guesses;
    if (guess != nullptr && CharClassTest(guess->FirstCode(), kLetterOrDigit)) {
      confidence_ += guess->confidence;
    }
  }
  return shapes_ >= kEnough && confidence_ < kLeastConfidence * shapes_;
}

}  // namespace dorvane
