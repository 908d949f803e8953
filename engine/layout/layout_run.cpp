#include "engine/layout/layout_run.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>

#include "engine/layout/analysis_run.h"
#include "engine/plan/page_plan.h"
#include "engine/plan/plan_zones.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/runtime/median.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

LaRunOptions OptionsFromSettings() {
  const bool plain = SettingGet(Setting::kPlainLayout) == 1;
  const bool flatten = !plain && SettingGet(Setting::kFlattenMargins) == 1;
  return LaRunOptionsFor(
      {.flow_joins = !plain,
       .caption_merge = !plain,
       .frame_merge = !plain,
       .keep_lists = !plain && (SettingGet(Setting::kKeepListZones) & 0xFFFF) != 0,
       .margin_zones = !flatten,
       .merge_margins = flatten,
       .flatten_margins = flatten,
       .join_zones = false});
}

// --- Before the analysis ---

struct LineShape {
  int32_t words = 0;   // in a line, on average
  int32_t length = 0;  // of a line, in heights of its first word
};

LineShape ZoneLineShape(LaCallbackTable& table, uint32_t zone) {
  const EngineVector<LaWord> words = table.ZoneWords(zone);
  if (words.empty()) return {};
  int32_t lines = 1, sum = 0, length = 0;
  size_t first = 0;
  for (size_t i = 1; i < words.size(); ++i) {
    if (words[i].line == words[i - 1].line) continue;
    const Rect& start = words[first].box;
    const int32_t height = start.bottom - start.top;
    if (height != 0) length = (words[i - 1].box.right - start.left + 1) / height + 1;
    sum += length;
    first = i;
    ++lines;
  }
  return {static_cast<int32_t>(words.size()) / lines, sum / lines};
}

bool IsText(const LineShape& shape) {
  return shape.words > 2 || shape.length > 12;
}

// Whether text stands beside a zone, to the right of its left edge. Beside a table any will do.
bool StandsBesideText(LaCallbackTable& table, const EngineVector<LaZone>& zones,
                      const LaZone& zone) {
  constexpr int32_t kFewLines = 3;
  const Rect box = table.ZoneTextBox(zone.id);
  EngineVector<LaZone> beside;
  for (const LaZone& other : zones) {
    const Rect place = table.ZoneTextBox(other.id);
    if (other.id == zone.id || other.table_id != -1 || place.top > box.bottom ||
        place.bottom < box.top) {
      continue;
    }
    if (table.ZoneFlag(zone.id, kTableZone) && (place.left > box.left || place.right < box.right)) {
      return true;
    }
    if (place.left > box.left) beside.push_back(other);
  }
  const auto is_text = [&table](const LaZone& other) {
    return table.ZoneLineCount(other.id) > kFewLines && IsText(ZoneLineShape(table, other.id));
  };
  return std::any_of(beside.begin(), beside.end(), is_text) && is_text(zone);
}

bool HasColumns(LaCallbackTable& table) {
  const EngineVector<LaZone> zones = table.Zones();
  return std::any_of(zones.begin(), zones.end(),
                     [&](const LaZone& zone) { return StandsBesideText(table, zones, zone); });
}

// A page with little but text: larger than a card, without pictures inside its margins.
bool IsPlainPage(LaCallbackTable& table) {
  constexpr int32_t kCardWidth = 1016, kCardHeight = 635, kMargin = 25;
  const Rect page = table.PageBox();
  if (page.right <= kCardWidth && page.bottom <= kCardHeight) return false;
  const EngineVector<LaPicture> pictures = table.Pictures();
  return std::none_of(pictures.begin(), pictures.end(), [&page](const LaPicture& picture) {
    return picture.box.left >= kMargin && picture.box.top >= kMargin &&
           picture.box.right <= page.right - kMargin && picture.box.bottom <= page.bottom - kMargin;
  });
}

// --- The neighbouring page ---

struct Side {
  // How far a place lies from this side of the page, towards its middle.
  int32_t Distance(int32_t x) const { return is_left ? x - page.left : page.right - x; }
  int32_t OuterEnd(const Rect& box) const { return Distance(is_left ? box.left : box.right); }
  int32_t InnerEnd(const Rect& box) const { return Distance(is_left ? box.right : box.left); }

  Rect page;
  bool is_left;
};

bool MostAgree(EngineVector<int32_t> ends) {
  constexpr int32_t kPlay = 10;
  const int32_t middle = Median(ends);
  return 2 * std::ranges::count_if(
                 ends, [middle](int32_t end) { return std::abs(end - middle) <= kPlay; }) >
         std::ssize(ends);
}

