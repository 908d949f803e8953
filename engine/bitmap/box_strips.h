// A quick test whether many boxes are letters in lines: strip by strip, the boxes are projected
// onto the vertical and onto a diagonal. Lines of text make the vertical projection vary much more
// than the diagonal one; the grains of a picture look alike from both sides.
#ifndef DORVANE_ENGINE_BITMAP_BOX_STRIPS_H_
#define DORVANE_ENGINE_BITMAP_BOX_STRIPS_H_

#include <cstdint>
#include <optional>
#include <span>

#include "engine/runtime/rect.h"

namespace dorvane {

// From pixels to steps of the projections, in units of 1/32768.
struct ProjectionScale {
  int32_t vertical;
  int32_t diagonal_x, diagonal_y;
};

// In hundredths of an inch along either direction.
constexpr ProjectionScale ProjectionScaleOf(int32_t x_resolution, int32_t y_resolution) {
  return {3'276'800 / y_resolution, 2'316'697 / x_resolution, 2'316'697 / y_resolution};
}

// Both for every 50 boxes.
struct StripVariation {
  int32_t difference;  // by how much the vertical projection varies more than the diagonal one
  int32_t sharpness;   // how much the vertical projection varies
};

// The boxes within `area`. Nothing without boxes or strips.
std::optional<StripVariation> BoxStripProfiles(std::span<const Rect> boxes, const Rect& area,
                                               const ProjectionScale& scale, int32_t strip_width);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BOX_STRIPS_H_
