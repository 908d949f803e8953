/*
 * Links boxes into rows, fits baselines through the rows and cuts the ink of a bitmap apart by the
 * result. BoxChainBuild scores the candidates around each box, taken from the whole list or from a
 * grid, lets SettleLinks revise choices that are not returned, and has CollectChains follow the
 * links that both sides hold. BoxChainsFind derives the weights from the resolutions and passes
 * each chain once to ChainFitter, which gives accepted lines to the callback and other boxes to
 * the rest. BoxGroupImages then turns the two groups into two bitmaps.
 */
#include "engine/bitmap/box_chains.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/runtime/median.h"
#include "engine/runtime/prep_abort.h"

namespace dorvane {
namespace {

constexpr size_t kTooManyBoxes = 32'767;
constexpr size_t kBoxesPerWorkUnit = 100;

// Zero passes the test too, so a list of nine boxes still looks for a cancellation once, at its
// first box.
void CheckAbortEvery(size_t i) {
  if (i % kBoxesPerWorkUnit == 0) PrepCheckAbort();
}

// Ids filed in numbered cells, in rising order in each.
class CellIndex {
 public:
  // A counting sort in which one array serves as counts and as starts. For the cells 1, 0, 1 the
  // sums are 0, 0, 1, 3, and filing the ids moves them on to 0, 1, 3, 3: cell 0 holds id 1, and
  // cell 1 holds ids 0 and 2. Cell numbers must lie between 0 and cell_count - 1.
  CellIndex(std::span<const int32_t> cell_of, size_t cell_count)
      : starts_(cell_count + 2), ids_(cell_of.size()) {
    // Counted two places further on, the starts end up in place when each has moved past its cell.
    for (const int32_t cell : cell_of) ++starts_[static_cast<size_t>(cell) + 2];
    std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
    for (size_t id = 0; id < cell_of.size(); ++id) {
      ids_[starts_[static_cast<size_t>(cell_of[id]) + 1]++] = static_cast<int32_t>(id);
    }
  }

  std::span<const int32_t> operator[](int32_t cell) const {
    const uint32_t* const start = &starts_[static_cast<size_t>(cell)];
    return {ids_.data() + start[0], ids_.data() + start[1]};
  }

 private:
  EngineVector<uint32_t> starts_;
  EngineVector<int32_t> ids_;
};

// Finds the boxes around a box. Each one is filed by the row of its middle, once under the column
// of its left edge and once under that of its right edge.
class BoxGrid {
 public:
  // Cell sizes are divisors, so they are at least 1. The extra column and row hold the far edges:
  // bounds from 0 to 150 with cells of 75 put x = 150 into column 2, which takes three columns.
  BoxGrid(std::span<const Rect> boxes, int32_t cell_width, int32_t cell_height)
      : boxes_(boxes),
        bounds_(RectListBounds(boxes)),
        cell_width_(std::max(cell_width, 1)),
        cell_height_(std::max(cell_height, 1)),
        columns_(bounds_.Across() / cell_width_ + 1),
        rows_(bounds_.Down() / cell_height_ + 1),
        by_left_(Index([](const Rect& box) { return box.left; })),
        by_right_(Index([](const Rect& box) { return box.right; })),
        seen_(boxes.size()) {}

