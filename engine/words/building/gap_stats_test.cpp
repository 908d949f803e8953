/*
 * Checks the word limit and the letter sizes that GapStats finds for rows of made-up boxes, and
 * the rule of EndsBehind on single pairs. The fixture sets the resolution first, since the
 * measuring reads its size limits from there. It then turns boxes into a word, measures it and
 * frees it. The spacing stays in the fixture, so checks on it concern the latest measurement.
 */
#include "engine/words/building/gap_stats.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/records/word_records.h"
#include "testkit/blob_chain.h"

namespace dorvane {
namespace {

using testkit::LetterBoxes;
using testkit::MakeBlobChain;

class GapStatsTest : public testing::Test {
 protected:
  void SetUp() override { SetRecognitionResolution(300, 300); }

  std::optional<int> Measure(const std::vector<Rect>& boxes) {
    WordChunk* word = WordCreateFromBlobs(MakeBlobChain(boxes));
    const std::optional<int> threshold = GapStats(*word, spacing_);
    WordFree(word);
    return threshold;
  }

  LineSpacing spacing_;
};

TEST_F(GapStatsTest, WordGapsLieAboveTheThresholdAndLetterGapsDont) {
  struct Case {
    const char* what;
    std::vector<int> gaps;  // before each letter
    // A new word starts only behind a gap wider than the threshold, so that may equal the first of
    // these but must stay below the second. The first is 0 where each letter is a word.
    int widest_letter_gap, narrowest_word_gap;
  };
  const std::vector<int> even = {0, 4, 4, 4, 15, 4, 4, 4, 4, 16, 4, 4, 4, 15, 4, 4};
  const std::vector<int> uneven = {0, 2, 5, 3, 14, 4, 1, 6, 3, 13, 5, 3, 2, 15, 4, 6, 3, 2, 14, 5};
  const std::vector<int> touching = {0, 1, 1, -2, 12, 1, 0, 1, 1, 12, 1, 1, -1, 1, 13, 1, 1, 1};
  const std::vector<int> wide = {0, 9, 9, 8, 30, 9, 10, 9, 32, 8, 9, 9, 10, 31, 9, 9};
  const std::vector<int> short_line = {0, 3, 5, 14}, single_letters = {0, 16, 15, 17, 15};
  const std::vector<int> pairs = {0, 14, 45, 14, 44, 15}, far_column = {0, 3, 3, 2, 14, 60};
  const std::vector<int> spaced_out = {0, 14, 14, 15, 14, 40, 14, 15, 14}, one_word = {0, 8, 10, 9};
  const std::vector<int> columns = {0, 14, 15, 14, 15, 90, 14, 15};
  for (const auto& [what, gaps, letter_gap, word_gap] :
       {Case{"even", even, 4, 15}, Case{"uneven", uneven, 6, 13}, Case{"touching", touching, 1, 12},
        Case{"wide", wide, 10, 30}, Case{"short", short_line, 5, 14},
        Case{"single letters", single_letters, 0, 15}, Case{"pairs", pairs, 0, 14},
        Case{"far column", far_column, 3, 14}, Case{"spaced out", spaced_out, 15, 40},
        Case{"one word", one_word, 10, 20}, Case{"columns", columns, 0, 14}}) {
    const std::optional<int> threshold = Measure(LetterBoxes(gaps));
    ASSERT_TRUE(threshold) << what;
    EXPECT_GE(*threshold, letter_gap) << what;
    EXPECT_LT(*threshold, word_gap) << what;
    EXPECT_EQ(spacing_.letter_width, 20) << what;
    EXPECT_EQ(spacing_.letter_height, 30) << what;
  }
}

TEST(EndsBehind, PartsOfALetterDontButAnIBelowTheHookOfAnF) {
  // The i ends at 113, before the 114 of the f, yet stands behind it, as it starts right of the
  // first third and reaches the same foot. The stem starts at the left edge of the f. The dot ends
  // 2 beyond the stem, but lies above it with its middle over it.
  const Rect f = {100, 100, 114, 130}, i = {106, 110, 113, 130}, o = {106, 110, 120, 130},
             stem = {100, 110, 106, 130}, dot = {103, 100, 108, 105};
  EXPECT_TRUE(EndsBehind(o, f));
  EXPECT_TRUE(EndsBehind(i, f));
  EXPECT_FALSE(EndsBehind(stem, f));
  EXPECT_FALSE(EndsBehind(dot, stem));
}

// In taller type, blanks are wider.
TEST_F(GapStatsTest, TheFootOfAJMakesTypeNoTaller) {
  constexpr int kBlank = 11;
  std::vector<Rect> boxes = LetterBoxes({0, kBlank, 3, 3, 3, 3, 3, 3});
  // The J is now 44 high instead of 30, but TallestLetter measures it only down to where its
  // neighbours end.
  boxes[1].bottom += 14;
  const std::optional<int> threshold = Measure(boxes);
  ASSERT_TRUE(threshold);
  EXPECT_LT(*threshold, kBlank);
}

TEST_F(GapStatsTest, LinesThatSayLittle) {
  // One blob has no gaps.
  EXPECT_EQ(Measure(LetterBoxes({0})), 0);
  EXPECT_EQ(spacing_.letter_width, 20);
  EXPECT_EQ(spacing_.word_gap, 0);
  EXPECT_EQ(spacing_.line_class, kUndecidedLine);

  // Dashes are too low for letters: there are gaps, but no heights.
  std::vector<Rect> dashes;
  for (int left = 100; left < 1000; left += 50) dashes.push_back({left, 100, left + 30, 104});
  EXPECT_TRUE(Measure(dashes));
  EXPECT_EQ(spacing_.letter_height, 0);
  // Low blobs aren't counted among the sizes, so this is the width of the first one, which
  // LineGaps sets beforehand.
  EXPECT_EQ(spacing_.letter_width, 30);

  // All letters overlap.
  EXPECT_TRUE(Measure(LetterBoxes({0, -6, -6, -7, -3, -1})));

  // Nearly all gaps are equal.
  std::vector<int> gaps(41, 3);
  // Of the 45 gaps between letters, 40 are 3, which is well past the middle rank.
  for (const int gap : {4, 5, 6, 7, 8}) gaps.push_back(gap);
  EXPECT_TRUE(Measure(LetterBoxes(gaps)));
  EXPECT_EQ(spacing_.letter_gap, 3);

  // Joined words aren't measured.
  spacing_.word_gap = 77;
  WordChunk* word = WordCreateFromBlobs(MakeBlobChain(LetterBoxes({0, 4})));
  word->flags |= kSpecialOrJoined;
  // The flag makes GapStats return before LineGaps resets the spacing, so the 77 stays.
  EXPECT_EQ(GapStats(*word, spacing_), std::nullopt);
  EXPECT_EQ(spacing_.word_gap, 77);
  WordFree(word);
}

}  // namespace
}  // namespace dorvane
