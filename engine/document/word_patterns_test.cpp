#include "engine/document/word_patterns.h"

#include <gtest/gtest.h>

#include <string_view>

#include "engine/document/column_measures.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

class WordPatterns : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    reader_.SelectEnglish();
    PageDocumentNewPage();
  }
  void TearDown() override { PageDocumentNewPage(); }

  testkit::WordReader reader_;

  static DocZone& Zone() { return *CurrentDocument().page.zones.first; }
};

TEST_F(WordPatterns, LabelsBulletsAndNumbers) {
  const struct {
    WordPattern pattern;
    std::vector<std::string_view> words;
  } cases[] = {
      {WordPattern::kStars, {"*", "***"}},
      {WordPattern::kPluses, {"++"}},
      {WordPattern::kBullet, {"-", "o", "\x95", "\x02"}},
      {WordPattern::kNumbering, {"1.", "a)", "(12)", "iv.", "1.2.", "XV", "A-3", "l.", "[x]"}},
      {WordPattern::kDigitPattern, {"123-456", "-1", ">"}},
      {WordPattern::kLabel, {"Name:"}},
      {WordPattern::kNone,
       {"", "I", "1998", "12345", "A.B.", "1,234.50", "word", "At:12:", "well-known", "name:"}},
  };
  for (const auto& [pattern, words] : cases) {
    for (const std::string_view word : words) {
      EngineVector<DocChar> characters;
      for (const char c : word) characters.push_back({kNoConfidence, static_cast<uint8_t>(c), {}});
      EXPECT_EQ(ClassifyWordPattern(characters), pattern) << word;
    }
  }
}

TEST_F(WordPatterns, LinesWithMarkers) {
  testkit::ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("1.").Gap().Word("One").EndLine();
  page.Line(1, 180).Word("-one").EndLine();
  page.Line(1, 220).Word("One").Gap().Word("1.").EndLine();
  page.Line(1, 260).Leader('.', 200).Word("One").EndLine();
  page.End();
  const bool expected[] = {true, true, false, false};
  int i = 0;
  for (const DocLine& line : Zone().lines) {
    EXPECT_EQ(LineStartsWithMarker(line), expected[i]) << i;
    ++i;
  }
}

// Three lines of a column that begins at 300; the lines before it and behind it are in the way.
TEST_F(WordPatterns, ColumnsFindTheirAlignment) {
  const struct {
    TabKind kind;
    int starts[3];
    std::string_view words[3];
  } cases[] = {
      {TabKind::kLeft, {300, 300, 300}, {"one", "threes", "fivefifty"}},
      {TabKind::kRight, {420, 360, 300}, {"one", "threes", "fivefifty"}},
      {TabKind::kCentre, {360, 330, 300}, {"one", "threes", "fivefifty"}},
      {TabKind::kDecimal, {380, 360, 340}, {"7.25", "12.5", "123.125"}},
  };
  for (const auto& c : cases) {
    testkit::ToldPage page;
    page.Zone(1, {0, 100, 900, 500});
    for (int i = 0; i < 3; ++i) {
      page.Line(1, 140 + 40 * i).Word("ab").Gap(c.starts[i] - 40).Word(c.words[i]);
      page.Gap(700 - page.x()).Word("cd").EndLine();
    }
    page.End();
    CurrentDocument().fonts[0].char_width = 2000;  // as the characters are
    const DocLine& first = *Zone().lines.first;
    BlockColumn column = {.left = 300, .right = 480};
    ColumnKindChoose(column, first, 2);
    EXPECT_EQ(column.kind, c.kind);
    EXPECT_LE(column.misfit, 5);
    if (c.kind == TabKind::kDecimal) {
      EXPECT_EQ(column.alignment_x, 400);
    }
    const int32_t misfit = column.misfit;
    EXPECT_EQ(AlignmentMisfit(column, first, 2), misfit);
    ColumnMeasure(column, first, c.kind, 2);
    EXPECT_EQ(column.misfit, misfit);
  }
}

}  // namespace
}  // namespace dorvane
