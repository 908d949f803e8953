/*
 * Turns made-up pictures into pages and checks the pixels, sizes, resolutions and error messages
 * that come out. A typical test draws with Picture() or Paragraph(), writes a file into a
 * temporary folder and reads it back with ImageFile; some hand the picture to MakePageScan()
 * without a file. ToPageImage() then makes the scan a picture of the testkit, so that
 * DifferentPixels() and the ink counts can hold it against what was drawn. Where a scan is
 * compared with the drawn text itself, the picture states the resolution it was drawn at, since a
 * page that gets enlarged would no longer line up with it.
 */
#include "hostkit/image_file.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>
#include <tiffio.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <random>

#include "pagescan/page_resolution.h"
#include "testkit/page_image.h"
#include "testkit/temporary_folder.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using std::string_literals::operator""s;
using testkit::TemporaryFolder;

// The bytes are taken over as they are, which works only while both kinds of picture pad their
// rows alike; the two checks on stride and size watch over that. They are EXPECT and not ASSERT
// because a function that returns a value can't use the latter.
testkit::PageImage ToPageImage(const PageScan& scan) {
  testkit::PageImage image(scan.width, scan.height);
  EXPECT_EQ(image.stride, static_cast<size_t>(scan.row_bytes));
  EXPECT_EQ(image.bytes.size(), scan.bits.size());
  image.bytes = scan.bits;
  return image;
}

// XOR leaves a bit set where just one of the two has ink, so missing and surplus ink count alike.
// The sizes have to match: at() throws if `b` has fewer bytes, and rows of another length would be
// compared out of step.
int64_t DifferentPixels(const testkit::PageImage& a, const testkit::PageImage& b) {
  testkit::PageImage difference = a;
  for (size_t i = 0; i < a.bytes.size(); ++i) difference.bytes[i] ^= b.bytes.at(i);
  return difference.InkCount();
}

// Tests use two forms of the result: `image`, black and white, to compare with, and `ink`, in grey
// with 255 for full ink, to make photos from. Calls with the same `dpi` are expected to give the
// same size.
testkit::TextPage Paragraph(int dpi = 200) {
  return testkit::DrawPage(
      {.width = 330, .dpi = dpi},
      {{.runs = {{"The light of a lamp falls on the left side of this page and "
                  "hardly reaches its right side, yet nobody would call the "
                  "right side black. Forty words are enough to tell how large "
                  "the letters of a page are."}},
        .width = 290}});
}

// A picture made pixel by pixel: `colour` answers the value at (x, y).
template <class Colour>
PixPointer Picture(int width, int height, int depth, Colour colour) {
  PixPointer picture(pixCreate(width, height, depth));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The cast cuts off fractions, and a negative double has no defined result here, so colours
      // with random grain are clamped to 0 to 255 first. In pictures of 32 bits the value is
      // 0xRRGGBBAA.
      pixSetPixel(picture.get(), x, y, static_cast<l_uint32>(colour(x, y)));
    }
  }
  return picture;
}

// The lamp's paper falls from 245 at the left to 80 at the right, and full ink is a quarter of the
// paper around it, 61 and 20. One threshold of 128 for the whole page would blacken the paper from
// about 71 percent of the width on. The shadow falls by the same amount, but nearly all of it
// within a tenth of the width, around the middle.
TEST(ImageFile, ThresholdFollowsTheLight) {
  const testkit::TextPage text = Paragraph(300);
  // A fixed seed, so that a failure can be repeated with the same grain.
  std::mt19937 random(5);
  std::normal_distribution<double> grain(0, 4);
  const struct {
    const char* name;
    double (*paper)(double across);  // at the end darker than ink at the beginning
  } kCases[] = {
      {"lamp", [](double across) { return 245 - 165 * across; }},
      {"shadow of a hand",
       [](double across) { return 245 - 165 / (1 + std::exp(60 - 120 * across)); }},
  };
  for (const auto& [name, paper] : kCases) {
    SCOPED_TRACE(name);
    PixPointer photo = Picture(text.image.width, text.image.height, 8, [&](int x, int y) {
      const double ink = text.ink.Row(y)[x] / 255.0;
      const double shown = paper(1.0 * x / text.image.width) * (1 - 0.75 * ink);
      return std::clamp(shown + grain(random), 0.0, 255.0);
    });
    // The resolution at which the text was drawn, so the page keeps its size; the width is
    // asserted below before pixels are compared.
    pixSetResolution(photo.get(), 300, 300);
    const testkit::PageImage read = ToPageImage(MakePageScan(std::move(photo)));
    ASSERT_EQ(read.width, text.image.width);
    // Letters come out a little heavier than they were drawn, as thin strokes must not break.
    EXPECT_LT(DifferentPixels(read, text.image), text.image.InkCount() / 6);
  }
}

// A band of white print runs through the shadow of a hand.
TEST(ImageFile, DarkPanelsInTheShadeBecomePaper) {
  // The panel covers the middle fifth of the height. Its ground has a quarter of the paper's
  // brightness, just like ink elsewhere, and its letters are as bright as the paper. The scan is
  // compared with the plain text, so the panel has to come out reversed: its ground as paper, its
  // letters as ink.
  const testkit::TextPage text = Paragraph(300);
  const int line = text.image.height / 5;
  PixPointer photo = Picture(text.image.width, text.image.height, 8, [&](int x, int y) {
    const double paper = 245 - 140 / (1 + std::exp(60 - 120.0 * x / text.image.width));
    const double ink = text.ink.Row(y)[x] / 255.0;
    const bool is_panel = y > 2 * line && y < 3 * line && x > 20 && x < text.image.width - 20;
    return paper * (is_panel ? 0.25 + 0.75 * ink : 1 - 0.75 * ink);
  });
  pixSetResolution(photo.get(), 300, 300);
  const testkit::PageImage read = ToPageImage(MakePageScan(std::move(photo)));
  EXPECT_LT(DifferentPixels(read, text.image), text.image.InkCount() / 4);
}

