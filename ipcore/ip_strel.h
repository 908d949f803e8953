// Structuring elements as the image library takes them.
#ifndef DORVANE_IPCORE_IP_STREL_H_
#define DORVANE_IPCORE_IP_STREL_H_

#include <cstdint>

namespace dorvane {

// What a cell asks of the pixel it lies on; any other value asks nothing.
enum IpStrelCell : uint8_t { kIpCellIgnore = 0, kIpCellHit = 1, kIpCellMiss = 2 };

struct IpStrel {
  int width = 0, height = 0;
  int origin_x = 0, origin_y = 0;  // the cell that lies on the pixel being computed
  const uint8_t* cells = nullptr;  // width x height, row by row
};

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_STREL_H_
