/*
 * Takes a fragment apart and measures it by its runs. For cutting, the wanted runs are first
 * copied into a shape of their own, which is then split into connected pieces that inherit owner
 * and row offset. The measurements read the runs in place and do without an exact answer where the
 * caller's limits allow it.
 */
#include "engine/lines/fragment_split.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/fragments/fragment_shape.h"
#include "engine/fragments/region_query.h"

namespace dorvane {
namespace {

// Rows outside the shape's box are cut off, so a range that misses the fragment gives a shape
// without runs.
RunShape RunsWithin(const RunShape& shape, RowRange rows, int32_t least_length) {
  RunShape runs;
  const int32_t bottom = std::min(rows.bottom, shape.box.bottom);
  for (int32_t y = std::max(rows.top, shape.box.top); y <= bottom; ++y) {
    for (const ShapeRun& run : shape.Row(y)) {
      if (run.last - run.first + 1 >= least_length) RunShapeAppend(runs, y, run);
    }
  }
  return runs;
}

FragmentVector ExtractPieces(const Fragment& whole, const RunShape& runs,
                             IpConnectivity connectivity) {
  const RegionQuery query{.connectivity = connectivity, .owner = whole.owner};
  return RunListExtract(runs, query, [&whole](Fragment& piece) {
    piece.owner = whole.owner;  // which may be nobody
    piece.row_offset = whole.row_offset;
    return ExtractAnswer::kKeep;
  });
}

int64_t Square(int64_t value) {
  return value * value;
}

// From a column to the nearest run of a row; `none` without runs.
int64_t DistanceInRow(std::span<const ShapeRun> row, int32_t x, int64_t none) {
  int64_t nearest = none;
  for (const ShapeRun& run : row) {
    // Runs stand from left to right, so the nearest is either the last one passed or the first
    // beyond the column. From column 10, runs 2 to 6 and 13 to 15 are 4 and 3 away, which gives 3.
    if (run.first > x) return std::min<int64_t>(nearest, run.first - x);
    if (run.last >= x) return 0;
    nearest = x - run.last;
  }
  return nearest;
}

}  // namespace

void FragmentSplitRows(Fragment& fragment, FragmentList& upper, FragmentList& lower, int32_t row,
                       IpConnectivity connectivity) {
  const RunShape& shape = FragmentGetShape(fragment);
  const auto add_pieces = [&](RowRange rows, FragmentList& pieces) {
    for (SmartFragmentPointer& piece :
         ExtractPieces(fragment, RunsWithin(shape, rows, 1), connectivity)) {
      pieces.push_back(std::move(piece));
    }
  };
  add_pieces({shape.box.top, row}, upper);
  add_pieces({row + 1, shape.box.bottom}, lower);
}

FragmentVector FragmentExtractLongRuns(Fragment& fragment, RowRange rows, int32_t least_length) {
  return ExtractPieces(fragment, RunsWithin(FragmentGetShape(fragment), rows, least_length),
                       IpConnectivity::kEight);
}

int64_t FragmentPointDistance(Fragment& fragment, int32_t x, int32_t y, int64_t good_enough,
                              int64_t limit) {
  const FragmentBox& box = fragment.box;
  const int32_t rows_away = std::abs(y - std::clamp(y, box.top, box.bottom));
  const int64_t nearest = Square(x - std::clamp(x, box.left, box.right)) + Square(rows_away);
  const int64_t farthest = Square(std::max(std::abs(x - box.left), std::abs(x - box.right))) +
                           Square(std::max(std::abs(y - box.top), std::abs(y - box.bottom)));
  if (nearest > limit) return nearest;
  if (farthest <= good_enough) return farthest;

  // From the point's row up and down at once, as far as a row may still hold something nearer.
  const RunShape& shape = FragmentGetShape(fragment);
  // No ink lies farther away than the box's farthest corner, so the search can start from there.
  // Ink 3 columns away in the point's own row sets this to 9; rows up to 3 away are still read,
  // and at 4 the loop ends, as 16 exceeds 9.
  int64_t best = farthest;
  for (int32_t dy = rows_away; Square(dy) <= std::min(best, limit); ++dy) {
    for (const int32_t row : {y - dy, y + dy}) {
      const int64_t dx = DistanceInRow(shape.Row(row), x, kMaxPageSide);
      best = std::min(best, Square(dx) + Square(dy));
    }
  }
  return best;
}

FragmentRuns FragmentRunStats(Fragment& fragment, int32_t limit) {
  const RunShape& shape = FragmentGetShape(fragment);
  int32_t run_sum = 0;
  int32_t gap_sum = 0;
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    const auto row = shape.Row(y);
    if (row.empty()) continue;
    int32_t row_sum = 0;
    for (const ShapeRun& run : row) row_sum += run.last - run.first;
    run_sum += row_sum;
    // For runs 0 to 1, 5 to 6 and 10 to 11 the row's lengths add up to 3, which leaves 11 - 3 = 8
    // for two gaps. A gap of 3 white pixels thus counts as 4.
    gap_sum += row.back().last - row.front().first - row_sum;
  }
  const int32_t runs = std::max(static_cast<int32_t>(fragment.run_count), 1);
  // A row with ink has one gap fewer than it has runs. The 1 keeps the division below from failing
  // on a solid fragment.
  const int32_t gaps = std::max(runs - fragment.box.Height(), 1);
  return {.run = runs > limit ? (run_sum + runs / 2) / runs : 0,
          .gap = gaps > limit ? (gap_sum + gaps / 2) / gaps : 0};
}

}  // namespace dorvane
