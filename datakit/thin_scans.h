// Some words as a thin scan has them, and the same words as they were printed.
#ifndef DORVANE_DATAKIT_THIN_SCANS_H_
#define DORVANE_DATAKIT_THIN_SCANS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "testkit/font.h"

namespace dorvane::datakit {

struct ThinScan {
  static constexpr size_t kMargin = 16;

  size_t width = 0;          // even, as the height is
  std::vector<uint8_t> ink;  // a byte a pixel, with at least `kMargin` pixels of paper around it
  std::vector<uint8_t> printed;  // at twice the resolution
  std::vector<float> weights;    // how much each of these pixels counts
};

class ThinScans {
 public:
  // Of words as texts have them, with marks, figures and codes among them.
  ThinScans();

  // The same seed gives the same words in the same font.
  ThinScan Draw(const std::vector<testkit::FontFile>& fonts, uint32_t seed) const;

 private:
  class Random;
  // Of a language whose words aren't at hand.
  struct Letters {
    std::u32string by_frequency, all;
    int code_page;
  };

  static std::u32string Any(std::u32string_view characters, size_t most, Random& random);
  std::u32string Word(Random& random) const;
  std::u32string WordWithMarks(Random& random) const;
  std::u32string Text(size_t length, const testkit::Font& font, Random& random) const;

  std::vector<std::u32string> words_;
  std::vector<Letters> letters_;
};

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_THIN_SCANS_H_
