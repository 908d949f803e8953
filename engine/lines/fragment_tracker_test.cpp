/*
 * Feeds runs of ink, read from small drawings in text, to a FragmentTracker and compares the blobs
 * it hands back. RunsOf turns a drawing into runs from top to bottom and left to right; Track
 * serves them one at a time through a callback, calls NextBlob until the input ends or is
 * cancelled, and checks the spans of each blob on the way. The codes that NextBlob returns pile up
 * in `ends_` over all calls of Track in a test. Page resolution and engine state are shared with
 * other tests, so the fixture sets the one and puts both back.
 */
#include "engine/lines/fragment_tracker.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

using Art = std::vector<std::string>;

struct Found {
  Rect box;
  uint32_t pixel_count;
  int hole_count;
  int flags;

  friend bool operator==(const Found&, const Found&) = default;
};
// gtest finds this through the namespace of its argument; without it, a failed comparison would
// show a Found as raw bytes.
void PrintTo(const Found& found, std::ostream* out) {
  const Rect& box = found.box;
  *out << '{' << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom << ", "
       << found.pixel_count << ", " << found.hole_count << ", " << found.flags << '}';
}

class FragmentTrackerTest : public testing::Test {
 protected:
  FragmentTrackerTest() {
    CurrentPage() = {.x_resolution = 300, .y_resolution = 300};
    SetRecognitionResolution(300, 300);
  }
  ~FragmentTrackerTest() override {
    StatusSet(StatusWord::kState, 0);
    CurrentPage() = {};
  }

  // Every digit is a zone.
  static std::vector<std::pair<int, Span>> RunsOf(const Art& art) {
    std::vector<std::pair<int, Span>> runs;
    for (int y = 0; y < static_cast<int>(art.size()); ++y) {
      const std::string& row = art[static_cast<size_t>(y)];
      for (size_t x = 0; x < row.size(); ++x) {
        if (row[x] == '.') continue;
        // The search gives npos for a run that reaches the end of the row, hence the minimum. In
        // "11.11" the runs are columns 0 to 1 and 3 to 4, both ends included.
        const size_t end = std::min(row.find_first_not_of(row[x], x), row.size());
        runs.push_back({row[x] - '0', {y, static_cast<int>(x), static_cast<int>(end) - 1}});
        // The loop's own step then lands on the first character behind the run.
        x = end - 1;
      }
    }
    return runs;
  }

  std::vector<Found> Track(const Art& art, FragmentTracker& tracker) {
    const auto runs = RunsOf(art);
    size_t next = 0;
    const auto source = [&](Span& run, int& zone) {
      if (next == runs.size()) return TrackerEndCode::kEndOfInput;
      zone = runs[next].first;
      run = runs[next++].second;
      return TrackerEndCode::kNone;
    };
    std::vector<Found> found;
    Blob* blob = nullptr;
    for (;;) {
      const TrackerEndCode end = tracker.NextBlob(source, blob);
      ends_.push_back(end);
      // No blob comes with this code, but the runs of the next zone are still to be read.
      if (end == TrackerEndCode::kZoneChange) continue;
      if (end != TrackerEndCode::kNone) break;
      found.push_back({blob->box, blob->pixel_count, blob->hole_count, blob->flags});
      uint32_t pixels = 0;
      for (size_t i = 0; i < blob->spans.size(); ++i) {
        const Span& span = blob->spans[i];
        pixels += static_cast<uint32_t>(span.last - span.first + 1);
        if (i == 0) continue;
        const Span& before = blob->spans[i - 1];
        // Spans must go by row and, within a row, from left to right without overlap.
        EXPECT_TRUE(before.row < span.row || (before.row == span.row && before.last < span.first));
      }
      EXPECT_EQ(pixels, blob->pixel_count);
      BlobFree(blob);
    }
    // After a blob was freed above, the pointer still held its address, so NextBlob has to clear
    // it when it ends without one.
    EXPECT_EQ(blob, nullptr);
    return found;
  }

  std::vector<TrackerEndCode> ends_;
};

