#include "pagescan/sheet.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/grey_between_pixels.h"
#include "pagescan/sheet_outline.h"
#include "pagescan/sheet_sides.h"
#include "pagescan/sheet_squares.h"
#include "pagescan/sheet_surroundings.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr l_int32 kStep = 8;  // some pixels tell enough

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
    dark += 100 * GET_DATA_BYTE(PixRow(grey, y), x) < kDarkerThanPaper * paper;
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

// By how much the greys of most squares at the edges of the picture differ, at least. Those of a
// table that was taken away are black, and count as grain, unless nearly all are, as on a black
// screen.
uint32_t GrainOfRim(Pix* grey, int32_t side) {
  const PixRows rows(grey);
  const int32_t across = pixGetWidth(grey) / side, down = pixGetHeight(grey) / side;
  std::vector<uint32_t> grains;
  size_t black = 0;
  const auto look_at = [&](int32_t column, int32_t row) {
    uint32_t darkest = UINT8_MAX, lightest = 0;
    for (int32_t y = row * side; y < (row + 1) * side; ++y) {
      for (int32_t x = column * side; x < (column + 1) * side; ++x) {
        darkest = std::min<uint32_t>(darkest, GET_DATA_BYTE(rows[y], x));
        lightest = std::max<uint32_t>(lightest, GET_DATA_BYTE(rows[y], x));
      }
    }
    black += lightest == 0;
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
  return 4 * black > 3 * grains.size() ? 0 : Median(grains);
}

// A table may be as light as the sheet, but has more grain. The smoother a place, the lighter it is
// here; lines of letters are too thin to count.
PixPointer Smoothness(const SheetSquares& small) {
  constexpr int32_t kLetters = 5;  // squares
  constexpr int32_t kSmooth = 240, kGrain = 5;
  const PixPointer grain = OpenedGrey(small.contrast.get(), kLetters, kLetters);
  PixPointer smoothness = Checked(pixCreateTemplate(grain.get()));
  const PixRows lightest(small.lightest.get()), from(grain.get()), to(smoothness.get());
  for (int32_t y = 0; y < pixGetHeight(grain.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(grain.get()); ++x) {
      if (GET_DATA_BYTE(lightest[y], x) == 0) continue;
      const auto differ_by = static_cast<int32_t>(GET_DATA_BYTE(from[y], x));
      SET_DATA_BYTE(to[y], x, std::max(kSmooth - kGrain * differ_by, 0));
    }
  }
  return smoothness;
}

// The sheet is lighter in `places` than all around it.
std::optional<PictureCorners> SheetAmong(const SheetSquares& small, Pix* places, uint32_t paper) {
  const std::optional<PictureCorners> corners = FindLighterPlace(places, paper);
  return corners ? WithDarkPanels(small, *corners) : std::nullopt;
}

// The same for a sheet that lies on one of its corners: turned by half a right angle, it's found
// like any other.
std::optional<PictureCorners> SheetOnItsCorner(const SheetSquares& small, uint32_t paper) {
  const auto [turned, to_former] = OnTheirCorner(small);
  std::optional<PictureCorners> corners = SheetAmong(turned, turned.ground.get(), paper);
  if (corners) std::ranges::transform(*corners, corners->begin(), to_former);
  return corners;
}

// Where even its grain is that of the table, a sheet still has edges all around, and `most_edges`
// in its margin. What has much print there goes on beyond it. Checks and flowers around it look
// like the light print of dark panels, and a scan shows little more than the sheet, so these are
// left as they are. In strong grain, a few letters of a page seem to have edges around them, too,
// but nobody photographs a sheet from so far away.
std::optional<PictureCorners> OutlinedSheetAmong(const SheetSquares& small,
                                                 const SheetOutline& outline, Pix* places,
                                                 double most_edges, double most_of_photograph) {
  constexpr double kLeastOfPhotograph = 0.04, kMostPrint = 0.05;
  const std::optional<PictureCorners> corners = FindLighterPlace(places, UINT8_MAX);
  const double picture = 1.0 * pixGetWidth(places) * pixGetHeight(places);
  if (!corners || AreaOf(*corners) < kLeastOfPhotograph * picture ||
      AreaOf(*corners) > most_of_photograph * picture || HasPrintBeside(small, *corners) ||
      PrintInMargin(small.contrast.get(), *corners) > kMostPrint ||
      PrintInMargin(outline.edges.get(), *corners) > most_edges) {
    return std::nullopt;
  }
  return corners;
}

// Where the table is as light as the sheet and has its grain, or is checked, edges still tell.
// `found` is the place that is lighter or smoother than the table, if there is one.
std::optional<PictureCorners> SheetInOutline(const SheetSquares& small, bool is_on_cloth,
                                             std::optional<PictureCorners> found) {
  // Shares of the margin: pictures and panels that end there have edges, too.
  constexpr double kNoEdges = 0.002, kEdgesOfPanels = 0.03;
  const double most = is_on_cloth ? 0.92 : 0.83;  // of the photograph; a scan shows little else
  Pix* const ground = small.ground.get();
  const SheetOutline outline = OutlineOn(ground);
  // Checks of a cloth make sides, too, but then there are others within these.
  if (!found || PrintInMargin(outline.edges.get(), *found) > kNoEdges) {
    const auto even = OutlinedSheetAmong(small, outline, outline.even.get(), kNoEdges, most);
    if (even) found = even;
  }
  // Sparks of stone look like the light print of panels, which the sheet would have all around.
  if (!found || FillsPicture(*found, pixGetWidth(ground), pixGetHeight(ground))) {
    const auto within =
        OutlinedSheetAmong(small, outline, outline.within.get(), kEdgesOfPanels, most);
    if (within) found = within;
  }
  if (found && PrintInMargin(outline.edges.get(), *found) <= kEdgesOfPanels) {
    found = ToEndOfSides(outline.edges.get(), *found);
  }
  return found;
}

PictureCorners WithinEdge(const PictureCorners& corners) {
  const double aside = kWithinEdge / Distance(corners[0], corners[1]);
  const double above = kWithinEdge / Distance(corners[0], corners[3]);
  PictureCorners within = PartOf(corners, aside, 1 - aside, above, 1 - above);
  for (auto& [x, y] : within) {  // the middle of a pixel
    x += 0.5;
    y += 0.5;
  }
  return within;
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

struct SheetSides {
  int32_t width, height;
};
SheetSides SizeOfSheet(const PictureCorners& corners) {
  const auto& [a, b, c, d] = corners;
  return {static_cast<int32_t>((Distance(a, b) + Distance(c, d)) / 2),
          static_cast<int32_t>((Distance(a, d) + Distance(b, c)) / 2)};
}

PictureMap MapOfSheet(const PictureCorners& corners) {
  const auto [width, height] = SizeOfSheet(corners);
  return PictureMap::OfCorners(width, height, corners);
}

// Some pixels of a row of the sheet, which stand evenly in the photograph, too.
struct RowStretch {
  int32_t left, y, pixels;
  PicturePoint first, step;  // there
};
template <class Visit>
void VisitStretches(const PictureMap& to_former, int32_t width, int32_t height, Visit visit) {
  constexpr int32_t kStretch = GreyBetweenPixels::kAtOnce;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t left = 0; left < width; left += kStretch) {
      const PicturePoint first = to_former({1.0 * left, 1.0 * y});
      const PicturePoint end = to_former({1.0 * left + kStretch, 1.0 * y});
      const PicturePoint step = {(end.x - first.x) / kStretch, (end.y - first.y) / kStretch};
      visit(RowStretch{left, y, std::min(kStretch, width - left), first, step});
    }
  }
}

}  // namespace

