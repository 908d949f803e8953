// Whether a word starts a sentence, which capitals and many look-alikes depend on.
#ifndef DORVANE_ENGINE_WORDS_RECORDS_SENTENCE_START_H_
#define DORVANE_ENGINE_WORDS_RECORDS_SENTENCE_START_H_

#include "engine/classify/word.h"

namespace dorvane {

// By the words before it, if need be those of the last finished line.
bool StartsSentence(const WordChunk& word);

// The next line may go on with the sentence, when this one is gone already.
void NoteFinishedLine(const TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RECORDS_SENTENCE_START_H_
