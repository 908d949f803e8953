/*
 * Puts rows together by hand from made letters, without a search for cuts, and checks LosesPoint
 * and MayBeName on them. The chunks only point to letters of the made word, so the word must
 * outlive the row's use.
 */
#include "engine/words/cut/reseg_row.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(ResegRow, AClearPointOfANumberIsNotLost) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Only the first case loses a point: 500 is below the 900 that a clear one needs, and "a", "n"
  // and "y" make no number.
  const struct {
    std::vector<std::string> letters;  // the last one has the ink of the one before, too
    bool loses_point;
  } kCases[] = {{{"6 900", "4 900", ". 990", "5 500"}, true},
                {{"6 900", "4 900", ". 500", "5 500"}, false},
                {{"a 900", "n 900", ". 990", "y 500"}, false}};
  for (const auto& [letters, loses_point] : kCases) {
    testkit::MadeWord word(letters);
    // The extra chunk carries the last letter in the other row, which leaves out the point's own
    // chunk.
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

// Its first letter may still read as another stroke.
TEST(ResegRow, ANameMayBeginWithStrokes) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const std::pair<std::vector<std::string>, bool> kCases[] = {
      {{"L 900", "e 900", "s 900"}, true},
      {{"l 700 I 699", "l 700", "e 900", "s 900"}, true},
      {{"0 900 O 899", "s 900", "l 700"}, true},
      {{"l 700 I 699", "e 700", "s 900"}, false},
      {{"t 900", "l 700", "e 900"}, false}};
  for (const auto& [letters, may_be_name] : kCases) {
    testkit::MadeWord before({"a 900"}), word(letters);
    // With a word before it, this one isn't ruled out as the start of a sentence.
    word->previous = &*before;
    std::vector<ResegChunk> chunks(letters.size());
    ResegRow row;
    // Counts down because MayBeName takes the first letter from the back of the row.
    for (size_t i = letters.size(); i-- > 0;) {
      chunks[i].letter = &word.letter(static_cast<int>(i));
      row.chunks.push_back(&chunks[i]);
    }
    EXPECT_EQ(MayBeName(*word, row), may_be_name) << letters[0] << letters[1];
    row.chunks.back()->letter = nullptr;  // read anew, and no letter any more
    EXPECT_FALSE(MayBeName(*word, row));
    word->previous = nullptr;
  }
}

}  // namespace
}  // namespace dorvane
