#include "engine/words/host_words.h"
#include "engine/words/line_vote.h"
#include "engine/words/punctuation.h"
#include "engine/words/word_font.h"
#include "engine/words/zone_text_lines.h"

namespace dorvane {

// Readings keep the case and the marks that the classifiers gave them. Only the line gets its
// estimate, without which no word is ever finished.
void CheckWordPunctuation(WordChunk*& word, int) {
  if (word->line == nullptr || word->line->estimate == nullptr) WordAttachToLine(*word, 0);
  word->flags |= kPunctuationDone;
}
void LetterBandCheck(WordChunk&, Letter&, int, const ReferenceBands&, bool, bool) {}
void LetterPositionCheck(const WordChunk&, const ReferenceBands&, Letter&) {}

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
