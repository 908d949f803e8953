/*
 * Draws small pages of text, finds their cells, and checks which text TakeInsets takes out of the
 * columns as an inset. A table of layouts lists blocks by position, with the text in question
 * last. Each page is drawn to an image and given zones, and only then are its cells looked up, as
 * FindTextCells takes no arguments and depends on what was set up before. Where an inset is
 * expected, the whole plan of the page is made too, to see that the inset is read as a part of its
 * own. A second test tells a quotation that columns run around from one that ends them.
 */
#include "engine/plan/insets.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/plan/page_plan.h"
#include "testkit/prose_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::kProseLine;
using testkit::ProseLines;

// The margin is in points, like the places of blocks and pictures, while boxes are compared in
// pixels. At this resolution a point is 300 / 72, or about 4.17 pixels.
constexpr int32_t kMargin = 10, kDpi = 300;

// Makes a block of a single run, on which Bold relies. Left and top are in points from the margin.
testkit::TextBlock Text(const char* text, double left, double top, double points = 10) {
  return {.runs = {{text, {.points = points}}}, .left = left, .top = top};
}

// The name goes into the same block as a second run, on a line of its own in smaller type. So the
// box of the block covers both, and an inset without the name would fail the comparison.
testkit::TextBlock Signed(testkit::TextBlock quotation) {
  quotation.runs.push_back({"\nAnna Berg", {.points = 8}});
  return quotation;
}

// Changes the first run only, so the block must have one. It takes a copy, as Signed and Lower do,
// and leaves that of the caller as it was.
testkit::TextBlock Bold(testkit::TextBlock heading) {
  heading.runs[0].style.font = testkit::InstalledFont("Liberation Serif", "Bold");
  return heading;
}

// As paragraphs with white between them are.
testkit::TextBlock Lower(testkit::TextBlock text, double points) {
  // ProseLines places text by whole lines only, so the white between paragraphs is added here: 3
  // points before the second paragraph, 6 before the third, as each keeps the gap above it.
  text.top += points;
  return text;
}

// Ten lines that are placed half a line down, so that none is level with a line of the column
// beside it.
constexpr char kVerse[] =
    "and he never told anyone\nhow many people he had seen\nthere until the water came\n"
    "back and the ferry floated\nand people came to the bank\nto see how the old man stood\n"
    "up from the bench on which\nhe had sat all the summer\nand went down to his boat\n"
    "with an oar in each hand";

// The runs of blanks widen the spaces between words, as justifying a narrow column does. The last
// two lines have single blanks, and the fourth is short.
constexpr char kLooseLines[] =
    "somebody         was\nwho rowed         his\npassengers         on\nboat sank.\n"
    "Everybody he\nremembered him.";

