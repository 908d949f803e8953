#include "engine/words/host_words.h"

namespace dorvane {

// The host is not asked.
int HostWordOffer(WordChunk*&) {
  return -1;
}
void HostWordExchangeRun() {}
WordChunk* HostWordPendingWord() {
  return nullptr;
}
WordChunk* HostWordCollect() {
  return nullptr;
}
void HostWordRelease(bool) {}

}  // namespace dorvane
