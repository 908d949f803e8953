#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/format_records.h"
#include "engine/document/page_document.h"
#include "engine/runtime/pool.h"

namespace dorvane {

// A zone has neither paragraphs nor columns.
void LineBlocksFree(DocZone&) {}
void ZoneFormatAnalysis(DocZone&, const DocZone*) {}
void ZoneBlockAnalysis(DocZone&) {}
void RelationsCommit(DocZone&) {}

// Every paragraph stays as it has grown.
ParagraphPath ParagraphKindSearch(DocZone&) {
  return {};
}
void LineGroupsKeepBestPath(DocZone&, const ParagraphPath&) {}

// Nothing is centred.
bool CenteredWith(const DocLine&, const DocLine&) {
  return false;
}
bool LineGroupIsCentered(const LineGroup&) {
  return false;
}
void CenteredLinesPass(DocZone&) {}
void TableCellAlignment(DocZone&) {}

// Blocks stay.
void LineBlockListRemove(LineBlockList&, size_t) {}

// Tables have nothing in common.
RelationRecord* RelationNew() {
  static constinit Pool<RelationRecord> relations{"relation", kFormatAnalysisLifetime, 20};
  return relations.New();
}
void RelationListFree() {
  LearntFormats().relations.Clear([](RelationRecord* relation) { PoolFree(relation); });
}
RelationRecord* RelationOfTpd(const DocList<RelationRecord>&, const TpdRecord&) {
  return nullptr;
}
void RelationsForgetTpd(const TpdRecord&) {}
RelationRecord* RelationRemoveBlock(LineBlock&) {
  return nullptr;
}
void RelationRebuild(RelationRecord&, bool) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