// The last block of each case is the one that columns may run around.
TEST(Insets, AreReadByThemselves) {
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> blocks;
    bool is_inset;
    // Cases are filled in by position, so one with a picture has to give this value as well, even
    // where it is false.
    bool is_one_zone = false;  // whose lines go on from the column to the inset
    // In points from the margin, like the blocks. The right edge lies left of the left one by
    // default, which makes it empty and stands for no picture.
    Rect picture = {1, 1, -1, -1};
  } kCases[] = {
      {"a quotation between two columns",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 130, 5), ProseLines(0, 8, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(250, 3, 130, 5), ProseLines(200, 8, 180, 3),
        Text("Nobody paid\nthe old man", 147, 46, 15)},
       true},
      {"a quotation whose last word has no high letters",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 130, 5), ProseLines(0, 8, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(250, 3, 130, 5), ProseLines(200, 8, 180, 3),
        Text("Nobody paid\n     once*", 147, 46, 15)},
       true},
      {"a quotation with a name below it",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 130, 5), ProseLines(0, 8, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(250, 3, 130, 5), ProseLines(200, 8, 180, 3),
        Signed(Text("Nobody paid\nthe old man", 147, 42, 15))},
       true},
      {"a quotation between paragraphs that are apart",
       {ProseLines(0, 0, 180, 3), Lower(ProseLines(0, 4, 130, 5), 3),
        Lower(ProseLines(0, 10, 180, 3), 6), ProseLines(200, 0, 180, 3),
        Lower(ProseLines(250, 4, 130, 5), 3), Lower(ProseLines(200, 10, 180, 3), 6),
        Text("Nobody paid\nthe old man", 160, 64)},
       true},
      {"a quotation beside justified words that stand apart, above short lines",
       {ProseLines(0, 0, 180, 3), Text(kLooseLines, 0, 3 * kProseLine), ProseLines(0, 9, 180, 3),
        ProseLines(200, 0, 180, 3), Text(kLooseLines, 270, 3 * kProseLine),
        ProseLines(200, 9, 180, 3), Text("Nobody paid the old man", 120, 4.3 * kProseLine, 10.5)},
       true},
      {"a table whose prices stand beside its heading",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 120, 6), ProseLines(0, 9, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(260, 3, 120, 6), ProseLines(200, 9, 180, 3),
        Text("Ferry\nA goat                      £2.40\nA cow                      £3.10\n"
             "A cart                      £4.60",
             135, 48)},
       true},
      {"a notice that ends in a word far below",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 120, 9), ProseLines(0, 12, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(260, 3, 120, 9), ProseLines(200, 12, 180, 3),
        Text("Crossings each day\nin August\n\n\nNone", 140, 48)},
       true},
      {"a quotation below a line that goes through two zones",
       {ProseLines(0, 0, 180, 2), Text("for nine days.", 0, 2 * kProseLine),
        Text("People crossed it with", 0, 3 * kProseLine),
        Text("dry feet, and I sat", 90.4, 3 * kProseLine), ProseLines(0, 4, 86, 7),
        ProseLines(0, 11, 180, 3), ProseLines(200, 0, 180, 4), ProseLines(250, 4, 130, 7),
        ProseLines(200, 11, 180, 3), Text("Nobody paid\nthe old man", 130, 72, 13)},
       true},
      {"a caption at the side of a column",
       {ProseLines(0, 0, 220, 3), ProseLines(0, 3, 130, 6), ProseLines(0, 9, 220, 3),
        Text("The landing\nin August", 145, 75, 8)},
       true},
      {"a caption close to the lines",
       {ProseLines(0, 0, 220, 3), ProseLines(0, 3, 130, 6), ProseLines(0, 9, 220, 3),
        Text("The landing\nin August", 140, 5 * kProseLine)},
       true,
       true},
      {"a caption as close as justified words",
       {ProseLines(0, 0, 220, 3), ProseLines(0, 3, 150, 6), ProseLines(0, 9, 220, 3),
        Text("The landing in August", 156, 6 * kProseLine + 2, 8)},
       true,
       true},
      {"a caption close to the lines, beside a column that isn't level with them",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 130, 2),
        Text("People waited.\nIt rained.", 0, 5 * kProseLine), ProseLines(0, 7, 130, 2),
        ProseLines(0, 9, 180, 3), Text(kVerse, 200, kProseLine / 2),
        Text("The landing\nin August", 137, 4 * kProseLine)},
       true,
       true},
      {"a caption beside lines of a word or two",
       {ProseLines(0, 0, 180, 3),
        Text("and he\nnever told\nanyone\nhow many\npeople he\nhad seen\nthere until\nthe "
             "water\ncame back",
             0, 3 * kProseLine),
        ProseLines(0, 12, 180, 3), Text("The landing in\nAugust", 75, 6 * kProseLine, 8)},
       true},
      {"a caption behind the end of a paragraph",
       {ProseLines(0, 0, 220, 3), ProseLines(0, 3, 150, 3),
        Text("People crossed it with dry feet, and I", 0, 6 * kProseLine), ProseLines(0, 7, 150, 2),
        ProseLines(0, 9, 220, 3), Text("The landing in August", 156, 6 * kProseLine + 2, 8)},
       true,
       true,
       {156, 37, 220, 73}},
      {"the caption of a picture beside words that came apart",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 62, 10), ProseLines(0, 13, 180, 3),
        ProseLines(200, 0, 180, 16), Text("The landing in August", 75, 10 * kProseLine + 1, 8)},
       true,
       false,
       {75, 38, 180, 118}},
      {"the caption of a picture across two columns, beside which another one goes on",
       {ProseLines(0, 0, 115, 15), ProseLines(130, 0, 115, 3), ProseLines(260, 0, 115, 3),
        ProseLines(130, 11, 115, 4), ProseLines(260, 11, 115, 4),
        Text("The landing in August, as it was before the water", 130, 112, 8)},
       true,
       false,
       {130, 42, 375, 110}},
      {"the caption of a picture, just below which the next column goes on",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 62, 10), ProseLines(0, 13, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(200, 11, 180, 5),
        Text("The landing in August, as it was before\nthe water", 75, 9 * kProseLine + 2, 9)},
       true,
       false,
       {75, 38, 380, 107}},
      {"the caption of a picture that ends all columns",
       {ProseLines(0, 0, 180, 3), ProseLines(200, 0, 180, 3), ProseLines(0, 11, 180, 4),
        ProseLines(200, 11, 180, 4),
        Text("The landing in August, as it was before the water came back", 0, 112, 8)},
       false,
       false,
       {0, 42, 380, 110}},
      {"the name of a paragraph",
       {ProseLines(0, 0, 220, 3), ProseLines(90, 3, 130, 6), ProseLines(0, 9, 220, 3),
        Text("On the ferry", 0, 3 * kProseLine)},
       false},
      {"a column below the title of two",
       {ProseLines(0, 1, 380, 1), ProseLines(0, 2, 180, 3), ProseLines(200, 2, 180, 9),
        ProseLines(0, 6, 180, 5)},
       false},
      {"a column below wide lines",
       {ProseLines(0, 0, 380, 3), ProseLines(0, 3, 180, 3), ProseLines(200, 3, 180, 9),
        ProseLines(0, 7, 180, 5)},
       false},
      {"a column beside another one, below which a wide article begins",
       {ProseLines(0, 0, 130, 4), Text("Swimming", 0, 4.6 * kProseLine, 12.8),
        ProseLines(0, 6, 180, 3), ProseLines(147, 0, 130, 3)},
       false},
      {"the same, but with a heading in bold that's hardly larger than the text",
       {ProseLines(0, 0, 130, 4), Bold(Text("Swimming", 0, 4.6 * kProseLine, 11)),
        ProseLines(0, 6, 180, 3), ProseLines(147, 0, 130, 3)},
       false},
      {"a headline with a line of its own above it",
       {ProseLines(0, 0, 180, 4), ProseLines(200, 0, 180, 4), ProseLines(0, 10, 180, 4),
        ProseLines(200, 10, 180, 4), Text("By-election", 0, 71),
        Text("Nobody paid the old man once", 0, 85, 18)},
       false},
      {"two columns below a wide one",
       {ProseLines(0, 0, 380, 3), ProseLines(0, 3, 180, 6), ProseLines(200, 3, 180, 6)},
       false},
  };
  for (const auto& [name, blocks, is_inset, is_one_zone, picture] : kCases) {
    // Names the case in a failure, since all of them share the checks below.
    SCOPED_TRACE(name);
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 210, .margin = kMargin, .dpi = kDpi}, blocks);
    const testkit::ZonedPage page(text.image);
    if (is_one_zone) {
      page.AddPageZone();
    } else {
      // With a zone for each block, no line goes on from a column into the text beside it. A
      // single zone for the page allows that, and TakeInsets then has to part such lines itself.
      for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    }
    // Stays empty without a picture. It is declared out here because InsetPlace only holds a span
    // of it, which has to last through the call.
    RectList pictures;
    if (!picture.IsEmpty()) {
      // The margin is added before the points become pixels, and the product is taken before the
      // division, so that little is lost in whole numbers: 38 gives 48 * 300 / 72 = 200, and 75
      // gives 85 * 300 / 72 = 354.
      const auto pixels = [](int32_t points) { return (kMargin + points) * kDpi / 72; };
      pictures = {{pixels(picture.left), pixels(picture.top), pixels(picture.right),
                   pixels(picture.bottom)}};
      // The picture is needed twice: TakeInsets gets it as an argument, but the planner collects
      // pictures from the zones of that class. The zone gets a copy, as the list is still used
      // below.
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList(pictures));
    }
    // TakeInsets changes these cells. That doesn't matter to PlanPage further down, which finds
    // its own.
    TextCells cells = FindTextCells();
    EngineVector<const Fragment*> starts;
    const EngineVector<TextCells> insets = TakeInsets(cells, {pictures, {}}, starts).insets;
    // Has to stop the test where it fails, because the first inset is read below. Cases after the
    // failing one don't run then.
    ASSERT_EQ(insets.size(), is_inset ? 1u : 0u);
    if (!is_inset) continue;
    // Relies on the order of the table, where the text in question is the last block.
    const Rect block = text.Boxes(&testkit::TrueChar::block).back();
    // Bounds must be equal to the pixel, so a word of the column that was taken along, or a line
    // of the caption that was left behind, shows up.
    EXPECT_EQ(BoundsOf(insets[0]), block);
    // The planner holds insets back until the columns they overlap have been added, so here the
    // inset is the last part. Had it been joined with lines of a column, the bounds would differ.
    EXPECT_EQ(BoundsOf(PlanPage().parts.back().cells), block);
    // The plan is kept in a variable that outlives this round, and its cells point to line
    // records. It is emptied while the page still stands.
    PagePlanFree();
  }
}

