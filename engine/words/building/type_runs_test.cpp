/*
 * Checks how FindLineTypes sorts the blobs of a line into types, here 0 and, for smaller or
 * typewritten ones, 1. Helpers lay out boxes, chain them as blobs and give back the types, as a
 * string of digits or as LineTypes. Where a test looks only at the count of pitches, 1 means that
 * the line stayed one type, with no typed words in it. The fixture hands the same known pitches to
 * each call, so the order of calls within a test matters.
 */
#include "engine/words/building/type_runs.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/lines/recognition_resolution.h"
#include "testkit/blob_chain.h"

namespace dorvane {
namespace {

// A word's letters, in this order: small ones stand on the baseline at row 130.
struct Word {
  std::vector<int> widths;
  int height;
  int pitch = 0;  // 0: the letters stand 3 columns apart. A wider one is two that touch
};

class TypeRunsTest : public testing::Test {
 protected:
  void SetUp() override { SetRecognitionResolution(300, 300); }

  // The type of each letter, as a digit, with a blank between words.
  std::string TypesOf(const std::vector<Word>& words, LineTypes* found = nullptr) {
    std::vector<Rect> boxes;
    int left = 100;
    for (const Word& word : words) {
      for (const int width : word.widths) {
        // Typed letters are centred in places of one pitch. At 27, a width of 20 starts 3 columns
        // into its place; a width of 47 takes two places, 54 columns, and also starts 3 columns
        // in.
        const int room = word.pitch == 0      ? width + 3
                         : width > word.pitch ? 2 * word.pitch
                                              : word.pitch;
        const int start = left + (word.pitch > 0 ? (room - width) / 2 : 0);
        boxes.push_back({start, 130 - word.height, start + width - 1, 130});
        left += room;
      }
      left += 12;
    }
    const LineTypes types = TypesOf(boxes);
    if (found != nullptr) *found = types;
    std::string text;
    size_t next = 0;
    for (const Word& word : words) {
      if (!text.empty()) text += ' ';
      for (size_t i = 0; i < word.widths.size(); ++i) {
        text += static_cast<char>('0' + types.blobs[next++].type);
      }
    }
    return text;
  }

  // Boxes of this height are dots of a leader.
  LineTypes TypesOf(const std::vector<Rect>& boxes, int leader_height = 0) {
    Blob* const first = testkit::MakeBlobChain(boxes);
    EngineVector<const Blob*> blobs;
    for (Blob* blob = first; blob != nullptr; blob = blob->next) {
      if (blob->box.Height() == leader_height) blob->flags |= kBlobLeader;
      blobs.push_back(blob);
    }
    LineTypes types = FindLineTypes(blobs, known_pitches_);
    BlobFreeChain(first);
    return types;
  }

