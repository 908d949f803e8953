#include "pagescan/photograph_edges.h"

#include <leptonica/allheaders.h>

#include <algorithm>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

constexpr double kPaperShare = 0.05;      // of a row or column without ink that may be dark
constexpr double kPhotographShare = 0.7;  // of one in a photograph that is dark; captions have less

// From the edge of a photograph outwards.
template <class IsPaper>
int32_t PaperFrom(int32_t edge, int32_t outwards, int32_t most, IsPaper is_paper) {
  int32_t reach = 0;
  while (reach < most && is_paper(edge + outwards * (reach + 1))) ++reach;
  return reach;
}

// A photograph may go on for most of another place, or end where a line of text begins that is too
// small to leave one free.
struct EdgeSearch {
  int32_t inwards, outwards;  // pixels
};
template <class DarkShareAt>
int32_t Edge(int32_t edge, int32_t direction, int32_t end, EdgeSearch search, DarkShareAt dark) {
  constexpr double kMostly = 0.5;
  for (int32_t inwards = search.inwards; inwards >= 0; --inwards) {
    const int32_t at = edge - direction * inwards;
    if (dark(at) < kPaperShare) return at - direction;
  }
  const int32_t farthest = edge + direction * search.outwards;
  while (edge != end && edge != farthest && dark(edge + direction) > kMostly) edge += direction;
  return edge;
}

}  // namespace

PhotographEdges::PhotographEdges(Pix* grey, int32_t paper, int32_t place)
    : rows_(grey),
      width_(pixGetWidth(grey)),
      height_(pixGetHeight(grey)),
      paper_(paper),
      place_(place) {}

std::vector<ShapeBox> PhotographEdges::Exactly(const std::vector<ShapeBox>& found) const {
  std::vector<ShapeBox> photographs;
  for (const ShapeBox& area : found) Cut(area, true, false, photographs);
  for (ShapeBox& photograph : photographs) photograph = ToItsEdges(photograph);
  return photographs;
}

// Between rows, then between columns, and so on in turn. `is_whole` tells that the other way has
// just found nothing to cut.
void PhotographEdges::Cut(const ShapeBox& area, bool between_rows, bool is_whole,
                          std::vector<ShapeBox>& parts) const {
  const auto& [left, top, width, height] = area;
  const std::vector<Part> found =
      between_rows ? PartsOf(DarkInRows(area), width) : PartsOf(DarkInColumns(area), height);
  const bool is_same = found.size() == 1 && found[0].size == (between_rows ? height : width);
  if (is_same && is_whole) {
    parts.push_back(area);
    return;
  }
  for (const auto& [first, size] : found) {
    const ShapeBox part = between_rows ? ShapeBox{left, top + first, width, size}
                                       : ShapeBox{left + first, top, size, height};
    Cut(part, !between_rows, is_same, parts);
  }
}

// `dark` tells how many pixels are, for rows or columns of `length` pixels. Two parts have one
// without ink between them; others there may have a caption.
std::vector<PhotographEdges::Part> PhotographEdges::PartsOf(const std::vector<int32_t>& dark,
                                                            int32_t length) const {
  constexpr int32_t kThinnest = 3;  // places; a line of text is lower
  const auto end = static_cast<int32_t>(dark.size());
  std::vector<Part> parts;
  bool had_paper = true;
  for (int32_t i = 0; i < end; ++i) {
    const double share = 1.0 * dark[static_cast<size_t>(i)] / length;
    had_paper |= share < kPaperShare;
    if (share < kPhotographShare) continue;
    if (had_paper) parts.push_back({i, 0});
    parts.back().size = i + 1 - parts.back().first;
    had_paper = false;
  }
  if (parts.size() < 2) return {{0, end}};
  std::erase_if(parts, [this](const Part& part) { return part.size < kThinnest * place_; });
  return parts;
}