// Paper of 50 is darker than much of what is ink on a normal page, so only the contrast with its
// surroundings can tell it apart. The pictures state no resolution and may come out at another
// size than drawn; that's why the two scans are compared with each other and not with the text.
TEST(ImageFile, AnUnderexposedPageHasPaper) {
  const testkit::TextPage text = Paragraph(300);
  const auto scan = [&](int paper) {
    return ToPageImage(
        MakePageScan(Picture(text.image.width, text.image.height, 8, [&](int x, int y) {
          return paper * (255 - text.ink.Row(y)[x]) / 255;
        })));
  };
  EXPECT_LT(DifferentPixels(scan(50), scan(250)), text.image.InkCount() / 10);
}

// As on a slide whose ground grows lighter from side to side.
TEST(ImageFile, LightPrintOnADarkGroundIsInk) {
  const TemporaryFolder folder;
  const testkit::TextPage text = Paragraph(300);
  const PixPointer slide = Picture(text.image.width, text.image.height, 8, [&](int x, int y) {
    // The ground runs from 40 to 100 and full print is 255 everywhere. Compared with the plain
    // text, the print must become ink although it's the lightest thing on the page.
    const double ground = 40 + 60.0 * x / text.image.width;
    return std::lerp(ground, 255.0, text.ink.Row(y)[x] / 255.0);
  });
  pixSetResolution(slide.get(), 300, 300);
  const std::string path = folder.Path("slide.png");
  ASSERT_EQ(pixWrite(path.c_str(), slide.get(), IFF_PNG), 0);
  const testkit::PageImage read = ToPageImage(ImageFile(path).ReadPage(0));
  EXPECT_LT(DifferentPixels(read, text.image), text.image.InkCount() / 4);
}

// Covers both ways to turn a page: ReadPage() with kIsTurned has to find out by itself how it
// lies, while ReadTurned() is told. Either way the bits must equal those of the upright page, as
// quarter turns lose no pixels, and `place` must lead back to the pixels of the file as it was
// stored.
TEST(ImageFile, APageOnItsSideOrHeadIsReadAsIfItStoodUpright) {
  const TemporaryFolder folder;
  const testkit::TextPage text = Paragraph(300);
  const PixPointer page = Picture(text.image.width, text.image.height, 8,
                                  [&](int x, int y) { return 255 - text.ink.Row(y)[x]; });
  pixSetResolution(page.get(), 300, 300);
  // Turns the page clockwise by so many quarters and leaves it in page.png, replacing the one
  // before. The loop at the end of the test depends on that: it calls this just for the file.
  const auto read = [&](int quarters, PageNotUpright not_upright) {
    const std::string path = folder.Path("page.png");
    const PixPointer turned(pixRotateOrth(page.get(), quarters));
    EXPECT_EQ(pixWrite(path.c_str(), turned.get(), IFF_PNG), 0);
    return ImageFile(path).ReadPage(0, nullptr, not_upright);
  };
  const PageScan upright = read(0, PageNotUpright::kIsTurned);
  const PageScan turned = read(3, PageNotUpright::kIsTurned);
  EXPECT_EQ(turned.bits, upright.bits);
  ASSERT_TRUE(turned.place);
  const PicturePoint start = turned.place->ToFile({10, 20});  // which lies at the lower left
  // Three quarters clockwise take (x, y) of the upright page to (y, width - x), so (10, 20) is
  // found at (20, width - 10) in the file.
  EXPECT_NEAR(start.x, 20, 0.01);
  EXPECT_NEAR(start.y, text.image.width - 10, 0.01);
  // Asked to stay as it is, the page is only reported to have no rows of text.
  EXPECT_EQ(read(3, PageNotUpright::kStays).has_rows, false);
  const PageScan on_its_head = read(2, PageNotUpright::kIsTurned);
  EXPECT_EQ(on_its_head.bits, upright.bits);
  ASSERT_TRUE(on_its_head.place);
  // Half a turn takes x to width - x.
  EXPECT_NEAR(on_its_head.place->ToFile({10, 20}).x, text.image.width - 10, 0.01);
  EXPECT_FALSE(read(2, PageNotUpright::kStays).place);

  const double width = text.image.width, height = text.image.height;
  // Where the upper left corner of the upright page lies in the file after 0, 1, 2 and 3 quarters
  // clockwise. One quarter moves it to the upper right of a picture that is now as wide as the
  // page was high.
  const PictureCorners starts = {{{0, 0}, {height, 0}, {width, height}, {0, width}}};
  for (int quarters = 1; quarters < 4; ++quarters) {
    SCOPED_TRACE(quarters);
    read(quarters, PageNotUpright::kStays);
    // Completes the full turn: a page stored with one quarter is turned by three more.
    const PageScan back = ImageFile(folder.Path("page.png")).ReadTurned(0, 4 - quarters);
    EXPECT_EQ(back.bits, upright.bits);
    ASSERT_TRUE(back.place);
    const PicturePoint corner = back.place->ToFile({0, 0});
    EXPECT_NEAR(corner.x, starts[static_cast<size_t>(quarters)].x, 0.01);
    EXPECT_NEAR(corner.y, starts[static_cast<size_t>(quarters)].y, 0.01);
  }
}

// Close print makes the mean so dark that all paper around it is lighter.
TEST(ImageFile, ASheetOnADarkTableIsPaper) {
  const TemporaryFolder folder;
  // A table of 90 around a sheet of 300 x 300 whose stripes, 4 columns in 20, are black on 230.
  const PixPointer photo = Picture(600, 600, 8, [](int x, int y) {
    const bool is_sheet = x >= 100 && x < 400 && y >= 100 && y < 400;
    return !is_sheet ? 90 : x % 20 < 4 ? 0 : 230;
  });
  pixSetResolution(photo.get(), 300, 300);
  const std::string path = folder.Path("photo.png");
  ASSERT_EQ(pixWrite(path.c_str(), photo.get(), IFF_PNG), 0);
  // The table counts as ink, and so do the stripes. Only the paper between them doesn't, four
  // fifths of the sheet: 360,000 - 72,000 = 288,000 pixels.
  EXPECT_EQ(ToPageImage(ImageFile(path).ReadPage(0)).InkCount(), 600 * 600 - 300 * 300 * 4 / 5);
}

