// Photographs are found by the places that they cover, which tell roughly how far they reach. Here
// it's told to the pixel, so that the captions beside them stay.
#ifndef DORVANE_PAGESCAN_PHOTOGRAPH_EDGES_H_
#define DORVANE_PAGESCAN_PHOTOGRAPH_EDGES_H_

#include <leptonica/allheaders.h>

#include <cstdint>
#include <optional>
#include <vector>

#include "pagescan/photograph_side.h"
#include "pictures/pix_parts.h"

namespace dorvane {

// It lies as askew as its page, and is bent with it.
struct Photograph {
  bool Covers(int32_t x, int32_t y) const {
    return x >= box.left && x < box.Right() && y >= box.top && y < box.Bottom() &&
           GET_DATA_BIT(PixRow(shape.get(), y - box.top), x - box.left) != 0;
  }
  bool Covers(const ShapeBox& area) const {
    const int32_t right = area.Right() - 1, bottom = area.Bottom() - 1;
    return Covers(area.left, area.top) && Covers(right, area.top) && Covers(area.left, bottom) &&
           Covers(right, bottom);
  }

  ShapeBox box;      // around it
  PixPointer shape;  // which pixels of the box it covers
};

class PhotographEdges {
 public:
  // `grey` is the page as it came, where paper is at least as light as `paper`. A place has as many
  // pixels to each side.
  PhotographEdges(Pix* grey, int32_t paper, int32_t place);

  // Captions that are too small to leave a place free join photographs: these are told apart.
  std::vector<Photograph> Exactly(const std::vector<ShapeBox>& found) const;

  // The light of a photograph may be taken to go on over the paper beside it: that turns dark in
  // `even`, or the heads of a caption become as light as paper. What is wrong there becomes again
  // what it was on the page.
  void RestorePaperBeside(const Photograph& photograph, Pix* even) const;

 private:
  struct Part {
    int32_t first, size;
  };

  void Cut(const ShapeBox& area, bool between_rows, bool is_whole,
           std::vector<ShapeBox>& parts) const;
  std::vector<Part> PartsOf(const std::vector<int32_t>& dark, int32_t length) const;
  Photograph ToItsEdges(const ShapeBox& found) const;
  std::vector<SideStrip> StripsOf(const ShapeBox& found, bool is_row, int32_t outwards) const;
  int32_t Edge(const ShapeBox& found, bool is_row, int32_t outwards, double slope) const;
  std::optional<bool> HasChanged(const ShapeBox& area, const Photograph& photograph,
                                 Pix* even) const;
  void RestorePaper(const ShapeBox& area, const Photograph& photograph, Pix* even) const;

  std::vector<int32_t> DarkInRows(const ShapeBox& area) const;
  std::vector<int32_t> DarkInColumns(const ShapeBox& area) const;
  // Of pixels in a row, or a column, which may slope.
  struct Stretch {
    bool is_row;
    int32_t at;  // in its middle
    int32_t first, size;
    double slope = 0;
  };
  double DarkShare(const Stretch& stretch, int32_t paper) const;
  bool IsDark(int32_t x, int32_t y) const;

  PixRows rows_;
  int32_t width_, height_, paper_;
  int32_t shown_through_;  // what is printed on the back of thin paper is no darker
  int32_t place_;
};

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PHOTOGRAPH_EDGES_H_
