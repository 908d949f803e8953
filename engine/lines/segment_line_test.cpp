/*
 * Checks that a stroke in a blob is filed as a rule segment and cut away, that letters grown
 * together are left alone, and that segments filed in pieces are joined. The cutting tests take
 * one blob, drawn or built by hand, through FitSegmentLine, then look at the chain of pieces and
 * at the segment lists. Its result settles who frees what: after true the blob is gone and the
 * pieces are the test's, after false the blob still is.
 */
#include "engine/lines/segment_line.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/lines/recognition_resolution.h"
#include "engine/lines/rule_segments.h"
#include "engine/zones/page_record.h"
#include "testkit/page_blobs.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::DrawPage;
using testkit::TextPage;
using testkit::TrueChar;

// The page record, the resolution and the segment lists are global, so each test sets up the first
// two and leaves all three empty or reset. Cutting reads them: at 300 dots an inch a piece less
// than 3 pixels high is dropped from an underline, and the margin at the page's edge is 75.
class SegmentLine : public testing::Test {
 protected:
  SegmentLine() {
    CurrentPage() = {.width = 2500, .height = 3500, .x_resolution = 300, .y_resolution = 300};
    SetRecognitionResolution(300, 300);
  }
  ~SegmentLine() override {
    RuleSegmentsFree();
    CurrentPage() = {};
  }

  // The widest blob alone is left; the caller owns it.
  static Blob* WidestBlob(const TextPage& page) {
    std::vector<Blob*> blobs = testkit::PageBlobs(page.image);
    // Negated widths put the widest first. The page must have ink, for the next line steps past
    // the first blob.
    std::ranges::sort(blobs, {}, [](const Blob* blob) { return -blob->box.Width(); });
    std::for_each(blobs.begin() + 1, blobs.end(), BlobFree);
    return blobs[0];
  }
};

// Each side is compared by itself, so with a tolerance of 1 the widths may still differ by 2.
bool IsNear(const Rect& a, const Rect& b, int tolerance) {
  return std::abs(a.left - b.left) <= tolerance && std::abs(a.top - b.top) <= tolerance &&
         std::abs(a.right - b.right) <= tolerance && std::abs(a.bottom - b.bottom) <= tolerance;
}

// Descenders that pass through an underline come back whole.
TEST_F(SegmentLine, CutsUnderlinesOffTheirLetters) {
  const std::string text = "pay every young guy for jumping";
  for (const double skew : {0.0, 0.5, -0.5}) {
    for (const double points : {10.0, 14.0}) {
      const TextPage page =
          Worn(DrawPage({}, {{.runs = {{text, {.points = points, .underline = true}}}}}),
               {.skew = skew}, 1);
      Blob* blob = WidestBlob(page);
      // Copied now, because a successful cut frees the blob.
      const Rect box = blob->box;
      Blob* pieces = nullptr;
      ASSERT_TRUE(FitSegmentLine(blob, false, pieces)) << skew;

      ASSERT_EQ(RuleSegmentsHorizontal().size(), 1U);
      const RuleSegment& rule = RuleSegmentsHorizontal()[0];
      // The segment spans the whole box, even where the ends are worn; only its heights come from
      // the outermost columns of regular thickness.
      EXPECT_EQ(rule.x0, box.left);
      EXPECT_EQ(rule.x1, box.right);
      // 0.01745 is a degree in radians, near enough to the slope at such small angles: half a
      // degree over 1000 columns makes about 9 rows.
      EXPECT_NEAR(rule.y1 - rule.y0, skew * 0.01745 * box.Width(), 2) << skew;

      int whole = 0, with_descender = 0;
      for (const TrueChar& character : page.chars) {
        if (std::u32string_view(U"gpyj").find(character.code) == std::u32string_view::npos) {
          continue;
        }
        ++with_descender;
        for (const Blob* piece = pieces; piece != nullptr; piece = piece->next) {
          if (IsNear(piece->box, character.box, 1)) ++whole;
        }
      }
      EXPECT_GE(whole, with_descender - 1) << skew << ' ' << points;  // the dot of a "j" is apart
      EXPECT_NE(pieces->flags & kBlobSplitPiece, 0);
      BlobFreeChain(pieces);
      // The fixture clears the segments only after the whole test, so without this the next round
      // would start with those of this one.
      RuleSegmentsFree();
    }
  }
}

// Letters that have grown together.
TEST_F(SegmentLine, TextIsNoStroke) {
  for (const char* family : {"Liberation Sans", "Liberation Serif"}) {
    const testkit::TextStyle style{.font = testkit::InstalledFont(family), .tracking = -1.1};
    const TextPage page = testkit::DrawText("whatever", style);
    Blob* blob = WidestBlob(page);
    // Makes sure that the letters did grow together; a single letter would prove nothing.
    ASSERT_GT(blob->box.Width(), page.image.InkBox().Width() / 2) << family;
    Blob* pieces = nullptr;
    const bool was_cut = FitSegmentLine(blob, false, pieces);
    EXPECT_FALSE(was_cut) << family;
    // Not asserted above, so that either outcome gets here and frees what it left.
    was_cut ? BlobFreeChain(pieces) : BlobFree(blob);
  }
}

