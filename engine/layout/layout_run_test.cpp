/*
 * Lays zones over drawn pages and checks what ZonesDropBorderNoise and AutoZone make of them. The
 * outcome is read back from the zone table: a dropped zone has turned to ZoneClass::kBlank, a kept
 * one is still ZoneClass::kText. Each test calls ZoneLayoutInit before it adds zones. A function
 * given to SetLaTrial outlives its test, so the tests that set one put nullptr back at their end.
 */
#include "engine/layout/layout_run.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/layout/zone_table_backend.h"
#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(BorderNoise, TextOfTheNextPageGoes) {
  // Prose long enough to wrap into many lines, as fewer than five words at the edge don't make a
  // neighbouring page. Its lines begin at one place while their last words begin at many, which
  // tells running text from a column of a table.
  constexpr char kText[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across with their shoes in their hands. Nobody paid, nobody "
      "asked, and old Marten sat on the landing and counted them all the same.";
  ZoneLayoutInit();
  const struct {
    const char* name;
    // The text of the page is 170 wide from 0, so 200 leaves a gap of 30 and 185 one of 15, too
    // narrow for the inner margins of two pages.
    double left;  // of the strip
    bool is_cut;
    bool stays;
    ZoneFlag flag = {};
  } kCases[] = {
      {"the next page", 200, true, false},
      {"zones of the host", 200, true, true, ZoneFlag::kMadeByHost},
      {"a narrow column that ends before the edge", 200, false, true},
      {"notes in the margin, up to the edge", 185, true, true},
  };
  for (const auto& [name, left, is_cut, stays, flag] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage spread =
        testkit::DrawPage({.width = 400, .height = 140, .margin = 10},
                          {{.runs = {{kText}}, .width = 170},
                           {.runs = {{kText}}, .left = left, .width = 170},
                           {.runs = {{"13"}}, .left = left - 3, .top = 100}});
    const std::vector<Rect> blocks = spread.Boxes(&testkit::TrueChar::block);
    const Rect page = blocks[0], next_page = blocks[1];
    constexpr int kStrip = 160;
    testkit::PageImage image = spread.image;
    image.Fill({next_page.left + kStrip, 0, image.width - 1, image.height - 1}, false);
    // A cut strip fills the image up to its last column, so the blanked part is cropped away.
    // Otherwise 30 blank columns follow the text and no word reaches the edge.
    const int32_t end = next_page.left + kStrip - 1 + (is_cut ? 0 : 30);
    const testkit::ZonedPage scan(image.Crop({0, 0, end, image.height - 1}));
    const int text = scan.AddZone(page);
    const int strip = scan.AddZone({next_page.left, next_page.top, end, next_page.bottom});
    const int number = scan.AddZone(blocks[2]);  // whole, and a little further in
    for (const int zone : {strip, number}) ZoneSetFlags(zone, flag);
    ZonesDropBorderNoise();
    EXPECT_EQ(ZoneGetClass(text), ZoneClass::kText);
    // No edge cuts the number, so it adds nothing to the evidence. It shares the fate of the strip
    // because its outer end lies within the width measured there.
    EXPECT_EQ(ZoneGetClass(number), ZoneGetClass(strip));
    EXPECT_EQ(ZoneGetClass(strip), stays ? ZoneClass::kText : ZoneClass::kBlank);
  }
}

// A picture may be cropped to its text.
TEST(BorderNoise, OuterColumnsOfATableStay) {
  ZoneLayoutInit();
  constexpr char kGoods[] =
      "Apples and pears from the garden\nBread, baked this morning\nCheese of the farms\n"
      "Eggs, a dozen\nHoney of the lime trees\nTea leaves in a small tin";
  // Six rows, enough to pass the count of five. Prices are one word to a line, so line ends and
  // word ends are the same list and can't differ as those of running text do. Units are ragged on
  // the side towards the middle of the page, so their line ends don't agree.
  const struct {
    const char* name;
    const char* column;
  } kCases[] = {{"prices", "12.50\n18.75\n14.10\n10.95\n19.80\n21.65"},
                {"units", "each\na loaf\na pound\na box\na jar\nper tin"}};
  for (const auto& [name, column] : kCases) {
    for (const bool is_left : {true, false}) {
      SCOPED_TRACE(std::string(name) + (is_left ? " at the left" : " at the right"));
      const testkit::TextPage table = testkit::DrawPage(
          {.width = 300, .height = 80, .margin = 0},
          {{.runs = {{kGoods}}, .left = 70},
           {.runs = {{column}},
            .left = is_left ? 0. : 250.,
            .width = 50,
            .alignment = is_left ? testkit::Alignment::kLeft : testkit::Alignment::kRight}});
      const testkit::ZonedPage page(table.image);
      for (const Rect& block : table.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
      ZonesDropBorderNoise();
      EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
    }
  }
}

// Figures by themselves at the edge of the page may be dirt, but not when they begin rows.
TEST(BorderNoise, FiguresOfATableStay) {
  ZoneLayoutInit();
  // The trial gives one answer for all the cases, so only the place of the figures can decide.
  SetLaTrial([](int, int32_t, LaTrial& trial) {
    trial = {.items_read = 1, .characters_certain = 1};
    return true;
  });
  // The text beside the figures has an empty line in its middle. A top of 10 puts the figure into
  // that gap, while 1.5 is still level with the first line.
  const struct {
    const char *name, *figures;
    double top;
    bool stays;
  } kCases[] = {{"on a line with text", "6", 0, true},
                {"on two lines", "1\n\n1", 0, true},
                {"on one that slopes a little", "6", 1.5, true},
                {"between two lines", "6", 10, false}};
  for (const auto& [name, figures, top, stays] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 400, .height = 100, .margin = 10},
        {{.runs = {{figures}}, .top = top}, {.runs = {{"Swimming\n\nDentist"}}, .left = 100}});
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    const int figure = page.AddZone(blocks[0]);
    page.AddZone(blocks[1]);
    ZonesDropBorderNoise();
    EXPECT_EQ(ZoneGetClass(figure), stays ? ZoneClass::kText : ZoneClass::kBlank);
  }
  SetLaTrial(nullptr);
}

