/*
 * Prints the three signs and a number of lookalikes in three fonts, gives each a weak reading of
 * x, and checks that ReadComparisonSign replaces it for ≤, ≥ and ≠ alone.
 */
#include "engine/classify/comparison_sign.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/printed_letters.h"

namespace dorvane {
namespace {

TEST(ComparisonSign, IsToldFromWhatLooksLikeIt) {
  // ReadComparisonSign returns at once unless 16 is a known character, so the signs have to be
  // loaded before anything is read.
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 16}, {.code = 17}, {.code = 18}, {.code = 'x'}}));
  const struct {
    char32_t printed;
    std::string text;
  } kCases[] = {{U'≤', "\x11"}, {U'≥', "\x12"}, {U'≠', "\x10"}, {U'<', "x"}, {U'#', "x"},
                {U'=', "x"},    {U'‡', "x"},    {U'±', "x"},    {U'2', "x"}, {U'Z', "x"},
                {U'C', "x"},    {U'€', "x"},    {U'E', "x"},    {U'5', "x"}};
  for (const char* family : {"DejaVu Sans", "DejaVu Serif", "Liberation Sans"}) {
    testkit::Font font({.font = testkit::InstalledFont(family), .points = 11}, 300);
    for (const auto& [printed, text] : kCases) {
      Letter letter;
      testkit::PrintLetter(letter, printed, font, 1);
      // 200 lies below the 500 from which a reading is left alone, so its confidence can't be why
      // an x stays.
      GuessInsertCode(letter, 'x', 200, kFromClassifier);
      ReadComparisonSign(letter);
      EXPECT_EQ(letter.Text(), text) << family << ' ' << static_cast<uint32_t>(printed);
      LetterFreeContents(letter);
    }
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
