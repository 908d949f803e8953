// Automatic zoning of drawn pages: the best time of the whole and of its larger steps, in
// milliseconds.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "bench/step_times.h"
#include "engine/prep/inverse_blocks.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/picture_confirm.h"
#include "engine/prep/preprocessing.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/solid_blobs.h"
#include "engine/prep/solid_mask.h"
#include "engine/prep/text_masks.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/zoned_page.h"
#include "testkit/zoning_pages.h"

namespace dorvane {
namespace {

// kSteps comes last because it counts the others and sizes kNames. A new step goes before it, with
// its name at the same position.
enum Step { kLevels, kInverse, kSolid, kRules, kBlobs, kPictures, kText, kWhole, kSteps };
constexpr const char* kNames[kSteps] = {"levels", "inverse",  "solid", "rules",
                                        "blobs",  "pictures", "text",  "whole"};

// The pages are drawn at the first call and kept, so later benchmarks reuse them and the
// references stay valid.
const std::vector<testkit::ZoningPage>& Pages() {
  static const std::vector<testkit::ZoningPage> pages = testkit::DrawZoningPages();
  return pages;
}

// Each round times the whole of zoning first, then runs its larger steps one by one on bitmaps of
// its own. The steps are a second run beside the whole, not a measurement within it.
void AutomaticZoning(benchmark::State& state) {
  const testkit::ZoningPage& drawn = Pages()[static_cast<size_t>(state.range(0))];
  state.SetLabel(drawn.name);
  SettingsDefaults();
  // Has to follow SettingsDefaults, which would otherwise come after this choice of form.
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  testkit::ZonedPage zoned(drawn.page.image);
  const PageRecord& page = CurrentPage();
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  StepTimes time(kNames);
  for (auto _ : state) {
    PrepAcquisitionReset();
    // Zones found in the round before must not be there when the whole is timed again.
    ZonesRemoveAll();
    time(kWhole, [] {
      PreprocessWorker(PrepOption::kFindZones | PrepOption::kTestResolution |
                       PrepOption::kFindPictures | PrepOption::kFindInverted);
    });
    // New bitmaps for each round, made outside the timed steps, because the steps write into them.
    PrepBitmaps bitmaps(page, *resolution);
    bitmaps.page_level1_strict = BitmapCloneBlank(bitmaps.page_level1);
    bitmaps.page_level2 = BitmapCloneBlank(bitmaps.solid_mask);
    const Bitmap image = PageRows(page, 0, page.height);
    RulesFound rules;
    // From here on each step works on what the earlier ones left in the bitmaps, so their order
    // can't change. The rules found by one step are also passed on to the check of pictures.
    time(kLevels, [&] { PageLevelsBuild(page, params, bitmaps); });
    time(kInverse, [&] { FindLongStrokes(image, params, nullptr, bitmaps); });
    time(kSolid, [&] {
      SolidMaskBuild(bitmaps.page_level3_solid, bitmaps.page_level3, params, SolidOutline::kAsFound,
                     bitmaps.solid_mask);
      SolidMaskGrow({}, bitmaps);
    });
    time(kRules, [&] {
      rules = RuleMasksBuild(params, bitmaps);
      RuleMasksApply(image, params, bitmaps, rules);
    });
    // One shift more than the working resolution has: shifts of 1 and 1 become 2 and 2, which
    // halves each side once more.
    const ReductionShifts level2 = {resolution->shifts.x + 1, resolution->shifts.y + 1};
    time(kBlobs, [&] { SplitSolidBlobs(page, bitmaps.solid_mask, level2); });
    time(kPictures, [&] { PictureConfirm(image, params, rules, bitmaps); });
    time(kText, [&] {
      bitmaps.page_level2_text = MaskReduced(bitmaps.page_level1);
      TextCandidatesClean(params, bitmaps);
      TextMaskBuild(params, SolidRegionsOnPage::kSome, bitmaps);
    });
  }
  time.Show(state);
  PrepPageDataFree();
}
// The range gives the indexes 0 to 7 into Pages(), so there must be at least eight pages. Each
// runs for half a second or longer.
BENCHMARK(AutomaticZoning)->DenseRange(0, 7)->Unit(benchmark::kMillisecond)->MinTime(0.5);

}  // namespace
}  // namespace dorvane
