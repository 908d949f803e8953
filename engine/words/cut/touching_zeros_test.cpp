/*
 * Checks, on words built from given readings, that PartTouchingZeros turns bracketed X shapes
 * behind a figure into zeros and leaves real brackets alone.
 */
#include "engine/words/cut/touching_zeros.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(TouchingZeros, HalvesOfZerosAreNoBracketsAroundAnX) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Four pieces make three zeros in "6,000", and three make two in "300", where lower guesses
  // count as well. The last two stay: f is no figure, and an a is no pair of halves.
  const struct {
    std::vector<std::string> letters;
    int deeper;  // rows that its brackets reach below the figures
    const char* text;
  } kCases[] = {
      {{"6 900", ", 900", "( 600", "8 500 X 490", "X 500", ") 600"}, 0, "6,000"},
      {{"3 900", "1 200 ( 190", "x 500", ") 600"}, 0, "300"},
      {{"6 900", "( 600", "X 500", ") 600"}, 5, "6(X)"},
      {{"f 900", "( 600", "X 500", ") 600"}, 0, "f(X)"},
      {{"6 900", "( 600", "a 500", ") 600"}, 0, "6(a)"},
  };
  for (const auto& [letters, deeper, text] : kCases) {
    testkit::MadeWord word(letters);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (letter->Text() == "(" || letter->Text() == ")") letter->box.bottom += deeper;
    }
    PartTouchingZeros(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
