/*
 * Checks that lines get places where their letters keep a pitch, and none elsewhere. The first
 * test draws text in real fonts and reads the places that the line iterator leaves in each line.
 * The others build lines from solid boxes and call TypedPlacesOf themselves, so that widths and
 * distances are exact. Those lines must set top and baseline, since the letter height that scales
 * the limits comes from there and not from the boxes. Their page pitch starts at 0, so only the
 * letters at hand can prove the page typed.
 */
#include "engine/lines/typed_places.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "engine/lines/next_line.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/solid_fragment.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// A zone may hold no more than the label of a table's row.
constexpr char kFewLetters[] = "Estimated travel from\nforeign cities";

// FindPitch passes over lines of fewer than eight letters, so "Ohio" has no say in the pitch and
// can only take that of the lines above it.
constexpr char kLines[] =
    "The committee met on Tuesday evening and\n"
    "went over the accounts for 1948: 17, 206\n"
    "and 3,518 dollars. All members were told\n"
    "in Fig. 2 that it will fill till July.\n"
    "Ohio";

// Its figures keep a pitch, and outnumber the letters.
constexpr char kTimetable[] =
    "Market Place  0610  0657  0744  0831  0918  1005  1052  1139  1226\n"
    "Mill Bridge  0631  0718  0805  0852  0939  1026  1113  1200  1247\n"
    "Ferry Terminal  0645  0732  0819  0906  0953  1040  1127  1214  1301";

// Typed letters stand in a place each, also where they touch; ordinary print has no places.
TEST(TypedPlaces, AreFoundInTypewriterPrintAlone) {
  // The two lines of kFewLetters have 32 letters. Below 40 they must agree to 0.85 instead of 0.7,
  // and below 18 no pitch would be sought.
  const struct {
    const char* font;
    const char* text;
    int lines;
    testkit::Wear wear;
    bool is_typed;
  } cases[] = {{"Liberation Mono", kLines, 5, {}, true},
               {"Liberation Mono", kLines, 5, {.blur = 1, .spread = 2}, true},
               {"Liberation Mono", kLines, 5, {.skew = 1}, true},
               {"Liberation Mono", kFewLetters, 2, {}, true},
               {"Liberation Serif", kLines, 5, {}, false},
               {"Liberation Serif", kFewLetters, 2, {}, false},
               {"DejaVu Sans", kLines, 5, {}, false},
               {"DejaVu Sans", kFewLetters, 2, {}, false},
               {"Liberation Sans", kTimetable, 3, {}, false}};
  for (const auto& [font, words, line_count, wear, is_typed] : cases) {
    SCOPED_TRACE(font);
    const testkit::TextPage text =
        testkit::DrawText(words, {.font = testkit::InstalledFont(font), .points = 10});
    const testkit::ZonedPage page(testkit::Worn(text, wear, 1).image);
    // Gives the one zone at the first call, and 0 from then on.
    ZoneLineIterStart([zone = page.AddPageZone()]() mutable { return std::exchange(zone, 0); });
    int lines = 0;
    for (BlobLine line; NextLineBlobs(false, line) == NextLine::kLine; ++lines) {
      const TypedPlaces& places = line.references.places;
      EXPECT_EQ(!places.IsNone(), is_typed) << "line " << lines;
      int last = INT32_MIN;
      // Of() divides by the pitch, so it is asked only where places are expected.
      for (const Blob* blob = line.blobs; blob != nullptr && is_typed; blob = blob->next) {
        const bool is_letter = blob->box.Height() > 15;
        if (!is_letter) continue;
        const PlaceRange range = places.Of(blob->box.left, blob->box.right);
        // The end of a range lies one past its last place. Neighbours may meet there, but no two
        // letters may claim the same place.
        EXPECT_GE(range.first, last) << "line " << lines << ", column " << blob->box.left;
        last = range.end;
      }
      BlobFreeChain(line.blobs);
    }
    EXPECT_EQ(lines, line_count);
    ZoneLineIterStart({});
  }
}

// Figures are all of one width, and the rows of a table are alike: points part its amounts at the
// same places, and one month may stand in each row.
TEST(TypedPlaces, AreNotThoseOfTables) {
  using Rows = EngineVector<EngineVector<int32_t>>;
  // Each row has at least eight figures, or FindPitch would leave it out and the test would pass
  // without trying anything.
  const Rows amounts = {{580, 600, 613, 723, 742, 755, 768, 788, 802},  // "8.03   1,980.01"
                        {554, 567, 580, 600, 612, 768, 788, 801},
                        {567, 580, 600, 613, 741, 756, 768, 788, 802},
                        {554, 567, 580, 600, 613, 722, 742, 755, 769, 788, 801},
                        {567, 580, 600, 613, 755, 768, 788, 802}};
  // Five rows of eight make 40 letters, just enough for the milder limit of 0.7. Doubled, the day
  // and the month are 38 pixels apart and the figures 26. That blank takes 38 / 26 = 1.46 places,
  // and below 1.75 AreFiguresOfPrint takes them for print.
  const Rows dates(5, {554, 573, 586, 599, 794, 807, 820, 833});  // "5 Jan   5254"
  for (const Rows& rows : {amounts, dates}) {
    ZoneLineList lines;
    for (const EngineVector<int32_t>& row : rows) {
      LineRecord& line = lines.emplace_back();
      for (const int32_t left : row) {
        line.main.push_back(testkit::Solid({2 * left, 0, 2 * left + 20, 29}));
      }
      line.references = {.is_known = true, .top = 0, .baseline = 29};
    }
    double page_pitch = 0;
    TypedPlacesOf(lines, page_pitch);
    EXPECT_EQ(page_pitch, 0);
  }
}

