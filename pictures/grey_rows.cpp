#include "pictures/grey_rows.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {

GreyRows::GreyRows(int32_t width, int32_t height, int32_t times_smaller)
    : width_(width), rows_left_(height), times_(times_smaller) {
  const auto smaller = [this](int32_t side) { return (side + times_ - 1) / times_; };
  picture_.reset(pixCreateNoInit(smaller(width), smaller(height), 8));
  if (times_ == 1) return;
  row_.resize(static_cast<size_t>(width));
  sums_.resize(static_cast<size_t>(smaller(width)));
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
  const auto times = static_cast<size_t>(times_);
  for (size_t i = 0, x = 0; i < sums_.size(); ++i) {
    for (const size_t end = std::min(x + times, row_.size()); x < end; ++x) sums_[i] += row_[x];
  }
  if (++summed_ < times_ && rows_left_ > 0) return;
  uint8_t* const greys = PlainRow(picture_.get(), y_++);
  for (size_t i = 0; i < sums_.size(); ++i) {
    const int32_t columns = std::min(times_, width_ - static_cast<int32_t>(i) * times_);
    greys[i] = static_cast<uint8_t>(sums_[i] / static_cast<uint32_t>(columns * summed_));
  }
  std::ranges::fill(sums_, 0);
  summed_ = 0;
}

PixPointer GreyRows::Picture() {
  TurnFromPlain(picture_.get());
  return std::move(picture_);
}

}  // namespace dorvane