// The shadow at the edge of a scan goes with all that touches it.
TEST_F(SegmentLine, AtTheEdgeOfThePageNothingIsKept) {
  const TextPage page = DrawPage({}, {{.runs = {{"gypsy", {.underline = true}}}}});
  Blob* blob = WidestBlob(page);
  // The blob now ends 70 rows above the page's end, within the margin of 75, so it counts as found
  // but is dropped without a segment.
  CurrentPage().height = blob->box.bottom + 70;
  Blob* pieces = nullptr;
  EXPECT_TRUE(FitSegmentLine(blob, false, pieces));
  EXPECT_EQ(pieces, nullptr);
  EXPECT_TRUE(RuleSegmentsHorizontal().empty());
}

// A column's rule with a letter grown onto it.
TEST_F(SegmentLine, CutsUprightStrokes) {
  Blob* blob = BlobAlloc();
  blob->box = {1000, 100, 1039, 499};
  blob->zone_id = 7;
  for (int y = 100; y < 500; ++y) {
    // The letter takes 30 of 400 rows, well below the quarter that may stray from a straight edge.
    const bool has_letter = 200 <= y && y < 230;
    blob->spans.push_back({y, 1000, has_letter ? 1039 : 1005});
  }
  Blob* pieces = nullptr;
  ASSERT_TRUE(FitSegmentLine(blob, true, pieces));
  ASSERT_EQ(RuleSegmentsVertical().size(), 1U);
  const RuleSegment& rule = RuleSegmentsVertical()[0];
  // Both ends lie at the middle of the stroke, (1000 + 1005) / 2 = 1002.
  EXPECT_EQ((Rect{rule.x0, rule.y0, rule.x1, rule.y1}), (Rect{1002, 100, 1002, 499}));
  EXPECT_EQ(rule.zone_id, 7);
  ASSERT_NE(pieces, nullptr);
  // Runs wholly inside the stroke vanish, and the letter's are shortened to begin at the stroke's
  // last column, 1005, which they keep.
  EXPECT_EQ(pieces->box, (Rect{1005, 200, 1039, 229}));
  EXPECT_EQ(pieces->next, nullptr);
  BlobFreeChain(pieces);
}

// Here x runs along the rule and y across it, whichever way the rule lies.
struct Ends {
  int x0, y0, x1, y1;
};

// Tolerances are 7 pixels at 300 dots an inch.
TEST_F(SegmentLine, PiecesOfOneRuleBecomeOne) {
  // The cases sit close to the limits: a gap of 13 along the rule is closed and one of 15 isn't,
  // while rules 6 apart across it join and those 14 apart don't. In "fills a gap" the last piece
  // must join both earlier ones, not just the first it meets.
  const struct {
    const char* what;
    std::vector<Ends> pieces;
    size_t count;
    Rect newest;
  } kCases[] = {
      {"end to end", {{100, 50, 200, 50}, {213, 52, 300, 53}}, 1, {100, 50, 300, 53}},
      {"begins before", {{213, 52, 300, 53}, {100, 50, 200, 50}}, 1, {100, 50, 300, 53}},
      {"fills a gap",
       {{100, 50, 200, 50}, {300, 50, 400, 50}, {205, 50, 295, 50}},
       1,
       {100, 50, 400, 50}},
      {"side by side", {{100, 50, 200, 50}, {120, 56, 260, 56}}, 1, {100, 50, 260, 56}},
      {"two rules", {{100, 50, 200, 50}, {120, 64, 260, 64}}, 2, {120, 64, 260, 64}},
      {"far apart", {{100, 50, 200, 50}, {215, 50, 300, 50}}, 2, {215, 50, 300, 50}},
  };
  for (const auto& test : kCases) {
    for (const bool is_vertical : {false, true}) {
      for (const Ends& piece : test.pieces) {
        RuleSegment segment{piece.x0, piece.y0, piece.x1, piece.y1, 1, is_vertical};
        if (is_vertical) {
          std::swap(segment.x0, segment.y0);
          std::swap(segment.x1, segment.y1);
        }
        RuleSegmentFile(segment);
      }
      const auto& found = is_vertical ? RuleSegmentsVertical() : RuleSegmentsHorizontal();
      ASSERT_EQ(found.size(), test.count) << test.what;
      // The list has the segment filed last in front: for "two rules" that is the one at 64, not
      // the one at 50.
      const RuleSegment& newest = found[0];
      // Swapped back, so that one expected Rect serves both directions.
      const Rect ends = is_vertical ? Rect{newest.y0, newest.x0, newest.y1, newest.x1}
                                    : Rect{newest.x0, newest.y0, newest.x1, newest.y1};
      EXPECT_EQ(ends, test.newest) << test.what;
      RuleSegmentsFree();
    }
  }
}

}  // namespace
}  // namespace dorvane
