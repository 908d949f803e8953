/*
 * Compares IpMatVecS8 with sums taken in 64 bits and cut to 32, then checks the calls that must
 * leave the result alone.
 */
#include "ipcore/ip_matrix.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace dorvane {
namespace {

TEST(IpMatVecS8, SumsRowsModulo32Bits) {
  std::mt19937 random(5);
  // Even counts get values that fit 16 bits and take the narrow loop, except 300, which exceeds
  // its limit of 256 columns. Odd counts get full 32-bit values, which lead to the wrapping loop.
  for (const int32_t columns : {1, 3, 7, 8, 9, 64, 100, 300}) {
    // Values of 16 bits, and above.
    const int shift = columns % 2 == 0 ? 16 : 0;
    // Four rows are summed together in the narrow loop; the fifth goes through its remainder loop.
    const int32_t rows = 5;
    const size_t stride = static_cast<size_t>(columns + 7) / 8 * 8;
    // The last row's unused bytes are not there, so that reading them would show.
    std::vector<int8_t> matrix((rows - 1) * stride + static_cast<size_t>(columns));
    std::vector<int32_t> vector(static_cast<size_t>(columns));
    for (int8_t& weight : matrix) weight = static_cast<int8_t>(random());
    for (int32_t& value : vector) value = static_cast<int32_t>(random()) >> shift;
    // The extra element keeps its 77 unless a row too many is written.
    std::vector<int32_t> result(rows + 1, 77);
    ASSERT_EQ(IpMatVecS8(nullptr, matrix.data(), vector.data(), result.data(), rows, columns),
              kIpOk);
    for (size_t r = 0; r < rows; ++r) {
      int64_t sum = 0;
      for (size_t c = 0; c < vector.size(); ++c) {
        sum += int64_t{matrix[r * stride + c]} * vector[c];
      }
      EXPECT_EQ(result[r], static_cast<int32_t>(sum)) << columns << " columns, row " << r;
    }
    EXPECT_EQ(result[rows], 77);
  }
}

TEST(IpMatVecS8, WritesNothingWithoutRowsOrColumns) {
  const int8_t weight = 1;
  const int32_t value = 1;
  int32_t result = 77;
  // An empty size is answered with kIpOk before the pointers are checked.
  EXPECT_EQ(IpMatVecS8(nullptr, &weight, &value, &result, 0, 1), kIpOk);
  EXPECT_EQ(IpMatVecS8(nullptr, &weight, &value, &result, 1, -1), kIpOk);
  EXPECT_EQ(IpMatVecS8(nullptr, nullptr, &value, &result, 1, 1), kIpBadArgument);
  EXPECT_EQ(result, 77);
}

}  // namespace
}  // namespace dorvane
