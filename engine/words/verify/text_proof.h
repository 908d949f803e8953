// Whether a zone holds text, told by the first words of a trial as soon as it is beyond doubt.
// Words may wait long for others until they are finished, and are then tried in all ways.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_TEXT_PROOF_H_
#define DORVANE_ENGINE_WORDS_VERIFY_TEXT_PROOF_H_

#include "engine/classify/word.h"

namespace dorvane {

// The run only asks whether there is text: StatusWord::kItemsRead tells it as soon as it's certain.
void SeekText();
bool SeeksText();

// In such a run: whether the word need not be read any better. Whatever becomes of its letters,
// there is text.
bool HasSoughtText(const WordChunk& word);

// A word that doesn't settle it after its first reading counts together with the next ones.
void TextProofAdd(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_TEXT_PROOF_H_