  // Carried from call to call, as from line to line of a page. Googletest builds a new fixture for
  // each test, so no pitch passes from one test to the next.
  KnownPitches known_pitches_;
};

// The widths of prose differ, so that even gaps of 3 columns leave uneven distances between
// centres. The narrow 5 and 8 in kTyped keep even distances only through their places.
const std::vector<int> kProse = {17, 9, 22, 14, 19}, kMoreProse = {12, 20, 8, 16, 23, 13};
const std::vector<int> kTyped = {20, 18, 5, 20, 8, 5, 19, 20};

// Heights of 24 against 70 are about a third, against 35 about two thirds, and only the first pair
// is told apart. The marks, at 14 against 35, are less than half as high, yet single ones stay in
// type 0.
TEST_F(TypeRunsTest, LettersHalfAsHighAreAnotherType) {
  EXPECT_EQ(TypesOf({{kProse, 24}, {kMoreProse, 70}}), "11111 000000");
  EXPECT_EQ(TypesOf({{kProse, 24}, {kMoreProse, 35}}), "00000 000000");  // low letters
  EXPECT_EQ(TypesOf({{kProse, 24}, {{10}, 24}, {kMoreProse, 70}}), "11111 1 000000");
  EXPECT_EQ(TypesOf({{{5}, 14}, {kMoreProse, 35}, {{5}, 14}}), "0 000000 0");  // marks
}

// One or two letters suffice at 70 against 24, nearly three times as high. At 44, less than twice,
// the line stays one type.
TEST_F(TypeRunsTest, AFewLettersAreAnotherTypeWhereTheyTowerAboveAllOthers) {
  EXPECT_EQ(TypesOf({{{50, 52}, 70}, {kProse, 24}}), "00 11111");
  EXPECT_EQ(TypesOf({{kProse, 24}, {{50}, 70}, {kProse, 24}}), "11111 0 11111");
  EXPECT_EQ(TypesOf({{{20, 22}, 44}, {kProse, 24}}), "00 00000");
}

// "12 Mill Lane          I N V O I C E", where the title has white of its own between its letters.
TEST_F(TypeRunsTest, FarFromALargerTypeLettersOfBothHeightsAreAnother) {
  const auto types_of = [this](int gap, const std::vector<int>& heights) {
    std::vector<Rect> boxes;
    const int widths[] = {10, 17, 15, 8, 9, 16, 12};  // they keep no pitch
    int left = 100;
    for (size_t i = 0; i < heights.size(); ++i) {
      boxes.push_back({left, 131 - heights[i], left + widths[i], 130});
      left += widths[i] + 4;
    }
    left += gap;
    for (const int width : {44, 40, 20, 18, 42}) {
      boxes.push_back({left, 131 - 42, left + width, 130});
      left += width + 12;
    }
    std::string text;
    for (const TypedBlob& blob : TypesOf(boxes).blobs) text += static_cast<char>('0' + blob.type);
    return text;
  };
  // Of these heights 20 is less than half of the title's 42 and 28 is not. It takes both the mix
  // and the wide gap to make a type: the mix at 20 columns doesn't, nor does an even 28 at 400.
  const std::vector<int> both = {28, 20, 28, 20, 20, 28, 20}, low = {28, 28, 28, 28, 28, 28, 28};
  EXPECT_EQ(types_of(400, both), "111111100000");
  EXPECT_EQ(types_of(20, both), "000000000000");  // a word that begins with a capital
  EXPECT_EQ(types_of(400, low), "000000000000");  // "sum"
}

TEST_F(TypeRunsTest, TypedWordsInProseKeepAPitch) {
  LineTypes types;
  EXPECT_EQ(TypesOf({{kProse, 30}, {kTyped, 30, 27}, {kMoreProse, 30}}, &types),
            "00000 11111111 000000");
  ASSERT_EQ(types.pitches.size(), 2u);
  EXPECT_EQ(types.pitches[0], 0);
  EXPECT_NEAR(types.pitches[1], 27, 0.5);
  // Neighbouring places touch, however narrow the ink.
  for (size_t i = kProse.size() + 1; i < kProse.size() + kTyped.size(); ++i) {
    EXPECT_NEAR(types.blobs[i].Left(), types.blobs[i - 1].Right(), 1) << i;
  }

  EXPECT_EQ(TypesOf({{kProse, 30}, {kMoreProse, 30}, {kProse, 30}}), "00000 000000 00000");
}

TEST_F(TypeRunsTest, ShortTypedWordsKeepAPitchOfThePage) {
  const std::vector<Word> line = {{kProse, 30}, {{20, 18, 5, 20}, 30, 27}, {kMoreProse, 30}};
  // Four letters at 27 don't prove a pitch. The next call brings 16 that do, and the 16 at 35
  // after it must not push that pitch out, so the same line then splits. The calls work only in
  // this order.
  EXPECT_EQ(TypesOf(line), "00000 0000 000000");
  TypesOf({{kTyped, 30, 27}, {kTyped, 30, 27}});
  TypesOf({{kTyped, 30, 35}, {kTyped, 30, 35}});  // another type of the page
  EXPECT_EQ(TypesOf(line), "00000 1111 000000");
}

// Their figures keep a pitch in nearly all types. A 1 is narrower than its place.
TEST_F(TypeRunsTest, NumbersMakeNoTypedWordsBesideSmallLetters) {
  // Both lines hold these 14 figures at a pitch of 21, and only the height of the letters beside
  // them differs: 22 against 30 makes them plain figures, an equal 30 typed capitals.
  const std::vector<int> kFigures = {18, 7, 18, 18, 7, 18, 7, 18, 18, 7, 18, 18, 7, 18};
  EXPECT_EQ(TypesOf({{kProse, 22}, {kFigures, 30, 21}}), "00000 00000000000000");
  EXPECT_EQ(TypesOf({{kProse, 30}, {kFigures, 30, 21}}), "00000 11111111111111");  // capitals
}

// "Mill Lane   08   09   10 ..."
TEST_F(TypeRunsTest, ColumnsSayNothingOfAPitch) {
  constexpr int kColumns = 24, kStep = 150, kFigure = 21;
  std::vector<Rect> boxes;
  int left = 100;
  for (const int width : kProse) {
    boxes.push_back({left, 108, left + width - 1, 130});
    left += width + 3;
  }
  // Numbers begin 150 columns apart, with their two figures 21 apart. However often that repeats,
  // even steps between columns must not count as a typewriter's.
  for (int i = 0; i < kColumns; ++i) {
    left += kStep;
    boxes.push_back({left, 100, left + 17, 130});
    boxes.push_back({left + kFigure, 100, left + kFigure + 17, 130});
  }
  EXPECT_EQ(TypesOf(boxes).pitches.size(), 1u);
}

// "Central Station   0512   0535   0558 ..." as a telephone sees it.
TEST_F(TypeRunsTest, FiguresThatTouchInPairsAreNotTyped) {
  constexpr std::pair<int, int> kSmall[] = {{207, 219}, {222, 240}, {241, 253}, {254, 260},
                                            {300, 311}, {313, 325}, {327, 334}, {334, 346}};
  // Single figures are mostly about 12 columns wide, touching pairs about 26 and four in one blob
  // about 54, which resembles letters that take one, two or four places.
  constexpr std::pair<int, int> kFigures[] = {
      {493, 519},   {523, 529},   {534, 547},   {595, 649},   {697, 723},   {725, 751},
      {800, 839},   {841, 853},   {902, 928},   {930, 956},   {1005, 1018}, {1019, 1031},
      {1034, 1041}, {1048, 1055}, {1107, 1120}, {1121, 1134}, {1136, 1162}, {1210, 1223},
      {1225, 1236}, {1238, 1250}, {1252, 1264}, {1313, 1339}, {1341, 1367}, {1416, 1470},
      {1518, 1544}, {1547, 1573}, {1622, 1675}, {1724, 1750}, {1753, 1779}};
  std::vector<Rect> boxes;
  for (const auto& [left, right] : kSmall) boxes.push_back({left, 496, right, 513});
  for (const auto& [left, right] : kFigures) boxes.push_back({left, 490, right, 513});
  EXPECT_EQ(TypesOf(boxes).pitches.size(), 1u);
}

// "-7.2   -3.2   -9.6": what stands beside the points keeps a pitch that is narrower than figures.
TEST_F(TypeRunsTest, FiguresAndMarksInColumnsAreNotTyped) {
  std::vector<Rect> boxes;
  // The centres of sign, figure, point and figure lie 6, 27.5, 48 and 68 columns from the left, in
  // steps of 20 to 21.5. Figures 22 or 23 wide don't fit into such places.
  for (const int left : {232, 383, 575}) {
    boxes.push_back({left, 382, left + 12, 386});
    boxes.push_back({left + 16, 361, left + 39, 398});
    boxes.push_back({left + 46, 392, left + 50, 397});
    boxes.push_back({left + 57, 361, left + 79, 398});
  }
  EXPECT_EQ(TypesOf(boxes).pitches.size(), 1u);

  // "Minnesota   1.38 - 1.48   1.40 - 1.49   1.28 - 1.35"
  constexpr std::pair<int, int> kSmall[] = {{159, 167}, {171, 188}, {192, 209}, {211, 227},
                                            {231, 243}, {246, 265}, {267, 276}, {279, 295}};
  constexpr std::pair<int, int> kFigures[] = {
      {802, 810},   {829, 845},   {850, 866},   {911, 920},   {937, 955},   {959, 975},
      {1074, 1084}, {1100, 1119}, {1121, 1140}, {1184, 1193}, {1210, 1229}, {1232, 1249},
      {1348, 1356}, {1375, 1392}, {1396, 1413}, {1457, 1466}, {1485, 1501}, {1505, 1521}};
  boxes = {
      {122, 303, 156, 331}, {878, 322, 889, 325}, {1151, 322, 1161, 325}, {1424, 322, 1435, 325}};
  for (const auto& [left, right] : kSmall) boxes.push_back({left, 312, right, 331});
  for (const auto& [left, right] : kFigures) boxes.push_back({left, 305, right, 333});
  for (const int point : {819, 929, 1093, 1202, 1366, 1475}) {
    boxes.push_back({point, 329, point + 4, 333});
  }
  EXPECT_EQ(TypesOf(boxes).pitches.size(), 1u);
}

// Its dots keep a pitch from one end of the line to the other.
TEST_F(TypeRunsTest, ALeaderMakesNoTypedWords) {
  std::vector<Rect> boxes = {{302, 100, 328, 128}, {331, 100, 343, 128}, {345, 100, 357, 128},
                             {359, 109, 368, 128}, {371, 109, 385, 128}, {390, 109, 404, 128}};
  // These 123 dots at a steady 14 columns far outnumber the six letters. The height of 6 passed
  // below flags them as a leader.
  for (int left = 420; left < 2140; left += 14) boxes.push_back({left, 123, left + 5, 128});
  EXPECT_EQ(TypesOf(boxes, 6).pitches.size(), 1u);
}

// A name in large type beside a ring of thin ink that broke up.
TEST_F(TypeRunsTest, SpecksDontMakeTypedWordsOfProse) {
  // Nine large shapes come first, then twelve specks, several of them exactly 3 columns apart,
  // which by distance alone is a pitch.
  const std::vector<Rect> boxes = {
      {224, 239, 370, 373},   {388, 276, 466, 375},   {488, 276, 545, 373},
      {556, 236, 585, 265},   {559, 278, 582, 373},   {599, 277, 669, 375},
      {683, 277, 776, 375},   {794, 236, 817, 373},   {881, 239, 1022, 400},
      {2306, 350, 2308, 352}, {2309, 344, 2311, 346}, {2312, 338, 2314, 340},
      {2336, 302, 2338, 304}, {2351, 284, 2353, 286}, {2354, 275, 2362, 283},
      {2363, 272, 2365, 274}, {2366, 269, 2368, 271}, {2377, 257, 2383, 262},
      {2390, 251, 2392, 253}, {2393, 248, 2395, 250}, {2404, 239, 2410, 245}};
  EXPECT_EQ(TypesOf(boxes).pitches.size(), 1u);
}

// It may stand a little to one side in its place, and fills little of it.
TEST_F(TypeRunsTest, ACommaDoesntEndATypedWord) {
  std::vector<Rect> boxes;
  int middle = 100;
  for (const int width : kTyped) {
    boxes.push_back({middle - width / 2, 100, middle + width / 2, 130});
    middle += 27;
  }
  // The comma's centre lies 4.5 columns right of the centre of its place, and the next letter is
  // centred 27 after that place, so the pitch goes on across it. The line is type 1 though no
  // prose stands beside it.
  boxes.push_back({middle + 2, 124, middle + 7, 136});
  boxes.push_back({middle + 18, 100, middle + 36, 130});
  for (const TypedBlob& blob : TypesOf(boxes).blobs) EXPECT_EQ(blob.type, 1);
}

TEST_F(TypeRunsTest, TouchingLettersOfATypedWordTakeAPlaceEach) {
  const std::vector<int> touching = {20, 18, 5, 20, 8, 5, 47, 19, 46};
  LineTypes types;
  EXPECT_EQ(TypesOf({{kProse, 30}, {touching, 30, 27}, {kMoreProse, 30}}, &types),
            "00000 111111111 000000");
  // This letter is 46 columns wide, but Left and Right give the edges of its places, so they lie
  // two pitches apart, at 54.
  const TypedBlob& last = types.blobs[kProse.size() + touching.size() - 1];
  EXPECT_NEAR(last.Right() - last.Left(), 2 * 27, 1);
}

}  // namespace
}  // namespace dorvane
