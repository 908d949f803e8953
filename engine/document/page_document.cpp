/*
 * Keeps the one document and the pools that its records come from. The functions for new records
 * take them from a pool, and most of them also append the record to the list of its line or page.
 * Those that free a record take it out of its list only if they are given the list's owner;
 * otherwise the caller has to see to that.
 */
#include "engine/document/page_document.h"

#include <algorithm>

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr uint32_t kOfPage = kFormatAnalysisLifetime;

struct {
  Pool<DocLine> lines{"document line", kOfPage, 60};
  Pool<WhiteMarkup> whites{"white markup", kOfPage, 120};
  Pool<LineAttrEvent> events{"line attribute", kOfPage, 60};
  Pool<FontChange> font_changes{"font change", kOfPage, 60};
  Pool<DocTable> tables{"document table", kOfPage, 10};
  Pool<DocExtraZone> extra_zones{"document picture", kOfPage, 20};
  Pool<DocRuleLine> rule_lines{"document rule line", kOfPage, 60};
} g_records;

// Initialised at compile time, so code that runs before main finds it ready.
constinit PageDocument g_document;

// The first match wins if an id occurs twice. The list is const, but the record that comes back
// may be changed.
template <typename Record>
Record* FindById(const DocList<Record>& records, int32_t id) {
  for (Record& record : records) {
    if (record.id == id) return &record;
  }
  return nullptr;
}

}  // namespace

PageDocument& CurrentDocument() {
  return g_document;
}

bool PageDocumentHasPage() {
  return g_document.page.IsStarted();
}

int PageDocumentCodePage() {
  const DocZone* zone = g_document.page.zones.first;
  return zone == nullptr ? 0 : zone->code_page;
}

// The line knows its zone, but isn't in the zone's list yet: the caller puts it where it belongs.
DocLine* DocLineNew(DocZone& zone) {
  DocLine* line = g_records.lines.New();
  line->zone = &zone;
  return line;
}

// The marks and events go first, as their lists are part of the line. The line itself must already
// be out of its zone's list, or be taken out with it.
void DocLineFree(DocLine* line) {
  line->whites.Clear(WhiteMarkupFree);
  line->events.Clear([](LineAttrEvent* event) { g_records.events.Free(event); });
  g_records.lines.Free(line);
}

WhiteMarkup* WhiteMarkupNew(DocLine& line) {
  WhiteMarkup* white = g_records.whites.New();
  white->line = &line;
  line.whites.Append(white);
  return white;
}
// Doesn't touch the line's list, so that DocLineFree can pass it to Clear.
void WhiteMarkupFree(WhiteMarkup* white) {
  g_records.whites.Free(white);
}

LineAttrEvent* LineAttrNew(DocLine& line, char tag, int32_t position) {
  LineAttrEvent* event = g_records.events.New();
  event->tag = tag;
  event->position = position;
  line.events.Append(event);
  return event;
}
void LineAttrRemove(DocLine& line, LineAttrEvent* event) {
  // Out of the list first: after Free the record belongs to the pool again.
  line.events.Remove(event);
  g_records.events.Free(event);
}

// In no list until the caller puts it into one.
FontChange* FontChangeNew() {
  return g_records.font_changes.New();
}
void FontChangeFree(FontChange* change) {
  g_records.font_changes.Free(change);
}

DocTable* DocTableNew(DocPage& page) {
  DocTable* table = g_records.tables.New();
  page.tables.Append(table);
  return table;
}

DocExtraZone* DocExtraZoneNew(DocPage& page) {
  DocExtraZone* zone = g_records.extra_zones.New();
  page.extra_zones.Append(zone);
  return zone;
}
void DocExtraZoneFree(DocPage& page, DocExtraZone* zone) {
  page.extra_zones.Remove(zone);
  g_records.extra_zones.Free(zone);
}
DocRuleLine* DocRuleLineNew(DocPage& page) {
  DocRuleLine* rule = g_records.rule_lines.New();
  page.rule_lines.Append(rule);
  return rule;
}

void DocRuleLineFree(DocPage& page, DocRuleLine* rule) {
  page.rule_lines.Remove(rule);
  g_records.rule_lines.Free(rule);
}

void DocTableFree(DocPage& page, DocTable* table) {
  page.tables.Remove(table);
  g_records.tables.Free(table);
}

DocZone* DocZoneById(const DocPage& page, int32_t id) {
  return FindById(page.zones, id);
}
DocExtraZone* DocExtraZoneById(const DocPage& page, int32_t id) {
  return FindById(page.extra_zones, id);
}
// Searches from the back, unlike FindById: with the ids 1, 2, 1 it finds the third table.
DocTable* DocTableById(const DocPage& page, int32_t id) {
  DocTable* table = page.tables.last;
  while (table != nullptr && table->id != id) table = table->previous;
  return table;
}

}  // namespace dorvane
