// A RunGraph holds the runs of one wide fragment, each linked to the runs that touch it in the rows
// above and below, and says which of them are a bar and which are text that the bar runs through:
// an underline, a rule of a table, the edge of a box.
//
//   RunGraph graph;
//   if (WideFragmentHasBar(fragment, sizes) && WideFragmentAnalyse(fragment, sizes, graph)) {
//     RunShape bars = RunGraphShape(graph, RunLabel::kBar);
//   }
#ifndef DORVANE_ENGINE_LINES_RUN_GRAPH_H_
#define DORVANE_ENGINE_LINES_RUN_GRAPH_H_

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/bitmap/run_shape.h"
#include "engine/fragments/fragment.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// What makes a run a bar, and how near to it is near.
struct BarSizes {
  int32_t near_rows = 0;  // a 25th of an inch
  int32_t bar_run = 0;    // runs longer than this plus one are bars
};

constexpr BarSizes BarSizesFor(int32_t y_resolution) {
  return {.near_rows = y_resolution / 25, .bar_run = 8 * (y_resolution / 25)};
}

enum class RunLabel : uint8_t {
  kNone,
  kShort,  // text, as far as one can tell
  kBar,
  kOnBar,     // right above or below one
  kIsolated,  // no short run above or below it
  kForked,    // with several runs above or below it, or in a short vertical chain
  kStroke,    // in a long vertical chain
};

struct GraphRun {
  ShapeRun columns = {0, 0};

  // Places in the neighbouring rows; 0 when no run touches this one.
  uint32_t first_above = 0, last_above = 0;
  uint32_t first_below = 0, last_below = 0;
  RunLabel label = RunLabel::kNone;

  int32_t Reach() const { return columns.last - columns.first; }
  bool IsForked() const { return first_above != last_above || first_below != last_below; }
};

struct RunGraph {
  int32_t top = 0;              // the page's row of row 0
  EngineVector<GraphRun> runs;  // every row begins with an unused one, so that no run has place 0
  EngineVector<size_t> rows;    // runs[rows[i]] begins row i; the last entry ends them

  size_t RowCount() const { return rows.size() - 1; }

  // The run at place i of the span is the one that neighbours call i; place 0 is unused.
  std::span<GraphRun> Row(size_t i) { return {&runs[rows[i]], rows[i + 1] - rows[i]}; }
  std::span<const GraphRun> Row(size_t i) const { return {&runs[rows[i]], rows[i + 1] - rows[i]}; }
};

// A quick look at the rows of a fragment: false when it can't hold a bar over most of its width.
bool WideFragmentHasBar(Fragment& fragment, const BarSizes& sizes);

// The fragment's runs with their links, labelled kShort or kBar. Gaps of one column are bridged.
void RunGraphBuild(Fragment& fragment, const BarSizes& sizes, RunGraph& graph);

// Builds the graph and tells bars from text. False when the fragment is no text with a bar through
// it and is to stay whole.
bool WideFragmentAnalyse(Fragment& fragment, const BarSizes& sizes, RunGraph& graph);

RunShape RunGraphShape(const RunGraph& graph, RunLabel label);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_RUN_GRAPH_H_
