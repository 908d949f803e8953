// Which words are printed in bold. Fonts are told word by word while a page is read, from few
// letters: a bold name within a sentence goes with the text around it, or takes a neighbour along.
// Once all is read, each letter can be compared with its like.
#ifndef DORVANE_ENGINE_DOCUMENT_WORD_WEIGHTS_H_
#define DORVANE_ENGINE_DOCUMENT_WORD_WEIGHTS_H_

#include "engine/document/page_document.h"

namespace dorvane {

enum class Weight : int8_t { kUnknown, kRegular, kBold };

struct WeighedWord {
  int32_t first = 0;  // position in the zone
  Weight weight = Weight::kUnknown;
};

// The words of all lines of a zone, in their order. Those stay unknown that have no like on the
// page, as in headlines, and whole paragraphs that are darker than others.
using ZoneWeights = EngineVector<WeighedWord>;

// For each zone of the page. Needs its image; without one all is unknown.
EngineVector<ZoneWeights> WeighWords(const DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_WORD_WEIGHTS_H_
