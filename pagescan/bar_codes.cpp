#include "pagescan/bar_codes.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

// Coarsely scanned, some touch the next ones.
bool MayBeBars(const ShapeBox& shape) {
  constexpr int32_t kLowest = 12;  // pixels
  return shape.height >= kLowest && shape.height >= shape.width;
}
bool IsBar(const ShapeBox& shape) {
  return shape.height >= 3 * shape.width;
}

// Bars that stand on one line and are equally high, one close to the next.
struct Row {
  bool Continues(const ShapeBox& bar) const {
    const int32_t uneven = 1 + bar.height / 30;
    return std::abs(bar.top - latest.top) <= uneven &&
           std::abs(bar.Bottom() - latest.Bottom()) <= uneven;
  }
  bool ReachesTo(const ShapeBox& bar) const {
    return bar.left - latest.Right() <= std::max(bar.height / 3, kWidestGap);
  }

  // No word has as many letters I, and these are equally thick.
  bool IsCode() const {
    constexpr int32_t kFewest = 7;
    return count >= kFewest && 2 * count >= shapes &&
           thickest >= std::max(2 * thinnest, thinnest + 2);
  }
  void Add(const ShapeBox& bar) {
    latest = bar;
    ++shapes;
    if (!IsBar(bar)) return;
    ++count;
    thinnest = std::min(thinnest, bar.width);
    thickest = std::max(thickest, bar.width);
  }

  static constexpr int32_t kWidestGap = 8;  // pixels
  int32_t left;
  ShapeBox latest;
  int32_t shapes = 0;
  int32_t count = 0, thinnest = INT32_MAX, thickest = 0;  // of single bars
};

std::vector<Row> FindCodes(std::vector<ShapeBox> bars) {
  std::ranges::sort(bars, {}, &ShapeBox::left);
  std::vector<Row> open, codes;
  for (const ShapeBox& bar : bars) {
    const auto ended =
        std::ranges::partition(open, [&](const Row& row) { return row.ReachesTo(bar); });
    std::ranges::copy_if(ended, std::back_inserter(codes), &Row::IsCode);
    open.erase(ended.begin(), ended.end());
    auto row = std::ranges::find_if(open, [&](const Row& other) { return other.Continues(bar); });
    if (row == open.end()) row = open.insert(row, {bar.left, bar});
    row->Add(bar);
  }
  std::ranges::copy_if(open, std::back_inserter(codes), &Row::IsCode);
  return codes;
}

}  // namespace

std::vector<ShapeBox> RemoveBarCodes(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  std::vector<ShapeBox> bars, places;
  std::ranges::copy_if(shapes, std::back_inserter(bars), MayBeBars);
  for (const Row& code : FindCodes(bars)) {
    constexpr int32_t kEdge = 2;   // blurred pixels
    constexpr int32_t kSlope = 8;  // a part of a bar's height
    const ShapeBox place = {code.left - kEdge, code.latest.top - kEdge,
                            code.latest.Right() - code.left + 2 * kEdge,
                            code.latest.height + 2 * kEdge};
    // Some bars reach down between the figures below, or touch letters. Others stand apart,
    // as a part of the code was taken for a photograph. Each may be the next one's only neighbour.
    const auto gap_to = [](const ShapeBox& from) {
      return [&from](const ShapeBox& bar) {
        return std::max(bar.left - from.Right(), from.left - bar.Right());
      };
    };
    std::ranges::sort(bars, {}, gap_to(place));
    ShapeBox reached = place;
    for (const ShapeBox& bar : bars) {
      const int32_t inside = std::min(bar.Bottom(), place.Bottom()) - std::max(bar.top, place.top);
      if (gap_to(reached)(bar) > place.height ||
          4 * inside < 3 * std::max(bar.height, place.height))
        continue;
      const bool is_single = bar.width <= code.thickest;
      const int32_t bottom = is_single ? bar.Bottom() + kEdge : place.Bottom();
      // Where a code slopes, its first bars stand higher than its last.
      const int32_t top = std::clamp(bar.top - kEdge, place.top - place.height / kSlope, place.top);
      MakePaper({bar.left - kEdge, top, bar.width + 2 * kEdge, bottom - top}, ink, picture);
      const int32_t right = std::max(reached.Right(), bar.Right());
      reached.left = std::min(reached.left, bar.left);
      reached.width = right - reached.left;
    }
    MakePaper(place, ink, picture);
    places.push_back(place);
  }
  return places;
}

}  // namespace dorvane
