#include "host/upright_page.h"

#include <gtest/gtest.h>

#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

TEST(UprightPage, IsNotStoppedByThePageBefore) {
  const PageSteps steps = {.start_anew = [](PageWay) { return 0U; },
                           .find_zones = [](PrepOption) { return 0U; },
                           .recognise =
                               [] {
                                 TraceStep(TraceStepCode::kWorkUnit);
                                 return StateHasAny(EngineState::kCancelRequested) ? 1U : 0U;
                               }};
  SettingSet(Setting::kReportProgress, 1);
  StateSet(EngineState::kPreprocessing);  // so that it can be stopped
  StatusSet(StatusWord::kLineVote, -1);
  EXPECT_EQ(ReadUpright(steps, true), 0U);
  StateClear(EngineState::kPreprocessing | EngineState::kCancelRequested);
}

}  // namespace
}  // namespace dorvane
