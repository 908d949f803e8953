/*
 * Makes letters by hand, without the engine, and checks what advice they lead to and whether their
 * page counts as hardly read. LettersOf() turns lines of text, each with one doubt for its whole
 * length, into the letters that both functions take. The first test varies only the letters over
 * one and the same page; the second also varies the scan, so that what is drawn and what was read
 * can disagree.
 */
#include "program/doubtful_text.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/read_page.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// The doubt goes into the letters' confidence, where the higher number is the worse one: a single
// line of words at 60 brings up help, one at 40 doesn't yet.
struct ReadText {
  std::u16string_view text;
  uint8_t doubt;
};

CLetterCont LettersOf(const std::vector<ReadText>& lines) {
  CLetterCont letters;
  for (const auto& [text, doubt] : lines) {
    for (const char16_t character : text) {
      LETTER letter = {};
      letter.height = 30;
      letter.code = character;
      letter.confidence = doubt;
      letters.AddLetter(letter);
    }
    letters.AddLineEnd();
  }
  return letters;
}

TEST(DoubtfulText, OnlyWordsMayBeInAnotherLanguage) {
  constexpr std::u16string_view kWords = u"one two three four five",
                                kDots = u"....................",
                                kNumbers = u"12.50 307 4,180.00 1999 26 58";
  const struct {
    std::vector<ReadText> lines;
    std::string_view help;  // a part of it
  } cases[] = {
      {{{kWords, 40}, {kWords, 0}, {kWords, 40}}, "--languages"},
      {{{kWords, 40}, {kWords, 0}, {kWords, 0}}, ""},
      {{{kWords, 40}}, ""},  // too little to tell
      {{{kWords, 60}}, "--languages"},
      {{{kWords, 0}, {kWords, 0}, {kWords, 0}, {kDots, 60}, {kDots, 60}}, ""},
      {{{kWords, 40}, {kWords, 0}, {kWords, 40}, {kDots, 0}, {kDots, 0}}, "--languages"},
      {{{kWords, 0}, {kWords, 0}, {kWords, 0}, {kNumbers, 70}, {kNumbers, 70}}, "clearer"},
  };
  const HostPage page(PageScan{.width = 100, .height = 100, .bits = {}});
  for (const auto& [lines, help] : cases) {
    CLetterCont letters = LettersOf(lines);
    const std::string_view found = HelpForDoubtful(letters, page);
    // Every text contains the empty one, so the search below proves nothing where no help is
    // expected; this comparison does.
    EXPECT_EQ(found.empty(), help.empty()) << found;
    EXPECT_NE(found.find(help), found.npos) << found;
  }
}

TEST(DoubtfulText, APageWithLinesOfPrintHasBeenReadOrNot) {
  const std::string line = "Five oxen plough the lower field\n";
  PageScan few = testkit::ScanOf(testkit::DrawText(line).image, 300);
  PageScan dark = testkit::ScanOf(testkit::DrawText(line + line + line + line + line).image, 300);
  PageScan light = dark;
  // Swaps print and ground, so that light letters on dark must count as print, too.
  for (uint8_t& bits : light.bits) bits = static_cast<uint8_t>(~bits);
  const struct {
    const PageScan& scan;
    std::vector<ReadText> lines;
    bool is_hardly_read;
  } cases[] = {{dark, {}, true},
               {light, {}, true},
               {few, {}, false},
               {dark, {{u"Five oxen", 90}}, true},
               {dark, {{u"Five..............................", 0}}, false},
               {dark, {{u"Five oxen plough the lower field", 0}}, false}};
  for (const auto& [scan, lines, is_hardly_read] : cases) {
    HostPage page(scan);
    CLetterCont letters = LettersOf(lines);
    EXPECT_EQ(IsHardlyRead(letters, page), is_hardly_read) << &scan - &few;
  }
}

}  // namespace
}  // namespace dorvane
