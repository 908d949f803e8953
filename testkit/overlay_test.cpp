/*
 * Checks the overlay and its layers by the pixels that come out. Each test draws on a small page,
 * passes the picture to Shown, which writes it as a PNG and reads it back with Leptonica, and then
 * compares colours at chosen places. The places are in picture pixels, so they differ from page
 * coordinates once a region or a zoom is used. Fragments, letters and the character set are made
 * by hand.
 */
#include "testkit/overlay.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "testkit/data_writer.h"
#include "testkit/overlay_layers.h"
#include "testkit/temporary_folder.h"

namespace dorvane::testkit {

// Stands outside the unnamed namespace, as PrintTo does, so that GoogleTest's templates find it by
// the namespace of its arguments.
bool operator==(const Colour& a, const Colour& b) {
  return a.red == b.red && a.green == b.green && a.blue == b.blue;
}
void PrintTo(const Colour& colour, std::ostream* out) {
  *out << int{colour.red} << ' ' << int{colour.green} << ' ' << int{colour.blue};
}

namespace {

constexpr Colour kWhite = {255, 255, 255};

// The picture as a viewer shows it.
class Shown {
 public:
  // The folder lives to the end of the constructor, so the file is still there when it is read.
  // All pixels are copied, row by row, before the PIX is destroyed.
  explicit Shown(const Overlay& picture) {
    const TemporaryFolder folder;
    picture.WritePng(folder.Path("picture.png"));
    PIX* pix = pixRead(folder.Path("picture.png").c_str());
    if (pix == nullptr) throw std::runtime_error("no picture was written");
    width = pixGetWidth(pix);
    height = pixGetHeight(pix);
    for (int i = 0; i < width * height; ++i) {
      l_int32 red = 0, green = 0, blue = 0;
      pixGetRGBPixel(pix, i % width, i / width, &red, &green, &blue);
      pixels_.push_back(
          {static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue)});
    }
    pixDestroy(&pix);
  }

  // x has to be below width, as a larger one would land in a later row; at() throws only past the
  // last pixel.
  Colour At(int x, int y) const { return pixels_.at(static_cast<size_t>(y * width + x)); }

  // Whether anything is drawn there.
  bool IsMarked(const Rect& box) const {
    for (int y = box.top; y <= box.bottom; ++y) {
      for (int x = box.left; x <= box.right; ++x) {
        if (!(At(x, y) == kWhite)) return true;
      }
    }
    return false;
  }

  int width, height;