std::optional<PictureCorners> FindSheet(Pix* grey) {
  constexpr int32_t kSmall = 400;  // pixels are enough for the longer side
  // Greys that differ in a square: what any camera adds to them, and what cloth, stone and wood do.
  // Those of paper don't differ by as much as these, and no scanner sees them around a sheet.
  constexpr uint32_t kCamera = 8, kCloth = 18;
  const int32_t scale = std::max(1, std::max(pixGetWidth(grey), pixGetHeight(grey)) / kSmall);
  if (std::min(pixGetWidth(grey), pixGetHeight(grey)) < scale) return std::nullopt;
  const uint32_t paper = PaperGreyOf(grey), grain = GrainOfRim(grey, scale);
  const bool is_photographed = grain >= kCamera, is_on_cloth = grain >= kCloth,
             is_on_dark = HasDarkRim(grey, paper);
  if (!is_photographed && !is_on_dark) return std::nullopt;
  const SheetSquares small = SquaresOf(grey, scale);
  std::optional<PictureCorners> corners;
  if (is_on_cloth) {
    const PixPointer smoothness = Smoothness(small);
    const uint32_t smooth = PaperGreyOf(smoothness.get());
    if (HasDarkRim(smoothness.get(), smooth)) corners = SheetAmong(small, smoothness.get(), smooth);
  }
  if (!corners && is_on_dark) corners = SheetAmong(small, small.ground.get(), paper);
  if (!corners && is_on_dark) corners = SheetOnItsCorner(small, paper);
  if (is_photographed) corners = SheetInOutline(small, is_on_cloth, corners);
  if (!corners) return std::nullopt;
  corners = WithinEdge(*corners);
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
  const PictureMap to_former = MapOfSheet(corners);
  const auto [width, height] = SizeOfSheet(corners);
  PixPointer sheet = Checked(pixCreateNoInit(width, height, 8));
  const GreyBetweenPixels photograph(grey);
  const PixRows to(sheet.get());
  VisitStretches(to_former, width, height, [&](const RowStretch& stretch) {
    const auto greys = photograph.From(stretch.first, stretch.step);
    std::copy_n(greys.begin(), stretch.pixels, to.Plain(stretch.y) + stretch.left);
  });
  TurnFromPlain(sheet.get());
  return {std::move(sheet), to_former};
}

PixPointer ColoursFromAbove(Pix* colours, const PictureCorners& corners) {
  const auto [width, height] = SizeOfSheet(corners);
  PixPointer sheet = Checked(pixCreateNoInit(width, height, 32));
  const GreyBetweenPixels photograph(colours);
  const PixRows to(sheet.get());
  VisitStretches(MapOfSheet(corners), width, height, [&](const RowStretch& stretch) {
    const auto& [left, y, pixels, first, step] = stretch;
    const auto [reds, greens, blues] = photograph.ColoursFrom(first, step);
    uint32_t* const row = to[y] + left;
    for (int32_t x = 0; x < pixels; ++x) {
      const auto i = static_cast<size_t>(x);
      row[x] = uint32_t{reds[i]} << 24 | uint32_t{greens[i]} << 16 | uint32_t{blues[i]} << 8;
    }
  });
  return sheet;
}

}  // namespace dorvane
