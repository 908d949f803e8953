/*
 * Exports pictures from small pages and compares them with rows worked out from the page itself.
 * In the fixture, AddPicture makes a picture zone, and Write goes through set-up, strips and
 * reading with uncoded rows, so that results can be compared pixel by pixel. CollectingStream
 * gathers the bytes and can be told to run short. Further tests cover the limits of size, grey
 * pictures, reading in pieces, and parts of the page written directly, with their inversion and
 * their Ascii85 text.
 */
#include "engine/output/picture_export.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/output/page_picture.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "testkit/bitmap_art.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;
using testkit::ZonedPage;

// Takes no more than `room` bytes over all its calls, then comes up short. A test may set `room`
// anew between two calls.
class CollectingStream : public EngineStream {
 public:
  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override {
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    const size_t count = std::min<size_t>(static_cast<size_t>(item_size * item_count), room);
    written.insert(written.end(), bytes, bytes + count);
    room -= count;
    // The result counts items, not bytes. The two agree for PictureReadEncoded, which writes items
    // of one byte.
    return static_cast<uint32_t>(count) / static_cast<uint32_t>(item_size);
  }

  std::vector<uint8_t> written;
  size_t room = SIZE_MAX;
};

// Each row starts with a new byte, and the bits behind the width are left out of the art.
Art RowsArt(const std::vector<uint8_t>& rows, int width) {
  Art lines;
  const size_t row_bytes = static_cast<size_t>(width + 7) / 8;
  for (size_t row = 0; row < rows.size(); row += row_bytes) {
    std::string& line = lines.emplace_back();
    for (int x = 0; x < width; ++x) line += BitRowTest(rows.data() + row, x) ? '#' : '.';
  }
  return lines;
}

class PictureExportTest : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();  // others may have ended with a fault
    // Without a loaded image every set-up would end with kZoneShapeNotReadable.
    StateSet(EngineState::kImageLoaded | EngineState::kSessionOpen);
  }
  void TearDown() override { StateClear(EngineState::kImageLoaded | EngineState::kSessionOpen); }

  static int AddPicture(const Rect& box, PropertyRequests properties = {}) {
    const int zone =
        ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList{box});
    ZoneUpdate(zone, properties);
    return zone;
  }

  // The picture's rows, as packed rows tell them; `strips` counts them.
  static Art Write(int zone, std::vector<int>* strips = nullptr) {
    PictureCoding coding = PictureCodingOf(zone);
    // Packed rows come out uncoded, so no decoder stands between the test and the pixels. Strip
    // height, scale and resolutions remain those of the zone.
    coding.compression = PictureCompression::kPackedRows;
    EXPECT_EQ(PictureExportSetup(zone, coding), 0);
    const PictureInfo info = *PictureInfoOf(zone);
    CollectingStream stream;
    for (int size; (size = ZonePictureWriter(zone)) > 0;) {
      // An uncoded strip consists of whole rows, so the division gives their number.
      if (strips != nullptr) strips->push_back(size / info.bytes_per_row);
      EXPECT_EQ(PictureReadEncoded(zone, size, stream), size);
    }
    // The strips together have to make up the picture, with no row missing or doubled.
    EXPECT_EQ(stream.written.size(), static_cast<size_t>(info.bytes_per_row * info.height));
    return RowsArt(stream.written, info.width);
  }
};

Art Part(const Bitmap& page, const Rect& box) {
  Art part;
  const Art lines = BitmapArt(page);
  for (int y = box.top; y <= box.bottom; ++y) {
    // Both edges belong to a box, hence the 1 added to the width.
    part.push_back(lines[size_t(y)].substr(size_t(box.left), size_t(box.right - box.left + 1)));
  }
  return part;
}