  // The box itself is among them.
  void FindNeighbours(const Rect& box, BoxIds& found) {
    found.clear();
    // A box of 20 by 20 with cells of 75 looks 100 / 75 + 1 = 2 columns past its own on both
    // sides, and 20 / 75 + 1 = 1 row up and down.
    const int32_t reach_x = std::max(box.Width(), box.Height()) * 5 / cell_width_ + 1;
    const int32_t reach_y = box.Height() / cell_height_ + 1;
    const int32_t left = ColumnOf(box.left), right = ColumnOf(box.right);
    const int32_t last_row = std::min(RowOf(box.bottom) + reach_y, rows_ - 1);
    for (int32_t row = std::max(RowOf(box.top) - reach_y, 0); row <= last_row; ++row) {
      // A left neighbour ends before this box's right edge, and a right neighbour begins after its
      // left edge, so each side is searched by the edge that faces the box. Both ranges take in
      // the box's own columns, which brings up overlapping and contained boxes as well.
      Collect(by_right_, row, std::max(left - reach_x, 0), right, found);
      Collect(by_left_, row, left, std::min(right + reach_x, columns_ - 1), found);
    }
    // Takes back just the marks that were set, so a call costs what it found and not the length of
    // the list. A mark left standing would hide its box from later searches.
    for (const int32_t id : found) seen_[static_cast<size_t>(id)] = 0;
  }

 private:
  int32_t ColumnOf(int32_t x) const { return (x - bounds_.left) / cell_width_; }
  int32_t RowOf(int32_t y) const { return (y - bounds_.top) / cell_height_; }

  template <typename Edge>
  CellIndex Index(Edge edge) const {
    BoxIds cells;
    cells.reserve(boxes_.size());
    for (const Rect& box : boxes_) {
      cells.push_back(RowOf(box.MiddleY()) * columns_ + ColumnOf(edge(box)));
    }
    return CellIndex(cells, static_cast<size_t>(columns_) * static_cast<size_t>(rows_));
  }

  void Collect(const CellIndex& index, int32_t row, int32_t first, int32_t last, BoxIds& found) {
    for (int32_t column = first; column <= last; ++column) {
      for (const int32_t id : index[row * columns_ + column]) {
        if (std::exchange(seen_[static_cast<size_t>(id)], 1) == 0) found.push_back(id);
      }
    }
  }

  std::span<const Rect> boxes_;
  Rect bounds_;
  int32_t cell_width_, cell_height_;
  int32_t columns_, rows_;
  // Index reads the boxes, bounds, cell sizes and counts while these two are initialized, so they
  // must stay declared after them.
  CellIndex by_left_, by_right_;
  EngineVector<uint8_t> seen_;
};

// Used as the index into the two-element arrays below.
enum Side { kLeft, kRight };
constexpr Side Opposite(Side side) {
  return side == kLeft ? kRight : kLeft;
}

constexpr int32_t kNobody = -1;

// The two candidates with the lowest scores on each side of a box.
struct Neighbours {
  int32_t best[2] = {kNobody, kNobody};
  int32_t second[2] = {kNobody, kNobody};
};

class NeighbourSearch {
 public:
  explicit NeighbourSearch(const NeighbourRule& rule) : rule_(rule) {}

  // Resets what the last call left, so one object serves a whole list. Both scores start at the
  // limit, which shuts out candidates that reach it. Boxes within this one are appended to
  // `contained` and do not count as neighbours.
  Neighbours Find(std::span<const Rect> boxes, int32_t id, std::span<const int32_t> candidates,
                  BoxIds& contained) {
    found_ = {};
    std::fill_n(best_score_, 2, rule_.score_limit);
    std::fill_n(second_score_, 2, rule_.score_limit);
    const Rect& box = boxes[static_cast<size_t>(id)];
    for (const int32_t other_id : candidates) {
      const Rect& other = boxes[static_cast<size_t>(other_id)];
      if (other.top > box.bottom || other.bottom < box.top) continue;
      // The box itself passes this test, hence the look at the id. Two equal boxes contain each
      // other.
      if (RectIntersection(box, other) == other) {
        if (other_id != id) contained.push_back(other_id);
        continue;
      }
      const int32_t edges = std::abs(other.top - box.top) + std::abs(other.bottom - box.bottom);
      // Both edges must lie further out on the same side. A box that encloses this one, or shares
      // its left edge and ends further right, is a neighbour on neither side.
      if (other.left < box.left && other.right < box.right) {
        Offer(kLeft, other_id, edges, box.left - other.right);
      } else if (other.right > box.right && other.left > box.left) {
        Offer(kRight, other_id, edges, other.left - box.right);
      }
    }
    return found_;
  }

