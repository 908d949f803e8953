#include "engine/words/measure/word_white.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/blob_chain.h"

namespace dorvane {
namespace {

// The white between two words of the page, after a line of letters with these gaps.
double KnownBlankAfter(const std::vector<int>& gaps) {
  constexpr double kHeight = 31;
  Blob* const first = testkit::MakeBlobChain(testkit::LetterBoxes(gaps));
  std::vector<Neighbours> neighbours;
  for (const Blob* blob = first; blob->next != nullptr; blob = blob->next) {
    neighbours.push_back({blob, blob->next});
  }
  double known_blank = 0.7;
  const WordWhite white(neighbours, kHeight, known_blank);
  BlobFreeChain(first);
  return known_blank;
}

TEST(WordWhite, OverlappingLettersTellNothingOfBlanks) {
  EXPECT_NEAR(KnownBlankAfter({0, 1, 1, 1, 10, 1, 1, 1, 10, 1, 1}), 0.6, 0.05);
  EXPECT_EQ(KnownBlankAfter({0, -8, -8, -8, -3, -8, -8}), 0.7);  // a logo
}

// A bar of ink, and what hangs from it to the left below the line.
Blob Stem(int left, int bottom, int tail) {
  constexpr int kWidth = 4, kBaseline = 30;
  Blob blob;
  for (int row = 0; row <= bottom; ++row) {
    blob.spans.push_back({row, row > kBaseline ? left - tail : left, left + kWidth - 1});
  }
  blob.box = {bottom > kBaseline ? left - tail : left, 0, left + kWidth - 1, bottom};
  return blob;
}

TEST(WordWhite, TheTailOfAJTakesNoBlankAway) {
  constexpr double kHeight = 31;
  const Blob before = Stem(0, 30, 0), i = Stem(20, 30, 0), j = Stem(20, 40, 8);
  EXPECT_NEAR(WhiteBetween({&before, &j}, kHeight), WhiteBetween({&before, &i}, kHeight), 0.1);
}

}  // namespace
}  // namespace dorvane
