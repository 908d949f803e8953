// A test of a started engine. When it ends, no object of the engine may be alive and its memory
// budget must be even again.
#ifndef DORVANE_TESTKIT_ENGINE_FIXTURE_H_
#define DORVANE_TESTKIT_ENGINE_FIXTURE_H_

#include <gtest/gtest.h>

#include "engine/api/session.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"

namespace dorvane::testkit {

class EngineTest : public testing::Test {
 protected:
  void SetUp() override {
    used_before_ = MemoryUseGet().used;
    ASSERT_EQ(D_StartupIcr({}), 0);
  }
  void TearDown() override {
    EngineShutdown();
    EXPECT_EQ(PoolsLiveCount(kAllLifetimes), 0);
    EXPECT_EQ(MemoryUseGet().used, used_before_);
  }

 private:
  int64_t used_before_ = 0;
};

// With a session open.
class EngineSessionTest : public EngineTest {
 protected:
  void SetUp() override {
    EngineTest::SetUp();
    ASSERT_EQ(D_StartSession(), 0);
  }
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ENGINE_FIXTURE_H_
