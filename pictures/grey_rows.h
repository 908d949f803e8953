// A grey picture that is filled row by row. Of huge ones it keeps fewer pixels than come in: each
// is the mean of a square then, so that there is memory for any page.
//
//   GreyRows rows(width, height, 2);   // half as wide and high
//   while (...) {
//     std::copy_n(greys, width, rows.Next());
//     rows.Take();
//   }
//   return rows.Picture();
#ifndef DORVANE_PICTURES_GREY_ROWS_H_
#define DORVANE_PICTURES_GREY_ROWS_H_

#include <cstdint>
#include <vector>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

class GreyRows {
 public:
  GreyRows() = default;  // for no rows
  GreyRows(int32_t width, int32_t height, int32_t times_smaller);

  Pix* picture() const { return picture_.get(); }

  uint8_t* Next();  // where the greys of the next row go, from left to right
  void Take();      // they are there

  PixPointer Picture();

 private:
  int32_t width_ = 0, rows_left_ = 0, times_ = 1;
  PixPointer picture_;
  int32_t y_ = 0;
  std::vector<uint8_t> row_;
  std::vector<uint16_t> sums_;  // of each column in the rows that become one
  int32_t summed_ = 0;
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_GREY_ROWS_H_