 private:
  // Boxes that overlap sideways count as having no gap. At weights of 1, two letters of 20 by 20
  // whose left edges are 30 apart, one 3 rows lower, score 3 + 3 for the edges and 11 for the gap,
  // 17 in all.
  void Offer(Side side, int32_t id, int32_t edges, int32_t gap) {
    const int64_t score =
        int64_t{edges} * rule_.edge_weight + int64_t{std::max(gap, 0)} * rule_.gap_weight;
    if (score < best_score_[side]) {
      best_score_[side] = score;
      found_.best[side] = id;
    } else if (score < second_score_[side]) {
      second_score_[side] = score;
      found_.second[side] = id;
    }
  }

  NeighbourRule rule_;
  Neighbours found_;
  int64_t best_score_[2], second_score_[2];
};

using NeighbourTable = EngineVector<Neighbours>;

// A box whose best neighbour prefers another may fall back on its second one, if that one wants it.
// It keeps the neighbour, though, if it is that one's second choice and the first declines.
bool SettleLink(NeighbourTable& table, int32_t id, Side side) {
  const auto of = [&table](int32_t box) -> Neighbours& { return table[static_cast<size_t>(box)]; };
  const Side back = Opposite(side);
  Neighbours& own = of(id);
  const int32_t best = own.best[side];
  if (best == kNobody || of(best).best[back] == id) return false;
  const int32_t rival = of(best).best[back];
  const bool rival_declines = rival == kNobody || of(rival).best[side] != best;
  // The neighbour may still come round to this box when its own other side is settled, and a
  // fallback now would spoil that link.
  if (of(best).second[back] == id && rival_declines) return false;
  // Say A and B both want C on their right, and C wants B. If A's second choice is B, and B wants
  // A on its left, A changes to B and the chain runs A, B, C.
  const int32_t second = own.second[side];
  if (second == kNobody || of(second).best[back] != id) return false;
  own.best[side] = second;
  return true;
}

// Changes are made in place and can open a fallback for a box already passed, hence the repeated
// passes. Links that are still one-sided at the end do no harm, since CollectChains ignores them.
void SettleLinks(NeighbourTable& table) {
  constexpr int kMostPasses = 5;
  bool changed = true;
  for (int pass = 0; changed && pass < kMostPasses; ++pass) {
    changed = false;
    for (size_t i = 0; i < table.size(); ++i) {
      changed |= SettleLink(table, static_cast<int32_t>(i), kLeft);
      changed |= SettleLink(table, static_cast<int32_t>(i), kRight);
    }
  }
}

void CollectChains(const NeighbourTable& links, BoxChainTable& table) {
  const auto next_of = [&links](int32_t id) {
    const int32_t next = links[static_cast<size_t>(id)].best[kRight];
    return next != kNobody && links[static_cast<size_t>(next)].best[kLeft] == id ? next : kNobody;
  };
  for (size_t i = 0; i < links.size(); ++i) {
    const auto first = static_cast<int32_t>(i);
    const int32_t before = links[i].best[kLeft];
    // A box starts a chain when no link on its left is returned. Right links lead to larger left
    // edges, so chains cannot close into rings, and each walk ends. Boxes without a returned link
    // keep -1.
    const bool is_start = before == kNobody || next_of(before) != first;
    if (!is_start || next_of(first) == kNobody) continue;
    BoxIds& chain = table.chains.emplace_back();
    for (int32_t id = first; id != kNobody; id = next_of(id)) {
      chain.push_back(id);
      table.entries[static_cast<size_t>(id)].chain = static_cast<int32_t>(table.chains.size()) - 1;
    }
  }
}

template <typename Range>
int32_t MedianOf(const Range& values) {
  // Takes the median of a copy, so the values stay in step with the ids they were gathered from.
  return Median(EngineVector<int32_t>(values.begin(), values.end()));
}

// What a straight line through points is worked out from.
struct LineSums {
  float count = 0, x = 0, y = 0, xy = 0, xx = 0, yy = 0;

