// The preparation of a full page of text, step by step: the best time of each step in milliseconds.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <chrono>

#include "bench/full_page.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_pass.h"
#include "engine/prep/page_skew.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/run_statistics.h"
#include "engine/prep/solid_mask.h"
#include "engine/runtime/settings.h"
#include "engine/zones/rule_lines.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

enum Step { kSkew, kLevels, kSolid, kRules, kApplyRules, kPictures, kRuns, kWholePass, kSteps };
constexpr const char* kNames[kSteps] = {"skew",        "levels",   "solid", "rules",
                                        "apply_rules", "pictures", "runs",  "whole_pass"};

void PagePreparation(benchmark::State& state) {
  SettingsDefaults();
  testkit::ZonedPage zoned(BitmapClone(FullPage()));
  const PageRecord& page = CurrentPage();
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  std::array<double, kSteps> best;
  best.fill(1e9);
  const auto time = [&](Step step, auto&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double, std::milli> taken =
        std::chrono::steady_clock::now() - start;
    best[step] = std::min(best[step], taken.count());
  };
  for (auto _ : state) {
    time(kSkew, [] {
      SkewStateReset();
      AutoDeskew(Deskew::kMeasureOnly);
    });
    PrepBitmaps bitmaps(page, *resolution);
    const Bitmap image = PageRows(page, 0, page.height);
    RulesFound rules;
    time(kLevels, [&] { PageLevelsBuild(page, params, bitmaps); });
    time(kSolid, [&] {
      SolidMaskBuild(bitmaps.page_level3_solid, bitmaps.page_level3, params,
                     SolidOutline::kSmoothed, bitmaps.solid_mask);
    });
    time(kRules, [&] { rules = RuleMasksBuild(params, bitmaps); });
    time(kApplyRules, [&] { RuleMasksApply(image, params, bitmaps, rules); });
    time(kPictures, [&] { PictureCandidates(image, params, bitmaps); });
    time(kRuns, [&] { RunStatsEvaluate(page, params, bitmaps.solid_mask, SolidRegions::kKeep); });
    time(kWholePass, [&] { PreprocessPage(page, kRecognitionPass); });
  }
  for (int step = 0; step < kSteps; ++step) state.counters[kNames[step]] = best[step];
  RuleLinesFree();
}
BENCHMARK(PagePreparation)->Unit(benchmark::kMillisecond)->MinTime(1);

}  // namespace
}  // namespace dorvane
