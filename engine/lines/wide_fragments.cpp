// Text and the bars that touch it: rules, long underlines, the edges of tables and boxes. A bar
// joins a whole phrase into one fragment, which lines can't be made from. Shorter underlines wait
// until there are lines (line_underlines.cpp).
#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/lines/bar_cut.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/line_passes.h"
#include "engine/lines/run_graph.h"

namespace dorvane {
namespace {

constexpr int32_t kLeastPieceWidth = 3;

// Where the underscores of a blank touch, or a rule takes a step, it is a pixel thicker. Letters
// stand above it.
bool IsUnevenness(const Fragment& piece, const Fragment& bar) {
  const auto thickness = static_cast<int32_t>(bar.pixel_count) / bar.box.Width();
  return piece.box.Height() <= thickness + 2 && piece.box.top >= bar.box.top - 1 &&
         piece.box.bottom <= bar.box.bottom + 1;
}

// False when the fragment is to stay whole. Where the serifs of a word touch, they look like the
// underline of a short one; only its line can tell. A clean bar that stands alone is a blank to be
// filled in, or a dash that its line takes back.
bool SplitWideFragment(LineBuilder& builder, Fragment& fragment, const LetterFeet& feet,
                       const BarSizes& sizes, RunGraph& graph) {
  const int64_t area = int64_t{fragment.box.Width()} * fragment.box.Height();
  const bool is_bar =
      16 * fragment.box.Height() <= sizes.bar_run && 4 * fragment.pixel_count > 3 * area;
  const int32_t least_width =
      is_bar ? sizes.bar_run : std::max(sizes.bar_run, builder.params.x_resolution * 2 / 5);
  if (fragment.box.Width() < least_width || !WideFragmentHasBar(fragment, sizes) ||
      !WideFragmentAnalyse(fragment, sizes, graph)) {
    return false;
  }
  FragmentVector bars = RunListExtract(RunGraphShape(graph, RunLabel::kBar), builder.query);
  if (bars.empty()) return false;
  FragmentVector text = TextWithoutBars(fragment, bars, feet, builder.query, kLeastPieceWidth);
  std::erase_if(text, [&bars](const SmartFragmentPointer& piece) {
    return std::ranges::any_of(bars,
                               [&piece](const auto& bar) { return IsUnevenness(*piece, *bar); });
  });
  std::ranges::move(text, std::back_inserter(builder.working));
  for (const SmartFragmentPointer& bar : bars) NoteAsRule(*bar, builder);
  std::ranges::move(bars, std::back_inserter(builder.rules));
  return true;
}

// A frame, or the grid of a table: little ink, in few strokes, that reaches around text. Where the
// page lies straight its rules are no part of the zone; those that are askew have to be told by
// this. A hairline breaks, so that its pieces reach around a cell or two.
bool IsFrame(const Fragment& fragment, const FragmentList& others, const LineBuildParams& params) {
  constexpr int64_t kSparse = 10, kHairline = 25;
  constexpr int kStrokesPerInch = 5;  // across; lines of text that run together have more
  const FragmentBox& box = fragment.box;
  const int64_t area = int64_t{box.Width()} * box.Height();
  const bool is_hairline = kHairline * fragment.pixel_count <= area;
  const int32_t least_width = is_hairline ? params.x_resolution / 4 : params.x_resolution;
  const int fewest_inside = is_hairline ? 2 : 5;
  if (box.Width() < least_width || box.Height() < params.y_resolution / 4 ||
      kSparse * fragment.pixel_count > area ||
      int64_t{fragment.run_count} * params.x_resolution > kStrokesPerInch * area) {
    return false;
  }
  int inside = 0;
  for (const SmartFragmentPointer& other : others) {
    const FragmentBox& part = other->box;
    inside += box.left < part.left && part.right < box.right && box.top < part.top &&
              part.bottom < box.bottom && part.Height() >= params.min_text_height;
    if (inside >= fewest_inside) return true;
  }
  return false;
}

// A blank to be filled in may reach beyond the letters of its zone, which ends there. What the zone
// has of it looks like a dash.
bool IsCutBlank(const Fragment& fragment, const RegionQuery& zone, int32_t min_text_height) {
  const FragmentBox& box = fragment.box;
  const int64_t area = int64_t{box.Width()} * box.Height();
  if (zone.inverted || 2 * box.Height() > min_text_height || 2 * box.Width() < 3 * box.Height() ||
      4 * fragment.pixel_count <= 3 * area) {
    return false;
  }
  const Bitmap& page = zone.allocator->image;
  const int32_t behind = box.right + 1 - zone.allocator->left;
  return behind < page.width() && BitmapGetPixel(page, behind, box.MiddleY() - zone.allocator->top);
}

void TakeFramesOut(LineBuilder& builder) {
  for (auto next = builder.working.begin(); next != builder.working.end();) {
    const auto fragment = next++;
    if (!IsFrame(**fragment, builder.working, builder.params)) continue;
    builder.rules.splice(builder.rules.end(), builder.working, fragment);
  }
}

}  // namespace

void WideFragmentPass(LineBuilder& builder) {
  const BarSizes sizes = BarSizesFor(builder.params.y_resolution);
  const LetterFeet feet(builder, builder.source);
  RunGraph graph;
  for (SmartFragmentPointer& place : builder.source) {
    SmartFragmentPointer fragment = std::move(place);
    if (SplitWideFragment(builder, *fragment, feet, sizes, graph)) continue;
    if (IsCutBlank(*fragment, builder.query, builder.params.min_text_height)) {
      NoteAsRule(*fragment, builder);
      builder.rules.push_back(std::move(fragment));
    } else {
      builder.working.push_back(std::move(fragment));
    }
  }
  builder.source.clear();
  TakeFramesOut(builder);
}

}  // namespace dorvane