// Where the last column above a quotation ends with a full stop, no column goes on below it.
TEST(Insets, TextMayEndAboveAQuotation) {
  for (const bool ends_above : {true, false}) {
    SCOPED_TRACE(ends_above);
    // The two texts differ in the full stop alone, so nothing else can account for the different
    // results.
    const char* const last = ends_above ? "and the man sat on the landing\nand counted the people."
                                        : "and the man sat on the landing\nand counted the people";
    // Both columns end level above the quotation, after five lines: the right one has three of
    // prose and these two. The quotation begins at 80, left of the gutter, which runs from 180 to
    // 200, and both columns have four more lines below it.
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 420, .height = 210, .margin = kMargin, .dpi = kDpi},
        {ProseLines(0, 0, 180, 5), ProseLines(200, 0, 180, 3), Text(last, 200, 3 * kProseLine),
         Text("Nobody paid the old man", 80, 80, 15), ProseLines(0, 10, 180, 4),
         ProseLines(200, 10, 180, 4)});
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    TextCells cells = FindTextCells();
    EngineVector<const Fragment*> starts;
    // No pictures and no holes, so the text alone decides.
    const TextApart apart = TakeInsets(cells, {}, starts);
    // The quotation must be in exactly one of the two lists. In the first, all columns above it
    // are read before it and those below after it; in the second, the columns go on past it.
    EXPECT_EQ(apart.across.size(), ends_above ? 1u : 0u);
    EXPECT_EQ(apart.insets.size(), ends_above ? 0u : 1u);
  }
}

}  // namespace
}  // namespace dorvane
