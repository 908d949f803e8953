#include "pagescan/highlights.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "pagescan/even_ground.h"
#include "pagescan/light_print.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Stripes are looked for on a picture that is half as large.
constexpr l_int32 kScale = 2;
constexpr l_int32 kStroke = 15;  // pixels; those of small print are thinner
constexpr l_int32 kRim = 8;      // pixels; so far from the edge of a stripe its ground may end
constexpr l_int32 kLeastContrast = 40;

// A part of the ground that has dark print, and is darker than what is around it.
struct Stripe {
  PixPart part;                  // of the smaller picture
  float ground = 0, around = 0;  // greys
};

// The picture without what is as thin as the strokes of small print.
PixPointer GroundOf(Pix* grey, l_int32 stroke) {
  return ClosedGrey(grey, stroke, stroke);
}

float GreyOf(Pix* grey, const PixPart& part, float share = 0.5f) {
  return GreyUnder(grey, part.mask.get(), part.left, part.top, share);
}

// Whether most of what surrounds a part is as light as paper there, and not of many greys, as in a
// photograph. Other stripes may touch it.
bool IsPaper(Pix* ground, const PixPart& around) {
  constexpr float kLightest = 0.9f, kLeast = 0.8f;
  return GreyOf(ground, around) >= kLeast * GreyOf(ground, around, kLightest);
}

// Light falls off by less along a stripe than the greys of a photograph differ.
bool HasOneGrey(Pix* ground, const PixPart& part) {
  constexpr float kDarkest = 0.1f, kLightest = 0.9f, kLeast = 0.6f;
  return GreyOf(ground, part, kDarkest) >= kLeast * GreyOf(ground, part, kLightest);
}

// Whether small letters stand in lines on it, and none that are lighter.
bool HasDarkPrint(const Stripe& stripe, Pix* grey) {
  const auto& [mask, left, top] = stripe.part;
  const PixPointer clipped =
      Clipped(grey, left, top, pixGetWidth(mask.get()), pixGetHeight(mask.get()));
  const auto ground = static_cast<int32_t>(stripe.ground);
  const PixPointer dark = DarkerThan(clipped.get(), ground - kLeastContrast);
  const PixPointer light = DarkerThan(clipped.get(), ground + kLeastContrast);
  pixAnd(dark.get(), dark.get(), mask.get());
  pixSubtract(light.get(), mask.get(), light.get());
  return CountPixels(light.get()) < CountPixels(dark.get()) &&
         LineHeightOfPrint(dark.get(), CountPixels(mask.get()), kSmallestLetter / kScale) > 0;
}

std::vector<Stripe> FindStripes(Pix* grey) {
  constexpr uint8_t kEdge = 6;                            // in the shade it's weak
  constexpr l_int32 kLeastWidth = 12, kLeastHeight = 10;  // pixels
  constexpr int64_t kMostHoles = 3;                       // a part of it; photographs have more
  if (std::min(pixGetWidth(grey), pixGetHeight(grey)) < kScale * kStroke) return {};
  const PixPointer half = HalfAsLarge(grey);
  const PixPointer ground = GroundOf(half.get(), kStroke / kScale);
  const float light = LightGround(ground.get());
  std::vector<Stripe> stripes;
  for (PixPart& part :
       ConnectedShapes(EvenPixels(ground.get(), kEdge).get(), 4, kLeastWidth, kLeastHeight)) {
    Stripe stripe = {std::move(part)};
    stripe.ground = GreyOf(ground.get(), stripe.part);
    if (stripe.ground < kLeastContrast || stripe.ground >= light) continue;
    const PixPart around = RingAround(Grown(stripe.part, kRim / kScale), 1);
    stripe.around = GreyOf(ground.get(), around);
    if (stripe.ground >= kSameGround * stripe.around) continue;
    if (!IsPaper(ground.get(), around) || !HasOneGrey(ground.get(), stripe.part)) continue;
    Pix* const mask = stripe.part.mask.get();
    const PixPointer holes = Checked(pixHolesByFilling(mask, 4));
    if (kMostHoles * CountPixels(holes.get()) > CountPixels(mask)) continue;
    pixOr(mask, mask, holes.get());
    if (HasDarkPrint(stripe, half.get())) stripes.push_back(std::move(stripe));
  }
  return stripes;
}

