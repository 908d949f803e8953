// Dust may fill a page with as many shapes as a book has letters, and takes far longer to read:
// every word is tried in all ways. The first words of a zone tell whether it is text.
#ifndef DORVANE_ENGINE_WORDS_ZONE_DUST_H_
#define DORVANE_ENGINE_WORDS_ZONE_DUST_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

class ZoneDust {
 public:
  // Asked with each word of a zone after its first reading. True: the zone holds no text.
  bool IsDust(const WordChunk& word);

 private:
  int zone_ = 0;
  int64_t shapes_ = 0;
  int64_t confidence_ = 0;  // of those that may be letters or digits
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_ZONE_DUST_H_
