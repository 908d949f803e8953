/*
 * Takes lines from the iterator over a drawn page of three text lines, split into three zones of
 * which one has no text. TakeAll starts the iterator with a zone source, asks until kNoMoreZones
 * and checks the share taken, the blobs and the pending rows on the way; the first test compares
 * the answers and boxes with the drawn text. The second calls the iterator itself with memory
 * nearly used up. Limits, hook and engine state outlive a test, so what it changes is put back at
 * its end.
 */
#include "engine/lines/next_line.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "engine/lines/zone_lines.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using Steps = std::vector<NextLine>;

class NextLineTest : public testing::Test {
 protected:
  // The zones part halfway between the first and the second text line, so no line is cut.
  NextLineTest()
      : text_(testkit::DrawText("One\n\nTwo lines\n\nof text")),
        page_(text_.image),
        middle_((text_.Boxes(&testkit::TrueChar::line)[0].bottom +
                 text_.Boxes(&testkit::TrueChar::line)[1].top) /
                2) {
    const Rect all = CurrentPage().Box();
    upper_ = page_.AddZone({0, 0, all.right, middle_});
    // Lies over a corner of the upper zone where no line is expected.
    empty_ = page_.AddZone({0, 0, 5, 5});
    lower_ = page_.AddZone({0, middle_ + 1, all.right, all.bottom});
  }
  // The source in TakeAll captures this fixture, so an empty one replaces it before the fixture
  // goes.
  ~NextLineTest() override { ZoneLineIterStart({}); }

  // Takes everything there is. Notes what each line was.
  Steps TakeAll() {
    // Gives each zone once, then 0 for the end.
    ZoneLineIterStart([this, zones = std::vector<int>{upper_, empty_, lower_}]() mutable {
      if (zones.empty()) return 0;
      const int zone = zones.front();
      zones.erase(zones.begin());
      return zone;
    });
    Steps steps;
    lines_.clear();
    double share = 0;
    while (steps.empty() || steps.back() != NextLine::kNoMoreZones) {
      EXPECT_GE(ShareOfTextTaken(), share);
      share = ShareOfTextTaken();
      // The share must leave 0 with the first line and not before.
      EXPECT_EQ(share == 0, lines_.empty());
      BlobLine line;
      steps.push_back(NextLineBlobs(false, line));
      EXPECT_EQ(line.blobs != nullptr, steps.back() == NextLine::kLine);
      if (line.blobs == nullptr) continue;
      Rect box;
      for (const Blob* blob = line.blobs; blob != nullptr; blob = blob->next) {
        BoxUnion(box, blob->box);
        EXPECT_EQ(blob->zone_id, line.zone_id);
        EXPECT_EQ(blob->spans.front().row, blob->box.top);
        EXPECT_EQ(blob->spans.back().row, blob->box.bottom);
        EXPECT_EQ((blob->flags & kBlobLetterSize) != 0, blob->box.Height() > 9) << "a dot is none";
      }
      EXPECT_EQ(line.references.top, box.top);
      // The answer changes just past the line's bottom, even for the last line of a zone.
      EXPECT_TRUE(ZoneLinesPendingBelow(line.zone_id, box.bottom + 1));
      EXPECT_FALSE(ZoneLinesPendingBelow(line.zone_id, box.bottom));
      EXPECT_FALSE(ZoneLinesPendingBelow(line.zone_id + 1, box.bottom + 1));
      lines_.push_back({line.zone_id, box});
      while (line.blobs != nullptr) BlobFree(std::exchange(line.blobs, line.blobs->next));
    }
    // This was read before the call that gave kNoMoreZones, so the end of the last zone must
    // already bring the share to 1.
    EXPECT_EQ(share, 1);
    return steps;
  }

  // The order counts: page_ and middle_ are initialised from text_.
  testkit::TextPage text_;
  testkit::ZonedPage page_;
  int32_t middle_;
  int upper_, empty_, lower_;
  std::vector<std::pair<int, Rect>> lines_;
};

TEST_F(NextLineTest, HandsOutTheLinesOfAllZones) {
  // A zone without lines still answers with its own kZoneEnd.
  const Steps all = {NextLine::kLine, NextLine::kZoneEnd, NextLine::kZoneEnd,    NextLine::kLine,
                     NextLine::kLine, NextLine::kZoneEnd, NextLine::kNoMoreZones};
  EXPECT_EQ(TakeAll(), all);
  const std::vector<Rect> boxes = text_.Boxes(&testkit::TrueChar::line);
  EXPECT_EQ(lines_, (std::vector<std::pair<int, Rect>>{
                        {upper_, boxes[0]}, {lower_, boxes[1]}, {lower_, boxes[2]}}));
  EXPECT_EQ(TakeAll(), all) << "lines are found again";

  KeepZoneLines(true);
  EXPECT_EQ(TakeAll(), all);
  KeepZoneLines(false);
  EXPECT_EQ(BuildZoneLines(lower_).size(), 2u);
}

TEST_F(NextLineTest, WaitsWhileMemoryIsShort) {
  // Static, as the hook captures nothing; set to 0 separately because the initialiser would not
  // run again in a repeated test.
  static int ticks;
  ticks = 0;
  SetInteractionHook([](TraceStepCode code) {
    if (code == TraceStepCode::kMemoryLow && ++ticks == 2) StateSet(EngineState::kCancelRequested);
  });
  const MemoryBudget before = MemoryUseGet();
  ZoneLineIterStart(ZoneSourceSingle(lower_));
  // Ten bytes of room are left.
  ASSERT_EQ(MemoryLimitsSet(MemoryUseGet().used + 10, MemoryUseGet().used + 9), 0);
  BlobLine line;
  EXPECT_EQ(NextLineBlobs(true, line), NextLine::kNotNow) << "words can give memory back";
  EXPECT_EQ(ticks, 0);
  EXPECT_EQ(NextLineBlobs(false, line), NextLine::kLine) << "nothing else can";
  while (line.blobs != nullptr) BlobFree(std::exchange(line.blobs, line.blobs->next));
  EXPECT_EQ(NextLineBlobs(false, line), NextLine::kNotNow) << "cancelled";
  EXPECT_EQ(ticks, 2);
  MemoryLimitsSet(before.limit, before.reserve);
  SetInteractionHook(nullptr);
  StateClear(EngineState::kCancelRequested);
}

}  // namespace
}  // namespace dorvane
