/*
 * Builds pages from blank or drawn scans and letters by hand, then checks what the engine's calls
 * and the host's own helpers make of them. A test fills a PageScan, turns it into a HostPage, adds
 * zones or character sets and reads them back through the handle, the zone or the image. Two sets
 * of coordinates meet here: AddZone takes and LettersOf gives those of the file, while CZone and
 * LETTER hold those of the engine's image. Where the two differ, one place therefore has different
 * numbers going in and coming out.
 */
#include "hostkit/host_page.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <numbers>
#include <span>

#include "testkit/text_page.h"

namespace dorvane {
namespace {

PageScan EmptyScan(int32_t width, int32_t height, int32_t resolution = 300) {
  // Rows are padded to whole 32-bit words: 40 pixels take (40 + 31) / 32 * 4 = 8 bytes. The buffer
  // is exactly as long as the rows need, so one byte less is already too few.
  const int32_t row_bytes = (width + 31) / 32 * 4;
  return {.width = width,
          .height = height,
          .x_resolution = resolution,
          .y_resolution = resolution,
          .row_bytes = row_bytes,
          .bits = std::vector<uint8_t>(static_cast<size_t>(row_bytes * height))};
}

// The box spans x to x + 10 and rows 20 to 50; expected boxes and spaces below are worked out from
// these numbers.
LETTER MakeLetter(char16_t code, uint16_t x, uint16_t flags = 0) {
  LETTER letter = {};
  letter.x = x;
  letter.y = 20;
  letter.width = 10;
  letter.height = 30;
  letter.code = code;
  letter.confidence = 90;
  letter.flags = flags;
  return letter;
}

TEST(HostPage, HandlesEndWithTheirPages) {
  auto page = std::make_unique<HostPage>(EmptyScan(100, 50), "book.tif", 6);
  const PageHandle handle = page->Handle();
  ASSERT_EQ(CPageRef(handle, 0).page, page.get());
  EXPECT_STREQ(CPage::CheckHandle(handle)->GetPathName(), "book.tif");
  EXPECT_EQ(CPage::CheckHandle(handle)->GetPage(), 6);
  // The handle is the page's own address and outlives it here, so the calls below have to
  // recognise it as ended, with null, an error or a count of 0, rather than follow it.
  page.reset();
  EXPECT_EQ(CPageRef(handle, 0).page, nullptr);
  EXPECT_EQ(CPage::CheckHandle(nullptr), nullptr);
  HostImage* image = nullptr;
  EXPECT_NE(ImgGetImg(handle, kRecognitionImage, &image), 0u);
  EXPECT_EQ(ChrPageGetNumberOfEnabledInSet(handle, 2), 0);
}

TEST(HostPage, ImageIsGivenAndCopied) {
  PageScan scan = EmptyScan(40, 2);
  // A row has 8 bytes, so this is the first byte of the second row; a copy with wrong row lengths
  // would show it elsewhere.
  scan.bits[8] = 0x81;
  HostPage page(scan);
  HostImage* image = nullptr;
  ASSERT_EQ(ImgGetImg(page.Handle(), kRecognitionImage, &image), 0u);
  ASSERT_EQ(image->OpenData(0), 0u);
  EXPECT_EQ(image->height, 2);
  EXPECT_EQ(image->data[image->row_bytes], 0x81);
  image->CloseData();

  IMG_INFO info;
  uint8_t* bits = nullptr;
  // With null for both middle arguments the whole image comes back, in a buffer that the caller
  // has to free with kHostFree.
  ASSERT_EQ(ImgGetArea(image, nullptr, nullptr, &info, &bits), 0u);
  EXPECT_EQ(info.width, 40);
  EXPECT_EQ(info.x_resolution, 300);
  EXPECT_EQ(std::vector<uint8_t>(bits, bits + info.row_bytes * info.height), scan.bits);
  kHostFree(bits);
  // The failed call must also reset `bits`, which still holds the address freed above.
  EXPECT_NE(ImgGetArea(nullptr, nullptr, nullptr, &info, &bits), 0u);
  EXPECT_EQ(bits, nullptr);
}

TEST(HostPage, ImageWithTooFewBitsIsNone) {
  PageScan scan = EmptyScan(40, 2);
  // Two rows of 8 bytes need 16, and 15 are left.
  scan.bits.pop_back();
  EXPECT_EQ(HostPage(scan).GetImage(kRecognitionImage), nullptr);
}

TEST(HostPage, MissingResolutionIsEstimated) {
  // A4 is 210 by 297 mm, which at 300 pixels an inch is about 2480 by 3508. The page is blank, so
  // its size alone has to lead to the estimate.
  const HostPage scanned(EmptyScan(2480, 3508, 0));
  EXPECT_EQ(ChangeResToEstimated(0, scanned), 300);
  // A resolution that is told stays, although the size alone suggests 300.
  EXPECT_EQ(ChangeResToEstimated(204, scanned), 204);
}

// Letters of 300 pixels an inch would be dust at 1200, which cards are really scanned at.
TEST(HostPage, PrintTellsWhichResolutionCantBeTrue) {
  // Print drawn at 300 but told as 1200 would be a quarter of its real size, so the told value is
  // dropped. Told as 600 it would be half, which is still believed.
  constexpr char kCard[] = "Anna Whitlock\nGardens and hedges";
  const struct {
    const char* text;
    int drawn, told, expected;
  } kCases[] = {{kCard, 300, 1200, 300},
                {kCard, 300, 600, 600},
                {kCard, 1200, 1200, 1200},
                {"7", 300, 1200, 400}};  // a single letter tells it roughly
  for (const auto& [text, drawn, told, expected] : kCases) {
    const testkit::PageImage image = testkit::DrawText(text, {}, drawn).image;
    const PageScan scan = {.width = image.width,
                           .height = image.height,
                           .x_resolution = told,
                           .y_resolution = told,
                           .row_bytes = static_cast<int32_t>(image.stride),
                           .bits = image.bytes};
    EXPECT_EQ(ChangeResToEstimated(told, HostPage(scan)), expected);
  }
}

// The file's pixels were doubled sideways for the engine.
TEST(HostPage, ZonesAndLettersAreInTheFilesPixels) {
  // The engine's 2000 columns stand for 1000 in the file, while rows are the same in both.
  PageScan scan = EmptyScan(2000, 800, 600);
  scan.x_scale = 2;
  HostPage page(scan);
  EXPECT_EQ(page.Area(), (HostRect{0, 0, 1000, 800}));

  // The first rectangle becomes {200, 100, 400, 300}. The second is cut at the page's right edge
  // and becomes {300, 300, 2000, 400}. The third begins at column 1000, just past the last one,
  // and is dropped, which leaves two.
  const HostRect shape[] = {{100, 100, 200, 300}, {150, 300, 5000, 400}, {1000, 0, 1100, 10}};
  const CZone* zone = page.AddZone(shape);
  ASSERT_NE(zone, nullptr);
  ASSERT_EQ(zone->rectangle_count, 2);
  EXPECT_EQ(zone->box, (HostRect{200, 100, 2000, 400}));
  EXPECT_EQ(page.AddZone({1000, 0, 1100, 10}), nullptr);
  // A rectangle without width covers nothing and makes no zone.
  EXPECT_EQ(page.AddZone({50, 50, 50, 90}), nullptr);
  EXPECT_EQ(page.AddZone(std::vector<HostRect>(UINT16_MAX + 1, page.Area())), nullptr);
  // A pointer from AddZone must hold while others are added, since the host may change its zone
  // later. The refused zones above don't count, so there are 1 + 100.
  for (int i = 0; i < 100; ++i) page.AddZone(page.Area());
  EXPECT_EQ(&page.OCRZone(0), zone);
  EXPECT_EQ(page.OCRZoneCount(), 101);

  // The answer is the index of the rectangle that has the point, or -1. Left and top edges belong
  // to a rectangle, right and bottom edges don't: row 300 is already the second one's, and column
  // 400 is outside the first.
  EXPECT_EQ(zone->PntInZone({200, 100}), 0);
  EXPECT_EQ(zone->PntInZone({300, 300}), 1);
  EXPECT_EQ(zone->PntInZone({400, 100}), -1);
  EXPECT_EQ(zone->PntInZone({200, 300}), -1);

  CLetterCont letters;
  letters.AddLetter(MakeLetter(u'a', 301));
  // Columns 301 to 311 halve to 150.5 and 155.5 and are rounded outwards, so that the box still
  // holds the whole letter.
  EXPECT_EQ(LettersOf(letters, page).at(0).box, (HostRect{150, 20, 156, 50}));
}

TEST(HostPage, ZonesAndLettersLieAskewOnATurnedPicture) {
  constexpr int32_t kSide = 200;
  constexpr PicturePoint kInFile = {1000, 800}, kOnPage = {1200, 1200};
  const PictureMap turn = PictureMap::OfTurn(std::numbers::pi / 6, kInFile, kOnPage);
  PageScan scan = EmptyScan(1200, 1200);
  // `turn` leads from the file to the page, but a scan's place wants the way from the page to the
  // file, hence Back().
  scan.place = {turn.Back(), 1000, 800};
  HostPage page(scan);
  const CZone* zone = page.AddZone({300, 400, 300 + kSide, 400 + kSide});
  ASSERT_NE(zone, nullptr);
  int32_t area = 0;
  // Upright rectangles can cover a turned square only in steps. Their areas must still add up to
  // its 40,000 pixels, give or take 1600; parts that overlap would be counted twice and push the
  // sum up.
  for (const HostRect& part : std::span(zone->rectangles, zone->rectangle_count)) {
    area += (part.right - part.left) * (part.bottom - part.top);
  }
  EXPECT_NEAR(area, kSide * kSide, kSide * 8);

  // The middle of the square in the file, taken over to the page.
  const auto [middle_x, middle_y] = turn({400, 500});
  const auto x = static_cast<int32_t>(middle_x), y = static_cast<int32_t>(middle_y);
  EXPECT_GE(zone->PntInZone({x, y}), 0);
  // The box around a turned square has corners that the square doesn't reach.
  EXPECT_EQ(zone->PntInZone({zone->box.left, zone->box.top}), -1);
  const HostRect letter = page.ToFile({x - 10, y - 10, x + 10, y + 10});
  // Half a side of 10, turned by 30 degrees, reaches 10 * (0.5 + 0.866) = 13.7 from the middle, so
  // the upright box in the file begins near column 386 and ends near row 514.
  const double around = 10 * (std::sin(std::numbers::pi / 6) + std::cos(std::numbers::pi / 6));
  EXPECT_NEAR(letter.left, 400 - around, 2);
  EXPECT_NEAR(letter.bottom, 500 + around, 2);
}

TEST(HostPage, ZonesAreBentOnAFlattenedPicture) {
  constexpr int32_t kSag = 50;
  PageScan scan = EmptyScan(1000, 800);
  const PageBend sags = {.first = {0, 0}, .last = {1000, 800}, .shares = {0, 0, -kSag}};
  scan.place = {{}, 1000, 800, sags};
  HostPage page(scan);
  const CZone* zone = page.AddZone({0, 400, 1000, 430});
  ASSERT_NE(zone, nullptr);
  // The strip is 30 rows high, less than the sag of 50. In the middle of the page it stays in its
  // rows, but at column 20 it has left row 415 and is met 45 rows further down.
  EXPECT_GE(zone->PntInZone({500, 415}), 0);
  EXPECT_EQ(zone->PntInZone({20, 415}), -1);
  EXPECT_GE(zone->PntInZone({20, 415 + kSag - 5}), 0);
}

TEST(HostPage, CharacterSetsAreJoined) {
  HostPage page(EmptyScan(10, 10));
  const uint32_t digits = page.AddCharacterSet(u"0123456789");
  const uint32_t hexadecimal = page.AddCharacterSet(u"FEDCBA9876");
  EXPECT_NE(digits, kCharacterSetAll);
  // The digits 6 to 9 are in both sets and must come out once, which makes 16 characters, in
  // rising order although the second set was given falling.
  const uint32_t both = digits | hexadecimal;
  std::u16string characters(
      static_cast<size_t>(ChrPageGetNumberOfEnabledInSet(page.Handle(), both)), u' ');
  EXPECT_EQ(ChrPageUGetEnabledInSet(page.Handle(), both, characters.data()), 0u);
  EXPECT_EQ(characters, u"0123456789ABCDEF");
  EXPECT_EQ(page.CharactersOf(digits), u"0123456789");
  // Two sets are there already; 29 more fill the 31 places.
  for (int i = 0; i < 29; ++i) page.AddCharacterSet(u"x");
  EXPECT_THROW(page.AddCharacterSet(u"x"), std::length_error);
}

TEST(Letters, TextHasItsSpacesAndLines) {
  CLetterCont letters;
  letters.AddLineEnd();  // before any letter: nothing to end
  EXPECT_EQ(TextOf(letters), "");
  letters.AddLetter(MakeLetter(u'é', 10, kLetterWordEnd));
  letters.AddSpace(50, 2, false);
  // The letter's flag and the AddLineEnd after it tell of the same line end, and the text gets one
  // '\n' for both.
  letters.AddLetter(MakeLetter(u'-', 50, kLetterLineEnd));
  letters.AddLineEnd();
  letters.AddLetter(MakeLetter(0xFFFD, 10));
  EXPECT_EQ(TextOf(letters), "é  -\n\uFFFD\n");

  CLetterCont slanted;  // and so close that no white is left between two words
  // `f` ends at column 20 and `p` begins at 19, so the flag for the word's end must be enough to
  // make a space.
  slanted.AddLetter(MakeLetter(u'f', 10, kLetterWordEnd));
  slanted.AddLetter(MakeLetter(u'p', 19));
  EXPECT_EQ(TextOf(slanted), "f p\n");

  int32_t count = 0;
  // Both spaces are one entry, so the count is 4. It fills the gap from the end of `é` at column
  // 20 to the 50 given to AddSpace.
  const LETTER& space = letters.GetText(&count)[1];
  ASSERT_EQ(count, 4);
  EXPECT_EQ(space.x, 20);
  EXPECT_EQ(space.width, 30);
}

TEST(Letters, AlternativesKeepTheirOrder) {
  CLetterCont letters;
  LETTER first = MakeLetter(u'1', 0), second = MakeLetter(u'O', 20);
  const auto insert = [&](LETTER& letter, int32_t index, const char16_t* text) {
    return letters.insertAltern(&letter.alternatives, &letter.alternative_count, index, text, 0);
  };
  // The lists of the two letters grow in turns, so that neither may rely on its entries lying at
  // the end of a shared store.
  EXPECT_EQ(insert(first, 0, u"l"), 0u);
  EXPECT_EQ(insert(second, 0, u"0"), 0u);
  EXPECT_EQ(insert(first, 1, u"I"), 0u);
  EXPECT_EQ(insert(first, 0, u"fi"), 0u);
  // Three alternatives are there, so 4 is beyond the place after the last one.
  EXPECT_NE(insert(first, 4, u"x"), 0u);
  // The flag shares a field with the number and must not show in the percentage.
  first.confidence |= kLetterUnverified;
  letters.AddLetter(first);
  letters.AddLetter(second);

  // The book holds the two letters twice. Letters 2 and 3 must still find their alternatives after
  // being appended behind others.
  CLetterCont book = letters;
  book.Append(letters);

  const HostPage page(EmptyScan(100, 100));
  const std::vector<ReadLetter> read = LettersOf(book, page);
  for (const size_t i : {0, 2}) {
    EXPECT_EQ(read.at(i).alternatives, (std::vector<std::string>{"fi", "l", "I"}));
    EXPECT_EQ(read.at(i + 1).alternatives, (std::vector<std::string>{"0"}));
  }
  book.KeepFirst(1);
  // Asking for more letters than are left must not bring back those already dropped.
  book.KeepFirst(2);
  EXPECT_EQ(LettersOf(book, page).size(), 1u);
  // LETTER counts the other way round: its 90 is 100 - 90 = 10 percent here.
  EXPECT_EQ(read[0].confidence, 10);
  EXPECT_FALSE(read[0].verified);
  EXPECT_TRUE(read[1].verified);

  while (insert(second, 0, u"x") == 0) continue;
  // The loop above ends at the first refusal. One alternative was there before it, so 254 were
  // added.
  EXPECT_EQ(second.alternative_count, 255);
}

}  // namespace
}  // namespace dorvane