TEST_F(PictureExportTest, ShowsWhatLiesInTheShape) {
  const Bitmap image = RandomBitmap(200, 150, 1);
  // The page gets a clone, as `image` is needed later to work out what to expect.
  const ZonedPage page(BitmapClone(image));
  const Rect box = {3, 5, 140, 139};
  const int zone = AddPicture(box);
  std::vector<int> strips;
  EXPECT_EQ(Write(zone, &strips), Part(image, box));
  // Rows 5 to 139 are 135 rows: 64 + 64 + 7.
  EXPECT_EQ(strips, (std::vector<int>{64, 64, 7}));
  EXPECT_EQ(ZonePictureWriter(zone), Result(EngineError::kNothingToOutput));

  // A zone that lies over it takes its pixels away.
  AddPicture({50, 0, 60, 20});
  Art expected = Part(image, box);
  // The upper zone meets the box in page rows 5 to 20 and columns 50 to 60. The picture counts its
  // columns from 3, so 11 pixels from 47 on turn white.
  for (int y = 5; y <= 20; ++y) expected[size_t(y - 5)].replace(50 - 3, 11, 11, '.');
  EXPECT_EQ(Write(zone), expected);

  // A row of a polygon's shape stands for several rows of the page.
  OutlineShape outline{{}, 1};
  // The outline has a row shift of 1, so its row 3 stands for page rows 6 and 7.
  RunShapeAppend(outline.shape, 3, {10, 20});
  ZoneSetOutlineShape(zone, std::move(outline));
  for (int y = 5; y <= 139; ++y) {
    std::string& row = expected[size_t(y - 5)];
    // Starts again from the page, 138 columns from 3 on, and then blanks everything outside the
    // outline.
    row = BitmapArt(image)[size_t(y)].substr(3, 138);
    for (int x = 3; x <= 140; ++x) {
      if (y / 2 != 3 || x < 10 || x > 20) row[size_t(x - 3)] = '.';
    }
  }
  EXPECT_EQ(Write(zone), expected);
}

TEST_F(PictureExportTest, Scales) {
  const ZonedPage page(BitmapFromArt({"#.#.......", ".#.#......", "##.#......"}));
  const int zone = AddPicture(
      {0, 0, 3, 2}, {{ZoneProperty::kPictureScale, 200}, {ZoneProperty::kPictureStripRows, 1}});
  std::vector<int> strips;
  // Columns are taken as i * 3 / 7, 0 0 0 1 1 2 2 3, and rows as i * 2 / 5, 0 0 0 1 1 2. That is
  // why the first row shows three times and the last one once.
  EXPECT_EQ(Write(zone, &strips),
            (Art{"###..##.", "###..##.", "###..##.", "...##..#", "...##..#", "#####..#"}));
  // The zone asks for one row a strip, but the enlargement of (6 - 1) / (3 - 1) raises that to 2.
  EXPECT_EQ(strips, (std::vector<int>{2, 2, 2}));
}

TEST_F(PictureExportTest, SizesHaveLimits) {
  const ZonedPage page(Bitmap(7200, 300));
  // Scales of 10 and 900 are held at 20 and 500, and a resolution of 30 is raised to 50, which
  // leaves 100 * 50 / 300 = 16 pixels. Three columns at 20 per cent still give one. The last
  // picture would be 7200 * 5 * 2 = 72000 pixels wide, far above 32767.
  const struct {
    Rect box;
    int scale, resolution, strip_rows;
    int result, width, height, expected_resolution;
  } cases[] = {
      {{0, 0, 99, 99}, 100, -1, 0, 0, 100, 100, 300},
      {{0, 0, 99, 99}, 10, -1, 64, 0, 20, 20, 300},
      {{0, 0, 99, 99}, 900, -1, 64, 0, 500, 500, 300},
      {{0, 0, 99, 99}, 100, 30, 64, 0, 16, 16, 50},
      {{0, 0, 99, 99}, 192, -1, 64, 0, 192, 192, 300},
      {{0, 0, 2, 99}, 20, -1, 64, 0, 1, 20, 300},
      {{0, 0, 7199, 99}, 500, 600, 64, Result(EngineError::kPictureCodingUnsupported), 0, 0, 0},
  };
  for (const auto& [box, scale, resolution, strip_rows, result, width, height, expected] : cases) {
    const int zone = AddPicture(box, {{ZoneProperty::kPictureScale, scale},
                                      {ZoneProperty::kPictureXResolution, resolution},
                                      {ZoneProperty::kPictureYResolution, resolution},
                                      {ZoneProperty::kPictureStripRows, strip_rows}});
    EXPECT_EQ(PictureExportSetup(zone), result);
    const PictureInfo* const info = PictureInfoOf(zone);
    // A refused set-up must leave no record with the zone.
    ASSERT_EQ(info != nullptr, result == 0);
    if (info == nullptr) continue;
    EXPECT_EQ(info->width, width);
    EXPECT_EQ(info->height, height);
    EXPECT_EQ(info->x_resolution, expected);
    // Write sets the zone up again and so replaces the record that `info` points into. It has to
    // come after the other checks.
    EXPECT_EQ(static_cast<int>(Write(zone).size()), height);
  }
}

