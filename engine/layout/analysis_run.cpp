/*
 * Takes a page through one or more rounds of layout analysis, each starting from a new LaPage. The
 * callback table carries results between them: zones are turned into regions, the passes work on
 * those, and LaWriteBack stores the outcome before the next page is filled. In text mode the first
 * round leaves flows unjoined, and what follows depends on the conflicts it finds.
 */
#include "engine/layout/analysis_run.h"

#include <algorithm>

#include "engine/layout/text_analysis.h"
#include "engine/layout/zone_regions.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

void Analyze(LaPage& page, LaCallbackTable& table, const LaRunOptions& run, bool flow_joins) {
  page.options = {.flow_joins = flow_joins,
                  .frame_merge = run.regions.frame_merge,
                  .keep_lists = run.regions.keep_lists,
                  .flatten_margins = run.regions.flatten_margins,
                  .join_zones = run.regions.join_zones};
  page.group_text_pass = !run.text_mode;
  ZoneToLaRegions(page, table, true);
  LaAnalyze(page, run.merge);
  LaWriteBack(page, table, WriteBack::kAll);
}

}  // namespace

LaRunOptions LaRunOptionsFor(const LaOptions& regions) {
  const bool plain = SettingGet(Setting::kPlainLayout) == 1;
  // Negative settings count as 0, and mode 0 turns text mode on unless the layout is plain.
  const int mode = std::max(SettingGet(Setting::kLayoutMergeMode), 0);
  return {.regions = regions,
          .merge = {.mode = mode, .may_merge = !plain},
          .text_mode = !plain && mode == 0};
}

LaPage LaNewPage(LaCallbackTable& table) {
  const Rect box = table.PageBox();
  // Page box edges are inclusive: 0 to 99 makes a width of 100.
  return LaPage(box.right - box.left + 1, box.bottom - box.top + 1, &table);
}

bool LaPrepass(LaCallbackTable& table, const LaRunOptions& run) {
  LaPage page = LaNewPage(table);
  page.options = run.regions;
  // The prepass joins flows and zones whatever the caller chose; the change stays in this page's
  // copy.
  page.options.flow_joins = page.options.join_zones = true;
  ZoneToLaRegions(page, table, false);
  LaOptionStep(page);
  LaWriteBack(page, table, WriteBack::kKinds);
  return LaPageShortTest(page);
}

void LaRunOnZones(LaCallbackTable& table, const LaRunOptions& run) {
  LaPage page = LaNewPage(table);
  Analyze(page, table, run, run.regions.flow_joins && !run.text_mode);
  if (!run.text_mode) return;
  const bool has_conflicts = LaTextConflictQuery(page) > 0;
  if (has_conflicts) {
    page.options.flow_joins = run.regions.flow_joins;
    LaRun(page);
    LaWriteBack(page, table, WriteBack::kAll);
  }
  // Needs the write-back above, because the new page reads the zones from the table.
  if (has_conflicts || run.regions.flow_joins) {
    LaPage again = LaNewPage(table);
    Analyze(again, table, run, run.regions.flow_joins);
  }
}

}  // namespace dorvane
