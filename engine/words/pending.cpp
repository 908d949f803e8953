#include "engine/words/host_words.h"
#include "engine/words/line_vote.h"
#include "engine/words/word_font.h"

namespace dorvane {

// Pages are taken to be upright.
void LineVotePass(WordChunk*& word, int) {
  word->flags |= kLineVoteDone;
}
void LineVoteReset() {}

// All words have the same font.
void InheritWordFont(WordChunk*& word, int) {
  constexpr uint16_t kPlainFont = 2;
  word->font_id = kPlainFont;
  word->flags |= kFontPassDone;
}
void LineFontPass(WordChunk&) {}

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
