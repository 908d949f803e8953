/*
 * Begins and ends documents, pages and zones, and frees the records they hold. A new document
 * first clears the page, then the learnt formats, and only then is rebuilt in place, because the
 * lists don't own their records and would lose them.
 */
#include "engine/document/document_lifetime.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include "engine/document/fuzzy_average.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/table_description.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<DocZone> g_zones{"document zone", kFormatAnalysisLifetime, 20};

// At 2540 hundredths of a tenth of a millimetre, a character is a tenth of an inch wide, which
// agrees with the pitch of 10.
DocFont DefaultFont() {
  DocFont font = {.char_width = 2540,
                  .line_height = 41,
                  .pitch = 10,
                  .style = DocFontStyle::kRoman,
                  .point_size = 10,
                  .width_percent = 100};
  std::ranges::copy(std::string_view("<DEFAULT>"), font.name.begin());
  return font;
}

}  // namespace

void PageDocumentNewPage() {
  PageDocumentClear();
  FaListsFree();
  // Assigned texts would keep the memory of longer ones.
  PageDocument& document = CurrentDocument();
  std::destroy_at(&document);
  std::construct_at(&document);
  // DocFontOrDefault falls back on this record, so it has to be there before anything is measured.
  document.fonts[0] = DefaultFont();
}

void PageDocumentClear() {
  CurrentDocument().ClosePage();
  DocPage& page = CurrentDocument().page;
  page.zones.Clear(DocZoneFree);
  while (!page.extra_zones.IsEmpty()) DocExtraZoneFree(page, page.extra_zones.first);
  while (!page.rule_lines.IsEmpty()) DocRuleLineFree(page, page.rule_lines.first);
  while (!page.tables.IsEmpty()) DocTableFree(page, page.tables.first);
  page = {};
}

DocZone* DocZoneNew() {
  return g_zones.New();
}

// Frees what hangs on the zone while the zone can still be read, and the zone itself last.
void DocZoneFree(DocZone* zone) {
  LineBlocksFree(*zone);
  LineGroupsFree(*zone);
  zone->lines.Clear(DocLineFree);
  zone->font_changes.Clear(FontChangeFree);
  g_zones.Free(zone);
}

void FaListsFree() {
  FormatLists& learnt = LearntFormats();
  while (!learnt.paragraphs.IsEmpty()) PpdDelete(learnt.paragraphs.first);
  learnt.relations.Clear(RelationFree);
  while (!learnt.tables.IsEmpty()) TpdDelete(learnt.tables.first);
  PermFuzzyListsFree();
  learnt.last_id = 0;
}

}  // namespace dorvane
