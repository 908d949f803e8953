// Gives the letters of a word the readings that the host has answered.
//
// Where the host sees one character, the engine may have several letters, and the other way round.
// So the map's characters are aligned with the letters, and letters that share a character become
// one.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_ANSWER_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_ANSWER_H_

#include "engine/words/host_words/host_word_request.h"

namespace dorvane {

// False when the two can't be aligned; the word stays as it is then.
bool HostWordApplyReply(WordChunk& word, HostWordMap& map, HostWordCode answer);

// Nothing is learnt from letters without their blobs.
void HostWordDropCombs(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_ANSWER_H_
