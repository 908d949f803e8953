// Dust may fill a page with as many shapes as a book has letters, and takes far longer to read:
// every word is tried in all ways. Where much dust came before, a word is no text if after its
// first reading its line still looks like dust. A line that looks like text is read, wherever it
// stands, and so is all of a zone that the host has made.
#ifndef DORVANE_ENGINE_WORDS_RUN_ZONE_DUST_H_
#define DORVANE_ENGINE_WORDS_RUN_ZONE_DUST_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

class ZoneDust {
 public:
  // Asked with each word of a zone after its first reading.
  bool IsDust(const WordChunk& word);

 private:
  struct Reading {
    void Add(const Reading& other) {
      shapes += other.shapes;
      confidence += other.confidence;
    }
    bool IsText() const;

    int64_t shapes = 0;
    int64_t confidence = 0;  // of those that may be letters or digits
  };

  int zone_ = 0;
  int line_number_ = 0;
  Reading latest_;  // of the last one or two thousand shapes
  Reading line_;    // of the line up to the word
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_ZONE_DUST_H_
