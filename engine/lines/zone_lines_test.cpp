// Drawn pages against the truth about them: every line of text is found once, whole and in order.
#include "engine/lines/zone_lines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "testkit/overlay_layers.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::DrawPage;
using testkit::TextPage;
using testkit::TrueChar;
using testkit::ZonedPage;

const std::string kText =
    "It was a bright cold day in April, and the clocks were striking thirteen; he slipped quickly "
    "through the glass doors. \"Why (he asked) should 1,984 people go?\" Nobody knew: they "
    "jumped.\n";

std::string Repeat(const std::string& text, int count) {
  std::string result;
  for (int i = 0; i < count; ++i) result += text;
  return result;
}

// The baseline halfway along each line.
std::vector<double> TrueBaselines(const std::vector<TrueChar>& chars) {
  std::map<int, std::vector<double>> rows;
  for (const TrueChar& character : chars) rows[character.line].push_back(character.baseline);
  std::vector<double> baselines;
  for (auto& [line, values] : rows) {
    // The median stands for the middle of the line, since on a skewed page the baseline drifts
    // steadily from one end to the other. A row has at least one value; of an even number the
    // upper middle one is taken, as index 2 of four.
    std::ranges::nth_element(values, values.begin() + static_cast<ptrdiff_t>(values.size() / 2));
    baselines.push_back(values[values.size() / 2]);
  }
  return baselines;
}

// The line of the text that a fragment was drawn for; -1 for other ink.
int TrueLineOf(const Fragment& fragment, const std::vector<TrueChar>& chars) {
  // The middle decides, so a dot or a comma counts for the character whose box surrounds it, even
  // if a neighbour's box touches its edge. Box edges are inclusive, and where boxes overlap, the
  // first character in the list wins.
  const int32_t x = fragment.box.MiddleX();
  const int32_t y = fragment.box.MiddleY();
  for (const TrueChar& character : chars) {
    const Rect& box = character.box;
    if (box.left <= x && x <= box.right && box.top <= y && y <= box.bottom) return character.line;
  }
  return -1;
}

// How far a line's one baseline may be from the true one halfway along it. On a page that lies
// askew, descenders count for letters that stand lower.
double BaselineTolerance(const TextPage& page, const std::vector<TrueChar>& chars) {
  // Rows count downward, so the lowest baseline is the greatest number. The first line of the
  // characters is measured and stands for the others.
  double lowest = 0, highest = 1e9;
  for (const TrueChar& character : chars) {
    if (character.line != chars.front().line) continue;
    lowest = std::max(lowest, character.baseline);
    highest = std::min(highest, character.baseline);
  }
  // A level line at 300 dpi may be off by 2 + 1 = 3 pixels; if its baseline drifts by 50 pixels
  // from end to end, 4 more are allowed.
  return 2 + page.dpi / 300.0 + 0.08 * (lowest - highest);
}

// Compares the lines of a zone with the characters that were drawn in it. `name` also names the
// picture that a failure leaves.
void ExpectLines(const std::string& name, const TextPage& page, const std::vector<TrueChar>& chars,
                 const ZoneLineList& lines) {
  SCOPED_TRACE(name);
  const bool had_failure = testing::Test::HasFailure();
  const std::vector<double> baselines = TrueBaselines(chars);
  const double tolerance = BaselineTolerance(page, chars);
  // Characters may start in the middle of the page, as in a second column, so line numbers are
  // counted from here. The list must not be empty.
  const int first_line = chars.front().line;
  std::vector<int> found;
  size_t letter_count = 0;
  for (const LineRecord& line : lines) {
    std::map<int, int> votes;
    // A main fragment votes for the line it was drawn for. Ink that is nobody's is struck out, and
    // a found line made of nothing else, such as noise, is passed over without a failure.
    for (const SmartFragmentPointer& fragment : line.main) ++votes[TrueLineOf(*fragment, chars)];
    votes.erase(-1);
    if (votes.empty()) continue;
    const auto most = std::ranges::max_element(
        votes, {}, [](const std::pair<const int, int>& vote) { return vote.second; });
    EXPECT_EQ(votes.size(), 1u) << "line " << most->first << " holds text of others";
    found.push_back(most->first - first_line);
    letter_count += static_cast<size_t>(most->second);
    const double baseline = baselines.at(static_cast<size_t>(found.back()));
    EXPECT_NEAR(line.references.baseline, baseline, tolerance) << "line " << found.back();
  }
  // Comparing the whole sequence catches a line that is missing, one that was split and so appears
  // twice, and lines out of order.
  std::vector<int> expected(baselines.size());
  for (size_t i = 0; i < expected.size(); ++i) expected[i] = static_cast<int>(i);
  EXPECT_EQ(found, expected);
  // The limit is rounded down: of 50 characters, 48 must be found.
  EXPECT_GE(letter_count, chars.size() * 97 / 100);  // letters may touch
  if (const char* folder = std::getenv("DORVANE_PICTURES");
      folder != nullptr && testing::Test::HasFailure() && !had_failure) {
    testkit::Overlay picture(page.image);
    testkit::DrawLines(picture, lines);
    picture.WritePng(std::string(folder) + "/" + name + ".png");
  }
}

