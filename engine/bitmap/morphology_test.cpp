/*
 * Tests the morphology operations against two kinds of referee: Leptonica's own functions, and
 * slow or hand-written results in text form, where '#' is ink and '.' is white. The fixture draws
 * random bitmaps and a destination full of noise, so a result cannot lean on what was there
 * before. Bitmaps are turned into Art before an operation runs, because the same bitmap may
 * afterwards serve as its destination. The remaining tests pin down what random comparison would
 * not show: exact line offsets, empty and unequal sizes, refused memory and the run-based
 * functions.
 */
#include "engine/bitmap/morphology.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <array>
#include <random>
#include <string>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "testkit/bitmap_art.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

// Leptonica gets the image with so much white around it that its edges have no part in anything.
constexpr int kFrame = 70;

using Operation = void (*)(const Bitmap&, Bitmap&, const Strel&);
using Referee = Pix* (*)(Pix*, Pix*, Sel*);
struct OperationCase {
  const char* name;
  Operation operation;
  Referee referee;
  // Elements with background cells are run only on operations that have this set; CheckAll skips
  // the others.
  bool takes_misses;
};
// Erosion is refereed by the hit-or-miss transform because its elements may also ask for white;
// with hits alone that transform is a plain erosion.
constexpr OperationCase kOperations[] = {{"erosion", MorphErode, pixHMT, true},
                                         {"dilation", MorphDilate, pixDilate, false},
                                         {"opening", MorphOpen, pixOpen, false},
                                         {"closing", MorphClose, pixClose, false}};

// Computes the expected image with Leptonica: the art is drawn kFrame pixels in from each side,
// the operation runs, and only the original area is read back. Ink that grows over an edge lands
// in the frame, so the second half of a closing still finds it there. The art needs at least one
// row, since the width comes from art[0].
Art Refereed(Referee referee, const Art& art, const Strel& element) {
  const int width = int(art[0].size()), height = int(art.size());
  Pix* source = pixCreate(width + 2 * kFrame, height + 2 * kFrame, 1);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      pixSetPixel(source, x + kFrame, y + kFrame, art[size_t(y)][size_t(x)] == '#');
    }
  }
  // Leptonica takes rows before columns here, both for the size and for the origin.
  Sel* sel = selCreate(element.height, element.width, nullptr);
  selSetOrigin(sel, element.origin_y, element.origin_x);
  for (int i = 0; i < element.width * element.height; ++i) {
    // Cells are stored row by row: in an element 3 wide, cell 5 is row 1, column 2. The values
    // pass through unmapped, so the codes in a Strel have to equal Leptonica's for don't care, hit
    // and miss.
    selSetElement(sel, i / element.width, i % element.width, element.cells[size_t(i)]);
  }
  // Given no destination, Leptonica allocates the result, which is why it is destroyed below along
  // with the source.
  Pix* result = referee(nullptr, source, sel);
  Art answer = art;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      l_uint32 ink = 0;
      pixGetPixel(result, x + kFrame, y + kFrame, &ink);
      answer[size_t(y)][size_t(x)] = ink != 0 ? '#' : '.';
    }
  }
  selDestroy(&sel);
  pixDestroy(&source);
  pixDestroy(&result);
  return answer;
}

// Small images of all kinds: any margins, either order, one bitmap or two, with noise where the
// result goes.
class Morphology : public testing::Test {
 protected:
  // The same margin on all four sides: 0, 32 or 64.
  BitmapMargins RandomMargins() {
    const int sides = int(random() % 3) * 32;
    return {sides, sides, sides, sides};
  }
  Bitmap RandomImage(int width, int height) {
    Bitmap image = RandomBitmap(width, height, random(), 20 + int(random() % 70), RandomMargins());
    if (random() % 2 == 0) image.TurnTo(PixelOrder::kLibrary);
    return image;
  }

