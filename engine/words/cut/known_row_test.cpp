#include "engine/words/cut/known_row.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/words/cut/reseg_chunks.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// A long scrap of a photograph, whose pieces look a little like all letters, may begin any word.
TEST(KnownRow, GivesUpWhereAnythingMayStand) {
  constexpr int kLetters = 12;
  const testkit::WordReader reader;
  reader.SelectEnglish();
  std::string any_letter;
  for (char letter = 'a'; letter <= 'z'; ++letter) any_letter += std::string(1, letter) + " 200 ";
  testkit::MadeWord word(std::vector<std::string>(kLetters, any_letter));
  ResegContext context(*word);
  context.cuts.resize(kLetters + 1);
  for (int i = 0; i < kLetters; ++i) AddChunk(context, i, i + 1, &word.letter(i), 12);
  IndexChunks(context);
  int cuts_read = 0;
  const auto read_from = [&cuts_read](int) { ++cuts_read; };
  EXPECT_TRUE(FindKnownRow(context, {}, 100, false, read_from).chunks.empty());
  EXPECT_LT(cuts_read, kLetters);
}

}  // namespace
}  // namespace dorvane