// The links and dates of a web page are paler than its text.
TEST(ImageFile, PalePrintIsInkBesideBlackPrint) {
  const TemporaryFolder folder;
  const auto is_black = [](int x, int y) { return y >= 100 && y < 200 && x % 20 < 4; };
  const auto is_pale = [](int x, int y) { return y >= 400 && y < 500 && x % 20 < 4; };
  const PixPointer page = Picture(600, 600, 8, [&](int x, int y) {
    return is_black(x, y) ? 20.0 : is_pale(x, y) ? 160.0 : 255.0;
  });
  pixSetResolution(page.get(), 300, 300);
  const std::string path = folder.Path("page.png");
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
  // Both kinds of print cover a fifth of the width over 100 rows, 12,000 pixels each. The pale 160
  // has to be counted in full beside the 20.
  EXPECT_EQ(ToPageImage(ImageFile(path).ReadPage(0)).InkCount(), 2 * 100 * 600 / 5);
}

// So is thin print on a dark band paler than the paper.
TEST(ImageFile, DimPrintOnADarkBandStandsOutFromIt) {
  const TemporaryFolder folder;
  const auto is_band = [](int y) { return y >= 200 && y < 300; };
  const auto is_print = [](int x, int y) { return y >= 220 && y < 280 && x % 20 < 3; };
  const PixPointer page = Picture(600, 600, 8, [&](int x, int y) {
    return !is_band(y) ? 255.0 : is_print(x, y) ? 130.0 : 40.0;
  });
  pixSetResolution(page.get(), 300, 300);
  const std::string path = folder.Path("page.png");
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
  // The band stays ink and its print becomes paper, so the print is cut out of it: 60,000 pixels
  // less the 60 rows in which 3 columns of 20 are lighter, 5,400, leave 54,600.
  EXPECT_EQ(ToPageImage(ImageFile(path).ReadPage(0)).InkCount(), 600 * 100 - 60 * 600 * 3 / 20);
}

// Holds a page with a solid block against the same block without grain. Stray ink on the paper and
// holes in the block count alike, and only the strongest grain may leave any: 400 of 360,000
// pixels, about one in 900.
TEST(ImageFile, GrainOfAnEmptyPageIsNoInkAndADarkBlockStaysWhole) {
  const TemporaryFolder folder;
  // In a photo taken in the dark some pixels stray.
  const struct {
    // `shade` is the grey of the block on paper of 225, `strength` the standard deviation of the
    // grain on both.
    double shade, strength;
    int64_t most_strays;
  } cases[] = {{25, 5, 0}, {70, 5, 0}, {110, 5, 0}, {25, 20, 400}};
  for (const auto& [shade, strength, most_strays] : cases) {
    SCOPED_TRACE(testing::Message() << shade << ", grain " << strength);
    // Made anew in each round, so that a case gets the same grain whichever cases come before it.
    std::mt19937 random(6);
    std::normal_distribution<double> grain(0, strength);
    const PixPointer page = Picture(600, 600, 8, [&](int x, int y) {
      const bool block = x >= 300 && x < 500 && y >= 300 && y < 500;
      return std::clamp((block ? shade : 225) + grain(random), 0.0, 255.0);
    });
    pixSetResolution(page.get(), 300, 300);
    const std::string path = folder.Path("page.png");
    ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
    const testkit::PageImage read = ToPageImage(ImageFile(path).ReadPage(0));
    testkit::PageImage block(600, 600);
    // The sides of a Rect belong to it: 300 to 499 are the 200 columns and rows drawn above.
    block.Fill({300, 300, 499, 499});
    EXPECT_LE(DifferentPixels(read, block), most_strays);
  }
}

// The image library complains when it is asked about places that it doesn't have.
TEST(ImageFile, AStripWithoutPaperIsReadInSilence) {
  testing::internal::CaptureStderr();
  const PageScan scan =
      MakePageScan(Picture(205, 155, 8, [](int x, int) { return x >= 40 && x < 60 ? 0 : 255; }));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_GT(ToPageImage(scan).InkCount(), 0);
}

// The hidden colour under what is transparent is black here, as programs often leave it.
TEST(ImageFile, TransparentIsPaper) {
  const TemporaryFolder folder;
  const auto is_ink = [](int x, int y) { return x >= 20 && x < 40 && y >= 10 && y < 30; };

  // Ink and surroundings are both black and differ only in the last byte, the opacity. A reader
  // that ignored it would see a black page.
  const PixPointer colour =
      Picture(100, 60, 32, [&](int x, int y) { return is_ink(x, y) ? 0x000000FFu : 0x00000000u; });
  // Without the fourth sample leptonica would write the picture without its opacity.
  pixSetSpp(colour.get(), 4);
  pixSetResolution(colour.get(), 300, 300);
  const std::string colour_path = folder.Path("colour.png");
  ASSERT_EQ(pixWrite(colour_path.c_str(), colour.get(), IFF_PNG), 0);

  // The same with a palette: the pixels use its first entry, which is transparent, and its second,
  // which isn't.
  const PixPointer palette =
      Picture(100, 60, 8, [&](int x, int y) { return is_ink(x, y) ? 1 : 0; });
  PixColormap* colormap = pixcmapCreate(8);
  pixcmapAddRGBA(colormap, 0, 0, 0, 0);
  pixcmapAddRGBA(colormap, 0, 0, 80, 255);
  pixcmapAddRGBA(colormap, 250, 0, 80, 255);
  // The picture owns the colormap from here on, so nothing else may destroy it.
  pixSetColormap(palette.get(), colormap);
  pixSetResolution(palette.get(), 300, 300);
  const std::string palette_path = folder.Path("palette.png");
  ASSERT_EQ(pixWrite(palette_path.c_str(), palette.get(), IFF_PNG), 0);

  for (const std::string& path : {colour_path, palette_path}) {
    const testkit::PageImage read = ToPageImage(ImageFile(path).ReadPage(0));
    EXPECT_EQ(read.InkBox(), (Rect{20, 10, 39, 29})) << path;
    EXPECT_EQ(read.InkCount(), 20 * 20) << path;
  }

  const std::string gif_path = folder.Path("pixel.gif");
  // The suffix makes a std::string that keeps the zero bytes; written as a plain literal, the text
  // would end at the first of them. The stream is a temporary, so the file is closed and complete
  // before it's read.
  std::ofstream(gif_path) << "GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF"
                             "!\xF9\4\1\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s;
  const PixPointer pixel = ImageFile(gif_path).ReadPicture(0).pixels;
  l_int32 red = 0, green, blue;
  pixcmapGetColor(pixGetColormap(pixel.get()), 0, &red, &green, &blue);
  // ReadPicture() makes no page of the picture, so this looks at the palette itself: its first
  // colour has to come out light. `red` starts at 0, which a failed look-up can't turn into a
  // pass.
  EXPECT_EQ(red, 255);
}

