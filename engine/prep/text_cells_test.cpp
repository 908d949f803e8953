#include "engine/prep/text_cells.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// An entry of an index may have twenty times as many dots as letters.
TEST(TextCells, ALeaderIsOneWithWhatItJoins) {
  std::string entry = "K";
  for (int dot = 0; dot < 50; ++dot) entry += " .";
  const testkit::ZonedPage page(testkit::DrawText(entry + " 69").image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  constexpr int32_t kTenPoints = 42;
  EXPECT_NEAR(cells[0].size, kTenPoints, 6);
}

// Its other end became a line of its own.
TEST(TextCells, ALeaderWithoutAnEndBelongsToNone) {
  const auto cell_of = [](const std::string& entry) {
    const testkit::ZonedPage page(testkit::DrawText(entry).image);
    page.AddPageZone();
    const TextCells cells = FindTextCells();
    return cells.size() == 1 ? cells[0] : TextCell();
  };
  const TextCell entry = cell_of("York, 12"), with_leader = cell_of("York, 12 . . . . . . .");
  EXPECT_EQ(with_leader.box.Width(), entry.box.Width());
  EXPECT_EQ(with_leader.words, 2);
  EXPECT_TRUE(with_leader.ends_in_reference);
}

}  // namespace
}  // namespace dorvane
