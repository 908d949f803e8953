#include "pagescan/book_spine.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/steep_page.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kTile = 8;
constexpr int32_t kParts = 16;  // of a side's length, in each of which the shadow is looked for

// What lies so far along the side, and so far away from it, in a picture of this size.
struct Pixel {
  int32_t x, y;
};
Pixel PixelAt(const SpineSide& side, int32_t along, int32_t away, int32_t width, int32_t height) {
  const int32_t depth = side.is_upright ? width : height;
  const int32_t across = side.is_first ? away : depth - 1 - away;
  return side.is_upright ? Pixel{across, along} : Pixel{along, across};
}

// The lightest grey of each tile of a page.
struct Tiles {
  std::vector<uint8_t> greys;
  int32_t columns, rows;
};

// How light the paper is in a part of the side's length, tile after tile away from the side. Lines
// of letters leave some of it free.
std::vector<int32_t> PaperInPart(const Tiles& tiles, const SpineSide& side, int32_t part,
                                 int32_t depth) {
  const int32_t length = side.is_upright ? tiles.rows : tiles.columns;
  std::vector<int32_t> paper;
  std::vector<uint8_t> greys;
  for (int32_t away = 0; away < depth; ++away) {
    greys.clear();
    for (int32_t i = length * part / kParts; i < length * (part + 1) / kParts; ++i) {
      const auto [x, y] = PixelAt(side, i, away, tiles.columns, tiles.rows);
      greys.push_back(tiles.greys[static_cast<size_t>(y * tiles.columns + x)]);
    }
    const auto light = greys.begin() + std::ssize(greys) * 4 / 5;
    std::ranges::nth_element(greys, light);
    paper.push_back(*light);
  }
  return paper;
}

// Where the paper of a part is darkest between two pages that both get lighter from there on. They
// do so slowly, unlike the paper beside a rule, a panel, a shaded picture or a table. Answers 0
// without such a place.
int32_t DarkestBetweenPages(const std::vector<int32_t>& paper, int32_t farthest, int32_t curve) {
  constexpr int32_t kDark = 75, kCurved = 90;  // percent of the page that was scanned, at most
  constexpr int32_t kStrip = 112;              // percent of the darkest place, at least
  constexpr int32_t kStep = 40;                // percent of the way to the page, for a tile
  constexpr int32_t kGrain = 4;                // greys
  const int32_t reach = 6 * curve;             // tiles on each side
  int32_t darkest = 0;
  for (int32_t at = 1; at < farthest; ++at) {
    const auto here = paper.begin() + at;
    if (*here > here[-1] || *here >= here[1]) continue;
    if (darkest != 0 && *here >= paper[static_cast<size_t>(darkest)]) continue;
    const int32_t page = *std::max_element(here, here + reach);
    const int32_t strip = *std::max_element(here - std::min(at, reach), here);
    if (100 * *here > kDark * page || 100 * strip < kStrip * *here) continue;
    if (100 * here[curve] > kCurved * page) continue;
    const int32_t most = (page - *here) * kStep / 100;
    const auto is_edge = [most](int32_t a, int32_t b) { return a > b + most; };
    const auto is_uneven = [=](int32_t a, int32_t b) { return b < a - kGrain || is_edge(b, a); };
    const auto begin = here - std::min(at, 3 * curve), end = here + 3 * curve;
    if (std::adjacent_find(begin, here + 1, is_edge) != here + 1) continue;
    if (std::adjacent_find(here, end, is_uneven) == end) darkest = at;
  }
  return darkest;
}

// In tiles.
struct SpineLine {
  double At(double part) const { return first + slope * part; }

  SpineSide side;
  double first, slope;  // tiles away from the side in the first part, and farther in each other one
};

std::optional<SpineLine> SpineAt(const SpineSide& side, const Tiles& tiles) {
  constexpr int32_t kWidestStrip = 22, kCurve = 2;  // percent of the page
  constexpr double kNear = 1.5;                     // tiles
  constexpr ptrdiff_t kMost = kParts * 5 / 8;
  const int32_t depth = side.is_upright ? tiles.columns : tiles.rows;
  const int32_t farthest = depth * kWidestStrip / 100;
  const int32_t curve = std::max(2, depth * kCurve / 100);
  struct Place {
    int32_t part, away;
  };
  std::vector<Place> places;
  for (int32_t part = 0; part < kParts; ++part) {
    const std::vector<int32_t> paper = PaperInPart(tiles, side, part, farthest + 6 * curve);
    const int32_t away = DarkestBetweenPages(paper, farthest, curve);
    if (away != 0) places.push_back({part, away});
  }
  if (std::ssize(places) < kMost) return std::nullopt;
  std::vector<double> slopes, firsts;
  for (size_t i = 0; i < places.size(); ++i) {
    for (size_t j = i + 1; j < places.size(); ++j) {
      slopes.push_back(1.0 * (places[j].away - places[i].away) / (places[j].part - places[i].part));
    }
  }
  SpineLine spine = {side, 0, Median(slopes)};
  for (const auto& [part, away] : places) firsts.push_back(away - spine.At(part));
  spine.first = Median(firsts);
  const auto is_near = [&](const Place& place) {
    return std::abs(spine.At(place.part) - place.away) <= kNear;
  };
  if (std::ranges::count_if(places, is_near) < kMost) return std::nullopt;
  return spine;
}

