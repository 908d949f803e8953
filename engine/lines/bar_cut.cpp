#include "engine/lines/bar_cut.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/fragments/fragment_shape.h"
#include "engine/lines/ink_extents.h"

namespace dorvane {
namespace {

// The rows that a bar takes in each of its columns, in pixels of the fragment's bitmap.
struct BarRows {
  int32_t ColumnAt(size_t i) const { return first_column + static_cast<int32_t>(i); }
  bool Reaches(int32_t x) const { return first_column <= x && x < ColumnAt(columns.size()); }

  int32_t first_column;
  EngineVector<InkExtent> columns;
  std::optional<int32_t> feet = {};  // the level row on which the letters of the bar's line stand
};

class BarCut {
 public:
  BarCut(Fragment& fragment, const FragmentVector& bars, const LetterFeet& feet)
      : feet_(feet),
        left_(fragment.box.left),
        top_(fragment.box.top),
        text_(FragmentToBitmap(fragment)),
        bar_ink_(BitmapForBox(fragment.box)) {
    const FragmentBox& box = fragment.box;
    int64_t ink = 0, width = 0;
    for (const SmartFragmentPointer& bar : bars) {
      FragmentDrawInto(*bar, bar_ink_, {.x0 = box.left, .y0 = box.top});
      BarRows& rows = bars_.emplace_back(RowsOf(*bar, box));
      rows.feet = feet.LevelRowBeside(bar->box);
      BarRows whole = WholeBar(rows);
      if (!IsAskew(whole)) {
        ink += bar->pixel_count;
        width += bar->box.Width();
        continue;
      }
      whole.feet = rows.feet;
      rows = std::move(whole);
      SmoothSteps(rows);
      for (size_t i = 0; i < rows.columns.size(); ++i) {
        FillColumn(bar_ink_, rows.ColumnAt(i), rows.columns[i]);
        ink += HeightOf(rows.columns[i]);
      }
      width += static_cast<int64_t>(rows.columns.size());
    }
    for (BarRows& bar : bars_) ink += TakeBrokenEdges(bar);
    thickness_ = static_cast<int32_t>(ink / std::max<int64_t>(width, 1));
    RasterOp(bar_ink_, text_, RasterOpCode::kAndNot);
  }

