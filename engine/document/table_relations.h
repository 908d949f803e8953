// Finds the tables that share one layout of columns, within a zone and across pages.
#ifndef DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_
#define DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_

#include <cstdint>

#include "engine/document/format_records.h"

namespace dorvane {

void RelationsCluster(LineBlockList& list);
RelationRecord* RelationForBlock(LineBlock& block);  // one that the block shares, or would fit into
TpdRecord* RelationMatchPermanent(LineBlockList& list, TpdRecord& table);

void RelationReplaceTpd(RelationRecord& relation, TpdRecord* old_table, TpdRecord* new_table);
RelationRecord* RelationRemoveBlock(LineBlock& block);  // null when that was its last one
void RelationRebuild(RelationRecord& relation, bool keep);

// At the end of a zone's analysis.
void RelationsCommit(DocZone& zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_
