// What the page's resolution means for its letters: the sizes, in pixels, by which recognition
// tells marks, letters and larger things apart.
#ifndef DORVANE_ENGINE_LINES_RECOGNITION_RESOLUTION_H_
#define DORVANE_ENGINE_LINES_RECOGNITION_RESOLUTION_H_

#include <cstdint>

namespace dorvane {

struct RecognitionResolution {
  int32_t x = 0;  // dots per inch
  int32_t y = 0;

  // As many columns as these rows are high.
  int32_t Columns(int32_t rows) const { return (rows * x + y / 2) / y; }

  // What the settings expect of characters; see Setting::kSmallestCharacter.
  int32_t min_char_height = 0;
  int32_t min_char_width = 0;
  int32_t max_char_height = 0;
  int32_t max_char_width = 0;

  int32_t min_letter_gap = 0;
  int32_t wide_gap = 0;           // three eighths of an inch
  int32_t eleven_points = 0;      // the height of type of this size
  int32_t tall_letter_limit = 0;  // three quarters of 14 points
};

// Before the recognition of each page. Both in dots per inch, at least 1.
void SetRecognitionResolution(int x, int y);

const RecognitionResolution& CurrentResolution();

// After a change of the settings that say how large characters are.
void RecognitionSizesUpdate();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_RECOGNITION_RESOLUTION_H_
