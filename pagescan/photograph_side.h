// A side of a photograph runs as askew as the page, and is bent with it: it's told by the places
// where what is dark all over ends at paper. Print close to the photograph stays outside.
#ifndef DORVANE_PAGESCAN_PHOTOGRAPH_SIDE_H_
#define DORVANE_PAGESCAN_PHOTOGRAPH_SIDE_H_

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

namespace dorvane {

class PhotographSide {
 public:
  struct Place {
    int32_t along, at;  // columns and rows for an upper or lower side, else rows and columns
  };
  PhotographSide(std::vector<Place> places, double slope)
      : places_(std::move(places)), slope_(slope) {}

  int32_t At(int32_t along) const;
  double Slope() const { return slope_; }

 private:
  std::vector<Place> places_;  // at least one
  double slope_;
};

// A part of a side, and where something dark may end there.
struct SideStrip {
  int32_t middle;
  std::vector<int32_t> ends;
};

// None where too few strips have an end on one line: the edge fades or is round, or the photograph
// is as light as paper there.
std::optional<PhotographSide> SideThrough(const std::vector<SideStrip>& strips, int32_t tolerance);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PHOTOGRAPH_SIDE_H_
