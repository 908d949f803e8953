// Lamps and cameras leave a page brighter here and darker there. Its paper is brought to one grey,
// so that whatever comes after can tell ink by its own.
#ifndef DORVANE_PAGESCAN_EVEN_LIGHT_H_
#define DORVANE_PAGESCAN_EVEN_LIGHT_H_

#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

inline constexpr int kPaper = 200;  // the grey of evenly lit paper

// An underexposed picture shows its paper as dark as ink elsewhere. Its brightest places become
// white.
PixPointer WellExposed(PixPointer grey);

struct PaperLight {
  PixPointer map;  // how bright the paper is, a pixel for some of the page's; null without paper
  bool is_uneven = false;    // shadows lie on the page
  bool has_grounds = false;  // large parts of it are darker than white paper
};
// Pale strokes don't count as paper. They do for pixBackgroundNorm(), which costs the small letters
// of a screen a quarter more mistakes.
PaperLight LightOf(Pix* grey);

// From one pixel of the map to the next. Steps read small print best, but become lines where
// blurred print is sharpened.
enum class LightChange { kInSteps, kGradually };

// Light falls off slowly: one threshold serves for the whole page then. `grey` has 8 bits a pixel.
// Coloured grounds that were printed stay as dark as they are.
PixPointer EvenlyLit(Pix* grey, const PaperLight& light,
                     LightChange change = LightChange::kInSteps);

// Clears an area of the ink, and of the evenly lit picture if there is one. A picture of 1 bit a
// pixel is the ink itself.
void MakePaper(const ShapeBox& area, Pix* ink, Pix* even);

// The same for what stands there with its blurred edge.
void MakePaperOf(const ShapeBox& shape, Pix* ink, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_EVEN_LIGHT_H_
