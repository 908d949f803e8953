#include "pagescan/sheet.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kDarker = 82;  // percent of the paper, at most, have the greys around it

// Whether most pixels at the edges of the picture are darker than its paper, as on few pages.
bool HasDarkRim(Pix* grey) {
  constexpr l_int32 kStep = 8, kInside = 2;  // pixels
  constexpr float kPaper = 0.8f;             // most of a page is as dark or darker
  l_uint32 paper = 0;
  pixGetRankValue(grey, kStep, kPaper, &paper);
  const l_int32 right = pixGetWidth(grey) - 1 - kInside, bottom = pixGetHeight(grey) - 1 - kInside;
  if (std::min(right, bottom) < kInside) return false;
  l_int32 pixels = 0, dark = 0;
  const auto look_at = [&](l_int32 x, l_int32 y) {
    ++pixels;
    dark += 100 * GET_DATA_BYTE(PixRow(grey, y), x) < kDarker * paper;
  };
  for (l_int32 x = kInside; x < right; x += kStep) {
    look_at(x, kInside);
    look_at(x, bottom);
  }
  for (l_int32 y = kInside; y < bottom; y += kStep) {
    look_at(kInside, y);
    look_at(right, y);
  }
  return 2 * dark > pixels;
}

// Where each row first gets clearly lighter than it was from its left end on.
std::vector<PicturePoint> LeftEdge(Pix* small) {
  constexpr int32_t kBlur = 2;  // pixels that an edge may take
  std::vector<PicturePoint> points;
  for (int32_t y = 0; y < pixGetHeight(small); ++y) {
    const l_uint32* row = PixRow(small, y);
    l_uint32 lightest = 0;
    for (int32_t x = 0; x < pixGetWidth(small) - 2 * kBlur; ++x) {
      lightest = std::max<l_uint32>(lightest, GET_DATA_BYTE(row, x));
      const auto is_lighter = [=](int32_t at) {
        return 100 * lightest < kDarker * GET_DATA_BYTE(row, at);
      };
      if (!is_lighter(x + kBlur) || !is_lighter(x + 2 * kBlur)) continue;
      points.push_back({x + 1.0, 1.0 * y});
      break;
    }
  }
  return points;
}

struct Side {
  PicturePoint first, last;  // two points of it
  int32_t points = 0;        // all that were seen
};

