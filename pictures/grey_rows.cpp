#include "pictures/grey_rows.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {

GreyRows::GreyRows(int32_t width, int32_t height, int32_t times_smaller)
    : width_(width), rows_left_(height), times_(times_smaller) {
  const auto smaller = [this](int32_t side) { return (side + times_ - 1) / times_; };
  picture_.reset(pixCreateNoInit(smaller(width), smaller(height), 8));
  if (times_ == 1) return;
  row_.resize(static_cast<size_t>(width));
  sums_.resize(row_.size());
}

uint8_t* GreyRows::Next() {
  return times_ == 1 ? PlainRow(picture_.get(), y_) : row_.data();
}

void GreyRows::Take() {
  --rows_left_;
  if (times_ == 1) {
    ++y_;
    return;
  }
  for (size_t x = 0; x < sums_.size(); ++x) sums_[x] = static_cast<uint16_t>(sums_[x] + row_[x]);
  if (++summed_ < times_ && rows_left_ > 0) return;
  uint8_t* const greys = PlainRow(picture_.get(), y_++);
  for (int32_t x = 0; x < width_; x += times_) {
    const int32_t columns = std::min(times_, width_ - x);
    const auto first = sums_.begin() + x;
    greys[x / times_] =
        static_cast<uint8_t>(std::accumulate(first, first + columns, 0) / (columns * summed_));
  }
  std::ranges::fill(sums_, 0);
  summed_ = 0;
}

PixPointer GreyRows::Picture() {
  TurnFromPlain(picture_.get());
  return std::move(picture_);
}

}  // namespace dorvane
