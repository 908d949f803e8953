/*
 * Checks dilation and erosion against a slow computation of the same operations pixel by pixel,
 * then covers elements of one cell and arguments that must be refused. Elements are drawn as
 * strings, which TestStrel turns into cells and an IpStrel that points into them. Run hands both
 * images over with their margins, while SlowMorphology uses coordinates that leave the margins
 * out. Results are compared as whole words, so a changed margin fails a test just as a wrong pixel
 * does.
 */
#include "ipcore/ip_morphology.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// An element with its cells: '1' hit, '2' miss, anything else ignored; rows separated by '/'.
struct TestStrel {
  // Rows must be drawn equally long, since the width is the number of cells divided by the number
  // of rows: ".11/2../.2." has two slashes, so three rows, and nine cells, which makes it 3 wide.
  TestStrel(const std::string& drawing, int origin_x, int origin_y) {
    for (const char c : drawing) {
      if (c != '/') cells.push_back(c == '1' ? 1 : c == '2' ? 2 : 0);
    }
    const auto rows = static_cast<int>(std::count(drawing.begin(), drawing.end(), '/')) + 1;
    element = {static_cast<int>(cells.size()) / rows, rows, origin_x, origin_y, cells.data()};
  }
  // The element of a copy would still point at the original's cells, and dangle once those are
  // gone.
  TestStrel(const TestStrel&) = delete;

  std::vector<uint8_t> cells;
  IpStrel element;
};

std::string Solid(int width, int height) {
  std::string drawing;
  for (int y = 0; y < height; ++y) {
    drawing += (y > 0 ? "/" : "") + std::string(static_cast<size_t>(width), '1');
  }
  return drawing;
}

class IpMorphology : public testing::Test {
 protected:
  void SetUp() override { IpContextInit(&context, {}); }

  using Operation = IpStatus (*)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t,
                                 const IpStrel&);
  IpStatus Run(Operation operation, const PackedImage& source, PackedImage& destination,
               const IpStrel& element) {
    return operation(&context, {destination.Buffer(), destination.stride},
                     {source.words.data(), source.stride}, source.FullWidth(), source.FullHeight(),
                     element);
  }

  IpContext context;
};

// Both operations from their definition, pixel by pixel.
PackedImage SlowMorphology(bool erode, const PackedImage& source, PackedImage result,
                           const IpStrel& element) {
  const auto ink = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < source.width && y < source.height && source.Get(x, y) != 0;
  };
  for (int y = 0; y < source.height; ++y) {
    for (int x = 0; x < source.width; ++x) {
      // Erosion starts black and can only lose it, dilation starts white and can only gain black.
      // An element of ignored cells therefore gives all black or all white.
      bool black = erode;
      for (int i = 0; i < element.width * element.height; ++i) {
        // Offsets from the origin: with a width of 3 and the origin at 1, 1, cell 5 lies at 1, 0.
        // Erosion then looks at x + 1, dilation at x - 1, which is the mirroring.
        const int dx = i % element.width - element.origin_x;
        const int dy = i / element.width - element.origin_y;
        const int cell = element.cells[i];
        if (erode && cell == kIpCellHit) black = black && ink(x + dx, y + dy);
        if (erode && cell == kIpCellMiss) black = black && !ink(x + dx, y + dy);
        if (!erode && cell == kIpCellHit) black = black || ink(x - dx, y - dy);
      }
      result.Set(x, y, black);
    }
  }
  return result;
}

