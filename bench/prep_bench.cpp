// The preparation of a full page of text, step by step: the best time of each step in milliseconds.
#include <benchmark/benchmark.h>

#include "bench/full_page.h"
#include "bench/step_times.h"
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

// Times the preparation steps of one full page, one after another, and then the whole pass on the
// same page. Each round measures the skew, makes new bitmaps and hands them from step to step, so
// the steps must run in the order written. StepTimes keeps the shortest time of each step over the
// rounds, and Show puts these beside the benchmark's own time, which covers the single steps and
// the whole pass together.
enum Step { kSkew, kLevels, kSolid, kRules, kApplyRules, kPictures, kRuns, kWholePass, kSteps };
// Show picks names by step number, so this list must keep the order of the enum. A step added
// without a name here would leave a null pointer to be used as a counter's name.
constexpr const char* kNames[kSteps] = {"skew",        "levels",   "solid", "rules",
                                        "apply_rules", "pictures", "runs",  "whole_pass"};

void PagePreparation(benchmark::State& state) {
  SettingsDefaults();
  testkit::ZonedPage zoned(BitmapClone(FullPage()));
  const PageRecord& page = CurrentPage();
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  StepTimes time(kNames);
  for (auto _ : state) {
    time(kSkew, [] {
      // Reset within the timed step, so that each round measures anew and does not start from the
      // state of the last.
      SkewStateReset();
      AutoDeskew(Deskew::kMeasureOnly);
    });
    // Made outside the timed steps: its cost is part of the benchmark's total but of no counter.
    PrepBitmaps bitmaps(page, *resolution);
    const Bitmap image = PageRows(page, 0, page.height);
    RulesFound rules;
    time(kLevels, [&] { PageLevelsBuild(page, params, bitmaps); });
    time(kSolid, [&] {
      SolidMaskBuild(bitmaps.page_level3_solid, bitmaps.page_level3, params,
                     SolidOutline::kSmoothed, bitmaps.solid_mask);
    });
    // The answer is kept outside the lambda because the next step applies these same rules to the
    // page's rows.
    time(kRules, [&] { rules = RuleMasksBuild(params, bitmaps); });
    time(kApplyRules, [&] { RuleMasksApply(image, params, bitmaps, rules); });
    time(kPictures, [&] { PictureCandidates(image, params, bitmaps); });
    time(kRuns, [&] { RunStatsEvaluate(page, params, bitmaps.solid_mask, SolidRegions::kKeep); });
    time(kWholePass, [&] { PreprocessPage(page, kRecognitionPass); });
  }
  time.Show(state);
  RuleLinesFree();
}
BENCHMARK(PagePreparation)->Unit(benchmark::kMillisecond)->MinTime(1);

}  // namespace
}  // namespace dorvane
