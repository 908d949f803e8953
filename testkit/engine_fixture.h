// Tests of a started engine. When one ends, no record of a page or of a recognition run may be
// alive, and after the engine's end its memory budget must be even again.
#ifndef DORVANE_TESTKIT_ENGINE_FIXTURE_H_
#define DORVANE_TESTKIT_ENGINE_FIXTURE_H_

#include <gtest/gtest.h>

#include <vector>

#include "engine/api/acquisition.h"
#include "engine/api/session.h"
#include "engine/bitmap/bitmap.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"
#include "testkit/delivery.h"

namespace dorvane::testkit {

// Makes the image the page that is to be read. Returns 0 or the engine's error.
inline int LoadPage(const Bitmap& image, int resolution = 300, int y_resolution = 0) {
  const int stride = (image.width() + 7) / 8;
  std::vector<uint8_t> rows;
  for (int y = 0; y < image.height(); ++y) {
    rows.insert(rows.end(), image.Row(y), image.Row(y) + stride);
  }
  if (const int error =
          D_ResetAcquisition({.x_resolution = resolution,
                              .y_resolution = y_resolution != 0 ? y_resolution : resolution,
                              .rows = image.height(),
                              .width = image.width(),
                              .source_stride = stride})) {
    return error;
  }
  Delivery stream(rows);
  return D_LoadImage(stream);
}

class EngineTest : public testing::Test {
 protected:
  void SetUp() override {
    used_before_ = MemoryUseGet().used;
    ASSERT_EQ(D_StartupIcr({}), 0);
  }
  void TearDown() override {
    const bool is_idle = EndSession() == 0 || StateHasAny(EngineState::kStarted);
    if (is_idle) {
      EXPECT_EQ(PoolsLiveCount(kRecordLifetimes), 0) << "after the session";
    }
    EngineShutdown();
    EXPECT_EQ(PoolsLiveCount(kAllLifetimes), 0);
    EXPECT_EQ(MemoryUseGet().used, used_before_);
  }

 private:
  static constexpr uint32_t kRecordLifetimes = kPassLifetime | kDocumentLifetime |
                                               kFormatAnalysisLifetime | kImageLifetime |
                                               kComponentsLifetime;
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
