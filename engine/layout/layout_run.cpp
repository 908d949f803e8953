#include "engine/layout/layout_run.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/layout/analysis_run.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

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

bool HasTextLines(const LineShape& shape) {
  return shape.words > 2 || shape.length > 12;
}

// Looks for columns of text among the zones.
class ColumnTest {
 public:
  explicit ColumnTest(LaCallbackTable& table) : table_(table) {
    for (const LaZone& zone : table.Zones()) places_.push_back({zone, table.ZoneTextBox(zone.id)});
  }

  bool HasColumns() {
    return std::any_of(places_.begin(), places_.end(),
                       [this](Place& place) { return StandsBesideText(place); });
  }

 private:
  struct Place {
    LaZone zone;
    Rect box;
    std::optional<bool> is_text = {};  // once somebody has asked
  };

  // Whether text stands beside a zone, to the right of its left edge. Beside a table any will do.
  bool StandsBesideText(Place& place) {
    const Rect& box = place.box;
    const bool is_table = table_.ZoneFlag(place.zone.id, kTableZone);
    EngineVector<Place*> beside;
    for (Place& other : places_) {
      if (&other == &place || other.zone.table_id != -1 || other.box.top > box.bottom ||
          other.box.bottom < box.top) {
        continue;
      }
      if (is_table && (other.box.left > box.left || other.box.right < box.right)) return true;
      if (other.box.left > box.left) beside.push_back(&other);
    }
    return std::any_of(beside.begin(), beside.end(),
                       [this](Place* other) { return IsText(*other); }) &&
           IsText(place);
  }

  bool IsText(Place& place) {
    constexpr int32_t kFewLines = 3;
    if (!place.is_text) {
      place.is_text = table_.ZoneLineCount(place.zone.id) >= kFewLines &&
                      ColumnLineCount(place.box) > kFewLines &&
                      HasTextLines(ZoneLineShape(table_, place.zone.id));
    }
    return *place.is_text;
  }

  // Gaps between lines may have parted a column into zones that share both sides.
  int32_t ColumnLineCount(const Rect& box) const {
    constexpr int32_t kSameSide = 10;
    int32_t lines = 0;
    for (const Place& part : places_) {
      if (std::abs(part.box.left - box.left) <= kSameSide &&
          std::abs(part.box.right - box.right) <= kSameSide) {
        lines += table_.ZoneLineCount(part.zone.id);
      }
    }
    return lines;
  }

  LaCallbackTable& table_;
  EngineVector<Place> places_;
};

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

}  // namespace

void LayoutInit(LaTrialFunction trial) {
  ZoneLayoutInit();
  SetLaTrial(trial);
  SetLayoutHooks({.reset_settings = AutoZoneSettingsReset,
                  .drop_border_noise = ZonesDropBorderNoise,
                  .precheck = AutoZonePrecheck,
                  .auto_zone = AutoZone});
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
}

void AutoZonePrecheck() {
  LaZoneTable table;
  if (!IsPlainPage(table) || ColumnTest(table).HasColumns()) return;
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
  StateSet(EngineState::kPageAutoZoned);
}

}  // namespace dorvane
