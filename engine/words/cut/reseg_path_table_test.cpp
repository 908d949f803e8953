#include "engine/words/cut/reseg_path_table.h"

#include <gtest/gtest.h>

#include "engine/words/cut/reseg_chunks.h"
#include "testkit/made_word.h"

namespace dorvane {
namespace {

// An n, and the two letters that it may be cut into.
TEST(ResegPathTable, OnlyWithADotIsAHalfAnI) {
  constexpr int kMeanLine = 10, kBaseline = 30;
  for (const auto& [top, letters] : {std::pair(kMeanLine, 1), std::pair(0, 2)}) {
    testkit::MadeWord word({"r 789", "i 483", "n 450"});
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
    context.cuts[1].ink_rows = 3;
    for (int i = 0; i < 3; ++i) {
      Letter& letter = word.letter(i);
      letter.box.top = i == 1 ? top : kMeanLine;
      letter.box.bottom = kBaseline;
      if (i == 1) letter.flags |= kCutLeft;
      AddChunk(context, i % 2, i == 0 ? 1 : 2, &letter, 12);
    }
    IndexChunks(context);
    PathTable rows;
    rows.Build(context, 1);
    EXPECT_EQ(rows.Last(0).letters, letters) << top;
  }
}

}  // namespace
}  // namespace dorvane