// Calls `act` for those pixels of the whole page that a part of the smaller one has.
template <class Act>
void ForEachPixel(const PixPart& part, Pix* page, Act act) {
  const auto& [mask, left, top] = part;
  const int32_t right = std::min(kScale * (left + pixGetWidth(mask.get())), pixGetWidth(page));
  const int32_t bottom = std::min(kScale * (top + pixGetHeight(mask.get())), pixGetHeight(page));
  for (int32_t y = std::max(kScale * top, 0); y < bottom; ++y) {
    const l_uint32* const row = PixRow(mask.get(), y / kScale - top);
    for (int32_t x = std::max(kScale * left, 0); x < right; ++x) {
      if (GET_DATA_BIT(row, x / kScale - left)) act(x, y);
    }
  }
}

void MakeLighter(l_uint32* row, int32_t x, float times) {
  SET_DATA_BYTE(row, x, std::min(static_cast<int32_t>(times * GET_DATA_BYTE(row, x)), 255));
}

// The ground becomes as many times lighter as what is around it, which keeps the light that falls
// on it. Its blurred edge would be a dark line between the two then: it gets as light as they are.
void Lighten(const Stripe& stripe, Pix* grey) {
  constexpr l_int32 kWidestEdge = 2 * kRim + 5;  // pixels
  constexpr l_int32 kRoom = kRim + kWidestEdge;
  const float times = stripe.around / stripe.ground;
  const PixPart whole = Grown(stripe.part, kRim / kScale);
  const int32_t left = std::max(kScale * whole.left - kRoom, 0);
  const int32_t top = std::max(kScale * whole.top - kRoom, 0);
  const int32_t right = kScale * (whole.left + pixGetWidth(whole.mask.get())) + kRoom;
  const int32_t bottom = kScale * (whole.top + pixGetHeight(whole.mask.get())) + kRoom;
  const PixPointer ground =
      GroundOf(Clipped(grey, left, top, right - left, bottom - top).get(), kStroke);
  const PixPointer lit = Checked(pixCopy(nullptr, ground.get()));
  const PixRows page_rows(grey), ground_rows(ground.get()), lit_rows(lit.get());
  ForEachPixel(stripe.part, grey, [&](int32_t x, int32_t y) {
    MakeLighter(lit_rows[y - top], x - left, times);
    MakeLighter(page_rows[y], x, times);
  });
  const PixPointer paper = GroundOf(lit.get(), kWidestEdge);
  const PixRows paper_rows(paper.get());
  ForEachPixel(RingAround(stripe.part, kRim / kScale), grey, [&](int32_t x, int32_t y) {
    const int32_t usual = GET_DATA_BYTE(ground_rows[y - top], x - left);
    const int32_t wanted = GET_DATA_BYTE(paper_rows[y - top], x - left);
    MakeLighter(page_rows[y], x, std::min(1.0f * wanted / std::max(usual, 1), times));
  });
}

}  // namespace

PixPointer WithoutHighlights(PixPointer grey, std::vector<ShapeBox>* places) {
  const std::vector<Stripe> stripes = FindStripes(grey.get());
  if (stripes.empty()) return grey;
  grey = Checked(pixCopy(nullptr, grey.get()));
  for (const Stripe& stripe : stripes) {
    Lighten(stripe, grey.get());
    const auto& [mask, left, top] = stripe.part;
    places->push_back({kScale * left, kScale * top, kScale * pixGetWidth(mask.get()),
                       kScale * pixGetHeight(mask.get())});
  }
  return grey;
}

}  // namespace dorvane
