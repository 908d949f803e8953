#include "datakit/letter_score.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

namespace dorvane::datakit {
namespace {

TEST(LetterScore, CountsLookAlikesAsRightAndNamesTheWorst) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  const LetterScores scores = ScoreLetters(characters, [](const LetterSample& sample) -> int {
    const Rect whole = {0, 0, sample.image.width - 1, sample.image.height - 1};
    EXPECT_EQ(sample.image.InkBox(), whole);
    EXPECT_LT(sample.x_height, sample.capital_height);
    if (sample.code == 'H') {
      EXPECT_NEAR(sample.baseline, sample.image.height - 1, 1);
    }
    if (sample.code == 'e' && sample.dpi == 200) return 'c';
    if (sample.code == 'Q' && sample.points == 8) return 0;
    return sample.code == 'l' ? 'I' : sample.code;
  });
  ASSERT_GT(scores.characters.size(), 120u);  // accented letters, too
  for (const auto& character : scores.characters) EXPECT_GE(character.samples, 100);
  EXPECT_EQ(scores.characters[0].code, 'e');
  EXPECT_EQ(scores.characters[0].right * 3, scores.characters[0].samples * 2);
  EXPECT_EQ(scores.characters[2].Share(), 1);
  std::ostringstream text;
  PrintScores(scores, text);
  EXPECT_NE(text.str().find("confusions:  e as c 40  Q as nothing 24\n"), std::string::npos)
      << text.str();
}

}  // namespace
}  // namespace dorvane::datakit
