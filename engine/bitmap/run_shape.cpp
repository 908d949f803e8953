#include "engine/bitmap/run_shape.h"

namespace dorvane {
namespace {

constexpr size_t kMostRunsOfBoxes = 65'535;

// Adds a run to a row that is being built from left to right in runs[row_begin] and behind it.
void AppendJoined(EngineVector<ShapeRun>& runs, size_t row_begin, ShapeRun run) {
  if (runs.size() > row_begin && run.first <= runs.back().last + 1) {
    runs.back().last = std::max(runs.back().last, run.last);
  } else {
    runs.push_back(run);
  }
}

void AppendMergedRow(std::span<const ShapeRun> a, std::span<const ShapeRun> b,
                     EngineVector<ShapeRun>& runs) {
  const size_t row_begin = runs.size();
  auto next_a = a.begin();
  auto next_b = b.begin();
  while (next_a != a.end() && next_b != b.end()) {
    AppendJoined(runs, row_begin, next_a->first <= next_b->first ? *next_a++ : *next_b++);
  }
  for (; next_a != a.end(); ++next_a) AppendJoined(runs, row_begin, *next_a);
  for (; next_b != b.end(); ++next_b) AppendJoined(runs, row_begin, *next_b);
}

// Makes the shape's box include `box`, with empty rows where it has none yet.
void CoverBox(RunShape& shape, const Rect& box) {
  const int32_t above = std::max(0, shape.box.top - box.top);
  const int32_t below = std::max(0, box.bottom - shape.box.bottom);
  shape.rows.insert(shape.rows.begin(), static_cast<size_t>(above), 0);
  shape.rows.insert(shape.rows.end(), static_cast<size_t>(below), shape.rows.back());
  BoxUnion(shape.box, box);
}

// Puts `with` in the place of runs[begin] to runs[end - 1].
void ReplaceRuns(EngineVector<ShapeRun>& runs, size_t begin, size_t end,
                 std::span<const ShapeRun> with) {
  const size_t common = std::min(end - begin, with.size());
  const auto rest = std::copy_n(with.begin(), common, runs.begin() + begin);
  const auto place = runs.erase(rest, runs.begin() + end);
  runs.insert(place, with.begin() + common, with.end());
}

// Goes down the rows with the boxes that cross the current one. Its runs are worked out anew only
// where a box begins or ends.
class BoxSweep {
 public:
  explicit BoxSweep(std::span<const Rect> boxes) : boxes_(boxes.begin(), boxes.end()) {
    assert(RectListIsValid(boxes));
    RectListSort(boxes_);
  }

  // To a row further down. True when it has other runs than the one before.
  bool GoTo(int32_t y) {
    bool changed = std::erase_if(crossing_, [y](const Rect& box) { return box.bottom < y; }) != 0;
    for (; next_ < boxes_.size() && boxes_[next_].top <= y; ++next_) {
      if (boxes_[next_].bottom < y) continue;
      crossing_.push_back(boxes_[next_]);
      changed = true;
    }
    if (!changed) return false;
    runs_.clear();
    for (const Rect& box : crossing_) runs_.push_back({box.left, box.right});
    RunsSortMerge(runs_);
    return true;
  }

  std::span<const ShapeRun> Runs() const { return runs_; }

