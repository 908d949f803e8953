#include "engine/words/cut/reseg_row.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(ResegRow, AClearPointOfANumberIsNotLost) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    std::vector<std::string> letters;  // the last one has the ink of the one before, too
    bool loses_point;
  } kCases[] = {{{"6 900", "4 900", ". 990", "5 500"}, true},
                {{"6 900", "4 900", ". 500", "5 500"}, false},
                {{"a 900", "n 900", ". 990", "y 500"}, false}};
  for (const auto& [letters, loses_point] : kCases) {
    testkit::MadeWord word(letters);
    std::vector<ResegChunk> chunks(letters.size() + 1);
    ResegRow best, row;
    for (size_t i = 0; i < letters.size(); ++i) {
      chunks[i].letter = &word.letter(static_cast<int>(i));
      best.chunks.push_back(&chunks[i]);
    }
    chunks.back().letter = chunks[3].letter;
    row.chunks = {&chunks[0], &chunks[1], &chunks.back()};
    EXPECT_EQ(LosesPoint(row, best), loses_point) << letters[2] << letters[3];
  }
}

}  // namespace
}  // namespace dorvane
