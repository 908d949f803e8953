#include "ipcore/ip_matrix.h"

#include <algorithm>
#include <array>

namespace dorvane {
namespace {

// Unsigned, because the sums wrap on purpose; so they also do not depend on their order.
template <typename Value>
uint32_t RowSum(const int8_t* weights, const Value* vector, int32_t columns) {
  uint32_t sum = 0;
  for (int32_t c = 0; c < columns; ++c) {
    if constexpr (sizeof(Value) == sizeof(int16_t)) {
      sum += static_cast<uint32_t>(int32_t{weights[c]} * int32_t{vector[c]});
    } else {
      sum += static_cast<uint32_t>(int32_t{weights[c]}) * static_cast<uint32_t>(vector[c]);
    }
  }
  return sum;
}

template <typename Value>
void RowSums(const int8_t* matrix, const Value* vector, int32_t* result, int32_t rows,
             int32_t columns) {
  for (int32_t r = 0; r < rows; ++r) {
    result[r] = static_cast<int32_t>(RowSum(matrix, vector, columns));
    matrix += IpMatrixStride(columns);
  }
}

}  // namespace

IpStatus IpMatVecS8(IpContext*, const int8_t* matrix, const int32_t* vector, int32_t* result,
                    int32_t rows, int32_t columns) {
  if (rows < 1 || columns < 1) return kIpOk;
  if (matrix == nullptr || vector == nullptr || result == nullptr) return kIpBadArgument;
  // Processors multiply 16-bit values several times as fast, and what networks see is small.
  std::array<int16_t, 256> narrow;
  const auto fits = [](int32_t value) { return value == static_cast<int16_t>(value); };
  if (columns <= static_cast<int32_t>(narrow.size()) &&
      std::all_of(vector, vector + columns, fits)) {
    std::transform(vector, vector + columns, narrow.begin(),
                   [](int32_t value) { return static_cast<int16_t>(value); });
    RowSums(matrix, narrow.data(), result, rows, columns);
  } else {
    RowSums(matrix, vector, result, rows, columns);
  }
  return kIpOk;
}

}  // namespace dorvane
