// RelationRecord: tables that share one layout of columns, within a zone and across pages.
#ifndef DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_
#define DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_

#include <cstdint>

#include "engine/document/format_records.h"

namespace dorvane {

struct RelationRecord {
  static constexpr size_t kMostTables = 400;
  static constexpr size_t kMostBlocks = 500;
  static constexpr size_t kMostColumns = 400;

  RelationRecord* next = nullptr;
  RelationRecord* previous = nullptr;
  LineBlockList* list = nullptr;  // that it was built from
  EngineVector<TpdRecord*> tables;
  EngineVector<LineBlock*> blocks;  // none in a permanent relation
  EngineVector<DocSpan> columns;    // by their left edge
  bool is_matched = false;          // goes into a permanent relation at the end of the zone
};

RelationRecord* RelationNew();                // in no list
void RelationFree(RelationRecord* relation);  // taken out of its list before
void RelationListFree();                      // the permanent ones

void RelationsCluster(LineBlockList& list);
RelationRecord* RelationForBlock(LineBlock& block);  // one that the block shares, or would fit into
TpdRecord* RelationMatchPermanent(LineBlockList& list, TpdRecord& table);

// The relation that holds a table; null for none.
RelationRecord* RelationOfTpd(const DocList<RelationRecord>& relations, const TpdRecord& table);

// Takes a record that is about to go out of all relations, permanent and local.
void RelationsForgetTpd(const TpdRecord& table);

void RelationReplaceTpd(RelationRecord& relation, TpdRecord* old_table, TpdRecord* new_table);
RelationRecord* RelationRemoveBlock(LineBlock& block);  // null when that was its last one
void RelationRebuild(RelationRecord& relation, bool keep);

// At the end of a zone's analysis.
void RelationsCommit(DocZone& zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TABLE_RELATIONS_H_
