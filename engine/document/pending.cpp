#include "engine/document/format_analysis.h"
#include "engine/document/format_records.h"
#include "engine/document/page_document.h"

namespace dorvane {

// A zone has neither paragraphs nor columns.
void ZoneFormatAnalysis(DocZone&, const DocZone*) {}
void ZoneBlockAnalysis(DocZone&) {}

// Every paragraph stays as it has grown.
ParagraphPath ParagraphKindSearch(DocZone&) {
  return {};
}
void LineGroupsKeepBestPath(DocZone&, const ParagraphPath&) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
