// Whether a zone holds text, told by the first words of a trial as soon as it is beyond doubt.
// Words may wait long for others until they are finished, and are then tried in all ways.
#ifndef DORVANE_ENGINE_WORDS_TEXT_PROOF_H_
#define DORVANE_ENGINE_WORDS_TEXT_PROOF_H_

#include "engine/classify/word.h"

namespace dorvane {

class TextProof {
 public:
  // Asked with each word after its first reading. True: whatever becomes of it, there is text.
  bool IsTextWith(const WordChunk& word);

 private:
  int characters_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_TEXT_PROOF_H_
