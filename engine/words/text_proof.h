// Whether a zone holds text, told by the first words of a trial as soon as it is beyond doubt.
// Words may wait long for others until they are finished, and are then tried in all ways.
#ifndef DORVANE_ENGINE_WORDS_TEXT_PROOF_H_
#define DORVANE_ENGINE_WORDS_TEXT_PROOF_H_

#include "engine/classify/word.h"

namespace dorvane {

class TextProof {
 public:
  // Whether the word's letters, as they are, settle it: whatever becomes of them, there is text.
  bool IsTextWith(const WordChunk& word) const;

  // A word that doesn't settle it after its first reading counts together with the next ones.
  void Add(const WordChunk& word) { characters_ += CharacterCount(word); }

 private:
  static int CharacterCount(const WordChunk& word);

  int characters_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_TEXT_PROOF_H_
