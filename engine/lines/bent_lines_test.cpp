/*
 * Runs the orientation vote on drawn pages whose true lines are known, and on noise, dust and
 * blank images. Most tests put a page into a Ballot, let the vote build lines and then compare the
 * ballot's lines and remaining fragments with the page. The vote works directly on those two
 * lists, so an emptied fragment list or an untouched one is part of what is checked. The last
 * tests feed bands, tracks and strips by hand, without a page.
 */
#include "engine/lines/bent_lines.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>
#include <string>

#include "engine/bitmap/bitmap_turn.h"
#include "engine/lines/line_course.h"
#include "engine/lines/vote_steps.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::TextPage;
using testkit::TrueChar;

// A vote over all ink of an image at 300 dots per inch, as if nothing had told the course of its
// lines.
struct Ballot {
  // The vote is handed params, fragments and lines, so it has to stay the last member: members are
  // initialized in the order of their declaration, whatever the order written here.
  explicit Ballot(const Bitmap& image)
      : found(BitmapExtractFragments(image, IpConnectivity::kFour)),
        fragments(found.begin(), found.end()),
        vote(params, {}, 0, fragments, lines) {}

  const LineBuildParams params = LineBuildParamsFor(300, 300);
  // Keeps what was extracted, so that ink can be compared after the vote has emptied the list
  // below.
  const FragmentVector found;
  FragmentList fragments;
  ZoneLineList lines;
  OrientationVote vote;
};

TextPage SomeText(double width, int line_count, double line_spacing = 1.2) {
  // The seed is fixed and the standard prescribes the generator's sequence, so each call with the
  // same arguments gives the same letters.
  std::mt19937 random(5);
  std::string text;
  // The line count sets the length of the text and the height of the page, but not where lines
  // break. Tests that need the exact number take it from the last letter of the page.
  for (int i = 0; i < 100 * line_count; ++i) {
    text += random() % 6 == 0 ? ' ' : static_cast<char>('a' + random() % 26);
  }
  return testkit::DrawPage({.width = width + 36, .height = line_count * 12.0 + 36},
                           {{.runs = {{text}}, .line_spacing = line_spacing}});
}

// Which lines of the page the main fragments of each found line belong to.
std::vector<std::set<int>> TrueLines(const ZoneLineList& lines, const TextPage& page) {
  // The result has one set for each found line, in the order of the list. A fragment counts only
  // if its box lies wholly within the box of one true letter, so letters that have grown together
  // name no line.
  std::vector<std::set<int>> result;
  for (const LineRecord& line : lines) {
    std::set<int>& found = result.emplace_back();
    for (const SmartFragmentPointer& fragment : line.main) {
      const Rect& box = fragment->box;
      for (const TrueChar& letter : page.chars) {
        if (letter.box.left <= box.left && box.right <= letter.box.right &&
            letter.box.top <= box.top && box.bottom <= letter.box.bottom) {
          found.insert(letter.line);
        }
      }
    }
  }
  return result;
}

TEST(OrientationVote, FollowsLinesThatBend) {
  const TextPage straight = SomeText(400, 12);
  for (const double curve : {30.0, -30.0}) {
    const TextPage page = Worn(straight, {.curve = curve}, 1);
    Ballot ballot(testkit::BitmapFromPage(page.image));
    ASSERT_TRUE(OrientationVoteBuildLines(ballot.vote)) << curve;
    // Nothing may be left over for the line builder.
    EXPECT_TRUE(ballot.fragments.empty());
    const std::vector<std::set<int>> lines = TrueLines(ballot.lines, page);
    // The loop below indexes by line, so a wrong count has to stop the test here.
    ASSERT_EQ(static_cast<int>(lines.size()), page.chars.back().line + 1) << curve;
    for (int i = 0; i < static_cast<int>(lines.size()); ++i) {
      // Found lines are sorted from top to bottom. The i-th must hold letters of the true line i
      // and of no other, so both a mixed line and an empty set fail.
      EXPECT_EQ(lines[static_cast<size_t>(i)], std::set<int>{i}) << curve;
    }
  }
}