// A stroke in violet climbs over all lines.
TEST(ImageFile, ColoursTellInkFromInk) {
  const TemporaryFolder folder;
  const testkit::TextPage text = Paragraph(300);
  const PixPointer page = Picture(text.image.width, text.image.height, 32, [&](int x, int y) {
    // Nine rows thick, it starts at the lower left corner and climbs one row in three columns.
    // Where it crosses a letter the letter wins, so the drawn text stays whole. Taken for ink, the
    // stroke would go far beyond the fiftieth allowed below.
    const bool is_stroke = std::abs(y - text.image.height + x / 3) < 5;
    return text.image.Get(x, y) ? 0x18181800u : is_stroke ? 0x5A3FB500u : 0xFFFFFF00u;
  });
  pixSetResolution(page.get(), 300, 300);
  const std::string path = folder.Path("stamped.png");
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
  const testkit::PageImage read = ToPageImage(ImageFile(path).ReadPage(0));
  EXPECT_LT(DifferentPixels(read, text.image), text.image.InkCount() / 50);
}

// The pages are 200 to 203 pixels wide, so a width tells which page was read. Damage to the second
// must neither change the count nor keep the third and fourth from being read, and only the second
// may be marked.
TEST(ImageFile, ReadsEveryPageOfATiffButTheDamagedOne) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("pages.tif");
  std::mt19937 random(7);
  // The length of the file after each page: what was written for page i ends at ends[i] and starts
  // where the one before ended.
  std::vector<uintmax_t> ends;
  for (int i = 0; i < 4; ++i) {
    // Noise hardly gets smaller when it's compressed. The 2,600 bytes of the second page therefore
    // reach well beyond the place, 200 bytes behind its start, where it's damaged below.
    const PixPointer page = Picture(200 + i, 100, 1, [&](int, int) { return random() % 2; });
    pixSetResolution(page.get(), 300, 300);
    ASSERT_EQ(pixWriteTiff(path.c_str(), page.get(), IFF_TIFF_ZIP, i == 0 ? "w" : "a"), 0);
    ends.push_back(std::filesystem::file_size(path));
  }
  // A small version of the last page is not a page.
  TIFF* tiff = TIFFOpen(path.c_str(), "a");
  TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE);
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 8);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
  uint8_t row[1] = {0x55};
  TIFFWriteScanline(tiff, row, 0);
  TIFFClose(tiff);
  // Opened for reading and writing, as opening it for writing alone would empty the file.
  std::fstream(path, std::ios::in | std::ios::out | std::ios::binary)
      .seekp(static_cast<std::streamoff>(ends[0] + 200))
      .write("damaged by a bad disk", 21);

  const ImageFile file(path);
  ASSERT_EQ(file.PageCount(), 4);
  for (int i = 0; i < 4; ++i) {
    const PageScan page = file.ReadPage(i);
    EXPECT_EQ(page.width, 200 + i);
    EXPECT_EQ(page.is_damaged, i == 1);
  }

  // Whoever reads a file that was cut off must hear that pages are missing.
  std::filesystem::resize_file(path, ends[1]);
  const ImageFile cut(path);
  EXPECT_EQ(cut.PageCount(), 3);
  EXPECT_THROW(cut.ReadPage(2), std::runtime_error);
}

// Checks just that no exception is thrown, for sizes at which a side has fewer pixels than a
// letter needs. The pixel's value is its column: in one bit everything but the first column is
// black, in eight the grey climbs from the left.
TEST(ImageFile, PicturesOfAFewPixelsAreEmptyPages) {
  for (const auto& [width, height] : {std::pair(1, 1), {3, 300}, {300, 3}}) {
    for (const int depth : {1, 8}) {
      EXPECT_NO_THROW(MakePageScan(Picture(width, height, depth, [](int x, int) { return x; })))
          << width << " x " << height << ", bits: " << depth;
    }
  }
}