 private:
  RectList boxes_;
  size_t next_ = 0;  // box that begins
  RectList crossing_;
  EngineVector<ShapeRun> runs_;
};

// Both are sorted and joined, and so is the result.
void RunsDifference(std::span<const ShapeRun> runs, std::span<const ShapeRun> cuts,
                    EngineVector<ShapeRun>& rest) {
  rest.clear();
  auto cut = cuts.begin();
  for (ShapeRun run : runs) {
    while (cut != cuts.end() && cut->last < run.first) ++cut;
    for (auto inner = cut; inner != cuts.end() && inner->first <= run.last; ++inner) {
      if (inner->first > run.first) rest.push_back({run.first, inner->first - 1});
      run.first = inner->last + 1;
    }
    if (run.first <= run.last) rest.push_back(run);
  }
}

// The gaps between the runs of a shape's rows. Those that touch are one area of white.
class Gaps {
 public:
  explicit Gaps(const RunShape& shape) {
    gaps_.reserve(shape.runs.size() + 1);
    gaps_.push_back({});  // stands for the white around the shape
    size_t above = 1;     // the first gap of the row above that may touch the next one
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      const size_t row = gaps_.size();
      const std::span<const ShapeRun> ink = shape.Row(y);
      for (size_t right = 1; right < ink.size(); ++right) {
        const ShapeRun run = {ink[right - 1].last + 1, ink[right].first - 1};
        const size_t own = gaps_.size();
        gaps_.push_back({run, own, y, y});
        if (LeadsOut(run, shape.Row(y - 1)) || LeadsOut(run, shape.Row(y + 1))) Join(0, own);
        while (above < row && gaps_[above].run.last + 1 < run.first) ++above;
        for (size_t i = above; i < row && gaps_[i].run.first <= run.last + 1; ++i) Join(i, own);
      }
      above = row;
    }
  }

  int CountHoles(int32_t least_height) const {
    int holes = 0;
    for (size_t i = 1; i < gaps_.size(); ++i) {
      holes += gaps_[i].area == i && gaps_[i].bottom - gaps_[i].row + 1 >= least_height;
    }
    return holes;
  }

 private:
  struct Gap {
    ShapeRun run;
    size_t area;  // its first gap, or one that leads there
    int32_t row;
    int32_t bottom;  // of the area, in its first gap
  };

  // Whether the white of a gap goes on to the outer side of the ink in the next row.
  static bool LeadsOut(ShapeRun gap, std::span<const ShapeRun> ink) {
    return ink.empty() || ink.front().first >= gap.first || ink.back().last <= gap.last;
  }

  size_t AreaOf(size_t gap) {
    while (gaps_[gap].area != gap) gap = gaps_[gap].area = gaps_[gaps_[gap].area].area;
    return gap;
  }
  void Join(size_t a, size_t b) {
    const auto [first, second] = std::minmax({AreaOf(a), AreaOf(b)});
    gaps_[second].area = first;
    gaps_[first].bottom = std::max(gaps_[first].bottom, gaps_[second].bottom);
  }

  EngineVector<Gap> gaps_;
};

}  // namespace

int64_t RunShapeArea(const RunShape& shape) {
  int64_t area = 0;
  for (const ShapeRun& run : shape.runs) area += run.Length();
  return area;
}

int RunShapeHoleCount(const RunShape& shape, int32_t least_height) {
  return Gaps(shape).CountHoles(least_height);
}

// Many small shapes are often added to one large one, so only the rows of `other` are merged; the
// runs behind them are moved as one block.
void RunShapeUnion(RunShape& shape, const RunShape& other) {
  if (other.IsEmpty() || &other == &shape) return;
  if (shape.IsEmpty()) {
    shape = other;
    return;
  }
  CoverBox(shape, other.box);
  const auto first_row = shape.rows.begin() + (other.box.top - shape.box.top);
  const auto end_row = first_row + other.box.Height();
  const uint32_t begin = *first_row, end = *end_row;

  EngineVector<ShapeRun> merged;
  merged.reserve(end - begin + other.runs.size());
  uint32_t row_begin = begin;
  int32_t y = other.box.top;
  for (auto row = first_row + 1; row <= end_row; ++row, ++y) {
    AppendMergedRow({&shape.runs[row_begin], *row - row_begin}, other.Row(y), merged);
    row_begin = *row;
    *row = begin + static_cast<uint32_t>(merged.size());
  }
  ReplaceRuns(shape.runs, begin, end, merged);
  const uint32_t growth = *end_row - end;  // may wrap, and the sums with it
  for (auto row = end_row + 1; row < shape.rows.end(); ++row) *row += growth;
}

void RunShapeRotate180(RunShape& shape, int32_t page_width, int32_t page_height) {
  if (shape.IsEmpty()) return;
  const Rect box = shape.box;
  shape.box = {page_width - 1 - box.right, page_height - 1 - box.bottom, page_width - 1 - box.left,
               page_height - 1 - box.top};
  std::reverse(shape.runs.begin(), shape.runs.end());
  for (ShapeRun& run : shape.runs) run = {page_width - 1 - run.last, page_width - 1 - run.first};
  std::reverse(shape.rows.begin(), shape.rows.end());
  const auto run_count = static_cast<uint32_t>(shape.runs.size());
  for (uint32_t& row : shape.rows) row = run_count - row;
}