// The margins of both images hold noise: the source's has no part in the result, the
// destination's stays.
TEST_F(IpMorphology, AgreesWithTheDefinition) {
  // Besides plain boxes there are elements longer than a word, origins outside the element, and
  // drawings with misses or without hits. With the origin at 1000000000 every hit falls outside
  // the image, so both results are white.
  const TestStrel elements[] = {{Solid(3, 3), 1, 1},
                                {Solid(15, 1), 7, 0},
                                {Solid(1, 15), 0, 7},
                                {Solid(5, 2), 0, 1},
                                {Solid(2, 2), 0, 0},
                                {Solid(70, 1), 69, 0},
                                {Solid(1, 39), 0, 0},
                                {Solid(4, 6), 9, -5},
                                {"1.............................1", 0, 0},
                                {"1.............................1", 30, 0},
                                {".1./111/.1.", 1, 1},
                                {"..11../.1111./111111/111111/.1111./..11..", 2, 2},
                                {".11/2../.2.", 1, 1},
                                {"12", 0, 0},
                                {"22/22", 1, 0},
                                {"..", 0, 0},
                                {"1.", 40, 0},
                                {Solid(3, 1), 1000000000, 0}};
  std::mt19937 random(3);
  const auto check = [&](int width, int height, const IpStrel& element) {
    // For a 3 x 3 box, 10 percent black leaves about 39 percent of the pixels white after
    // dilation, and 90 percent leaves about as many black after erosion, so such results show both
    // colours.
    const int percent = random() % 2 == 0 ? 10 : 90;
    PackedImage source = PackedImage::Random(width, height, random(), percent, kIpMargin);
    PackedImage noise(width, height, kIpMargin);
    for (uint32_t& word : noise.words) word = random();
    PackedImage framed = noise;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) framed.Set(x, y, source.Get(x, y));
    }
    for (const bool erode : {false, true}) {
      // The destination starts as the same noise that SlowMorphology is given, so equal words also
      // prove the margins untouched.
      PackedImage result = noise;
      ASSERT_EQ(Run(erode ? IpErode : IpDilate, framed, result, element), kIpOk);
      ASSERT_EQ(result.words, SlowMorphology(erode, source, noise, element).words)
          << (erode ? "erosion" : "dilation") << " of " << width << " x " << height << " by "
          << element.width << " x " << element.height << " at " << element.origin_x << ", "
          << element.origin_y;
    }
  };
  for (const TestStrel& strel : elements) {
    for (const int width : {1, 31, 32, 33, 64, 65}) {
      for (const int height : {1, 33, 70}) check(width, height, strel.element);
    }
  }
  check(2480, 40, elements[0].element);
  // The temporary element lives until check returns, so its pointer to the cells holds throughout
  // the call.
  for (const int width : {257, 550, 1200})
    check(1300, 3, TestStrel(Solid(width, 1), 200, 0).element);
}

// A lone cell is not held to SlowMorphology's rule, which would turn "." all white in dilation and
// all black in erosion. Here the destination has to keep what it held. A lone miss still erodes to
// the inverted image.
TEST_F(IpMorphology, AnElementOfOneCellCopiesOrDoesNothing) {
  const PackedImage source = PackedImage::Random(40, 5, 1, 50, kIpMargin);
  const PackedImage before = PackedImage::Random(40, 5, 2, 50, kIpMargin);
  PackedImage inverted = source;
  for (int i = 0; i < 200; ++i) inverted.Set(i % 40, i / 40, source.Get(i % 40, i / 40) ^ 1);
  const struct {
    Operation operation;
    const char* cell;
    const PackedImage& expected;
  } cases[] = {{IpDilate, "1", source}, {IpDilate, "2", before},  {IpDilate, ".", before},
               {IpErode, "1", source},  {IpErode, "2", inverted}, {IpErode, ".", before}};
  for (const auto& c : cases) {
    PackedImage result = before;
    const TestStrel strel(c.cell, 0, 0);
    EXPECT_EQ(Run(c.operation, source, result, strel.element), kIpOk);
    EXPECT_EQ(result.words, c.expected.words) << c.cell;
  }
}

TEST_F(IpMorphology, RefusesWhatIsDamagedAndWritesNothing) {
  const TestStrel box(Solid(3, 3), 1, 1);
  const PackedImage source = PackedImage::Random(40, 5, 1, 50, kIpMargin);
  for (const Operation operation : {&IpDilate, &IpErode}) {
    PackedImage result(40, 5, kIpMargin);
    const IpRows to{result.Buffer(), result.stride};
    const IpSourceRows from{source.words.data(), source.stride};
    // The product of -1 and -1 is positive, so a test of the number of cells alone would let that
    // pair through.
    for (const auto& [width, height] : {std::pair{0, 3}, std::pair{3, 0}, std::pair{-1, -1}}) {
      IpStrel element = box.element;
      element.width = width;
      element.height = height;
      EXPECT_EQ(operation(&context, to, from, 104, 69, element), kIpBadArgument);
    }
    EXPECT_EQ(operation(&context, to, from, 104, 69, {3, 3, 1, 1, nullptr}), kIpBadArgument);
    EXPECT_EQ(operation(&context, to, from, 104, 63, box.element), kIpBadArgument);
    EXPECT_EQ(operation(&context, to, {}, 104, 69, box.element), kIpBadArgument);
    EXPECT_EQ(operation(&context, {to.first, 0}, from, 104, 69, box.element), kIpBadArgument);
    EXPECT_EQ(operation(&context, to, {to.first, to.stride}, 104, 69, box.element), kIpBadArgument);
    EXPECT_EQ(operation(nullptr, to, from, 104, 69, box.element), kIpNoMemory);
    EXPECT_EQ(result.words, PackedImage(40, 5, kIpMargin).words);
  }
}

}  // namespace
}  // namespace dorvane