// A letterhead. The name fills the gaps between the lines beside it.
TEST(ZoneLines, AreFoundBesideLargeType) {
  const TextPage page = DrawPage(
      {.width = 500, .height = 200, .margin = 30},
      {{.runs = {{"Harper Mills", {.points = 24}}}, .width = 200},
       {.runs = {{"14 Quarry Lane\nMillbrook\nTelephone 0342", {.points = 8}}}, .left = 300},
       {.runs = {{kText, {.points = 10}}}, .top = 60}});
  ZonedPage zoned(page.image);
  ExpectLines("letterhead", page, page.chars, BuildZoneLines(zoned.AddPageZone()));
}

// The bar of a 4 or a pound sign lies where the underline of the goods beside it would.
TEST(ZoneLines, LargePricesKeepTheirBars) {
  for (const double top : {6, 8, 10, 12}) {
    const TextPage page = DrawPage({.width = 300, .height = 100, .margin = 30},
                                   {{.runs = {{"Cod fillets", {.points = 10}}}, .top = top},
                                    {.runs = {{"\u00A34", {.points = 30}}}, .left = 120}});
    ZonedPage zoned(page.image);
    const ZoneLineList& lines = BuildZoneLines(zoned.AddPageZone());
    for (const LineRecord& line : lines) EXPECT_TRUE(line.rules.empty()) << top;
  }
}

// A cell of a table that stands between two lines of the one beside it, as do the dots of its i's.
TEST(ZoneLines, DotsBelongToTheStemsBelowThem) {
  constexpr double kLine = 12.2, kRow = 13.7;
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Carlito"), .points = 10};
  std::vector<testkit::TextBlock> cells;
  const auto add = [&](const char* text, double left, double top) {
    cells.push_back({.runs = {{text, style}}, .left = left, .top = top});
  };
  // The fourth row, at 41.1 points, is left out because its cells come below. The fifth begins a
  // line lower, at 67, to make room for the cell of two lines.
  for (const double top : {0.0, kRow, 2 * kRow, 4 * kRow + kLine}) {
    add("Judith, chemist", 0, top);
    add("Hazel Webb", 230, top);
    add("Sofia", 350, top);
  }
  add("Sharon Hutchinson-", 230, 3 * kRow);
  add("Mason", 230, 3 * kRow + kLine);
  // Half a line under one neighbour and half over the other: 47.2 points between 41.1 and 53.3. It
  // has to be added last, since the check takes the last character of the page for one of this
  // cell.
  add("Christine, ranger", 0, 3 * kRow + kLine / 2);
  const TextPage page = DrawPage({.width = 440, .height = 110, .margin = 10}, cells);
  const ZonedPage zoned(page.image);
  int lines_of_cell = 0;
  for (const LineRecord& line : BuildZoneLines(zoned.AddPageZone())) {
    std::set<int> true_lines;
    // Secondary parts and marks are looked at as well, because a dot put with the wrong line need
    // not show among its letters. Such a dot would make the count 2.
    for (const FragmentList* list : {&line.main, &line.secondary, &line.marks}) {
      for (const SmartFragmentPointer& part : *list) {
        true_lines.insert(TrueLineOf(*part, page.chars));
      }
    }
    lines_of_cell += true_lines.contains(page.chars.back().line);
  }
  EXPECT_EQ(lines_of_cell, 1);
}

