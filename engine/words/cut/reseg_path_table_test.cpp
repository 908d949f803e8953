#include "engine/words/cut/reseg_path_table.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/words/cut/reseg_chunks.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

constexpr int kMeanLine = 10, kBaseline = 30;

using PassedOver = PathTable::PassedOver;

// Of the best row, where the third letter covers the other two. Without readings it's one that was
// passed over.
int LettersInRow(const std::vector<std::string>& letters, int second_top, int ink_between,
                 PassedOver passed_over = PassedOver::kHopeful) {
  testkit::MadeWord word(letters);
  ResegContext context(*word);
  context.letter_width = 20;
  context.bands.x.value = kMeanLine;
  context.bands.base.value = kBaseline;
  context.bands.x.count = context.bands.base.count = 1;
  context.cuts.resize(3);
  for (int i = 0; i < 3; ++i) {
    ResegCut& cut = context.cuts[static_cast<size_t>(i)];
    cut.confidence = 1000;
    cut.left_x = cut.right_x = cut.position = 12 * i;
  }
  context.cuts[1].ink_rows = ink_between;
  for (int i = 0; i < 3; ++i) {
    Letter& letter = word.letter(i);
    letter.box.top = i == 1 ? second_top : kMeanLine;
    letter.box.bottom = kBaseline;
    if (i == 1 && ink_between > 0) letter.flags |= kCutLeft;
    ResegChunk& chunk = AddChunk(context, i % 2, i == 0 ? 1 : 2, &letter, 12);
    chunk.is_passed_over = letter.guesses == nullptr;
  }
  IndexChunks(context);
  PathTable rows;
  rows.Build(context, 1, passed_over);
  return rows.Last(0).letters;
}

TEST(ResegPathTable, WhatWasPassedOverCountsWhereOthersReadBadly) {
  EXPECT_EQ(LettersInRow({"c 800", "o 800", ""}, kMeanLine, 0), 2);
  EXPECT_EQ(LettersInRow({"c 100", "o 100", ""}, kMeanLine, 0), 1);
  EXPECT_EQ(LettersInRow({"c 100", "o 100", ""}, kMeanLine, 0, PassedOver::kLeftOut), 2);
}

// An n, and the two letters that it may be cut into.
TEST(ResegPathTable, OnlyWithADotIsAHalfAnI) {
  EXPECT_EQ(LettersInRow({"r 789", "i 483", "n 450"}, kMeanLine, 3), 1);
  EXPECT_EQ(LettersInRow({"r 789", "i 483", "n 450"}, 0, 3), 2);
}

// A 9 and a 6 that touch look like one, too.
TEST(ResegPathTable, APercentSignIsInParts) {
  EXPECT_EQ(LettersInRow({"° 709", "4 244", "% 516"}, kMeanLine, 0), 1);
  EXPECT_EQ(LettersInRow({"9 709", "6 709", "% 516"}, kMeanLine, 3), 2);
}

// "-4" and "-1" look like other letters, too.
TEST(ResegPathTable, AMinusIsNoPieceOfAFigure) {
  const testkit::WordReader reader;
  EXPECT_EQ(LettersInRow({"- 724", "4 541", "A 990"}, kMeanLine, 0), 2);
  EXPECT_EQ(LettersInRow({"- 724", "l 541", "4 990"}, kMeanLine, 0), 2);
  EXPECT_EQ(LettersInRow({"- 724", "l 541", "t 990"}, kMeanLine, 0), 1);
}

}  // namespace
}  // namespace dorvane