TEST_F(FragmentTrackerTest, JoinsRunsThatTouch) {
  struct Case {
    const char* name;
    Art art;
    std::vector<Found> eight;
    size_t four_count;
  };
  // The ring has 5 + 3 * 4 + 5 = 22 pixels and a hole three rows high, which counts; one of two
  // rows doesn't. The two halves of "corner" meet only diagonally, so they are one blob with eight
  // neighbours and two with four. Specks of one or two pixels give no blob either way.
  const Case kCases[] = {
      {"ring", {"11111", "11.11", "11.11", "11.11", "11111"}, {{{0, 0, 4, 4}, 22, 1, 0}}, 1},
      {"hole of two rows", {"11111", "11.11", "11.11", "11111"}, {{{0, 0, 4, 3}, 18, 0, 0}}, 1},
      {"U", {"11.11", "11.11", "11.11", "11.11", "11111"}, {{{0, 0, 4, 4}, 21, 0, 0}}, 1},
      {"M", {"11111", "11.11", "11.11", "11.11"}, {{{0, 0, 4, 3}, 17, 0, 0}}, 1},
      {"corner", {"11..", "11..", "11..", "..11", "..11", "..11"}, {{{0, 0, 3, 5}, 12, 0, 0}}, 2},
      {"two", {"11.11", "11.11", "11.11"}, {{{0, 0, 1, 2}, 6, 0, 0}, {{3, 0, 4, 2}, 6, 0, 0}}, 2},
      {"W",
       {"11..11..11", "11..11..11", "11..11..11", "1111111111", "...11....."},
       {{{0, 0, 9, 4}, 30, 0, 0}},
       1},
      {"empty row",
       {"11", "11", "11", "..", "11", "11", "11"},
       {{{0, 0, 1, 2}, 6, 0, 0}, {{0, 4, 1, 6}, 6, 0, 0}},
       2},
      {"specks", {"1....11", ".......", "..1...."}, {}, 0},
  };
  for (const Case& test : kCases) {
    SCOPED_TRACE(test.name);
    FragmentTracker eight(IpConnectivity::kEight);
    EXPECT_EQ(Track(test.art, eight), test.eight);
    FragmentTracker four(IpConnectivity::kFour);
    const std::vector<Found> found = Track(test.art, four);
    EXPECT_EQ(found.size(), test.four_count);
    for (const Found& blob : found) EXPECT_EQ(blob.flags, kBlobFourConnected);
  }
}

TEST_F(FragmentTrackerTest, CutsWhatIsTallerThanAnyLetter) {
  // A fork: its arms go on as blobs of their own.
  Art art(400, "11.....11");
  art[0] = "111111111";
  FragmentTracker tracker(IpConnectivity::kEight);
  const std::vector<Found> found = Track(art, tracker);
  ASSERT_EQ(found.size(), 3u);
  // The cut comes after 330 rows, which hold 9 + 329 * 4 = 1325 pixels. The 70 rows below leave
  // 140 for each arm, and the sum at the end shows that none were lost or counted twice.
  EXPECT_EQ(found[0].box, (Rect{0, 0, 8, 329}));
  for (const Found& blob : found) EXPECT_TRUE(blob.flags & kBlobCut);
  uint32_t pixels = 0;
  for (const Found& blob : found) pixels += blob.pixel_count;
  EXPECT_EQ(pixels, 9u + 399 * 4);
}

TEST_F(FragmentTrackerTest, EndsWithEachZoneAndWhenCancelled) {
  FragmentTracker tracker(IpConnectivity::kEight);
  const Art art = {"111", "111", "111", "222", "222", "222"};
  // The two zones touch in rows 2 and 3 and still must not join. The change is told once, after
  // the last blob of the first zone; the last zone ends with the input instead.
  EXPECT_EQ(Track(art, tracker),
            (std::vector<Found>{{{0, 0, 2, 2}, 9, 0, 0}, {{0, 3, 2, 5}, 9, 0, 0}}));
  EXPECT_EQ(ends_,
            (std::vector<TrackerEndCode>{TrackerEndCode::kNone, TrackerEndCode::kZoneChange,
                                         TrackerEndCode::kNone, TrackerEndCode::kEndOfInput}));
  StateSet(EngineState::kCancelRequested);
  FragmentTracker cancelled(IpConnectivity::kEight);
  EXPECT_EQ(Track(art, cancelled), std::vector<Found>());
  EXPECT_EQ(ends_.back(), TrackerEndCode::kCancelled);
}

}  // namespace
}  // namespace dorvane
