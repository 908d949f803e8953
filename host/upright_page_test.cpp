#include "host/upright_page.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/words/cut/line_vote.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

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

// Worn print reads badly whichever way it lies.
TEST(UprightPage, IsReadOnceIfWordsAreKnown) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [text, expected] : {std::pair{"bad", 1}, std::pair{"trwwwtrtrf", 3}}) {
    int readings = 0;
    const PageSteps steps = {.start_anew = [](PageWay) { return 0U; },
                             .find_zones = [](PrepOption) { return 0U; },
                             .recognise =
                                 [&, line = text] {
                                   ++readings;
                                   ReadingState::ForgetAll();
                                   LineVoteReset();
                                   testkit::MadeWord word = testkit::MadeWord::Of(line);
                                   LineVotePass(word.get(), kFirstRun);
                                   return 0U;
                                 }};
    EXPECT_EQ(ReadUpright(steps, {}), 0U);
    EXPECT_EQ(readings, expected) << text;
  }
}

}  // namespace
}  // namespace dorvane
