#include "engine/prep/sorted_list.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/fragments/fragment_shape.h"

namespace dorvane {
namespace {

// How much ink a letter has in each part of its box.
class LetterLook {
 public:
  explicit LetterLook(Fragment& letter) {
    const RunShape& shape = FragmentGetShape(letter);
    box_ = shape.box;
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      const int32_t row = (y - box_.top) * kParts / box_.Height();
      for (const ShapeRun& run : shape.Row(y)) {
        for (int32_t x = run.first; x <= run.last; ++x) {
          const int32_t column = (x - box_.left) * kParts / box_.Width();
          ++ink_[static_cast<size_t>(row * kParts + column)];
        }
      }
    }
  }

  bool IsLike(const LetterLook& other) const {
    constexpr double kMostDifferent = 0.14;
    if (box_.IsEmpty() || other.box_.IsEmpty() || !AreNear(box_.Width(), other.box_.Width()) ||
        !AreNear(box_.Height(), other.box_.Height())) {
      return false;
    }
    const double area = Area(), other_area = other.Area();
    double difference = 0;
    for (size_t i = 0; i < ink_.size(); ++i) {
      difference += std::abs(ink_[i] / area - other.ink_[i] / other_area);
    }
    return difference < kMostDifferent;
  }

 private:
  static constexpr int32_t kParts = 6;  // of its width, and of its height
  static constexpr size_t kAreas = kParts * kParts;

  static bool AreNear(int32_t a, int32_t b) { return 8 * std::abs(a - b) <= std::max(a, b) + 8; }
  double Area() const { return static_cast<double>(box_.Width()) * box_.Height(); }

  Rect box_;
  std::array<int32_t, kAreas> ink_ = {};
};

}  // namespace

bool IsSortedList(const EngineVector<FirstLetters>& columns) {
  constexpr int kFewestAlike = 3;
  constexpr int kOrder = 6;  // names in their order beside other words reach half of it
  constexpr ptrdiff_t kNearest = 1, kNear = 3, kLongList = 30;
  EngineVector<LetterLook> known;
  int alike = 0, scattered = 0;
  bool changes = false;  // within a column: that of "the house, the key" doesn't
  ptrdiff_t left = 0;
  for (const FirstLetters& column : columns) left += std::ssize(column);
  for (const FirstLetters& column : columns) {
    for (Fragment* const letter : column) {
      const LetterLook look(*letter);
      const auto is_like = [&look](const LetterLook& other) { return look.IsLike(other); };
      // A worn letter may look unlike its neighbour. Short lists have letters alike by chance.
      const ptrdiff_t near = std::ssize(known) < kLongList ? kNearest : kNear;
      const auto first = known.end() - std::min(std::ssize(known), near);
      if (std::any_of(first, known.end(), is_like)) {
        ++alike;
      } else {
        scattered += std::ranges::any_of(known, is_like);
        changes |= letter != column.front();
      }
      known.push_back(look);
      if (scattered > 0 && alike + --left <= kOrder * scattered) return false;
    }
  }
  const bool is_marked = alike + 1 == std::ssize(known);  // with the same sign at each entry
  return alike >= kFewestAlike && (is_marked || (changes && alike > kOrder * scattered));
}

}  // namespace dorvane
