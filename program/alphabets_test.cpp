/*
 * Builds two readings of one page from short strings, with a doubt for each line, and checks the
 * grouping of languages, the merged text and the list of lines taken over.
 */
#include "program/alphabets.h"

#include <gtest/gtest.h>

#include <string_view>

#include "hostkit/host_page.h"

namespace dorvane {
namespace {

// Each line 50 rows below the one before it, with the doubt of its letters.
struct ReadLine {
  std::u16string_view text;
  uint8_t doubt;
  int x = 0;
};

void Add(const std::vector<ReadLine>& lines, CLetterCont& letters) {
  uint16_t baseline = 0;
  for (const ReadLine& line : lines) {
    baseline += 50;
    auto x = static_cast<uint16_t>(line.x);
    for (const char16_t character : line.text) {
      LETTER letter = {};
      letter.x = x += 20;
      letter.width = 18;
      letter.height = letter.font_height = 30;
      letter.baseline = baseline;
      letter.code = character;
      letter.confidence = line.doubt;
      // The next character in the code page serves as the alternative, so a letter's origin can be
      // told after the merge.
      const char16_t alternative[] = {static_cast<char16_t>(character + 1), 0};
      letters.insertAltern(&letter.alternatives, &letter.alternative_count, 0, alternative, 0);
      letters.AddLetter(letter);
    }
    letters.AddLineEnd();
  }
}

TEST(Alphabets, LanguagesOfOneAreReadTogether) {
  using enum HostLanguage;
  const std::vector<std::vector<HostLanguage>> expected = {
      {kRussian}, {kEnglish, kFrench}, {kVietnamese}, {kPolish}};
  EXPECT_EQ(ByAlphabet({kRussian, kEnglish, kVietnamese, kPolish, kFrench}), expected);
}

TEST(Alphabets, EveryLineIsInTheOneThatKnowsIt) {
  CLetterCont latin, cyrillic;
  // Certainties are 1 to 0.6, 0.4 to 1, 1 to 1 and 1 to 0.7. The last line would lose by 0.5 to 1,
  // but its counterpart starts 200 further right, beyond the height of 30.
  Add({{u"year", 0}, {u"rop", 60}, {u"Mec", 0}, {u"end", 0}, {u"one", 50}}, latin);
  Add({{u"уеаг", 40}, {u"год", 0}, {u"мес", 0}, {u"епd", 30}, {u"опе", 0, 200}}, cyrillic);
  CLetterCont before = latin;
  TakeSurerLines(latin, cyrillic);
  // The third is as sure in both and goes with the one before it; the last is another column.
  EXPECT_EQ(TextOf(latin), "year\nгод\nмес\nend\none\n");
  int32_t count = 0;
  const LETTER* letters = latin.GetText(&count);
  ASSERT_EQ(count, 16);
  // Letter 4 follows the four of "year", so it is the first Cyrillic one, and its alternative must
  // have come along.
  EXPECT_EQ(latin.Alternative(letters[4], 0), u"д");
  CLetterCont taken = TakenLines(latin, before);
  EXPECT_EQ(TextOf(taken), "год\nмес\n");
}

}  // namespace
}  // namespace dorvane