// Reading a bad file has to give the path and one reason as the whole message, and print nothing.
// Some cases fail in the constructor of ImageFile, others in ReadPage(), so both stand inside the
// `try`.
TEST(ImageFile, UnreadableFilesGetOneLine) {
  const TemporaryFolder folder;
  const testkit::TextPage text = Paragraph();
  text.image.WritePng(folder.Path("whole.png"));
  std::ifstream whole(folder.Path("whole.png"), std::ios::binary);
  std::string content(std::istreambuf_iterator<char>(whole), {});
  // One pixel more than a side may have.
  const PixPointer wide(pixCreate(32000, 10, 1));
  pixWrite(folder.Path("wide.png").c_str(), wide.get(), IFF_PNG);

  const std::string long_ink = folder.Write("long.pbm", "P4 70000 3000 ");
  // The header has 14 characters, and a row of 70,000 pixels takes 8,750 bytes. The pixels added
  // are zeros, so the file is as long as it claims. With 210 million pixels it's above what
  // SmallerIfInk() leaves as it is, and the message must still tell the size in the file.
  std::filesystem::resize_file(long_ink, 14 + 70000 / 8 * 3000);

  const std::string large = folder.Write("large.bmp", "BM" + std::string(10, '\0'));
  std::filesystem::resize_file(large, 300'000'000);  // takes no room on the disk

  // Three components, the last two with half the columns and rows of the first.
  const auto jpeg2000 = [](bool has_boxes) {
    // These strings are given with their lengths since they hold zero bytes, at which they would
    // end otherwise.
    std::string file = has_boxes ? std::string("\0\0\0\x0CjP  \r\n\x87\n", 12) : "";
    if (has_boxes) file += std::string("\0\0\0\0jp2c", 8);
    file += std::string("\xFF\x4F\xFF\x51\0\x2F\0\0\0\0\0\x08\0\0\0\x08", 16);
    return file + std::string(24, '\0') + std::string("\0\3\7\1\1\7\2\2\7\2\2", 11);
  };
  const std::string coarse_colours =
      "is a JPEG 2000 whose colours have fewer pixels than its brightness; these can't be read";

  // The path without a name is the folder itself: it can be opened, but reading from it fails, and
  // the reason comes from `errno`.
  const std::pair<std::string, std::string> cases[] = {
      {folder.Write("boxes.jp2", jpeg2000(true)), coarse_colours},
      {folder.Write("bare.j2k", jpeg2000(false)), coarse_colours},
      {folder.Write("text.pdf", "%PDF-1.4\n1 0 obj\n"),
       "is a PDF; only images can be read, as pdftoppm makes them of its pages"},
      {folder.Write("photo.heic", std::string("\0\0\0 ftypheic\0\0\0\0", 16)),
       "is a HEIC picture; only when saved as a JPEG can it be read"},
      {folder.Path("none.png"), "cannot be read: No such file or directory"},
      {folder.Path(""), "cannot be read: Is a directory"},
      {folder.Write("empty.png", ""), "is empty"},
      {folder.Write("short.png", "\x89PNG"), "is not an image that can be read"},
      {folder.Write("letter.png", "Dear Sir or Madam"), "is not an image that can be read"},
      {folder.Write("cut.png", content.substr(0, 40)), "is a damaged image"},
      {folder.Write("bare.tif", std::string("II*\0\xFF\xFF\0\0\0\0\0\0\0\0", 14)),
       "is a damaged image"},
      {large, "is too large a file to be read"},
      {folder.Path("wide.png"), "is 32000 x 10 pixels; a page has at most 31999 a side"},
      {long_ink, "is 70000 x 3000 pixels; a page has at most 31999 a side"},  // made smaller first
  };
  for (const auto& [path, reason] : cases) {
    std::string message;
    // Has to be paired with GetCapturedStderr() in each round, as gtest allows one capture at a
    // time. That's why nothing may leave the loop between the two.
    testing::internal::CaptureStderr();
    try {
      ImageFile(path).ReadPage(0);
    } catch (const std::runtime_error& error) {
      message = error.what();
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << path;
    EXPECT_EQ(message, path + " " + reason);
  }
}

// A pipe can't be rewound, so ImageFile copies it, and behind each of these headers zeros follow
// without end. The copy must stop by what the header claims or by what its kind of file can have.
// 99999 x 99999 is nearly 10 billion bytes, above the limit of 2^32. The third, at six bytes a
// pixel, comes to more than 64 bits hold and must still count as too large.
TEST(ImageFile, NoMoreIsTakenFromAPipeThanAnImageCanHave) {
  const struct {
    const char* start;
    const char* problem;
  } kCases[] = {
      {"GIF89a", " is too large a file to be read"},
      {"P5 99999 99999 255 ", " is too large a file to be read"},
      {"P6 2147483647 2147483647 65535 ", " is too large a file to be read"},
      {"P5 300 200 255 ", ""},  // it has all its pixels
  };
  for (const auto& [start, problem] : kCases) {
    // `exec` puts `cat` in place of the shell, so pclose() waits for `cat` itself.
    const std::string command = "printf '" + std::string(start) + "'; exec cat /dev/zero";
    // `cat` ends when it writes to a pipe that nobody reads any more. So the ImageFile has to let
    // go of its end before pclose() waits; here it's a temporary that is gone by then.
    const std::unique_ptr<std::FILE, decltype(&pclose)> pipe(popen(command.c_str(), "r"), pclose);
    const std::string path = "/dev/fd/" + std::to_string(fileno(pipe.get()));
    // Starts as the path alone, which is what the last case expects when nothing is thrown.
    std::string message = path;
    try {
      EXPECT_EQ(ImageFile(path).ReadPage(0).width, 300);
    } catch (const std::runtime_error& error) {
      message = error.what();
    }
    EXPECT_EQ(message, path + problem);
  }
}

// As programs write the pages of a document to a pipe. What stands behind them may never end.
TEST(ImageFile, PicturesOneBehindTheOtherAreAllRead) {
  const TemporaryFolder folder;
  const auto pixels = [](int bytes) { return std::string(static_cast<size_t>(bytes), '\0'); };
  // Four pictures of three kinds, with blank lines and a comment between and within their headers.
  // The last claims 99 rows and has 98. In the file its 50 missing bytes are simply not there; in
  // the pipe the zeros that follow fill them.
  const std::string path = folder.Write(
      "pages.pnm", "P5 300 200 255 " + pixels(300 * 200) + "\n\nP4 # ink\n16 9\n" + pixels(2 * 9) +
                       "P6 301 90 255 " + pixels(3 * 301 * 90) + "P5 50 99 255 " + pixels(50 * 98));
  const std::string command = "cat " + path + "; exec cat /dev/zero";
  const std::unique_ptr<std::FILE, decltype(&pclose)> pipe(popen(command.c_str(), "r"), pclose);
  // `piped` is declared after `pipe` and so destroyed before it, which lets `cat` end.
  const ImageFile file(path), piped("/dev/fd/" + std::to_string(fileno(pipe.get())));
  for (const ImageFile* pages : {&file, &piped}) {
    ASSERT_EQ(pages->PageCount(), 4);
    EXPECT_EQ(pages->ReadPage(0).width, 300);
    EXPECT_EQ(pixGetWidth(pages->ReadPicture(1).pixels.get()), 16);
    EXPECT_EQ(pages->ReadPage(2).width, 301);
    EXPECT_EQ(pixGetWidth(pages->ReadPicture(2).pixels.get()), 301);
  }
  EXPECT_THROW(file.ReadPage(3), std::runtime_error) << "its last row is missing";
}

// Whichever of the pictures that are made on the way to a page finds no room.
TEST(ImageFile, AnImageWithoutMemoryIsNotDamaged) {
  // Static because leptonica takes plain functions for its memory, and a lambda that becomes one
  // can't capture anything.
  static int pictures_left;
  const TemporaryFolder folder;
  const testkit::TextPage text = Paragraph(100);
  const PixPointer page = Picture(text.image.width, text.image.height, 8,
                                  [&](int x, int y) { return 255 - text.ink.Row(y)[x]; });
  const std::string path = folder.Path("page.png");
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
  const ImageFile file(path);
  // Reads the page with room for so many pictures and answers the message, or nothing when they
  // were enough.
  const auto problem_with = [&file](int pictures) -> std::string {
    pictures_left = pictures;
    try {
      file.ReadPage(0);
      return "";
    } catch (const std::runtime_error& error) {
      return error.what();
    }
  };
  setPixMemoryManager(
      [](size_t size) -> void* {
        if (pictures_left-- > 0) return std::malloc(size);
        // By this Decode() tells a lack of memory from damage; it sets `errno` to 0 before it
        // reads.
        errno = ENOMEM;
        return nullptr;
      },
      std::free);
  int pictures = 0;
  // Tries one more picture at a time up to 8 and then takes longer steps (10, 12, 14, 16, 19),
  // until the page can be read. So failures hit early and late stages without a run for each
  // count.
  for (std::string problem; (problem = problem_with(pictures)) != "";
       pictures += 1 + pictures / 8) {
    EXPECT_EQ(problem, path + " needs more memory than there is") << pictures;
  }
  // The setting holds for the whole program, so later tests would run out of memory without this.
  // The loop uses EXPECT, which doesn't return, so that this line is reached.
  setPixMemoryManager(std::malloc, std::free);
  // Fails if the counting allocator was never asked, as the first read would then succeed with 0.
  EXPECT_GT(pictures, 20);
}

// The pages are blank, so no letters can help: the resolution follows from what is stated and from
// the size. Where the two directions differ by much, the page is stretched or shrunk. The fax of
// 204 x 98 gets its 200 rows doubled to 400, and at 200 x 300 the 310 columns become 465. 1654 x
// 2339 pixels at a screen's 96 are taken for A4 at 200 instead, as 1654 / 200 is 8.27 inches.
TEST(ImageFile, PagesGetAResolutionThatTheEngineTakes) {
  struct Case {
    const char* what;
    int width, height, stated_x, stated_y;
    int expected_x, expected_y, expected_width, expected_height;
  };
  const Case cases[] = {
      {"a plain scan", 310, 200, 300, 300, 300, 300, 310, 200},
      {"nearly square", 310, 200, 300, 290, 300, 290, 310, 200},
      {"one way only", 310, 200, 300, 0, 300, 300, 310, 200},
      {"a fax", 310, 200, 204, 98, 204, 196, 310, 400},
      {"a fine fax", 310, 200, 204, 391, 408, 391, 620, 200},
      {"twice as high", 310, 200, 300, 600, 600, 600, 620, 200},
      {"half as high again", 310, 200, 200, 300, 300, 300, 465, 200},
      {"finer than needed", 310, 200, 1200, 600, 600, 600, 155, 200},
      {"A4 without a resolution", 2480, 3508, 0, 0, 300, 300, 2480, 3508},
      {"A4 with a screen's", 1654, 2339, 96, 96, 200, 200, 1654, 2339},
      {"Letter with another screen's", 1275, 1650, 72, 72, 150, 150, 1275, 1650},
      {"a true picture of a screen", 1024, 768, 96, 96, 96, 96, 1024, 768},
      {"a screen's one way only", 2480, 3508, 72, 300, 300, 300, 2480, 3508},
      {"nonsense", 2480, 3508, 28346, 28346, 300, 300, 2480, 3508},
  };
  const TemporaryFolder folder;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const PixPointer page(pixCreate(c.width, c.height, 1));
    pixSetXRes(page.get(), c.stated_x);
    pixSetYRes(page.get(), c.stated_y);
    const std::string path = folder.Path("page.tif");
    ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_TIFF_G4), 0);
    const PageScan scan = ImageFile(path).ReadPage(0);
    EXPECT_EQ(scan.x_resolution, c.expected_x);
    EXPECT_EQ(scan.y_resolution, c.expected_y);
    EXPECT_EQ(scan.width, c.expected_width);
    EXPECT_EQ(scan.height, c.expected_height);
    const PicturePoint corner = {1.0 * c.width, 1.0 * c.height};
    // A page whose pixels are those of the file needs no `place`. The lower right corner of the
    // file must land on that of the page, which ties `place`, the scale and the size together.
    const auto [right, bottom] = scan.place ? scan.place->FromFile(corner) : corner;
    EXPECT_NEAR(right * scan.x_scale, c.expected_width, 1e-6);
    EXPECT_NEAR(bottom * scan.y_scale, c.expected_height, 1e-6);
  }
}

