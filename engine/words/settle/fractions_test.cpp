/*
 * Loads a small character set, runs SettleFractions over made words and compares their texts with
 * the table.
 */
#include "engine/words/settle/fractions.h"

#include <gtest/gtest.h>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/made_word.h"

namespace dorvane {
namespace {

TEST(Fractions, FollowNumbers) {
  // Only 0 and 1 get the class of digits here. A failed load ends the test at once, but a failed
  // comparison doesn't, so the set is still freed at the end.
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 'i'},
                                       {.code = 'o'},
                                       {.code = 't'},
                                       {.code = '0', .char_class = kDigit},
                                       {.code = '1', .char_class = kDigit},
                                       {.code = kHalf, .char_class = kAfterDigit}}));
  const struct { const char *read, *text; } kCases[] = {{"io\xBD", "10\xBD"}, {"to\xBD", "to\xBD"}};
  for (const auto& [read, text] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    SettleFractions(*word);
    EXPECT_EQ(word.Text(), text);
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
