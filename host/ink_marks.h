// Finds the dots of a leader, or a hyphen, in a strip of the page image to the right of a letter.
#ifndef DORVANE_HOST_INK_MARKS_H_
#define DORVANE_HOST_INK_MARKS_H_

#include <cstdint>
#include <vector>

namespace dorvane {

// A page's image: the first pixel in the highest bit, ink = 1.
struct InkImage {
  const uint8_t* data = nullptr;
  int32_t row_bytes = 0;
  int32_t height = 0;

  bool IsInk(int32_t x, int32_t y) const {
    return (data[static_cast<int64_t>(y) * row_bytes + x / 8] & 0x80 >> x % 8) != 0;
  }
};

struct InkStrip {
  int32_t left, width;
  int32_t baseline;      // the row below the letters
  int32_t glyph_height;  // how far above it marks begin at most
};

struct InkMark {
  int32_t left, top, width, height;
};

// At most `most` marks, from the left. What lies above one another in a column is one mark for a
// hyphen, and for a leader only its topmost piece counts. The strip may reach beyond the image.
enum class InkMarkKind { kLeader, kHyphen };
std::vector<InkMark> FindInkMarks(const InkImage& image, const InkStrip& strip, InkMarkKind kind,
                                  int32_t most);

}  // namespace dorvane

#endif  // DORVANE_HOST_INK_MARKS_H_
