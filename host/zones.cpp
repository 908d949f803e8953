/*
 * Turns the host's zones into engine zones and restricts their characters where the host does.
 * LexiconSetOf makes a character filter and a lexicon set when it first meets a set of characters
 * and keeps them in g_zone_filters, for later zones and for ZoneAllows. ZoneAllows therefore knows
 * of restrictions only after SetRegionIntoDorvane. The filters must be freed while the engine
 * runs, or merely forgotten once it has ended.
 */
#include "host/zones.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/character_properties.h"
#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/romanian.h"
#include "engine/classify/vietnamese.h"
#include "engine/runtime/error.h"
#include "engine/zones/zone_calls.h"
#include "host/host_log.h"
#include "host/language_setup.h"
#include "host/plain_marks.h"
#include "host/vietnamese_capitals.h"

namespace dorvane {
namespace {

constexpr size_t kMostFilterCharacters = 256;

// What the zones with one set of characters share.
struct ZoneFilter {
  uint32_t character_set;
  std::u16string characters;
  int char_filter;
  int lexicon_set;
};
std::vector<ZoneFilter> g_zone_filters;

std::u16string CharactersOfSet(PageHandle page, uint32_t character_set) {
  // A negative count becomes 0; cast as it is, it would ask for a huge string.
  std::u16string characters(
      static_cast<size_t>(std::max(ChrPageGetNumberOfEnabledInSet(page, character_set), 0)), 0);
  ChrPageUGetEnabledInSet(page, character_set, characters.data());
  return characters;
}

// 0 for what the engine can't read on this page.
uint8_t EngineCode(char16_t character) {
  if (VietnameseEnabled()) {
    // A restricted zone that allows "Ụ" must let the engine read "ụ" for it.
    const char16_t small = SmallOfVietnameseCapital(character);
    return UnicodeToVietCode(small != 0 ? small : character);
  }
  uint8_t code = 0;
  const uint32_t result = ChrConvUnicode2CP(CedillaForComma(character), CurrentCodePage(), &code);
  return result == 0 ? code : 0;
}

// The character, and marks that are the same to the host: it gets their plain form.
std::u16string FormsOf(char16_t character) {
  // The plain form may be the character itself; EngineCodes drops the duplicate. The loop goes the
  // other way: for "'" it adds the printed quotes that stand for it.
  std::u16string forms = {character, PlainMark(character)};
  for (const char16_t mark : kPrintedMarks) {
    if (PlainMark(mark) == character) forms += mark;
  }
  return forms;
}

// A zone whose characters this page's languages don't have isn't free to have all others: it's left
// unread.
std::string EngineCodes(std::u16string_view characters) {
  std::string codes;
  for (const char16_t character : characters) {
    for (const char16_t form : FormsOf(character)) {
      const auto code = static_cast<char>(EngineCode(form));
      if (code != 0 && codes.find(code) == codes.npos && codes.size() < kMostFilterCharacters) {
        codes += code;
      }
    }
  }
  if (codes.empty() && !characters.empty()) codes += static_cast<char>(kRejectedCode);
  return codes;
}

// The pointer lasts only until g_zone_filters grows or is emptied.
const ZoneFilter* FindFilter(const CZone& zone) {
  const auto known =
      std::ranges::find(g_zone_filters, zone.character_set, &ZoneFilter::character_set);
  return known != g_zone_filters.end() ? &*known : nullptr;
}

int LexiconSetOf(const CZone& zone, PageHandle page) {
  // Nothing is stored for these zones, so ZoneAllows lets them have every character.
  if (zone.character_set == kCharacterSetAll || !sts_DvnEnableConstraints) {
    return PageLexiconSetId();
  }
  if (const ZoneFilter* known = FindFilter(zone)) return known->lexicon_set;
  std::u16string characters = CharactersOfSet(page, zone.character_set);
  const int filter = CreateCharFilter(EngineCodes(characters));
  // The zone keeps the page's own items, and with them its languages; only the filter is added.
  EngineVector<LexiconSetEntry> items = LexiconSetGetItems(PageLexiconSetId());
  items.push_back({LexiconItem::kCharFilter, filter});
  const int set = CreateLexiconSet(items, 1);
  g_zone_filters.push_back({zone.character_set, std::move(characters), filter, set});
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
  // The index is the host's, so skipped zones leave gaps in the order: behind one picture the
  // first text zone has 1.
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
  // Filters of an earlier page must go first, as FindFilter goes by the set's number alone, while
  // the characters behind it come from the page.
  FreeZoneFilters();
  // Stays so unless AddZone runs at least once; then the last call's result counts.
  HostResult result = HostResult::kNoTextZones;
  for (int32_t i = 0; i < page.OCRZoneCount(); ++i) {
    if (!IsReadHere(page.OCRZone(i))) continue;
    result = AddZone(page.OCRZone(i), i, handle);
    if (result != HostResult::kOk) break;
  }
  SetEnableSubstitutions(sts_bEnableSubstitutions);
  return TraceReturn("SetRegionIntoDorvane", result);
}

bool ZoneAllows(const CPage& page, const LETTER& letter, char16_t character) {
  if (letter.zone >= page.OCRZoneCount()) return true;  // a zone that was found
  const ZoneFilter* filter = FindFilter(page.OCRZone(letter.zone));
  // The exact character is sought among the host's, without the other forms that FormsOf gives the
  // engine.
  return filter == nullptr || filter->characters.find(character) != std::u16string::npos;
}

void FreeZoneFilters() {
  for (const ZoneFilter& filter : g_zone_filters) {
    // The lexicon set refers to the filter, so it goes first.
    DeleteLexiconSet(filter.lexicon_set);
    DeleteCharFilter(filter.char_filter);
  }
  ForgetZoneFilters();
}

void ForgetZoneFilters() {
  // Calls nothing in the engine, whose numbers are void once it has ended. While it runs, this
  // alone would leave its sets and filters behind.
  g_zone_filters = {};
}

}  // namespace dorvane
