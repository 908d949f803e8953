// Dust may fill a page with as many shapes as a book has letters, and takes far longer to read:
// every word is tried in all ways. Where the words before were dust, one that looks like them after
// its first reading is no text. What does look like text is read, wherever it stands, and so is
// all of a zone that the host has made.
#ifndef DORVANE_ENGINE_WORDS_ZONE_DUST_H_
#define DORVANE_ENGINE_WORDS_ZONE_DUST_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

class ZoneDust {
 public:
  // Asked with each word of a zone after its first reading.
  bool IsDust(const WordChunk& word);

 private:
  struct Reading {
    bool IsText() const;

    int64_t shapes = 0;
    int64_t confidence = 0;  // of those that may be letters or digits
  };

  int zone_ = 0;
  Reading latest_;  // of the last one or two thousand shapes
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_ZONE_DUST_H_
