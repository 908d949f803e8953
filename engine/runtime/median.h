// The middle one of some numbers; the greater one where two are.
#ifndef DORVANE_ENGINE_RUNTIME_MEDIAN_H_
#define DORVANE_ENGINE_RUNTIME_MEDIAN_H_

#include <algorithm>
#include <cassert>
#include <cstddef>

namespace dorvane {

// Changes the order of the values. There must be one.
template <typename Values>
auto Median(Values&& values) {
  assert(!values.empty());
  const auto middle = values.begin() + static_cast<ptrdiff_t>(values.size() / 2);
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_MEDIAN_H_
