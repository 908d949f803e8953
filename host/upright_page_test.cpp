#include "host/upright_page.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "hostkit/host_api.h"

namespace dorvane {
namespace {

// A reading that is given up may end with a line that votes otherwise.
TEST(UprightPage, IsReadAgainWhenItWasGivenUp) {
  constexpr auto kGivenUp = static_cast<uint32_t>(HostResult::kFault);
  std::vector<PrepOption> turns;
  const PageSteps steps = {.find_zones =
                               [&turns](PrepOption turn) {
                                 turns.push_back(turn);
                                 return 0U;
                               },
                           .recognise =
                               [&turns] {
                                 if (turns.size() > 1) return 0U;
                                 StatusSet(StatusWord::kLineVote, -1);
                                 TraceStep(TraceStepCode::kWorkUnit);
                                 StatusSet(StatusWord::kLineVote, 1);
                                 return kGivenUp;
                               }};
  SettingSet(Setting::kReportProgress, 1);
  EXPECT_EQ(ReadUpright(steps, true), 0U);
  EXPECT_EQ(turns, (std::vector{PrepOption::kNone, PrepOption::kTurnHalf}));
}

}  // namespace
}  // namespace dorvane
