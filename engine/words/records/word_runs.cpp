/*
 * Keeps the words that wait to be read in a doubly linked queue whose links lie in the words
 * themselves. The queue owns none of them, so a word must be unlinked before it's freed.
 */
#include "engine/words/records/word_runs.h"

#include <algorithm>

#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

struct WordQueue {
  WordChunk* first = nullptr;
  WordChunk* last = nullptr;
};
constinit WordQueue g_queue;
const ReadingState g_queue_state(g_queue);

}  // namespace

WordChunk* WordQueueFirst() {
  return g_queue.first;
}

// Null puts the word at the front. The word must not be queued yet, as its old links are
// overwritten.
void WordQueueInsertAfter(WordChunk* after, WordChunk& word) {
  word.queue_previous = after;
  word.queue_next = after != nullptr ? after->queue_next : g_queue.first;
  (after != nullptr ? after->queue_next : g_queue.first) = &word;
  (word.queue_next != nullptr ? word.queue_next->queue_previous : g_queue.last) = &word;
}

void WordQueueAppend(WordChunk& word) {
  WordQueueInsertAfter(g_queue.last, word);
}

// A word that isn't queued has null links and is neither end, so nothing changes.
void WordQueueUnlink(WordChunk& word) {
  if (g_queue.first == &word) g_queue.first = word.queue_next;
  if (g_queue.last == &word) g_queue.last = word.queue_previous;
  if (word.queue_previous != nullptr) word.queue_previous->queue_next = word.queue_next;
  if (word.queue_next != nullptr) word.queue_next->queue_previous = word.queue_previous;
  word.queue_next = nullptr;
  word.queue_previous = nullptr;
}

bool WordQueueHasWordAbove(int zone, int32_t row) {
  for (const WordChunk* word = g_queue.first; word != nullptr; word = word->queue_next) {
    if (word->zone_id == zone && word->box.top < row) return true;
  }
  return false;
}

// Zones without a waiting word keep INT32_MAX. The zone number is the index and must fit the
// array.
QueueTops WordQueueTops() {
  QueueTops tops;
  tops.fill(INT32_MAX);
  for (const WordChunk* word = g_queue.first; word != nullptr; word = word->queue_next) {
    int32_t& top = tops[word->zone_id];
    top = std::min(top, word->box.top);
  }
  return tops;
}

}  // namespace dorvane
