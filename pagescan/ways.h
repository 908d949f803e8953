// A picture whose rows or columns are followed: `along` them, and `across` from one to the next.
#ifndef DORVANE_PAGESCAN_WAYS_H_
#define DORVANE_PAGESCAN_WAYS_H_

#include <leptonica/allheaders.h>

#include <cstdint>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {

// Of 8 bits a pixel.
class Ways {
 public:
  Ways(Pix* grey, bool are_rows)
      : rows_(grey),
        along_(are_rows ? pixGetWidth(grey) : pixGetHeight(grey)),
        across_(are_rows ? pixGetHeight(grey) : pixGetWidth(grey)),
        are_rows_(are_rows) {}

  // The columns for the rows, and the rows for the columns.
  Ways Crossing() const {
    Ways ways = *this;
    std::swap(ways.along_, ways.across_);
    ways.are_rows_ = !are_rows_;
    return ways;
  }

  const PixRows& rows() const { return rows_; }
  int32_t along() const { return along_; }
  int32_t across() const { return across_; }
  bool are_rows() const { return are_rows_; }
  int32_t Grey(int32_t at, int32_t way) const {
    return are_rows_ ? GET_DATA_BYTE(rows_[way], at) : GET_DATA_BYTE(rows_[at], way);
  }
  void Set(int32_t at, int32_t way, int32_t grey) const {
    if (are_rows_) {
      SET_DATA_BYTE(rows_[way], at, grey);
    } else {
      SET_DATA_BYTE(rows_[at], way, grey);
    }
  }

 private:
  PixRows rows_;
  int32_t along_, across_;
  bool are_rows_;
};

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_WAYS_H_