ShapeBox PhotographEdges::ToItsEdges(const ShapeBox& photograph) const {
  constexpr int32_t kLine = 4;  // places
  const auto [left, top, width, height] = photograph;
  const auto dark_in_column = [&](int32_t x) { return DarkShare({x, top, 1, height}); };
  const auto dark_in_row = [&](int32_t y) { return DarkShare({left, y, width, 1}); };
  const EdgeSearch across = {std::min(kLine * place_, width / 3), place_};
  const EdgeSearch down = {std::min(kLine * place_, height / 3), place_};
  const int32_t first = Edge(left, -1, 0, across, dark_in_column);
  const int32_t last = Edge(photograph.Right() - 1, 1, width_ - 1, across, dark_in_column);
  const int32_t upper = Edge(top, -1, 0, down, dark_in_row);
  const int32_t lower = Edge(photograph.Bottom() - 1, 1, height_ - 1, down, dark_in_row);
  return {first, upper, last - first + 1, lower - upper + 1};
}

void PhotographEdges::RestorePaperBeside(const ShapeBox& photograph, Pix* even) const {
  const auto& [left, top, width, height] = photograph;
  const int32_t most = 6 * place_;
  const auto is_paper_row = [&](int32_t y) {
    return y >= 0 && y < height_ && DarkShare({left, y, width, 1}) < kPhotographShare;
  };
  const auto is_paper_column = [&](int32_t x) {
    return x >= 0 && x < width_ && DarkShare({x, top, 1, height}) < kPhotographShare;
  };
  const int32_t above = PaperFrom(top, -1, most, is_paper_row);
  const int32_t below = PaperFrom(photograph.Bottom() - 1, 1, most, is_paper_row);
  const int32_t before = PaperFrom(left, -1, most, is_paper_column);
  const int32_t behind = PaperFrom(photograph.Right() - 1, 1, most, is_paper_column);
  // With the corners, as captions may be longer.
  const int32_t first = std::max(left - most, 0);
  const int32_t with_corners = std::min(photograph.Right() + most, width_) - first;
  RestorePaper({first, top - above, with_corners, above}, even);
  RestorePaper({first, photograph.Bottom(), with_corners, below}, even);
  RestorePaper({left - before, top, before, height}, even);
  RestorePaper({photograph.Right(), top, behind, height}, even);
}

bool PhotographEdges::HasChanged(const ShapeBox& area, Pix* even) const {
  constexpr int64_t kFewest = 50;  // a part of the area that is dark and shouldn't be
  constexpr int64_t kLost = 20;    // a part of its print that is paper now
  const PixRows now(even);
  int64_t dark_paper = 0, print = 0, lost = 0;
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    for (int32_t x = area.left; x < area.Right(); ++x) {
      const bool is_dark = GET_DATA_BYTE(now[y], x) < kPaper / 2;
      dark_paper += is_dark && !IsDark(x, y);
      if (2 * GET_DATA_BYTE(rows_[y], x) >= paper_) continue;
      ++print;
      lost += !is_dark;
    }
  }
  return kFewest * dark_paper > int64_t{area.width} * area.height || kLost * lost > print;
}

void PhotographEdges::RestorePaper(const ShapeBox& area, Pix* even) const {
  if (!HasChanged(area, even)) return;
  const PixRows to(even);
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    for (int32_t x = area.left; x < area.Right(); ++x) {
      const int32_t grey = GET_DATA_BYTE(rows_[y], x);
      SET_DATA_BYTE(to[y], x, std::min(grey * kPaper / paper_, kPaper));
    }
  }
}

bool PhotographEdges::IsDark(int32_t x, int32_t y) const {
  return GET_DATA_BYTE(rows_[y], x) < paper_;
}

std::vector<int32_t> PhotographEdges::DarkInRows(const ShapeBox& area) const {
  std::vector<int32_t> dark;
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    int32_t& count = dark.emplace_back(0);
    for (int32_t x = area.left; x < area.Right(); ++x) count += IsDark(x, y);
  }
  return dark;
}

std::vector<int32_t> PhotographEdges::DarkInColumns(const ShapeBox& area) const {
  std::vector<int32_t> dark(static_cast<size_t>(area.width));
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    int32_t x = area.left;
    for (int32_t& count : dark) count += IsDark(x++, y);
  }
  return dark;
}

double PhotographEdges::DarkShare(const ShapeBox& area) const {
  int32_t dark = 0;
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    for (int32_t x = area.left; x < area.Right(); ++x) dark += IsDark(x, y);
  }
  return 1.0 * dark / (area.width * area.height);
}

}  // namespace dorvane
