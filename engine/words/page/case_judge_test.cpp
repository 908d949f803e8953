#include "engine/words/page/case_judge.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "testkit/font.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

constexpr int kBaseline = MadeWord::kLetterHeight - 1, kSmallHeight = 20, kCapitalHeight = 30,
              kAccentHeight = 10;

class CaseJudge : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }
  void TearDown() override { ReadingState::ForgetAll(); }

  // Lets letters stand on the baseline, some below it, each as high as its mark tells: x like an x,
  // X like a capital, p like a p, - between both, s like a small capital, A like a capital with an
  // accent, a between it and a small letter with one, I like an initial, ^ like the number of a
  // note, and a dot leaves it.
  static void Print(MadeWord& word, std::string_view heights) {
    constexpr int kTail = 9;
    for (size_t i = 0; i < heights.size(); ++i) {
      Rect& box = word.letter(static_cast<int>(i)).box;
      const char mark = heights[i];
      const int height = mark == 'A'   ? kCapitalHeight + kAccentHeight
                         : mark == 'a' ? kCapitalHeight + kAccentHeight / 2
                         : mark == 'X' ? kCapitalHeight
                         : mark == 'I' ? 3 * kCapitalHeight
                         : mark == '-' ? (kSmallHeight + kCapitalHeight) / 2
                         : mark == 's' ? kSmallHeight + 1
                                       : kSmallHeight;
      if (mark == '.') continue;
      box.top = kBaseline - height + 1;
      box.bottom = kBaseline + (mark == 'p' ? kTail : 0);
      if (mark == '^') box = {box.left, 0, box.right, 3 * kSmallHeight / 4};
    }
  }

  static void JudgeLine(TextLineRec& line) {
    NoteCaseHeights(line);
    for (WordChunk* word = line.first_word; word != nullptr; word = word->next) JudgeCase(*word);
  }

  // In a line with "near 274", or without the number.
  std::string Judge(std::string_view text, std::string_view heights,
                    std::string_view before = "near", bool has_number = true) {
    MadeWord first = MadeWord::Of(before), number = MadeWord::Of("274"), word = MadeWord::Of(text);
    Print(first, std::string(before.size(), 'x'));
    Print(word, heights);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->box.top -= rows_above_;
      letter->box.bottom -= rows_above_;
      letter->piece_count = pieces_;
      letter->guesses->confidence = confidence_;
    }
    if (ink_ != nullptr) {
      word.letter(inked_).box = ink_->box;
      LetterAddComb(word.letter(inked_), ink_);
    }
    first->flags |= kMatchedLexicon;
    number->flags |= kMatchedLexicon;
    first->next = has_number ? number.get() : word.get();
    number->next = word.get();
    word->previous = first.get();
    word->line = &first.line();
    JudgeLine(first.line());
    word->line = &word.line();
    first->next = number->next = word->previous = nullptr;
    return word.Text();
  }

  testkit::WordReader reader_;
  uint16_t pieces_ = 1, confidence_ = 900;
  Blob* ink_ = nullptr;
  int inked_ = 0;       // the letter that has it
  int rows_above_ = 0;  // the words before it, in a line that slopes
};

TEST_F(CaseJudge, LettersAreWhatTheirHeightTells) {
  const struct {
    const char *read, *heights, *text;
  } kCases[] = {
      {"setup", "xxXXp", "setUp"},       {"Covox", "xxxxx", "covox"},
      {"covox", "XXXXX", "COVOX"},       {"noOn", "xxxx", "noon"},
      {"maPs", "xxpx", "maps"},          {"maps", "xxXx", "maPs"},
      {"mavs", "xxXx", "maVs"},          {"PHYsics", "Xssssss", "PHYSICS"},
      {"PHYsics", "XXXxxxx", "PHYsics"}, {"S-0031", "X.XXXX", "S-0031"},
      {"s-0031", "X.XXXX", "S-0031"},    {"\xCAvo", "Xxx", "\xCAvo"},
      {"off.2", "xXX.^", "off.2"},
  };
  for (const auto& [read, heights, text] : kCases) {
    EXPECT_EQ(Judge(read, heights), text) << heights;
    EXPECT_EQ(Judge(read, heights, "near", false), text) << heights;
  }
}

TEST_F(CaseJudge, LexiconsTellWhatWornLettersAre) {
  confidence_ = 300;
  EXPECT_EQ(Judge("maps", "xxXx"), "maps");
}

// In small print, accents touch their letters.
TEST_F(CaseJudge, AccentsCountApart) {
  constexpr int kAccent = 8;
  const struct {
    const char* read;
    int height, gap;
    const char* text;
  } kCases[] = {
      {"\xF6l", kCapitalHeight, 2, "\xD6l"}, {"\xD6l", kSmallHeight, 2, "\xF6l"},
      {"\xF6l", kCapitalHeight, 0, "\xD6l"}, {"\xD6l", kSmallHeight, 0, "\xF6l"},
      {"\xEFl", kCapitalHeight, 2, "\xCFl"}, {"\xCFl", kSmallHeight, 2, "\xEFl"},
  };
  for (const auto& [read, height, gap, text] : kCases) {
    Blob ink;
    const int top = kBaseline - height + 1 - gap - kAccent;
    ink.box = {0, top, MadeWord::kLetterWidth - 1, kBaseline};
    for (int row = top; row <= kBaseline; ++row) {
      const bool is_gap = row >= top + kAccent && row < top + kAccent + gap;
      if (!is_gap) ink.spans.push_back({row, 0, MadeWord::kLetterWidth - 1});
    }
    ink_ = &ink;
    EXPECT_EQ(Judge(read, "-X"), text) << height << ' ' << gap;
  }
}

