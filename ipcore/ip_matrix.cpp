#include "ipcore/ip_matrix.h"

#include <algorithm>
#include <array>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// Unsigned, because the sums wrap on purpose; so they also do not depend on their order.
void RowSums(const int8_t* matrix, const int32_t* vector, int32_t* result, int32_t rows,
             int32_t columns) {
  for (int32_t r = 0; r < rows; ++r) {
    uint32_t sum = 0;
    for (int32_t c = 0; c < columns; ++c) {
      sum += static_cast<uint32_t>(int32_t{matrix[c]}) * static_cast<uint32_t>(vector[c]);
    }
    result[r] = static_cast<int32_t>(sum);
    matrix += IpMatrixStride(columns);
  }
}

// Processors multiply 16-bit values several times as fast, newer ones twice as many at a time.
constexpr int32_t kMostNarrow = 256;  // sums of so many products stay within 32 bits
IP_WIDE_LOOPS
void NarrowRowSums(const int8_t* matrix, const int16_t* vector, int32_t* result, int32_t rows,
                   int32_t columns) {
  constexpr int32_t kAtOnce = 4;  // so that each value is read once for several rows
  const size_t stride = IpMatrixStride(columns);
  int32_t row = 0;
  for (; row + kAtOnce <= rows; row += kAtOnce) {
    const int8_t *const a = matrix, *const b = a + stride, *const c = b + stride,
                        *const d = c + stride;
    int32_t of_a = 0, of_b = 0, of_c = 0, of_d = 0;
    for (int32_t i = 0; i < columns; ++i) {
      of_a += a[i] * vector[i];
      of_b += b[i] * vector[i];
      of_c += c[i] * vector[i];
      of_d += d[i] * vector[i];
    }
    result[row] = of_a;
    result[row + 1] = of_b;
    result[row + 2] = of_c;
    result[row + 3] = of_d;
    matrix = d + stride;
  }
  for (; row < rows; ++row, matrix += stride) {
    int32_t sum = 0;
    for (int32_t i = 0; i < columns; ++i) sum += matrix[i] * vector[i];
    result[row] = sum;
  }
}

}  // namespace

IpStatus IpMatVecS8(IpContext*, const int8_t* matrix, const int32_t* vector, int32_t* result,
                    int32_t rows, int32_t columns) {
  if (rows < 1 || columns < 1) return kIpOk;
  if (matrix == nullptr || vector == nullptr || result == nullptr) return kIpBadArgument;
  std::array<int16_t, kMostNarrow> narrow;  // what networks see is small
  int32_t lost = columns > kMostNarrow;     // bits
  for (int32_t i = 0; i < std::min(columns, kMostNarrow); ++i) {
    narrow[static_cast<size_t>(i)] = static_cast<int16_t>(vector[i]);
    lost |= vector[i] ^ static_cast<int16_t>(vector[i]);
  }
  if (lost == 0) {
    NarrowRowSums(matrix, narrow.data(), result, rows, columns);
  } else {
    RowSums(matrix, vector, result, rows, columns);
  }
  return kIpOk;
}

}  // namespace dorvane
