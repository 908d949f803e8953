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

}  // namespace
}  // namespace dorvane