TEST_F(PictureExportTest, GreyPicturesAreReduced) {
  const ZonedPage page(BitmapFromArt({"##..", "##..", "#...", "...."}), 300);
  const int zone = AddPicture({0, 0, 3, 3}, {{ZoneProperty::kPictureXResolution, 150},
                                             {ZoneProperty::kPictureYResolution, 150},
                                             {ZoneProperty::kPictureDepth, 4}});
  // Grey rows can only be coded as PackBits, which the zone's properties don't ask for.
  EXPECT_EQ(PictureExportSetup(zone), Result(EngineError::kPictureCodingUnsupported));
  ASSERT_EQ(PictureExportSetup(zone, {PictureCompression::kPackBits, 4, 64}), 0);
  CollectingStream stream;
  // Two rows of two pixels, four bits each, make one byte a row. With its header each takes two
  // bytes, so the pixels are in bytes 1 and 3. Black is 0 and white is 15.
  ASSERT_EQ(ZonePictureWriter(zone), 4);
  PictureReadEncoded(zone, 4, stream);
  EXPECT_EQ(stream.written[1], 0x0F);  // black and white
  EXPECT_EQ(stream.written[3] & 0x0F, 0x0F);
  EXPECT_GT(stream.written[3] >> 4, 7);  // a quarter of the ink
  EXPECT_LT(stream.written[3] >> 4, 15);
}

TEST_F(PictureExportTest, StripsAreReadInPieces) {
  const ZonedPage page(RandomBitmap(64, 100, 2));
  const int zone = AddPicture({0, 0, 63, 99});
  PictureInfo info;
  EXPECT_EQ(PictureZoneInfo(zone, info), Result(EngineError::kNoPictureRecord));
  EXPECT_EQ(ZonePictureWriter(zone), Result(EngineError::kNoPictureRecord));
  ASSERT_EQ(PictureExportSetup(zone, {.compression = PictureCompression::kPackedRows}), 0);
  EXPECT_EQ(PictureZoneInfo(zone, info), 0);
  EXPECT_EQ(info.is_raw, 1);
  // This zone exists but is not a picture, which counts as no such zone here.
  EXPECT_EQ(PictureZoneInfo(page.AddZone({0, 0, 9, 9}), info), Result(EngineError::kNoSuchZone));

  CollectingStream stream;
  // The set-up alone codes nothing; the first strip has to be written before there is anything to
  // read.
  EXPECT_EQ(PictureReadEncoded(zone, 100, stream), Result(EngineError::kNothingToOutput));
  EXPECT_EQ(ZonePictureWriter(zone), 64 * 8);
  EXPECT_EQ(PictureReadEncoded(zone, 500, stream), 500);
  // 500 of the 512 bytes are gone and 12 are left. The stream takes 5 of them, and the last 7 must
  // still be there for the next call.
  stream.room = 5;
  EXPECT_EQ(PictureReadEncoded(zone, 500, stream), Result(EngineError::kShortTransfer));
  stream.room = 500;
  EXPECT_EQ(PictureReadEncoded(zone, 500, stream), 7);
  EXPECT_EQ(PictureReadEncoded(zone, 500, stream), Result(EngineError::kNothingToOutput));
  EXPECT_EQ(ZonePictureWriter(zone), 36 * 8);
  EXPECT_EQ(ZonePictureWriter(zone), Result(EngineError::kNothingToOutput));

  StateClear(EngineState::kImageLoaded);
  // The failed set-up also removes the picture of the earlier one, as the next line shows.
  EXPECT_EQ(PictureExportSetup(zone), Result(EngineError::kZoneShapeNotReadable));
  EXPECT_EQ(PictureInfoOf(zone), nullptr);
  EXPECT_EQ(PictureExportSetup(77), Result(EngineError::kZoneNotReadable));
}

