#include "engine/api/session.h"

#include <gtest/gtest.h>

#include "engine/api/memory_use.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_calls.h"
#include "testkit/engine_fixture.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

using Session = testkit::EngineTest;

TEST_F(Session, CallsAreRefusedInTheWrongPlace) {
  EXPECT_EQ(D_StartupIcr({}), kNotAllowed);
  EXPECT_EQ(EndSession(), kNotAllowed);
  EXPECT_EQ(EndPage(), kNotAllowed);
  EXPECT_EQ(D_StartSession(), 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
  EXPECT_EQ(EndPage(), 0);
  EXPECT_EQ(EndSession(), 0);
  EXPECT_EQ(EngineShutdown(), 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
  EXPECT_EQ(D_StartupIcr({}), 0);
}

TEST_F(Session, RecognitionDataOutlivesIt) {
  D_StartSession();
  StateSet(EngineState::kRecognitionDataLoaded | EngineState::kCharsetTableLoaded |
           EngineState::kLoadingPageText);
  StatusSet(StatusWord::kCodePage, 1252);
  EndSession();
  EXPECT_TRUE(StateHasAny(EngineState::kRecognitionDataLoaded));
  EXPECT_TRUE(StateHasAny(EngineState::kCharsetTableLoaded));
  EXPECT_FALSE(StateHasAny(EngineState::kLoadingPageText));
  EXPECT_EQ(StatusGet(StatusWord::kCodePage), 1252);
}

TEST_F(Session, ShutDownWorksFromAnywhere) {
  for (const bool after_a_fatal_step : {false, true}) {
    D_StartSession();
    CreateZone(kNewZone, {}, RectList{{0, 0, 10, 10}});
    if (after_a_fatal_step) ReportFatalStep(FatalStepCode::kInconsistentWord);
    EXPECT_EQ(EngineShutdown(), kNotAllowed);
    EXPECT_EQ(MemoryUseGet().used, 0);
    EXPECT_EQ(D_StartupIcr({}), 0);
    EXPECT_EQ(D_StartSession(), 0);
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 0);
    EXPECT_EQ(EndSession(), 0);
  }
}

TEST_F(Session, MemoryLimitsAreSetAndReadByNumber) {
  D_StartSession();
  EXPECT_EQ(MemorySettingsSet({{MemoryProperty::kLimit, 100}, {MemoryProperty::kReserve, 100}}),
            Result(EngineError::kBadArgument));
  EXPECT_EQ(MemorySettingsSet({{MemoryProperty::kLimit, 100}, {MemoryProperty::kReserve, 10}}), 0);
  PropertyRequest reserve(MemoryProperty::kReserve);
  EXPECT_EQ(MemorySettingsGet({&reserve, 1}), 0);
  EXPECT_EQ(reserve.value, 10);
  MemoryUse use;
  EXPECT_EQ(GetMemoryUse(use), 0);
  EXPECT_GT(use.used, 4'000'000) << "the arena";
  EXPECT_EQ(use.available, 100 - use.used);
}

TEST(Startup, RefusesWhatItCannotWorkWith) {
  const PropertyRequest unknown(static_cast<StartupProperty>(99), 1);
  EXPECT_EQ(D_StartupIcr({unknown}), Result(EngineError::kNoSuchProperty));
  EXPECT_EQ(D_StartupIcr({{StartupProperty::kMemoryBudget, 100}}),
            Result(EngineError::kBadArgument));
  EXPECT_EQ(D_StartupIcr({{StartupProperty::kMemoryBudget, 100'000}}),
            Result(EngineError::kOutOfMemory))
      << "the arena alone is larger";
  EXPECT_EQ(MemoryUseGet().used, 0);
  EXPECT_EQ(D_StartSession(), kNotAllowed);
}

TEST(Startup, EveryRefusalOfTheHeapEndsCleanly) {
  int refusals = 0;
  for (int n = 1;; ++n) {
    testkit::FailingHeap heap(n);
    int result = D_StartupIcr({});
    try {
      if (result == 0) {
        D_StartSession();
        CreateZone(kNewZone, {{ZoneProperty::kName, "name"}}, RectList{{0, 0, 10, 10}});
        EndSession();
      }
    } catch (const EngineStop& stop) {
      result = Result(stop.code);
    } catch (const std::bad_alloc&) {
      result = Result(EngineError::kOutOfMemory);
    }
    EngineShutdown();
    EXPECT_EQ(PoolsLiveCount(kAllLifetimes), 0) << n;
    EXPECT_EQ(MemoryUseGet().used, 0) << n;
    if (!heap.Refused()) {
      EXPECT_EQ(result, 0);
      break;
    }
    // A refusal that something else made good is no failure.
    EXPECT_TRUE(result == 0 || result == Result(EngineError::kOutOfMemory)) << n << ": " << result;
    ++refusals;
  }
  EXPECT_GE(refusals, 8);
}

}  // namespace
}  // namespace dorvane
