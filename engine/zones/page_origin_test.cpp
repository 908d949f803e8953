/*
 * Takes one picture from the image to the page and back, under a quarter turn, where the result
 * must be exact, and under a skew, where it must shrink.
 */
#include "engine/zones/page_origin.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

constexpr Rect kPicture = {100, 300, 499, 399};

TEST(PageOrigin, APictureIsFoundOnATurnedPage) {
  EXPECT_EQ(PageOrigin().WithinPage(kPicture), kPicture);
  // Image x is page y, and image y is 1000 less page x. Rows 300 to 399 thus become columns 600 to
  // 699.
  constexpr PageOrigin::Axis kDown = {0, 1, 0}, kBack = {-1, 0, 1000};
  const PageOrigin turned(kDown, kBack);
  const Rect on_page = turned.WithinPage(kPicture);
  EXPECT_EQ(on_page, (Rect{600, 100, 699, 499}));
  EXPECT_EQ(turned.OnImage(on_page), kPicture);
}

// The text beside a skewed picture is as close to it as its corners are.
TEST(PageOrigin, OfASkewedPictureOnlyTheMiddleIsSure) {
  constexpr double kSlope = 0.1;
  const PageOrigin skewed({1, kSlope, 0}, {-kSlope, 1, 0});
  // Columns come out as 70 to 454, 385 instead of 400, and rows as 347 to 404.
  const Rect on_page = skewed.WithinPage(kPicture);
  EXPECT_LT(on_page.Width(), kPicture.Width());
  EXPECT_LT(on_page.Height(), kPicture.Height());
  const Rect on_image = skewed.OnImage(on_page);
  EXPECT_GE(on_image.left, kPicture.left - 1);
  EXPECT_LE(on_image.right, kPicture.right + 1);
}

}  // namespace
}  // namespace dorvane
