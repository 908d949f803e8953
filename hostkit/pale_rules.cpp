#include "hostkit/pale_rules.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

namespace dorvane {
namespace {

// A row or column of pixels, with those beside it.
class PixelLine {
 public:
  PixelLine(Pix* pix, int32_t number, bool is_row) : pix_(pix), number_(number), is_row_(is_row) {}

  int32_t size() const { return is_row_ ? pixGetWidth(pix_) : pixGetHeight(pix_); }
  int32_t Grey(int32_t at, int32_t beside = 0) const {
    return is_row_ ? GET_DATA_BYTE(Row(number_ + beside), at)
                   : GET_DATA_BYTE(Row(at), number_ + beside);
  }
  void Set(int32_t at, int32_t grey) const {
    if (is_row_) {
      SET_DATA_BYTE(Row(number_), at, grey);
    } else {
      SET_DATA_BYTE(Row(at), number_, grey);
    }
  }

 private:
  l_uint32* Row(int32_t y) const { return pixGetData(pix_) + ptrdiff_t{y} * pixGetWpl(pix_); }

  Pix* pix_;
  int32_t number_;
  bool is_row_;
};

constexpr int32_t kBeside = 2;  // pixels from a rule to its ground: it is one or two thick

bool IsPaleOnGround(const PixelLine& line, int32_t at) {
  constexpr int32_t kLeast = 3, kMost = 90;  // of the contrast, which print exceeds
  const int32_t ground = std::min(line.Grey(at, -kBeside), line.Grey(at, kBeside));
  return ground - line.Grey(at) >= kLeast && ground - line.Grey(at) <= kMost;
}

// The last pixel of a rule, which others may cross.
int32_t EndOfRule(const PixelLine& line, int32_t at, int32_t step) {
  constexpr int32_t kCrossing = 2;
  int32_t end = at;
  for (; at >= 0 && at < line.size() && std::abs(at - end) <= kCrossing + 1; at += step) {
    if (IsPaleOnGround(line, at)) end = at;
  }
  return end;
}

// On a screen, a rule has the same grey all along. The edges of what was scanned have not.
bool IsEven(const PixelLine& line, int32_t first, int32_t last) {
  constexpr int32_t kEven = 6;
  const int32_t middle = line.Grey((first + last) / 2);
  int32_t even = 0;
  for (int32_t at = first; at <= last; ++at) even += std::abs(line.Grey(at) - middle) <= kEven;
  return 4 * even >= 3 * (last - first);
}

void RemoveRules(const PixelLine& line) {
  constexpr int32_t kShortest = 60, kStep = 24;  // longer than any letter
  for (int32_t at = 0; at < line.size(); at += kStep) {
    if (!IsPaleOnGround(line, at)) continue;
    const int32_t first = EndOfRule(line, at, -1), last = EndOfRule(line, at, 1);
    if (last - first < kShortest || !IsEven(line, first, last)) continue;
    for (int32_t i = first; i <= last; ++i) line.Set(i, line.Grey(i, -kBeside));
  }
}

}  // namespace

void RemovePaleRules(Pix* grey) {
  for (const bool is_row : {true, false}) {
    const int32_t lines = is_row ? pixGetHeight(grey) : pixGetWidth(grey);
    for (int32_t i = kBeside; i < lines - kBeside; ++i) RemoveRules(PixelLine(grey, i, is_row));
  }
}

}  // namespace dorvane
