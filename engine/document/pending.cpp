#include "engine/document/format_analysis.h"
#include "engine/document/format_records.h"
#include "engine/document/page_document.h"

namespace dorvane {

// A zone has neither paragraphs nor columns.
void LineBlocksFree(DocZone&) {}
void ZoneFormatAnalysis(DocZone&, const DocZone*) {}
void ZoneBlockAnalysis(DocZone&) {}
void RelationsCommit(DocZone&) {}

// Nothing is centred.
bool LineGroupIsCentered(const LineGroup&) {
  return false;
}

// Tables have nothing in common.
void RelationListFree() {}
RelationRecord* RelationOfTpd(const DocList<RelationRecord>&, const TpdRecord&) {
  return nullptr;
}
void RelationsForgetTpd(const TpdRecord&) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