  // Runs one operation twice, first into a second bitmap and then in place. The in-place run has
  // to come last, because it overwrites the source that the earlier assertions compare with
  // `before`.
  void Check(const OperationCase& c, const Strel& element) {
    const int width = 1 + int(random() % 100), height = 1 + int(random() % 50);
    Bitmap source = RandomImage(width, height);
    const Art before = BitmapArt(source);
    const Art expected = Refereed(c.referee, before, element);

    Bitmap result = RandomImage(width, height);
    // Filled margins would show up if the operation read them as part of the image or left them
    // behind.
    BitmapFillMargins(result, true);
    const PixelOrder source_order = source.order(), result_order = result.order();
    c.operation(source, result, element);
    ASSERT_EQ(BitmapArt(result), expected);
    // Two separate ways of measuring the ink must agree, beyond the pixels that the art shows.
    ASSERT_EQ(BitmapCountPixels(result), RunShapeArea(BitmapToRunShape(result)));
    ASSERT_EQ(BitmapArt(source), before);
    ASSERT_EQ(source.order(), source_order);
    ASSERT_EQ(result.order(), result_order);

    c.operation(source, source, element);
    ASSERT_EQ(BitmapArt(source), expected);
  }

  void CheckAll(const Strel& element, const std::string& name) {
    const bool has_misses = std::ranges::count(element.cells, uint8_t{kIpCellMiss}) > 0;
    for (const OperationCase& c : kOperations) {
      SCOPED_TRACE(name + ", " + c.name);
      if (!has_misses || c.takes_misses) Check(c, element);
      // A failed ASSERT leaves only Check, so the loop has to stop by itself.
      if (HasFatalFailure()) return;
    }
  }

  // The seed is fixed and each test gets a fresh fixture, so no test's images depend on which
  // tests ran before it.
  std::mt19937 random{1};
};

TEST_F(Morphology, AgreesWithLeptonica) {
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i <= 16; ++i) CheckAll(*StrelLibraryGet(i), "element " + std::to_string(i));
    for (int i = 0; i < kHitMissCount; ++i) {
      CheckAll(HitMissSet(i), "hit and miss " + std::to_string(i));
    }
    for (const Strel* strel : {&kStrelPoint, &kStrelDisk6, &kStrelRound4x3, &kStrelDiagUp}) {
      CheckAll(*strel, "rounded shape");
    }
  }
}

// `first` and `last` are the offsets that a line covers around its pixel. Length 4 covers -1 to 2,
// so the referee's element is 4 wide with its origin at 1, and ink at x spreads from x - 1 to x +
// 2. With LineReach::kLeft the origin is the last cell, 3, and the ink spreads from x - 3 to x.
// Lengths below 1 act like 1, and 100 covers no more than 62 does.
TEST_F(Morphology, LinesCoverTheirOffsets) {
  const struct {
    int length, first, last;
  } horizontal[] = {{-1, 0, 0}, {0, 0, 0},  {1, 0, 0},  {2, -1, 0},    {3, -1, 1},
                    {4, -1, 2}, {5, -2, 2}, {6, -2, 3}, {62, -30, 31}, {100, -30, 31}};
  for (const auto& c : horizontal) {
    const Strel centred(c.last - c.first + 1, 1, -c.first, 0);
    const Strel to_the_left(c.last - c.first + 1, 1, c.last - c.first, 0);
    const Bitmap source = RandomImage(150, 3);
    const Art art = BitmapArt(source);
    Bitmap result = RandomImage(150, 3);
    MorphErodeLine(source, result, c.length);
    EXPECT_EQ(BitmapArt(result), Refereed(pixErode, art, centred)) << c.length;
    MorphDilateLine(source, result, c.length);
    EXPECT_EQ(BitmapArt(result), Refereed(pixDilate, art, centred)) << c.length;
    MorphDilateLine(source, result, c.length, LineReach::kLeft);
    EXPECT_EQ(BitmapArt(result), Refereed(pixDilate, art, to_the_left)) << c.length;
  }
  // Vertical lines may come out shorter than asked for: 23 gives 21 and 50 gives 39. The origin is
  // at half the height, so 2 covers the pixel and the one above it.
  const struct {
    int length, height;
  } vertical[] = {{0, 1}, {1, 1}, {2, 2}, {21, 21}, {23, 21}, {26, 24}, {38, 36}, {50, 39}};
  for (const auto& c : vertical) {
    const Strel line(1, c.height, 0, c.height / 2);
    const Bitmap source = RandomImage(5, 90);
    Bitmap result = RandomImage(5, 90);
    MorphDilateVLine(source, result, c.length);
    EXPECT_EQ(BitmapArt(result), Refereed(pixDilate, BitmapArt(source), line)) << c.length;
  }
}

