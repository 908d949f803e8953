/*
 * Measures how far the current page is tilted and turns it level. A measurement goes into three
 * status words, and the decision to turn is made from them, so measuring and turning can be
 * separate calls. The measured flag and the expected angle belong to one page and hold until
 * SkewStateReset. A turn that succeeds changes the pixels, the page's origin and the rotation word
 * together.
 */
#include "engine/prep/page_skew.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>

#include "engine/bitmap/image_library.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/prep_abort.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "ipcore/ip_rotate.h"
#include "ipcore/ip_skew.h"
#include "ipcore/ip_trig.h"

namespace dorvane {
namespace {

bool g_is_skew_measured = false;
int32_t g_expected_skew = 0;

// Takes the confidence from the status word, not as an argument, so SetSkew has to come first.
// Both limits are exclusive: an angle equal to the setting stays.
bool IsWorthTurning(int32_t angle) {
  const bool is_strict = AcqIsLowResolution() || SettingGet(Setting::kDocumentLayout) == 0;
  const Setting least = is_strict ? Setting::kCoarseDeskewAngle : Setting::kDeskewAngle;
  return std::abs(angle) > SettingGet(least) &&
         StatusGet(StatusWord::kSkewConfidence) > SettingGet(Setting::kDeskewConfidence);
}

void SetSkew(const PageSkew& skew) {
  StatusSet(StatusWord::kPageSkew, skew.angle);
  StatusSet(StatusWord::kSkewToCorrect, skew.angle);
  StatusSet(StatusWord::kSkewConfidence, static_cast<int32_t>(skew.confidence));
}

// Where the pixels of a page came from that IpRotate has turned.
PageOrigin Unrotated(const PageRecord& page, int32_t angle) {
  // The offsets keep the middle where it is: at equal resolutions, 1600 rows and a sine of 0.035,
  // x gains 0.035 * 800 = 28 in the middle row and loses the same 28 again.
  const double sine = std::sin(2 * std::numbers::pi * angle / kIpFullTurn);
  const double aspect = 1.0 * page.x_resolution / page.y_resolution;
  const double across = sine * aspect, down = sine / aspect;
  return {{1, across, -across * page.height / 2}, {-down, 1, down * page.width / 2}};
}

}  // namespace

void SkewStateReset() {
  for (const StatusWord word :
       {StatusWord::kPageSkew, StatusWord::kSkewToCorrect, StatusWord::kSkewConfidence}) {
    StatusSet(word, 0);
  }
  g_is_skew_measured = false;
  g_expected_skew = 0;
}

void PageSkewExpect(int32_t angle) {
  g_expected_skew = angle;
}

void PageSkewIsNone() {
  g_is_skew_measured = true;
}

PageSkew PageSkewDetect() {
  constexpr int32_t kSmallestSide = 128;
  const PageRecord& page = CurrentPage();
  PageSkew skew;
  if (page.width < kSmallestSide || page.height < kSmallestSide) return skew;
  constexpr int32_t kRowStep = 4;
  const Bitmap rows = PageRows(page, 0, page.height);
  PixelOrderScope order(rows, PixelOrder::kLibrary);
  IpSkewDetect(EngineIpContext(), ImageRows(rows).Inside(), rows.width() - 2 * kIpMargin,
               rows.height() - 2 * kIpMargin, kRowStep, &skew.angle, &skew.confidence,
               page.x_resolution, page.y_resolution);
  return skew;
}

bool PageRotate(int32_t angle) {
  angle = std::clamp(angle, -kIpMaxRotation, kIpMaxRotation);
  if (angle == 0) return true;
  PageRecord& page = CurrentPage();
  Bitmap image = PageView(page);
  PixelOrderScope order(image, PixelOrder::kLibrary);
  const IpStatus status = IpRotate(EngineIpContext(), ImageRows(image), page.width, page.height,
                                   angle, 1, false, page.x_resolution, page.y_resolution);
  if (status != kIpOk) return false;
  // Nothing is recorded for a failed turn, so origin and rotation still fit the pixels.
  page.origin.Follow(Unrotated(page, angle));
  StatusSet(StatusWord::kPageRotation, StatusGet(StatusWord::kPageRotation) + angle);
  return true;
}

int AutoDeskew(Deskew deskew) {
  if (!g_is_skew_measured) {
    constexpr uint32_t kSure = 100;
    const PageSkew skew = PageSkewDetect();
    PrepCheckAbort();
    SetSkew(skew);
    // Small print reads a little worse once it was turned.
    const bool is_large =
        2 * std::abs(g_expected_skew) > 5 * SettingGet(Setting::kCoarseDeskewAngle);
    // SetSkew has stored the measured confidence by now, which IsWorthTurning needs. An expected
    // angle counts from above 2.5 times the coarse limit: with a limit of 80, 201 passes (402 >
    // 400) and 200 doesn't.
    if (is_large && !IsWorthTurning(skew.angle)) SetSkew({g_expected_skew, kSure});
    g_is_skew_measured = true;
  }
  if (deskew != Deskew::kAllowed || !DeskewPending()) return 0;
  // After a failure the angle stays in the status word, so a later call can try again without
  // measuring.
  if (!PageRotate(StatusGet(StatusWord::kSkewToCorrect))) return -1;
  StatusSet(StatusWord::kSkewToCorrect, 0);
  return 1;
}

bool DeskewPending() {
  return g_is_skew_measured && IsWorthTurning(StatusGet(StatusWord::kSkewToCorrect));
}

}  // namespace dorvane
