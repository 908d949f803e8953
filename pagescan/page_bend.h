// Paper that is photographed seldom lies flat: its lines of letters sag, rise and spread together.
// Then the article and the price of a receipt's row, at its two ends, no longer stand side by side.
#ifndef DORVANE_PAGESCAN_PAGE_BEND_H_
#define DORVANE_PAGESCAN_PAGE_BEND_H_

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "pictures/picture_map.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// How far the points of a page lie below those of a flat one. Beyond its letters, a page is as low
// as at the last of them.
struct PageBend {
  static constexpr size_t kPowers = 4;
  // Those of the place across the page, each alone and times the place down the page.
  using Terms = std::array<double, 2 * kPowers>;

  Terms TermsAt(PicturePoint on_bent) const;
  double Below(const Terms& terms) const;
  PicturePoint ToFlat(PicturePoint on_bent) const;
  PicturePoint ToBent(PicturePoint on_flat) const;

  PicturePoint first, last;  // corners of the area that has letters
  Terms shares = {};         // in pixels
};

// As the lines of letters among the shapes tell. Nothing where they are straight and run alike.
std::optional<PageBend> FindBend(const std::vector<ShapeBox>& shapes);

// A picture of 8 bits a pixel, or 1, without its bend. It keeps its size.
PixPointer Flattened(Pix* picture, const PageBend& bend);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PAGE_BEND_H_
