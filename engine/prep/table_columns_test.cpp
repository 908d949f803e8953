/*
 * Draws two blocks of text side by side, makes a zone of each and lets ZonesJoinTableColumns
 * decide. Figures have to join the entries beside them, while words and prose have to leave two
 * zones.
 */
#include "engine/prep/table_columns.h"

#include <gtest/gtest.h>

#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::Alignment;

TEST(TableColumns, FiguresJoinTheEntriesToTheirLeft) {
  // In the second case "an old ferry" has three words and isn't short, so the words above and
  // below it make no column of three. In the third the left zone is prose, which mustn't count as
  // entries of a table.
  const struct {
    const char* name;
    const char* left;
    const char* right;
    Alignment alignment;
    bool is_table;
  } kCases[] = {
      {"prices", "Coffee\nBrown bread\nTea\nSoup of the day", "2.50\n13.95\n1.75\n24.00",
       Alignment::kRight, true},
      {"two lists of words", "Coffee\nBrown bread\nTea\nSoup of the day",
       "rope\nan old ferry\noar\nboathook", Alignment::kLeft, false},
      {"figures beside running text",
       "The river had been low all summer, and by the end of August the ferry lay on the mud like "
       "a thing forgotten. People walked across with their shoes in their hands. Nobody paid.",
       "2.50\n13.95\n1.75\n24.00", Alignment::kRight, false},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 420, .height = 120, .margin = 10, .dpi = 300},
        {{.runs = {{c.left}}, .width = 200, .alignment = Alignment::kJustified},
         {.runs = {{c.right}}, .left = 240, .width = 100, .alignment = c.alignment}});
    const testkit::ZonedPage page(text.image);
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    ZonesJoinTableColumns();
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), c.is_table ? 1 : 2);
    // EXPECT_EQ goes on after a failure, so the form is set back for the next case either way.
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }
}

}  // namespace
}  // namespace dorvane
