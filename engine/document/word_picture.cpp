#include "engine/document/word_picture.h"

#include <algorithm>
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
  const int width = box_.Width();
  cells_.resize(static_cast<size_t>(width) * static_cast<size_t>(box_.Height()));
  const PageRecord& page = CurrentPage();
  const int left = std::max(box.left, 0), right = std::min(box.right, page.width - 1);
  for (int y = std::max(box.top, 0); y <= std::min(box.bottom, page.height - 1); ++y) {
    const uint8_t* row = page.Row(y);
    uint8_t* cells = cells_.data() + ptrdiff_t{y - box_.top} * width;
    for (int x = left; x <= right; ++x) {
      if (!BitRowTest(row, x)) continue;
      uint8_t* middle = cells + (x - box_.left);
      for (uint8_t* cell : {middle - width, middle, middle + width}) {
        const uint8_t shade = cell == middle ? 2 : 1;
        cell[-1] += shade;
        cell[0] += 2 * shade;
        cell[1] += shade;
      }
    }
  }
}

float WordPicture::DifferenceAt(const WordPicture& other, Shift shift, int left, int right) const {
  const int first = std::max({left - box_.left, 0, -shift.x});
  const int end = std::min({right + 1 - box_.left, box_.Width(), other.box_.Width() - shift.x});
  const int last_row = std::min(box_.Height(), other.box_.Height() - shift.y) - 1;
  int difference = 0, ink = 1;
  for (int y = std::max(0, -shift.y); y <= last_row; ++y) {
    const uint8_t* a = Row(y);
    const uint8_t* b = other.Row(y + shift.y) + shift.x;
    for (int x = first; x < end; ++x) {
      difference += (a[x] - b[x]) * (a[x] - b[x]);
      ink += a[x] * a[x] + b[x] * b[x];
    }
  }
  return static_cast<float>(difference) / static_cast<float>(ink);
}

// Follows the best agreement from pixel to pixel.
WordPicture::Shift WordPicture::ShiftTo(const WordPicture& other) const {
  Shift best;
  float least = DifferenceAt(other, best, box_.left, box_.right);
  for (Shift from{-1, 0}; from != best;) {
    from = best;
    for (const Shift step : {Shift{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
      const Shift shift{from.x + step.x, from.y + step.y};
      const float difference = DifferenceAt(other, shift, box_.left, box_.right);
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
      least = std::min(least, DifferenceAt(other, {shift.x + x, shift.y + y}, left, right));
      if (least <= enough) return least;
    }
  }
  return least;
}

}  // namespace dorvane
