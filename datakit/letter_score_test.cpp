/*
 * Runs both scorers with made-up classifiers whose mistakes are known, so the expected shares and
 * confusions can be worked out by hand. The classifiers also check the samples they are given.
 * Four faces count, with 30 samples each, which makes 120 for a character.
 */
#include "datakit/letter_score.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

namespace dorvane::datakit {
namespace {

using Readings = std::vector<int>;

// Four faces of two families, and one that doesn't count.
const std::vector<testkit::FontFile>& Fonts() {
  static const std::vector<testkit::FontFile> fonts = {
      testkit::InstalledFont("Caladea"),         testkit::InstalledFont("Caladea", "Italic"),
      testkit::InstalledFont("Caladea", "Bold"), testkit::InstalledFont("Lato"),
      testkit::InstalledFont("Lato", "Italic"),
  };
  return fonts;
}

TEST(LetterScore, CountsLookAlikesAsRightAndNamesTheWorst) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  const auto read = [](const LetterSample& sample) -> Readings {
    const Rect whole = {0, 0, sample.image.width - 1, sample.image.height - 1};
    EXPECT_EQ(sample.image.InkBox(), whole);
    EXPECT_LT(sample.x_height, sample.capital_height);
    // An H stands on the line, so its baseline is the last row of the tight image, give or take a
    // pixel.
    if (sample.code == 'H') {
      EXPECT_NEAR(sample.baseline, sample.image.height - 1, 1);
    }
    // Wrong although e is there, since the first reading decides: 5 sizes, 2 shifts and 4 faces
    // make 40 misses. The Q below misses 3 resolutions by 2 by 4, or 24.
    if (sample.code == 'e' && sample.dpi == 200) return {'c', 'e'};
    if (sample.code == 'Q' && sample.points == 8) return {};
    return {sample.code == 'l' ? 'I' : sample.code};
  };
  const LetterScores scores = ScoreLetters(Fonts(), characters, read);
  ASSERT_GT(scores.characters.size(), 120u);  // accented letters, too
  // Three faces would give only 90, so all four must have the character.
  for (const auto& character : scores.characters) EXPECT_GE(character.samples, 100);
  EXPECT_EQ(scores.characters[0].code, 'e');
  // 40 of 120 are wrong and 80 right: 80 * 3 equals 120 * 2.
  EXPECT_EQ(scores.characters[0].right * 3, scores.characters[0].samples * 2);
  // Behind e and Q all is right, even the l that is read as I.
  EXPECT_EQ(scores.characters[2].Share(), 1);
  std::ostringstream text;
  PrintScores("read", scores, text);
  EXPECT_TRUE(text.str().starts_with("read: 99.")) << text.str();
  EXPECT_NE(text.str().find("confusions:  e as c 40  Q as nothing 24\n"), std::string::npos)
      << text.str();
}

TEST(LetterScore, AMarkMayStandBehindOtherReadings) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  const auto read = [](const LetterSample& sample) -> Readings {
    EXPECT_NE(sample.code, 'e');
    // The look-alike is a letter here, so this counts as wrong, while '-' for '_' is a mark and
    // counts as right.
    if (sample.code == '\'') return {'I'};
    if (sample.code == '_') return {'-'};
    return {',', sample.code};
  };
  const LetterScores scores = ScoreMarks(Fonts(), characters, read);
  ASSERT_EQ(scores.families.size(), 2u);
  EXPECT_EQ(scores.families[1].name, "Lato");
  EXPECT_EQ(scores.characters[0].code, '\'');
  EXPECT_EQ(scores.characters[0].right, 0);
  // The worst come first, so a full share in second place covers all that follow.
  EXPECT_EQ(scores.characters[1].Share(), 1);
  ASSERT_EQ(scores.confusions.size(), 1u);
  EXPECT_EQ(scores.confusions[0].read_as, 'I');
}

}  // namespace
}  // namespace dorvane::datakit
