/*
 * Checks the three decisions on letters drawn as rows of text. Two tests run their tables through
 * one template, which draws the art, adds two readings of 900 and 500, applies the decision and
 * compares the whole list that is left. The comma test varies size and resolution instead. A
 * decision that acts gives the winner 900 and the loser four fifths of it, 720; one that doesn't
 * act leaves 900 and 500.
 */
#include "engine/classify/ink_decisions.h"

#include <gtest/gtest.h>

#include <span>
#include <string>
#include <vector>

#include "engine/classify/letter_shape.h"
#include "engine/lines/recognition_resolution.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;

class InkDecisions : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    // Every character that a test inserts has to be in this set: GuessInsert refuses a text that
    // isn't known, and the reading would be missing from the list.
    ASSERT_TRUE(testkit::LoadCharacters({{.code = 'b'},
                                         {.code = 'h'},
                                         {.code = 'e'},
                                         {.code = 'c'},
                                         {.code = 'C', .char_class = kCapital},
                                         {.code = ','},
                                         {.code = '.'},
                                         {.code = 'x'}}));
  }
  void TearDown() override { CharacterSetsFree(); }
};

// A letter with two readings, of 900 and 500, and what is left of them.
struct TwoReadings {
  std::vector<std::string> art;
  const char* first;
  const char* second;
  const char* readings;
};

template <typename Decision>
void ExpectDecisions(Decision decide, std::span<const TwoReadings> cases) {
  for (const TwoReadings& test : cases) {
    DrawnLetter drawn(test.art);
    LetterStrokeWidth(drawn.letter);
    GuessInsert(drawn.letter, test.first, nullptr, 900, 1);
    GuessInsert(drawn.letter, test.second, nullptr, 500, 1);
    decide(drawn.letter);
    EXPECT_EQ(drawn.Readings(), test.readings)
        << test.first << ' ' << testing::PrintToString(test.art);
  }
}

TEST_F(InkDecisions, AnHIsOpenBelow) {
  const std::vector<std::string> b = {
      "##........", "##........", "##........", "##........", "##........", "##..####..",
      "##.######.", "####...###", "##......##", "##......##", "##......##", "##......##",
      "##......##", "####...###", "##.######.", "##..####..",
  };
  // Shares the stem and the upper part with the b, so that the lower end alone tells them apart.
  std::vector<std::string> h = b;
  for (size_t row = 8; row < h.size(); ++row) h[row] = "##......##";
  std::vector<std::string> broken_b = b;
  broken_b[14] = "##.....##.";
  broken_b[15] = "##....##..";
  const std::vector<std::string> bar(16, "##########");
  // A missing winner is added: b is not among h and x, yet comes out at 900. With x in front
  // nothing happens, and neither the solid bar nor the b with a gap in its bottom stroke changes
  // anything.
  const TwoReadings cases[] = {
      {b, "h", "b", "b 900, h 720"},        {h, "b", "h", "h 900, b 720"},
      {h, "h", "b", "h 900, b 500"},        {b, "h", "x", "b 900, h 720, x 500"},
      {bar, "h", "b", "h 900, b 500"},      {b, "x", "h", "x 900, h 500"},
      {broken_b, "b", "h", "b 900, h 500"},
  };
  ExpectDecisions(BhDecision, cases);
}

TEST_F(InkDecisions, AnEHasABar) {
  const std::vector<std::string> c = {
      "..#####..", ".###..##.", "##.....##", "##.......", "##.......",
      "##.......", "##.......", "##.....##", ".###..##.", "..#####..",
  };
  std::vector<std::string> e = c;
  e[4] = "#########";
  std::vector<std::string> high_bar = c;  // of a larger letter
  high_bar.insert(high_bar.begin() + 3, {"#########", "##.......", "##......."});
  const std::vector<std::string> filled(10, "#########");
  // A bar lifts an e that is second, but its absence takes nothing from an e that is first. Beside
  // a bar, a c that was ahead falls to 720 and one that was behind is dropped, as is a capital C
  // even from the front.
  const TwoReadings cases[] = {
      {e, "c", "e", "e 900, c 720"}, {e, "e", "c", "e 900"},
      {c, "c", "e", "c 900, e 500"}, {c, "e", "c", "e 900, c 500"},
      {e, "c", "x", "c 900, x 500"}, {filled, "c", "e", "c 900, e 500"},
      {e, "x", "e", "x 900, e 500"}, {high_bar, "c", "e", "e 900, c 720"},
      {e, "C", "e", "e 900"},
  };
  ExpectDecisions(EDecision, cases);
}

TEST_F(InkDecisions, ACommaIsLong) {
  struct Case {
    int width, height;
    int x_resolution;
    bool is_comma;
  };
  // The numbers are height over width in 64ths: 12 * 64 / 4 = 192. At 100 by 300 a pixel is three
  // times as wide as high, which leaves 192 / 3 = 64.
  const Case cases[] = {
      {4, 12, 300, true},   // 192
      {3, 3, 300, false},   // 64
      {4, 7, 300, false},   // 112, but small
      {2, 4, 300, false},   // 128 in a box
      {4, 12, 100, false},  // wide pixels: 64
  };
  for (const Case& test : cases) {
    SetRecognitionResolution(test.x_resolution, 300);
    const std::string row(static_cast<size_t>(test.width), '#');
    DrawnLetter drawn(std::vector<std::string>(static_cast<size_t>(test.height), row));
    // The wrong reading goes in first, so a case passes only if the decision swaps the two.
    GuessInsert(drawn.letter, test.is_comma ? "." : ",", nullptr, 900, 1);
    GuessInsert(drawn.letter, test.is_comma ? "," : ".", nullptr, 500, 1);
    CommaPeriodDecision(drawn.letter);
    EXPECT_EQ(drawn.Readings(), test.is_comma ? ", 900, . 720" : ". 900, , 720")
        << test.width << " x " << test.height;
  }
  // In the smallest print a full stop may be a cross, whose strokes are thin.
  SetRecognitionResolution(300, 300);
  DrawnLetter cross({".#.", "###", ".#."});
  GuessInsert(cross.letter, ",", nullptr, 900, 1);
  GuessInsert(cross.letter, ".", nullptr, 500, 1);
  CommaPeriodDecision(cross.letter);
  EXPECT_EQ(cross.Readings(), ". 900, , 720");
  // Only the full stop is a guess here, so the decision has to add the comma, at the 900 of the
  // reading it beats.
  DrawnLetter broken({"..##..", ".#####", "######", "######", "....##", ".....#"});
  GuessInsert(broken.letter, ".", nullptr, 900, 1);
  CommaPeriodDecision(broken.letter);
  EXPECT_EQ(broken.Readings(), ", 900, . 720");
}

}  // namespace
}  // namespace dorvane
