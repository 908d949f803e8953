/*
 * Owns the pool of relations and the one set of learnt format lists that callers share.
 */
#include "engine/document/format_records.h"

#include <algorithm>

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<RelationRecord> g_relations{"relation", kFormatAnalysisLifetime, 20};

FormatLists g_lists;

}  // namespace

FormatLists& LearntFormats() {
  return g_lists;
}

RelationRecord* RelationNew() {
  return g_relations.New();
}
void RelationFree(RelationRecord* relation) {
  g_relations.Free(relation);
}

RelationRecord* RelationOfTpd(const DocList<RelationRecord>& relations, const TpdRecord& table) {
  for (RelationRecord& relation : relations) {
    // Compares addresses, not contents: a copy of a held table with equal fields isn't found.
    if (std::ranges::find(relation.tables, &table) != relation.tables.end()) return &relation;
  }
  return nullptr;
}

}  // namespace dorvane
