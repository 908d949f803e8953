// The layer sums of the character classifier's neural networks: a matrix of 8-bit weights times a
// vector of 32-bit values.
#ifndef DORVANE_IPCORE_IP_MATRIX_H_
#define DORVANE_IPCORE_IP_MATRIX_H_

#include <cstddef>
#include <cstdint>

#include "ipcore/ip_context.h"

namespace dorvane {

// Bytes from one matrix row to the next; those after the last column are never read.
constexpr size_t IpMatrixStride(int32_t columns) {
  return (static_cast<size_t>(columns) + 7) / 8 * 8;
}

// result[r] = the sum of matrix[r][c] * vector[c], wrapping at 32 bits.
IpStatus IpMatVecS8(IpContext* context, const int8_t* matrix, const int32_t* vector,
                    int32_t* result, int32_t rows, int32_t columns);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_MATRIX_H_