// The line through two of the points that meets most others.
Side SideAmong(const std::vector<PicturePoint>& points) {
  constexpr double kSteepest = 0.5, kNear = 1.2;
  constexpr size_t kTried = 40;
  Side best;
  const size_t step = points.size() / kTried + 1;
  for (size_t i = 0; i < points.size(); i += step) {
    for (size_t j = i + points.size() / 4 + 1; j < points.size(); j += step) {
      Side side = {points[i], points[j]};
      const double slope = (side.last.x - side.first.x) / (side.last.y - side.first.y);
      if (std::abs(slope) > kSteepest) continue;
      for (const auto& [x, y] : points) {
        side.points += std::abs(side.first.x + slope * (y - side.first.y) - x) < kNear;
      }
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

double Distance(PicturePoint a, PicturePoint b) {
  return std::hypot(a.x - b.x, a.y - b.y);
}

// The left, lower, right and upper side of the sheet. Each is looked for as a left one.
std::array<Side, 4> SidesOf(Pix* small) {
  std::array<Side, 4> sides;
  for (int32_t turns = 0; turns < 4; ++turns) {
    const PixPointer turned = Checked(pixRotateOrth(small, turns));
    Side side = SideAmong(LeftEdge(turned.get()));
    double width = pixGetWidth(turned.get()), height = pixGetHeight(turned.get());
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

// Text beside a box is part of the page that the box belongs to. `contrast` has the difference
// between the lightest and the darkest grey of some pixels.
bool HasPrintOutside(Pix* contrast, const PictureCorners& corners) {
  constexpr int32_t kPrint = 60, kEdge = 3;  // a grey, and pixels
  constexpr int32_t kMost = 200;             // a part of what is outside
  const int32_t width = pixGetWidth(contrast), height = pixGetHeight(contrast);
  const PictureMap to_sheet = PictureMap::OfCorners(1, 1, corners).Back();
  const double aside = kEdge / Distance(corners[0], corners[1]);
  const double above = kEdge / Distance(corners[0], corners[3]);
  int32_t outside = 0, print = 0;
  for (int32_t y = 0; y < height; ++y) {
    const l_uint32* row = PixRow(contrast, y);
    for (int32_t x = 0; x < width; ++x) {
      const auto [across, down] = to_sheet({1.0 * x, 1.0 * y});
      if (across > -aside && across < 1 + aside && down > -above && down < 1 + above) continue;
      ++outside;
      print += GET_DATA_BYTE(row, x) > kPrint;
    }
  }
  return kMost * print > outside;
}

// A grey picture at places that are no whole pixels.
class GreyBetweenPixels {
 public:
  explicit GreyBetweenPixels(Pix* grey)
      : rows_(grey), last_x_(pixGetWidth(grey) - 1), last_y_(pixGetHeight(grey) - 1) {}

  int32_t At(PicturePoint place) const {
    const auto x = static_cast<int32_t>(place.x * kOne), y = static_cast<int32_t>(place.y * kOne);
    const int32_t left = std::clamp(x / kOne, 0, last_x_), top = std::clamp(y / kOne, 0, last_y_);
    const int32_t aside = std::clamp(x - left * kOne, 0, kOne);
    const int32_t below = std::clamp(y - top * kOne, 0, kOne);
    const int32_t right = std::min(left + 1, last_x_), bottom = std::min(top + 1, last_y_);
    const auto grey_in = [=](const l_uint32* row) {
      return (kOne - aside) * static_cast<int32_t>(GET_DATA_BYTE(row, left)) +
             aside * static_cast<int32_t>(GET_DATA_BYTE(row, right));
    };
    return ((kOne - below) * grey_in(rows_[top]) + below * grey_in(rows_[bottom])) / (kOne * kOne);
  }

 private:
  static constexpr int32_t kOne = 64;  // places between two pixels are counted in these parts

  PixRows rows_;
  int32_t last_x_, last_y_;
};

}  // namespace

std::optional<PictureCorners> FindSheet(Pix* grey) {
  constexpr int32_t kSmall = 400;      // pixels are enough for the longer side
  constexpr int32_t kLetter = 5;       // pixels that no stroke fills then
  constexpr int32_t kShortest = 40;    // pixels
  constexpr double kSeen = 0.5;        // of each side: in places, the table is as light
  constexpr double kSeenOfAll = 0.8;   // sides together
  constexpr double kWithinEdge = 2.5;  // pixels
  if (!HasDarkRim(grey)) return std::nullopt;
  const int32_t scale = std::max(1, std::max(pixGetWidth(grey), pixGetHeight(grey)) / kSmall);
  const auto smaller = [=](l_int32 choice) {
    return Checked(pixScaleGrayMinMax(grey, scale, scale, choice));
  };
  const PixPointer paper = Checked(pixCloseGray(smaller(L_CHOOSE_MAX).get(), kLetter, kLetter));
  const auto& [left, lower, right, upper] = SidesOf(paper.get());
  if (std::min({left.points, lower.points, right.points, upper.points}) < kSeen * kShortest) {
    return std::nullopt;
  }
  PictureCorners corners = {Crossing(left, upper), Crossing(upper, right), Crossing(right, lower),
                            Crossing(lower, left)};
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
  if (HasPrintOutside(smaller(L_CHOOSE_MAXDIFF).get(), corners)) return std::nullopt;
  const PicturePoint middle = Crossing({corners[0], corners[2]}, {corners[1], corners[3]});
  for (auto& [x, y] : corners) {
    x = (x + 0.5 + std::copysign(kWithinEdge, middle.x - x)) * scale;
    y = (y + 0.5 + std::copysign(kWithinEdge, middle.y - y)) * scale;
  }
  return corners;
}

MovedPicture SeenFromAbove(Pix* grey, const PictureCorners& corners) {
  constexpr int32_t kStretch = 16;  // pixels that stand evenly in the photograph, too
  const auto& [a, b, c, d] = corners;
  const auto width = static_cast<int32_t>((Distance(a, b) + Distance(c, d)) / 2);
  const auto height = static_cast<int32_t>((Distance(a, d) + Distance(b, c)) / 2);
  MovedPicture sheet = {Checked(pixCreate(width, height, 8)),
                        PictureMap::OfCorners(width, height, corners)};
  const GreyBetweenPixels photograph(grey);
  const PixRows to(sheet.picture.get());
  for (int32_t y = 0; y < height; ++y) {
    l_uint32* row = to[y];
    for (int32_t left = 0; left < width; left += kStretch) {
      PicturePoint place = sheet.to_former({1.0 * left, 1.0 * y});
      const PicturePoint end = sheet.to_former({1.0 * left + kStretch, 1.0 * y});
      const double across = (end.x - place.x) / kStretch, down = (end.y - place.y) / kStretch;
      for (int32_t x = left; x < std::min(left + kStretch, width); ++x) {
        SET_DATA_BYTE(row, x, photograph.At(place));
        place = {place.x + across, place.y + down};
      }
    }
  }
  return sheet;
}

}  // namespace dorvane
