#include "pictures/grey_rows.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <type_traits>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {
GreyRows::GreyRows(int32_t width, int32_t height, int32_t times_smaller)
    : width_(width), rows_left_(height), times_(times_smaller) {
  const auto smaller = [this](int32_t side) { return (side + times_ - 1) / times_; };
  picture_ = Checked(pixCreateNoInit(smaller(width), smaller(height), 8));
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
  AddGreys(row_.data(), row_.size(), sums_.data());
  if (++summed_ < times_ && rows_left_ > 0) return;
  uint8_t* greys = PlainRow(picture_.get(), y_++);
  const uint16_t* sum = sums_.data();
  const auto add_means = [&](int32_t squares, auto columns) {
    if (squares == 0 || columns == 0) return;
    // To multiply by this and shift is to divide by the number of pixels, but takes less time.
    constexpr int kShift = 40;
    const uint64_t share = (uint64_t{1} << kShift) / static_cast<uint64_t>(columns * summed_) + 1;
    for (int32_t square = 0; square < squares; ++square) {
      uint64_t whole = 0;
      for (int32_t column = 0; column < columns; ++column) whole += *sum++;
      *greys++ = static_cast<uint8_t>(whole * share >> kShift);
    }
  };
  if (times_ == 3) {  // in the overview of each page
    add_means(width_ / 3, std::integral_constant<int32_t, 3>());
  } else {
    add_means(width_ / times_, times_);
  }
  add_means(1, width_ % times_);
  std::ranges::fill(sums_, 0);
  summed_ = 0;
}

PixPointer GreyRows::Picture() {
  TurnFromPlain(picture_.get());
  return std::move(picture_);
}

}  // namespace dorvane
