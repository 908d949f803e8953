// A book that lies open on a scanner gets dark towards its spine, and shows a strip of the page
// beyond it. Words that are cut off there tell nothing.
#ifndef DORVANE_PAGESCAN_BOOK_SPINE_H_
#define DORVANE_PAGESCAN_BOOK_SPINE_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel, and its light as it came. The strip becomes paper, and what stands in
// the shadow of the spine as light as the rest of its page. Two whole pages stay as they are.
void RemoveSpine(Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_BOOK_SPINE_H_
