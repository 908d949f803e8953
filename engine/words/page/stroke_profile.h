// How far the ink of a character reaches to both sides of its stem, from top to bottom. That tells
// strokes and round characters apart, whose flags, feet and waists are a few pixels: 1 from l, 0
// from O, 5 from S. Others are told better by all their ink (letter_shade.h).
#ifndef DORVANE_ENGINE_WORDS_PAGE_STROKE_PROFILE_H_
#define DORVANE_ENGINE_WORDS_PAGE_STROKE_PROFILE_H_

#include <array>
#include <cstddef>

#include "engine/classify/letter.h"

namespace dorvane {

// In parts of its height: left and right in turn, from the top. The last one is that height, as a
// part of small letters', once it's known (type_heights.h).
inline constexpr size_t kProfileBands = 8;
using StrokeProfile = std::array<float, 2 * kProfileBands + 1>;

StrokeProfile StrokeProfileOf(const Letter& letter, const Rect& box);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_STROKE_PROFILE_H_
