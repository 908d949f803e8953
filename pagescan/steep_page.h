// The engine levels pages that lie a little askew. A sheet that was thrown on the scanner or
// photographed from aside may slope by more.
#ifndef DORVANE_PAGESCAN_STEEP_PAGE_H_
#define DORVANE_PAGESCAN_STEEP_PAGE_H_

#include <cstdint>
#include <numbers>
#include <optional>
#include <vector>

#include "pictures/picture_map.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

inline constexpr double kDegree = std::numbers::pi / 180;

// How the lines of a page run. Nothing is known where there are too few letters to tell, or no
// slope stands out, or a picture made of dots hides the lines. `shapes` are those of the page's
// ink. pixFindSkew() knows slopes up to 7 degrees alone; its kin that look further take receipts
// for pages on their side.
struct LineDirection {
  double slope;      // how far the page has to be turned for them to run along its sides, in
                     // radians, positive clockwise; up to 45 degrees
  bool are_upright;  // then they run from one side to the other, not from top to bottom
};
std::optional<LineDirection> DirectionOfLines(const std::vector<ShapeBox>& shapes);

// Whether there are thousands of shapes that stand in lines neither along the page nor across it:
// those of noise, or of a pattern.
bool StandInNoLines(const std::vector<ShapeBox>& shapes);

// The largest sheet of paper that the picture has room for when its lines have this slope.
struct SheetSize {
  int32_t width, height;
};
SheetSize SheetWithin(Pix* picture, double slope);

// Turned around its middle, on paper that has room for all of its corners. `picture` has 8 bits a
// pixel, or 1 and no colours of its own; so has the result.
MovedPicture Turned(Pix* picture, double angle);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_STEEP_PAGE_H_
