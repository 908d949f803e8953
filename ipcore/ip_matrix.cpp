#include "ipcore/ip_matrix.h"

namespace dorvane {
namespace {

// Unsigned, because the sums wrap on purpose; so they also do not depend on their order.
uint32_t RowSum(const int8_t* weights, const int32_t* vector, int32_t columns) {
  uint32_t sum = 0;
  for (int32_t c = 0; c < columns; ++c) {
    sum += static_cast<uint32_t>(int32_t{weights[c]}) * static_cast<uint32_t>(vector[c]);
  }
  return sum;
}

}  // namespace

IpStatus IpMatVecS8(IpContext*, const int8_t* matrix, const int32_t* vector, int32_t* result,
                    int32_t rows, int32_t columns) {
  if (rows < 1 || columns < 1) return kIpOk;
  if (matrix == nullptr || vector == nullptr || result == nullptr) return kIpBadArgument;
  for (int32_t r = 0; r < rows; ++r) {
    result[r] = static_cast<int32_t>(RowSum(matrix, vector, columns));
    matrix += IpMatrixStride(columns);
  }
  return kIpOk;
}

}  // namespace dorvane