TEST_F(PictureExportTest, PartsOfThePage) {
  const Bitmap image = RandomBitmap(45, 30, 3);
  const ZonedPage page(BitmapClone(image));
  Rect box = {-5, 7, 60, 12};
  ASSERT_TRUE(PdfPictureBoxClip(box));
  EXPECT_EQ(box, (Rect{0, 7, 44, 12}));
  // Right of the page, below it, left of it, and a box whose right edge comes before its left one:
  // none has a pixel on the page.
  for (Rect outside :
       {Rect{45, 0, 50, 5}, Rect{0, 30, 5, 31}, Rect{-9, 0, -1, 5}, Rect{5, 5, 4, 9}}) {
    EXPECT_FALSE(PdfPictureBoxClip(outside));
  }

  // 36 columns need 5 bytes a row. Column 9 is not the first bit of a byte on the page, so the
  // pixels have to be shifted.
  box = {9, 7, 44, 12};
  int32_t row_bytes = 0;
  CollectingStream stream;
  EXPECT_EQ(PdfPictureData(box, stream, {}, row_bytes), 5 * 6);
  EXPECT_EQ(row_bytes, 5);
  EXPECT_EQ(RowsArt(stream.written, 36), Part(image, box));
  // Column 45 is one too many for a page of 45. Such a box is refused with 0, so it has to go
  // through PdfPictureBoxClip first.
  EXPECT_EQ(PdfPictureData({9, 7, 45, 12}, stream, {}, row_bytes), 0);

  CollectingStream text;
  PdfPictureData(box, text, {.is_ascii85 = true, .is_inverted = true}, row_bytes);
  EngineVector<uint8_t> expected;
  // Whole bytes are inverted, so the 4 bits behind the 36 columns change as well.
  for (uint8_t& byte : stream.written) byte = static_cast<uint8_t>(~byte);
  Ascii85Encode(stream.written, expected);
  // The end mark comes from PdfPictureData; Ascii85Encode leaves it out.
  EXPECT_EQ(std::string(text.written.begin(), text.written.end()),
            std::string(expected.begin(), expected.end()) + "~>");
}

// Four bytes become five characters, and four zeros the single z. A rest of n bytes takes n + 1
// characters and is not shortened: seven zeros give z and then !!!!.
TEST(PictureCoders, Ascii85) {
  const struct {
    std::vector<uint8_t> bytes;
    std::string text;
  } cases[] = {
      {{}, ""},
      {{0, 0, 0, 0}, "z"},
      {{0}, "!!"},
      {{0, 0, 0, 0, 0, 0, 0}, "z!!!!"},
      {{'M', 'a', 'n', ' ', 's', 'u', 'r', 'e', '.'}, "9jqo^F*2M7/c"},
      {{255, 255, 255, 255}, "s8W-!"},
  };
  for (const auto& [bytes, text] : cases) {
    EngineVector<uint8_t> encoded;
    Ascii85Encode(bytes, encoded);
    EXPECT_EQ(std::string(encoded.begin(), encoded.end()), text);
  }
}

}  // namespace
}  // namespace dorvane
