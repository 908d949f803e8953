/*
 * Draws small pages with text in two columns and checks whether FindSidePanel() takes the left one
 * for a panel. The text cells are found in the drawn image, while the box of the panel is made by
 * hand from kPanel and the share of the page.
 */
#include "engine/plan/side_panel.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>

#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int32_t kMargin = 10, kDpi = 300;
constexpr double kPanel = 110;  // points to its edge

// Three notes beside eight rows are too few for a column by number, as 4 * 3 < 3 * 8, but eight
// are enough. Where each of a few cells stands in a row, only a heading still makes a panel.
TEST(SidePanel, IsToldFromShadedColumnOfTable) {
  const std::string rows = "Tea\nCoffee\nSoup\nCake\nPie\nStew\nRice\nFish";
  const struct {
    const char* name;
    std::string heading, notes;  // level with the rows
    double share_of_page;
    bool is_panel;
  } kCases[] = {
      {"notes below a heading", "The Mill", "\n\nOpen daily\nNo dogs\nFree parking", 1, true},
      {"a box among other text", "The Mill", "\n\nOpen daily\nNo dogs\nFree parking", 0.6, false},
      {"a cell in each row", "", "one\ntwo\nthree\nfour\nfive\nsix\nseven\neight", 1, false},
      {"cells in some rows", "", "\nnew\n\n\nsold out\n\nnew", 1, false},
  };
  for (const auto& [name, heading, notes, share_of_page, is_panel] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage drawn =
        testkit::DrawPage({.width = 300, .height = 130, .margin = kMargin, .dpi = kDpi},
                          {{.runs = {{heading, {.points = 16}}}, .width = 90},
                           {.runs = {{notes}}, .width = 90},
                           {.runs = {{rows}}, .left = 120}});
    const testkit::ZonedPage page(drawn.image);
    page.AddPageZone();
    const int32_t height = drawn.image.height, edge = static_cast<int32_t>(kPanel * kDpi / 72);
    // A share of 0.6 is below the seven eighths of the page height that a panel needs.
    const Rect box = {0, 0, edge, static_cast<int32_t>(share_of_page * height) - 1};
    const std::optional<Gutter> gutter = FindSidePanel(FindTextCells(), {&box, 1}, height);
    // Ends the test on a mismatch, so an empty gutter is never read below.
    ASSERT_EQ(gutter.has_value(), is_panel);
    if (is_panel) {
      EXPECT_LT(gutter->left, edge);
      EXPECT_GT(gutter->right, edge);
    }
  }
}

}  // namespace
}  // namespace dorvane
