#include "host/zones.h"

#include <algorithm>
#include <new>
#include <string>
#include <vector>

#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/runtime/property.h"
#include "engine/zones/zone_table.h"
#include "host/host_log.h"
#include "host/language_setup.h"

namespace dorvane {
namespace {

constexpr size_t kMostFilterCharacters = 256;

// What the zones with one set of characters share.
struct ZoneFilter {
  uint32_t character_set;
  int char_filter;
  int lexicon_set;
};
std::vector<ZoneFilter> g_zone_filters;

// The set's characters as far as the page's code page has them.
std::string CharactersOfSet(PageHandle page, uint32_t character_set) {
  std::u16string characters(
      static_cast<size_t>(std::max(ChrPageGetNumberOfEnabledInSet(page, character_set), 0)), 0);
  ChrPageUGetEnabledInSet(page, character_set, characters.data());
  std::string codes;
  for (const char16_t character : characters) {
    uint8_t code = 0;
    if (ChrConvUnicode2CP(character, CurrentCodePage(), &code) != 0 || code == 0) continue;
    codes += static_cast<char>(code);
    if (codes.size() == kMostFilterCharacters) break;
  }
  return codes;
}

int LexiconSetOf(const CZone& zone, PageHandle page) {
  if (zone.character_set == kCharacterSetAll || !sts_DvnEnableConstraints) {
    return PageLexiconSetId();
  }
  const auto known =
      std::ranges::find(g_zone_filters, zone.character_set, &ZoneFilter::character_set);
  if (known != g_zone_filters.end()) return known->lexicon_set;
  const int filter = CreateCharFilter(CharactersOfSet(page, zone.character_set));
  const LexiconSetEntry item = {LexiconItem::kCharFilter, filter};
  const int set = CreateLexiconSet({&item, 1}, 1);
  g_zone_filters.push_back({zone.character_set, filter, set});
  return set;
}

// The host's rectangles end one pixel behind their area.
Rect Inclusive(const HostRect& rect) {
  return {rect.left, rect.top, rect.right - 1, rect.bottom - 1};
}

}  // namespace

HostResult SetRegionIntoDorvane(PageHandle handle, const CPage& page) {
  constexpr char kName[] = "SetRegionIntoDorvane";
  TraceEntry(kName, "hPage=%p", handle);
  FreeZoneFilters();
  bool found = false;
  for (int32_t i = 0; i < page.OCRZoneCount(); ++i) {
    const CZone& zone = page.OCRZone(i);
    if (!IsReadHere(zone)) continue;
    found = true;
    const PropertyRequest properties[] = {
        {ZoneProperty::kLexiconSet, LexiconSetOf(zone, handle)},
        {ZoneProperty::kClass, static_cast<int32_t>(ZoneClass::kText)},
        {ZoneProperty::kOutputOrder, i},
        {ZoneProperty::kInversion, static_cast<int32_t>(ZoneInversion::kNormal)},
    };
    (void)properties;
  }
  return found ? HostResult::kOk : HostResult::kNoTextZones;
}

void FreeZoneFilters() {
  for (const ZoneFilter& filter : g_zone_filters) {
    DeleteLexiconSet(filter.lexicon_set);
    DeleteCharFilter(filter.char_filter);
  }
  ForgetZoneFilters();
}

void ForgetZoneFilters() {
  g_zone_filters = {};
}

}  // namespace dorvane