// As on a sheet that is photographed from aside: the lines at its foot slope more than those at its
// head.
TEST(OrientationVote, FindsLinesThatFanOut) {
  constexpr double kAtHead = 0.02, kMoreAtFoot = 0.12;  // rows for a column
  const testkit::PageImage level = SomeText(450, 40).image;
  // The slope stays below 0.02 + 0.12 = 0.14, so ink moves down by less than 0.14 of the width. A
  // quarter of the width more in height keeps the last line on the page.
  testkit::PageImage page(level.width, level.height + level.width / 4);
  for (int y = 0; y < page.height; ++y) {
    // Grows from 0.02 in the top row over 0.08 at half height to almost 0.14 at the foot.
    const double slope = kAtHead + kMoreAtFoot * y / page.height;
    for (int x = 0; x < page.width; ++x)
      page.Set(x, y, level.Get(x, y - static_cast<int>(slope * x)));
  }
  Ballot ballot(testkit::BitmapFromPage(page));
  ASSERT_TRUE(OrientationVoteBuildLines(ballot.vote));
  // Allows for some lines lost or joined, out of the 40 asked for.
  EXPECT_GE(ballot.lines.size(), 35U);
}

TEST(OrientationVote, CutsLettersThatReachIntoTheNextLine) {
  // Lines set closer than the letters are high, with spread ink, make letters of neighbouring
  // lines touch.
  const TextPage page = Worn(SomeText(400, 12, 0.8), {.curve = 25, .spread = 0.3}, 1);
  Ballot ballot(testkit::BitmapFromPage(page.image));
  const auto count_high = [](const FragmentList& fragments) {
    return std::ranges::count_if(fragments, [](const SmartFragmentPointer& fragment) {
      constexpr int32_t kLetterHeight = 42;
      return fragment->box.Height() > kLetterHeight;
    });
  };
  const auto before = count_high(ballot.fragments);
  // Without enough high fragments at the start, the comparison at the end would prove nothing.
  EXPECT_GT(before, 30);
  ASSERT_TRUE(OrientationVoteBuildLines(ballot.vote));
  EXPECT_EQ(static_cast<int>(ballot.lines.size()), page.chars.back().line + 1);
  ptrdiff_t after = 0;
  for (const LineRecord& line : ballot.lines) after += count_high(line.main);
  // The division drops the remainder: of 31 high fragments before, at most 6 may remain, as 31 / 4
  // is 7.
  EXPECT_LT(after, before / 4);
}

// On a list, they reach below the small print and the raised pence beside them.
TEST(OrientationVote, KeepsLargeFiguresWhole) {
  constexpr int kRows = 9, kFigure = 101;
  testkit::PageImage page(1000, 210 * (kRows + 1));
  for (int row = 0; row < kRows; ++row) {
    const int top = 100 + 210 * row;
    // Reads as (5 * row) % 7, so the rows get 6, 11, 9, 7, 12 letters and so on, and the small
    // print ends at a different column in neighbouring rows.
    for (int i = 0; i < 6 + 5 * row % 7; ++i) {
      const int left = 50 + 30 * i;
      page.Fill({left, top + (i % 3 == 0 ? 36 : 46), left + 5, top + 74});
      page.Fill({left, top + 70, left + 20, top + 74});
    }
    // Rectangles include their last row, so the figure is 102 rows high. It ends 27 rows below the
    // small print, which stops at top + 74.
    page.Fill({530, top, 549, top + kFigure});  // a 1 with its foot
    page.Fill({510, top + 87, 569, top + kFigure});
    page.Fill({580, top + 80, 601, top + kFigure});
    for (const int left : {612, 652}) page.Fill({left, top, left + 12, top + 50});
  }
  Ballot ballot(testkit::BitmapFromPage(page));
  const auto count_figures = [](const FragmentList& fragments) {
    return std::ranges::count_if(fragments, [](const SmartFragmentPointer& fragment) {
      // Only a whole figure of 102 rows passes; one that lost a single row no longer counts.
      return fragment->box.Height() > kFigure;
    });
  };
  // The steps are called one by one below, so the rows have to be set here, as
  // OrientationVoteBuildLines would do first.
  OrientationVoteSetLimits(ballot.vote, DeskewFragments(ballot.vote.fragments, ballot.vote.course));
  // Stops while the tracks still exist, because the export would clear them. The steps that purge,
  // merge and repair tracks are left out.
  for (const auto step : {VoteMakeStrips, VoteFindBands, VoteMakeTracks, VoteLinkStrips,
                          VoteAssignFragments, VoteSplitSpanningFragments}) {
    step(ballot.vote);
  }
  ptrdiff_t whole = 0;
  for (const LineTrack& track : ballot.vote.tracks) {
    whole += count_figures(track.fragments.Fragments());
  }
  EXPECT_EQ(whole, kRows);
}

