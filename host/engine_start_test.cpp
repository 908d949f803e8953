/*
 * Starts the engine under various host settings, on small data in a temporary folder, and checks
 * which of them count at the start and which for each page.
 */
#include "host/engine_start.h"

#include <gtest/gtest.h>

#include "engine/runtime/memory.h"
#include "engine/runtime/settings.h"
#include "hostkit/host_setup.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

TEST(EngineStartTest, FollowsTheSettingsOfTheHost) {
  const testkit::TemporaryFolder data;
  testkit::WriteSmallData(data);
  SetHostDataFolder(data.Path(""));
  const struct {
    int32_t budget, embedded;
    int64_t expected;
  } cases[] = {{0, 0, 157286400}, {0, 1, 6963200}, {50000000, 1, 50000000}};
  for (const auto& [budget, embedded, expected] : cases) {
    SetHostSetting("Kernel.Ocr.DVO.Memorysize", budget);
    SetHostSetting("Kernel.OcrMgr.EmbeddedEngine", embedded);
    ASSERT_EQ(EnsureEngineStarted(), HostResult::kOk);
    EXPECT_EQ(MemoryUseGet().limit, expected);
    // The budget is handed over only at the start, so each case needs a stopped engine.
    StopEngine();
  }
  // The settings outlast the engine; 0 counts as not set for both.
  SetHostSetting("Kernel.Ocr.DVO.Memorysize", 0);
  SetHostSetting("Kernel.OcrMgr.EmbeddedEngine", 0);

  EnsureEngineStarted();
  for (const int32_t yen_sign : {0, 1}) {
    SetHostSetting("Kernel.Ocr.DVO.RecognizeYen", yen_sign);
    EnsureEngineStarted();  // once for each page
    // The engine keeps running between the rounds, so the new value must have come through the
    // repeated call.
    EXPECT_EQ(SettingGet(Setting::kYenSign), yen_sign);
  }
  StopEngine();
}

}  // namespace
}  // namespace dorvane
