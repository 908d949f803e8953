/*
 * Runs layout analysis on a page document as the settings ask. A page that is just one table may
 * take a short path that runs only the table pass. Otherwise the settings are turned into options
 * or end the run, and the zone metrics are refreshed before anything reads them. Then either the
 * order alone is worked out and written back, or a first pass, an optional joining of fragments
 * and the full run follow each other on the same backend.
 */
#include "engine/layout/document_layout.h"

#include <optional>

#include "engine/document/zone_metrics.h"
#include "engine/layout/analysis_run.h"
#include "engine/layout/document_backend.h"
#include "engine/layout/zone_graph.h"
#include "engine/layout/zone_regions.h"
#include "engine/layout/zone_table_backend.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// The zones are nothing but the cells of one table.
bool IsOneTable(const DocPage& page) {
  // An empty page has no first zone to take the table from, so it doesn't count as a table.
  if (page.zones.IsEmpty()) return false;
  const DocTable* table = page.zones.first->table;
  for (const DocZone& zone : page.zones) {
    if (zone.table == nullptr || zone.table != table) return false;
  }
  return true;
}

void AnalyseTables(LaCallbackTable& table) {
  // The page gets a fixed square size here; nothing is measured for it.
  constexpr int32_t kSide = 1700;
  LaPage page(kSide, kSide, nullptr);
  ZoneToLaRegions(page, table, false);
  LaTablePass(page);
  LaWriteBack(page, table, WriteBack::kAll);
}

struct Options {
  LaOptions regions;
  bool joins_by_graph = false;  // fragments of one block are joined first
};

// What the settings ask for; nothing when the zones are to keep their layout.
std::optional<Options> OptionsFromSettings(DocPage& page) {
  const int layout = SettingGet(Setting::kDocumentLayout);
  if (layout == 0) {
    // This happens before the early return below, so the cell flags are cleared even when the
    // zones keep their layout.
    for (DocZone& zone : page.zones) zone.layout_flags &= ~uint32_t{kTableCell};
  }
  // A layout setting of 1 overrides the wish to keep the zones as they are.
  if (layout != 1 && SettingGet(Setting::kKeepZoneLayout) == 1) return std::nullopt;
  const bool plain = SettingGet(Setting::kPlainLayout) == 1;
  const bool joins = layout == 1 || !plain;
  // With layout 1 only the kFlattenMargins setting flattens margins. With other values a layout
  // that isn't plain does so too. Margin zones need layout 1 without flattening, so the two never
  // occur together.
  const bool flatten = SettingGet(Setting::kFlattenMargins) == 1 || (layout != 1 && !plain);
  return Options{.regions = {.flow_joins = joins,
                             .caption_merge = joins,
                             .frame_merge = joins,
                             .keep_lists = (SettingGet(Setting::kKeepListZones) & 0xFFFF) != 0,
                             .margin_zones = layout == 1 && !flatten,
                             .merge_margins = flatten,
                             .flatten_margins = flatten},
                 .joins_by_graph = !plain && SettingGet(Setting::kJoinZonesByGraph) != 0};
}

void JoinByGraph(DocPage& page, LaCallbackTable& table) {
  for (const ZonePair& pair : ZoneGraphMerge(page)) {
    // The first zone of a pair absorbs the second. It is marked before the join, and stays marked
    // whatever ZoneJoin returns.
    pair.first->state |= kZoneChanged | kZoneSplit;
    table.ZoneJoin(static_cast<uint32_t>(pair.first->id), static_cast<uint32_t>(pair.second->id));
  }
}

// Without a way to the zones no pass can change them.
void Reorder(LaCallbackTable& table, const LaRunOptions& run) {
  LaPage page = LaNewPage(table);
  page.regions.callbacks = nullptr;
  // Everything that would join regions is off. Lists and margins follow the run's options, since
  // they still affect the order.
  page.options = {.flow_joins = false,
                  .caption_merge = false,
                  .frame_merge = false,
                  .keep_lists = run.regions.keep_lists,
                  .margin_zones = false,
                  .merge_margins = run.regions.merge_margins,
                  .flatten_margins = run.regions.flatten_margins};
  ZoneToLaRegions(page, table, false);
  LaAnalyzeFull(page, run.merge);
  LaWriteBack(page, table, WriteBack::kOrder);
}

}  // namespace

void RunDocumentLayout(DocPage& page, DocLayout what) {
  const int layout = SettingGet(Setting::kDocumentLayout);
  // This path comes before the options are read, so neither kKeepZoneLayout nor the requested kind
  // of run matters to it.
  if (layout == 1 && StateHasAny(EngineState::kPageAutoZoned) && IsOneTable(page)) {
    LaZoneTable table;
    AnalyseTables(table);
    return;
  }
  const std::optional<Options> options = OptionsFromSettings(page);
  if (!options) return;
  if (layout != 0) page.flags |= kLayoutMatters;
  // Has to come before the backend is used, because the analysis reads the boxes of the zones.
  DocZoneMetricsFromLines(page, true);
  LaDocumentPage table(page);
  const LaRunOptions run = LaRunOptionsFor(options->regions);
  if (what == DocLayout::kOrder) {
    Reorder(table, run);
    return;
  }
  // A short page skips the joining by graph but still gets the full run. The joining changes
  // zones, so it has to be finished before LaRunOnZones reads them.
  const bool is_short = LaPrepass(table, run);
  if (options->joins_by_graph && !is_short) JoinByGraph(page, table);
  LaRunOnZones(table, run);
}

}  // namespace dorvane
