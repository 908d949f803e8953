#include "engine/classify/stems_of_m.h"

#include <gtest/gtest.h>

#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/glyph_image.h"
#include "testkit/page_image.h"

namespace dorvane {
namespace {

TEST(StemsOfM, AnRKeepsTheNFartherOff) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 'm', .char_class = kSmallLetter},
                                       {.code = 'n', .char_class = kSmallLetter},
                                       {.code = 'r', .char_class = kSmallLetter},
                                       {.code = 'w', .char_class = kSmallLetter}}));
  const struct {
    const char *top, *stems, *feet;
    const char *first, *second, *text;
  } kCases[] = {
      {"####.###..###..", ".##...##...##..", "####.####.####.", "rn", "m", "m"},
      {"####.####..###..", ".##....##...##..", "##########.####.", "m", "rn", "rn"},
      {"####.####..###..", ".##.........##..", "##########.####.", "m", "rn", "m"},  // worn
      {"####.####..###..", ".##....##...##..", "##########.####.", "w", "rn", "w"},
      {"###.##.###..###.", ".##...##...##...", "####.####.####..", "m", "rn", "rn"},  // its arm
  };
  for (const auto& [top, stems, feet, first, second, text] : kCases) {
    Letter letter;
    letter.glyph = testkit::GlyphFromImage(testkit::PageImage::FromText(
        {top, top, stems, stems, stems, stems, stems, stems, stems, feet}));
    GuessInsert(letter, first, nullptr, 700, kFromClassifier);
    GuessInsert(letter, second, nullptr, 650, kFromClassifier);
    TellMFromRn(letter);
    EXPECT_EQ(letter.Text(), text) << stems;
    LetterFreeContents(letter);
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
