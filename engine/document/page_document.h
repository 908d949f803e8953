// The page-text document: the recognised page in memory, with its fonts.
//
// There is one. Tokens fill it (veld_builder.h), while words are recognised or when page text is
// loaded. Format analysis annotates it, and the page writers walk it.
#ifndef DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_
#define DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_

#include <array>
#include <cstdint>

#include "engine/classify/code_page_table.h"
#include "engine/document/document_records.h"
#include "engine/document/format_records.h"

namespace dorvane {

// What the writers still owe the reader of a stream. They clear what they have written.
enum PageTextDue : uint32_t {
  kLayoutPageDue = 0x2,   // the page records of OutputFormat::kVeldColumns ...
  kReadingPageDue = 0x4,  // ... kVeldLayout ...
  kTaggedPageDue = 0x8,   // ... and kVeld
  kColumnsHeaderDue = 0x20,
  kReadingHeaderDue = 0x40,
  kTaggedHeaderDue = 0x80,
  kPostScriptPrologDue = 0x100,

  kEachPageDue = 0xF,
  kEachDocumentDue = 0xFFF,
};

// What the export of the document's format tells of each page.
struct DocPageExtent {
  Rect pictures;
  int32_t content_left = 0;
  int32_t content_right = 0;
  int32_t zones_top = 0;
  int32_t zones_bottom = 0;
  bool is_landscape = false;
  bool layout_matters = false;
};

// The pages of a document that is published as a series of linked HTML pages.
struct HtmlPageEntry {
  int32_t number = 0;
  EngineString file;
  EngineString title;
  bool is_title_from_page = false;  // then it is text, otherwise markup of the host's
};
struct HtmlSeries {
  bool has_fixed_pages = false;          // each page comes also with everything at its place
  int32_t code_page = kWesternCodePage;  // of the last text that was written
  EngineString previous_file;
  EngineString previous_fixed_file;
  EngineVector<HtmlPageEntry> pages;
};

// Where the builder of the page stands (veld_builder.h).
struct PageBuilding {
  static constexpr Rect kNoCharBox = {-1, -1, -1, -1};

  std::array<DocZone*, kLastDocZone + 1> zones = {};  // by their number

  DocZone* zone = nullptr;  // the current ones
  DocLine* line = nullptr;
  DocTable* table = nullptr;

  // For what comes next.
  Rect char_box = kNoCharBox;
  int16_t confidence = kNoConfidence;
  Rect leader_box = {0, 0, 0, 0};
  bool has_first_word_box = false;
  bool is_underlined = false;
  bool is_hosts = false;  // DocChar::is_hosts

  // The line's beginning was dropped, or another zone came between: so is the rest.
  bool skips_line = false;
};

// What page text tells of the document as a whole.
struct DocumentHead {
  EngineString name;  // at most 255 bytes
  bool has_name = false;
  bool has_header = false;
  bool is_changed = false;
  uint32_t due = 0;  // PageTextDue
  bool has_metric_paper = false;
  int32_t largest_scaling = 100;
  EngineString producer_version;

  std::array<DocFont, kLastDocFont + 1> fonts;  // 0 is the default font
  int32_t highest_font = 0;
  int32_t font_base = 0;  // is added to the font numbers of tokens
};

// Carried from paragraph to paragraph by format analysis and the writers.
struct CarriedFormat {
  int32_t current_font = kDocUnset;
  int32_t primary_font = kDocUnset;
  std::array<int32_t, 6> paper_measures = {};  // width, height, margins; carried for the host
  FuzzyAverage* paragraph_distance = nullptr;
  bool is_list_open = false;
  FuzzyAverage* list_left_margin = nullptr;
  FuzzyAverage* list_right_margin = nullptr;
  FuzzyAverage* next_list_left_margin = nullptr;
  FuzzyAverage* next_list_right_margin = nullptr;
};

struct PageDocument : DocumentHead, CarriedFormat {
  // True once for each time that the records become due.
  bool TakeDue(PageTextDue records) {
    const bool is_due = (due & records) != 0;
    due &= ~uint32_t{records};
    return is_due;
  }

  // The builder forgets the current zone and line, and all that was told in advance.
  void ClosePage() {
    building = {};
    is_page_open = false;
  }

  // Before a writer begins with the page: it knows nothing from the last time.
  void StartWriting() {
    paragraph_distance = nullptr;
    current_font = kDocUnset;
    fonts[0].is_used_on_page = true;
  }

  bool is_page_open = false;
  DocPage page;
  PageBuilding building;
  EngineVector<DocPageExtent> page_extents;  // of all pages that were finalised
  HtmlSeries html;
};

PageDocument& CurrentDocument();

bool PageDocumentHasPage();
int PageDocumentCodePage();  // of its first zone, 0 without one

// --- Records ---

DocLine* DocLineNew(DocZone& zone);
void DocLineFree(DocLine* line);
WhiteMarkup* WhiteMarkupNew(DocLine& line);  // behind the others
void WhiteMarkupFree(WhiteMarkup* white);
LineAttrEvent* LineAttrNew(DocLine& line, char tag, int32_t position);  // behind the others
void LineAttrRemove(DocLine& line, LineAttrEvent* event);
FontChange* FontChangeNew();
void FontChangeFree(FontChange* change);
DocTable* DocTableNew(DocPage& page);  // behind the others
DocExtraZone* DocExtraZoneNew(DocPage& page);
void DocExtraZoneFree(DocPage& page, DocExtraZone* zone);
DocRuleLine* DocRuleLineNew(DocPage& page);
void DocRuleLineFree(DocPage& page, DocRuleLine* rule);
void DocTableFree(DocPage& page, DocTable* table);

DocZone* DocZoneById(const DocPage& page, int32_t id);  // null when there is none
DocExtraZone* DocExtraZoneById(const DocPage& page, int32_t id);
DocTable* DocTableById(const DocPage& page, int32_t id);  // the last one

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_