TEST_F(Morphology, OpeningAndClosingTwiceIsOnce) {
  for (int round = 0; round < 100; ++round) {
    const Bitmap source = RandomImage(1 + int(random() % 100), 1 + int(random() % 40));
    Bitmap once = BitmapCloneBlank(source), twice = BitmapCloneBlank(source);
    // Lengths run from 0 to 11, which includes those that merely copy.
    const int length = int(random() % 12);
    for (const auto operation : {MorphOpenLine, MorphCloseLine, MorphOpenVLine, MorphCloseVLine}) {
      operation(source, once, length);
      operation(once, twice, length);
      ASSERT_TRUE(BitmapEqual(once, twice));
    }
  }
}

// The common area is 4 by 2. The destination's two further columns held ink and must turn white,
// and the source's third row is dropped.
TEST_F(Morphology, SizesThatDifferMeetInWhatBothHave) {
  const Bitmap source = BitmapFromArt({"####", "####", "####"});
  Bitmap result = BitmapFromArt({"######", "######"});
  MorphErode(source, result, kStrelPoint);
  EXPECT_EQ(BitmapArt(result), (Art{"####..", "####.."}));
}

TEST_F(Morphology, NothingComesOfNothing) {
  for (Bitmap& empty : std::array{Bitmap(), Bitmap(0, 5), Bitmap(5, 0)}) {
    for (const OperationCase& c : kOperations) c.operation(empty, empty, kStrelBox3x3);
    RunLengthClose(empty, empty, 3);
    RunLengthCloseV(empty, empty, 3);
    MorphCompound(empty, empty, 2, SmoothingGroups::kBoth, 1);
    EXPECT_EQ(BitmapCountPixels(empty), 0);
  }
}

TEST_F(Morphology, WithoutMemoryTheSourceStaysAsItWas) {
  const Bitmap source = RandomBitmap(300, 200, 1);
  const Art art = BitmapArt(source);
  Bitmap result(300, 200);
  const int refusals = testkit::RefuseEachRequest([&] {
    // Checked on entry, so a run that was cut short by a refusal and left the source in another
    // pixel order is noticed by the run after it.
    EXPECT_EQ(source.order(), PixelOrder::kEngine);
    MorphClose(source, result, kStrelBox3x3);
    RunLengthCloseV(source, result, 3);
  });
  // Without a single refusal the test would have proved nothing.
  EXPECT_GT(refusals, 0);
  EXPECT_EQ(BitmapArt(source), art);
}

// With n = 3, the run of three vanishes, the run of four keeps its first two pixels and the run of
// five its first three.
TEST(MorphRuns, KeepTheFirstPixelOfARun) {
  const Bitmap source = BitmapFromArt({"#.###.####.#####..#."});
  Bitmap result = BitmapFromArt({"####################"});
  MorphErodeRunsH(source, result, 3);
  EXPECT_EQ(BitmapArt(result), (Art{"......##...###......"}));
  MorphErodeRunsH(source, result, 1);  // single pixels go even so
  EXPECT_EQ(BitmapArt(result), (Art{"..###.####.#####...."}));
  // The lone pixel at column 6 must survive, because dilation adds to the destination. The
  // source's last run, at column 18, would reach column 20 and is cut off at the edge.
  result = BitmapFromArt({"......#............."});
  MorphDilateRunsH(BitmapFromArt({"#.........##......#."}), result, 3);
  EXPECT_EQ(BitmapArt(result), (Art{"###...#...####....##"}));
}

