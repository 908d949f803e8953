// The picture of a word that the host is asked about: its ink, the letters in focus more clearly
// than the others, and if wanted a ruler of points beside it.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORD_IMAGE_H_
#define DORVANE_ENGINE_WORDS_HOST_WORD_IMAGE_H_

#include "engine/words/host_word_request.h"

namespace dorvane {

// Fills `bits` with the rows of the picture.
void HostWordRenderImage(const WordChunk& word, const HostWordFocus& focus,
                         const HostWordImageRequest& request, EngineVector<uint8_t>& bits);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORD_IMAGE_H_