// "TOTAL" on the slip of a till, under lines whose letters are half as wide.
TEST(TypedPlaces, AreTwiceAsWideWhereLettersAre) {
  constexpr int32_t kPitch = 24;
  const auto add_line = [](ZoneLineList& lines, int characters, int32_t size) {
    LineRecord& line = lines.emplace_back();
    for (int i = 0; i < characters; ++i) {
      // Every fifth letter is narrower but keeps its centre, as the pitch is measured between
      // centres and not between edges.
      const int32_t width = size * (i % 5 == 4 ? 14 : 18), middle = size * (kPitch * i + 12);
      line.main.push_back(testkit::Solid({middle - width / 2, 0, middle + width / 2, 29}));
    }
    line.references = {.is_known = true, .top = 0, .baseline = 29};
  };
  ZoneLineList lines;
  for (int i = 0; i < 3; ++i) add_line(lines, 20, 1);
  // Five letters are too few to vote on the pitch. Their boxes are 37 and 29 pixels wide, all
  // above 1.2 * 24 = 28.8, so IsTwiceAsWide doubles the pitch for this line.
  add_line(lines, 5, 2);
  double page_pitch = 0;
  const EngineVector<TypedPlaces> places = TypedPlacesOf(lines, page_pitch);
  EXPECT_NEAR(places[0].pitch, kPitch, 0.1);
  EXPECT_NEAR(places[3].pitch, 2 * kPitch, 0.2);
  const Rect last = lines.back().main.back()->box;
  // With a pitch of 48 the places start at -47.5. The box from 202 to 230 then reaches from 5.2 to
  // 5.8, which is place 5 alone.
  EXPECT_EQ(places[3].Of(last.left, last.right).Count(), 1);
}

// "Account number   10 448 271", where the question is printed in letters half as high.
TEST(TypedPlaces, AreNotThoseOfSmallPrintBesideThem) {
  constexpr int32_t kPitch = 24, kQuestion[] = {0, 15, 27, 39, 54, 69, 85, 99, 117, 129, 148, 162};
  ZoneLineList lines;
  for (const int first : {0, 0, 0, 8}) {
    LineRecord& line = lines.emplace_back();
    for (int i = first; i < 20; ++i) {
      const int32_t width = i % 5 == 4 ? 14 : 18, middle = kPitch * i + 12;
      line.main.push_back(testkit::Solid({middle - width / 2, 0, middle + width / 2, 29}));
    }
    line.references = {.is_known = true, .top = 0, .baseline = 29};
  }
  for (const int32_t left : kQuestion) {
    // These are 13 pixels high where letters have 30. That is under the half that counts for
    // finding the pitch, but over the 0.4 that counts in PlacesOf. So the 12 typed letters agree
    // and these 12 stray, which gives about 0.48 for the line, short of 0.7.
    lines.back().main.push_back(testkit::Solid({left, 17, left + 10, 29}));
  }
  double page_pitch = 0;
  const EngineVector<TypedPlaces> places = TypedPlacesOf(lines, page_pitch);
  EXPECT_FALSE(places[0].IsNone());
  EXPECT_TRUE(places[3].IsNone());
}

// The name of the shop, what was bought and the sum stand in letters of different sizes.
TEST(TypedPlaces, HaveAPitchInEachSize) {
  ZoneLineList lines;
  constexpr int32_t kPitches[] = {24, 31, 43};
  for (int i = 0; i < 9; ++i) {
    LineRecord& line = lines.emplace_back();
    // The heights are 30, 38 and 53. The median is 38, and the others are more than an eighth of
    // it away, so PlaceOtherSizes first takes the lines of 38 by themselves. Each size has 36
    // letters and so must agree to 0.85.
    const int32_t pitch = kPitches[i % 3], height = 5 * pitch / 4;
    for (int k = 0; k < 12; ++k) {
      const int32_t width = k % 5 == 4 ? pitch / 2 : 3 * pitch / 4, middle = pitch * k + pitch / 2;
      line.main.push_back(testkit::Solid({middle - width / 2, 0, middle + width / 2, height - 1}));
    }
    line.references = {.is_known = true, .top = 0, .baseline = height - 1};
  }
  double page_pitch = 0;
  const EngineVector<TypedPlaces> places = TypedPlacesOf(lines, page_pitch);
  for (size_t i = 0; i < places.size(); ++i) {
    EXPECT_NEAR(places[i].pitch, kPitches[i % 3], 0.2) << "line " << i;
  }
}

}  // namespace
}  // namespace dorvane
