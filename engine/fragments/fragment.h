// A Fragment is one connected component of ink on the page. The line builder groups fragments into
// text lines; the recognition stage turns those of a finished line into blobs.
//
// Several containers hold the same fragment at once, so it is passed around by
// SmartFragmentPointer, and it ends with the last of them.
#ifndef DORVANE_ENGINE_FRAGMENTS_FRAGMENT_H_
#define DORVANE_ENGINE_FRAGMENTS_FRAGMENT_H_

#include <cstdint>
#include <utility>

#include "engine/bitmap/run_shape.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct RegionQuery;

using FragmentBox = Rect;

// What the line builder found out about a fragment from its size and place.
enum class FragmentType : uint8_t {
  kNone = 0,
  kSmall = 6,
  kTallThin = 7,  // at least 4 times as tall as wide
  kTall = 8,
  kWide = 9,           // more than twice as wide as tall
  kBeforeText = 10,    // an initial, or left of the text of two lines, and placed in one of them
  kBehindText = 11,    // right of the end of both neighbouring lines, and left over
  kLeftoverBar = 12,   // more than 8 times as tall as wide, and left over
  kRebuiltPiece = 14,  // cut free from a rule line that ran through it
};

// Its part in the words of its line.
enum class FragmentClass : uint8_t {
  kNone = 0,
  kMark = 1,  // a small mark inside a word
  kOrdinary = 2,
  kWordStart = 4,
  kStacked = 5,  // belongs to a fragment before it, or to a dense band of small fragments
};

struct Fragment {
  // The query that found the fragment. Its shape is looked up through it, so it must outlive
  // that question.
  const RegionQuery* owner = nullptr;

  FragmentBox box = {};
  uint32_t pixel_count = 0;
  uint32_t run_count = 0;
  int32_t seed_column = 0;  // one of its pixels
  int32_t seed_row = 0;

  // False for a piece of another fragment: its shape can't be found in the image again.
  bool is_component = true;

  RunShape shape = {};            // empty until it is asked for; see fragment_shape.h
  bool shape_is_settled = false;  // it has been asked for, so that an empty one stays empty

  FragmentType type = FragmentType::kNone;
  FragmentClass word_class = FragmentClass::kNone;
  bool side_mark = false;  // stands on every other side of the vertical rules that cross its line
  int32_t row_offset = 0;  // row + row_offset is the row after deskewing

  uint32_t references = 0;  // kept by SmartFragmentPointer
};

// Ends a fragment that nobody refers to any more.
void FragmentFree(Fragment* fragment);

class SmartFragmentPointer {
 public:
  SmartFragmentPointer() = default;
  explicit SmartFragmentPointer(Fragment* fragment) : fragment_(fragment) {
    if (fragment_ != nullptr) ++fragment_->references;
  }
  SmartFragmentPointer(const SmartFragmentPointer& other) : SmartFragmentPointer(other.fragment_) {}
  SmartFragmentPointer(SmartFragmentPointer&& other) noexcept
      : fragment_(std::exchange(other.fragment_, nullptr)) {}
  SmartFragmentPointer& operator=(SmartFragmentPointer other) noexcept {
    std::swap(fragment_, other.fragment_);
    return *this;
  }
  ~SmartFragmentPointer() {
    if (fragment_ != nullptr && --fragment_->references == 0) FragmentFree(fragment_);
  }

  Fragment* get() const { return fragment_; }
  Fragment* operator->() const { return fragment_; }
  Fragment& operator*() const { return *fragment_; }
  explicit operator bool() const { return fragment_ != nullptr; }

  friend bool operator==(const SmartFragmentPointer&, const SmartFragmentPointer&) = default;

 private:
  Fragment* fragment_ = nullptr;
};

//   FragmentCreate({.owner = &query, .box = box, .pixel_count = 40, .run_count = 8});
SmartFragmentPointer FragmentCreate(Fragment fragment);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_FRAGMENTS_FRAGMENT_H_
