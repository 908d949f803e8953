/*
 * Keeps the descriptions of tables, from their creation to their merging and deletion. A record is
 * either local to the page or permanent, and then it is in the list of learnt formats as well. It
 * holds averages for its line spacing and column positions, and these are released according to
 * whether the record is permanent. That state must therefore still be right when they are
 * released. Relations point to the records, so a record is taken out of them before it is freed.
 */
#include "engine/document/table_description.h"

#include <algorithm>

#include "engine/document/description_marks.h"
#include "engine/document/page_document.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<TpdRecord> g_tables{"table description", kFormatAnalysisLifetime, 50};

// A column of unset kind agrees with one of any kind. Two columns that both agree with a third may
// therefore still differ from each other.
bool ColumnsAgree(const TpdColumn& a, const TpdColumn& b) {
  const bool is_same_kind =
      a.kind == b.kind || a.kind == TabKind::kUnset || b.kind == TabKind::kUnset;
  return is_same_kind && a.leader == b.leader && a.second_leader == b.second_leader &&
         FaCompatible(a.position, b.position);
}

// Takes a record that is about to go out of all relations, permanent and local.
void RelationsForgetTpd(const TpdRecord& table) {
  DocList<RelationRecord>& learnt = LearntFormats().relations;
  // Each round takes the table out of the relation found, so the search comes to an end. A learnt
  // relation without tables is freed, while the page's relations below stay even when empty.
  while (RelationRecord* relation = RelationOfTpd(learnt, table)) {
    std::erase(relation->tables, &table);
    if (!relation->tables.empty()) continue;
    learnt.Remove(relation);
    RelationFree(relation);
  }
  for (const DocZone& zone : CurrentDocument().page.zones) {
    if (zone.blocks == nullptr) continue;
    for (RelationRecord& relation : zone.blocks->relations) std::erase(relation.tables, &table);
  }
}

}  // namespace

TpdRecord* TpdInitPage() {
  TpdRecord* table = g_tables.New();
  table->id = --CurrentDocument().page.last_local_id;
  table->usage_count = 1;
  return table;
}

TpdRecord* TpdInitPermanent() {
  TpdRecord* table = g_tables.New();
  LearntFormats().tables.Append(table);
  return table;
}

void TpdDelete(TpdRecord* table) {
  // Relations go first, while the record is still whole; the averages follow, then the list entry,
  // and the memory last.
  RelationsForgetTpd(*table);
  TpdReleaseAll(*table);
  if (table->IsPermanent()) LearntFormats().tables.Remove(table);
  g_tables.Free(table);
}

void TpdDrop(TpdRecord* table) {
  // A local record is deleted at the first drop, whatever its count. A permanent one goes from 3
  // to 2 and stays until the count reaches zero.
  if (--table->usage_count <= 0 || !table->IsPermanent()) TpdDelete(table);
}

void TpdSpacingAdd(int32_t value, TpdRecord& table) {
  FuzzySlotAdd(value, table.line_spacing, FuzzyType::kLineSpacing, table.font, table.IsPermanent());
}

void TpdColumnFuzzyCreate(int32_t value, TpdRecord& table, size_t column, TabKind kind) {
  // The old average is given up, so the new one starts from this single value. The column itself
  // must exist already.
  TpdColumnReleaseFuzzy(table, column);
  FuzzyAverage* average = FuzzyAverageNew(FuzzyType::kTabPosition, table.font);
  average->extra = static_cast<int32_t>(kind);
  FuzzyAverageSample(value, *average);
  // Held as a local average first and made permanent afterwards if the table is.
  FuzzyAverageHold(table.columns[column].position, average, false);
  if (table.IsPermanent()) FuzzySlotMakePermanent(table.columns[column].position);
}

void TpdColumnReleaseFuzzy(TpdRecord& table, size_t column) {
  FuzzyAverageRelease(table.columns[column].position, table.IsPermanent());
}

void TpdReleaseAll(TpdRecord& table) {
  FuzzyAverageRelease(table.line_spacing, table.IsPermanent());
  for (TpdColumn& column : table.columns) {
    FuzzyAverageRelease(column.position, table.IsPermanent());
  }
  table.columns.clear();
}

bool TpdCompatible(const TpdRecord& a, const TpdRecord& b) {
  // Tables with different numbers of columns are never compatible.
  return FaCompatible(a.line_spacing, b.line_spacing) &&
         std::ranges::equal(a.columns, b.columns, ColumnsAgree);
}

bool TpdEqual(const TpdRecord& a, const TpdRecord& b) {
  return a.font == b.font && TpdCompatible(a, b);
}

TpdRecord* TpdFindPermanent(const TpdRecord& table) {
  for (TpdRecord& other : LearntFormats().tables) {
    if (TpdEqual(table, other)) return &other;
  }
  return nullptr;
}

void TpdMakePermanent(TpdRecord& table) {
  // The averages become permanent together with the record, since later releases go by the
  // record's state.
  FuzzySlotMakePermanent(table.line_spacing);
  for (TpdColumn& column : table.columns) FuzzySlotMakePermanent(column.position);
  table.id = ++LearntFormats().last_id;
  LearntFormats().tables.InsertAfter(nullptr, &table);
}

// Joins the first table into the second, column by column in their order, and deletes the first.
// They must be two different records, and the target must be in the list of learnt tables.
void TpdMergeDelete(TpdRecord* merged, TpdRecord& target) {
  TpdRecord& source = *merged;
  const bool is_permanent = source.IsPermanent();
  TakeSmallerSpacing(source.spacing_below, target.spacing_below);
  FuzzySlotMerge(source.line_spacing, is_permanent, target.line_spacing);
  for (size_t i = 0; i < source.columns.size(); ++i) {
    TpdColumn& from = source.columns[i];
    if (from.position == nullptr) continue;
    // The target may have fewer columns. It grows before the reference below is taken, as growing
    // can move the columns.
    if (i >= target.columns.size()) target.columns.resize(i + 1);
    TpdColumn& to = target.columns[i];
    if (to.position != nullptr) {
      // Takes in both extents: 100 to 140 and 90 to 130 become 90 to 140.
      to.left = std::min(to.left, from.left);
      to.right = std::max(to.right, from.right);
    } else {
      to = from;
      // The copy also took the pointer to the average. It is cleared so that the merge below hands
      // the average over, and two slots don't hold it unnoticed.
      to.position = nullptr;
    }
    FuzzySlotMerge(from.position, is_permanent, to.position);
  }
  for (size_t i = 0; i + 1 < target.columns.size(); ++i) {
    TpdColumn& column = target.columns[i];
    // Widened columns may reach into the next one: a right edge of 210 is cut to 200 if the next
    // column starts there.
    column.right = std::min(column.right, target.columns[i + 1].left);
  }
  TakeUnsetMarks(source.marks, target.marks);
  target.usage_count += source.usage_count;
  LearntFormats().tables.Remove(&target);
  LearntFormats().tables.InsertAfter(nullptr, &target);
  TpdDelete(merged);
}

}  // namespace dorvane
