/*
 * Drives ReadUpright with steps that only pretend to read, so that the tests see how the line vote
 * and known words decide whether a page is read again. The engine's status, state and settings are
 * global, and the tests set them by hand.
 */
#include "host/upright_page.h"

#include <gtest/gtest.h>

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
                                 // Runs the interaction hook in mid-reading, which asks for a stop
                                 // if the vote is below 0.
                                 TraceStep(TraceStepCode::kWorkUnit);
                                 return StateHasAny(EngineState::kCancelRequested) ? 1U : 0U;
                               }};
  SettingSet(Setting::kReportProgress, 1);
  StateSet(EngineState::kPreprocessing);  // so that it can be stopped
  // Left by an earlier page, this vote would stop the reading unless ReadUpright cleared it first.
  StatusSet(StatusWord::kLineVote, -1);
  EXPECT_EQ(ReadUpright(steps, true), 0U);
  StateClear(EngineState::kPreprocessing | EngineState::kCancelRequested);
}

// Worn print reads badly whichever way it lies.
TEST(UprightPage, IsReadOnceIfWordsAreKnown) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char* text;
    int32_t verdict;  // of the lines above
    // Three are the first reading, one turned, and a last one as before.
    int readings;
  } cases[] = {{"bad", 0, 1}, {"bad", 2, 1}, {"trwwwtrtrf", 0, 3}, {"trwwwtrtrf", 2, 3}};
  for (const auto& [text, verdict, expected] : cases) {
    int readings = 0;
    const PageSteps steps = {.start_anew = [](PageWay) { return 0U; },
                             .find_zones = [](PrepOption) { return 0U; },
                             .recognise =
                                 [&, line = text, above = verdict] {
                                   ++readings;
                                   ReadingState::ForgetAll();
                                   LineVoteReset();
                                   // Set inside the step, as ReadUpright zeroes the vote just
                                   // before it.
                                   StatusSet(StatusWord::kLineVote, above);
                                   testkit::MadeWord word = testkit::MadeWord::Of(line);
                                   LineVotePass(word.get(), kFirstRun);
                                   return 0U;
                                 }};
    EXPECT_EQ(ReadUpright(steps, {}), 0U);
    EXPECT_EQ(readings, expected) << text << " " << verdict;
  }
}

}  // namespace
}  // namespace dorvane
