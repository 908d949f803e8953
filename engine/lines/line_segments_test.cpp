/*
 * Checks three stages on small pages: the run sources, which must all deliver the same runs; the
 * grouping of blobs, probed by asking whether a box lies near a group; and the lines of
 * LineSegmentPass, held against the characters that were drawn. Each test sets up its page first,
 * as nothing hands that page to the code under test. Groups outlast the call that files a blob, so
 * the steps of that test build on each other.
 */
#include "engine/lines/line_segments.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "engine/lines/blob_groups.h"
#include "engine/lines/rule_segments.h"
#include "testkit/blob_chain.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::MakeBlobChain;

TEST(RunSources, DeliverTheInkOfThePage) {
  const testkit::ZonedPage page(testkit::BitmapFromArt({".##..##..#", "..........", "##########"}));
  const std::vector<Span> expected = {{0, 1, 2}, {0, 5, 6}, {0, 9, 9}, {2, 0, 9}};
  const int zone = page.AddPageZone();
  const auto expect_all = [&](auto source) {
    Span run = {};
    int of_zone = 0;
    for (const Span& wanted : expected) {
      ASSERT_EQ(source(run, of_zone), TrackerEndCode::kNone);
      EXPECT_EQ(of_zone, zone);
      EXPECT_EQ(std::tie(run.row, run.first, run.last),
                std::tie(wanted.row, wanted.first, wanted.last));
    }
    EXPECT_EQ(source(run, of_zone), TrackerEndCode::kEndOfInput);
  };
  expect_all(PageRowSource(zone));
  expect_all(RunListSource(expected, zone));
  ZoneRowSource zones(ZoneSourceTextZones());
  ASSERT_EQ(zones.error(), 0);
  // The lambda holds a reference, so expect_all copies that and not the reader itself.
  expect_all([&zones](Span& run, int& of_zone) { return zones(run, of_zone); });
}

TEST(BlobGroups, GrowTogether) {
  const testkit::ZonedPage page(Bitmap(3000, 2000));
  const auto file = [](const Rect& box, int flags = 0, uint32_t pixels = 100) {
    Blob* const blob = MakeBlobChain({box});
    blob->flags = static_cast<uint16_t>(flags);
    blob->pixel_count = pixels;
    FilterAndGroupBlobs(blob);
  };
  const auto is_near = [](const Rect& box) {
    Blob* const blob = MakeBlobChain({box});
    const bool result = BlobGroupNear(*blob);
    BlobFree(blob);
    return result;
  };
  // Noise leaves no trace.
  file({10, 500, 30, 520});
  file({2900, 500, 2990, 520});
  file({500, 500, 520, 520}, kBlobClosedByFlush);
  file({500, 500, 509, 509}, kBlobSplitPiece, 9);
  // The probe covers the whole page, so a group anywhere would show.
  EXPECT_FALSE(is_near({0, 0, 2999, 1999}));

  file({500, 500, 509, 509}, kBlobSplitPiece, 10);
  // The group ends at column 509: a probe from 519 is 10 columns off and near, one from 520 is 11
  // off and isn't.
  EXPECT_TRUE(is_near({519, 500, 530, 509}));
  EXPECT_FALSE(is_near({520, 500, 530, 509}));

  // Small ones close together become one box.
  file({515, 515, 520, 520});
  // Only the common box, 500 to 520 both ways, is within 10 columns of this point. The second blob
  // alone begins 15 rows below it, and the first ends 21 columns to its left.
  EXPECT_TRUE(is_near({530, 500, 530, 500}));
  // Two bars at a right angle leave most of their common box free.
  file({1000, 1000, 1020, 1400});
  file({1025, 1000, 1400, 1020});
  // The bars fill about a tenth of their common box of 401 by 401, so they stay apart.
  EXPECT_FALSE(is_near({1200, 1200, 1210, 1210}));
  // Below a larger one, as much is free, but less beside the larger one.
  file({2000, 1000, 2400, 1100});
  file({2250, 1105, 2400, 1305});
  // These two fill over half of theirs. The probe is 100 rows below the one and 140 columns left
  // of the other, so only the joined box can be near it.
  EXPECT_TRUE(is_near({2100, 1200, 2110, 1210}));
  BlobGroupsFree();
  EXPECT_FALSE(is_near({500, 500, 509, 509}));
}

TEST(LineSegments, BecomeTheLinesOfEachZone) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "Lines, of it. In type; ";
  const testkit::TextPage drawn = testkit::DrawPage(
      {.width = 500, .height = 220}, {{.runs = {{text}}, .columns = 2, .gutter = 30}});
  testkit::PageImage image = drawn.image;
  const int middle = image.width / 2;
  image.Fill({middle - 2, 100, middle + 1, 800});  // a rule between the columns
  const testkit::ZonedPage page(image);
  page.AddZone({0, 0, middle + 10, image.height - 1});
  page.AddZone({middle + 11, 0, image.width - 1, image.height - 1});

  LineSegmentPass pass(ZoneSourceTextZones());
  BlobLine line;
  // The line number runs on over zone ends, as that of the drawn characters does from column to
  // column.
  int next_line = 0, zone_ends = 0;
  for (NextLine end; (end = pass.TrackLineSegments(line)) != NextLine::kNoMoreZones;) {
    if (end == NextLine::kZoneEnd) {
      ++zone_ends;
      continue;
    }
    ASSERT_EQ(end, NextLine::kLine);
    std::set<int> lines;
    size_t inside = 0, letters = 0;
    for (const testkit::TrueChar& letter : drawn.chars) letters += letter.line == next_line;
    for (const Blob* blob = line.blobs; blob != nullptr; blob = blob->next) {
      for (const testkit::TrueChar& letter : drawn.chars) {
        if (RectIntersection(letter.box, blob->box) != blob->box) continue;
        lines.insert(letter.line);
        ++inside;
      }
    }
    EXPECT_EQ(lines, std::set<int>{next_line});
    // An i may give two blobs, its dot and its stem, so more than the letters is fine, but fewer
    // isn't.
    EXPECT_GE(inside, letters);
    ++next_line;
    BlobFreeChain(line.blobs);
  }
  EXPECT_EQ(next_line, drawn.chars.back().line + 1);
  EXPECT_EQ(RuleSegmentsVertical().size(), 1u);
}

}  // namespace
}  // namespace dorvane
