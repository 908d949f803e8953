#include "engine/words/run/word_boundaries.h"

#include <gtest/gtest.h>

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/classify/character_set.h"
#include "engine/words/measure/letter_gaps.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// What stands beside slashes and a 1 is white that their shapes leave free.
TEST(WordBoundaries, AddressesAndNumbersHaveNoBlanks) {
  const struct {
    const char* family;
    double points;
    std::string text;
    const char* face = "Regular";
  } kCases[] = {
      {"Caladea", 11, "it is on https://www.debian.org for all to read\n"},
      {"Liberation Serif", 11, "the house No.1 and the house No. 1 are the same\n"},
      {"URW Gothic", 7.5, "of 21,839 or 61,537 or 31,704\n"},
      {"Liberation Sans", 9, "of 3.76 or 63.78 or 5.70 by hand\n", "Italic"},
      // Its place may be as narrow as it looks, and then the white beside it is a blank.
      {"Caladea", 6, "it is 19 1946 or\n"},
      // Alone, it would be an I.
      {"Nimbus Roman", 6, "of 436.13 or 51.90\n"},
  };
  for (const auto& [family, points, text, face] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle style = {.font = testkit::InstalledFont(family, face),
                                      .points = points};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  }
}

// The text of the first word, with the second one behind it if they are joined.
std::string Joined(std::string_view first, std::string_view second, int gap,
                   std::optional<double> blank) {
  testkit::MadeWord word = testkit::MadeWord::Of(first), next = testkit::MadeWord::Of(second);
  const int shift = word->box.right + gap - next->box.left;
  for (Letter* letter = next->letters; letter != nullptr; letter = letter->next) {
    letter->box.left += shift;
    letter->box.right += shift;
  }
  next->box.left += shift;
  next->box.right += shift;
  next.line().first_word = next.line().last_word = nullptr;
  next->line = &word.line();
  next->previous = word.get();
  word->next = word.line().last_word = next.get();
  word->blank_behind = blank;
  JoinWordsWithoutBlank(word.line());
  if (word->next == nullptr) next.get() = nullptr;
  return word.Text();
}

// "Receipt 7403          13 February": the blank is that before some dust that is no word any more.
TEST(WordBoundaries, WordsFarApartStayApart) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  EXPECT_EQ(Joined("21", ",839", 5, 1), "21,839");
  EXPECT_EQ(Joined("21", ",839", 400, 1), "21");
}

// In wide type there is much white behind a mark, and typed words have no measured blank.
TEST(WordBoundaries, AmountsGoOnBehindTheirMarks) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *first, *second;
    std::optional<double> blank;
    const char* text;
  } kCases[] = {
      {"28,", "052.46", 4, "28,052.46"},
      {"28,", "052.46", std::nullopt, "28,052.46"},
      {"28,", "052.46", 12, "28,"},
      {"8,640.", "16", 4, "8,640.16"},
      {"\xA3"
       "1,",
       "381", 4,
       "\xA3"
       "1,381"},
      {"-42.", "10,", 4, "-42.10,"},
      {"in1877.", "15", 4, "in1877."},
      {"12,", "13", 4, "12,"},
      {"6,", "100", 1, "6,100"},
      {"6,", "100", 8, "6,"},
      {"18,", "165-167", 4, "18,"},
      {"1.", "Il", 4, "1."},
  };
  for (const auto& [first, second, blank, text] : kCases) {
    EXPECT_EQ(Joined(first, second, 10, blank), text) << second;
  }
  CharacterSetSelect(0, {});  // elsewhere, cents stand behind a comma
  EXPECT_EQ(Joined("22,", "10", 10, 4), "22,10");
  EXPECT_EQ(Joined("22,", "10", 10, 12), "22,");
}

TEST(WordBoundaries, ARangeGoesOnWithAOne) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  EXPECT_EQ(Joined("7-", "11", 10, 4), "7-11");
  EXPECT_EQ(Joined("7-", "11", 10, 8), "7-");
  EXPECT_EQ(Joined("-", "11", 10, 4), "-");
}

// Worn or alone, a 1 reads as another stroke, but it stands where the next figure would.
TEST(WordBoundaries, AStrokeInTheNextPlaceIsAOne) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  constexpr int kNextPlace = 5, kBehindBlank = 10;
  const struct {
    const char *first, *second;
    int gap;
    const char* text;
  } kCases[] = {
      {"85", "I", kNextPlace, "851"},      {"85", "l", kBehindBlank, "85"},
      {"I", "I.", kNextPlace, "II."},      {"SEI", "3", kNextPlace, "SE13"},
      {"until", "3", kNextPlace, "until"}, {"5", "lb", kNextPlace, "5"},
  };
  for (const auto& [first, second, gap, text] : kCases) {
    EXPECT_EQ(Joined(first, second, gap, 3), text) << second;
  }
}

// A recipe's lines may have no other blank to compare with.
TEST(WordBoundaries, LitresStandBehindABlank) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  constexpr int kNextPlace = 5, kBehindPlace = 12;
  const struct {
    const char *first, *second;
    int gap;
    double blank;
    const char* text;
  } kCases[] = {
      {"1.2", "l", kNextPlace, 5, "1.2"},   {"1.2", "l", kNextPlace, 1, "1.21"},
      {"1.2", "1", kNextPlace, 5, "1.21"},  // a 1 has a flag
      {"1.2", "1", kBehindPlace, 1, "1.2"}, {"SE1", "l", kNextPlace, 5, "SE11"},
  };
  for (const auto& [first, second, gap, blank, text] : kCases) {
    EXPECT_EQ(Joined(first, second, gap, blank), text) << second << " " << gap << " " << blank;
  }
}

