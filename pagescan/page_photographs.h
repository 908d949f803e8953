// Whoever looks for ink takes the edges and the grain of photographs for letters.
#ifndef DORVANE_PAGESCAN_PAGE_PHOTOGRAPHS_H_
#define DORVANE_PAGESCAN_PAGE_PHOTOGRAPHS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

class PagePhotographs {
 public:
  // `grey` is the page before its light is evened, in 8 bits a pixel. A sheet that was photographed
  // lies in light that looks much like another photograph; one that was scanned doesn't.
  explicit PagePhotographs(Pix* grey, bool is_cut_out = false);

  // Grounds with print, which may look like photographs, are none.
  void LeaveOut(const std::vector<ShapeBox>& grounds);

  // `even` is what EvenlyLit() made of the page. Photographs become paper there, but for those
  // whose ink is text. Answers those that are blank now.
  std::vector<ShapeBox> LeavePrintAlone(Pix* even) const;

 private:
  int32_t times_smaller_ = 1;  // than the page was the picture in which they were found
  int paper_ = 0;              // what is darker is none
  bool is_uneven_ = false;     // the light, so that panels may look like photographs
  std::vector<ShapeBox> photographs_;
  PixPointer grey_;  // null without photographs
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PAGE_PHOTOGRAPHS_H_