// Some of it clings together, and would pass for letters of a picture of a screen.
TEST(ImageFile, DustLeavesAScanItsResolution) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("page.tif");
  const PixPointer page(pixCreate(1240, 1754, 1));
  std::mt19937 random(1);
  // The specks may overlap or hang over the edge, where leptonica clips them. They cover up to
  // 100,000 of some 2.2 million pixels.
  for (int speck = 0; speck < 25'000; ++speck) {
    pixRasterop(page.get(), static_cast<l_int32>(random() % 1240),
                static_cast<l_int32>(random() % 1754), 2, 2, PIX_SET, nullptr, 0, 0);
  }
  pixSetResolution(page.get(), 300, 300);
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_TIFF_G4), 0);
  EXPECT_EQ(ImageFile(path).ReadPage(0).x_resolution, 300);
}

// Its dots cling together, too, and there are far more of them than letters.
TEST(ImageFile, APictureMadeOfDotsLeavesAScanItsResolution) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("page.tif");
  const testkit::TextPage text = Paragraph(300);
  constexpr int kSky = 300;  // rows of a picture that grows paler towards the text
  const PixPointer grey = Picture(text.ink.width, kSky + text.ink.height, 8, [&](int x, int y) {
    // The sky goes from 90 at the top to 239 just above the text. Dithering turns these greys into
    // dots that stand closer the darker they are.
    return y < kSky ? 90 + 150 * y / kSky : 255 - text.ink.Row(y - kSky)[x];
  });
  const PixPointer page(pixDitherToBinary(grey.get()));
  pixSetResolution(page.get(), 300, 300);
  ASSERT_EQ(pixWrite(path.c_str(), page.get(), IFF_TIFF_G4), 0);
  EXPECT_EQ(ImageFile(path).ReadPage(0).x_resolution, 300);
}

// A note as cameras write it, with the lowest byte first or the highest.
std::string CameraNote(char orientation, bool low_first) {
  // Lengths are given because of the zero bytes. The notes are 22 + 8 + 1 + 7 = 38 bytes long with
  // the lowest byte first and 19 + 1 + 6 = 26 with the highest.
  const std::string notes =
      low_first ? std::string("II*\0\x08\0\0\0\2\0\0\1\3\0\1\0\0\0\0\0\0\0", 22) +
                      std::string("\x12\1\3\0\1\0\0\0", 8) + orientation + std::string(7, '\0')
                : std::string("MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0", 19) + orientation +
                      std::string(6, '\0');
  const std::string segment = std::string("Exif\0\0", 6) + notes;
  // The length counts its own two bytes but not the marker: 6 + 38 + 2 = 46. Its upper byte is the
  // fixed zero before it, so a note has to stay below 256.
  return std::string("\xFF\xE1\0", 3) + static_cast<char>(segment.size() + 2) + segment;
}

