#include "engine/words/quote_marks.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(QuoteMarks, DirtLikeAStrokeBesideItIsTheOtherOne) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const auto& [top, text] : {std::pair(0, "''No"), {20, "'\x01No"}}) {
    testkit::MadeWord word({"' 700", "~ 200", "N 700", "o 700"});
    word.letter(1).box.top = top;
    RestoreQuoteStrokes(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
