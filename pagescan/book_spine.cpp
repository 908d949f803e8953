#include "pagescan/book_spine.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kTile = 8;
constexpr int32_t kParts = 16;  // of a side's length, in each of which the shadow is looked for

// The lightest grey of each tile of a page, as seen from one of its sides.
class TilesFromSide {
 public:
  TilesFromSide(const std::vector<uint8_t>& tiles, int32_t columns, int32_t rows, PageSide side)
      : tiles_(tiles), columns_(columns), rows_(rows), side_(side) {}

  bool IsUpright() const { return side_ == PageSide::kLeft || side_ == PageSide::kRight; }
  int32_t Length() const { return IsUpright() ? rows_ : columns_; }
  int32_t Depth() const { return IsUpright() ? columns_ : rows_; }

  // How light the paper is in a part of the side's length, tile after tile away from the side.
  // Lines of letters leave some of it free.
  std::vector<int32_t> PaperInPart(int32_t part, int32_t depth) const {
    const int32_t first = Length() * part / kParts, end = Length() * (part + 1) / kParts;
    std::vector<int32_t> paper;
    std::vector<uint8_t> greys;
    for (int32_t away = 0; away < depth; ++away) {
      greys.clear();
      for (int32_t along = first; along < end; ++along) greys.push_back(At(along, away));
      const auto light = greys.begin() + std::ssize(greys) * 4 / 5;
      std::ranges::nth_element(greys, light);
      paper.push_back(*light);
    }
    return paper;
  }

 private:
  uint8_t At(int32_t along, int32_t away) const {
    const bool is_near = side_ == PageSide::kLeft || side_ == PageSide::kTop;
    const int32_t across = is_near ? away : Depth() - 1 - away;
    const int32_t x = IsUpright() ? across : along, y = IsUpright() ? along : across;
    return tiles_[static_cast<size_t>(y * columns_ + x)];
  }

  const std::vector<uint8_t>& tiles_;
  int32_t columns_, rows_;
  PageSide side_;
};

// Where the paper of a part is darkest between two pages that both get lighter from there on. The
// one that was scanned does so slowly, unlike the paper beside a rule, a panel or a table. Answers
// 0 without such a place.
int32_t DarkestBetweenPages(const std::vector<int32_t>& paper, int32_t farthest, int32_t curve) {
  constexpr int32_t kDark = 65, kCurved = 88;  // percent of the page that was scanned, at most
  constexpr int32_t kStrip = 112;              // percent of the darkest place, at least
  constexpr int32_t kGrain = 4;                // greys
  const int32_t reach = 6 * curve;             // tiles on each side
  int32_t darkest = 0;
  for (int32_t at = 1; at < farthest; ++at) {
    const auto here = paper.begin() + at;
    if (*here > here[-1] || *here > here[1]) continue;
    if (darkest != 0 && *here >= paper[static_cast<size_t>(darkest)]) continue;
    const int32_t page = *std::max_element(here, here + reach);
    const int32_t strip = *std::max_element(here - std::min(at, reach), here);
    if (100 * *here > kDark * page || 100 * strip < kStrip * *here) continue;
    if (100 * here[curve] > kCurved * page) continue;
    const auto gets_darker = [](int32_t a, int32_t b) { return b < a - kGrain; };
    const auto end = here + 3 * curve;
    if (std::adjacent_find(here, end, gets_darker) == end) darkest = at;
  }
  return darkest;
}

struct Place {
  int32_t part, away;
};

std::optional<BookSpine> SpineAt(const TilesFromSide& tiles, PageSide side) {
  constexpr int32_t kWidestStrip = 22, kCurve = 2;  // percent of the page
  constexpr double kNear = 1.5;                     // tiles
  const int32_t farthest = tiles.Depth() * kWidestStrip / 100;
  const int32_t curve = std::max(2, tiles.Depth() * kCurve / 100);
  std::vector<Place> places;
  for (int32_t part = 0; part < kParts; ++part) {
    const std::vector<int32_t> paper = tiles.PaperInPart(part, farthest + 6 * curve);
    const int32_t away = DarkestBetweenPages(paper, farthest, curve);
    if (away != 0) places.push_back({part, away});
  }
  constexpr ptrdiff_t kMost = kParts * 3 / 4;
  if (std::ssize(places) < kMost) return std::nullopt;
  std::vector<double> slopes, offsets;
  for (size_t i = 0; i < places.size(); ++i) {
    for (size_t j = i + 1; j < places.size(); ++j) {
      slopes.push_back(1.0 * (places[j].away - places[i].away) / (places[j].part - places[i].part));
    }
  }
  const double slope = Median(slopes);
  for (const auto& [part, away] : places) offsets.push_back(away - slope * part);
  const double first = Median(offsets);
  const auto is_near = [=](const Place& place) {
    return std::abs(first + slope * place.part - place.away) <= kNear;
  };
  if (std::ranges::count_if(places, is_near) < kMost) return std::nullopt;
  const double begin = first + 1 - slope / 2;
  return BookSpine{side, kTile * begin, kTile * (begin + slope * kParts)};
}

}  // namespace

std::optional<BookSpine> FindSpine(Pix* grey) {
  constexpr int32_t kLeast = 3 * kParts;  // tiles
  const int32_t columns = pixGetWidth(grey) / kTile, rows = pixGetHeight(grey) / kTile;
  if (std::min(columns, rows) < kLeast) return std::nullopt;
  const std::vector<uint8_t> tiles =
      ChosenOfTiles<kTile>(PixRows(grey), columns * kTile, rows * kTile, kLighter, 2);
  for (const PageSide side :
       {PageSide::kLeft, PageSide::kRight, PageSide::kTop, PageSide::kBottom}) {
    const auto spine = SpineAt(TilesFromSide(tiles, columns, rows, side), side);
    if (spine) return spine;
  }
  return std::nullopt;
}

void ClearBeyondSpine(const BookSpine& spine, Pix* even) {
  const int32_t width = pixGetWidth(even), height = pixGetHeight(even);
  const bool is_upright = spine.side == PageSide::kLeft || spine.side == PageSide::kRight;
  const int32_t length = is_upright ? height : width, depth = is_upright ? width : height;
  const bool is_near = spine.side == PageSide::kLeft || spine.side == PageSide::kTop;
  for (int32_t along = 0; along < length; ++along) {
    const double away = spine.begin + (spine.end - spine.begin) * along / length;
    const int32_t size = std::clamp(static_cast<int32_t>(std::lround(away)), 0, depth);
    const int32_t first = is_near ? 0 : depth - size;
    for (int32_t at = first; at < first + size; ++at) {
      const int32_t x = is_upright ? at : along, y = is_upright ? along : at;
      SET_DATA_BYTE(PixRow(even, y), x, kPaper);
    }
  }
}

}  // namespace dorvane
