#include "engine/words/run/zone_dust.h"

#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/building/word_building.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

// Most dust reads as full stops, commas and dashes, and little of the rest like any letter. Even of
// a badly worn text, the average is twice what is asked for.
bool ZoneDust::Reading::IsText() const {
  constexpr int64_t kLeastConfidence = 150;
  return confidence >= kLeastConfidence * shapes;
}

bool ZoneDust::IsDust(const WordChunk& word) {
  constexpr int64_t kEnough = 1000;
  if (word.zone_id != zone_) *this = {};
  zone_ = word.zone_id;
  if ((word.marks & kLeaderWord) != 0 || ZoneIsOfHost(zone_)) return false;
  Reading own;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++own.shapes;
    const Guess* guess = letter->guesses;
    if (guess != nullptr && CharClassTest(guess->FirstCode(), kLetterOrDigit)) {
      own.confidence += guess->confidence;
    }
  }
  if (latest_.shapes >= 2 * kEnough) latest_ = {latest_.shapes / 2, latest_.confidence / 2};
  if (std::exchange(line_number_, PreparedLineCount()) != PreparedLineCount()) line_ = {};
  latest_.Add(own);
  line_.Add(own);
  return latest_.shapes >= kEnough && !latest_.IsText() && !line_.IsText();
}

}  // namespace dorvane
