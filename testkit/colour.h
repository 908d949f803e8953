// Colours of pictures that tests look at or read.
#ifndef DORVANE_TESTKIT_COLOUR_H_
#define DORVANE_TESTKIT_COLOUR_H_

#include <cstdint>

namespace dorvane::testkit {

struct Colour {
  uint8_t red, green, blue;
};
inline constexpr Colour kBlack = {0, 0, 0};
inline constexpr Colour kWhite = {255, 255, 255};
inline constexpr Colour kRed = {220, 20, 30};
inline constexpr Colour kGreen = {0, 140, 60};
inline constexpr Colour kBlue = {20, 70, 230};
inline constexpr Colour kOrange = {240, 130, 0};
inline constexpr Colour kPurple = {150, 30, 180};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_COLOUR_H_