// How much of the page's light is left, tile after tile away from the spine. It's much the same all
// along, but for pictures.
std::vector<double> LightBeside(const SpineLine& spine, const Tiles& tiles) {
  constexpr int32_t kShadow = 25;  // percent of the page, at most
  const int32_t depth = spine.side.is_upright ? tiles.columns : tiles.rows;
  const int32_t reach = depth * kShadow / 100;
  std::vector<std::vector<double>> lights(static_cast<size_t>(reach));
  for (int32_t part = 0; part < kParts; ++part) {
    const auto from = static_cast<int32_t>(std::lround(std::max(spine.At(part), 0.0)));
    const std::vector<int32_t> paper =
        PaperInPart(tiles, spine.side, part, std::min(from + reach, depth));
    const double page = std::max(*std::max_element(paper.begin() + from, paper.end()), 1);
    for (size_t i = 0; i < lights.size(); ++i) {
      const size_t at = std::min(static_cast<size_t>(from) + i, paper.size() - 1);
      lights[i].push_back(paper[at] / page);
    }
  }
  std::vector<double> light;
  for (std::vector<double>& of_parts : lights) {
    light.push_back(std::max(Median(of_parts), light.empty() ? 0.01 : light.back()));
  }
  const double last = light.back();
  for (double& part : light) part /= last;
  return light;
}

// The same for each pixel. The lightest one of a tile is the farthest.
std::vector<double> InPixels(const std::vector<double>& tiles) {
  std::vector<double> pixels;
  for (size_t i = 0; i + 1 < tiles.size(); ++i) {
    for (int32_t at = 0; at < kTile; ++at) {
      pixels.push_back(tiles[i] + (tiles[i + 1] - tiles[i]) * at / kTile);
    }
  }
  return pixels;
}

// Calls visit(along, strip) for each line of pixels that runs away from the side, with the width of
// the strip there.
template <class Visit>
void ForEachLine(const BookSpine& spine, Pix* grey, Visit visit) {
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const int32_t length = spine.side.is_upright ? height : width;
  const int32_t depth = spine.side.is_upright ? width : height;
  for (int32_t along = 0; along < length; ++along) {
    const double strip = spine.begin + (spine.end - spine.begin) * along / length;
    visit(along, std::clamp(static_cast<int32_t>(std::lround(strip)), 0, depth));
  }
}

// Lines run towards the spine of their book. What is soft and dark above or below them is a
// picture.
bool LinesRunAlong(const SpineSide& side, uint32_t paper, Pix* grey) {
  const PixPointer ink = DarkerThan(grey, static_cast<int32_t>(paper / 2));
  const std::optional<LineDirection> lines = DirectionOfLines(ShapeBoxes(ink.get()));
  return lines && lines->are_upright != side.is_upright;
}

}  // namespace

std::optional<BookSpine> FindSpine(Pix* grey) {
  constexpr int32_t kLeast = 3 * kParts;  // tiles
  Tiles tiles = {{}, pixGetWidth(grey) / kTile, pixGetHeight(grey) / kTile};
  if (std::min(tiles.columns, tiles.rows) < kLeast) return std::nullopt;
  tiles.greys =
      ChosenOfTiles<kTile>(PixRows(grey), tiles.columns * kTile, tiles.rows * kTile, kLighter, 2);
  for (const SpineSide& side :
       {SpineSide{true, true}, {true, false}, {false, true}, {false, false}}) {
    const std::optional<SpineLine> line = SpineAt(side, tiles);
    if (!line) continue;
    const uint32_t paper = Median(std::vector<uint8_t>(tiles.greys));
    if (LinesRunAlong(side, paper, grey)) continue;
    return BookSpine{.side = side,
                     .begin = kTile * (line->At(-0.5) + 1),
                     .end = kTile * (line->At(kParts - 0.5) + 1),
                     .paper = paper,
                     .light = InPixels(LightBeside(*line, tiles))};
  }
  return std::nullopt;
}

void LightenBeside(const BookSpine& spine, Pix* grey) {
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const PixRows rows(grey);
  ForEachLine(spine, grey, [&](int32_t along, int32_t strip) {
    const int32_t depth = spine.side.is_upright ? width : height;
    for (int32_t away = strip; away < depth; ++away) {
      const auto from_spine = static_cast<size_t>(away - strip);
      if (from_spine >= spine.light.size()) break;
      const auto [x, y] = PixelAt(spine.side, along, away, width, height);
      const double lit = GET_DATA_BYTE(rows[y], x) / spine.light[from_spine];
      SET_DATA_BYTE(rows[y], x, static_cast<uint32_t>(std::min(lit, 255.0)));
    }
  });
}

void FillBeyond(const BookSpine& spine, uint32_t with, Pix* grey) {
  const PixRows rows(grey);
  ForEachLine(spine, grey, [&](int32_t along, int32_t strip) {
    for (int32_t away = 0; away < strip; ++away) {
      const auto [x, y] = PixelAt(spine.side, along, away, pixGetWidth(grey), pixGetHeight(grey));
      SET_DATA_BYTE(rows[y], x, with);
    }
  });
}

}  // namespace dorvane
