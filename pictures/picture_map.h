// Where the points of a picture go when it is turned, moved, or seen from another side: straight
// lines stay straight.
#ifndef DORVANE_PICTURES_PICTURE_MAP_H_
#define DORVANE_PICTURES_PICTURE_MAP_H_

#include <array>
#include <cstddef>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct PicturePoint {
  double x = 0, y = 0;
};
using PictureCorners = std::array<PicturePoint, 4>;  // clockwise from the upper left one

class PictureMap {
 public:
  PictureMap() = default;  // all points stay

  // Takes the corners of a picture of this size to these points.
  static PictureMap OfCorners(double width, double height, const PictureCorners& corners);

  // Turns a picture clockwise around its middle, which comes to that of another size.
  static PictureMap OfTurn(double angle, PicturePoint size_before, PicturePoint size_after);

  PicturePoint operator()(PicturePoint point) const {
    const auto at = [&](size_t row) {
      return rows_[row][0] * point.x + rows_[row][1] * point.y + rows_[row][2];
    };
    return {at(0) / at(2), at(1) / at(2)};
  }
  PictureMap Then(const PictureMap& next) const;
  PictureMap Back() const;

 private:
  using Rows = std::array<std::array<double, 3>, 3>;
  explicit PictureMap(const Rows& rows) : rows_(rows) {}

  Rows rows_ = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};  // for the vector (x, y, 1)
};

// What a picture became, and where its points were before.
struct MovedPicture {
  PixPointer picture;
  PictureMap to_former;
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PICTURE_MAP_H_
