// How large the smallest and the largest print of a picture are. Print stands in rows of letters of
// much the same height, which tells it from drawings and dust.
#ifndef DORVANE_HOSTKIT_PRINT_SIZE_H_
#define DORVANE_HOSTKIT_PRINT_SIZE_H_

#include <cstdint>
#include <vector>

namespace dorvane {

struct LetterBox {
  int32_t left, top, width, height;
};

// The mean heights of the smallest and the largest print, in pixels; 0 without any.
struct PrintSizes {
  double smallest = 0, largest = 0;
};

PrintSizes MeasurePrint(std::vector<LetterBox> letters);

}  // namespace dorvane

#endif  // DORVANE_HOSTKIT_PRINT_SIZE_H_
