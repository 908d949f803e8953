// Containers of fragments. All of them hold SmartFragmentPointers, so a fragment can sit in several
// at once, and copying a container copies no fragment.
//
// Extraction fills a FragmentVector. The line builder works on FragmentLists, because it keeps
// taking fragments out of their middle: list.splice moves one from list to list.
//
// Only tests call PreWord so far.
#ifndef DORVANE_ENGINE_FRAGMENTS_FRAGMENT_CONTAINERS_H_
#define DORVANE_ENGINE_FRAGMENTS_FRAGMENT_CONTAINERS_H_

#include <concepts>
#include <cstdint>
#include <list>

#include "engine/fragments/fragment.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

using FragmentVector = EngineVector<SmartFragmentPointer>;
using FragmentList = std::list<SmartFragmentPointer, PartitionAllocator<SmartFragmentPointer>>;

// Either of them, or a part of one.
template <typename T>
concept FragmentContainer = std::same_as<typename T::value_type, SmartFragmentPointer>;

// The box around all fragments; empty without any.
FragmentBox BoundingBox(const FragmentContainer auto& fragments) {
  FragmentBox box;
  for (const SmartFragmentPointer& fragment : fragments) BoxUnion(box, fragment->box);
  return box;
}

uint32_t TotalPixels(const FragmentContainer auto& fragments) {
  uint32_t pixels = 0;
  for (const SmartFragmentPointer& fragment : fragments) pixels += fragment->pixel_count;
  return pixels;
}

// By left column; fragments that share one keep their order.
inline void FragmentListSortByLeft(FragmentList& fragments) {
  fragments.sort([](const SmartFragmentPointer& a, const SmartFragmentPointer& b) {
    return a->box.left < b->box.left;
  });
}

// One word of a text line, as layout analysis measures it.
struct PreWord {
  FragmentVector fragments;
  FragmentBox box;
};

// Fills the word with a stretch of a line's fragments.
inline void PreWordFillFromLine(PreWord& word, FragmentList::const_iterator first,
                                FragmentList::const_iterator last) {
  word.fragments.assign(first, last);
  word.box = BoundingBox(word.fragments);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_FRAGMENTS_FRAGMENT_CONTAINERS_H_