  void Add(float to_x, float to_y) {
    count += 1;
    x += to_x;
    y += to_y;
    xy += to_x * to_y;
    xx += to_x * to_x;
    yy += to_y * to_y;
  }
};

// Fits baselines through the chains of one table.
class ChainFitter {
 public:
  ChainFitter(std::span<const Rect> boxes, const BoxChainTable& table, float steepest,
              BoxChainFitCallback accept, BoxGroups& groups)
      : boxes_(boxes), table_(table), steepest_(steepest), accept_(accept), groups_(groups) {}

  // A chain without a baseline is split at the box that is farthest off, up to `splits` times.
  void Fit(std::span<const int32_t> ids, int splits) {
    constexpr size_t kLeastPart = 4;
    size_t worst = 0;
    if (ids.empty() || FitsLine(ids, worst)) return;
    if (splits == 0) {
      AddToRest(ids);
      return;
    }
    // Without an outlier `worst` is still 0 and the first box goes. Take five letters, the first
    // 25 rows above the others: it is the outlier, and a line through all five is too steep. It
    // joins the rest, and the four others, just enough for a part, fit a level line.
    groups_.rest.push_back(ids[worst]);
    for (const auto part : {ids.first(worst), ids.subspan(worst + 1)}) {
      if (part.size() >= kLeastPart) {
        Fit(part, splits - 1);
      } else {
        AddToRest(part);
      }
    }
  }

  void AddToRest(std::span<const int32_t> ids) {
    groups_.rest.insert(groups_.rest.end(), ids.begin(), ids.end());
  }

 private:
  // Hands an accepted line on, or answers which box is the worst.
  bool FitsLine(std::span<const int32_t> ids, size_t& worst) {
    const Rect& first = BoxAt(ids[0]);
    heights_.clear();
    bottoms_.clear();
    for (const int32_t id : ids) {
      heights_.push_back(BoxAt(id).Height());
      bottoms_.push_back(BoxAt(id).bottom - first.bottom);
    }
    BaselineFit fit{.table = table_,
                    .ids = ids,
                    .median_height = MedianOf(heights_),
                    .median_bottom = MedianOf(bottoms_)};
    // Comes before the early returns, because Fit needs the worst box whenever the answer is
    // false.
    const bool has_outlier = FindOutlier(fit, worst);
    const LineSums sums = SumUp(fit);
    // At least two boxes, and two thirds of the part, must be tall enough to have been summed.
    if (sums.count < 2 || 3 * sums.count < 2 * static_cast<float>(ids.size())) return false;
    // The square of a quarter of the median height, as the spread is a squared distance too: 20
    // pixels give 400 / 16 = 25. The whole-number division makes it 0 for heights below 4.
    const auto tolerance = static_cast<float>(int64_t{fit.median_height} * fit.median_height / 16);
    const auto origin = static_cast<float>(first.bottom + 1);
    fit.baseline = origin + sums.y / sums.count;
    fit.spread = (sums.yy - sums.y * sums.y / sums.count) / sums.count;
    // A level line is good enough if the bottoms hardly vary. Nine letters that each stand 3 lower
    // than the last have a spread of 60, above 25, and go on to the sloped fit.
    if (has_outlier || fit.spread >= tolerance) {
      if (!FitSlope(sums, origin, fit) || !(fit.spread < tolerance)) return false;
    }
    accept_(fit, groups_);
    return true;
  }

