// Numbers with a fraction as PostScript and PDF read them: with a point, whatever the process's
// locale says.
#ifndef DORVANE_ENGINE_OUTPUT_FIXED_NUMBER_H_
#define DORVANE_ENGINE_OUTPUT_FIXED_NUMBER_H_

#include <charconv>
#include <cstdint>

namespace dorvane {

struct FixedNumber {
  explicit FixedNumber(float value) {
    constexpr int kDecimals = 6;
    *std::to_chars(text, text + sizeof text - 1, value, std::chars_format::fixed, kDecimals).ptr =
        0;
  }

  char text[64];  // room for the largest value
};

// The length of a row of pixels in points.
inline FixedNumber PictureLength(int32_t pixels, int32_t resolution) {
  constexpr float kPointsInInch = 72;
  return FixedNumber(static_cast<float>(pixels) / static_cast<float>(resolution) * kPointsInInch);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_FIXED_NUMBER_H_
