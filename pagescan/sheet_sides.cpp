#include "pagescan/sheet_sides.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pagescan/sheet_squares.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// A plain picture as it looks after some quarter turns to the right.
struct TurnedGreys {
  const uint8_t* first;
  ptrdiff_t across, down;  // from one pixel to the next
  int32_t width, height;
};
TurnedGreys Turned(Pix* plain, int32_t quarters) {
  const int32_t width = pixGetWidth(plain), height = pixGetHeight(plain);
  const ptrdiff_t row = ptrdiff_t{4} * pixGetWpl(plain);
  const uint8_t *const upper = PlainRow(plain, 0), *const lower = PlainRow(plain, height - 1);
  switch (quarters) {
    case 0:
      return {upper, 1, row, width, height};
    case 1:
      return {lower, -row, 1, height, width};
    case 2:
      return {lower + width - 1, -1, -row, width, height};
    default:
      return {upper + width - 1, row, -1, height, width};
  }
}

// Where each row gets clearly lighter than it was from its left end on: at the sheet, but also at
// what lies on the table or ends with it. A row that is light from its end on may belong to a sheet
// that goes on beyond the picture.
std::vector<PicturePoint> LeftEdges(const TurnedGreys& greys, uint32_t paper) {
  constexpr int32_t kBlur = 2;      // pixels that an edge may take
  constexpr int32_t kLighter = 20;  // the grain of wood differs by less
  const ptrdiff_t near = kBlur * greys.across, far = 2 * near;
  std::vector<PicturePoint> points;
  for (int32_t y = 0; y < greys.height; ++y) {
    const uint8_t* const row = greys.first + y * greys.down;
    const uint8_t* pixel = row;
    const size_t above = points.size();
    int32_t lightest = 0;
    for (int32_t x = 0; x < greys.width - 2 * kBlur; ++x, pixel += greys.across) {
      lightest = std::max<int32_t>(lightest, *pixel);
      if (pixel[near] < lightest + kLighter || pixel[far] < lightest + kLighter) continue;
      points.push_back({x + 1.0, 1.0 * y});
      x += 2 * kBlur - 1;
      pixel += far - greys.across;
      lightest = *pixel;
    }
    if (points.size() == above && 100 * *row >= kDarkerThanPaper * static_cast<int32_t>(paper)) {
      points.push_back({-kWithinEdge, 1.0 * y});
    }
  }
  return points;
}

struct Side {
  PicturePoint first, last;  // two points of it
  int32_t points = 0;        // all that were seen
};

// How many points a line meets, or nearly so.
IP_WIDE_LOOPS
int32_t CountOnLine(const double* xs, const double* ys, size_t count, PicturePoint first,
                    double slope) {
  constexpr double kNear = 1.2;
  int64_t met = 0;
  for (size_t i = 0; i < count; ++i) {
    met += std::abs(first.x + slope * (ys[i] - first.y) - xs[i]) < kNear;
  }
  return static_cast<int32_t>(met);
}

// The line through two of the points that meets most others.
Side SideAmong(const std::vector<PicturePoint>& points) {
  constexpr double kSteepest = 0.5;
  constexpr size_t kTried = 40;
  std::vector<double> xs, ys;
  for (const auto& [x, y] : points) {
    xs.push_back(x);
    ys.push_back(y);
  }
  Side best;
  const size_t step = points.size() / kTried + 1;
  for (size_t i = 0; i < points.size(); i += step) {
    for (size_t j = i + points.size() / 4 + 1; j < points.size(); j += step) {
      Side side = {points[i], points[j]};
      const double slope = (side.last.x - side.first.x) / (side.last.y - side.first.y);
      if (std::abs(slope) > kSteepest) continue;
      side.points = CountOnLine(xs.data(), ys.data(), xs.size(), side.first, slope);
      if (side.points > best.points) best = side;
    }
  }
  return best;
}

