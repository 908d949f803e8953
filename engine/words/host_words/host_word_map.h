// The characters of a word as the host is told of them and corrects them, each with the letter that
// it belongs to. Letters are counted from 1.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_MAP_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_MAP_H_

#include <cstdint>
#include <span>

#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct HostWordEntry {
  bool is_doubtful = false;
  int16_t letter = 0;  // 0: goes on with the one before it
  uint8_t character = 0;
};

// The letters that the host is asked about.
struct HostWordFocus {
  bool Has(int letter) const { return first <= letter && letter <= last; }

  int first = 1;
  int last = INT16_MAX;  // to the end of the word
};

class HostWordMap {
 public:
  // False for a word that is too long to be told. A letter that was not recognised reads as its
  // next guess, if that is good enough.
  bool Build(const WordChunk& word);

  bool IsEmpty() const { return entries_.empty(); }
  int letter_count() const { return letter_count_; }
  std::span<const HostWordEntry> entries() const { return entries_; }
  std::span<HostWordEntry> entries() { return entries_; }

  // Puts the host's characters in the place of those in focus. Without any, these count as
  // confirmed.
  void Answer(const HostWordFocus& focus, std::span<const uint8_t> characters);

  // Letters for which the host has seen one character go together. These answer the number of the
  // first letter of such a group, 0 for none.
  int FirstDoubtful(int from = 1) const;
  int GroupAfter(int letter) const;
  int GroupBefore(int letter) const;
  int GroupEnd(int first) const;  // the last letter of the group that begins there

 private:
  EngineVector<HostWordEntry> entries_;
  int letter_count_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_MAP_H_
