/*
 * Draws twenty lines as a page and asks SeemsUpsideDown about it upright, turned by 180 degrees,
 * and turned in grey. Upright pages must give false whatever they hold. Turned ones give true only
 * for small letters, since capitals and figures are as even at their heads as at their feet, and
 * an empty page has too few letters.
 */
#include "pagescan/upside_down.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string>

#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// Each line begins further on in the text.
PixPointer PageOf(std::string line) {
  std::string text;
  for (int i = 0; i < 20; ++i) {
    text += line + '\n';
    // Seven characters move to the end, so a narrow strip of the page meets different letters on
    // each line. The minimum keeps an empty line within its bounds.
    std::ranges::rotate(line, line.begin() + std::min<ptrdiff_t>(std::ssize(line), 7));
  }
  const testkit::PageImage image = testkit::DrawText(text).image;
  PixPointer page = Checked(pixCreate(image.width, image.height, 1));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) pixSetPixel(page.get(), x, y, image.Get(x, y) ? 1 : 0);
  }
  return page;
}

TEST(UpsideDown, LettersTellWhichWayUpTheyAre) {
  constexpr struct {
    const char* line;
    bool tells;
  } kCases[] = {{"The old mill by the lake holds a thousand little tales", true},
                {"ONLY CAPITALS STAND IN LINES THAT SAY NOTHING OF IT", false},
                {"1234567890 1234567890 1234567890 1234567890 12345", false},
                {"", false}};
  for (const auto& [line, tells] : kCases) {
    SCOPED_TRACE(line);
    const PixPointer page = PageOf(line), turned = Checked(pixRotateOrth(page.get(), 2));
    EXPECT_FALSE(SeemsUpsideDown(page.get()));
    EXPECT_EQ(SeemsUpsideDown(turned.get()), tells);
    const PixPointer grey = Checked(pixConvert1To8(nullptr, turned.get(), 230, 40));
    EXPECT_EQ(SeemsUpsideDown(grey.get()), tells);
  }
}

}  // namespace
}  // namespace dorvane
