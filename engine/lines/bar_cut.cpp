#include "engine/lines/bar_cut.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/lines/ink_extents.h"

namespace dorvane {
namespace {

// The rows that a bar takes in each of its columns, in pixels of the fragment's bitmap.
struct BarRows {
  int32_t first_column;
  EngineVector<InkExtent> columns;
};

class BarCut {
 public:
  BarCut(Fragment& fragment, const FragmentVector& bars)
      : text_(FragmentToBitmap(fragment)), bar_ink_(BitmapForBox(fragment.box)) {
    const FragmentBox& box = fragment.box;
    int64_t ink = 0, width = 0;
    for (const SmartFragmentPointer& bar : bars) {
      FragmentDrawInto(*bar, bar_ink_, {.x0 = box.left, .y0 = box.top});
      bars_.push_back(RowsOf(*bar, box));
      ink += bar->pixel_count;
      width += bar->box.Width();
    }
    for (BarRows& bar : bars_) ink += TakeBrokenEdges(bar);
    thickness_ = static_cast<int32_t>(ink / std::max<int64_t>(width, 1));
    RasterOp(bar_ink_, text_, RasterOpCode::kAndNot);
  }

  Bitmap Text() {
    if (IsRough()) TakeFringeOff();
    for (const BarRows& bar : bars_) RestoreFeet(bar);
    RestoreStrokes();
    return std::move(text_);
  }

 private:
  static BarRows RowsOf(Fragment& bar, const FragmentBox& box) {
    BarRows rows{bar.box.left - box.left, {}};
    rows.columns.resize(static_cast<size_t>(bar.box.Width()));
    const RunShape& shape = FragmentGetShape(bar);
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      for (const ShapeRun& run : shape.Row(y)) {
        for (int32_t x = run.first; x <= run.last; ++x) {
          rows.columns[static_cast<size_t>(x - bar.box.left)].Add(y - box.top, y - box.top);
        }
      }
    }
    return rows;
  }

  // The edges of a bar that lay askew are broken. A row beside it that holds more ink than letters
  // would, or two such rows that fill each other's gaps, belong to it. Returns how much ink that
  // is.
  int64_t TakeBrokenEdges(BarRows& bar) {
    enum Edge { kAbove = 1, kBelow = 2, kBoth = 3 };
    EngineVector<int> edges(bar.columns.size());
    std::array<int64_t, 4> columns{};  // by what touches the bar there
    for (size_t i = 0; i < edges.size(); ++i) {
      const int32_t x = bar.first_column + static_cast<int32_t>(i);
      const InkExtent& rows = bar.columns[i];
      edges[i] =
          (HasText(x, rows.first - 1) ? kAbove : 0) | (HasText(x, rows.last + 1) ? kBelow : 0);
      ++columns[static_cast<size_t>(edges[i])];
    }
    const auto width = static_cast<int64_t>(edges.size());
    int taken = 0;
    if (4 * (columns[kAbove] + columns[kBoth]) >= 3 * width) taken |= kAbove;
    if (4 * (columns[kBelow] + columns[kBoth]) >= 3 * width) taken |= kBelow;
    if (taken == 0 && 8 * columns[0] <= width) taken = kBoth;
    int64_t ink = 0;
    for (size_t i = 0; i < edges.size(); ++i) {
      const int32_t x = bar.first_column + static_cast<int32_t>(i);
      InkExtent& rows = bar.columns[i];
      for (const auto& [edge, row] : {std::pair{kAbove, rows.first - 1}, {kBelow, rows.last + 1}}) {
        if ((edges[i] & taken & edge) == 0) continue;
        SetPixel(bar_ink_, x, row);
        rows.Add(row, row);
        ++ink;
      }
    }
    return ink;
  }

  static void SetPixel(Bitmap& bitmap, int32_t x, int32_t y) {
    bitmap.Row(y)[x >> 3] |= static_cast<uint8_t>(0x80 >> (x & 7));
  }