// The bar lies off the centre and is longer than it's high, so each of the eight orientations puts
// its box elsewhere. Its edges are at multiples of 16, which keeps the blocks of a JPEG in one
// colour and the edges sharp.
TEST(ImageFile, PicturesAreShownAsTheirFilesSay) {
  const TemporaryFolder folder;
  const PixPointer stored = Picture(
      208, 128, 8, [](int x, int y) { return x >= 16 && x < 64 && y >= 32 && y < 48 ? 0 : 255; });
  pixSetResolution(stored.get(), 300, 300);
  const std::string jpeg = folder.Path("photo.jpg");
  const std::string tiffs[] = {folder.Path("grey.tif"), folder.Path("colours.tif")};
  ASSERT_EQ(pixWrite(jpeg.c_str(), stored.get(), IFF_JFIF_JPEG), 0);
  ASSERT_EQ(pixWrite(tiffs[0].c_str(), stored.get(), IFF_TIFF_ZIP), 0);
  const PixPointer colours(pixConvertTo32(stored.get()));
  ASSERT_EQ(pixWrite(tiffs[1].c_str(), colours.get(), IFF_TIFF_ZIP), 0);
  std::ifstream plain(jpeg, std::ios::binary);
  // Kept before the loops write over photo.jpg, as the files with notes are made from it.
  const std::string content(std::istreambuf_iterator<char>(plain), {});

  // The box for orientations 1 to 8, sides included. Orientation 6 is a quarter turn clockwise,
  // which takes (x, y) to (127 - y, x): columns 16 to 63 and rows 32 to 47 become columns 80 to 95
  // and rows 16 to 63.
  const Rect shown[] = {{16, 32, 63, 47},   {144, 32, 191, 47}, {144, 80, 191, 95},
                        {16, 80, 63, 95},   {32, 16, 47, 63},   {80, 16, 95, 63},
                        {80, 144, 95, 191}, {32, 144, 47, 191}};
  const auto ink_of = [](const std::string& path) {
    return ToPageImage(ImageFile(path).ReadPage(0)).InkBox();
  };
  for (char orientation = 1; orientation <= 8; ++orientation) {
    SCOPED_TRACE(static_cast<int>(orientation));
    for (const bool low_first : {false, true}) {
      const std::string note = CameraNote(orientation, low_first);
      // The note goes right behind the two bytes with which a JPEG starts.
      folder.Write("photo.jpg", content.substr(0, 2) + note + content.substr(2));
      EXPECT_EQ(ink_of(jpeg), shown[orientation - 1]);
    }
    for (const std::string& tiff : tiffs) {
      // Changes the tag in the file itself, so the pixels stay as they were stored.
      TIFF* file = TIFFOpen(tiff.c_str(), "r+");
      TIFFSetField(file, TIFFTAG_ORIENTATION, orientation);
      TIFFRewriteDirectory(file);
      TIFFClose(file);
      EXPECT_EQ(ink_of(tiff), shown[orientation - 1]) << tiff;
    }
  }
  // Notes that break off or make no sense turn nothing.
  const std::string note = CameraNote(6, true);
  for (const std::string& broken :
       {note.substr(0, 20), CameraNote(9, true), CameraNote(0, false)}) {
    // Byte 3 is the lower byte of the length and is set anew, 18 for the note cut to 20 bytes. The
    // JPEG around the note thus stays whole, and only the note is broken. 9 and 0 lie outside the
    // orientations 1 to 8.
    folder.Write("photo.jpg", content.substr(0, 2) + broken.substr(0, 3) +
                                  static_cast<char>(broken.size() - 2) + broken.substr(4) +
                                  content.substr(2));
    EXPECT_EQ(ink_of(jpeg), shown[0]);
  }
}

// A cutting is no sheet: its letters tell how finely it was scanned.
TEST(ImageFile, LettersTellTheResolutionOfACutting) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("cutting.png");
  // Drawn at 200, which has to be found both with the resolution that WritePng() writes by itself
  // and with a stated 72.
  Paragraph().image.WritePng(path);
  EXPECT_EQ(ImageFile(path).ReadPage(0).x_resolution, 200);
  Paragraph().image.WritePng(path, 72);
  EXPECT_EQ(ImageFile(path).ReadPage(0).x_resolution, 200);
}

// The specks are single black pixels, one in 13 x 11 = 143, so they don't touch each other. The
// dusty page is compared with the clean one read the same way, so that whatever else reading
// changes cancels out. A fiftieth is left for specks at the edges of letters.
TEST(ImageFile, DustIsNoInk) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("page.png");
  const testkit::TextPage text = Paragraph();
  const auto read = [&](bool is_dusty) {
    const PixPointer page = Picture(text.image.width, text.image.height, 8, [&](int x, int y) {
      return is_dusty && x % 13 == 0 && y % 11 == 0 ? 0 : 255 - text.ink.Row(y)[x];
    });
    pixSetResolution(page.get(), 200, 200);
    EXPECT_EQ(pixWrite(path.c_str(), page.get(), IFF_PNG), 0);
    return ToPageImage(ImageFile(path).ReadPage(0));
  };
  const testkit::PageImage clean = read(false);
  EXPECT_LT(DifferentPixels(read(true), clean), clean.InkCount() / 50);
}

