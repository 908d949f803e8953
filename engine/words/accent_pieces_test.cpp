/*
 * Sets guess lists against different piece counts and checks which reading of the letter ends up
 * first.
 */
#include "engine/words/accent_pieces.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(AccentPieces, TellTheFormsOfALetterApart) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  // Readings are pairs of a letter and its confidence. At 700 against 800 the form that fits the
  // pieces wins, but an e does not replace an o, as it is another letter.
  const struct {
    const char* readings;
    int pieces;
    const char* text;
  } kCases[] = {
      {"o 800 \xF6 700", 1, "o"},       {"o 800 \xF6 700", 3, "\xF6"},
      {"\xF6 800 \xF3 700", 2, "\xF3"}, {"\xF3 800 o 700", 1, "o"},
      {"\xF6 800 \xF3 500", 2, "\xF6"},  // looked clear
      {"o 800 e 700", 2, "o"},          {"i 800 \xEC 700", 1, "i"},
  };
  for (const auto& [readings, pieces, text] : kCases) {
    testkit::MadeWord word({readings});
    word.letter(0).piece_count = static_cast<uint16_t>(pieces);
    PreferFormOfItsPieces(word.letter(0));
    EXPECT_EQ(word.Text(), text) << readings << ", " << pieces;
  }
}

}  // namespace
}  // namespace dorvane
