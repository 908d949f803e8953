// Two facing pages of a book on one image: they are told by the gutter between them, and cut apart
// into two images, of which one is the current page.
//
//   PageSplitAuto();                      // now the left page is there to be read,
//   if (PageSplitSwitch() == 2) ...       // and now the right one
#ifndef DORVANE_ENGINE_PREP_PAGE_SPLIT_H_
#define DORVANE_ENGINE_PREP_PAGE_SPLIT_H_

#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

struct PageSplit {
  bool is_spread = false;
  Rect left = {};  // the whole image when it shows a single page
  Rect right = {};
  int32_t rotation = 0;  // by which the image is turned first, as for PageRotate
};

// Looks whether the image shows two pages, and where. This and the following answer 0 or an error.
int PageSplitGeometry(PageSplit& split);

// Straightens the image, and cuts it apart if it shows two pages. The left one becomes the current
// page.
int PageSplitAuto();

// The same with what the caller knows. kBadArgument for places outside the image, and when it has
// been cut already.
int PageSplitApply(const PageSplit& split);

// Makes the other page the current one. Answers 2 when that is the right one, else 1, also for a
// single page, which stays.
int PageSplitSwitch();

void PageSplitReset();  // for a new image, and when the page ends

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_SPLIT_H_
