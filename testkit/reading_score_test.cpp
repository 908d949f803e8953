#include "testkit/reading_score.h"

#include <gtest/gtest.h>

#include <sstream>

namespace dorvane::testkit {
namespace {

TEST(ReadingScore, TellsEachMistakeAndTheFewestChanges) {
  const struct {
    const char* truth;
    const char* read;
    int wrong;
    const char* kinds;
  } cases[] = {
      {"same  text \n\nhere\n", "same text\nhere", 0, ""},
      {"modern corner", "modem corner", 2, "rn as m"},
      {"a word", "aword", 1, "␣ as nothing"},
      {"two\nlines", "two lines", 1, "\\n as ␣"},
      {"", "dirt", 4, "nothing as dirt"},
      {"lost", "", 4, "lost as nothing"},
  };
  for (const auto& c : cases) {
    const ReadingScore score = ScoreReading(c.truth, c.read);
    EXPECT_EQ(score.wrong, c.wrong) << c.truth;
    std::ostringstream out;
    PrintScore("page", score, out);
    EXPECT_EQ(out.str().find(c.kinds) != std::string::npos, true) << out.str();
    EXPECT_EQ(score.mistakes.size(), c.wrong == 0 ? 0u : 1u) << c.truth;
  }
  EXPECT_EQ(ScoreReading("Case", "cAse", LetterCase::kIgnored).wrong, 0);
}

}  // namespace
}  // namespace dorvane::testkit
