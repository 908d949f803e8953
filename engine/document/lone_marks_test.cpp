/*
 * Builds small pages whose lines hold marks at chosen places, runs DropLoneMarks on them and
 * compares the text that is left. A case writes '@' where its mark belongs. Once the page has
 * ended, Shrink gives each '@' of the first zone the mark's code and size, and only then are the
 * marks dropped. Every case goes through the one document that CurrentDocument returns. Many cases
 * differ from a neighbour in little more than the gap, the size or the code, which shows where the
 * line between dirt and text is drawn.
 */
#include "engine/document/lone_marks.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// No word of a case may hold this character for its own sake, as Shrink replaces it wherever it
// stands.
constexpr uint8_t kSpeck = '@';  // stands for the mark of each case

struct Mark {
  char code;
  int size;  // letters are 24 pixels high
};

void Shrink(const Mark& mark) {
  for (DocChar& character : CurrentDocument().page.zones.first->characters) {
    if (character.code != kSpeck) continue;
    character.code = static_cast<uint8_t>(mark.code);
    // Boxes include their last pixel, hence the 1: a mark of 5 pixels that begins at 100 ends at
    // 104.
    character.box.right = character.box.left + mark.size - 1;
    // Dashes are flat: one of 12 pixels is 4 high, one of 8 is 2. The bottom is kept, so the mark
    // stays at the foot of the box it replaces.
    const int height = mark.code == '-' ? mark.size / 3 : mark.size;
    character.box.top = character.box.bottom - height + 1;
  }
}

TEST(LoneMarks, OnlyDustAndHolesGo) {
  constexpr int kFar = 200, kBlank = 12, kPlace = 36;
  constexpr char kBullet = static_cast<char>(kBulletMark);
  struct Word {
    std::string_view text;
    // In pixels; 0 adds no gap, as for the last word of a line.
    int gap;  // behind it
  };
  struct Case {
    const char* what;
    Mark mark;
    std::vector<std::vector<Word>> lines;
    std::string left;
  };
  std::vector<Case> cases = {
      {"dust in the white of a table",
       {kBullet, 5},
       {{{"Rent", kFar}, {"@", kFar}, {"725.00", 0}}},
       "Rent 725.00/"},
      {"dust at the beginning and the end",
       {'+', 6},
       {{{"@", kFar}, {"Rent", 0}}, {{"Gas", kFar}, {"@", 0}}, {{"Oil", 0}}},
       "Rent/Gas/Oil/"},
      {"dust before an amount", {'.', 5}, {{{"Rent", kFar}, {"@", kBlank}, {"5", 0}}}, "Rent 5/"},
      {"a hole", {kBullet, 50}, {{{"@", kBlank}, {"Rent", 0}}}, "Rent/"},
      {"a dash in a cell", {'-', 12}, {{{"Rent", kFar}, {"@", kFar}, {"5", 0}}}, "Rent - 5/"},
      {"a short dash among the figures of its column",
       {'-', 8},
       {{{"Rent", kFar}, {"7", 0}}, {{"Fuel", kFar}, {"@", 0}}, {{"Food", kFar}, {"4", 0}}},
       "Rent 7/Fuel -/Food 4/"},
      {"a short dash beside them",
       {'-', 8},
       {{{"Rent", kFar}, {"7", 0}}, {{"Fuel", kFar + 50}, {"@", 0}}, {{"Food", kFar}, {"4", 0}}},
       "Rent 7/Fuel/Food 4/"},
      {"dots in a column",
       {'.', 5},
       {{{"Rent", kFar}, {"@", 0}}, {{"Fuel", kFar}, {"@", 0}}},
       "Rent ./Fuel ./"},
      {"a dot between words", {'*', 6}, {{{"Hall", kBlank}, {"@", kBlank}, {"2", 0}}}, "Hall * 2/"},
  };
  const std::vector<Word> sentence = {{"The", kBlank},   {"hall", kBlank}, {"was", kBlank},
                                      {"let", kBlank},   {"to", kBlank},   {"two", kBlank},
                                      {"clubs", kBlank}, {"again", 0}};
  const auto with_mark = [&sentence](int gap) {
    std::vector<Word> line = sentence;
    // The last word has a gap of 0, so nothing would part the mark from it without this.
    line.back().gap = gap;
    line.push_back({"@", 0});
    return std::vector<std::vector<Word>>{line, sentence};
  };
  constexpr std::string_view kText = "The hall was let to two clubs again";
  // The mark brings its own blank, so that an empty one leaves no blank behind "again".
  const auto expected = [&](std::string_view mark) {
    return std::string(kText) + std::string(mark) + "/" + std::string(kText) + "/";
  };
  cases.push_back({"a pen's stroke beside the text", {'/', 30}, with_mark(kFar), expected("")});
  cases.push_back({"a slash at the end of a line", {'/', 20}, with_mark(kBlank), expected(" /")});
  cases.push_back({"a brace behind the wide blank of a typewriter",
                   {'{', 30},
                   with_mark(3 * kBlank),
                   expected(" {")});
  // In the expected text the end of a line is a slash too: "Soup / //" is two ticks that stay and
  // then the line's end.
  cases.push_back({"ticks in a row, the last one beside the text",
                   {'/', 20},
                   {sentence, {{"Soup", kFar}, {"@", 4 * kFar}, {"@", 0}}},
                   std::string(kText) + "/Soup / //"});
  // Letter and gap are those of the next case. Just the size differs: 50 pixels against 24, the
  // height of letters.
  cases.push_back({"the rim of a hole", {'C', 50}, with_mark(kFar), expected("")});
  cases.push_back({"a letter beside the text", {'C', 24}, with_mark(kFar), expected(" C")});
  const std::vector<Word> command = {{"install", kPlace}, {"package", 0}};
  cases.push_back({"a full stop as a word of typed lines",
                   {'.', 5},
                   {command, command, command, {{"add", kPlace}, {"@", 0}}},
                   "install package/install package/install package/add ./"});
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [what, mark, lines, left] : cases) {
    testkit::ToldPage page;
    page.Zone(1, {100, 100, 1400, 500});
    // With 60 pixels from line to line, the four lines of the longest case stand at 200 to 380,
    // inside the zone that ends at 500.
    int baseline = 200;
    for (const std::vector<Word>& line : lines) {
      page.Line(1, baseline);
      for (const auto& [text, gap] : line) {
        page.Word(text);
        if (gap > 0) page.Gap(gap);
      }
      page.EndLine();
      baseline += 60;
    }
    page.End();
    // The page has to be complete by now, since Shrink changes the characters that are already in
    // the document.
    Shrink(mark);
    DropLoneMarks();
    EXPECT_EQ(testkit::TextOf(*CurrentDocument().page.zones.first), left) << what;
  }
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