struct PageCase {
  int dpi;
  double points;
  double skew;
};

TEST(ZoneLines, AreFoundAtEveryResolutionSizeAndSkew) {
  const PageCase kCases[] = {
      {100, 12, 0},  {150, 10, 0},   {200, 10, 0}, {300, 7, 0},   {300, 10, 0},    {300, 24, 0},
      {400, 10, 0},  {600, 10, 0},   {200, 10, 2}, {300, 10, 3},  {300, 10, -3},   {300, 10, 1},
      {300, 10, -1}, {300, 10, 0.3}, {300, 8, -2}, {400, 12, -3}, {300, 24, -0.5},
  };
  for (const PageCase& test : kCases) {
    const testkit::PageSetup setup{.width = 420, .height = 300, .margin = 40, .dpi = test.dpi};
    TextPage drawn = DrawPage(setup, {{.runs = {{Repeat(kText, 12), {.points = test.points}}}}});
    // Image and characters are taken from the same page from here on, so the truth turns with the
    // ink.
    const TextPage page = test.skew == 0 ? drawn : Worn(drawn, {.skew = test.skew}, 1);
    ZonedPage zoned(page.image, test.dpi);
    const std::string name = std::to_string(test.dpi) + "dpi-" + std::to_string(int(test.points)) +
                             "pt-" + std::to_string(test.skew);
    ExpectLines(name, page, page.chars, BuildZoneLines(zoned.AddPageZone()));
  }
}

// Underlined words, raised figures, a dotted leader, a table with rules, and a picture beside it
// all.
TEST(ZoneLines, AreFoundAmongOtherThings) {
  const testkit::TextStyle plain = {.points = 10};
  const std::vector<testkit::TextBlock> blocks = {
      {.runs =
           {{"Some words of this line ", plain},
            {"have a rule", {.points = 10, .underline = true}},
            {" below them, or a small\u00B2 figure\u00B3 above, and others have neither of it.\n" +
                 kText + "Contents . . . . . . . . . . . . . . . . . . . . . . . . . . 27\n" +
                 kText,
             plain}},
       .width = 240},
      {.runs = {{"Apples 120 340\nPears 75 81\nPlums 9 1,024", plain}},
       .top = 170,
       .width = 120,
       .line_spacing = 1.8}};
  TextPage page = DrawPage({.width = 420, .height = 300, .margin = 30}, blocks);
  std::vector<Rect> rows = page.Boxes(&TrueChar::line);
  // The table was drawn last, so the last three boxes are its rows.
  rows.erase(rows.begin(), rows.end() - 3);
  const int32_t left = rows[0].left - 40, right = rows[0].left + 560;
  for (const Rect& row : rows) page.image.Fill({left, row.top - 20, right, row.top - 18});
  page.image.Fill({left, rows[2].bottom + 20, right, rows[2].bottom + 22});
  for (const int32_t x : {left, right}) {
    page.image.Fill({x, rows[0].top - 20, x + 2, rows[2].bottom + 22});
  }
  // A fixed seed gives the same noise on each run. About 45 of 100 pixels are black, and Set
  // writes the white ones too, so the picture replaces what was there.
  std::mt19937 random(3);
  for (int y = 150; y < 900; ++y) {
    for (int x = 1250; x < 1650; ++x) page.image.Set(x, y, random() % 100 < 45);
  }
  ZonedPage zoned(page.image);
  ExpectLines("mixed", page, page.chars, BuildZoneLines(zoned.AddPageZone()));
}