  bool HasText(int32_t x, int32_t y) const {
    return y >= 0 && y < text_.height() && BitmapGetPixel(text_, x, y);
  }

  // Of the text below a bar, up to one more than the bar is thick.
  int32_t DepthBelow(int32_t x, const InkExtent& bar) const {
    int32_t depth = 0;
    while (depth <= thickness_ && HasText(x, bar.last + 1 + depth)) ++depth;
    return depth;
  }

  // Calls visit(first, end, is_foot) for each stretch of the bar's columns with a little text below
  // it. The foot of a letter is wider than the bar is thick, and the letter stands above it. What
  // is lower than half the bar are the teeth of one that lay askew.
  template <typename Visit>
  void ForEachStretchBelow(const BarRows& bar, Visit visit) const {
    bool has_letter = false;
    int32_t deepest = 0;
    size_t first = 0;
    for (size_t i = 0; i <= bar.columns.size(); ++i) {
      const int32_t x = bar.first_column + static_cast<int32_t>(i);
      const int32_t depth = i < bar.columns.size() ? DepthBelow(x, bar.columns[i]) : 0;
      if (depth > 0 && depth <= thickness_) {
        has_letter |= HasText(x, bar.columns[i].first - 1);
        deepest = std::max(deepest, depth);
        continue;
      }
      const bool is_wide = i - first > static_cast<size_t>(thickness_);
      if (first < i) visit(first, i, has_letter && is_wide && 2 * deepest > thickness_);
      has_letter = false;
      deepest = 0;
      first = i + 1;
    }
  }

  // Where nothing stands on a printed bar, its lower edge is straight. That of a worn one strays.
  bool IsRough() const {
    constexpr size_t kLeastColumnsAStray = 50;
    size_t strays = 0, columns = 0;
    for (const BarRows& bar : bars_) {
      columns += bar.columns.size();
      ForEachStretchBelow(bar, [&](size_t, size_t, bool is_foot) { strays += !is_foot; });
    }
    return strays * kLeastColumnsAStray > columns;
  }

  // What is a single pixel high beside a bar belongs to the bar. It would join the letters.
  void TakeFringeOff() {
    Bitmap higher = BitmapCloneBlank(text_);
    MorphOpenVLine(text_, higher, 2);
    Bitmap fringe = BitmapCloneBlank(text_);
    MorphDilateVLine(bar_ink_, fringe, 3);
    RasterOp(text_, fringe, RasterOpCode::kAnd);
    RasterOp(higher, fringe, RasterOpCode::kAndNot);
    RasterOp(fringe, text_, RasterOpCode::kAndNot);
  }

  // A bar that covers the feet of letters may leave their lowest rows visible below it.
  void RestoreFeet(const BarRows& bar) {
    ForEachStretchBelow(bar, [&](size_t first, size_t end, bool is_foot) {
      for (size_t i = first; is_foot && i < end; ++i) {
        const int32_t x = bar.first_column + static_cast<int32_t>(i);
        for (int32_t y = bar.columns[i].first; y <= bar.columns[i].last; ++y) SetPixel(text_, x, y);
      }
    });
  }

  // Where there is text right above and below a bar, the ink between the two belonged to a letter.
  void RestoreStrokes() {
    Bitmap strokes = BitmapCloneBlank(text_);
    MorphCloseVLine(text_, strokes, thickness_ + 2);
    RasterOp(bar_ink_, strokes, RasterOpCode::kAnd);
    RasterOp(strokes, text_, RasterOpCode::kOr);
  }

  Bitmap text_;
  Bitmap bar_ink_;
  EngineVector<BarRows> bars_;
  int32_t thickness_ = 0;
};

}  // namespace

Bitmap CutBarsOut(Fragment& fragment, const FragmentVector& bars) {
  return BarCut(fragment, bars).Text();
}

}  // namespace dorvane
