// The picture of a word that the host is asked about: its ink, the letters in focus more clearly
// than the others, and if wanted a ruler of points beside it.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_IMAGE_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_IMAGE_H_

#include <cstdint>

#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/host_words/host_word_map.h"

namespace dorvane {

struct HostWordImageRequest {
  int32_t rows = 0;  // both 0: as large as on the page
  int32_t columns = 0;
  int32_t frame_style = 0;  // letters out of focus: 0 none, 1 dotted, 2 solid, and the others none
  int32_t range = 0;        // 0: only the letters in focus, unless the others are wanted
  uint16_t ruler = 0;       // above 0: with a ruler at its left
};

// Fills `bits` with the rows of the picture.
void HostWordRenderImage(const WordChunk& word, const HostWordFocus& focus,
                         const HostWordImageRequest& request, EngineVector<uint8_t>& bits);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_IMAGE_H_