// Two texts side by side, of any size and skew: their lines run into each other in every way.
TEST(OrientationVote, KeepsAllInk) {
  std::mt19937 random(1);
  // Both ends are included: up_to(7) gives 0 to 7, so letters measure 5 to 12 points, and the line
  // spacing runs from 0.8 to 1.4.
  const auto up_to = [&random](int most) { return static_cast<double>(random() % (most + 1)); };
  int built = 0;
  for (int round = 0; round < 20; ++round) {
    std::string text;
    for (int i = 0; i < 400; ++i) text += random() % 6 == 0 ? ' ' : "acegijlmpt"[random() % 10];
    const auto block = [&](double left) {
      return testkit::TextBlock{.runs = {{text, {.points = 5 + up_to(7)}}},
                                .left = left,
                                .top = up_to(20),
                                .width = 120,
                                .line_spacing = 0.8 + up_to(6) / 10};
    };
    const TextPage page =
        Worn(testkit::DrawPage({.width = 300, .height = 120}, {block(0), block(125)}),
             {.skew = up_to(6) - 3, .curve = up_to(40) - 20}, random());
    Ballot ballot(testkit::BitmapFromPage(page.image));
    built += OrientationVoteBuildLines(ballot.vote);
    // Ink is either still in the fragments or in the main list of some line. The sum has to hold
    // in rounds without lines too, where the fragments must have kept everything.
    uint32_t ink = TotalPixels(ballot.fragments);
    for (const LineRecord& line : ballot.lines) ink += TotalPixels(line.main);
    EXPECT_EQ(ink, TotalPixels(ballot.found)) << round;
  }
  // If the vote refused nearly every page, the sum would hold without any line having been built.
  EXPECT_GT(built, 5);
}

// Whatever its lines would be, reading them would take longer than a page of text.
TEST(OrientationVote, FindsNoLinesInNoise) {
  constexpr int kSide = 2000;
  constexpr struct {
    int dot;
    unsigned one_in;
  } kCases[] = {{4, 3}, {3, 5}};
  // About a third of the squares of 4 by 4 pixels are inked, then about a fifth of those of 3 by
  // 3.
  for (const auto& [dot, one_in] : kCases) {
    testkit::PageImage noise(kSide, kSide);
    std::mt19937 random(1);
    for (int y = 0; y < kSide; y += dot) {
      for (int x = 0; x < kSide; x += dot) {
        if (random() % one_in == 0) noise.Fill({x, y, x + dot - 1, y + dot - 1});
      }
    }
    Ballot ballot(testkit::BitmapFromPage(noise));
    // The answer is true although no line comes out: the zone is dealt with, and its fragments are
    // dropped so that nobody tries to read them.
    EXPECT_TRUE(OrientationVoteBuildLines(ballot.vote)) << dot;
    EXPECT_TRUE(ballot.fragments.empty()) << dot;
    EXPECT_TRUE(ballot.lines.empty()) << dot;
  }
}

TEST(OrientationVote, LeavesOtherZonesToTheLineBuilder) {
  const TextPage text = SomeText(400, 12);
  const TextPage narrow = Worn(SomeText(70, 12), {.curve = 30}, 1);
  const TextPage dusty = Worn(text, {.curve = 30, .specks = 1000}, 1);
  const std::pair<const char*, const TextPage*> cases[] = {
      {"straight", &text}, {"narrow", &narrow}, {"dusty", &dusty}};
  for (const auto& [what, page] : cases) {
    Ballot ballot(testkit::BitmapFromPage(page->image));
    const size_t count = ballot.fragments.size();
    EXPECT_FALSE(OrientationVoteBuildLines(ballot.vote)) << what;
    // After a refusal the line builder starts from these fragments, so none may be missing and no
    // half-made line may stay behind.
    EXPECT_EQ(ballot.fragments.size(), count) << what;
    EXPECT_TRUE(ballot.lines.empty()) << what;
  }
  // A blank image has no fragments, and the vote refuses before it makes any strips.
  Ballot empty(Bitmap(100, 100));
  EXPECT_FALSE(OrientationVoteBuildLines(empty.vote));
}

TEST(OrientationVote, KnowsTextFromOtherInk) {
  const Bitmap text = testkit::BitmapFromPage(SomeText(400, 12).image);
  Ballot upright(text);
  const OrientationVoteResult good = OrientationVoteRun(upright.vote);
  EXPECT_GT(good.ratio, 75);
  EXPECT_GT(good.confidence, 50);
  // The same ink turned by a quarter: its lines now stand upright, and much less of it fits into
  // level ones.
  Ballot sideways(BitmapRotate90Ccw(text));
  EXPECT_LT(OrientationVoteRun(sideways.vote).ratio, 50);

  Ballot nothing(Bitmap(100, 100));
  // Without ink the answer is fixed, a ratio of 0 held with full confidence.
  EXPECT_EQ(OrientationVoteRun(nothing.vote).confidence, 100);
  Ballot dust(testkit::RandomBitmap(300, 300, 1, 5));
  const OrientationVoteResult doubtful = OrientationVoteRun(dust.vote);
  // These are the fixed values for a zone where small fragments outweigh the large ones, so no
  // lines were tried.
  EXPECT_EQ(doubtful.ratio, 0);
  EXPECT_EQ(doubtful.confidence, 50);
}

