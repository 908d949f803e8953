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

// The rectangles of a zone, each as two corners. The host's end one pixel behind their area.
struct HostOutline {
  explicit HostOutline(const CZone& zone) {
    const std::span<const HostRect> rectangles(zone.rectangles, zone.rectangle_count);
    Add(zone.box);
    if (!rectangles.empty()) points.clear();
    std::ranges::for_each(rectangles, [this](const HostRect& rectangle) { Add(rectangle); });
  }

  Rect box = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
  std::vector<OutlinePoint> points;

 private:
  void Add(const HostRect& rectangle) {
    const Rect area = {rectangle.left, rectangle.top, rectangle.right - 1, rectangle.bottom - 1};
    box = {std::min(box.left, area.left), std::min(box.top, area.top),
           std::max(box.right, area.right), std::max(box.bottom, area.bottom)};
    points.push_back({area.left, area.top});
    points.push_back({area.right, area.bottom});
  }
};

HostResult AddZone(const CZone& zone, int32_t index, PageHandle page) try {
  const HostOutline shape(zone);
  const PropertyRequest properties[] = {
      {ZoneProperty::kLexiconSet, LexiconSetOf(zone, page)},
      {ZoneProperty::kClass, static_cast<int32_t>(ZoneClass::kText)},
      {ZoneProperty::kOutputOrder, index},
      {ZoneProperty::kInversion, static_cast<int32_t>(ZoneInversion::kNormal)},
  };
  const ZoneOutline outline = {shape.box, shape.points};
  const int result = CreateZone(kNewZone, properties, &outline);
  if (result >= 0) return HostResult::kOk;
  TraceError("SetRegionIntoDorvane", "zone size error (%d), hPage=%p, zoneind=%d", result, page,
             index);
  return HostResult::kZoneRefused;
} catch (const std::bad_alloc&) {
  return HostResult::kOutOfMemory;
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
