// A fragment of solid ink that fills its box, for tests of what is made from fragments.
#ifndef DORVANE_TESTKIT_SOLID_FRAGMENT_H_
#define DORVANE_TESTKIT_SOLID_FRAGMENT_H_

#include <utility>

#include "engine/fragments/fragment.h"

namespace dorvane::testkit {

inline SmartFragmentPointer Solid(const FragmentBox& box) {
  RunShape shape;
  for (int32_t y = box.top; y <= box.bottom; ++y) RunShapeAppend(shape, y, {box.left, box.right});
  return FragmentCreate({.box = box,
                         .pixel_count = static_cast<uint32_t>(box.Width() * box.Height()),
                         .run_count = static_cast<uint32_t>(box.Height()),
                         .shape = std::move(shape)});
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_SOLID_FRAGMENT_H_
