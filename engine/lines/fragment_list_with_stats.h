// A list of fragments that remembers what was measured on it. The orientation vote asks again and
// again while it moves fragments between lines.
#ifndef DORVANE_ENGINE_LINES_FRAGMENT_LIST_WITH_STATS_H_
#define DORVANE_ENGINE_LINES_FRAGMENT_LIST_WITH_STATS_H_

#include <cstdint>
#include <optional>

#include "engine/fragments/fragment_containers.h"

namespace dorvane {

class FragmentListWithStats {
 public:
  const FragmentList& Fragments() const { return fragments_; }

  // For everything that changes the list. What was measured before is forgotten.
  FragmentList& Change();
  void AppendFragment(SmartFragmentPointer fragment) { Change().push_back(std::move(fragment)); }

  // Without fragments all are 0 or empty. Medians of an even number are the larger middle value.
  int32_t MedianHeight();
  const FragmentBox& Box();
  const FragmentBox& DeskewedBox();

 private:
  FragmentList fragments_;
  std::optional<int32_t> median_height_;
  std::optional<FragmentBox> box_;
  std::optional<FragmentBox> deskewed_box_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_FRAGMENT_LIST_WITH_STATS_H_
