/*
 * Measures made-up lines of letter boxes and checks what they do to the page's usual blank and
 * where words part. The tests chain their boxes, pair each blob with the next one and hand the
 * pairs to a WordWhite, whose constructor may change the blank it gets by reference. The pairs
 * only point into the chain, so it's freed after the last question.
 */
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
  // The range is 0.55 to 0.65, so a value left at 0.7 fails.
  EXPECT_NEAR(KnownBlankAfter({0, 1, 1, 1, 10, 1, 1, 1, 10, 1, 1}), 0.6, 0.05);
  // Compared exactly, as this line must leave the value untouched.
  EXPECT_EQ(KnownBlankAfter({0, -8, -8, -8, -3, -8, -8}), 0.7);  // a logo
}

// "VE05: Ridzuan(11900)", whose letters stand more or less close to each other.
TEST(WordWhite, ALineHasNoNarrowerBlanksThanItsPage) {
  // Pairs count from 0: pair 4 is the colon and the R, 16 columns apart, while no other gap
  // exceeds 6.
  constexpr int kBeforeBlank = 4;
  Blob* const first = testkit::MakeBlobChain(
      testkit::LetterBoxes({0, 5, -2, -1, 4, 16, 3, 0, 5, 1, 0, -1, 0, -2, 0, 6, 6, 1, -2, -2}));
  std::vector<Neighbours> neighbours;
  for (const Blob* blob = first; blob->next != nullptr; blob = blob->next) {
    neighbours.push_back({blob, blob->next});
  }
  double known_blank = 0.65;
  const WordWhite white(neighbours, 31, known_blank);
  for (size_t i = 0; i < neighbours.size(); ++i) {
    EXPECT_EQ(white.Parts(neighbours[i]), i == kBeforeBlank) << i;
  }
  BlobFreeChain(first);
}

// It stands beside the tail of a 9 that reaches as low: "9 Jan".
TEST(WordWhite, TheFootOfAJTakesNothingFromTheBlankBeforeIt) {
  constexpr int kBaseline = 130, kStem = 95;
  std::vector<Rect> boxes;
  for (int left = 0; left < 70; left += 14) boxes.push_back({left, 100, left + 10, kBaseline});
  boxes.push_back({70, 108, 80, 138});
  boxes.push_back({83, 100, 103, 138});
  Blob* const first = testkit::MakeBlobChain(boxes);
  std::vector<Neighbours> neighbours;
  for (Blob* blob = first; blob != nullptr; blob = blob->next) {
    const Rect& box = blob->box;
    // Above the baseline the last letter begins at 95, so the white there runs from 80 to 95,
    // though the boxes are only 3 columns apart.
    const int left_above = blob->next == nullptr ? kStem : box.left;
    for (int row = box.top; row <= box.bottom; ++row) {
      blob->spans.push_back({row, row > kBaseline ? box.left : left_above, box.right});
    }
    if (blob->next != nullptr) neighbours.push_back({blob, blob->next});
  }
  double known_blank = 0;
  const WordWhite white(neighbours, 31, known_blank);
  EXPECT_FALSE(white.Parts(neighbours.front()));
  EXPECT_TRUE(white.Parts(neighbours.back()));
  BlobFreeChain(first);
}

}  // namespace
}  // namespace dorvane
