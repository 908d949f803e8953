// The fragments of a line by the columns they stand in, for whoever asks what is near some of
// thousands of specks: noise makes lines of as many letters.
#ifndef DORVANE_ENGINE_LINES_LETTERS_BY_COLUMN_H_
#define DORVANE_ENGINE_LINES_LETTERS_BY_COLUMN_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "engine/fragments/fragment_containers.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class LettersByColumn {
 public:
  LettersByColumn() = default;
  explicit LettersByColumn(const FragmentList& letters) {
    for (const SmartFragmentPointer& letter : letters) Add(*letter);
  }

  void Add(const Fragment& letter) {
    const size_t last = StripOf(letter.box.right);
    if (strips_.size() <= last) strips_.resize(last + 1);
    for (size_t i = StripOf(letter.box.left); i <= last; ++i) {
      if (strips_[i].empty()) strips_[i].reserve(kUsualLetters);
      strips_[i].push_back(&letter);
    }
  }

  // Whether the test holds for a letter. It is to fail for all that share none of the columns, and
  // may be asked more than once about others.
  template <typename Test>
  bool AnyOf(int32_t left, int32_t right, Test test) const {
    const size_t end = std::min(StripOf(right) + 1, strips_.size());
    for (size_t i = StripOf(left); i < end; ++i) {
      if (std::ranges::any_of(strips_[i], [&](const Fragment* letter) { return test(*letter); })) {
        return true;
      }
    }
    return false;
  }

 private:
  static size_t StripOf(int32_t column) {
    constexpr int32_t kStripWidth = 64;
    return static_cast<size_t>(std::max(column, 0) / kStripWidth);
  }

  static constexpr size_t kUsualLetters = 8;  // of a strip

  EngineVector<EngineVector<const Fragment*>> strips_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LETTERS_BY_COLUMN_H_
