// The records that tell of a page in tagged page text before its text begins. They are alike in all
// of its variants; each begins a line of the stream.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_PAGE_RECORDS_H_
#define DORVANE_ENGINE_OUTPUT_VELD_PAGE_RECORDS_H_

#include <cstdint>
#include <span>

#include "engine/document/page_document.h"
#include "engine/output/page_text_request.h"
#include "engine/runtime/status.h"

namespace dorvane {

inline constexpr int32_t kOwnOrder = -1;  // a zone's own place in the output

void VeldHeaderRecords(const PageDocument& document, char variant);
void VeldPageRecord(const DocPage& page, int number, bool has_layout);
void VeldZoneRecord(const DocPage& page, DocZone& zone, int32_t order);
void VeldExtraZoneRecord(const DocPage& page, std::span<const OutputZone> selection);
void VeldRuleRecords(const DocPage& page);
void VeldFontRecords(const PageDocument& document);

// Hands over the text zones of a list that the page has, with their places in the list. When the
// output is to be closed, only tables are still written.
template <class Write>
void WriteListedZones(const DocPage& page, std::span<const OutputZone> list, Write write) {
  for (size_t i = 0; i < list.size(); ++i) {
    if (list[i].selected != kTextSelected) continue;
    DocZone* const zone = DocZoneById(page, list[i].zone);
    if (zone == nullptr) continue;
    if (zone->HasLayoutFlags(kTableZone) || !StateHasAny(EngineState::kOutputCloseRequested)) {
      write(*zone, static_cast<int32_t>(i));
    }
  }
}

// The languages of a zone, where its text begins.
void VeldLanguageRecord(const DocZone& zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_PAGE_RECORDS_H_
