/*
 * Makes maps of points as 3 x 3 matrices, joins them and turns them back. The third row gives the
 * number by which the other two are divided, so a matrix may be scaled as a whole without changing
 * its map.
 */
#include "pictures/picture_map.h"

#include <cmath>
#include <cstddef>

namespace dorvane {

PictureMap PictureMap::OfCorners(double width, double height, const PictureCorners& corners) {
  const auto& [a, b, c, d] = corners;
  // How much the corner c is from where it stands in a parallelogram, as shares of its two sides.
  const PicturePoint right = {b.x - c.x, b.y - c.y}, lower = {d.x - c.x, d.y - c.y};
  const PicturePoint off = {a.x - b.x + c.x - d.x, a.y - b.y + c.y - d.y};
  // Zero when b, c and d lie on one line, which the corners therefore must not do. In a
  // parallelogram `along` and `down` are 0 and the divisor stays 1.
  const double area = right.x * lower.y - lower.x * right.y;
  const double along = (off.x * lower.y - lower.x * off.y) / area;
  const double down = (right.x * off.y - off.x * right.y) / area;
  return PictureMap(Rows{{
      {(b.x - a.x + along * b.x) / width, (d.x - a.x + down * d.x) / height, a.x},
      {(b.y - a.y + along * b.y) / width, (d.y - a.y + down * d.y) / height, a.y},
      {along / width, down / height, 1},
  }});
}

PictureMap PictureMap::OfTurn(double angle, PicturePoint size_before, PicturePoint size_after) {
  const double sine = std::sin(angle), cosine = std::cos(angle);
  const double x = size_before.x / 2, y = size_before.y / 2;
  // The last column takes the old middle to the new one: whatever the turn makes of (x, y) is
  // subtracted again.
  return PictureMap(Rows{{
      {cosine, -sine, size_after.x / 2 - x * cosine + y * sine},
      {sine, cosine, size_after.y / 2 - x * sine - y * cosine},
      {0, 0, 1},
  }});
}

PictureMap PictureMap::Then(const PictureMap& next) const {
  Rows rows = {};
  for (size_t i = 0; i < 3; ++i) {
    for (size_t j = 0; j < 3; ++j) {
      // This map's matrix stands on the right, so a point goes through it first and through `next`
      // afterwards.
      for (size_t k = 0; k < 3; ++k) rows[i][j] += next.rows_[i][k] * rows_[k][j];
    }
  }
  return PictureMap(rows);
}

// Without the determinant, as all three rows may be scaled alike.
PictureMap PictureMap::Back() const {
  Rows rows;
  for (size_t i = 0; i < 3; ++i) {
    for (size_t j = 0; j < 3; ++j) {
      // Counting on in a circle gives the cofactors their signs, and a and b follow j instead of
      // i, which transposes them.
      const size_t a = (j + 1) % 3, b = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
      rows[i][j] = rows_[a][c] * rows_[b][d] - rows_[a][d] * rows_[b][c];
    }
  }
  return PictureMap(rows);
}

}  // namespace dorvane