// "Lil" has one letter that is no mere stroke. So may a scrap of another page, but the sender of a
// message begins where the message does.
TEST(BorderNoise, ShortNamesOverTextStay) {
  ZoneLayoutInit();
  SetLaTrial([](int, int32_t, LaTrial& trial) {
    trial = {.items_read = 4, .characters_certain = 1};
    return true;
  });
  // The name stands at 0, 0. Each case that fails changes one value of the one that passes: the
  // left edge or the distance below.
  const struct {
    const char* name;
    double left, top;  // of the message
    bool stays;
  } kCases[] = {{"over its message", 0, 14, true},
                {"beside the column", 40, 14, false},
                {"far above other text", 0, 70, false}};
  for (const auto& [name, left, top, stays] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 400, .height = 120, .margin = 10},
        {{.runs = {{"Lil"}}}, {.runs = {{"See you at seven then"}}, .left = left, .top = top}});
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    const int sender = page.AddZone(blocks[0]);
    page.AddZone(blocks[1]);
    ZonesDropBorderNoise();
    EXPECT_EQ(ZoneGetClass(sender), stays ? ZoneClass::kText : ZoneClass::kBlank);
  }
  SetLaTrial(nullptr);
}

// Small zones are read before they're taken for text, unless letters stand there in a row. Pieces
// of pictures may look so.
TEST(BorderNoise, RowsOfLettersNeedNoTrial) {
  ZoneLayoutInit();
  // An empty result speaks for no zone, so one that stays did so without the trial.
  SetLaTrial([](int, int32_t, LaTrial& trial) {
    trial = {};
    return true;
  });
  // "4.," has as many marks as "418" but a single figure, so counting marks isn't enough. The last
  // case differs from the first by the picture alone.
  const struct {
    const char* text;
    bool has_picture;
    bool stays;
  } kCases[] = {
      {"418", false, true}, {"4", false, false}, {"4.,", false, false}, {"418", true, false}};
  for (const auto& [text, has_picture, stays] : kCases) {
    SCOPED_TRACE(text);
    const testkit::TextPage drawn =
        testkit::DrawPage({.width = 100, .height = 100, .margin = 40}, {{.runs = {{text}}}});
    const testkit::ZonedPage page(drawn.image);
    const int zone = page.AddZone(drawn.Boxes(&testkit::TrueChar::block)[0]);
    if (has_picture) {
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList{{0, 0, 99, 99}});
    }
    ZonesDropBorderNoise();
    EXPECT_EQ(ZoneGetClass(zone), stays ? ZoneClass::kText : ZoneClass::kBlank);
  }
  SetLaTrial(nullptr);
}

// As the first look at a page leaves what the next one finds to be text.
TEST(AutoZone, TextThatStoodApartIsPlain) {
  ZoneLayoutInit();
  const testkit::TextPage text = testkit::DrawText("The ferry lay on the mud\nall summer long.");
  const testkit::ZonedPage page(text.image);
  const int zone = page.AddPageZone();
  // Left over from an earlier look. ForgetPlaces goes by this type even where the kind of the
  // layout isn't a caption, and makes the zone plain as long as no picture column is set for it.
  ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kEdgeText);
  AutoZone();
  EXPECT_EQ(ZoneGetType(zone), ZoneType::kPlain);
}

}  // namespace
}  // namespace dorvane