// Swaps rows and columns, so that the row-wise referee can also judge columns; a second call
// restores the art.
Art Turned(const Art& art) {
  Art turned(art[0].size());
  for (const std::string& row : art) {
    for (size_t x = 0; x < row.size(); ++x) turned[x] += row[x];
  }
  return turned;
}

// With `longest` 2, ".#..#." becomes ".####." under kKeep and "######" under kFill. An all-white
// row touches both edges, so it is filled only under kFill, and only if it is no longer than
// `longest`.
Art SlowRunLengthClose(Art art, size_t longest, EdgeGaps edge_gaps) {
  for (std::string& row : art) {
    for (size_t start = row.find('.'); start < row.size(); start = row.find('.', start)) {
      // Where no ink follows, find answers npos, which is cut down to the row's size.
      const size_t end = std::min(row.find('#', start), row.size());
      const bool at_edge = start == 0 || end == row.size();
      if (end - start <= longest && (!at_edge || edge_gaps == EdgeGaps::kFill)) {
        row.replace(start, end - start, end - start, '#');
      }
      start = end;
    }
  }
  return art;
}

TEST_F(Morphology, RunLengthCloseFillsShortGaps) {
  for (int round = 0; round < 200; ++round) {
    Bitmap source = RandomImage(1 + int(random() % 100), 1 + int(random() % 40));
    Bitmap result = RandomImage(source.width(), source.height());
    const Art art = BitmapArt(source);
    const int longest = int(random() % 8);
    const EdgeGaps edge_gaps = round % 2 == 0 ? EdgeGaps::kKeep : EdgeGaps::kFill;
    RunLengthClose(source, result, longest, edge_gaps);
    ASSERT_EQ(BitmapArt(result), SlowRunLengthClose(art, size_t(longest), edge_gaps));
    RunLengthCloseV(source, result, longest, edge_gaps);
    const Art expected = Turned(SlowRunLengthClose(Turned(art), size_t(longest), edge_gaps));
    ASSERT_EQ(BitmapArt(result), expected);
    ASSERT_EQ(BitmapArt(source), art);
    RunLengthCloseV(source, source, longest, edge_gaps);
    ASSERT_EQ(BitmapArt(source), expected);
  }
}

// The square covers columns 2 to 4 and rows 1 to 3, leaving room for one round of growth on every
// side. No groups or no rounds must give a plain copy. For shape 2 the second group alone widens
// the square to columns 1 to 5, and both groups together give a full 5 by 5 box.
TEST(MorphCompound, ThickensWhatTheShapeFinds) {
  const Art art = {"........", "..###...", "..###...", "..###...", "........", "........"};
  const struct {
    int shape;
    SmoothingGroups groups;
    int rounds;
    Art expected;
  } cases[] = {
      {2, SmoothingGroups::kNone, 5, art},
      {2, SmoothingGroups::kBoth, 0, art},
      {1,
       SmoothingGroups::kFirst,
       1,
       {"...#....", "..###...", "..###...", "..###...", "...#....", "........"}},
      {2,
       SmoothingGroups::kSecond,
       1,
       {"........", ".#####..", ".#####..", ".#####..", "........", "........"}},
      {2,
       SmoothingGroups::kBoth,
       1,
       {".#####..", ".#####..", ".#####..", ".#####..", ".#####..", "........"}},
      {3,
       SmoothingGroups::kBoth,
       1,
       {"...##...", ".####...", ".#####..", "..####..", "...#....", "........"}},
      {4,
       SmoothingGroups::kBoth,
       1,
       {"..##....", "..####..", ".#####..", "..###...", "..###...", "........"}},
      {5,
       SmoothingGroups::kBoth,
       1,
       {"..###...", ".#####..", ".#####..", ".#####..", "..###...", "........"}},
  };
  for (const auto& c : cases) {
    const Bitmap source = BitmapFromArt(art);
    Bitmap result(source.width(), source.height());
    MorphCompound(source, result, c.shape, c.groups, c.rounds);
    EXPECT_EQ(BitmapArt(result), c.expected) << c.shape;
  }
}

}  // namespace
}  // namespace dorvane
