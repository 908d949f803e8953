#include "host/zones.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "engine/classify/character_set.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/romanian.h"
#include "engine/runtime/error.h"
#include "engine/zones/zone_calls.h"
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
    if (ChrConvUnicode2CP(CedillaForComma(character), CurrentCodePage(), &code) != 0 || code == 0) {
      continue;
    }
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
ZoneOutline OutlineOf(const CZone& zone) {
  std::span<const HostRect> rectangles(zone.rectangles, zone.rectangle_count);
  if (rectangles.empty()) rectangles = {&zone.box, 1};
  RectList boxes;
  boxes.reserve(rectangles.size());
  for (const HostRect& rectangle : rectangles) {
    boxes.push_back({rectangle.left, rectangle.top, rectangle.right - 1, rectangle.bottom - 1});
  }
  return boxes;
}

HostResult AddZone(const CZone& zone, int32_t index, PageHandle page) {
  ZoneOutline outline;
  try {
    outline = OutlineOf(zone);
  } catch (const EngineStop&) {
    return HostResult::kOutOfMemory;
  }
  const int result = CreateZone(kNewZone,
                                {{ZoneProperty::kLexiconSet, LexiconSetOf(zone, page)},
                                 {ZoneProperty::kClass, ZoneClass::kText},
                                 {ZoneProperty::kOutputOrder, index},
                                 {ZoneProperty::kInversion, ZoneInversion::kNormal}},
                                std::move(outline));
  if (result >= 0) return HostResult::kOk;
  TraceError("SetRegionIntoDorvane", "zone size error (%d), hPage=%p, zoneind=%d", result, page,
             index);
  return HostResult::kZoneRefused;
}

}  // namespace

HostResult SetRegionIntoDorvane(PageHandle handle, const CPage& page) {
  TraceEntry("SetRegionIntoDorvane", "hPage=%p", handle);
  FreeZoneFilters();
  HostResult result = HostResult::kNoTextZones;
  for (int32_t i = 0; i < page.OCRZoneCount(); ++i) {
    if (!IsReadHere(page.OCRZone(i))) continue;
    result = AddZone(page.OCRZone(i), i, handle);
    if (result != HostResult::kOk) break;
  }
  SetEnableSubstitutions(sts_bEnableSubstitutions);
  return TraceReturn("SetRegionIntoDorvane", result);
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
