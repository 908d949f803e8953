/*
 * Measures drawn pages of known slope and compares status, angle and confidence with what each
 * page calls for. Detect presets both outputs to kUntouched, so that a 0 written by the detector
 * differs from an output left alone. The first test also turns the page by the measured angle and
 * measures it again, which ties the sign and unit of the angle to IpRotate.
 */
#include "ipcore/ip_skew.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "ipcore/ip_rotate.h"
#include "testkit/packed_image.h"
#include "testkit/text_like_page.h"

namespace dorvane {
namespace {

using testkit::PackedImage;
using testkit::TextLikePage;

// A degree is about 91 units, so the tolerance of 12 used below is about 0.13 degrees.
constexpr double kUnitsPerDegree = 32768 / 360.0;
constexpr int32_t kUntouched = 77;

struct Context : IpContext {
  Context() { IpContextInit(this, {}); }
};

struct Skew {
  IpStatus status;
  int32_t angle = kUntouched;
  uint32_t confidence = kUntouched;
};

Skew Detect(PackedImage& page, int x_resolution = 300, int y_resolution = 300,
            IpContext context = Context()) {
  Skew skew;
  skew.status = IpSkewDetect(&context, {page.Row(0), page.stride}, page.width, page.height, 4,
                             &skew.angle, &skew.confidence, x_resolution, y_resolution);
  return skew;
}

TEST(IpSkew, FindsTheSlopeOfLinesAndTheirRotationLevelsThem) {
  struct {
    double degrees;
    int width = 900, height = 700;
    int x_resolution = 300, y_resolution = 300;
  } const pages[] = {{0},
                     {0.5},
                     {-1},
                     {3},
                     {-6},
                     {1, 4400, 900},  // wide enough to leave out every second column
                     {2, 900, 500, 300, 150},
                     {-2, 900, 500, 300, 150}};
  for (const auto& [degrees, width, height, x_resolution, y_resolution] : pages) {
    PackedImage page =
        TextLikePage(width, height, degrees, 0, static_cast<double>(x_resolution) / y_resolution);
    const Skew skew = Detect(page, x_resolution, y_resolution);
    ASSERT_EQ(skew.status, kIpOk);
    EXPECT_NEAR(skew.angle, -degrees * kUnitsPerDegree, 12) << degrees;
    EXPECT_GT(skew.confidence, 30u) << degrees;

    Context context;
    ASSERT_EQ(IpRotate(&context, {page.Row(0), page.stride}, page.width, page.height, skew.angle, 1,
                       false, x_resolution, y_resolution),
              kIpOk);
    EXPECT_NEAR(Detect(page, x_resolution, y_resolution).angle, 0, 12) << degrees;
  }
}

TEST(IpSkew, MeasuresAFewLinesAtTheTop) {
  for (const double degrees : {0.0, 0.5}) {
    PackedImage page = TextLikePage(2400, 700, degrees);
    // With an estimate of 0 the search would leave out up to 80 * 2400 / 1024 = 187 rows at the
    // top, a little less for the margins. The text ends at row 150, so the search has to fall back
    // to all rows.
    std::fill(page.Row(150), page.Row(page.height - 1), 0);
    EXPECT_NEAR(Detect(page).angle, -degrees * kUnitsPerDegree, 12) << degrees;
  }
}

TEST(IpSkew, HasNoConfidenceWithoutLines) {
  // Noise as wide as this scores so highly that the sums outgrow 32 bits.
  for (int height = 1400; height <= 2400; height += 100) {
    PackedImage noise(4160, height);
    // The same seed for each height repeats the same rows, and four ANDed words leave one bit in
    // 16 set.
    std::mt19937 random(4);
    for (int y = 0; y < height; ++y) {
      std::generate_n(noise.Row(y), noise.width / 32,
                      [&] { return random() & random() & random() & random(); });
    }
    const Skew skew = Detect(noise);
    EXPECT_EQ(skew.status, kIpOk);
    EXPECT_LT(skew.confidence, 20u) << height;
  }

  // A width of 255 is one short of what the first estimate needs; the blank page has no edge to
  // follow.
  PackedImage blank(900, 700), narrow = TextLikePage(255, 700, 1);
  for (PackedImage* page : {&blank, &narrow}) {
    const Skew skew = Detect(*page);
    EXPECT_EQ(skew.status, kIpOk);
    EXPECT_EQ(skew.angle, 0);
    EXPECT_EQ(skew.confidence, 0u);
  }
}

TEST(IpSkew, TellsWhyItCannotMeasure) {
  PackedImage page = TextLikePage(900, 700, 1);
  EXPECT_EQ(Detect(page, 300, 0).status, kIpBadArgument);
  EXPECT_EQ(Detect(page, 300, 0).angle, kUntouched);
  page.stride /= 2;
  EXPECT_EQ(Detect(page).status, kIpBadArgument);
  page.stride *= 2;

  // High enough for the estimate, but the paths at both ends of the search take about 128 * 900 /
  // 1024 = 112 rows and 63 more are held back, so none of the 130 remain.
  PackedImage strip = TextLikePage(900, 130);
  EXPECT_EQ(Detect(strip).status, kIpTooLittleContent);

  // The callback is asked once before the search and once after it.
  Context context;
  int answers[] = {0, 5, 0};
  int* next = answers;
  context.progress = [](void* user) { return *(*static_cast<int**>(user))++; };
  context.progress_user = &next;
  const Skew stopped = Detect(page, 300, 300, context);
  EXPECT_EQ(static_cast<int>(stopped.status), 5);
  EXPECT_EQ(stopped.angle, 0);
  // Now the first question gets the 5, and the status is kIpCancelled instead of the callback's
  // own answer.
  next = answers + 1;
  EXPECT_EQ(Detect(page, 300, 300, context).status, kIpCancelled);
}

}  // namespace
}  // namespace dorvane
