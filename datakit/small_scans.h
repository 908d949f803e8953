// Small print as scanners and fax machines see it in black and white, and as it was meant.
#ifndef DORVANE_DATAKIT_SMALL_SCANS_H_
#define DORVANE_DATAKIT_SMALL_SCANS_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "testkit/font.h"
#include "testkit/page_image.h"

namespace dorvane::datakit {

class Random;

// Some lines that all edges may cut.
struct SmallScan {
  static constexpr int kWidth = 128, kHeight = 96;

  testkit::PageImage ink = {kWidth, kHeight};              // a coarse fax has each row twice
  testkit::PageImage printed = {2 * kWidth, 2 * kHeight};  // at twice the resolution
  // The character of Latin-1 at each 2 x 2 pixels of ink; 0 above and below, and for others.
  testkit::GreyImage letters = {kWidth / 2, kHeight / 2};
};

class SmallScans {
 public:
  // Of words as texts have them, with marks, figures and codes among them.
  SmallScans();

  // The same seed gives the same words in the same font.
  SmallScan Draw(const std::vector<testkit::FontFile>& fonts, uint32_t seed) const;

 private:
  // Of a language whose words aren't at hand.
  struct Letters {
    std::u32string by_frequency, all;
    int code_page;
  };

  static std::u32string Any(std::u32string_view characters, size_t most, Random& random);
  static std::u32string Number(Random& random);
  std::u32string Word(Random& random) const;
  std::u32string WordWithMarks(Random& random) const;

  std::vector<std::u32string> prose_;  // word after word
  std::vector<std::u32string> words_;
  std::vector<Letters> letters_;
};

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_SMALL_SCANS_H_
