/*
 * Runs CheckWords over letters made from short texts and compares a drawing of the result: which
 * letters are verified and where words end. MakeLetters turns the marks in a text into flags.
 * Checked runs the pass, tests the dictionary of each letter and draws the outcome.
 */
#include "host/word_pass.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "hostkit/word_checker.h"

namespace dorvane {
namespace {

// Not 0, since FindDictionary may refuse short words of dictionary 0.
constexpr int32_t kDictionary = 5;

// '|' ends a line behind the letter before it, ' ' is a space letter and ends a word.
std::vector<LETTER> MakeLetters(std::u16string_view text) {
  std::vector<LETTER> letters;
  for (const char16_t character : text) {
    // The text must not begin with a mark, as the flags go on the letter before it. A hyphen
    // before '|' gets no word end, so the word runs on into the next line.
    if (character == u' ' || character == u'|') {
      const bool is_hyphen = letters.back().code == u'-' && character == u'|';
      letters.back().flags |= is_hyphen ? 0 : kLetterWordEnd;
      if (character == u'|') letters.back().flags |= kLetterLineEnd;
    }
    if (character == u'|') continue;
    LETTER letter = {};
    letter.code = character;
    letters.push_back(letter);
  }
  letters.back().flags |= kLetterWordEnd;
  return letters;
}

// Verified letters as they are, others as '.'; '/' behind the end of a word.
std::u16string Checked(std::u16string_view text, WordChecker* checker,
                       std::FILE* unknown = nullptr) {
  std::vector<LETTER> letters = MakeLetters(text);
  CheckWords(letters, nullptr, checker, unknown);
  std::u16string result;
  for (const LETTER& letter : letters) {
    const bool is_verified = (letter.confidence & kLetterUnverified) == 0;
    EXPECT_EQ(letter.dictionary,
              is_verified && checker != nullptr ? kDictionary : kLetterNoDictionary);
    result += is_verified ? letter.code : u'.';
    if (letter.flags & kLetterWordEnd) result += u'/';
  }
  return result;
}

TEST(WordPassTest, WordsAndTheirPartsAreLookedUp) {
  WordChecker checker;
  checker.Add(std::make_shared<Dictionary>(
      kDictionary, std::vector<std::u16string>{u"engine", u"recognition", u"well", u"well-known"}));
  // One over the 63 characters that a look-up takes, and well over the 127 that CheckWord's
  // buffers hold.
  const std::u16string long_word(64, u'e'), longer_word(200, u'e');
  const struct {
    std::u16string text, expected;
  } cases[] = {
      {u"engine qwerty engine", u"engine/......./ engine/"},
      {u"recog-|nition", u"recog-nition/"},  // broken at a line's end
      {u"well-|known", u"well-known/"},      // its hyphen stays
      {u"well-qwerty", u"well/......./"},    // known up to the hyphen
      {u"engine-|well", u"engine/-well/"},   // two words
      {u"qwerty-|asdf", u".........../"},    //
      {long_word, std::u16string(64, u'.') + u"/"},
      {longer_word, std::u16string(200, u'.') + u"/"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(Checked(text, &checker), expected);
  EXPECT_EQ(Checked(u"qwerty", nullptr), u"qwerty/");

  std::FILE* unknown = std::tmpfile();
  Checked(u"engine qwért engine", &checker, unknown);
  std::rewind(unknown);
  char list[32] = {};
  // The space before the word is dropped and "é" takes two bytes in UTF-8: 4 + 2 and the line
  // break make 7.
  EXPECT_EQ(std::fread(list, 1, sizeof(list), unknown), 7u);
  EXPECT_STREQ(list, "qwért\n");
  std::fclose(unknown);
}

}  // namespace
}  // namespace dorvane