// At some distance, its dashes stand where accents of the next line would. Scaling has left some a
// half-filled row below.
TEST(ZoneLines, ARuleOfDashesIsOne) {
  for (const double spacing : {1.0, 1.1, 1.2, 1.3, 1.4}) {
    TextPage page =
        DrawPage({.width = 200, .height = 100, .margin = 10},
                 {{.runs = {{"HARBOUR ROAD\n" + Repeat("- ", 32) + "\nBANANAS AND APPLES\n" +
                                 Repeat("- ", 32) + "\nTOTAL",
                             {.points = 9}}},
                   .line_spacing = spacing}});
    // Lines count from 0, so 3 is the second rule of dashes; the first one stays as drawn. The
    // dots go into every other column of the row just below a dash.
    for (const TrueChar& dash : page.chars) {
      if (dash.line != 3) continue;
      for (int32_t x = dash.box.left + 2; x < dash.box.right; x += 2) {
        page.image.Set(x, dash.box.bottom + 1, true);
      }
    }
    ZonedPage zoned(page.image);
    std::vector<size_t> letters;
    for (const LineRecord& line : BuildZoneLines(zoned.AddPageZone())) {
      letters.push_back(line.main.size());
    }
    // Spaces have no ink: 7 + 4 letters, 32 dashes, 7 + 3 + 6 letters, 32 dashes again and 5
    // letters.
    EXPECT_EQ(letters, (std::vector<size_t>{11, 32, 16, 32, 5})) << "spacing " << spacing;
  }
}

// Worn dashes run together or break, and are no longer alike.
TEST(ZoneLines, AWornRuleOfDashesIsOne) {
  TextPage page = DrawPage(
      {.width = 200, .height = 100, .margin = 10},
      {{.runs = {{"HARBOUR ROAD\n" + Repeat("- ", 32) + "\nBANANAS AND APPLES", {.points = 9}}}}});
  // The loop looks at the next character too and so ends one early. The last dash is followed by a
  // letter and is left whole.
  for (size_t i = 0; i + 1 < page.chars.size(); ++i) {
    Rect dash = page.chars[i].box;
    if (page.chars[i].line != 1 || page.chars[i + 1].line != 1) continue;
    const bool breaks = i % 3 == 0;
    // Joining comes first, as it needs the dash's true right edge, which is overwritten next. By
    // index, two of five dashes run into the next one and one of three gets a gap two columns
    // wide. Some get both, such as those at 15 and 21.
    if (i % 5 < 2) page.image.Fill({dash.right, dash.top, page.chars[i + 1].box.left, dash.bottom});
    dash.left += 3;
    dash.right = dash.left + 1;
    if (breaks) page.image.Fill(dash, false);
  }
  ZonedPage zoned(page.image);
  const ZoneLineList& lines = BuildZoneLines(zoned.AddPageZone());
  // Asserted, since front and back of an empty list are undefined. The worn rule's own fragments
  // are not counted, as their number depends on the wear.
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines.front().main.size(), 11u);
  EXPECT_EQ(lines.back().main.size(), 16u);
}

// The dash was found beside one line of two rows, of which the lower one is too small for text.
TEST(ZoneLines, MarksStandBesideALineThatIsThere) {
  const TextPage page = DrawPage({.width = 160, .height = 60, .margin = 10},
                                 {{.runs = {{"rows", {.points = 6}}}, .width = 50},
                                  {.runs = {{"rows", {.points = 6}}}, .left = 30, .top = 1.5},
                                  {.runs = {{"-", {.points = 5}}}, .top = 9}});
  ZonedPage zoned(page.image);
  const ZoneLineList& lines = BuildZoneLines(zoned.AddPageZone());
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines.back().letters_beside, &lines.front());
}

TEST(ZoneLines, OfTwoColumnsStayApart) {
  const TextPage page =
      DrawPage({.width = 420, .height = 300, .margin = 40},
               {{.runs = {{Repeat(kText, 12), {.points = 9}}}, .columns = 2, .gutter = 24}});
  ZonedPage zoned(page.image);
  const Rect all = CurrentPage().Box();
  const int32_t middle = all.right / 2;
  // Edges are inclusive: the second zone starts one column further, so that no column belongs to
  // both.
  const int zones[] = {zoned.AddZone({0, 0, middle, all.bottom}),
                       zoned.AddZone({middle + 1, 0, all.right, all.bottom})};
  for (const int zone : zones) {
    std::vector<TrueChar> chars;
    for (const TrueChar& character : page.chars) {
      if ((character.box.left > middle) == (zone == zones[1])) chars.push_back(character);
    }
    ExpectLines("column" + std::to_string(zone), page, chars, BuildZoneLines(zone));
  }
}