  // The box that is farthest off the median bottom, by more than the height of a letter.
  bool FindOutlier(const BaselineFit& fit, size_t& worst) const {
    // Starting from the median height lets only greater distances count. If there are none,
    // `worst` keeps its value.
    int32_t farthest = fit.median_height;
    for (size_t i = 0; i < bottoms_.size(); ++i) {
      const int32_t distance = std::abs(bottoms_[i] - fit.median_bottom);
      if (distance <= farthest) continue;
      farthest = distance;
      worst = i;
    }
    return farthest > fit.median_height;
  }

  // Without dots and dashes, which say nothing about the baseline.
  LineSums SumUp(const BaselineFit& fit) const {
    LineSums sums;
    const int32_t left = BoxAt(fit.ids[0]).left;
    for (size_t i = 0; i < fit.ids.size(); ++i) {
      // With a median height of 20, boxes lower than 5 are left out.
      if (heights_[i] < fit.median_height / 4) continue;
      const Rect& box = BoxAt(fit.ids[i]);
      sums.Add(static_cast<float>(box.left + box.Width() / 2 - left),
               static_cast<float>(bottoms_[i]));
    }
    return sums;
  }

  // False for few boxes and for lines that are too steep.
  bool FitSlope(const LineSums& sums, float origin, BaselineFit& fit) const {
    const float rise = sums.count * sums.xy - sums.x * sums.y;
    const float run = sums.count * sums.xx - sums.x * sums.x;
    // Must come before the divisions: if all middles share a column, `run` is 0, the comparison
    // fails, and nothing is divided by it.
    if (sums.count <= 4 || !(std::abs(rise) < std::abs(run * steepest_))) return false;
    // Least squares, with x counted from the first box's left edge. For nine letters at steps of
    // 30 across and 3 down the slope is 0.1; the first middle is at x = 10, so the line begins one
    // row above that box's own baseline.
    const float start = (sums.xx * sums.y - sums.xy * sums.x) / run;
    fit.slope = rise / run;
    fit.baseline = origin + start;
    // Rounding can take a tiny sum below zero, hence the absolute value.
    fit.spread = std::abs((sums.yy - fit.slope * sums.xy - start * sums.y) / sums.count);
    return true;
  }

  const Rect& BoxAt(int32_t id) const { return boxes_[static_cast<size_t>(id)]; }

