/*
 * Checks the percentages that a host is told while C_interact counts units of work, and that an
 * answer other than 0 outlives later ones of 0. Host collects the percentage of each call and
 * gives a chosen answer; Work sends the units. The progress state is shared by the tests, so each
 * begins with ProgressStart.
 */
#include "host/progress.h"

#include <gtest/gtest.h>

#include <vector>

namespace dorvane {
namespace {

struct Host {
  std::vector<int32_t> percents;
  uint32_t answer = 0;

  static uint32_t OnProgress(ProgressBlock* block, void* context) {
    auto* host = static_cast<Host*>(context);
    EXPECT_EQ(block->size_word, 4u);
    host->percents.push_back(block->percent);
    return host->answer;
  }
};

void Work(int units) {
  for (int i = 0; i < units; ++i) C_interact(TraceStepCode::kWorkUnit);
}

TEST(ProgressTest, EachPercentageIsToldOnce) {
  Host host;
  ProgressStart(Host::OnProgress, &host);
  EXPECT_EQ(host.percents, std::vector{0});

  Work(1);
  host.percents.clear();  // a page before this one may have ended elsewhere
  // 49 units by now: 49 / 5 = 9.
  Work(48);
  EXPECT_EQ(host.percents.back(), 9);
  Work(100);
  EXPECT_EQ(host.percents.back(), 10);
  EXPECT_EQ(host.percents.size(), 10u);
  C_interact(TraceStepCode::kMemoryLow);

  ProgressSetStep(PageStep::kRecognition);
  // 10 + 1199 / 15 = 89. At 2000 units the cap of 90 holds, which makes 80 calls more than the 10
  // before.
  Work(1199);
  EXPECT_EQ(host.percents.back(), 89);
  Work(801);
  EXPECT_EQ(host.percents.size(), 90u);
  Work(1001);  // told again at units 2001 and 3001, as a sign of life
  EXPECT_EQ(host.percents.size(), 92u);
  EXPECT_EQ(host.percents.back(), 90);

  ProgressSetStep(PageStep::kAnalysis);
  Work(30);
  EXPECT_EQ(host.percents.back(), 93);
  ProgressSetStep(PageStep::kAnalysed);
  // A step below 0 keeps the percentage where it was.
  Work(500);
  EXPECT_EQ(host.percents.back(), 93);
  EXPECT_EQ(ProgressFinish(), 0u);
  EXPECT_EQ(host.percents.back(), 100);

  const size_t calls = host.percents.size();
  ProgressEnd();
  ProgressSetStep(PageStep::kPreparation);
  // ProgressEnd has taken the callback away, so these units are only counted.
  Work(30);
  EXPECT_EQ(host.percents.size(), calls);
}

TEST(ProgressTest, TheAnswerStaysUntilTheNextPage) {
  Host host;
  ProgressStart(Host::OnProgress, &host);
  host.answer = 77;
  Work(30);
  host.answer = 0;
  Work(30);
  EXPECT_EQ(ProgressCancelCode(), 77u);
  ProgressStart(nullptr, nullptr);
  Work(30);
  EXPECT_EQ(ProgressCancelCode(), 0u);
  EXPECT_EQ(ProgressFinish(), 0u);
}

}  // namespace
}  // namespace dorvane
