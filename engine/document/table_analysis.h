// The first half of the search for tables: blocks of lines with common columns. ZoneBlockAnalysis
// is the second, after the paragraphs have been found.
#ifndef DORVANE_ENGINE_DOCUMENT_TABLE_ANALYSIS_H_
#define DORVANE_ENGINE_DOCUMENT_TABLE_ANALYSIS_H_

#include "engine/document/document_records.h"

namespace dorvane {

void ZoneTableAnalysis(DocZone& zone);  // after TabWhiteClassify

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TABLE_ANALYSIS_H_
