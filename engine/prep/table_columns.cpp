/*
 * Finds tables by their columns of short entries and joins the zones of each. TableSearch first
 * gathers the lines of plain and list zones, then links each line to its neighbours to the left
 * and below. Run follows the links downwards from each line, keeps the columns that make up most
 * of their zones, and gathers these zones with those to their left. Only when all tables are known
 * are zones merged.
 */
#include "engine/prep/table_columns.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/lines/zone_lines.h"
#include "engine/prep/box_zones.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// A line of a text zone, which may be an entry of a table.
struct Entry {
  bool StandsAbove(const Entry& other) const {
    return box.bottom < other.box.top && box.left <= other.box.right && other.box.left <= box.right;
  }
  bool StandsBeside(const Entry& other) const {
    // Counts the rows both have, and is zero or less when they have none. Lines at 100 to 129 and
    // 105 to 134 share 25 rows of 30, which is enough: 4 * 25 >= 3 * 30.
    const int32_t shared =
        std::min(box.bottom, other.box.bottom) - std::max(box.top, other.box.top) + 1;
    return 4 * shared >= 3 * std::min(box.Height(), other.box.Height());
  }
  bool EndsBelow(const Entry& other) const {
    return 3 * std::abs(box.right - other.box.right) <= box.Height();
  }
  bool IsShort() const {
    constexpr int32_t kMostWords = 2, kLongest = 8;
    return words <= kMostWords && box.Width() <= kLongest * box.Height();
  }

  int zone = 0;
  Rect box;
  int32_t words = 0;
  const Entry* left = nullptr;   // next to it in its row
  const Entry* below = nullptr;  // the next one
};

struct TextZone {
  int id = 0;
  ptrdiff_t lines = 0;
  bool is_running_text = false;
};

using Column = EngineVector<const Entry*>;

// Three of four are most, two of three aren't.
bool AreMost(ptrdiff_t count, ptrdiff_t all) {
  return 4 * count >= 3 * all;
}

class TableSearch {
 public:
  TableSearch() {
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      const ZoneType type = ZoneGetType(zone);
      if (type == ZoneType::kPlain || type == ZoneType::kList) AddZone(zone);
    }
    // The links point into entries_, so they can be set only after the last line is added: a
    // growing vector moves its elements.
    for (Entry& entry : entries_) FindNeighbours(entry);
  }

  // The zones of each table.
  EngineVector<EngineVector<int>> Run() {
    for (const Entry& entry : entries_) {
      const Column column = FiguresFrom(entry);
      // A column is found again from its second line. Four figures of one zone give a column of
      // four and one of three, and AddTable makes one table of both.
      if (IsColumn(column)) AddTable(column);
    }
    for (EngineVector<int>& table : tables_) TakeIn(table);
    return std::move(tables_);
  }

 private:
  void AddZone(int zone) {
    constexpr int32_t kFewestWords = 5, kFewestLines = 3;
    const int32_t right = ZoneGetBox(zone).right;
    ptrdiff_t lines = 0, full = 0;
    for (const LineRecord& line : BuildZoneLines(zone)) {
      const auto words = static_cast<int32_t>(line.word_starts.size());
      entries_.push_back({.zone = zone, .box = line.box, .words = words});
      ++lines;
      // A full line has five words or more and ends within two of its heights of the zone's right
      // edge. The last lines of paragraphs may be short, so not all lines have to be full.
      full += words >= kFewestWords && right - line.box.right <= 2 * line.box.Height();
    }
    zones_.push_back({zone, lines, lines >= kFewestLines && AreMost(full, lines)});
  }

  const TextZone& ZoneOf(const Entry& entry) const {
    // The search can't fail, as AddZone records a zone for all the entries it makes.
    return *std::ranges::find(zones_, entry.zone, &TextZone::id);
  }

  void FindNeighbours(Entry& entry) const {
    for (const Entry& other : entries_) {
      // The nearest on the left is the one that reaches farthest right. An entry is never its own
      // neighbour, because its box doesn't end before it begins.
      if (other.box.right < entry.box.left && entry.StandsBeside(other) &&
          (entry.left == nullptr || other.box.right > entry.left->box.right)) {
        entry.left = &other;
      }
      if (entry.StandsAbove(other) &&
          (entry.below == nullptr || other.box.top < entry.below->box.top)) {
        entry.below = &other;
      }
    }
  }

  // No character is known here, so a short word passes as well as a number. What tells figures
  // apart is that they end below one another.
  bool IsFigure(const Entry& entry) const {
    return entry.IsShort() && entry.left != nullptr && !ZoneOf(*entry.left).is_running_text;
  }

  // Words begin below one another, figures end there. Not far apart, they make a column.
  Column FiguresFrom(const Entry& first) const {
    constexpr int32_t kFarthest = 4;
    Column column;
    for (const Entry* entry = &first; entry != nullptr && IsFigure(*entry); entry = entry->below) {
      // Right edges are compared with the first entry's, not the last one's, so small shifts can't
      // add up to a slanting column. With a first entry 30 pixels high, a gap of more than 120
      // ends the column.
      if (!column.empty() &&
          (!entry->EndsBelow(first) ||
           entry->box.top - column.back()->box.bottom > kFarthest * first.box.Height())) {
        break;
      }
      column.push_back(entry);
    }
    return column;
  }

  // A few lines of a longer list may end below one another by chance.
  bool IsColumn(const Column& column) const {
    constexpr size_t kFewest = 3;
    if (column.size() < kFewest) return false;
    return std::ranges::all_of(column, [this, &column](const Entry* entry) {
      // This is asked for the zone of each entry. Of a zone with five lines the column must hold
      // four, since 4 * 3 < 3 * 5.
      return AreMost(std::ranges::count(column, entry->zone, &Entry::zone), ZoneOf(*entry).lines);
    });
  }

  // A column of figures with what stands to its left. Tables that share a zone are one.
  void AddTable(const Column& column) {
    EngineVector<int> table;
    const auto add = [&table](int zone) {
      if (std::ranges::find(table, zone) == table.end()) table.push_back(zone);
    };
    for (const Entry* entry : column) {
      // IsFigure let only entries with a left neighbour into the column, so the pointer isn't
      // null.
      add(entry->left->zone);
      add(entry->zone);
    }
    // Known tables that share a zone are emptied into the new one and erased, so none of their
    // zones is listed twice.
    std::erase_if(tables_, [&](const EngineVector<int>& known) {
      const bool is_same = std::ranges::find_first_of(known, table) != known.end();
      if (is_same) std::ranges::for_each(known, add);
      return is_same;
    });
    tables_.push_back(std::move(table));
  }

  // What lies within a table is part of it.
  void TakeIn(EngineVector<int>& table) const {
    Rect area;
    for (const int zone : table) BoxUnion(area, ZoneGetBox(zone));
    for (const TextZone& zone : zones_) {
      const Rect box = ZoneGetBox(zone.id);
      // The intersection equals the box only when the zone lies wholly within the area. What is
      // added therefore can't widen it, and the order of zones doesn't matter.
      if (std::ranges::find(table, zone.id) == table.end() && RectIntersection(area, box) == box) {
        table.push_back(zone.id);
      }
    }
  }

  EngineVector<Entry> entries_;
  EngineVector<TextZone> zones_;
  EngineVector<EngineVector<int>> tables_;
};

}  // namespace

void ZonesJoinTableColumns() {
  for (const EngineVector<int>& table : TableSearch().Run()) {
    ZonesMerge(table, {.must_be_connected = true});
  }
}

}  // namespace dorvane
