// The ink of a word or a letter on the page, in grey, so that it can be compared with another one:
// the ragged edges of worn print count less than strokes do.
#ifndef DORVANE_ENGINE_WORDS_PAGE_WORD_PICTURE_H_
#define DORVANE_ENGINE_WORDS_PAGE_WORD_PICTURE_H_

#include <cstddef>
#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

class WordPicture {
 public:
  struct Shift {
    Shift operator-() const { return {-x, -y}; }
    friend bool operator==(const Shift&, const Shift&) = default;

    int x = 0, y = 0;
  };

  explicit WordPicture(const Rect& box);  // on the current page

  // Where the other one lies when both agree best.
  Shift ShiftTo(const WordPicture& other) const;

  // How much both differ in some columns of the page, which belong to this one, as a part of their
  // ink. The other one may lie a pixel beside the shift. Tries no further when they differ by no
  // more than `enough`.
  float DifferenceFrom(const WordPicture& other, Shift shift, int left, int right,
                       float enough) const;
  float DifferenceFrom(const WordPicture& other, Shift shift, float enough) const {
    return DifferenceFrom(other, shift, box_.left, box_.right, enough);
  }

 private:
  const uint8_t* Row(int y) const {
    return cells_.data() + static_cast<size_t>(y) * static_cast<size_t>(box_.Width());
  }
  // Or infinity as soon as it is above `limit`.
  float DifferenceAt(const WordPicture& other, Shift shift, int left, int right, float limit) const;

  Rect box_;  // with a white frame
  EngineVector<uint8_t> cells_;
  int64_t ink_ = 0;  // the squares of all cells
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_WORD_PICTURE_H_
