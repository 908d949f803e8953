/*
 * Checks which steps reach the host's hook and when a word event can be read. The fixture installs
 * a hook that notes each step in g_host and, unless told not to, tries to read an event from
 * inside it. Settings and state are reset around each test, since the tests change both.
 */
#include "engine/runtime/word_event.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// A host that notes every step and reads the events.
struct Host {
  std::vector<TraceStepCode> steps;
  std::vector<WordEventRecord> events;
  bool reads = true;
};
// Global because the lambda given to SetInteractionHook captures nothing.
Host g_host;

class Trace : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    SettingsDefaults();
    g_host = {};
    SetInteractionHook([](TraceStepCode code) {
      g_host.steps.push_back(code);
      WordEventRecord record;
      if (g_host.reads && WordEventGet(record) == 0) g_host.events.push_back(record);
    });
  }
  void TearDown() override {
    SetInteractionHook(nullptr);
    SettingsDefaults();
    StatusSet(StatusWord::kState, 0);
  }
};

TEST_F(Trace, FatalStepAlwaysReachesTheHostAndStopsLaterCalls) {
  SettingSet(Setting::kReportProgress, 0);
  TraceStep(TraceStepCode::kWorkUnit);
  EXPECT_TRUE(g_host.steps.empty());
  // Progress is switched off, which silences the work unit above but not a fatal step.
  ReportFatalStep(FatalStepCode::kBadPageTextToken);
  EXPECT_EQ(g_host.steps, std::vector{TraceStepCode::kFatalStep});
  EXPECT_EQ(StatusGet(StatusWord::kFatalStep), 12);
  EXPECT_EQ(ApiStateCheck(ApiCall::kStartSession), Result(EngineError::kNotAllowed));
}

TEST_F(Trace, WordEventsAreReadFromInsideTheHook) {
  ReportWordEvent({1, 2, 3, 4}, 5, "off by default");
  EXPECT_TRUE(g_host.steps.empty());

  SettingSet(Setting::kReportWordEvents, 1);
  ReportWordEvent({1, 2, 3, 4}, 5, std::string(50, 'x'));
  // This overwrites only the kind and the box, so the value 5 and the 43 letters of the event
  // before must still be there.
  ReportBoxEvent(WordEventKind::kInWork, {10, 20, 30, 40});
  ASSERT_EQ(g_host.events.size(), 2u);
  EXPECT_EQ(g_host.events[0].kind, WordEventKind::kFinished);
  const WordEventRecord& removed = g_host.events[1];
  EXPECT_EQ(removed.kind, WordEventKind::kInWork);
  // Rect lists left, top, right, bottom: {10, 20, 30, 40} has its top at 20 and its right side at
  // 30.
  EXPECT_EQ(removed.top, 20);
  EXPECT_EQ(removed.right, 30);
  EXPECT_EQ(removed.value, 5);
  EXPECT_EQ(std::string(removed.text), std::string(43, 'x'));
}

TEST_F(Trace, WordEventsAreLostWhenNobodyReadsThem) {
  SettingSet(Setting::kReportWordEvents, 1);
  g_host.reads = false;
  ReportBoxEvent(WordEventKind::kInWork, {});
  EXPECT_EQ(g_host.steps.size(), 1u);
  WordEventRecord record;
  // The pending mark ended with the hook, so this read comes too late.
  EXPECT_EQ(WordEventGet(record), Result(EngineError::kNotAllowed));

  StateSet(EngineState::kCancelRequested);
  // After a cancel request the hook is not called, and the count stays at 1.
  ReportBoxEvent(WordEventKind::kInWork, {});
  EXPECT_EQ(g_host.steps.size(), 1u);
}

}  // namespace
}  // namespace dorvane