PicturePoint Crossing(const Side& a, const Side& b) {
  const PicturePoint along_a = {a.last.x - a.first.x, a.last.y - a.first.y};
  const PicturePoint along_b = {b.last.x - b.first.x, b.last.y - b.first.y};
  const double share = ((b.first.x - a.first.x) * along_b.y - (b.first.y - a.first.y) * along_b.x) /
                       (along_a.x * along_b.y - along_a.y * along_b.x);
  return {a.first.x + share * along_a.x, a.first.y + share * along_a.y};
}

// The left, lower, right and upper side of the sheet. Each is looked for as a left one.
std::array<Side, 4> SidesOf(Pix* small, uint32_t paper) {
  const PixPointer plain = PlainGrey(small);
  std::array<Side, 4> sides;
  for (int32_t turns = 0; turns < 4; ++turns) {
    const TurnedGreys turned = Turned(plain.get(), turns);
    Side side = SideAmong(LeftEdges(turned, paper));
    double width = turned.width, height = turned.height;
    for (int32_t back = 0; back < turns; ++back) {
      for (PicturePoint* point : {&side.first, &side.last}) {
        *point = {point->y, width - 1 - point->x};
      }
      std::swap(width, height);
    }
    sides[static_cast<size_t>(turns)] = side;
  }
  return sides;
}

}  // namespace

double Distance(PicturePoint a, PicturePoint b) {
  return std::hypot(a.x - b.x, a.y - b.y);
}

double AreaOf(const PictureCorners& corners) {
  const auto& [a, b, c, d] = corners;
  return (Distance(a, b) + Distance(c, d)) / 2 * (Distance(a, d) + Distance(b, c)) / 2;
}

bool FillsPicture(const PictureCorners& corners, int32_t width, int32_t height) {
  constexpr double kNearlyAll = 0.95;
  const bool goes_beyond = std::ranges::any_of(corners, [=](const PicturePoint& corner) {
    return std::min(corner.x, corner.y) < 0 || corner.x >= width || corner.y >= height;
  });
  return goes_beyond && AreaOf(corners) > kNearlyAll * width * height;
}

PictureCorners PartOf(const PictureCorners& sheet, double left, double right, double top,
                      double bottom) {
  const PictureMap from_sheet = PictureMap::OfCorners(1, 1, sheet);
  return {from_sheet({left, top}), from_sheet({right, top}), from_sheet({right, bottom}),
          from_sheet({left, bottom})};
}

std::optional<PictureCorners> FindLighterPlace(Pix* grey, uint32_t paper) {
  constexpr int32_t kLetter = 5;     // pixels that no stroke fills then
  constexpr int32_t kShortest = 40;  // pixels
  constexpr double kSeen = 0.35;     // of each side: in places, the table is as light, or a picture
                                     // at the sheet's edge as dark
  constexpr double kSeenOfAll = 0.7;  // sides together
  const PixPointer places = WithoutGaps(grey, kLetter, kLetter);
  const auto& [left, lower, right, upper] = SidesOf(places.get(), paper);
  if (std::min({left.points, lower.points, right.points, upper.points}) < kSeen * kShortest) {
    return std::nullopt;
  }
  const PictureCorners corners = {Crossing(left, upper), Crossing(upper, right),
                                  Crossing(right, lower), Crossing(lower, left)};
  if (FillsPicture(corners, pixGetWidth(grey), pixGetHeight(grey))) {
    return std::nullopt;
  }
  const Side* const sides[] = {&upper, &right, &lower, &left};
  double around = 0;
  int32_t points = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const double length = Distance(corners[i], corners[(i + 1) % corners.size()]);
    if (length < kShortest || sides[i]->points < kSeen * length) return std::nullopt;
    around += length;
    points += sides[i]->points;
  }
  if (points < kSeenOfAll * around) return std::nullopt;
  return corners;
}

}  // namespace dorvane
