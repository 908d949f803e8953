/*
 * Checks that a word keeps its typewriter places just when its letters stand in the middle of
 * them. The blobs are given by hand, since the word's text plays no part in the measure.
 */
#include "engine/words/records/word_records.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/blob_chain.h"
#include "testkit/made_word.h"

namespace dorvane {
namespace {

// Places of 24 columns that start with the page.
TEST(WordTypedPlaces, AreThoseOfWordsWhoseLettersFillThem) {
  const struct {
    const char* name;
    std::vector<Rect> blobs;
    bool is_typed;
  } kCases[] = {{"three letters", {{2, 0, 21, 30}, {27, 0, 44, 30}, {51, 0, 68, 30}}, true},
                {"two that touch, and one", {{2, 0, 45, 30}, {51, 0, 68, 30}}, true},
                {"a wide capital of other print",
                 {{1, 0, 33, 30}, {27, 10, 45, 30}, {52, 10, 66, 30}},
                 false}};
  for (const auto& [name, blobs, is_typed] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of("Yes");
    word->places = {.pitch = 24, .start = 0};
    word->box = {0, 0, 70, 30};
    word->blobs = testkit::MakeBlobChain(blobs);
    EXPECT_EQ(!WordTypedPlaces(*word.get()).IsNone(), is_typed) << name;
  }
}

}  // namespace
}  // namespace dorvane
