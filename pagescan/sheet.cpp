#include "pagescan/sheet.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <numbers>
#include <numeric>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/grey_between_pixels.h"
#include "pagescan/sheet_outline.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kDarker = 82;      // percent of the paper, at most, have the greys around it
constexpr double kWithinEdge = 2.5;  // small pixels of the sheet's edge that are left out
constexpr l_int32 kStep = 8;         // some pixels tell enough

l_uint32 PaperGreyOf(Pix* grey) {
  constexpr float kPaper = 0.8f;  // most of a page is as dark or darker
  l_uint32 paper = 0;
  pixGetRankValue(grey, kStep, kPaper, &paper);
  return paper;
}

// Whether most pixels at the edges of the picture are darker than its paper, as on few pages.
bool HasDarkRim(Pix* grey, l_uint32 paper) {
  constexpr l_int32 kInside = 2;  // pixels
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

// Where each row gets clearly lighter than it was from its left end on: at the sheet, but also at
// what lies on the table or ends with it. A row that is light from its end on may belong to a sheet
// that goes on beyond the picture.
std::vector<PicturePoint> LeftEdges(Pix* small, l_uint32 paper) {
  constexpr int32_t kBlur = 2;       // pixels that an edge may take
  constexpr l_uint32 kLighter = 20;  // the grain of wood differs by less
  std::vector<PicturePoint> points;
  for (int32_t y = 0; y < pixGetHeight(small); ++y) {
    const l_uint32* row = PixRow(small, y);
    const size_t above = points.size();
    l_uint32 lightest = 0;
    for (int32_t x = 0; x < pixGetWidth(small) - 2 * kBlur; ++x) {
      lightest = std::max<l_uint32>(lightest, GET_DATA_BYTE(row, x));
      const auto is_lighter = [=](int32_t at) {
        return GET_DATA_BYTE(row, at) >= lightest + kLighter;
      };
      if (!is_lighter(x + kBlur) || !is_lighter(x + 2 * kBlur)) continue;
      points.push_back({x + 1.0, 1.0 * y});
      x += 2 * kBlur - 1;
      lightest = GET_DATA_BYTE(row, x);
    }
    if (points.size() == above && 100 * GET_DATA_BYTE(row, 0) >= kDarker * paper) {
      points.push_back({-kWithinEdge, 1.0 * y});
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
std::array<Side, 4> SidesOf(Pix* small, l_uint32 paper) {
  std::array<Side, 4> sides;
  for (int32_t turns = 0; turns < 4; ++turns) {
    const PixPointer turned = Checked(pixRotateOrth(small, turns));
    Side side = SideAmong(LeftEdges(turned.get(), paper));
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

// The lightest grey of each square of pixels, the same without lines of light letters, and by how
// much the darkest grey differs from the lightest.
struct Squares {
  PixPointer lightest, ground, contrast;
  PixPointer sheet;  // where it is lighter than what lies around it
  l_uint32 paper;    // PaperGreyOf() that
};

// The greys of what lies outside the sheet.
template <class Visit>
void ForEachOutside(Pix* greys, const PictureCorners& corners, Visit visit) {
  constexpr int32_t kEdge = 3;  // pixels
  const int32_t width = pixGetWidth(greys), height = pixGetHeight(greys);
  const PictureMap to_sheet = PictureMap::OfCorners(1, 1, corners).Back();
  const double aside = kEdge / Distance(corners[0], corners[1]);
  const double above = kEdge / Distance(corners[0], corners[3]);
  for (int32_t y = 0; y < height; ++y) {
    const l_uint32* row = PixRow(greys, y);
    for (int32_t x = 0; x < width; ++x) {
      const PicturePoint place = to_sheet({1.0 * x, 1.0 * y});
      const auto [across, down] = place;
      if (across > -aside && across < 1 + aside && down > -above && down < 1 + above) continue;
      visit(place, static_cast<int32_t>(GET_DATA_BYTE(row, x)));
    }
  }
}

using GreyCounts = std::array<int32_t, 256>;

// What the quieter places of a ground differ by. Whoever prints leaves much of it blank.
int32_t QuietGrain(const GreyCounts& counts) {
  constexpr int32_t kQuiet = 4;  // a part of all
  const int32_t all = std::accumulate(counts.begin(), counts.end(), 0);
  int32_t grain = 0;
  for (int32_t below = counts[0]; kQuiet * below < all; ++grain) {
    below += counts[static_cast<size_t>(grain) + 1];
  }
  return grain;
}

// The strongest grain of the usual part of what is outside.
class StrongestByPart {
 public:
  void Add(PicturePoint place, int32_t differs_by) {
    const auto part = [](double at) {
      return static_cast<size_t>(std::clamp(kParts * at + kBeyond, 0.0, kAll - 1.0));
    };
    int32_t& strongest = parts_[part(place.y) * kAll + part(place.x)];
    strongest = std::max(strongest, differs_by);
  }

  int32_t Usual() const {
    std::vector<int32_t> seen;
    std::ranges::copy_if(parts_, std::back_inserter(seen), [](int32_t part) { return part >= 0; });
    return seen.empty() ? 0 : Median(seen);
  }

 private:
  static constexpr size_t kParts = 8, kBeyond = 4, kAll = kParts + 2 * kBeyond;  // a side
  std::vector<int32_t> parts_ = std::vector<int32_t>(kAll * kAll, -1);
};

// By how much the greys of a table's grain may differ. The grain of wood, cloth or stone is
// everywhere, and hardly stronger anywhere than so many times what it is in the quieter places.
// Checks and specks are, but these are everywhere, too, on a ground that is rougher than the paper.
int32_t GrainOutside(Pix* contrast, const PictureCorners& corners) {
  constexpr int32_t kStrongest = 4;
  constexpr int32_t kRougher = 150, kPattern = 125;  // percent
  GreyCounts outside = {}, inside = {};
  const PixRows rows(contrast);
  for (int32_t y = 0; y < pixGetHeight(contrast); ++y) {
    for (int32_t x = 0; x < pixGetWidth(contrast); ++x) ++inside[GET_DATA_BYTE(rows[y], x)];
  }
  StrongestByPart strongest;
  ForEachOutside(contrast, corners, [&](PicturePoint place, int32_t differs_by) {
    ++outside[static_cast<size_t>(differs_by)];
    --inside[static_cast<size_t>(differs_by)];
    strongest.Add(place, differs_by);
  });
  const int32_t quiet = QuietGrain(outside), grain = kStrongest * quiet;
  if (100 * quiet < kRougher * std::max(QuietGrain(inside), 1)) return grain;
  return std::max(grain, kPattern * strongest.Usual() / 100);
}

// What lies outside the sheet, and where there is print. `contrast` has the difference between the
// lightest and the darkest grey of some pixels.
template <class Visit>
int32_t ForEachPrintOutside(Pix* contrast, int32_t grain, const PictureCorners& corners,
                            Visit visit) {
  constexpr int32_t kLeast = 60;
  const int32_t print = std::max(kLeast, grain);
  int32_t outside = 0;
  ForEachOutside(contrast, corners, [&](PicturePoint place, int32_t differs_by) {
    ++outside;
    if (differs_by > print) visit(place);
  });
  return outside;
}

// Whether much of the picture is one grey, without any grain. No camera sees a table like that.
bool IsOfScreen(const Squares& small) {
  constexpr int32_t kBlack = 20, kWhite = 235;  // scans in black and white have these alone
  constexpr int32_t kLeast = 4;                 // a part of the picture
  const int32_t width = pixGetWidth(small.contrast.get());
  const int32_t height = pixGetHeight(small.contrast.get());
  const PixRows contrast(small.contrast.get()), lightest(small.lightest.get());
  int32_t even = 0;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      const int32_t grey = GET_DATA_BYTE(lightest[y], x);
      even += GET_DATA_BYTE(contrast[y], x) == 0 && grey > kBlack && grey < kWhite;
    }
  }
  return kLeast * even > width * height;
}

// The joints of a table's boards are long lines that are thinner than any print.
PixPointer WithoutJoints(Pix* contrast) {
  constexpr int32_t kLong = 15, kPrint = 3;  // squares
  const PixPointer across = Checked(pixOpenGray(contrast, kLong, 1));
  const PixPointer down = Checked(pixOpenGray(contrast, 1, kLong));
  const PixPointer high = Checked(pixOpenGray(contrast, 1, kPrint));
  const PixPointer wide = Checked(pixOpenGray(contrast, kPrint, 1));
  PixPointer print = Checked(pixCopy(nullptr, contrast));
  for (const auto& [line, thick] :
       {std::pair(across.get(), high.get()), {down.get(), wide.get()}}) {
    const PixPointer joints = Checked(pixSubtractGray(nullptr, line, thick));
    pixSubtractGray(print.get(), print.get(), joints.get());
  }
  return print;
}

// Text beside a box is part of the page that the box belongs to. On a screen, a window may have no
// more than a few words beside it.
bool HasPrintOutside(const Squares& small, int32_t grain, const PictureCorners& corners) {
  constexpr int32_t kMost = 200;  // a part of what is outside
  constexpr int32_t kWord = 6;    // squares
  const auto has_print = [&](Pix* contrast) {
    int32_t print = 0;
    const int32_t outside =
        ForEachPrintOutside(contrast, grain, corners, [&](PicturePoint) { ++print; });
    return kMost * print > outside || (print >= kWord && IsOfScreen(small));
  };
  Pix* const contrast = small.contrast.get();
  return has_print(contrast) && has_print(WithoutJoints(contrast).get());
}

// Where letters stand out from a dark ground.
PixPointer LightPrint(const Squares& small, int32_t grain) {
  constexpr int32_t kGround = 76;  // percent of its print, at most
  constexpr int32_t kLeast = 20, kWhite = 255;
  constexpr int32_t kWord = 3;  // squares; what is narrower may be a spark on the table
  PixPointer print = Checked(pixCreateTemplate(small.lightest.get()));
  const PixRows of_print(print.get()), ground(small.ground.get()), lightest(small.lightest.get());
  for (int32_t y = 0; y < pixGetHeight(print.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(print.get()); ++x) {
      const int32_t grey = GET_DATA_BYTE(lightest[y], x), around = GET_DATA_BYTE(ground[y], x);
      if (100 * around <= kGround * grey && grey - around >= std::max(kLeast, grain)) {
        SET_DATA_BYTE(of_print[y], x, kWhite);
      }
    }
  }
  return Checked(pixOpenGray(print.get(), kWord, 1));
}

// The corners of a part of the sheet, or of more than it, told in parts of its sides.
PictureCorners CornersOf(const PictureCorners& sheet, double left, double right, double top,
                         double bottom) {
  const PictureMap from_sheet = PictureMap::OfCorners(1, 1, sheet);
  return {from_sheet({left, top}), from_sheet({right, top}), from_sheet({right, bottom}),
          from_sheet({left, bottom})};
}

// Panels go on beyond their print. Where the table is lighter, they have an edge, which would look
// like print.
PictureCorners WithEdges(Pix* contrast, int32_t grain, const PictureCorners& corners) {
  constexpr size_t kFarthest = 48;  // squares
  const double width = Distance(corners[0], corners[1]), height = Distance(corners[0], corners[3]);
  std::array<std::array<int32_t, kFarthest>, 4> beyond = {};  // the left, right, upper, lower side
  const auto count = [&beyond](size_t side, double squares) {
    if (squares >= 0 && squares < kFarthest) ++beyond[side][static_cast<size_t>(squares)];
  };
  ForEachPrintOutside(contrast, grain, corners, [&](PicturePoint place) {
    const auto [across, down] = place;
    if (down > 0 && down < 1) count(across < 0 ? 0 : 1, width * std::max(-across, across - 1));
    if (across > 0 && across < 1) count(down < 0 ? 2 : 3, height * std::max(-down, down - 1));
  });
  // So many squares beyond a side there is an edge. Slopes and blur spread it over two of them.
  const auto edge = [&beyond](size_t side, double length) {
    const auto& print = beyond[side];
    for (size_t i = 1; i < kFarthest; ++i) {
      if (2 * (print[i - 1] + print[i]) > length) return static_cast<double>(i);
    }
    return 0.0;
  };
  return CornersOf(corners, -edge(0, height) / width, 1 + edge(1, height) / width,
                   -edge(2, width) / height, 1 + edge(3, width) / height);
}

// A dark panel at a side of the sheet looks like the table. The sheet has it as far as it has light
// print: where print is dark, the sheet is a box on a page.
std::optional<PictureCorners> WithDarkPanels(const Squares& small, const PictureCorners& corners) {
  constexpr double kWidest = 2;     // for one of the rest; farther off, its sides tell too little
  constexpr double kMargin = 0.02;  // on both sides of its print; what is nearer is the edge
  constexpr int32_t kLeast = 1000;  // a part of what is outside; less print are sparks on the table
  Pix* const contrast = small.contrast.get();
  const int32_t grain = GrainOutside(contrast, corners);
  const PixPointer light_print = LightPrint(small, grain);
  double left = 0, right = 1, top = 0, bottom = 1;
  // What is left out within the edge mustn't reach the print.
  const double aside = kMargin + kWithinEdge / Distance(corners[0], corners[1]);
  const double above = kMargin + kWithinEdge / Distance(corners[0], corners[3]);
  const auto reach = [](double place, double margin, double& first, double& last) {
    if (place < -kMargin) first = std::min(first, place - margin);
    if (place > 1 + kMargin) last = std::max(last, place + margin);
  };
  int32_t print = 0;
  const int32_t outside =
      ForEachPrintOutside(light_print.get(), 0, corners, [&](PicturePoint place) {
        const auto [across, down] = place;
        ++print;
        if (down > 0 && down < 1) reach(across, aside, left, right);
        if (across > 0 && across < 1) reach(down, above, top, bottom);
      });
  if (kLeast * print < outside) left = top = 0, right = bottom = 1;
  if (std::max(right - left, bottom - top) > 1 + kWidest) return std::nullopt;
  PictureCorners all = CornersOf(corners, left, right, top, bottom);
  if (right - left > 1 || bottom - top > 1) all = WithEdges(contrast, grain, all);
  if (HasPrintOutside(small, grain, all)) return std::nullopt;
  return all;
}

// Fills what is darker and less than so wide or high. Paper that ends close to the picture's edge
// doesn't reach it.
PixPointer WithoutGaps(Pix* grey, int32_t width, int32_t height) {
  const int32_t room = std::max(width, height);
  const PixPointer roomy = Checked(pixAddContinuedBorder(grey, room, room, room, room));
  return Checked(pixRemoveBorder(Checked(pixCloseGray(roomy.get(), width, height)).get(), room));
}

// What lines of letters stand on, whether they run across or down. The light between dark letters
// spreads along their line; lines of light letters are thinner than any ground.
PixPointer GroundOf(Pix* lightest) {
  constexpr int32_t kWord = 15, kLine = 7;  // squares
  const PixPointer across = Checked(pixOpenGray(WithoutGaps(lightest, kWord, 1).get(), 1, kLine));
  const PixPointer down = Checked(pixOpenGray(WithoutGaps(lightest, 1, kWord).get(), kLine, 1));
  return Checked(pixMinOrMax(nullptr, across.get(), down.get(), L_CHOOSE_MIN));
}

Squares SquaresOf(Pix* grey, l_uint32 paper, int32_t side) {
  const int32_t width = pixGetWidth(grey) / side, height = pixGetHeight(grey) / side;
  Squares squares = {.lightest = Checked(pixCreate(width, height, 8)),
                     .ground = nullptr,
                     .contrast = Checked(pixCreate(width, height, 8)),
                     .sheet = nullptr,
                     .paper = paper};
  const PixRows from(grey), lightest(squares.lightest.get()), contrast(squares.contrast.get());
  std::vector<uint8_t> most(size_t{4} * static_cast<size_t>(pixGetWpl(grey))), least(most.size());
  for (int32_t y = 0; y < height; ++y) {
    std::ranges::fill(most, uint8_t{0});
    std::ranges::fill(least, uint8_t{255});
    for (int32_t i = 0; i < side; ++i) {
      const uint8_t* const row = from.Plain(y * side + i);
      for (size_t x = 0; x < most.size(); ++x) {
        most[x] = std::max(most[x], row[x]);
        least[x] = std::min(least[x], row[x]);
      }
    }
    for (int32_t x = 0; x < width; ++x) {
      uint8_t light = 0, dark = 255;
      for (int32_t i = x * side; i < (x + 1) * side; ++i) {
        light = std::max<uint8_t>(light, GET_DATA_BYTE(most.data(), i));
        dark = std::min<uint8_t>(dark, GET_DATA_BYTE(least.data(), i));
      }
      SET_DATA_BYTE(lightest[y], x, light);
      SET_DATA_BYTE(contrast[y], x, light - dark);
    }
  }
  squares.ground = GroundOf(squares.lightest.get());
  squares.sheet = Checked(pixClone(squares.ground.get()));
  return squares;
}

double AreaOf(const PictureCorners& corners) {
  const auto& [a, b, c, d] = corners;
  return (Distance(a, b) + Distance(c, d)) / 2 * (Distance(a, d) + Distance(b, c)) / 2;
}

// A scan may have a dark rim, too. Only a sheet that lies on a table leaves much room beside it
// when it goes on beyond the picture.
bool FillsPicture(const PictureCorners& corners, int32_t width, int32_t height) {
  constexpr double kNearlyAll = 0.95;
  const bool goes_beyond = std::ranges::any_of(corners, [=](const PicturePoint& corner) {
    return std::min(corner.x, corner.y) < 0 || corner.x >= width || corner.y >= height;
  });
  return goes_beyond && AreaOf(corners) > kNearlyAll * width * height;
}

// The corners of what is lighter than anything around it. Its sides slope by less than `kSteepest`.
std::optional<PictureCorners> LighterPlace(const Squares& small) {
  constexpr int32_t kLetter = 5;     // pixels that no stroke fills then
  constexpr int32_t kShortest = 40;  // pixels
  constexpr double kSeen = 0.35;     // of each side: in places, the table is as light, or a picture
                                     // at the sheet's edge as dark
  constexpr double kSeenOfAll = 0.7;  // sides together
  const PixPointer paper = WithoutGaps(small.sheet.get(), kLetter, kLetter);
  const auto& [left, lower, right, upper] = SidesOf(paper.get(), small.paper);
  if (std::min({left.points, lower.points, right.points, upper.points}) < kSeen * kShortest) {
    return std::nullopt;
  }
  const PictureCorners corners = {Crossing(left, upper), Crossing(upper, right),
                                  Crossing(right, lower), Crossing(lower, left)};
  if (FillsPicture(corners, pixGetWidth(paper.get()), pixGetHeight(paper.get()))) {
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

// Leaves out the edge itself.
PictureCorners WithinEdge(PictureCorners corners) {
  const PicturePoint middle = Crossing({corners[0], corners[2]}, {corners[1], corners[3]});
  for (auto& [x, y] : corners) {
    x += 0.5 + std::copysign(kWithinEdge, middle.x - x);
    y += 0.5 + std::copysign(kWithinEdge, middle.y - y);
  }
  return corners;
}

std::optional<PictureCorners> SheetAmong(const Squares& small) {
  std::optional<PictureCorners> corners = LighterPlace(small);
  if (corners) corners = WithDarkPanels(small, *corners);
  if (corners) corners = WithinEdge(*corners);
  return corners;
}

// The same for a sheet that lies on one of its corners: turned by half a right angle, it's found
// like any other. The table goes on around the picture.
std::optional<PictureCorners> SheetOnItsCorner(const Squares& small) {
  constexpr double kTurn = std::numbers::pi / 4;
  const int32_t width = pixGetWidth(small.lightest.get()),
                height = pixGetHeight(small.lightest.get());
  const auto side = static_cast<int32_t>((width + height) * std::cos(kTurn));
  const PictureMap to_former =
      PictureMap::OfTurn(kTurn, {1.0 * side, 1.0 * side}, {1.0 * width, 1.0 * height});
  const auto turned = [&](Pix* squares) {
    PixPointer result = Checked(pixCreate(side, side, 8));
    const PixRows from(squares), to(result.get());
    for (int32_t y = 0; y < side; ++y) {
      for (int32_t x = 0; x < side; ++x) {
        const PicturePoint former = to_former({x + 0.5, y + 0.5});
        const int32_t from_x = std::clamp(static_cast<int32_t>(former.x), 0, width - 1);
        const int32_t from_y = std::clamp(static_cast<int32_t>(former.y), 0, height - 1);
        SET_DATA_BYTE(to[y], x, GET_DATA_BYTE(from[from_y], from_x));
      }
    }
    return result;
  };
  Squares squares = {.lightest = turned(small.lightest.get()),
                     .ground = nullptr,
                     .contrast = turned(small.contrast.get()),
                     .sheet = nullptr,
                     .paper = small.paper};
  squares.ground = GroundOf(squares.lightest.get());
  squares.sheet = Checked(pixClone(squares.ground.get()));
  std::optional<PictureCorners> corners = SheetAmong(squares);
  if (corners) std::ranges::transform(*corners, corners->begin(), to_former);
  return corners;
}

// By how much the greys of most squares at the edges of the picture differ, at least. Those of a
// table that was taken away are black, and count as grain.
uint32_t GrainOfRim(Pix* grey, int32_t side) {
  const PixRows rows(grey);
  const int32_t across = pixGetWidth(grey) / side, down = pixGetHeight(grey) / side;
  std::vector<uint32_t> grains;
  const auto look_at = [&](int32_t column, int32_t row) {
    uint32_t darkest = UINT8_MAX, lightest = 0;
    for (int32_t y = row * side; y < (row + 1) * side; ++y) {
      for (int32_t x = column * side; x < (column + 1) * side; ++x) {
        darkest = std::min<uint32_t>(darkest, GET_DATA_BYTE(rows[y], x));
        lightest = std::max<uint32_t>(lightest, GET_DATA_BYTE(rows[y], x));
      }
    }
    grains.push_back(lightest == 0 ? UINT8_MAX : lightest - darkest);
  };
  for (int32_t x = 0; x < across; x += kStep) {
    look_at(x, 0);
    look_at(x, down - 1);
  }
  for (int32_t y = 0; y < down; y += kStep) {
    look_at(0, y);
    look_at(across - 1, y);
  }
  return Median(grains);
}

// A table may be as light as the sheet, but has more grain. The smoother a place, the lighter it
// becomes here; lines of letters are too thin to count.
std::optional<PictureCorners> SmoothSheetAmong(const Squares& small) {
  constexpr int32_t kLetters = 5;  // squares
  constexpr int32_t kSmooth = 240, kGrain = 5;
  const PixPointer grain = Checked(pixOpenGray(small.contrast.get(), kLetters, kLetters));
  Squares squares = {.lightest = Checked(pixClone(small.lightest.get())),
                     .ground = Checked(pixClone(small.ground.get())),
                     .contrast = Checked(pixClone(small.contrast.get())),
                     .sheet = Checked(pixCreateTemplate(grain.get())),
                     .paper = 0};
  const PixRows lightest(small.lightest.get()), from(grain.get()), to(squares.sheet.get());
  for (int32_t y = 0; y < pixGetHeight(grain.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(grain.get()); ++x) {
      if (GET_DATA_BYTE(lightest[y], x) == 0) continue;
      const auto differ_by = static_cast<int32_t>(GET_DATA_BYTE(from[y], x));
      SET_DATA_BYTE(to[y], x, std::max(kSmooth - kGrain * differ_by, 0));
    }
  }
  squares.paper = PaperGreyOf(squares.sheet.get());
  return HasDarkRim(squares.sheet.get(), squares.paper) ? SheetAmong(squares) : std::nullopt;
}

// How much of the sheet's margin has print, or whatever else `contrast` tells.
double PrintInMargin(Pix* contrast, const PictureCorners& corners) {
  constexpr double kEdge = 7, kMargin = 11;  // squares
  const double width = Distance(corners[0], corners[1]), height = Distance(corners[0], corners[3]);
  const auto print_beyond = [&](double margin) {
    const double aside = margin / width, above = margin / height;
    int32_t print = 0;
    ForEachPrintOutside(contrast, 0, CornersOf(corners, aside, 1 - aside, above, 1 - above),
                        [&](PicturePoint) { ++print; });
    return print;
  };
  return (print_beyond(kMargin) - print_beyond(kEdge)) / ((kMargin - kEdge) * 2 * (width + height));
}

// Whether there are edges close to the sides of what was found.
bool HasEdgesWithin(const SheetOutline& outline, const PictureCorners& corners) {
  constexpr double kMost = 0.002;
  return PrintInMargin(outline.edges.get(), corners) > kMost;
}

// Where even its grain is that of the table, a sheet still has edges all around. What has much
// print in its margin goes on beyond it. Dark panels that end there would lose the edge that they
// are known by, and a scan shows little more than the sheet, so these are left as they are.
std::optional<PictureCorners> OutlinedSheetAmong(const Squares& small, const SheetOutline& outline,
                                                 Pix* place) {
  constexpr double kMostOfPhotograph = 0.83, kMostPrint = 0.05;
  const Squares squares = {.lightest = Checked(pixClone(small.lightest.get())),
                           .ground = Checked(pixClone(small.ground.get())),
                           .contrast = Checked(pixClone(small.contrast.get())),
                           .sheet = Checked(pixClone(place)),
                           .paper = UINT8_MAX};
  const std::optional<PictureCorners> corners = LighterPlace(squares);
  if (!corners) return std::nullopt;
  Pix* const contrast = small.contrast.get();
  const double picture = 1.0 * pixGetWidth(contrast) * pixGetHeight(contrast);
  if (AreaOf(*corners) > kMostOfPhotograph * picture ||
      HasPrintOutside(small, GrainOutside(contrast, *corners), *corners) ||
      PrintInMargin(contrast, *corners) > kMostPrint || HasEdgesWithin(outline, *corners)) {
    return std::nullopt;
  }
  return WithinEdge(*corners);
}

// Clean pages have none, and their greys would take longer to make.
bool HasInkAtEdges(Pix* ink, int32_t reach) {
  const int32_t width = pixGetWidth(ink), height = pixGetHeight(ink);
  const auto has_ink = [ink](int32_t left, int32_t top, int32_t columns, int32_t rows) {
    return CountPixels(Clipped(ink, left, top, columns, rows).get()) > 0;
  };
  return has_ink(0, 0, width, reach) || has_ink(0, height - reach, width, reach) ||
         has_ink(0, 0, reach, height) || has_ink(width - reach, 0, reach, height);
}

}  // namespace

std::optional<PictureCorners> FindSheet(Pix* grey) {
  constexpr int32_t kSmall = 400;  // pixels are enough for the longer side
  // Greys that differ in a square: what any camera adds to them, and what cloth, stone and wood do.
  // Those of paper don't differ by as much as these.
  constexpr uint32_t kCamera = 8, kCloth = 18;
  const int32_t scale = std::max(1, std::max(pixGetWidth(grey), pixGetHeight(grey)) / kSmall);
  if (std::min(pixGetWidth(grey), pixGetHeight(grey)) < scale) return std::nullopt;
  const l_uint32 paper = PaperGreyOf(grey);
  const uint32_t grain = GrainOfRim(grey, scale);
  const bool is_photographed = grain >= kCamera, is_on_dark = HasDarkRim(grey, paper);
  if (!is_photographed && !is_on_dark) return std::nullopt;
  const Squares small = SquaresOf(grey, paper, scale);
  std::optional<PictureCorners> corners;
  if (grain >= kCloth) corners = SmoothSheetAmong(small);
  if (!corners && is_on_dark) corners = SheetAmong(small);
  if (!corners && is_on_dark) corners = SheetOnItsCorner(small);
  if (is_photographed) {
    const SheetOutline outline = OutlineOn(small.ground.get());
    // Checks of a cloth make sides, too, but then there are others within these.
    if (!corners || HasEdgesWithin(outline, *corners)) {
      const std::optional<PictureCorners> even =
          OutlinedSheetAmong(small, outline, outline.even.get());
      if (even) corners = even;
    }
    if (!corners) corners = OutlinedSheetAmong(small, outline, outline.within.get());
  }
  if (!corners) return std::nullopt;
  for (auto& [x, y] : *corners) {
    x *= scale;
    y *= scale;
  }
  return corners;
}

void ClearAroundSheet(Pix* ink) {
  constexpr int32_t kScale = 4, kLeast = 16;  // pixels a side
  const int32_t width = pixGetWidth(ink), height = pixGetHeight(ink);
  if (width < kLeast || height < kLeast || !HasInkAtEdges(ink, kLeast)) return;
  const std::optional<PictureCorners> corners = FindSheet(Checked(pixScaleToGray4(ink)).get());
  if (!corners) return;
  for (int32_t y = 0; y < height; ++y) {
    // Where the row enters the sheet and leaves it.
    double left = width, right = 0;
    for (size_t i = 0; i < corners->size(); ++i) {
      const auto [from_x, from_y] = (*corners)[i];
      const auto [to_x, to_y] = (*corners)[(i + 1) % corners->size()];
      const double share = (1.0 * y / kScale - from_y) / (to_y - from_y);
      if (!(share >= 0 && share <= 1)) continue;
      const double x = kScale * (from_x + share * (to_x - from_x));
      left = std::min(left, x);
      right = std::max(right, x);
    }
    const auto first = static_cast<int32_t>(left), end = static_cast<int32_t>(right);
    pixRasterop(ink, 0, y, first, 1, PIX_CLR, nullptr, 0, 0);
    pixRasterop(ink, end, y, width - end, 1, PIX_CLR, nullptr, 0, 0);
  }
}

MovedPicture SeenFromAbove(Pix* grey, const PictureCorners& corners) {
  constexpr int32_t kStretch = GreyBetweenPixels::kAtOnce;  // these stand evenly in it, too
  const auto& [a, b, c, d] = corners;
  const auto width = static_cast<int32_t>((Distance(a, b) + Distance(c, d)) / 2);
  const auto height = static_cast<int32_t>((Distance(a, d) + Distance(b, c)) / 2);
  MovedPicture sheet = {Checked(pixCreateNoInit(width, height, 8)),
                        PictureMap::OfCorners(width, height, corners)};
  const GreyBetweenPixels photograph(grey);
  const PixRows to(sheet.picture.get());
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t left = 0; left < width; left += kStretch) {
      const PicturePoint first = sheet.to_former({1.0 * left, 1.0 * y});
      const PicturePoint end = sheet.to_former({1.0 * left + kStretch, 1.0 * y});
      const auto greys =
          photograph.From(first, {(end.x - first.x) / kStretch, (end.y - first.y) / kStretch});
      std::copy_n(greys.begin(), std::min(kStretch, width - left), to.Plain(y) + left);
    }
  }
  TurnFromPlain(sheet.picture.get());
  return sheet;
}

PixPointer ColoursFromAbove(Pix* colours, const PictureCorners& corners) {
  const auto plane = [&](l_int32 colour) {
    return SeenFromAbove(Checked(pixGetRGBComponent(colours, colour)).get(), corners).picture;
  };
  return Checked(
      pixCreateRGBImage(plane(COLOR_RED).get(), plane(COLOR_GREEN).get(), plane(COLOR_BLUE).get()));
}

}  // namespace dorvane