  Bitmap Text() {
    const bool is_rough = IsRough();
    for (BarRows& bar : bars_) {
      for (const int32_t direction : {-1, 1}) TakeSteps(bar, direction);
    }
    RasterOp(bar_ink_, text_, RasterOpCode::kAndNot);
    if (is_rough) TakeFringeOff();
    for (const BarRows& bar : bars_) {
      RestoreFeet(bar);
      ContinueFeet(bar);
    }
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

  static int32_t HeightOf(const InkExtent& rows) { return rows.last - rows.first + 1; }

  InkExtent InkAround(int32_t x, InkExtent rows) const {
    while (HasText(x, rows.first - 1)) --rows.first;
    while (HasText(x, rows.last + 1)) ++rows.last;
    return rows;
  }

  // The long runs of a bar that lies askew are only the middle of it, since none of its rows is as
  // long as the bar. Where no letter touches it, it shows alone: from there it is followed to both
  // ends.
  BarRows WholeBar(const BarRows& middle) const {
    EngineVector<InkExtent> ink;
    for (size_t i = 0; i < middle.columns.size(); ++i) {
      ink.push_back(InkAround(middle.ColumnAt(i), middle.columns[i]));
    }
    EngineVector<InkExtent> by_height = ink;
    const auto alone = by_height.begin() + static_cast<ptrdiff_t>(by_height.size() / 4);
    std::ranges::nth_element(by_height, alone, {}, HeightOf);
    const auto start = std::ranges::find(ink, *alone) - ink.begin();

    const int32_t column = middle.ColumnAt(static_cast<size_t>(start));
    BarRows bar{column, FollowBar(middle, column, *alone, -1)};
    bar.first_column -= static_cast<int32_t>(bar.columns.size());
    std::ranges::reverse(bar.columns);
    bar.columns.push_back(*alone);
    const EngineVector<InkExtent> right = FollowBar(middle, column, *alone, 1);
    bar.columns.insert(bar.columns.end(), right.begin(), right.end());
    return bar;
  }

  // Its last quarter lies at least a row higher or lower than its first. Bold letters that
  // touch make bars too, but thicker or steeper ones.
  static bool IsAskew(const BarRows& bar) {
    constexpr size_t kFlatness = 15;
    constexpr size_t kLeastColumnsPerHalfRow = 20;
    const size_t length = bar.columns.size(), quarter = length / 4;
    if (length < kFlatness * static_cast<size_t>(HeightOf(bar.columns[length / 2]))) return false;
    int64_t sum = 0;
    for (size_t i = 0; i < quarter; ++i) {
      const InkExtent& left = bar.columns[i];
      const InkExtent& right = bar.columns[length - 1 - i];
      sum += right.first + right.last - left.first - left.last;
    }
    const size_t half_rows = static_cast<size_t>(std::abs(sum)) / std::max<size_t>(quarter, 1);
    return half_rows >= 2 && half_rows * kLeastColumnsPerHalfRow <= length;
  }

  // The rows of the bar in the columns beside one where it shows alone.
  EngineVector<InkExtent> FollowBar(const BarRows& middle, int32_t x, InkExtent rows,
                                    int32_t direction) const {
    const int32_t height = HeightOf(rows);
    EngineVector<InkExtent> found;
    for (x += direction; x >= 0 && x < text_.width(); x += direction) {
      const int32_t row = (rows.first + rows.last) / 2;
      if (HasText(x, row)) {
        const InkExtent ink = InkAround(x, {row, row});
        if (HeightOf(ink) <= height) rows = ink;
      } else if (!middle.Reaches(x)) {
        break;
      }
      found.push_back(rows);
    }
    return found;
  }

  // Where a bar that lies askew steps to its next row, it has ink in both for half a step. What
  // goes on above is the foot of a letter.
  void SmoothSteps(BarRows& bar) const {
    const EngineVector<InkExtent> steps = bar.columns;
    const auto rise = static_cast<size_t>(std::abs(steps.front().first - steps.back().first));
    const size_t half_step = steps.size() / (rise + 1) / 2;
    for (size_t i = 0; i < steps.size(); ++i) {
      for (const size_t near :
           {i - std::min(i, half_step), std::min(i + half_step, steps.size() - 1)}) {
        const int32_t x = bar.ColumnAt(i), upper = steps[near].first, lower = steps[near].last;
        if (HasText(x, upper) && !HasText(x, upper - 1)) bar.columns[i].Add(upper, upper);
        if (HasText(x, lower)) bar.columns[i].Add(lower, lower);
      }
    }
  }

  // The edges of a bar that lay askew are broken. A row beside it that holds more ink than letters
  // would, or two such rows that fill each other's gaps, belong to it. Returns how much ink that
  // is.
  int64_t TakeBrokenEdges(BarRows& bar) {
    enum Edge { kAbove = 1, kBelow = 2, kBoth = 3 };
    EngineVector<int> edges(bar.columns.size());
    std::array<int64_t, 4> columns{};  // by what touches the bar there
    for (size_t i = 0; i < edges.size(); ++i) {
      const int32_t x = bar.ColumnAt(i);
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
      const int32_t x = bar.ColumnAt(i);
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

  // A row beside the bar, above it or below.
  static int32_t RowBeside(const InkExtent& bar, int32_t direction, int32_t distance) {
    return direction < 0 ? bar.first - distance : bar.last + distance;
  }

  // A typewriter makes an underline stroke by stroke, some of them higher or lower. Where they join
  // the others, such a step is longer than the foot of a letter, and stems hardly stand on it.
  void TakeSteps(BarRows& bar, int32_t direction) {
    const auto has_ink = [&](size_t i, int32_t distance) {
      return HasText(bar.ColumnAt(i), RowBeside(bar.columns[i], direction, distance));
    };
    const auto least_length = static_cast<size_t>(6 * std::max(thickness_, 2));
    for (size_t first = 0, end = 0; first < bar.columns.size(); first = end + 1) {
      end = first;
      while (end < bar.columns.size() && has_ink(end, 1)) ++end;
      if (end - first < least_length) continue;
      const auto ends_after = [&](int32_t rows) {
        size_t stems = 0;
        for (size_t i = first; i < end; ++i) stems += has_ink(i, rows + 1);
        return (rows == 1 ? 2 : 8) * stems < end - first;
      };
      int32_t rows = 1;
      while (rows <= thickness_ + 1 && !ends_after(rows)) ++rows;
      if (rows > thickness_ + 1) continue;
      for (size_t i = first; i < end; ++i) Extend(bar, i, direction, rows);
    }
  }

  // Adds the ink that goes on beside a column of the bar, up to so many rows.
  void Extend(BarRows& bar, size_t i, int32_t direction, int32_t rows) {
    const int32_t x = bar.ColumnAt(i);
    for (; rows > 0; --rows) {
      const int32_t row = RowBeside(bar.columns[i], direction, 1);
      if (!HasText(x, row)) return;
      SetPixel(bar_ink_, x, row);
      bar.columns[i].Add(row, row);
    }
  }

  static void SetPixel(Bitmap& bitmap, int32_t x, int32_t y) {
    bitmap.Row(y)[x >> 3] |= static_cast<uint8_t>(0x80 >> (x & 7));
  }

  static void FillColumn(Bitmap& bitmap, int32_t x, const InkExtent& rows) {
    for (int32_t y = rows.first; y <= rows.last; ++y) SetPixel(bitmap, x, y);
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
      const int32_t x = bar.ColumnAt(i);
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

  // How many columns of a bar are a row higher without a letter that stands there. On a screen, it
  // bulges beside letters that stand close above it.
  size_t ColumnsInBulges(const BarRows& bar) const {
    size_t in_bulges = 0, first = 0;
    bool has_letter = false;
    for (size_t i = 0; i <= bar.columns.size(); ++i) {
      const int32_t x = bar.ColumnAt(i);
      if (i < bar.columns.size() && HasText(x, bar.columns[i].first - 1)) {
        has_letter |= HasText(x, bar.columns[i].first - 2);
        continue;
      }
      if (!has_letter) in_bulges += i - first;
      has_letter = false;
      first = i + 1;
    }
    return in_bulges;
  }

  // Where nothing stands on a printed bar, its lower edge is straight. That of a worn one strays.
  bool IsRough() const {
    constexpr size_t kLeastColumnsAStray = 50;
    constexpr size_t kFewInBulges = 8;  // up to one column in so many
    size_t strays = 0, in_bulges = 0, columns = 0;
    for (const BarRows& bar : bars_) {
      columns += bar.columns.size();
      in_bulges += ColumnsInBulges(bar);
      ForEachStretchBelow(bar, [&](size_t, size_t, bool is_foot) { strays += !is_foot; });
    }
    return strays * kLeastColumnsAStray > columns || in_bulges * kFewInBulges > columns;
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
        FillColumn(text_, bar.ColumnAt(i), bar.columns[i]);
      }
    });
  }

  // Ink a few rows above a bar; 1 is the row that touches it.
  bool HasInkAbove(const BarRows& bar, size_t i, int32_t rows) const {
    return HasText(bar.ColumnAt(i), bar.columns[i].first - rows);
  }

  // The gap between two strokes above a bar closes at the foot when it's the inside of an a or an
  // o: there is ink over it, and the strokes come closer.
  bool ClosesAtFoot(const BarRows& bar, size_t first, size_t end) const {
    constexpr int32_t kAbove = 3;
    const size_t count = bar.columns.size(), middle = (first + end) / 2;
    if (first == 0 || end == count || end - first > static_cast<size_t>(2 * thickness_ + 1)) {
      return false;
    }
    size_t left = first, right = end;
    while (left > 0 && !HasInkAbove(bar, left - 1, kAbove)) --left;
    while (right < count && !HasInkAbove(bar, right, kAbove)) ++right;
    if (right - left < end - first + 2) return false;
    int32_t rows = kAbove;
    while (rows <= bar.columns[middle].first && !HasInkAbove(bar, middle, rows)) ++rows;
    return rows <= bar.columns[middle].first;
  }

  // The columns of a bar in which letters go on below its upper edge.
  EngineVector<uint8_t> CoveredFeet(const BarRows& bar) const {
    const size_t count = bar.columns.size();
    EngineVector<uint8_t> feet(count);
    for (size_t i = 0; i < count;) {
      if (HasInkAbove(bar, i, 1)) {
        feet[i++] = true;
        continue;
      }
      const size_t first = i;
      while (i < count && !HasInkAbove(bar, i, 1)) ++i;
      if (ClosesAtFoot(bar, first, i)) std::fill(&feet[first], &feet[i - 1] + 1, true);
    }
    return feet;
  }

  // A bar that covers the feet of letters altogether hides how they end.
  void ContinueFeet(const BarRows& bar) {
    if (!bar.feet) return;
    const EngineVector<uint8_t> feet = CoveredFeet(bar);
    for (size_t i = 0; i < feet.size(); ++i) {
      const int32_t x = bar.ColumnAt(i);
      const int32_t foot = feet_.RowAt(*bar.feet, x + left_) - top_;
      const InkExtent& rows = bar.columns[i];
      if (feet[i]) FillColumn(text_, x, {rows.first, std::min(rows.last, foot)});
    }
  }

  // Where there is text right above and below a bar, the ink between the two belonged to a letter.
  void RestoreStrokes() {
    Bitmap strokes = BitmapCloneBlank(text_);
    MorphCloseVLine(text_, strokes, thickness_ + 2);
    RasterOp(bar_ink_, strokes, RasterOpCode::kAnd);
    RasterOp(strokes, text_, RasterOpCode::kOr);
  }

  const LetterFeet& feet_;
  const int32_t left_, top_;  // of the fragment
  Bitmap text_;
  Bitmap bar_ink_;
  EngineVector<BarRows> bars_;
  int32_t thickness_ = 0;
};

RuleSegment SegmentOf(const Fragment& bar, const LineBuilder& builder) {
  const FragmentBox& box = bar.box;
  const int32_t width = box.Width();
  const int32_t row = (box.top + box.bottom + 1) / 2;
  const int32_t level = row + builder.course.At(box.MiddleX());
  return {.x0 = box.left,
          .y0 = level - builder.course.At(box.left),
          .x1 = box.right,
          .y1 = level - builder.course.At(box.right),
          .thickness = (static_cast<int32_t>(bar.pixel_count) + width / 2) / width,
          .zone_id = static_cast<uint16_t>(builder.zone_id)};
}

}  // namespace

Bitmap CutBarsOut(Fragment& fragment, const FragmentVector& bars, const LetterFeet& feet) {
  return BarCut(fragment, bars, feet).Text();
}

FragmentVector TextWithoutBars(Fragment& fragment, const FragmentVector& bars,
                               const LetterFeet& feet, const RegionQuery& owner,
                               int32_t least_width) {
  const Bitmap image = CutBarsOut(fragment, bars, feet);
  const SpanAllocator allocator{.image = image, .left = fragment.box.left, .top = fragment.box.top};
  const RegionQuery query{
      .allocator = &allocator, .connectivity = IpConnectivity::kEight, .owner = &owner};
  return RegionQueryExtract(query, FragmentShapes::kAtOnce, [&](Fragment& piece) {
    if (piece.box.Width() < least_width) return ExtractAnswer::kDrop;
    piece.type = FragmentType::kRebuiltPiece;
    piece.is_component = false;
    piece.row_offset = fragment.row_offset;
    return ExtractAnswer::kKeep;
  });
}

void NoteAsRule(const Fragment& bar, LineBuilder& builder) {
  builder.rule_segments.push_back(SegmentOf(bar, builder));
}

void ForgetAsRule(const Fragment& bar, LineBuilder& builder) {
  const RuleSegment own = SegmentOf(bar, builder);
  std::erase_if(builder.rule_segments, [&own](const RuleSegment& segment) {
    return segment.x0 == own.x0 && segment.y0 == own.y0;
  });
}

}  // namespace dorvane
