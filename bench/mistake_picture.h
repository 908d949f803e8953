// Shows where a page was misread.
#ifndef DORVANE_BENCH_MISTAKE_PICTURE_H_
#define DORVANE_BENCH_MISTAKE_PICTURE_H_

#include <algorithm>
#include <string>
#include <string_view>

#include "testkit/overlay.h"
#include "testkit/read_page.h"
#include "testkit/reading_score.h"
#include "testkit/utf8.h"

namespace dorvane::testkit {

// Draws the mistakes of a reading onto a copy of its scan and writes that as a PNG. Draw may be
// called several times before WritePng, and each call adds to the same overlay. It turns places in
// the compared text into indices of letters, and then scales the boxes of those letters to the
// scan.
inline std::string ToUtf8(std::u32string_view text) {
  std::string result;
  for (const char32_t code : text) AppendUtf8(result, code);
  return result;
}

// The page as the engine got it, with its mistakes drawn over it: their letters in boxes, and above
// them the true text and what was read.
class MistakePicture {
 public:
  explicit MistakePicture(const PageScan& scan)
      : x_scale_(scan.x_scale), y_scale_(scan.y_scale), overlay_(ImageOf(scan)) {}

  void Draw(const ReadingScore& score, const PageReading& reading) {
    // The cap in letter_at is size() - 1, which would wrap round to a huge number if there were no
    // letters.
    if (reading.letters.empty()) return;
    const std::u32string read = ComparedText(reading.text);
    // Letters have no entries for spaces and line ends, so those before the place are taken off.
    // In "ab cd", place 4 has one space before it and gives letter 3.
    const auto letter_at = [&](size_t place) {
      const auto spaces =
          std::count_if(read.begin(), read.begin() + static_cast<ptrdiff_t>(place),
                        [](char32_t code) { return code == U' ' || code == U'\n'; });
      return std::min(place - static_cast<size_t>(spaces), reading.letters.size() - 1);
    };
    for (const ReadingMistake& mistake : score.mistakes) {
      const size_t first = letter_at(mistake.read_place);
      const size_t last = std::min(mistake.read_place + mistake.read.size(), read.size());
      // Where nothing was read, last equals first; the + 1 still boxes one letter, to show where
      // text was missed.
      const size_t end = std::max(letter_at(last), first + 1);
      for (size_t i = first; i < std::min(end, reading.letters.size()); ++i) {
        overlay_.Box(OnScan(reading.letters[i].box), kRed);
      }
      const Rect box = OnScan(reading.letters[first].box);
      overlay_.Label(box.left, box.top, ToUtf8(mistake.truth) + "/" + ToUtf8(mistake.read), kBlue);
    }
  }

  void WritePng(const std::string& path) const { overlay_.WritePng(path); }

 private:
  static PageImage ImageOf(const PageScan& scan) {
    PageImage image(scan.width, scan.height);
    // Copied row by row, as rows of the scan lie row_bytes apart, which needn't be the stride of
    // the image.
    for (int y = 0; y < image.height; ++y) {
      std::copy_n(scan.bits.data() + y * scan.row_bytes, image.stride, image.Row(y));
    }
    return image;
  }

  Rect OnScan(const HostRect& box) const {
    const auto scaled = [](int32_t at, double scale) { return static_cast<int32_t>(at * scale); };
    return {scaled(box.left, x_scale_), scaled(box.top, y_scale_), scaled(box.right, x_scale_),
            scaled(box.bottom, y_scale_)};
  }

  double x_scale_, y_scale_;
  Overlay overlay_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_BENCH_MISTAKE_PICTURE_H_
