/*
 * Derives the character sizes in pixels from the resolution and two settings, and keeps them in
 * one global record that is replaced as a whole.
 */
#include "engine/lines/recognition_resolution.h"

#include <algorithm>

#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr int kPointsPerInch = 72;

constinit RecognitionResolution g_resolution;

// Small print at a low resolution still needs some rows to be read.
int MinCharHeight(int smallest_points, int y) {
  const int height = smallest_points * y / 152;
  // The floors make steps: with a smallest size of 5, 200 dots give 6, raised to 7, but 204 give
  // 6.
  if (y <= 150) return std::max(height, 3);
  return y <= 200 ? std::max(height, 7) : height;
}

}  // namespace

void SetRecognitionResolution(int x, int y) {
  const int smallest = SettingGet(Setting::kSmallestCharacter);
  const int largest = SettingGet(Setting::kLargestCharacter);
  g_resolution = {
      .x = x,
      .y = y,
      .min_char_height = MinCharHeight(smallest, y),
      .min_char_width = std::max(smallest * x / 288, 4),
      .max_char_height = static_cast<int32_t>(largest * y * 1.1 / kPointsPerInch),
      .max_char_width = 4 * largest * x / 360,
      .min_letter_gap = x / 44,
      .wide_gap = 3 * x / 8,
      .eleven_points = 11 * y / kPointsPerInch,
      .tall_letter_limit = 14 * y / kPointsPerInch * 3 / 4,
  };
}

void RecognitionSizesUpdate() {
  // Before the first page x is 0, and there is nothing to work out again.
  if (g_resolution.x > 0) SetRecognitionResolution(g_resolution.x, g_resolution.y);
}

const RecognitionResolution& CurrentResolution() {
  return g_resolution;
}

}  // namespace dorvane
