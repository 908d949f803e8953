// Runs the version of an operation that was compiled for an image's depth.
#ifndef DORVANE_IPCORE_IP_DEPTH_H_
#define DORVANE_IPCORE_IP_DEPTH_H_

#include <type_traits>

#include "ipcore/ip_context.h"

namespace dorvane {

template <int kDepth>
using IpDepth = std::integral_constant<int, kDepth>;

// `operation` takes an IpDepth. kIpBadDepth for a depth other than 1, 2, 4 and 8.
template <typename Operation>
IpStatus IpForDepth(int depth, const Operation& operation) {
  switch (depth) {
    case 1:
      return operation(IpDepth<1>());
    case 2:
      return operation(IpDepth<2>());
    case 4:
      return operation(IpDepth<4>());
    case 8:
      return operation(IpDepth<8>());
    default:
      return kIpBadDepth;
  }
}

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_DEPTH_H_
