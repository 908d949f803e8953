/*
 * Sets several resolutions under the default settings and compares the character sizes that
 * result.
 */
#include "engine/lines/recognition_resolution.h"

#include <gtest/gtest.h>

#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

TEST(RecognitionResolution, GivesTheSizesOfCharacters) {
  struct Case {
    int dpi;
    int min_height, min_width, max_height, max_width;
  };
  // At 204 the least height is below that at 180, because the floor of 7 ends at 200.
  const Case cases[] = {
      {100, 3, 4, 110, 80}, {180, 7, 4, 198, 144}, {204, 6, 4, 224, 163}, {300, 9, 5, 330, 240}};
  SettingsDefaults();
  for (const Case& test : cases) {
    SetRecognitionResolution(test.dpi, test.dpi);
    const RecognitionResolution& sizes = CurrentResolution();
    EXPECT_EQ(sizes.min_char_height, test.min_height) << test.dpi;
    EXPECT_EQ(sizes.min_char_width, test.min_width) << test.dpi;
    EXPECT_EQ(sizes.max_char_height, test.max_height) << test.dpi;
    EXPECT_EQ(sizes.max_char_width, test.max_width) << test.dpi;
  }
  // The last case leaves 300: 14 * 300 / 72 is 58, and three quarters of it 43.
  EXPECT_EQ(CurrentResolution().tall_letter_limit, 43);
}

}  // namespace
}  // namespace dorvane
