#include "pictures/grey_rows.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>

#include "ipcore/ip_wide_loops.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Of three columns in up to three rows. To multiply by the share and shift is to divide.
IP_WIDE_LOOPS
void MeansOfThree(const uint16_t* sums, size_t squares, int32_t rows, uint8_t* means) {
  const uint32_t share = (1 << 16) / static_cast<uint32_t>(3 * rows) + 1;
  for (size_t i = 0; i < squares; ++i) {
    const auto whole = static_cast<uint16_t>(sums[3 * i] + sums[3 * i + 1] + sums[3 * i + 2]);
    means[i] = static_cast<uint8_t>(whole * share >> 16);
  }
}

}  // namespace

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
  if (summed_ == 0) {
    std::ranges::copy(row_, sums_.begin());
  } else {
    AddGreys(row_.data(), row_.size(), sums_.data());
  }
  if (++summed_ < times_ && rows_left_ > 0) return;
  uint8_t* greys = PlainRow(picture_.get(), y_++);
  const uint16_t* sum = sums_.data();
  const auto add_means = [&](int32_t squares, int32_t columns) {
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
    const auto squares = static_cast<size_t>(width_ / 3);
    MeansOfThree(sum, squares, summed_, greys);
    sum += 3 * squares;
    greys += squares;
  } else {
    add_means(width_ / times_, times_);
  }
  add_means(1, width_ % times_);
  summed_ = 0;
}

PixPointer GreyRows::Picture() {
  TurnFromPlain(picture_.get());
  return std::move(picture_);
}

}  // namespace dorvane
