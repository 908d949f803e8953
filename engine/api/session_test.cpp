/*
 * Tests the engine's life from outside: which calls are allowed when, what outlasts a session, and
 * whether a shutdown gives everything back. The Session tests find an engine that is already
 * started and leave it started, while the Startup tests start it themselves. The last test repeats
 * a whole page run while the heap refuses a later request each time, and checks after every round
 * that no memory or pool item is left.
 */
#include "engine/api/session.h"

#include <gtest/gtest.h>

#include "engine/api/memory_use.h"
#include "engine/api/recognition.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_calls.h"
#include "testkit/engine_fixture.h"
#include "testkit/engine_reading.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

using Session = testkit::EngineTest;

TEST_F(Session, CallsAreRefusedInTheWrongPlace) {
  // Refused because the engine already runs when the test begins.
  EXPECT_EQ(D_StartupIcr({}), kNotAllowed);
  EXPECT_EQ(EndSession(), kNotAllowed);
  EXPECT_EQ(EndPage(), kNotAllowed);
  EXPECT_EQ(D_StartSession(), 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
  // Allowed in an open session even though no page was loaded.
  EXPECT_EQ(EndPage(), 0);
  EXPECT_EQ(EndSession(), 0);
  EXPECT_EQ(EngineShutdown(), 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
  // Brings back the started engine that the test found.
  EXPECT_EQ(D_StartupIcr({}), 0);
}

TEST_F(Session, RecognitionDataOutlivesIt) {
  D_StartSession();
  // Only the flags are set, with no data loaded, so the test covers what EndSession does with the
  // state and not with the data itself.
  StateSet(EngineState::kRecognitionDataLoaded | EngineState::kCharsetTableLoaded |
           EngineState::kLoadingPageText);
  StatusSet(StatusWord::kCodePage, 1252);
  EndSession();
  EXPECT_TRUE(StateHasAny(EngineState::kRecognitionDataLoaded));
  EXPECT_TRUE(StateHasAny(EngineState::kCharsetTableLoaded));
  EXPECT_FALSE(StateHasAny(EngineState::kLoadingPageText));
  EXPECT_EQ(StatusGet(StatusWord::kCodePage), 1252);
}

TEST_F(Session, SettingsOfCharacterSizesCountAtOnce) {
  SetRecognitionResolution(300, 300);
  const int before = CurrentResolution().min_char_height;
  SettingsSetList(PropertyRequests{{Setting::kSmallestCharacter, 10}});
  // In whole numbers 10 * 300 / 152 is 19. The new size shows without another
  // SetRecognitionResolution, through the hook that StartModules sets.
  EXPECT_EQ(CurrentResolution().min_char_height, 10 * 300 / 152);
  EXPECT_LT(before, CurrentResolution().min_char_height);
}

TEST_F(Session, ShutDownWorksFromAnywhere) {
  // Each round ends with the session closed and the engine started, which is where the next one
  // has to begin.
  for (const bool after_a_fatal_step : {false, true}) {
    D_StartSession();
    CreateZone(kNewZone, {}, RectList{{0, 0, 10, 10}});
    if (after_a_fatal_step) ReportFatalStep(FatalStepCode::kInconsistentWord);
    // The answer is kNotAllowed because a session is open, yet the engine is down: the next lines
    // find no memory in use and can start it again.
    EXPECT_EQ(EngineShutdown(), kNotAllowed);
    EXPECT_EQ(MemoryUseGet().used, 0);
    EXPECT_EQ(D_StartupIcr({}), 0);
    EXPECT_EQ(D_StartSession(), 0);
    // The zone created before the shutdown must not turn up in the new session.
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 0);
    EXPECT_EQ(EndSession(), 0);
  }
}

TEST_F(Session, MemoryLimitsAreSetAndReadByNumber) {
  D_StartSession();
  // A reserve as large as the limit is refused; 10 out of 100 is accepted.
  EXPECT_EQ(MemorySettingsSet({{MemoryProperty::kLimit, 100}, {MemoryProperty::kReserve, 100}}),
            Result(EngineError::kBadArgument));
  EXPECT_EQ(MemorySettingsSet({{MemoryProperty::kLimit, 100}, {MemoryProperty::kReserve, 10}}), 0);
  PropertyRequest reserve(MemoryProperty::kReserve);
  EXPECT_EQ(MemorySettingsGet({&reserve, 1}), 0);
  EXPECT_EQ(reserve.value, 10);
  MemoryUse use;
  EXPECT_EQ(GetMemoryUse(use), 0);
  // The reserve of 10 is not taken off what counts as available.
  EXPECT_EQ(use.available, 100 - use.used);
}

// Every failed start has to clean up after itself, since the next one follows without a shutdown.
TEST(Startup, RefusesWhatItCannotWorkWith) {
  const PropertyRequest unknown(static_cast<StartupProperty>(99), 1);
  EXPECT_EQ(D_StartupIcr({unknown}), Result(EngineError::kNoSuchProperty));
  EXPECT_EQ(D_StartupIcr({{StartupProperty::kMemoryBudget, 100}}),
            Result(EngineError::kBadArgument));
  // As large as kLeastFreeMemory in the session code, which is not enough, because that amount
  // must be free after the memory is set up.
  EXPECT_EQ(D_StartupIcr({{StartupProperty::kMemoryBudget, 60'000}}),
            Result(EngineError::kOutOfMemory))
      << "nothing could be read with it";
  EXPECT_EQ(MemoryUseGet().used, 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
}

// Returns at the first error without closing anything; the caller's EngineShutdown has to cope
// with wherever it stopped.
int ReadPage(const Bitmap& image) {
  if (const int error = D_StartupIcr({})) return error;
  if (const int error = D_StartSession()) return error;
  if (const int error = testkit::LoadEnglish()) return error;
  if (const int error = testkit::LoadPage(image)) return error;
  const int zone = CreateZone(kNewZone, {{ZoneProperty::kName, "a name that needs memory"}},
                              RectList{{0, 0, image.width() - 1, image.height() - 1}});
  // CreateZone answers with a zone number, so only a negative result is an error.
  if (zone < 0) return zone;
  if (const int error = D_ResetRecognition(1)) return error;
  return D_Recognize();
}

TEST(Startup, EveryRefusalOfTheHeapEndsCleanly) {
  const Bitmap image = testkit::ThreeLinesOfText();
  // Taken after the image is made, so that memory the image may hold doesn't count as a leak.
  const int64_t used_before = MemoryUseGet().used;
  int refusals = 0;
  // Ends with the first round in which the heap had nothing to refuse, that is, when the whole run
  // got through.
  for (bool is_refused = true; is_refused;) {
    const testkit::FailingHeap heap(refusals + 1);
    const int result = CallResult([&image] { return ReadPage(image); });
    // Runs while `heap` still exists, so the cleanup takes place under the same conditions.
    EngineShutdown();
    is_refused = heap.Refused();
    // Sorting, for one, also works with less.
    EXPECT_TRUE(result == 0 || (is_refused && result == Result(EngineError::kOutOfMemory)))
        << refusals << " " << result;
    EXPECT_EQ(PoolsLiveCount(kAllLifetimes), 0) << refusals;
    EXPECT_EQ(MemoryUseGet().used, used_before) << refusals;
    // The first requests are refused one by one, of the many later ones only some.
    refusals += 1 + refusals / 30;
  }
  // Guards against a loop that ends early and so would have tested next to nothing.
  EXPECT_GT(refusals, 1000);
}

}  // namespace
}  // namespace dorvane
