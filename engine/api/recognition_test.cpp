#include "engine/api/recognition.h"

#include <gtest/gtest.h>

#include <tuple>

#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_calls.h"
#include "testkit/engine_fixture.h"
#include "testkit/reading_stand_in.h"

namespace dorvane {
namespace {

constexpr int kCancelled = Result(EngineError::kCancelled);
constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

class Recognition : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    StateSet(EngineState::kRecognitionDataLoaded);
    ASSERT_EQ(testkit::LoadPage(Bitmap(100, 50)), 0);
  }
  void TearDown() override {
    SetInteractionHook(nullptr);
    EngineSessionTest::TearDown();
  }

  testkit::ReadingStandIn reading_;
};

TEST_F(Recognition, ReadsAPageWithoutZonesAsAWhole) {
  EXPECT_EQ(D_Recognize(), kNotAllowed);
  for (int run = 1; run <= 2; ++run) {
    ASSERT_EQ(D_ResetRecognition(1), 0);
    EXPECT_EQ(D_ResetRecognition(1), kNotAllowed);
    EXPECT_EQ(EndPage(), kNotAllowed);
    EXPECT_EQ(D_Recognize(), 0);
    EXPECT_EQ(reading_.runs, run);
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
    EXPECT_EQ(ZoneGetBox(1), Rect({0, 0, 99, 49}));
    EXPECT_EQ(D_Recognize(), kNotAllowed) << "each run has its reset";
  }
}

TEST_F(Recognition, NeedsAnImageAndRecognitionData) {
  StateClear(EngineState::kRecognitionDataLoaded);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), Result(EngineError::kNoRecognitionData));
  StateSet(EngineState::kRecognitionDataLoaded);
  EXPECT_EQ(D_Recognize(), 0);

  EXPECT_EQ(EndPage(), 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), Result(EngineError::kEmptyImage));
  EXPECT_EQ(EndPage(), 0) << "the run is over";
  EXPECT_EQ(reading_.runs, 1);
}

TEST_F(Recognition, TakesCoarsePagesAsSuch) {
  for (const auto& [resolution, mode, expected] :
       {std::tuple{200, 1, 3}, {300, 1, 2}, {200, 2, 2}, {300, 3, 3}}) {
    ASSERT_EQ(testkit::LoadPage(Bitmap(100, 50), resolution), 0);
    ASSERT_EQ(D_ResetRecognition(mode), 0);
    EXPECT_EQ(SettingGet(Setting::kResolutionMode), expected) << resolution << " " << mode;
    RecognitionTeardown(RunEnd::kDrop);
  }
}

TEST_F(Recognition, StopsFromWithin) {
  static int units;
  units = 0;
  SetInteractionHook([](TraceStepCode) {
    if (++units == 3) {
      EXPECT_EQ(StopRecognition(), 0);
    }
  });
  EXPECT_EQ(StopRecognition(), kNotAllowed);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), kCancelled);
  EXPECT_EQ(units, 3);

  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(StopRecognition(), 0) << "before the run begins";
  EXPECT_EQ(D_Recognize(), kCancelled);
  EXPECT_EQ(units, 3);

  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0) << "the next run knows nothing of it";
  EXPECT_EQ(units, 103);
}

TEST_F(Recognition, ReadsSingleTextZones) {
  const int text = CreateZone(kNewZone, {}, RectList{{0, 0, 30, 10}});
  const int picture = CreateZone(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
                                 RectList{{0, 12, 30, 19}});
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(RecognizeZone(picture), Result(EngineError::kNoSuchZone));
  EXPECT_EQ(RecognizeZone(77), Result(EngineError::kNoSuchZone));
  EXPECT_EQ(RecognizeZone(text), 0);
  EXPECT_EQ(StatusGet(StatusWord::kZoneInWork), 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(RecognizeZoneLines(ZoneSourceSingle(text)), 0);
  EXPECT_EQ(reading_.runs, 2);

  static int units;
  units = 0;
  SetInteractionHook([](TraceStepCode) { ++units; });
  ZoneTrial trial;
  EXPECT_TRUE(ZoneTrialRecognize(text, trial));
  EXPECT_EQ(units, 0) << "the host hears nothing of a trial";
  EXPECT_EQ(SettingGet(Setting::kReportProgress), 1);
  EXPECT_FALSE(StateHasAny(EngineState::kReadyToRecognize | EngineState::kRecognizing));
  EXPECT_FALSE(ZoneTrialRecognize(77, trial));
}

}  // namespace
}  // namespace dorvane
