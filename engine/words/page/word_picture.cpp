/*
 * Turns the black pixels of a box on the page into grey cells and tells how much two such pictures
 * differ. The constructor spreads the ink and sums its squares once; comparisons just read them.
 * ShiftTo finds the offset where two pictures agree, DifferenceFrom measures chosen columns around
 * such an offset, and both rest on DifferenceAt. Shifts count from the corners of the framed
 * boxes, but left and right are page columns.
 */
#include "engine/words/page/word_picture.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "engine/bitmap/bit_rows.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int kFrame = 4;

}  // namespace

// Each pixel also darkens those around it.
WordPicture::WordPicture(const Rect& box)
    : box_{box.left - kFrame, box.top - kFrame, box.right + kFrame, box.bottom + kFrame} {
  const auto width = static_cast<size_t>(box_.Width());
  cells_.resize(width * static_cast<size_t>(box_.Height()));
  const PageRecord& page = CurrentPage();
  EngineVector<uint8_t> shades(width);
  for (int y = std::max(box.top, 0); y <= std::min(box.bottom, page.height - 1); ++y) {
    std::ranges::fill(shades, 0);
    BitRowVisitRuns(page.Row(y), std::max(box.left, 0), std::min(box.right + 1, page.width),
                    [&](int first, int last) {
                      // A pixel adds 1, 2, 1 across its columns here and by the same weights down
                      // its rows below, so a lone one leaves 4 in its own cell and 1 at the
                      // corners. Within solid ink a cell reaches 4 * 4 = 16, which a byte holds
                      // easily.
                      for (int x = first - box_.left; x <= last - box_.left; ++x) {
                        ++shades[x - 1];
                        shades[x] += 2;
                        ++shades[x + 1];
                      }
                    });
    uint8_t* above = cells_.data() + static_cast<size_t>(y - 1 - box_.top) * width;
    for (size_t x = 0; x < width; ++x) {
      above[x] += shades[x];
      above[x + width] += 2 * shades[x];
      above[x + 2 * width] += shades[x];
    }
  }
  for (const int cell : cells_) ink_ += cell * cell;
}

float WordPicture::DifferenceAt(const WordPicture& other, Shift shift, int left, int right,
                                float limit) const {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const float most_ink = static_cast<float>(ink_ + other.ink_ + 1);
  // Cells without a partner in the other picture are left out, not counted as a difference: with a
  // shift.x of -3 the columns start at 3.
  const int first = std::max({left - box_.left, 0, -shift.x});
  const int end = std::min({right + 1 - box_.left, box_.Width(), other.box_.Width() - shift.x});
  const int last_row = std::min(box_.Height(), other.box_.Height() - shift.y) - 1;
  constexpr int kAtOnce = 16;  // the compiler takes so many pixels together
  int64_t difference = 0, ink = 1;
  for (int y = std::max(0, -shift.y); y <= last_row; ++y) {
    const uint8_t* a = Row(y);
    const uint8_t* b = other.Row(y + shift.y) + shift.x;
    int difference_in_row = 0, ink_in_row = 0;
    const auto add = [&](int x) {
      difference_in_row += (a[x] - b[x]) * (a[x] - b[x]);
      ink_in_row += a[x] * a[x] + b[x] * b[x];
    };
    int x = first;
    for (; x + kAtOnce <= end; x += kAtOnce) {
      for (int i = 0; i < kAtOnce; ++i) add(x + i);
    }
    for (; x < end; ++x) add(x);
    difference += difference_in_row;
    ink += ink_in_row;
    // The ink of both whole pictures is no less than that of the part compared, so what exceeds
    // the limit here would exceed it after the last row too. A result that passes can still be
    // above the limit.
    if (static_cast<float>(difference) > limit * most_ink) return kInfinity;
  }
  return static_cast<float>(difference) / static_cast<float>(ink);
}

// Follows the best agreement from pixel to pixel, no further than the frames reach.
WordPicture::Shift WordPicture::ShiftTo(const WordPicture& other) const {
  Shift best;
  float least =
      DifferenceAt(other, best, box_.left, box_.right, std::numeric_limits<float>::infinity());
  // The first `from` differs from `best` just to enter the loop. A move needs a smaller
  // difference, so the search can't go in circles, but it may end in a local minimum.
  for (Shift from{-1, 0}; from != best;) {
    from = best;
    for (const Shift step : {Shift{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
      const Shift shift{from.x + step.x, from.y + step.y};
      if (std::max(std::abs(shift.x), std::abs(shift.y)) > kFrame) continue;
      const float difference = DifferenceAt(other, shift, box_.left, box_.right, least);
      if (difference >= least) continue;
      least = difference;
      best = shift;
    }
  }
  return best;
}

float WordPicture::DifferenceFrom(const WordPicture& other, Shift shift, int left, int right,
                                  float enough) const {
  float least = std::numeric_limits<float>::infinity();
  for (const int y : {0, -1, 1}) {
    for (const int x : {0, -1, 1}) {
      least = std::min(least, DifferenceAt(other, {shift.x + x, shift.y + y}, left, right, least));
      if (least <= enough) return least;
    }
  }
  return least;
}

}  // namespace dorvane
