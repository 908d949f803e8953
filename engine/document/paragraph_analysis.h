// Where the paragraphs of a zone begin and end. After each line a vote decides whether the next one
// goes on with the paragraph; where it is uncertain, both readings stay open until a search finds
// the best way through the zone.
#ifndef DORVANE_ENGINE_DOCUMENT_PARAGRAPH_ANALYSIS_H_
#define DORVANE_ENGINE_DOCUMENT_PARAGRAPH_ANALYSIS_H_

#include <cstdint>

#include "engine/document/format_records.h"
#include "engine/document/paragraph_votes.h"

namespace dorvane {

void ParagraphGroupsBuild(DocZone& zone);

// Justification, the search, first tabs and labels. The paragraph before the zone may run on.
void ParagraphKinds(DocZone& zone, const DocZone* previous);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PARAGRAPH_ANALYSIS_H_