// Both words in a line of others: `outer` is the blank on either side of them, `usual` any other.
// The second one reaches from `top` to `bottom`.
std::string JoinedInLine(std::string_view first, std::string_view second, double blank,
                         double outer, double usual, int32_t top = 0,
                         int32_t bottom = testkit::MadeWord::kLetterHeight - 1) {
  constexpr int kGap = 12;
  const struct {
    std::string_view text;
    double blank;
  } kWords[] = {{"in", outer},  {first, blank}, {second, outer}, {"there", usual},
                {"was", usual}, {"one", usual}, {"of", usual},   {"them", usual}};
  std::deque<testkit::MadeWord> words;
  for (const auto& [text, behind] : kWords) {
    WordChunk* previous = words.empty() ? nullptr : words.back().get();
    std::vector<std::string> letters;
    for (const char c : text) letters.push_back(std::string(1, c) + " 700");
    testkit::MadeWord& word = words.emplace_back(letters);
    word->blank_behind = behind;
    if (previous == nullptr) continue;
    const int shift = previous->box.right + kGap;
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->box.left += shift;
      letter->box.right += shift;
    }
    word->box.left += shift;
    word->box.right += shift;
    word.line().first_word = word.line().last_word = nullptr;
    word->line = &words.front().line();
    word->previous = previous;
    previous->next = word->line->last_word = word.get();
  }
  for (Letter* letter = words[2]->letters; letter != nullptr; letter = letter->next) {
    letter->box.top = top;
    letter->box.bottom = bottom;
  }
  JoinWordsWithoutBlank(words.front().line());
  const std::string text = words[1].Text();
  if (text != first) words[2].get() = nullptr;
  while (!words.empty()) words.pop_back();  // the line is that of the first one
  return text;
}

// A 1 leaves as much free on its other side, where a blank comes on top.
TEST(WordBoundaries, FiguresLeaveLessWhiteThanABlank) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *first, *second;
    double blank, outer, usual;
    const char* text;
  } kCases[] = {
      {"193", "1", 6, 16, 8, "1931"},    {"193", "1", 16, 16, 8, "193"},
      {"1", "lth", 7, 16, 8, "1lth"},    {"31", "1", 10, 16, 8, "311"},
      {"1", "1", 15, 16, 8, "1"},        {"1", "lamp", 7, 16, 8, "1"},
      {"118", "5", 0.5, 8, 8, "1185"},   {"118", "5", 4, 8, 8, "118"},
      {"555", "0179", 1, 40, 40, "555"},  // in a table
  };
  for (const auto& [first, second, blank, outer, usual, text] : kCases) {
    EXPECT_EQ(JoinedInLine(first, second, blank, outer, usual), text) << second << " " << blank;
  }
}

// Type may set the pence level with the top of the pounds, or higher.
TEST(WordBoundaries, RaisedPenceStayApart) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    int32_t top, bottom;
    const char* text;
  } kCases[] = {{0, 29, "$119"}, {0, 14, "$1"}, {-8, 7, "$1"}};
  for (const auto& [top, bottom, text] : kCases) {
    EXPECT_EQ(JoinedInLine("$1", "19", 0.5, 8, 8, top, bottom), text) << top;
  }
}

// A blank beside a 1 is no wider than the white there may be, but comes on top of it.
TEST(WordBoundaries, PostcodesAreNoNumbers) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const auto stand_in_one = [](double blank) {
    testkit::MadeWord left = testkit::MadeWord::Of("NR3"), right = testkit::MadeWord::Of("1GN");
    constexpr int kGap = 7;
    const int shift = left->box.right + kGap - right->box.left;
    for (Letter* letter = right->letters; letter != nullptr; letter = letter->next) {
      letter->box.left += shift;
      letter->box.right += shift;
    }
    left->blank_behind = blank;
    return StandInOneNumber(*left, *right);
  };
  EXPECT_EQ(stand_in_one(0), true);
  EXPECT_EQ(stand_in_one(6), false);
}

TEST(WordBoundaries, ALargeInitialBeginsTheNextWord) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *initial, *rest;
    int height;
    bool is_one_word;
  } kCases[] = {{"M", "ost", 90, true},
                {"M", "arit", 90, true},  // no lexicon knows her
                {"A", "bird", 90, false},
                {"M", "ost", 30, false}};
  for (const auto& [capital, rest, height, is_one_word] : kCases) {
    testkit::MadeWord initial = testkit::MadeWord::Of(capital), word = testkit::MadeWord::Of(rest);
    initial->box.bottom = initial->box.top + height - 1;
    word->box = {initial->box.right + 10, 0, initial->box.right + 60, 29};
    word->previous = initial.get();
    initial->next = word.get();
    JoinWordsWithoutBlank(initial.line());
    EXPECT_EQ((initial->flags & kKeepPassResults) != 0, is_one_word) << capital << rest << height;
    initial->next = word->previous = nullptr;
  }
}

}  // namespace
}  // namespace dorvane
