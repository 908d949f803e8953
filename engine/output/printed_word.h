// Words that recognition is not sure of can be shown as they are printed.
#ifndef DORVANE_ENGINE_OUTPUT_PRINTED_WORD_H_
#define DORVANE_ENGINE_OUTPUT_PRINTED_WORD_H_

#include <cstdint>
#include <optional>

#include "engine/output/text_runs.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct PrintedWord {
  Rect box;  // in the page's image
  // Where its lower left corner goes, in tenths of a millimetre.
  int32_t left = 0;
  int32_t bottom = 0;
};

// None when the page has no image, or shows nothing at that place.
std::optional<PrintedWord> PrintedWordOf(const TextRun& run);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PRINTED_WORD_H_
