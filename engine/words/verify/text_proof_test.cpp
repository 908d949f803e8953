/*
 * Feeds made words one after another into the search for text and checks whether the last one
 * settles it.
 */
#include "engine/words/verify/text_proof.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/runtime/reading_state.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(TextProof, IsTwoCharacters) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  struct Case {
    std::vector<std::vector<std::string>> words;
    bool is_proof;
  };
  // A second character at 300 completes the proof and one at 299 doesn't. It may also stand in the
  // next word.
  const Case kCases[] = {
      {{{"7 700", "a 300 o 200"}}, true},
      {{{"7 700"}, {"8 700"}}, true},
      {{{"o 900"}}, false},
      {{{"7 700", "a 299"}}, false},
      {{{"7 700", ". 900", "- 900"}}, false},
      {{{"7 700", "o 900 ~ 100"}}, false},
  };
  for (const Case& test : kCases) {
    SeekText();
    bool is_proof = false;
    std::string text;
    for (const std::vector<std::string>& letters : test.words) {
      testkit::MadeWord word(letters);
      text += word.Text() + ' ';
      // Asked before this word is added, so that it isn't counted twice.
      is_proof = HasSoughtText(*word);
      TextProofAdd(*word);
    }
    EXPECT_EQ(is_proof, test.is_proof) << text;
  }
  ReadingState::ForgetAll();
}

}  // namespace
}  // namespace dorvane