// The 10 passed with each profile is the row of its first entry, and a band ends one past its last
// row. In the third case entries 1 to 3 hold ink, which are rows 11 to 13, and the band is {11,
// 14}.
TEST(ProfileBands, EndWhereTheProfileFallsAndRisesAgain) {
  using Profile = std::vector<uint32_t>;
  const struct {
    Profile profile;
    std::vector<RowRange> bands;
  } cases[] = {
      {{}, {}},
      {{0, 0}, {}},
      {{0, 5, 9, 3, 0, 0}, {{11, 14}}},
      {{8, 3, 7, 8}, {{10, 11}, {12, 14}}},  // parted at the valley
      {{8, 4, 8}, {{10, 13}}},               // half is not deep enough
      {{8, 3, 6, 8, 0, 4}, {{10, 11}, {12, 14}, {15, 16}}},
  };
  for (const auto& [profile, expected] : cases) {
    std::vector<RowRange> bands;
    for (const ProfileBand& band : ProfileBands(profile, 10)) bands.push_back(band.rows);
    EXPECT_EQ(bands, expected) << testing::PrintToString(profile);
  }
}

// One column takes the rows of the nearest sample, also beyond the first and the last. Column 15
// lies midway between 10 and 20 and takes the later one.
TEST(LineTrack, ReadsItsRowsFromItsSamples) {
  LineTrack track;
  EXPECT_EQ(TrackRowsAt(track, 5), kNoRows);
  track.samples = {{10, {1, 5}}, {20, {3, 6}}, {30, {8, 9}}};
  EXPECT_EQ(TrackRowsAt(track, 0), (RowRange{1, 5}));
  EXPECT_EQ(TrackRowsAt(track, 14), (RowRange{1, 5}));
  EXPECT_EQ(TrackRowsAt(track, 15), (RowRange{3, 6}));
  EXPECT_EQ(TrackRowsAt(track, 99), (RowRange{8, 9}));
  EXPECT_EQ(TrackRowsOver(track, 0, 10), (RowRange{1, 5}));
  // No sample lies within 12 to 15, so those on either side, at 10 and 20, are united: {1, 5} and
  // {3, 6} give {1, 6}. Likewise the sample at 20 still counts for a span that begins at 25.
  EXPECT_EQ(TrackRowsOver(track, 12, 15), (RowRange{1, 6}));
  EXPECT_EQ(TrackRowsOver(track, 25, kToTheEnd), (RowRange{3, 9}));

  LineTrack other;
  other.samples = {{5, {0, 0}}, {18, {5, 9}}};
  LineTrackAbsorb(track, other);
  // The other track's {5, 9} at 18 is united with {3, 6} from the near sample at 20, while its
  // sample at 5 keeps its own rows.
  EXPECT_EQ(TrackRowsAt(track, 18), (RowRange{3, 9}));
  EXPECT_EQ(TrackRowsAt(track, 5), (RowRange{0, 0}));
}

TEST(SplitStrip, CutsBehindAColumn) {
  // A blank image will do, as the strips are filled in by hand.
  Ballot ballot(Bitmap(10, 10));
  LineTrack track;
  ballot.vote.strips.resize(2);
  ballot.vote.strips[0] = {{&track}, {}, {}, 0, 9, 0};
  ballot.vote.strips[1] = {{}, {}, {}, 10, 19, 0};
  // The answer is the column where the strip behind the cut begins. Column 9 ends its strip
  // already, so 10 comes back without a cut, and column 0 isn't cut off either. Only the call with
  // 4 adds a strip.
  EXPECT_EQ(SplitStrip(ballot.vote, 0), 0);
  EXPECT_EQ(SplitStrip(ballot.vote, 9), 10);
  EXPECT_EQ(SplitStrip(ballot.vote, 4), 5);
  ASSERT_EQ(ballot.vote.strips.size(), 3u);
  EXPECT_EQ(StripOf(ballot.vote, 4), 0u);
  EXPECT_EQ(StripOf(ballot.vote, 5), 1u);
  // The piece behind the cut keeps the track of the whole strip, and ends where that ended.
  EXPECT_EQ(ballot.vote.strips[1].tracks.size(), 1u);
  EXPECT_EQ(ballot.vote.strips[1].last_column, 9);
}

}  // namespace
}  // namespace dorvane
