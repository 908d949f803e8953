/*
 * Made-up measures go in through FontRecordAddWord, and the records are checked after
 * FontTableFinalise or a restore. The font table and the current page are shared by the whole
 * program, so they are set up before a test and cleared after it.
 */
#include "engine/classify/font_table.h"

#include <gtest/gtest.h>

#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

class FontTable : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    FontTableClear();
    CurrentPage() = {.x_resolution = 300, .y_resolution = 300};
  }
  void TearDown() override {
    FontTableClear();
    CurrentPage() = {};
  }

  // Small letters 20 pixels high, as in a font of about 10 points.
  static FontRecord Measured(int32_t stroke_weight = 2000) {
    FontRecord measured;
    for (int i = 0; i < 10; ++i) {
      measured.third_height.Add(20);
      measured.widths[0].Add(22);
      measured.stroke_weight.Add(stroke_weight);
    }
    // Votes are 8 to 2 for serifs and 9 to 1 for upright type, which leads to face 'T'.
    measured.serif = {8, 2, 10};
    measured.slant = {1, 9, 10};
    return measured;
  }
  static void Add(int font, const FontRecord& measured) {
    EXPECT_TRUE(FontRecordAddWord(WordChunk{}, font, measured));
  }
};

TEST_F(FontTable, WordsMakeAFont) {
  WordChunk word;
  TextLineRec line;
  word.line = &line;
  EXPECT_TRUE(FontRecordAddWord(word, 2, Measured()));
  // The table ends at 1001, so this number is refused and leaves no record.
  EXPECT_FALSE(FontRecordAddWord(word, 1002, Measured()));
  EXPECT_EQ(StatusGet(StatusWord::kFontRecords), 1);
  EXPECT_EQ(line.serif_votes, 8);
  EXPECT_EQ(FontFirstFree(), 3);

  // The second run finds the size in points and the missing means filled in. It must work from the
  // sums again, not from its own results.
  for (int run = 0; run < 2; ++run) {  // each run gives the same
    FontTableFinalise();
    const FontRecord& font = *FontRecordGet(2);
    EXPECT_EQ(font.size, 10);
    EXPECT_EQ(font.face, 'T');
    EXPECT_EQ(font.flags, kFontSerif | kFontUpright);
    EXPECT_EQ(font.char_width, 24 * 25400 / 300);
    EXPECT_EQ(font.pitch_per_inch, 0);
    EXPECT_EQ(font.width_percent, 78);
  }
}

TEST_F(FontTable, NothingMeasuredIsAnOrdinaryFont) {
  // A record without samples still takes its number, and its heights are assumed.
  Add(2, {});
  FontTableFinalise();
  const FontRecord& font = *FontRecordGet(2);
  EXPECT_GE(font.size, 4);
  EXPECT_EQ(font.char_width, 2540);
  EXPECT_EQ(font.width_percent, 100);
}

TEST_F(FontTable, HeavyStrokesAreBold) {
  for (int font = 2; font < 8; ++font) Add(font, Measured(font == 5 ? 4000 : 2000));
  FontTableFinalise();
  for (int font = 2; font < 8; ++font) {
    EXPECT_EQ((FontRecordGet(font)->flags & kFontBold) != 0, font == 5) << font;
  }
  EXPECT_TRUE(FontsLookAlike(2, 7));
  EXPECT_TRUE(FontsLookAlike(5, 5));
  // Font 5 differs from font 2 in the bold flag alone.
  EXPECT_FALSE(FontsLookAlike(2, 5));
  EXPECT_FALSE(FontsLookAlike(0, 5));
  FontRecord italic = Measured();
  // With the votes already there, italic leads by 31 to 9, and the changed flag parts font 7 from
  // font 2.
  italic.slant = {30, 0, 30};
  Add(7, italic);
  FontTableFinalise();
  EXPECT_FALSE(FontsLookAlike(2, 7)) << "more words have told them apart";
}

// One letter in fifty is a little heavier than the others.
TEST_F(FontTable, LongDocumentsKnowWhatIsBold) {
  FontRecord plain = Measured(), heavy = Measured();
  // The fields are sum, mean and count. After all pages the sum is 480,000,000,000, far beyond 32
  // bits. At 10 points the mean is 201 and the limit 239, so the heavy font's 250 is just enough.
  plain.stroke_weight = {2400 * 2000, 2000, 2400};
  heavy.stroke_weight = {48 * 2500, 2500, 48};
  for (int page = 0; page < 100'000; ++page) {
    Add(2, plain);
    Add(3, heavy);
  }
  FontTableFinalise();
  EXPECT_EQ(FontRecordGet(2)->flags & kFontBold, 0);
  EXPECT_NE(FontRecordGet(3)->flags & kFontBold, 0);
}

TEST_F(FontTable, GoesBackToWhatWasSaved) {
  Add(2, Measured());
  // Later words go to the live table alone, so restoring takes font 2 from 20 samples back to 10
  // and frees number 3.
  FontTableSave();
  Add(2, Measured());
  Add(3, Measured());
  FontTableRestore();
  EXPECT_EQ(FontFirstFree(), 3);
  EXPECT_EQ(FontRecordGet(2)->third_height.count, 10);
  for (int font = 2; font < kFontTableFull; ++font) FontRecordInit(font);
  EXPECT_EQ(FontFirstFree(), kFontTableFull);
}

}  // namespace
}  // namespace dorvane