  std::span<const Rect> boxes_;
  const BoxChainTable& table_;
  float steepest_;
  BoxChainFitCallback accept_;
  BoxGroups& groups_;
  // In the order of the ids that FitsLine saw last. Fit calls itself and refills them, so they
  // hold nothing of use once FitsLine has returned.
  EngineVector<int32_t> heights_, bottoms_;
};

// The ink of the source that the components' seeds reach, within the components' boxes.
Bitmap InkOf(std::span<const CcrObject> components, const BoxIds& ids, const DrawPlace& place,
             Bitmap& source) {
  Bitmap seeds = BitmapCloneBlank(source);
  Bitmap boxes = BitmapCloneBlank(source);
  for (const int32_t id : ids) {
    const CcrObject& object = components[static_cast<size_t>(id)];
    RectDraw({object.seed_x, object.seed_y, object.seed_x, object.seed_y}, seeds, place);
    RectDraw(object.box, boxes, place);
  }
  Bitmap ink = BitmapCloneBlank(source);
  MorphReconstruct(seeds, source, ink, ReconstructMode::kEightConnected, 4);
  // Gives all reached ink back to the source, which has to come out unchanged. This precedes the
  // cut to the boxes, as ink outside them belongs to the source too.
  RasterOp(ink, source, RasterOpCode::kOr);
  RasterOp(boxes, ink, RasterOpCode::kAnd);
  return ink;
}

}  // namespace

std::optional<BoxChainTable> BoxChainBuild(std::span<const Rect> boxes, const NeighbourRule& rule) {
  if (boxes.size() >= kTooManyBoxes) return std::nullopt;
  std::optional<BoxGrid> grid;
  // Without a grid this list of all ids serves each box, and the work grows with the square of
  // their number. With one, FindNeighbours replaces it for each box.
  BoxIds candidates(boxes.size());
  std::iota(candidates.begin(), candidates.end(), 0);
  if (rule.cell_width > 0 && !boxes.empty()) grid.emplace(boxes, rule.cell_width, rule.cell_height);

  BoxChainTable table;
  table.entries.resize(boxes.size());
  NeighbourTable links;
  links.reserve(boxes.size());
  NeighbourSearch search(rule);
  for (size_t i = 0; i < boxes.size(); ++i) {
    CheckAbortEvery(i);
    if (grid) grid->FindNeighbours(boxes[i], candidates);
    links.push_back(
        search.Find(boxes, static_cast<int32_t>(i), candidates, table.entries[i].contained));
  }
  SettleLinks(links);
  CollectChains(links, table);
  return table;
}

BoxGroups BoxChainsFind(std::span<const Rect> boxes, int32_t x_resolution, int32_t y_resolution,
                        BoxChainFitCallback accept) {
  constexpr size_t kFewBoxes = 1000;
  constexpr size_t kTooLongChain = 200;
  constexpr float kSteepestLine = 0.11f;  // at equal resolutions
  constexpr int kMostSplits = 2;
  x_resolution = std::max(x_resolution, 1);
  y_resolution = std::max(y_resolution, 1);
  const auto [smaller, larger] = std::minmax({x_resolution, y_resolution});
  // Rounded to the nearest whole number: 200 and 100 give 2, 300 and 204 give 1. The weight goes
  // to the direction with the coarser pixels.
  const int32_t ratio = (larger + smaller / 2) / smaller;
  NeighbourRule rule{.gap_weight = y_resolution > x_resolution ? ratio : 1,
                     .edge_weight = x_resolution > y_resolution ? ratio : 1,
                     .score_limit = x_resolution};
  // At a resolution of 300 both ways the cells measure 75, and a letter of 20 pixels looks two
  // columns past its own, less far than the score limit would let it.
  if (boxes.size() > kFewBoxes) {
    rule.cell_width = std::max(x_resolution / 4, 1);
    rule.cell_height = std::max(y_resolution / 4, 1);
  }

  BoxGroups groups;
  const std::optional<BoxChainTable> table = BoxChainBuild(boxes, rule);
  if (!table) return groups;
  const float steepest =
      static_cast<float>(y_resolution) / static_cast<float>(x_resolution) * kSteepestLine;
  ChainFitter fitter(boxes, *table, steepest, accept, groups);
  for (size_t i = 0; i < boxes.size(); ++i) {
    CheckAbortEvery(i);
    const int32_t chain = table->entries[i].chain;
    const auto id = static_cast<int32_t>(i);
    if (chain < 0) {
      groups.rest.push_back(id);
      continue;
    }
    const BoxIds& ids = table->chains[static_cast<size_t>(chain)];
    // A chain is dealt with at its leftmost box, wherever that stands in the list. Without this
    // test its boxes would be dealt out once for each member.
    if (ids.front() != id) continue;
    if (ids.size() >= kTooLongChain) {
      fitter.AddToRest(ids);
    } else {
      fitter.Fit(ids, kMostSplits);
    }
  }
  return groups;
}

GroupImages BoxGroupImages(std::span<const CcrObject> components, const BoxGroups& groups,
                           const DrawPlace& place, Bitmap& source, const Bitmap* exclusion) {
  GroupImages images{.fitted = InkOf(components, groups.fitted, place, source),
                     .rest = InkOf(components, groups.rest, place, source)};
  if (exclusion != nullptr) RasterOp(*exclusion, images.rest, RasterOpCode::kAndNot);
  // Ink that both groups reach stays with the fitted one. The exclusion above takes nothing from
  // that group.
  RasterOp(images.fitted, images.rest, RasterOpCode::kAndNot);
  return images;
}

}  // namespace dorvane
