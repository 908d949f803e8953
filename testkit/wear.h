// Wear: what printing, copying and scanning do to a clean page. The same seed always gives the
// same pixels.
//
//   TextPage scan = Worn(page, kOfficeScan, 7);
//
// Ink is bent and blurred in 8 bits and turned to 1 bit last, as in a scanner. Spread, roughness
// and unevenness all move the edges of the ink by parts of a pixel, so white paper stays white;
// only specks fall onto it.
#ifndef DORVANE_TESTKIT_WEAR_H_
#define DORVANE_TESTKIT_WEAR_H_

#include <cstdint>

#include "testkit/page_image.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

// Lengths are pixels; 0 leaves the page as it is.
struct Wear {
  double skew = 0;        // degrees; above 0 the lines fall to the right
  double curve = 0;       // how far the ends of a line across the page hang below its middle
  double blur = 0;        // standard deviation
  double spread = 0;      // how far ink grows at its edges; below 0 it shrinks
  double roughness = 0;   // how far the edges stray, standard deviation
  double unevenness = 0;  // how much the spread changes from place to place
  int patch = 400;        // how far these places lie apart
  double specks = 0;      // black ones in a million pixels
  double holes = 0;       // white ones in a million pixels; they show in ink alone
  int speck_size = 4;     // the largest speck or hole, in pixels of area
};

// Named strengths. Pages lie straight in them; set `skew` and `curve` besides.
inline constexpr Wear kCleanScan = {.blur = 0.4, .spread = 0.1, .roughness = 0.08};
inline constexpr Wear kOfficeScan = {
    .blur = 0.6, .spread = 0.2, .roughness = 0.18, .unevenness = 0.15, .specks = 3, .holes = 10};
inline constexpr Wear kPhotocopy = {.blur = 0.9,
                                    .spread = 0.6,
                                    .roughness = 0.3,
                                    .unevenness = 0.5,
                                    .specks = 30,
                                    .holes = 60,
                                    .speck_size = 8};
inline constexpr Wear kFax = {.blur = 0.5,  // for pages of 200 dots an inch
                              .spread = 0.35,
                              .roughness = 0.28,
                              .unevenness = 0.2,
                              .specks = 40,
                              .holes = 200,
                              .speck_size = 3};
inline constexpr Wear kLightPrint = {  // letters break where their strokes are thin
    .blur = 0.5,
    .spread = -0.35,
    .roughness = 0.25,
    .unevenness = 0.3,
    .holes = 60};

// A ribbon inks every key stroke differently and fills the narrow openings; for typed pages of 150
// dots an inch.
inline constexpr Wear kRibbon = {
    .blur = 0.7, .spread = 0.6, .roughness = 0.2, .unevenness = 0.4, .patch = 15, .specks = 5};
inline constexpr Wear kSmeared = {  // neighbours touch
    .blur = 0.7,
    .spread = 0.7,
    .roughness = 0.2,
    .unevenness = 0.3};
inline constexpr Wear kThinned = {  // clean but for its hairlines, which go
    .blur = 0.3,
    .spread = -0.15,
    .roughness = 0.05};

PageImage Worn(const GreyImage& ink, const Wear& wear, uint64_t seed);

// The boxes and baselines follow the ink, to within a pixel; characters that leave the page go.
TextPage Worn(const TextPage& page, const Wear& wear, uint64_t seed);

// The image as a dot-matrix printer has it: a square dot wherever one of its pins meets ink.
PageImage PrintedInDots(const PageImage& image, int pitch, int dot);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_WEAR_H_
