// Two relations belong together when their columns line up. A score of four measures tells how
// well; what scores highest is merged first.
#include "engine/document/table_relations.h"

#include <algorithm>
#include <cstdlib>
#include <type_traits>
#include <utility>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/document/table_description.h"

namespace dorvane {
namespace {

// Of 600.
constexpr int32_t kSameTable = 351;
// A learnt relation is never adjacent to another, as TablesAdjacent gives 0 for it, so at most 400
// of the 600 can be reached.
constexpr int32_t kSameAsLearnt = 151;

using Columns = EngineVector<DocSpan>;

bool IsLearnt(const RelationRecord& relation) {
  return relation.list == nullptr;
}

template <typename Record>
bool Has(const EngineVector<Record*>& records, const std::type_identity_t<Record>* record) {
  return std::ranges::find(records, record) != records.end();
}

// A record already there is passed over. So is a new one once the list is full, and the caller
// isn't told.
template <typename Record>
void AddNew(EngineVector<Record*>& records, Record* record, size_t most) {
  if (records.size() < most && !Has(records, record)) records.push_back(record);
}

// ---- How alike two relations are, in percent ----

template <typename Visit>
int32_t VisitOverlaps(const Columns& a, const Columns& b, Visit visit) {
  int32_t pairs = 0;
  for (const DocSpan& x : a) {
    for (const DocSpan& y : b) {
      if (y.end <= x.start || x.end <= y.start) continue;
      visit(x, y);
      ++pairs;
    }
  }
  return pairs;
}

int32_t ColumnsAlign(const RelationRecord& a, const RelationRecord& b) {
  constexpr int32_t kFar = 50, kBothNear = 150;
  int32_t sum = 0;
  const int32_t pairs = VisitOverlaps(a.columns, b.columns, [&](DocSpan x, DocSpan y) {
    const int32_t score = LinearInterpolate(std::abs(x.start - y.start), kFar, 0, 100) +
                          LinearInterpolate(std::abs(x.end - y.end), kFar, 0, 100);
    // Edges 10 apart score 80 each. Their sum of 160 passes kBothNear and becomes 210; halved,
    // that is 105, capped at 100. The surplus can make up for a pair that lines up worse.
    sum += score <= kBothNear ? score : score + 50;
  });
  return pairs == 0 ? 0 : std::min(sum / (2 * pairs), 100);
}

int32_t ColumnsOverlap(const RelationRecord& a, const RelationRecord& b) {
  int32_t sum = 0;
  const int32_t pairs = VisitOverlaps(a.columns, b.columns, [&](DocSpan x, DocSpan y) {
    const int32_t common = std::min(x.end, y.end) - std::max(x.start, y.start);
    // The narrower column is the measure, so one that lies wholly within a wider one scores 100.
    // For 100 to 200 against 150 to 400, 50 of 100 are shared, which gives 50.
    sum += LinearInterpolate(common, 0, std::min(x.end - x.start, y.end - y.start), 100);
  });
  return pairs == 0 ? 0 : sum / pairs;
}

// Columns of `a` that reach into a second one of `b`; they count twice when they cover most of it.
int32_t SpanningColumns(const Columns& a, const Columns& b) {
  int32_t count = 0;
  for (const DocSpan& column : a) {
    // Spans must run from left to right. The first one that ends at or behind the column's start
    // is skipped, and the next decides: for 0 to 100 against 0 to 40 and 60 to 100, all of the
    // second is covered, which counts 2.
    auto other = std::ranges::find_if(b, [&](DocSpan span) { return span.end >= column.start; });
    if (other == b.end() || ++other == b.end() || other->start >= column.end) continue;
    count += 2 * (column.end - other->start) > other->end - other->start ? 2 : 1;
  }
  return count;
}

int32_t ColumnsDontSpan(const RelationRecord& a, const RelationRecord& b) {
  const int32_t all = static_cast<int32_t>(a.columns.size() + b.columns.size());
  const int32_t spanning =
      SpanningColumns(a.columns, b.columns) + SpanningColumns(b.columns, a.columns);
  return LinearInterpolate(all - spanning, 0, all, 100);
}

int32_t TablesAdjacent(const RelationRecord& a, const RelationRecord& b) {
  constexpr int32_t kFarLines = 10;
  if (IsLearnt(a) || IsLearnt(b) || a.blocks.empty()) return 0;
  // Starting from the far limit, blocks ten or more lines apart give 0, and so does a second
  // relation without blocks. A block that starts on the line after the other's end gives 100.
  int32_t nearest = kFarLines;
  for (const LineBlock* x : a.blocks) {
    for (const LineBlock* y : b.blocks) {
      nearest = std::min({nearest, std::abs(x->last_line->number - y->first_line->number),
                          std::abs(y->last_line->number - x->first_line->number)});
    }
  }
  return LinearInterpolate(nearest, kFarLines, 1, 100);
}

int32_t RelationScore(const RelationRecord& a, const RelationRecord& b) {
  // A pair whose sum reaches a limit scores 0, below both thresholds. Beyond the limits,
  // MergeColumns would cut and AddNew would drop records.
  if (a.columns.size() + b.columns.size() >= RelationRecord::kMostColumns ||
      a.tables.size() + b.tables.size() >= RelationRecord::kMostTables ||
      a.blocks.size() + b.blocks.size() >= RelationRecord::kMostBlocks) {
    return 0;
  }
  return 2 * ColumnsAlign(a, b) + ColumnsOverlap(a, b) + ColumnsDontSpan(a, b) +
         2 * TablesAdjacent(a, b);
}

// ---- Merging ----

bool ReachesIntoNext(const DocSpan& column, const Columns& other, size_t index) {
  return index + 1 < other.size() && column.end > other[index + 1].start;
}

struct MergedColumns {
  Columns columns;
  bool is_crossing = false;  // a column of one side reaches over several of the other
};

// Walks both sides from left to right, so both must be sorted. Each round adds one column and uses
// up at least one, so the result has no more columns than both together. From 0 to 100 against 0
// to 40 and 60 to 100 comes the finer division, 0 to 40 and 60 to 100, with a crossing reported.
MergedColumns MergeColumns(const Columns& target, const Columns& source) {
  MergedColumns merged;
  size_t i = 0, j = 0;
  bool has_crossed = false;  // just now: the next column begins where the uncrossed side says
  while (i < target.size() && j < source.size()) {
    const bool is_target_first = target[i].start < source[j].start;
    const Columns& first = is_target_first ? target : source;
    const Columns& second = is_target_first ? source : target;
    size_t& at = is_target_first ? i : j;
    size_t& other = is_target_first ? j : i;
    const DocSpan current = first[at], candidate = second[other];
    DocSpan column = current;
    // The wide column comes first again, but its start lies in a column already added. In the
    // example it is still 0 to 100, and takes 60 from the candidate.
    if (std::exchange(has_crossed, false)) column.start = candidate.start;
    if (current.end < candidate.start) {
      ++at;
    } else if (candidate.end > current.end) {
      // The later end is taken over only when the candidate stops before the next column of this
      // side. Otherwise the candidate stays where it is, to be split in the next round.
      has_crossed = ReachesIntoNext(candidate, first, at);
      if (!has_crossed) {
        column.end = candidate.end;
        ++other;
      }
      ++at;
    } else {
      has_crossed = ReachesIntoNext(current, second, other);
      if (has_crossed)
        column.end = candidate.end;
      else
        ++at;
      ++other;
    }
    merged.is_crossing |= has_crossed;
    merged.columns.push_back(column);
  }
  merged.columns.insert(merged.columns.end(), target.begin() + i, target.end());
  merged.columns.insert(merged.columns.end(), source.begin() + j, source.end());
  if (merged.columns.size() > RelationRecord::kMostColumns) {
    merged.columns.resize(RelationRecord::kMostColumns);
  }
  return merged;
}

void RelationMerge(RelationRecord& target, const RelationRecord& source, bool resplit) {
  MergedColumns merged = MergeColumns(target.columns, source.columns);
  target.columns = std::move(merged.columns);
  for (TpdRecord* table : source.tables) {
    AddNew(target.tables, table, RelationRecord::kMostTables);
  }
  for (LineBlock* block : source.blocks) {
    AddNew(target.blocks, block, RelationRecord::kMostBlocks);
  }
  target.is_matched |= source.is_matched;
  // The rebuild is told to keep what is there and so merges with resplit off, which ends the
  // recursion after one level.
  if (merged.is_crossing && resplit) RelationRebuild(target, true);
}

// ---- Learnt relations ----

RelationRecord* LearntRelationOf(const TpdRecord& table) {
  return RelationOfTpd(LearntFormats().relations, table);
}

bool HasLearntTable(const RelationRecord& relation) {
  return std::ranges::any_of(
      relation.tables, [](const TpdRecord* table) { return LearntRelationOf(*table) != nullptr; });
}

// A matched relation is closed to merging. Of two others, one must have a table that isn't
// permanent, and their last permanent tables must lead to the same learnt relation. A side without
// a permanent table doesn't object, and two that lead to none agree.
bool AreCompatible(const RelationRecord& a, const RelationRecord& b) {
  if (a.is_matched || b.is_matched) return false;
  const auto last_permanent = [](const RelationRecord& relation) -> const TpdRecord* {
    const auto found = std::find_if(relation.tables.rbegin(), relation.tables.rend(),
                                    [](const TpdRecord* table) { return table->IsPermanent(); });
    return found == relation.tables.rend() ? nullptr : *found;
  };
  const auto all_permanent = [](const RelationRecord& relation) {
    return std::ranges::all_of(relation.tables,
                               [](const TpdRecord* table) { return table->IsPermanent(); });
  };
  if (all_permanent(a) && all_permanent(b)) return false;
  const TpdRecord* of_a = last_permanent(a);
  const TpdRecord* of_b = last_permanent(b);
  return of_a == nullptr || of_b == nullptr || LearntRelationOf(*of_a) == LearntRelationOf(*of_b);
}

// ---- Relations of a zone ----

RelationRecord* RelationOfBlock(const LineBlockList& list, LineBlock& block) {
  for (RelationRecord& relation : list.relations) {
    if (Has(relation.blocks, &block)) return &relation;
  }
  return nullptr;
}

Columns ColumnsOf(const TpdRecord& table) {
  Columns columns;
  for (const TpdColumn& column : table.columns) columns.push_back({column.left, column.right});
  return columns;
}

// Unless other blocks use it, too.
void RemoveTable(RelationRecord& relation, const TpdRecord& table) {
  // The block that is leaving still counts here, so one use is its own and only a second keeps the
  // table.
  if (std::ranges::count(relation.blocks, &table, &LineBlock::description) > 1) return;
  std::erase(relation.tables, &table);
  if (relation.is_matched && !HasLearntTable(relation)) relation.is_matched = false;
}

}  // namespace

void RelationsCluster(LineBlockList& list) {
  for (size_t i = list.blocks.size(); i-- > 0;) {
    LineBlock* block = list.blocks[i];
    if (block->description->IsPermanent()) continue;
    RelationRecord* relation = RelationNew();
    relation->list = &list;
    relation->tables = {block->description};
    relation->blocks = {block};
    relation->columns = ColumnsOf(*block->description);
    list.relations.InsertAfter(nullptr, relation);
  }
  EngineVector<RelationRecord*> relations;
  for (RelationRecord& relation : list.relations) relations.push_back(&relation);

  const size_t count = relations.size();
  // The unused places stay 0, below kSameTable, so a score that passes names a pair with i before
  // j. With 4 relations, place 6 is the pair 1 and 2.
  EngineVector<int32_t> scores(count * count);  // of i and j at i * count + j, i before j
  const auto rate = [&](size_t i, size_t j) {
    const bool is_pair = relations[i] != nullptr && relations[j] != nullptr &&
                         AreCompatible(*relations[i], *relations[j]);
    scores[i * count + j] = is_pair ? RelationScore(*relations[i], *relations[j]) : 0;
  };
  for (size_t i = 0; i < count; ++i) {
    for (size_t j = i + 1; j < count; ++j) rate(i, j);
  }
  // Without relations there are no scores, and max_element would give the end, which mustn't be
  // read.
  while (count > 1) {
    const auto best = std::ranges::max_element(scores);
    if (*best < kSameTable) break;
    const size_t place = best - scores.begin(), target = place / count, source = place % count;
    RelationMerge(*relations[target], *relations[source], true);
    list.relations.Remove(relations[source]);
    RelationFree(std::exchange(relations[source], nullptr));
    // The target has new columns and the source is null. Unless the source's scores are set to 0
    // here, they could pick the freed relation again.
    for (size_t i = 0; i < count; ++i) {
      for (const size_t changed : {target, source}) {
        if (i != changed) rate(std::min(i, changed), std::max(i, changed));
      }
    }
  }
}

RelationRecord* RelationForBlock(LineBlock& block) {
  LineBlockList* list = block.first_line->zone->blocks;
  if (list == nullptr) return nullptr;
  if (RelationRecord* own = RelationOfBlock(*list, block)) {
    return own->blocks.size() > 1 ? own : nullptr;
  }
  RelationRecord tried;
  tried.list = list;
  tried.blocks = {&block};
  for (const BlockColumn& column : block.columns) {
    tried.columns.push_back({column.left, column.right});
  }
  RelationRecord* best = nullptr;
  // One below the threshold, so that 351 is the first score to pass. Of equal scores, the earlier
  // relation stays.
  int32_t best_score = kSameTable - 1;
  for (RelationRecord& relation : list->relations) {
    const int32_t score = RelationScore(tried, relation);
    if (score <= best_score) continue;
    best = &relation;
    best_score = score;
  }
  return best;
}

// Looks in three places in turn: the tables used in this zone, the learnt relation that this one
// already leads to, and all permanent tables. Only the last way marks the relation as matched,
// which closes it to merging and lets RelationsCommit join it to the learnt one.
TpdRecord* RelationMatchPermanent(LineBlockList& list, TpdRecord& table) {
  RelationRecord* relation = RelationOfTpd(list.relations, table);
  if (relation == nullptr) return nullptr;
  bool is_in_other = false;
  for (const LineBlock* block : list.blocks) {
    TpdRecord* known = block->description;
    if (known == &table || !known->IsPermanent() || !TpdEqual(table, *known)) continue;
    if (Has(relation->tables, known)) return known;
    is_in_other = true;
  }
  for (const TpdRecord* other : relation->tables) {
    const RelationRecord* learnt = LearntRelationOf(*other);
    if (learnt == nullptr) continue;
    const auto equal = std::ranges::find_if(
        learnt->tables, [&](const TpdRecord* known) { return TpdEqual(table, *known); });
    // The first learnt table decides. If its relation has no equal table, the answer is null, and
    // the wider search below isn't tried.
    return equal == learnt->tables.end() ? nullptr : *equal;
  }
  if (is_in_other) return nullptr;

  TpdRecord* known = TpdFindPermanent(table);
  const RelationRecord* learnt = known != nullptr ? LearntRelationOf(*known) : nullptr;
  if (learnt == nullptr || RelationScore(*learnt, *relation) < kSameAsLearnt) return nullptr;
  // A learnt relation is matched to one relation of the zone: when another already uses one of its
  // tables, this one gets none.
  for (const RelationRecord& other : list.relations) {
    if (&other == relation) continue;
    for (const TpdRecord* used : other.tables) {
      if (Has(learnt->tables, used)) return nullptr;
    }
  }
  relation->is_matched = true;
  return known;
}

void RelationReplaceTpd(RelationRecord& relation, TpdRecord* old_table, TpdRecord* new_table) {
  // Replacing a table by one that is already listed would list it twice. The blocks' descriptions
  // aren't touched.
  if (Has(relation.tables, new_table)) {
    std::erase(relation.tables, old_table);
  } else {
    std::ranges::replace(relation.tables, old_table, new_table);
  }
}

RelationRecord* RelationRemoveBlock(LineBlock& block) {
  LineBlockList* list = block.first_line->zone->blocks;
  RelationRecord* relation = list != nullptr ? RelationOfBlock(*list, block) : nullptr;
  if (relation == nullptr) return nullptr;
  // Must come before the block is erased, as RemoveTable counts its use. The columns stay as they
  // are; a rebuild without keep draws them from the tables that remain.
  RemoveTable(*relation, *block.description);
  std::erase(relation->blocks, &block);
  if (!relation->blocks.empty()) return relation;
  list->relations.Remove(relation);
  RelationFree(relation);
  return nullptr;
}

// Puts the columns together afresh, table by table. What was known before comes first when it is
// kept.
void RelationRebuild(RelationRecord& relation, bool keep) {
  RelationRecord result;
  result.list = relation.list;
  if (keep) {
    result.columns = relation.columns;
    result.tables = relation.tables;
    result.blocks = relation.blocks;
  }
  for (TpdRecord* table : relation.tables) {
    RelationRecord single;
    single.list = relation.list;
    single.tables = {table};
    single.columns = ColumnsOf(*table);
    for (LineBlock* block : relation.blocks) {
      if (block->description == table) single.blocks.push_back(block);
    }
    RelationMerge(result, single, !keep);
  }
  relation.columns = std::move(result.columns);
  relation.tables = std::move(result.tables);
  relation.blocks = std::move(result.blocks);
}

void RelationsCommit(DocZone& zone) {
  if (zone.blocks == nullptr) return;
  DocList<RelationRecord>& learnt = LearntFormats().relations;
  zone.blocks->relations.Clear([&](RelationRecord* relation) {
    // Learnt relations outlast the zone's analysis and hold no blocks. Cleared before the merge
    // below, these can't reach the known relation either.
    relation->blocks.clear();
    relation->list = nullptr;
    RelationRecord* known = nullptr;
    for (size_t i = 0; relation->is_matched && known == nullptr && i < relation->tables.size();
         ++i) {
      known = LearntRelationOf(*relation->tables[i]);
    }
    // RelationMerge hands this mark on to its target, so it is cleared first.
    relation->is_matched = false;
    // Each relation is either moved to the learnt ones here or freed below. One without tables has
    // nothing to teach and is freed.
    if (known == nullptr && !relation->tables.empty()) {
      learnt.InsertAfter(nullptr, relation);
      return;
    }
    if (known != nullptr) RelationMerge(*known, *relation, true);
    RelationFree(relation);
  });
}

}  // namespace dorvane