void RunShapeExpandX(RunShape& shape, int x_shift, int32_t x_offset, int32_t row_offset) {
  if (shape.IsEmpty()) return;
  const auto expand = [=](int32_t& first, int32_t& last) {
    first = (first + x_offset) * (1 << x_shift);
    last = (last + x_offset + 1) * (1 << x_shift) - 1;
  };
  for (ShapeRun& run : shape.runs) expand(run.first, run.last);
  expand(shape.box.left, shape.box.right);
  shape.box.top += row_offset;
  shape.box.bottom += row_offset;
}

RunShape RunShapeReduce(const RunShape& shape, int x_shift, int y_shift) {
  RunShape reduced;
  EngineVector<ShapeRun> row;
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    for (const ShapeRun& run : shape.Row(y)) {
      row.push_back({run.first >> x_shift, run.last >> x_shift});
    }
    if (y < shape.box.bottom && (y + 1) >> y_shift == y >> y_shift) continue;
    RunsSortMerge(row);
    for (const ShapeRun& run : row) RunShapeAppend(reduced, y >> y_shift, run);
    row.clear();
  }
  return reduced;
}

RunShape RectListToRunShape(std::span<const Rect> boxes, std::span<const Rect> cuts) {
  const Rect bounds = RectListBounds(boxes);
  BoxSweep area(boxes), holes(cuts);
  RunShape shape;
  EngineVector<ShapeRun> row;
  bool coarse = false;
  for (int32_t y = bounds.top; y <= bounds.bottom; ++y) {
    const bool has_new_area = area.GoTo(y), has_new_holes = holes.GoTo(y);
    if (has_new_area || has_new_holes) RunsDifference(area.Runs(), holes.Runs(), row);
    if (row.empty()) continue;
    const auto rows_left = static_cast<size_t>(bounds.bottom - y + 1);
    coarse |= rows_left + row.size() + shape.runs.size() > kMostRunsOfBoxes;
    if (coarse) row = {{row.front().first, row.back().last}};
    for (const ShapeRun& run : row) RunShapeAppend(shape, y, run);
  }
  return shape;
}

RectList RunShapeToRectList(const RunShape& shape, int x_shift, int y_shift, int32_t x_offset,
                            int32_t y_offset) {
  RectList boxes;
  RectList open, still_open;  // the stacks of the previous and the current row, from left to right
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    auto stack = open.begin();
    for (const ShapeRun& run : shape.Row(y)) {
      while (stack != open.end() && stack->left < run.first) boxes.push_back(*stack++);
      Rect box = {run.first, y, run.last, y};
      if (stack != open.end() && stack->left == run.first) {
        if (stack->right == run.last) {
          box.top = stack->top;
        } else {
          boxes.push_back(*stack);
        }
        ++stack;
      }
      still_open.push_back(box);
    }
    boxes.insert(boxes.end(), stack, open.end());
    open.swap(still_open);
    still_open.clear();
  }
  boxes.insert(boxes.end(), open.begin(), open.end());

  for (Rect& box : boxes) {
    box = {(box.left + x_offset) * (1 << x_shift), (box.top + y_offset) * (1 << y_shift),
           (box.right + x_offset + 1) * (1 << x_shift) - 1,
           (box.bottom + y_offset + 1) * (1 << y_shift) - 1};
  }
  return boxes;
}

void RunsSortMerge(EngineVector<ShapeRun>& runs) {
  if (runs.empty()) return;
  std::sort(runs.begin(), runs.end(),
            [](const ShapeRun& a, const ShapeRun& b) { return a.first < b.first; });
  auto joined = runs.begin();
  for (auto run = joined + 1; run != runs.end(); ++run) {
    if (run->first <= joined->last + 1) {
      joined->last = std::max(joined->last, run->last);
    } else {
      *++joined = *run;
    }
  }
  runs.erase(joined + 1, runs.end());
}

}  // namespace dorvane
