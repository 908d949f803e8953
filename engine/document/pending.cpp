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

// Nothing is centred.
bool CenteredLine(const DocLine&) {
  return false;
}
bool CenteredWith(const DocLine&, const DocLine&) {
  return false;
}
bool LineGroupIsCentered(const LineGroup&) {
  return false;
}
void CenteredLinesPass(DocZone&) {}
void TableCellAlignment(DocZone&) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
