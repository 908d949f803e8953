/*
 * Counts the ink in each column of a strip and makes a mark of each run of inked columns that is
 * wide enough. A mark's top and bottom are measured in the run's column with the most ink. The
 * strip is first cut to the image, so that the pixel reads stay within it.
 */
#include "host/ink_marks.h"

#include <algorithm>
#include <cstddef>

namespace dorvane {
namespace {

constexpr ptrdiff_t kLeastColumns = 2;  // narrower ones are specks

// Counts the ink of each column. Columns are read down to a common depth, and through a mark that
// crosses it; then the next columns are read as deep.
class ColumnCounter {
 public:
  ColumnCounter(const InkImage& image, int32_t top, int32_t depth)
      : image_(image), top_(top), depth_(std::min(depth, image.height - top)) {}

  int32_t CountInk(int32_t x) {
    int32_t ink = 0, read = 0;
    bool last_is_ink = false;
    // With a depth of 12 and ink in rows 10 to 14, the column is read through row 15, the first
    // blank one, and the depth becomes 16.
    for (; top_ + read < image_.height && (read < depth_ || last_is_ink); ++read) {
      last_is_ink = image_.IsInk(x, top_ + read);
      ink += last_is_ink ? 1 : 0;
    }
    depth_ = std::max(depth_, read);
    return ink;
  }
  int32_t depth() const { return depth_; }

 private:
  const InkImage& image_;
  int32_t top_;
  int32_t depth_;
};

}  // namespace

std::vector<InkMark> FindInkMarks(const InkImage& image, const InkStrip& strip, InkMarkKind kind,
                                  int32_t most) {
  // Added in 64 bits, since left + width may exceed 32.
  const int64_t end = std::min<int64_t>(int64_t{strip.left} + strip.width, image.row_bytes * 8);
  const int32_t left = std::max(strip.left, 0);
  const int32_t baseline = std::clamp(strip.baseline, 0, image.height);
  const int32_t glyph_height = std::clamp(strip.glyph_height, 0, baseline);
  const int32_t top = baseline - glyph_height;
  if (end <= left) return {};

  // Two rows more than the glyph height: with a baseline of 30 and a height of 10, rows 20 to 31
  // are read.
  ColumnCounter counter(image, top, glyph_height + 2);
  std::vector<int32_t> ink(static_cast<size_t>(end - left));
  for (size_t i = 0; i < ink.size(); ++i) ink[i] = counter.CountInk(left + static_cast<int32_t>(i));

  std::vector<InkMark> marks;
  const auto is_ink = [](int32_t count) { return count > 0; };
  // Ink counts of 0 3 3 0 1 give one mark at left + 1, two columns wide. The single last column is
  // dropped and doesn't count towards `most`.
  for (auto begin = ink.begin(); static_cast<int32_t>(marks.size()) < most;) {
    begin = std::find_if(begin, ink.end(), is_ink);
    if (begin == ink.end()) break;
    const auto run_end = std::find_if_not(begin, ink.end(), is_ink);
    const int32_t x = left + static_cast<int32_t>(std::max_element(begin, run_end) - ink.begin());
    // Needs no lower bound: the column was counted from `top` and has ink.
    int32_t first = top;
    while (!image.IsInk(x, first)) ++first;
    int32_t last = first;
    if (kind == InkMarkKind::kLeader) {
      while (last + 1 < image.height && image.IsInk(x, last + 1)) ++last;
    } else {
      // Searches upwards from the deepest row read in the strip. The ink at `first` stops it at
      // the latest.
      last = top + counter.depth() - 1;
      while (!image.IsInk(x, last)) --last;
    }
    if (run_end - begin >= kLeastColumns) {
      marks.push_back({.left = left + static_cast<int32_t>(begin - ink.begin()),
                       .top = first,
                       .width = static_cast<int32_t>(run_end - begin),
                       .height = last + 1 - first});
    }
    begin = run_end;
  }
  return marks;
}

}  // namespace dorvane
