/*
 * Turns the ink of a wide fragment into rows of runs, linked to the runs they touch above and
 * below, and labels them to tell bars, what lies on bars and loose pieces apart.
 * WideFragmentHasBar needs only the shape. WideFragmentAnalyse builds the graph, stops if the
 * fragment should stay whole, then marks contacts and isolated runs and, in tall fragments, weighs
 * the strokes; RunGraphShape can then collect the runs of one label. Place 0 of each row is a
 * placeholder, so a link of 0 means no neighbour. The passes share the labels, so their order
 * counts.
 */
#include "engine/lines/run_graph.h"

#include <algorithm>

#include "engine/fragments/fragment_shape.h"

namespace dorvane {
namespace {

using GraphRow = std::span<GraphRun>;

// Diagonal contact counts: a run that ends in column 4 touches one that starts in column 5.
bool Touches(const ShapeRun& a, const ShapeRun& b) {
  return a.last + 1 >= b.first && b.last + 1 >= a.first;
}

bool Holds(const ShapeRun& outer, const ShapeRun& inner) {
  return outer.first <= inner.first && inner.last <= outer.last;
}

// Both rows are walked once, from left to right.
void LinkRows(GraphRow upper, GraphRow lower) {
  uint32_t below = 1;
  for (uint32_t above = 1; above < upper.size(); ++above) {
    GraphRun& run = upper[above];
    while (below < lower.size() && lower[below].columns.last + 1 < run.columns.first) ++below;
    if (below == lower.size()) return;
    // The lower run lies further right; it stays in place for the next upper run.
    if (!Touches(run.columns, lower[below].columns)) continue;
    run.first_below = run.last_below = below;
    lower[below].last_above = above;
    if (lower[below].first_above == 0) lower[below].first_above = above;
    // Stops on the last lower run that touches, not behind it, since the next upper run may touch
    // that one too.
    while (below + 1 < lower.size() && Touches(run.columns, lower[below + 1].columns)) {
      ++below;
      run.last_below = below;
      lower[below].first_above = lower[below].last_above = above;
    }
  }
}

int32_t RowInk(const RunGraph& graph, int32_t row) {
  int32_t ink = 0;
  for (const GraphRun& run : graph.Row(static_cast<size_t>(row)).subspan(1)) {
    ink += run.columns.Length();
  }
  return ink;
}

// The only row of the topmost bar; -1 without a bar, or when it is thicker than one row.
int32_t ThinFirstBar(const RunGraph& graph) {
  const auto has_bar = [&graph](size_t row) {
    return std::ranges::any_of(graph.Row(row),
                               [](const GraphRun& run) { return run.label == RunLabel::kBar; });
  };
  for (size_t row = 0; row < graph.RowCount(); ++row) {
    if (!has_bar(row)) continue;
    const bool is_thin = row + 1 == graph.RowCount() || !has_bar(row + 1);
    return is_thin ? static_cast<int32_t>(row) : -1;
  }
  return -1;
}

// Letters are no wider on average than a 12th of an inch, even when some of them touch.
bool IsOfLetters(const RunGraph& graph, int32_t row, const BarSizes& sizes) {
  // The placeholder doesn't count.
  const auto runs = static_cast<int32_t>(graph.Row(static_cast<size_t>(row)).size()) - 1;
  return runs > 1 && RowInk(graph, row) <= 2 * sizes.near_rows * runs;
}

// A row of ink that thins out gradually above a single long run is the rounded side of a larger
// shape, not text on a bar.
bool RunGraphKeepWhole(const RunGraph& graph, const BarSizes& sizes) {
  const int32_t bar = ThinFirstBar(graph);
  // Also covers the -1 for no thin bar.
  if (bar <= sizes.near_rows) return false;
  const int32_t most = RowInk(graph, bar);
  // With near_rows 12 this is 3 rows. If the bar has 100 columns of ink and the rows above it 90,
  // 70 and 60, the least is 60, more than half, and the fragment stays whole unless that row looks
  // like letters.
  const int32_t distance = std::max(2, sizes.near_rows / 4);
  int32_t least = most;
  int32_t least_row = bar - 1;
  for (int32_t row = bar - 1; row >= std::max(bar - distance, 0); --row) {
    const int32_t ink = RowInk(graph, row);
    // A sudden drop is no gradual thinning.
    if (ink < most / 4) return false;
    if (ink <= least) {
      least = ink;
      least_row = row;
    }
  }
  if (IsOfLetters(graph, least_row, sizes)) return false;
  if (least > most / 2) return true;
  // The ink has fallen to between a quarter and half of the bar's. Further up, thinning by more
  // than 3 columns confirms a rounded side, while growth by more than a quarter of the bar speaks
  // for something separate above it.
  for (int32_t row = least_row - 1; row >= std::max(least_row - distance, 0); --row) {
    const int32_t ink = RowInk(graph, row);
    if (ink < least - 3) return true;
    if (ink - least > most / 4) return false;
  }
  return true;
}

void MarkContacts(RunGraph& graph) {
  for (size_t row = 0; row < graph.RowCount(); ++row) {
    const auto mark = [&](const GraphRun& bar, size_t other_row, uint32_t first, uint32_t last) {
      // Has to come before the row is used: in the top row, row - 1 wraps around, but there
      // first_above is 0.
      if (first == 0) return;
      for (GraphRun& run : graph.Row(other_row).subspan(first, last - first + 1)) {
        if (run.label != RunLabel::kBar && Holds(bar.columns, run.columns))
          run.label = RunLabel::kOnBar;
      }
    };
    for (const GraphRun& run : graph.Row(row)) {
      if (run.label != RunLabel::kBar) continue;
      mark(run, row - 1, run.first_above, run.last_above);
      mark(run, row + 1, run.first_below, run.last_below);
    }
  }
}

// Looks at each row up to its first run that is not isolated.
void MarkIsolated(RunGraph& graph) {
  const auto has_short = [&graph](size_t row, uint32_t first, uint32_t last) {
    // The test for 0 also guards the rows beyond the graph's top and bottom.
    return first != 0 &&
           std::ranges::any_of(graph.Row(row).subspan(first, last - first + 1),
                               [](const GraphRun& run) { return run.label == RunLabel::kShort; });
  };
  for (size_t row = 0; row < graph.RowCount(); ++row) {
    for (GraphRun& run : graph.Row(row)) {
      if (run.label != RunLabel::kShort) continue;
      if (has_short(row - 1, run.first_above, run.last_above) ||
          has_short(row + 1, run.first_below, run.last_below)) {
        break;
      }
      run.label = RunLabel::kIsolated;
    }
  }
}

// Follows the single links down from a run; visit(run) answers whether to go on.
template <typename Visit>
void WalkDown(RunGraph& graph, size_t row, const GraphRun& start, Visit visit) {
  // The start itself is not visited; callers count or label it themselves.
  for (uint32_t place = start.first_below; place != 0;) {
    GraphRun& run = graph.Row(++row)[place];
    if (run.label != RunLabel::kShort || !visit(run)) return;
    place = run.first_below;
  }
}

// Labels the short runs that have no fork kStroke or kForked, by the length of their chain, but for
// the first of each chain. Returns the length of the longest one.
int32_t RunGraphStrokeChains(RunGraph& graph, int32_t least_length) {
  int32_t longest = 0;
  for (size_t row = 0; row < graph.RowCount(); ++row) {
    for (GraphRun& start : graph.Row(row)) {
      if (start.label != RunLabel::kShort) continue;
      if (start.IsForked()) {
        start.label = RunLabel::kForked;
        continue;
      }
      // Counts the start. With a least length of 6, a chain of 8 rows makes its lower 7 runs
      // kStroke.
      int32_t length = 1;
      WalkDown(graph, row, start, [&length](GraphRun& run) {
        if (run.IsForked()) {
          run.label = RunLabel::kForked;
          return false;
        }
        ++length;
        return true;
      });
      longest = std::max(longest, length);
      const RunLabel label = length >= least_length ? RunLabel::kStroke : RunLabel::kForked;
      // Ends where the first walk did, because a fork found there is no longer kShort.
      WalkDown(graph, row, start, [label](GraphRun& run) {
        run.label = label;
        return true;
      });
    }
  }
  return longest;
}

// True when the vertical strokes are mostly too wide for letters: a drawing, a frame, a large
// heading.
bool HasWideStrokes(RunGraph& graph, const BarSizes& sizes) {
  const int32_t least_length = sizes.near_rows / 2;
  const int32_t longest = RunGraphStrokeChains(graph, least_length);
  int balance = 0;
  for (GraphRun& run : graph.runs) {
    // Each run of a stroke has a vote, so long strokes weigh more than short ones.
    if (run.label == RunLabel::kStroke) balance += run.Reach() < sizes.near_rows ? 1 : -1;
    if (run.label == RunLabel::kStroke || run.label == RunLabel::kForked) {
      // The stroke labels are only for this count; callers find the short runs as they were.
      run.label = RunLabel::kShort;
    }
  }
  // Without strokes the balance is 0 too, hence the test of the length. A tie counts as wide.
  return longest >= least_length && balance <= 0;
}

}  // namespace

bool WideFragmentHasBar(Fragment& fragment, const BarSizes& sizes) {
  const FragmentBox& box = fragment.box;
  const RunShape& shape = FragmentGetShape(fragment);
  if (shape.IsEmpty()) return false;
  // So low a fragment passes without a look at its runs.
  if (box.Height() <= sizes.near_rows) return true;
  // Three quarters of the width, rounded up: 101 gives 76.
  const int32_t least_width = box.Width() - box.Width() / 4;

  // Long runs of neighbouring rows count together: a bar may be skewed.
  int32_t left = kMaxPageSide;
  int32_t right = 0;
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    bool is_bar_row = false;
    for (const ShapeRun& run : shape.Row(y)) {
      if (run.last - run.first <= sizes.bar_run) continue;
      is_bar_row = true;
      left = std::min(left, run.first);
      right = std::max(right, run.last);
    }
    if (is_bar_row) continue;
    // A row without a long run ends the band. Runs from 0 to 250 and from 200 to 390 in
    // neighbouring rows span 390, enough for a width of 400.
    if (right - left >= least_width) return true;
    // Start values that make the span negative, so that no band is never wide enough.
    left = kMaxPageSide;
    right = 0;
  }
  return right - left >= least_width;
}

