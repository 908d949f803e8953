// Format analysis: paragraphs, lists, columns and tables within the lines of a zone.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_

#include "engine/document/format_records.h"

namespace dorvane {

// Finds the paragraphs of a zone. The last one of the zone analysed before may run on into it; null
// for the first zone.
void ZoneFormatAnalysis(DocZone& zone, const DocZone* previous);

void ZoneBlockAnalysis(DocZone& zone);  // columns and tables
void RelationsCommit(DocZone& zone);    // what its tables have in common with those before

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_