// On paper as large as the picture, the word would be too large to read and the note too small.
TEST(ImageFile, PostersHaveLettersOfAReadableSize) {
  constexpr double kLargest = 1, kSmallest = 0.04;  // inches
  const testkit::TextBlock note = {
      .runs = {{"Printed by Hill and Sons. Do not litter.", {.points = 8}}}, .top = 330};
  struct Case {
    const char* what;
    testkit::PageSetup setup;
    std::vector<testkit::TextBlock> blocks;
    int stated_dpi = 0;
  };
  // The last two state no resolution, which leaves the letters to decide. The first keeps its
  // stated 200.
  const Case cases[] = {
      {"a scan", {.dpi = 200}, {{.runs = {{"HILLS", {.points = 120}}}}}, 200},
      {"one word", {.dpi = 200}, {{.runs = {{"Total", {.points = 48}}}}}},
      {"a note below",
       {.width = 595, .height = 842, .dpi = 150},
       {{.runs = {{"Summer Fair", {.points = 52}}}},
        {.runs = {{"Saturday 15 June\nGames and a dog show\nChildren free", {.points = 26}}},
         .top = 90},
        note}},
  };
  const TemporaryFolder folder;
  const std::string path = folder.Path("poster.png");
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const testkit::TextPage page = testkit::DrawPage(c.setup, c.blocks);
    const PixPointer picture = Picture(page.ink.width, page.ink.height, 8,
                                       [&](int x, int y) { return 255 - page.ink.Row(y)[x]; });
    pixSetResolution(picture.get(), c.stated_dpi, c.stated_dpi);
    ASSERT_EQ(pixWrite(path.c_str(), picture.get(), IFF_PNG), 0);
    const PageScan scan = ImageFile(path).ReadPage(0);
    const testkit::PageImage image = ToPageImage(scan);
    for (const testkit::TrueChar& character : page.chars) {
      const Rect& box = character.box;
      // From pixels of the picture to those of the page. Right and bottom are passed with 1 added,
      // since the box includes its last pixel.
      const auto scaled = [&](int32_t x) { return static_cast<int32_t>(x * scan.x_scale); };
      // Inches as the page has them: a letter 50 pixels high that is enlarged twice and read at
      // 200 is half an inch high.
      const double height = box.Height() * scan.y_scale / scan.y_resolution;
      EXPECT_LT(height, kLargest);
      // A full stop is smaller than any limit for letters, but it still has to leave ink below.
      if (character.code != '.') {
        EXPECT_GT(height, kSmallest);
      }
      const Rect place = {scaled(box.left), scaled(box.top), scaled(box.right + 1),
                          scaled(box.bottom + 1)};
      EXPECT_FALSE(image.InkBox(place).IsEmpty()) << static_cast<char>(character.code);
    }
  }
}

// A long web page, saved whole.
TEST(ImageFile, EnlargingKeepsWithinThePage) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("long.png");
  const PixPointer picture = Picture(60, 20000, 8, [](int, int) { return 254; });
  ASSERT_EQ(pixWrite(path.c_str(), picture.get(), IFF_PNG), 0);
  const PageScan scan = ImageFile(path).ReadPage(0);
  EXPECT_LE(scan.height, kLongestPageSide);
  // Nothing is stated, so the picture is enlarged. Twice its height would be 40,000, more than a
  // page can have; at least 30,000 shows that it grows as far as it may and isn't just left alone.
  EXPECT_GE(scan.height, 20000 * 3 / 2);
}

// A paragraph for this resolution in the corner of a grey picture, which is at least as large.
PageScan ReadParagraph(int dpi, int stated, int width, int height) {
  const testkit::GreyImage ink = Paragraph(dpi).ink;
  // A size of 0 thus means that of the text, and the text is never cut off.
  width = std::max(width, ink.width), height = std::max(height, ink.height);
  const PixPointer picture = Picture(width, height, 8, [&](int x, int y) {
    return x < ink.width && y < ink.height ? 255 - ink.Row(y)[x] : 255;
  });
  pixSetResolution(picture.get(), stated, stated);
  const TemporaryFolder folder;
  const std::string path = folder.Path("picture.png");
  EXPECT_EQ(pixWrite(path.c_str(), picture.get(), IFF_PNG), 0);
  return ImageFile(path).ReadPage(0);
}

// Whatever the file says: a picture that was made smaller, or small print on a large sheet.
TEST(ImageFile, SmallLettersInGreyGetRoom) {
  struct Case {
    const char* what;
    int dpi, stated;
    int width, height;  // of the sheet; 0: as the text
    double least_scale;
  };
  // The least scale stands a little below the quotient of the 300 wanted and the resolution the
  // letters were drawn at: 300 / 100 = 3 gives 2.9, 300 / 150 = 2 gives 1.9. What is stated makes
  // no difference to that.
  const Case cases[] = {
      {"nothing stated", 100, 0, 0, 0, 2.9},
      {"a screen's", 100, 96, 0, 0, 2.9},
      {"made smaller", 100, 300, 0, 0, 2.9},
      {"made a little smaller", 150, 300, 0, 0, 1.9},
      {"small print on a sheet", 150, 300, 2550, 3300, 1.9},
      {"a slide, whose foot is small", 300, 0, 1280, 720, 1.9},
      {"a part of a finer picture", 300, 0, 1300, 1300, 1.4},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const PageScan scan = ReadParagraph(c.dpi, c.stated, c.width, c.height);
    EXPECT_EQ(scan.x_resolution, 300);
    EXPECT_GE(scan.x_scale, c.least_scale);
    // The same width that ReadParagraph() has chosen, so the page must have grown by just its
    // scale, give or take a pixel.
    const int width = std::max(c.width, Paragraph(c.dpi).ink.width);
    EXPECT_NEAR(scan.width, scan.x_scale * width, 1);
  }
}

// Whatever resolution its letters are read at.
TEST(ImageFile, PaperKeepsItsSize) {
  // Pixels over resolution no longer give the size of the paper once small letters are enlarged. A
  // sheet 2550 pixels wide, doubled and read at 300, would measure 17 inches; `size_on_paper` has
  // to be a half there to give 8.5. The last case states 300, by which it would be 4.25 inches
  // wide, and is still expected to be a full sheet.
  const struct {
    const char* what;
    int dpi, stated;
    int width, height;
    double inches;
  } cases[] = {
      {"small print on a sheet", 150, 300, 2550, 3300, 8.5},
      {"nothing stated", 150, 0, 2550, 3300, 8.5},
      {"a card", 150, 300, 1050, 600, 3.5},
      {"a sheet made smaller", 150, 300, 1275, 1650, 8.5},
  };
  for (const auto& [what, dpi, stated, width, height, inches] : cases) {
    const PageScan scan = ReadParagraph(dpi, stated, width, height);
    EXPECT_NEAR(scan.size_on_paper * scan.width / scan.x_resolution, inches, 0.01) << what;
  }
}

}  // namespace
}  // namespace dorvane