// A high accent that touches a small letter makes it no capital.
TEST_F(CaseJudge, WithinAWordATouchingAccentHidesTheHeight) {
  constexpr int kHeight = kSmallHeight + 2 * kAccentHeight;
  Blob ink;
  ink.box = {0, kBaseline - kHeight + 1, MadeWord::kLetterWidth - 1, kBaseline};
  for (int row = ink.box.top; row <= kBaseline; ++row) {
    ink.spans.push_back({row, 0, MadeWord::kLetterWidth - 1});
  }
  ink_ = &ink;
  inked_ = 1;
  for (const auto& [text, heights] : {std::pair("n\xF6r", "x-x"), std::pair("N\xF6r", "X-x")}) {
    EXPECT_EQ(Judge(text, heights), text);
  }
}

// The height between both may be either's.
TEST_F(CaseJudge, NeighboursTellWhereTheHeightDoesNot) {
  const struct {
    const char *before, *read, *heights, *text;
  } kCases[] = {
      {"near", "NoN", "X-X", "NON"},
      {"near", "naSa", "xx-x", "nasa"},
      {"near", "we", "-x", "we"},
      {"near", "We", "-x", "We"},
      {"near.", "we", "-x", "We"},
      // Nobody can tell how high an accent is when its ink is gone.
      {"near", "N\xF6N", "XaX", "N\xF6N"},
      {"near", "N\xD6", "Xa", "N\xD6"},
  };
  for (const auto& [before, read, heights, text] : kCases) {
    EXPECT_EQ(Judge(read, heights, before), text) << before;
  }
}

// Prose whose letters are as high as the capitals of the typed words beside it.
TEST_F(CaseJudge, TypedWordsAreMeasuredByEachOther) {
  const struct {
    const char *read, *heights, *text;
  } kCases[] = {{"-os", ".Xx", "-Os"}, {"-Os", ".xx", "-os"}, {"fOO", "Xxx", "foo"}};
  for (const auto& [read, heights, text] : kCases) {
    MadeWord prose = MadeWord::Of("near"), typed = MadeWord::Of("near 2"),
             word = MadeWord::Of(read);
    Print(prose, "XXXX");
    Print(typed, "xxxx.X");
    Print(word, heights);
    typed->own_spacing = word->own_spacing = {.is_typed = true};
    prose->flags |= kMatchedLexicon;
    prose->next = typed.get();
    typed->next = word.get();
    word->line = typed->line = &prose.line();
    JudgeLine(prose.line());
    prose->next = typed->next = nullptr;
    word->line = &word.line();
    typed->line = &typed.line();
    EXPECT_EQ(word.Text(), text);
  }
}

// An article's opening, whose small letters are as high as the capitals behind it.
TEST_F(CaseJudge, ALineMayBeginInLargerType) {
  MadeWord large = MadeWord::Of("near"), word = MadeWord::Of("so"), small = MadeWord::Of("nearer");
  Print(large, "XXXX");
  Print(word, "XX");
  Print(small, "xxxxxx");
  large->next = word.get();
  word->previous = large.get();
  word->next = small.get();
  word->line = &large.line();
  JudgeLine(large.line());
  large->next = word->next = word->previous = nullptr;
  word->line = &word.line();
  EXPECT_EQ(word.Text(), "so");
}

// Where all letters of a line may hang below it.
TEST_F(CaseJudge, FiguresTellWhereThePsStand) {
  const std::string text = "1987, pp. 112-138.";
  EXPECT_EQ(
      reader_.ReadTrueLines(testkit::DrawText(text, {.font = testkit::InstalledFont("CMU Serif")})),
      text + '\n');
}

TEST_F(CaseJudge, ItsOwnFiguresTellWhereAPStands) {
  rows_above_ = 7;
  EXPECT_EQ(Judge("35p", "XXp"), "35p");
}

TEST_F(CaseJudge, ADutchNameBeginsWithTwoCapitals) {
  for (const int pieces : {1, 2}) {
    pieces_ = static_cast<uint16_t>(pieces);
    EXPECT_EQ(Judge("Ijssel", "XXxxxx"), pieces == 1 ? "IJssel" : "Ijssel");
  }
}

TEST_F(CaseJudge, AKappaIsAsLowAsItsNeighbours) {
  const int32_t code_page = StatusGet(StatusWord::kCodePage);
  StatusSet(StatusWord::kCodePage, kGreekCodePage);
  EXPECT_EQ(Judge("\xCAvo", "xxx"), "\xEAvo");
  EXPECT_EQ(Judge("\xCAvo", "Xxx"), "\xCAvo");
  StatusSet(StatusWord::kCodePage, code_page);
}

}  // namespace
}  // namespace dorvane