// A scanner that doesn't part the pages of a book shows a strip of the next one. Its lines are cut
// by the edge of the image, and the inner margins of both pages lie beside them. Notes in the
// margin of a page stand closer to its text. An outer column of a table may reach the edge, too,
// but only running text begins or ends on one line while its words don't.
void DropNeighbouringPage(LaCallbackTable& table, const Side& side) {
  constexpr int32_t kWidest = 254, kAtEdge = 5, kFewestLines = 5, kInnerMargins = 80;
  const EngineVector<LaZone> zones = table.Zones();
  int32_t cut_lines = 0, width = 0;
  // Where lines end towards the middle of the page, and where their outermost words do.
  EngineVector<int32_t> line_ends, word_ends;
  std::optional<int32_t> page_text;  // where it begins
  for (const LaZone& zone : zones) {
    const Rect box = table.ZoneTextBox(zone.id);
    const int32_t inner_end = side.InnerEnd(box);
    if (inner_end > kWidest) {
      page_text = std::min(page_text.value_or(INT32_MAX), side.OuterEnd(box));
      continue;
    }
    const int32_t cut_before = cut_lines;
    int32_t line = 0;
    for (const LaWord& word : table.ZoneWords(zone.id)) {
      const int32_t end = side.InnerEnd(word.box);
      if (word.line != line) {
        line_ends.push_back(end);
        word_ends.push_back(end);
      }
      line = word.line;
      line_ends.back() = std::max(line_ends.back(), end);
      word_ends.back() = std::min(word_ends.back(), end);
      cut_lines += side.OuterEnd(word.box) <= kAtEdge;
    }
    if (cut_lines > cut_before) width = std::max(width, inner_end);
  }
  if (!page_text || *page_text - width < kInnerMargins) return;
  if (cut_lines < kFewestLines || 2 * cut_lines < std::ssize(line_ends)) return;
  if (!MostAgree(line_ends) || MostAgree(word_ends)) return;
  for (const LaZone& zone : zones) {
    if (ZoneIsOfHost(static_cast<int>(zone.id))) continue;
    const Rect box = table.ZoneTextBox(zone.id);
    if (side.OuterEnd(box) < width && side.InnerEnd(box) <= kWidest) table.ZoneReclassify(zone.id);
  }
}

// What stands beside the flow of the text, and where its columns begin, the plan of the page tells.
// The type of a zone still says so when a later look has found text in it.
void ForgetPlaces() {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    ZoneLayout& layout = ZoneLayoutOf(zone);
    layout.layout_flags &= ~kGroupStart;
    const bool stands_apart =
        layout.kind == DocZoneKind::kCaption || ZoneGetType(zone) == ZoneType::kEdgeText;
    const bool has_picture = layout.column_number != kDocUnset;
    if (!stands_apart || has_picture) continue;
    layout.kind = DocZoneKind::kText;
    if (ZoneTypeIsCompound(zone)) continue;
    layout.layout_flags &= ~kTableZone;
    ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kPlain);
  }
}

}  // namespace

void LayoutInit(LaTrialFunction trial) {
  ZoneLayoutInit();
  SetLaTrial(trial);
  SetLayoutHooks({.reset_settings = AutoZoneSettingsReset,
                  .drop_border_noise = ZonesDropBorderNoise,
                  .precheck = AutoZonePrecheck,
                  .auto_zone = AutoZone,
                  .free_plan = PagePlanFree});
}

void AutoZoneSettingsReset() {
  SettingSet(Setting::kPlainLayout, 0);
  SettingSet(Setting::kKeepZoneLayout, 0);
}

void ZonesDropBorderNoise() {
  LaZoneTable table;
  LaPage page = LaNewPage(table);
  for (const LaZone& zone : table.Zones()) {
    page.regions.texts.New(zone.id, table.ZoneTextBox(zone.id), LaTextAttributes{.lines = 12});
  }
  LaBorderNoiseRemove(page);
  for (const bool is_left : {true, false}) DropNeighbouringPage(table, {table.PageBox(), is_left});
}

void AutoZonePrecheck() {
  LaZoneTable table;
  if (!IsPlainPage(table) || HasColumns(table)) return;
  EngineVector<int> plain;
  for (const LaZone& zone : table.Zones()) {
    if (table.ZoneFlag(zone.id, kTableZone) || table.ZoneMark(zone.id)) {
      SettingSet(Setting::kLayoutMergeMode, 1);
      return;
    }
    plain.push_back(static_cast<int>(zone.id));
  }
  if (plain.empty()) return;
  ZonesMerge(plain, {.takes_rules = true});
  ZonesResolveOverlaps();
  ZonesSplitDisconnected();
}

void AutoZone() {
  LaZoneTable table;
  const LaRunOptions run = OptionsFromSettings();
  LaPrepass(table, run);
  LaRunOnZones(table, run);
  ForgetPlaces();
  ZonesFollowPlan();
  StateSet(EngineState::kPageAutoZoned);
}

}  // namespace dorvane
