// The rows of a packed image as scaling, rotation, skew detection and the run maps take them: the
// address of the first row and the way to the next. Sizes travel beside them, in pixels.
#ifndef DORVANE_IPCORE_IP_ROWS_H_
#define DORVANE_IPCORE_IP_ROWS_H_

#include <cstdint>

#include "ipcore/ip_context.h"

namespace dorvane {

// Words that a row of `width` pixels takes.
constexpr int64_t IpRowWords(int64_t width, int depth = 1) {
  return (width * depth + 31) / 32;
}

// The bits of a row's last word that belong to its `width` pixels.
constexpr uint32_t IpLastWordMask(int64_t width, int depth = 1) {
  const int used = static_cast<int>(width * depth % 32);
  return used == 0 ? ~0u : ~0u << (32 - used);
}

template <typename Word>
struct IpRowsOf {
  Word* first = nullptr;
  uint32_t stride = 0;  // bytes

  Word* operator[](int64_t y) const { return first + int64_t{stride / 4} * y; }

  // From the rows of a bordered buffer to those of the image inside.
  IpRowsOf Inside(int depth = 1) const { return {(*this)[kIpMargin] + depth, stride}; }

  // False for rows that cannot be there: without an address or too short for `width` pixels.
  bool Hold(int64_t width, int depth = 1) const {
    return first != nullptr && stride % 4 == 0 && IpRowWords(width, depth) <= stride / 4;
  }
};
using IpRows = IpRowsOf<uint32_t>;
using IpSourceRows = IpRowsOf<const uint32_t>;

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_ROWS_H_
