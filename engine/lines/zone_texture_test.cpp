/*
 * Checks how ZoneFragmentClassify treats a page of text alone and pages that also have a block of
 * noise beside the text. Part extracts a zone's fragments, has them classified and sums their ink
 * on either side of the picture's left edge, so the tests compare pixel counts and not single
 * fragments. The zone must have been added to a ZonedPage first, as Part finds it by its number.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/lines/line_passes.h"
#include "engine/lines/zone_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::TextPage;
using testkit::ZonedPage;

constexpr Rect kPicture = {840, 60, 1340, 940};

// Text on the left and room for a picture on the right.
TextPage PageOfText(double points = 10, double height = 0) {
  std::string text;
  for (int i = 0; i < 12; ++i) text += "The quick brown fox jumps over the lazy dog. ";
  return testkit::DrawPage(
      {.width = 330, .height = 240},
      {{.runs = {{text, {.points = points}}}, .width = 170, .height = height}});
}

void DrawNoise(PageImage& image) {
  std::mt19937 random(3);
  for (int y = kPicture.top; y <= kPicture.bottom; ++y) {
    for (int x = kPicture.left; x <= kPicture.right; ++x) {
      // The fixed seed gives the same noise in each run: about 40 percent of 501 by 881 pixels, as
      // both edges belong to the picture.
      if (random() % 100 < 40) image.Set(x, y);
    }
  }
}

struct Parted {
  bool is_classified = false;
  int64_t text_ink = 0;  // of text left of the picture
  int64_t picture_ink = 0, kept_ink = 0;
};

Parted Part(int zone) {
  const RegionQuery& query = ZoneRegionQuery(zone);
  FragmentVector fragments = RegionQueryExtract(query, FragmentShapes::kAtOnce);
  FragmentVector text;
  Parted parted;
  for (const SmartFragmentPointer& fragment : fragments) {
    // Summed before the classifier gets the fragments, as the measure for what it keeps. A
    // fragment's left edge alone decides its side.
    if (fragment->box.left >= kPicture.left) parted.picture_ink += fragment->pixel_count;
  }
  parted.is_classified =
      ZoneFragmentClassify(query, zone, fragments, text, LineBuildParamsFor(300, 300));
  for (const SmartFragmentPointer& fragment : text) {
    if (fragment->box.left < kPicture.left) {
      parted.text_ink += fragment->pixel_count;
    } else {
      parted.kept_ink += fragment->pixel_count;
    }
  }
  return parted;
}

TEST(ZoneFragmentClassify, LeavesPagesOfTextAlone) {
  ZonedPage page(PageOfText().image);
  const int zone = page.AddPageZone();
  EXPECT_FALSE(Part(zone).is_classified);
  EXPECT_FALSE(ZoneTestFlags(zone, ZoneFlag::kSpeckled));
}

// Letters stay whole, also thick ones where there is little text.
TEST(ZoneFragmentClassify, TakesAPictureOutOfTheText) {
  for (TextPage drawn : {PageOfText(), PageOfText(16, 20)}) {
    const int64_t text_ink = drawn.image.InkCount();
    DrawNoise(drawn.image);
    ZonedPage page(drawn.image);
    const int zone = page.AddPageZone();
    const Parted parted = Part(zone);
    EXPECT_TRUE(parted.is_classified);
    // The text's ink was counted before the noise was drawn. A lost letter makes the sum smaller,
    // and noise joined to a letter makes it larger.
    EXPECT_EQ(parted.text_ink, text_ink);
    // Less than a tenth of the noise may stay. Without any noise fragments this fails too, as 0 is
    // not less than 0.
    EXPECT_LT(parted.kept_ink * 10, parted.picture_ink);
    EXPECT_TRUE(ZoneTestFlags(zone, ZoneFlag::kSpeckled));
  }
}

}  // namespace
}  // namespace dorvane
