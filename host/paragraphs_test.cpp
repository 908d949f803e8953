/*
 * Checks MarkParagraphs on small pages that are written as strings. AddLines turns such a string
 * into the lines of a VeldText zone, Marked has the text parsed and marked and writes it back as a
 * string, and a table of cases says what must come out. The character classes have to be loaded
 * first, as the marker asks them for small letters and ends of sentences.
 */
#include "host/paragraphs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/character_set_writer.h"
#include "testkit/engine_fixture.h"
#include "testkit/veld_text.h"

namespace dorvane {
namespace {

using testkit::VeldText;

// The page's lines, each ended by '/', with one more where an empty line follows.
std::string Marked(const VeldText& text) {
  VELD_STPAGE page;
  ParseVeld2Obj(text.Page(), page, nullptr);
  MarkParagraphs(page);
  std::string marked;
  // A lambda can't name itself, so it's handed itself to go down into the cells, whose lines
  // follow those of their zone.
  const auto add = [&](const auto& self, const VELD_TZONE& zone) -> void {
    for (const VELD_CBOX& box : zone.boxes) {
      if (!box.line) marked += static_cast<char>(box.character);
      if (box.ends_line) marked += box.space_follows ? "//" : "/";
    }
    for (const VELD_TZONE& cell : zone.cells) self(self, cell);
  };
  for (const VELD_TZONE& zone : page.zones) add(add, zone);
  return marked;
}

// In a zone's lines, '/' ends one within a paragraph, '|' a paragraph, '=' one with room below. '>'
// begins an indented one. A '_' is a wide gap.
void AddLines(std::string_view lines, VeldText& text) {
  int baseline = 100;
  while (!lines.empty()) {
    // One of the three marks has to end the last line too, because end is used as an index below.
    const size_t end = lines.find_first_of("/|=");
    const bool is_indented = lines[0] == '>';
    const int line_feeds = lines[end] == '=' ? 2 : 1;
    text.Line(baseline, is_indented ? 50 : 10);
    for (const char character : lines.substr(is_indented, end - is_indented)) {
      // Four spaces are enough for kWideGap, which is 3, so the line can count as a row of a
      // table.
      character == '_' ? text.Space(4) : text.Word({&character, 1});
    }
    text.EndLine(lines[end] == '/' ? 'S' : 'H', line_feeds);
    baseline += 20 * line_feeds;
    lines.remove_prefix(end + 1);
  }
}

class Paragraphs : public testkit::EngineTest {};

TEST_F(Paragraphs, AreSetApart) {
  std::vector<testkit::CharacterRow> alphabet = {{.code = '.', .char_class = kSentenceEnd}};
  for (int letter = 'a'; letter <= 'z'; ++letter) alphabet.push_back({.code = letter});
  ASSERT_TRUE(testkit::LoadCharacters(alphabet));
  // In "rows of a table set wide" both pitches are 40, so the usual one is 40; 80 <= 120 takes the
  // room from A and B, and only C keeps it before D. In "groups of rows" they are 20, 40 and 20:
  // 80 <= 60 fails, and the groups stay apart.
  const struct {
    const char* what;
    std::vector<std::string_view> zones;
    std::string expected;
    char kind = 'C';
  } cases[] = {
      {"paragraphs", {"A/b.|C/d.|"}, "A/b.//C/d./"},
      {"a heading", {"A|B/c|"}, "A//B/c/"},
      {"a list below a text", {"A/b|C|D|E|"}, "A/b//C/D/E/"},
      {"short replies in indented text", {">A|>B|>C/d|>E|>F|"}, "A//B//C/d//E//F/"},
      {"short replies without an indent", {"A/b|\"C\"|\"D\"|E|"}, "A/b//\"C\"//\"D\"/E/"},
      {"a list in indented text", {">A/b|C|D|"}, "A/b//C/D/"},
      {"lines with room between them", {"A|B=C|"}, "A/B//C/"},
      {"rows of a table set wide", {"A_a=B_b=C_c=D|"}, "Aa/Bb/Cc//D/"},
      {"groups of rows", {"A_a|B_b=C_c|D_d|"}, "Aa/Bb//Cc/Dd/"},
      {"a row apart", {"A_a|B_b=C_c|"}, "Aa/Bb//Cc/"},
      {"what only seems to be a new paragraph", {"A/b.|c/d|"}, "A/b./c/d/"},
      {"a column that runs on", {"A/b|", "c/d|"}, "A/b/c/d/"},
      {"one that doesn't", {"A/b.|", "c/d|"}, "A/b.//c/d/"},
      {"a column that ends behind a first line", {"A/b.|C|", "d/e.|"}, "A/b.//C/d/e./"},
      {"a column that begins with a last line", {"A/b|", "c.|D/e|"}, "A/b/c.//D/e/"},
      {"a column that begins with a name", {">A/b|", "C/d.|>E/f.|"}, "A/b/C/d.//E/f./"},
      {"a stanza whose even lines are indented", {"A/>B|C/>D=E/>F|G/>H|"}, "A/B/C/D//E/F/G/H/"},
      {"short zones", {"A|", "b|"}, "A//b/"},
      {"cells of a table", {"A|", "B|"}, "A/B/", 'c'},
  };
  for (const auto& [what, zones, expected, kind] : cases) {
    VeldText text;
    // The table's own zone comes before those of its cells.
    if (kind == 'c') text.Zone(0, 'T');
    int order = 0;
    for (const std::string_view lines : zones) AddLines(lines, text.Zone(++order, kind));
    EXPECT_EQ(Marked(text), expected) << what;
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
