#include "pagescan/grain.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// They tell the grain of all as well.
PixPointer SomeRows(Pix* grey) {
  constexpr int32_t kStep = 8;
  const int32_t rows = (pixGetHeight(grey) + kStep - 1) / kStep;
  PixPointer some = Checked(pixCreate(pixGetWidth(grey), rows, 8));
  for (int32_t y = 0; y < rows; ++y) {
    std::copy_n(PixRow(grey, kStep * y), pixGetWpl(grey), PixRow(some.get(), y));
  }
  return some;
}

// Each pixel becomes the mean of those around it that are as dark but for their grain. So the edges
// of letters stay.
PixPointer Smoothed(Pix* grey, int32_t grain) {
  const int32_t as_dark = 5 * grain / 2;
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const PixPointer plain = PlainGrey(grey);
  const PixRows from(plain.get());
  PixPointer smooth = Checked(pixCopy(nullptr, plain.get()));
  for (int32_t y = 1; y < height - 1; ++y) {
    uint8_t* const to = PlainRow(smooth.get(), y);
    for (int32_t x = 1; x < width - 1; ++x) {
      const int32_t middle = from.Plain(y)[x];
      int32_t sum = 0, count = 0;
      for (int32_t row = y - 1; row <= y + 1; ++row) {
        for (int32_t column = x - 1; column <= x + 1; ++column) {
          const int32_t near = from.Plain(row)[column];
          const bool is_as_dark = std::abs(near - middle) <= as_dark;
          sum += is_as_dark ? near : 0;
          count += is_as_dark;
        }
      }
      to[x] = static_cast<uint8_t>((sum + count / 2) / count);
    }
  }
  TurnFromPlain(smooth.get());
  return smooth;
}

constexpr int32_t kApart = 3;  // pixels; closer ones may share their grain

// Between pixels of a row. Those that are left out get the largest difference.
IP_WIDE_LOOPS
void FindDifferences(const uint8_t* row, const uint8_t* left_out, size_t pixels, uint8_t* to) {
  for (size_t i = 0; i < pixels; ++i) {
    const uint8_t a = row[i], b = row[i + kApart];
    to[i] = static_cast<uint8_t>(std::max(a, b) - std::min(a, b)) | left_out[i];
  }
}

IP_WIDE_LOOPS
uint16_t CountUpTo(uint8_t most, const uint8_t* differences, size_t pixels) {
  uint16_t count = 0;  // no row is so long
  for (size_t i = 0; i < pixels; ++i)
    count = static_cast<uint16_t>(count + (differences[i] <= most));
  return count;
}

}  // namespace

int32_t GrainOf(Pix* plain) {
  constexpr int32_t kStep = 3;  // some rows tell enough
  const auto in_row = static_cast<size_t>(std::max(pixGetWidth(plain) - kApart, 0));
  const auto rows = static_cast<size_t>((pixGetHeight(plain) + kStep - 1) / kStep);
  std::vector<uint8_t> left_out(in_row, UINT8_MAX);
  size_t counted = 0;
  for (size_t i = 0; i < in_row; i += kApart, counted += rows) left_out[i] = 0;
  const auto differences = std::make_unique_for_overwrite<uint8_t[]>(in_row * rows);
  const auto of_row = [&](size_t row) { return &differences[row * in_row]; };
  for (size_t row = 0; row < rows; ++row) {
    FindDifferences(PlainRow(plain, static_cast<int32_t>(row) * kStep), left_out.data(), in_row,
                    of_row(row));
  }
  // They are counted once for each grey: there are few, and many pixels are compared at a time.
  const auto count_up_to = [&](uint8_t most) {
    size_t count = 0;
    for (size_t row = 0; row < rows; ++row) count += CountUpTo(most, of_row(row), in_row);
    return count;
  };
  uint8_t third = 0;
  while (3 * count_up_to(third) < counted) ++third;
  return third * 5 / 3;  // as normally distributed greys differ
}

PixPointer WithoutStrongGrain(PixPointer even) {
  constexpr float kPrint = 0.02f;  // of a page is as dark or darker
  constexpr int32_t kStrong = 6;   // print stands out by so many times the grain, or by more
  const PixPointer rows = SomeRows(even.get());
  l_uint32 print = 0;
  pixGetRankValue(rows.get(), 2, kPrint, &print);
  const int32_t grain = GrainOf(PlainGrey(rows.get()).get());
  const bool is_strong = kStrong * grain > kPaper - static_cast<int32_t>(print);
  return is_strong ? Smoothed(even.get(), grain) : std::move(even);
}

}  // namespace dorvane