TEST(ZoneLines, AreKeptUntilTheirZoneChanges) {
  const TextPage page = testkit::DrawText("Kept lines\nof two");
  ZonedPage zoned(page.image);
  const int zone = zoned.AddPageZone();
  ZoneLineList& lines = BuildZoneLines(zone);
  ASSERT_EQ(lines.size(), 2u);
  // Taking a line away leaves a trace: from here on a count of 1 means that the kept list came
  // back, and 2 that it was built anew.
  lines.pop_back();
  EXPECT_EQ(BuildZoneLines(zone).size(), 1u);
  LineBuildParamsInvalidate();
  EXPECT_EQ(BuildZoneLines(zone).size(), 1u) << "it was another zone that changed";
  const Rect box = CurrentPage().Box();
  // The last argument is the area that the zone is left with. Its first two rectangles, the top
  // row and the left column, hold the bounding box to the size of the page, so that just the shape
  // within it changes.
  ZoneUpdate(zone, {},
             RectList{{0, 0, box.right, 0}, {0, 0, 0, box.bottom}, RectGrown(box, -1, 0)});
  LineBuildParamsInvalidate();
  EXPECT_EQ(BuildZoneLines(zone).size(), 1u) << "only white went";
  // The new area starts in the middle of the first letter, so this time ink is lost and the lines
  // have to be built again.
  ZoneUpdate(zone, {}, RectList{{page.chars[0].box.MiddleX(), 0, box.right, box.bottom}});
  LineBuildParamsInvalidate();
  EXPECT_EQ(BuildZoneLines(zone).size(), 2u) << "half a letter went";
  BuildZoneLines(zone).pop_back();
  ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kTable);
  LineBuildParamsInvalidate();
  EXPECT_EQ(BuildZoneLines(zone).size(), 2u);
  BuildZoneLines(zone).pop_back();
  ZoneLinesReset(zone);
  EXPECT_EQ(BuildZoneLines(zone).size(), 2u);
}

// Once texture was found in a zone, which may be a picture below a list of prices.
TEST(ZoneLines, OfASpeckledZoneKeepTheirStops) {
  const TextPage page = DrawPage({}, {{.runs = {{"12.60 3.45 7.80", {.points = 5}}}}});
  const ZonedPage zoned(page.image);
  const int zone = zoned.AddPageZone();
  const auto count_parts = [zone] {
    size_t parts = 0;
    for (const LineRecord& line : BuildZoneLines(zone)) {
      parts += line.main.size() + line.secondary.size() + line.marks.size();
    }
    return parts;
  };
  const size_t parts = count_parts();
  // ZoneFragmentClassify sets this flag when it finds much texture, and on a later pass it drops
  // small components within its mask. This page is plain text, so its stops have to stay.
  ZoneSetFlags(zone, ZoneFlag::kSpeckled);
  // Without the reset, the kept lines would just be counted again.
  ZoneLinesReset(zone);
  EXPECT_EQ(count_parts(), parts);
}

TEST(ZoneLines, OddPagesEndQuickly) {
  // Edges are inclusive, so {0, 0, 0, 0} inks one pixel and {0, 0, 2479, 3507} the whole page. The
  // last two cases are bars along very long pages.
  const struct {
    int width, height;
    Rect ink;
  } kCases[] = {{1, 1, {}},
                {1, 1, {0, 0, 0, 0}},
                {2480, 3508, {}},
                {2480, 3508, {0, 0, 2479, 3507}},
                {30'000, 40, {0, 10, 29'999, 20}},
                {40, 30'000, {10, 0, 20, 29'999}}};
  for (const auto& test : kCases) {
    testkit::PageImage image(test.width, test.height);
    image.Fill(test.ink);
    ZonedPage zoned(image);
    const ZoneLineList& lines = BuildZoneLines(zoned.AddPageZone());
    EXPECT_LE(lines.size(), 1u) << test.width << ' ' << test.height;
  }
}

}  // namespace
}  // namespace dorvane