void RunGraphBuild(Fragment& fragment, const BarSizes& sizes, RunGraph& graph) {
  const RunShape& shape = FragmentGetShape(fragment);
  graph.top = shape.box.top;
  graph.runs.clear();
  // Room for the runs and one placeholder in each row.
  graph.runs.reserve(shape.runs.size() + static_cast<size_t>(shape.box.Height()));
  graph.rows.assign(1, 0);
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    graph.runs.emplace_back();
    for (const ShapeRun& run : shape.Row(y)) {
      const bool is_first = graph.runs.size() == graph.rows.back() + 1;
      // Bridges a gap of one column: after a run that ends at 10, one from 12 is joined, one from
      // 13 is not.
      if (!is_first && run.first - graph.runs.back().columns.last <= 2) {
        graph.runs.back().columns.last = run.last;
      } else {
        graph.runs.push_back({.columns = run});
      }
      GraphRun& last = graph.runs.back();
      // Set again after each join, since joined pieces may only together be long enough for a bar.
      last.label = last.Reach() > sizes.bar_run ? RunLabel::kBar : RunLabel::kShort;
    }
    graph.rows.push_back(graph.runs.size());
  }
  // The top row keeps its links above at 0 and the bottom row those below, which the marking
  // passes rely on.
  for (size_t row = 1; row < graph.RowCount(); ++row) LinkRows(graph.Row(row - 1), graph.Row(row));
}

bool WideFragmentAnalyse(Fragment& fragment, const BarSizes& sizes, RunGraph& graph) {
  RunGraphBuild(fragment, sizes, graph);
  // On this way out the graph has only the labels from building.
  if (RunGraphKeepWhole(graph, sizes)) return false;
  MarkContacts(graph);
  // Comes after the contacts: runs that are now kOnBar no longer count as short neighbours.
  MarkIsolated(graph);
  const FragmentBox& box = fragment.box;
  const bool is_tall = box.Height() > 3 * sizes.near_rows && box.Width() <= 8 * box.Height();
  return !is_tall || !HasWideStrokes(graph, sizes);
}

RunShape RunGraphShape(const RunGraph& graph, RunLabel label) {
  RunShape shape;
  for (size_t row = 0; row < graph.RowCount(); ++row) {
    for (const GraphRun& run : graph.Row(row)) {
      if (run.label == label) {
        // Graph rows count from the top of the shape. Gaps bridged in building are filled in the
        // result.
        RunShapeAppend(shape, graph.top + static_cast<int32_t>(row), run.columns);
      }
    }
  }
  return shape;
}

}  // namespace dorvane