 private:
  std::vector<Colour> pixels_;
};

TEST(Overlay, DrawsOverTheShownPart) {
  PageImage page(100, 50);
  page.Set(42, 21);
  // Shows 20 by 20 pixels at zoom 2, so the picture is 40 wide, and the ink at (42, 21) lands on
  // (4, 2) to (5, 3).
  Overlay picture(page, {40, 20, 59, 39}, 2);
  picture.Tint({40, 20, 44, 24}, kGreen);
  picture.Box({42, 21, 42, 21}, kRed);
  // Starts at the middle of pixel (50, 30), which is (21, 21) in the picture, and would run on to
  // column 61.
  picture.Line(50, 30, 70, 30, kBlue);          // leaves the picture on the right
  picture.Label(-1000, 30, "far away", kBlue);  // and this one is never seen

  const Shown shown(picture);
  ASSERT_EQ(shown.width, 40);
  EXPECT_EQ(shown.At(3, 1), kRed);  // around the pixel, two wide at (4, 2)
  EXPECT_EQ(shown.At(6, 4), kRed);
  EXPECT_FALSE(shown.At(4, 2) == kRed);
  EXPECT_LT(shown.At(4, 2).red, shown.At(0, 0).red);  // ink stays darker than tinted paper
  EXPECT_EQ(shown.At(21, 21), kBlue);
  EXPECT_EQ(shown.At(39, 21), kBlue);
  EXPECT_EQ(shown.At(20, 24), kWhite);
}

TEST(Overlay, FragmentsShowWhatHangsTogether) {
  const auto page = PageImage::FromText({
      "##.#..",
      ".#.###",
      "......",
      "......",
  });
  FragmentVector fragments;
  // The shapes repeat the ink of the page run by run: a row, then the first and last column.
  RunShape left, right;
  RunShapeAppend(left, 0, {0, 1});
  RunShapeAppend(left, 1, {1, 1});
  RunShapeAppend(right, 0, {3, 3});
  RunShapeAppend(right, 1, {3, 5});
  fragments.push_back(FragmentCreate({.box = left.box, .shape = left}));
  fragments.push_back(FragmentCreate({.box = right.box, .shape = right}));
  // With no shape, only its box can be drawn. The right line stands one pixel outside column 4,
  // and as third in the list it is green.
  fragments.push_back(FragmentCreate({.box = {1, 3, 4, 3}, .is_component = false}));

  Overlay picture(page);
  DrawFragments(picture, fragments);
  const Shown shown(picture);
  EXPECT_EQ(shown.At(0, 0), kRed);
  // This pixel lies in the box of the first fragment but not in its ink, so it stays paper.
  EXPECT_EQ(shown.At(0, 1), kWhite);
  EXPECT_EQ(shown.At(1, 1), kRed);
  EXPECT_EQ(shown.At(3, 0), kBlue);
  EXPECT_EQ(shown.At(5, 1), kBlue);
  EXPECT_EQ(shown.At(5, 3), kGreen) << "the box of the one without a shape";
}

TEST(Overlay, LettersCarryTheirReadings) {
  DataWriter writer;  // a character set in which 'a' prints as U+0430
  writer.U8(2).U8(0).U8(0).U16(2);
  for (const uint32_t code : {'a', 'b'}) {
    writer.U16(code).U16(code == 'a' ? 0x430 : code).U16(0).U8(0).U16(0).U8(0).Text("", 15);
    writer.U16(0).U16(0).U16(0).U16(0).U32(kDefined | kSmallLetter).U8(0).U8(0).U8(0).U8(1);
  }
  DataStream stream(writer.bytes);
  ASSERT_EQ(CharsetSectionLoad(kDefaultLanguage, 1251, stream), 0);
  // One character for each case: 'a' is mapped by the set, 'b' stands for itself, '-' is not in
  // the set but is printable ASCII, and 0x80 is neither.
  EXPECT_EQ(ReadingToUtf8("ab-\x80"), "\u0430b-\uFFFD");

  Letter sure, doubtful, unread;
  sure.next = &doubtful;
  doubtful.next = &unread;
  sure.box = {10, 60, 19, 69};
  doubtful.box = {40, 60, 49, 69};
  unread.box = {70, 60, 79, 69};
  // The two readings of `sure` come out one above the other. The colour depends on the best one:
  // 900 counts as confident and 300 as doubtful.
  GuessInsertCode(sure, 'a', 900, kFromClassifier);
  GuessInsertCode(sure, 'b', 100, kFromClassifier);
  GuessInsertCode(doubtful, 'b', 300, kFromClassifier);

  Overlay picture(PageImage(100, 80));
  DrawReadings(picture, &sure, 2);
  const Shown shown(picture);
  EXPECT_EQ(shown.At(9, 65), kGreen);
  EXPECT_EQ(shown.At(39, 65), kOrange);
  EXPECT_EQ(shown.At(69, 65), kRed);
  // The boxes start at row 60. Their line takes row 59, so the lowest row of the first label is
  // 58; the second is 13 rows higher, at 45.
  const int first = 58, second = 58 - static_cast<int>(picture.LabelSpacing());
  const auto is_labelled = [&](const Letter& letter, int bottom) {
    // Looks at five rows inside the label and above the box's line, which would otherwise count as
    // a mark.
    return shown.IsMarked({letter.box.left, bottom - 6, letter.box.right, bottom - 2});
  };
  EXPECT_TRUE(is_labelled(sure, first));
  EXPECT_TRUE(is_labelled(sure, second));
  EXPECT_TRUE(is_labelled(doubtful, first));
  EXPECT_FALSE(is_labelled(doubtful, second));
  EXPECT_FALSE(is_labelled(unread, first));

  LetterFreeContents(sure);
  LetterFreeContents(doubtful);
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane::testkit
