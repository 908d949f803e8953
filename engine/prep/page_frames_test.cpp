#include "engine/prep/page_frames.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(PageFrames, LettersOfLargeTypeAreNone) {
  for (const char* weight : {"Light", "Regular", "Black"}) {
    for (const double points : {12, 36, 72}) {
      SCOPED_TRACE(std::string(weight) + ' ' + std::to_string(points));
      const testkit::TextStyle style = {.font = testkit::InstalledFont("Lato", weight),
                                        .points = points};
      const testkit::ZonedPage page(testkit::DrawText("WHERE TO DO IT 80% OFF", style).image);
      EXPECT_TRUE(FindPageFrames().empty());
    }
  }
}

}  // namespace
}  // namespace dorvane
