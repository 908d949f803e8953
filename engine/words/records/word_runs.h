// The runs that a word goes through until it is finished, and the queue of the words that wait for
// their next one (waiting_words.h).
#ifndef DORVANE_ENGINE_WORDS_RECORDS_WORD_RUNS_H_
#define DORVANE_ENGINE_WORDS_RECORDS_WORD_RUNS_H_

#include <array>
#include <cstdint>

#include "engine/classify/word.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

// What a queued word waits for (WordChunk::state).
enum WordState : uint8_t {
  kReady = 0,
  kWaitingForMore = 1,   // templates or lines
  kWaitingForLines = 2,  // below its own
  kWaitingForEnd = 3,    // of the input
  kLastRun = 4,          // finished after the next run
};

WordChunk* WordQueueFirst();
inline bool WordQueueIsEmpty() {
  return WordQueueFirst() == nullptr;
}
void WordQueueAppend(WordChunk& word);
void WordQueueInsertAfter(WordChunk* after, WordChunk& word);  // null: at the head
void WordQueueUnlink(WordChunk& word);

// Whether a word of the zone that begins above `row` is waiting.
bool WordQueueHasWordAbove(int zone, int32_t row);

// The uppermost row of the waiting words of each zone, for those who ask about many zones. Zones
// without any have the last row there is.
using QueueTops = std::array<int32_t, kLastZone + 1>;
QueueTops WordQueueTops();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RECORDS_WORD_RUNS_H_
