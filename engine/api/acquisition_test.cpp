/*
 * Takes the acquisition calls from request to finished page, mostly with one small random picture.
 * Helpers encode the picture for the input formats, Load plays the host that delivers it in
 * pieces, and Page and MarginsAreBlank read the result from the engine's single current page. As
 * that page is shared state, a load that has begun must complete, fail or be cancelled before the
 * next request.
 */
#include "engine/api/acquisition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <random>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/classify/template_store.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "testkit/delivery.h"
#include "testkit/engine_fixture.h"
#include "testkit/tiff_strip.h"

namespace dorvane {
namespace {

using Bytes = std::vector<uint8_t>;
using testkit::Delivery;

constexpr int kWidth = 61;
constexpr int kRows = 20;
constexpr int kSourceStride = 8;

// A few runs in each row, and rows that repeat.
Bitmap RandomImage(int width = kWidth, int height = kRows) {
  Bitmap image(width, height);
  std::mt19937 random(3);
  for (int y = 0; y < height; ++y) {
    for (int x = 0, run = 0; x < width; ++x) {
      if (run == 0) run = static_cast<int>(random() % 20) + 1;
      // Rows 0, 5, 10 and 15 stay blank. The leftmost pixel is the top bit of its byte, so x = 10
      // is 0x20 in byte 1.
      if (--run % 2 == 0 && y % 5 != 0) image.Row(y)[x / 8] |= 0x80 >> x % 8;
    }
  }
  return image;
}

// Each row followed by the host's padding.
Bytes PlainRows(const Bitmap& image, int stride = kSourceStride, uint8_t padding = 0xFF) {
  Bytes bytes;
  for (int y = 0; y < image.height(); ++y) {
    const int row_bytes = (image.width() + 7) / 8;
    bytes.insert(bytes.end(), image.Row(y), image.Row(y) + row_bytes);
    // At width 61 the mask is 0xFF >> 5 = 0x07: the three bits behind the last pixel become ones,
    // which must not show in the page.
    bytes.back() |= static_cast<uint8_t>(padding & 0xFF >> image.width() % 8);
    bytes.resize(bytes.size() + static_cast<size_t>(stride - row_bytes), padding);
  }
  return bytes;
}

Bytes Changed(Bytes bytes, const std::function<uint8_t(uint8_t)>& change) {
  for (uint8_t& byte : bytes) byte = change(byte);
  return bytes;
}

// A count for every byte, as many as 63 of them in one.
Bytes CountedRuns(const Bytes& rows) {
  Bytes bytes;
  for (size_t i = 0; i < rows.size();) {
    size_t count = 1;
    while (count < 63 && i + count < rows.size() && rows[i + count] == rows[i]) ++count;
    // The count has the low six bits, hence the limit of 63: 70 equal bytes become a run of 63
    // (0xFF) and one of 7 (0xC7). The value is stored inverted, so eight unset pixels are 0xFF.
    bytes.push_back(static_cast<uint8_t>(0xC0 | count));
    bytes.push_back(static_cast<uint8_t>(~rows[i]));
    i += count;
  }
  return bytes;
}

AcquisitionRequest Request(AcqInputFormat format = AcqInputFormat::kRows) {
  return {.format = format,
          .x_resolution = 300,
          .y_resolution = 300,
          .rows = kRows,
          .width = kWidth,
          .source_stride = kSourceStride};
}

AcquisitionRequest With(const std::function<void(AcquisitionRequest&)>& change,
                        AcqInputFormat format = AcqInputFormat::kRows) {
  AcquisitionRequest request = Request(format);
  change(request);
  return request;
}

class Acquisition : public testkit::EngineSessionTest {
 protected:
  // Gives 0 or the first error. A positive result means bytes are missing, so the next piece is
  // handed over. Once the data is used up the engine finds an empty stream and ends the image,
  // which also ends this loop for cut data.
  static int Load(const AcquisitionRequest& request, const Bytes& bytes, size_t piece = SIZE_MAX) {
    if (const int error = D_ResetAcquisition(request)) return error;
    Delivery stream(bytes, piece);
    int result = D_LoadImage(stream);
    while (result > 0) {
      stream.Deliver(piece);
      result = D_LoadImage(stream);
    }
    return result;
  }

  static Bitmap Page() {
    const PageRecord& page = CurrentPage();
    return BitmapClone(Bitmap({page.width, page.height, kNoMargins, page.stride},
                              reinterpret_cast<uint32_t*>(page.data), PixelOrder::kEngine));
  }

  static bool MarginsAreBlank() {
    const PageRecord& page = CurrentPage();
    const auto is_blank = [&page](int first, int last) {
      return std::all_of(page.Row(first), page.Row(last), [](uint8_t byte) { return byte == 0; });
    };
    return is_blank(-kPageMarginRows, 0) && is_blank(page.height, page.height + kPageMarginRows);
  }
};

TEST_F(Acquisition, RefusesImpossibleImages) {
  const Bitmap image = RandomImage();
  ASSERT_EQ(testkit::LoadPage(image), 0);
  // Each change spoils one thing in a valid request. The first widens the stride too, as 32,000
  // pixels need 4,000 bytes and the default 8 would be wrong by itself. In the sixth the stride is
  // 6 where a row needs 8.
  const std::function<void(AcquisitionRequest&)> impossible[] = {
      [](auto& r) { r.width = kMaxPageSide + 1, r.source_stride = 4001; },
      [](auto& r) { r.rows = kMaxPageSide + 1; },
      [](auto& r) { r.rows = 0; },
      [](auto& r) { r.x_resolution = 0; },
      [](auto& r) { r.y_resolution = 40'000; },
      [](auto& r) { r.source_stride = kWidth / 8 - 1; },
      [](auto& r) { r.x_offset = -1; },
      [](auto& r) { r.y_offset = 1; },
      [](auto& r) { r.stored = 8; },
      [](auto& r) { r.format = static_cast<AcqInputFormat>(14); },
      [](auto& r) { r.rows_per_delivery = kRows + 1; },
      [](auto& r) { r.export_first = 1; },
  };
  for (const auto& change : impossible) {
    EXPECT_EQ(D_ResetAcquisition(With(change)), Result(EngineError::kBadArgument));
  }
  EXPECT_TRUE(BitmapEqual(Page(), image)) << "the page before is still there";

  // But for its mode this request is valid, so the answer comes from mode 0. It starts no
  // acquisition, and loading is refused.
  EXPECT_EQ(D_ResetAcquisition(With([](auto& r) { r.mode = 0; })),
            Result(EngineError::kAcquisitionDisabled));
  Delivery stream({});
  EXPECT_EQ(D_LoadImage(stream), Result(EngineError::kNotAllowed));
}

TEST_F(Acquisition, LowersResolutionsThatMakeThePageTooLong) {
  // On the side of 31,999 a resolution below 254 is raised to 254, and the other grows by the same
  // factor: 200 by 100 becomes 254 by 127, a factor of 1.27. In the last case 32,767 times 127
  // would be far too much, and the value stays at 32,767.
  const struct {
    int width, rows, x, y;
    int expected_x, expected_y;
  } cases[] = {
      {31'999, 10, 200, 100, 254, 127},     {31'999, 10, 300, 300, 300, 300},
      {10, 31'999, 300, 100, 762, 254},     {31'999, 10, 2, 1, 254, 127},
      {31'999, 10, 2, 32'767, 254, 32'767},
  };
  for (const auto& [width, rows, x, y, expected_x, expected_y] : cases) {
    ASSERT_EQ(D_ResetAcquisition({.x_resolution = x,
                                  .y_resolution = y,
                                  .rows = rows,
                                  .width = width,
                                  .source_stride = 4000}),
              0);
    EXPECT_EQ(CurrentPage().x_resolution, expected_x);
    EXPECT_EQ(CurrentPage().y_resolution, expected_y);
    // Nothing has been loaded yet, so this takes effect at once and frees the way for the next
    // request.
    EXPECT_EQ(AbortAcquisition(), 0);
  }
}

TEST_F(Acquisition, KeepsWhatWasLearntAtTheResolutionsUsedLast) {
  const auto part_of_store = [](int resolution) {
    EXPECT_EQ(testkit::LoadPage(Bitmap(10, 10), resolution), 0);
    return &MpdCurrentSlot();
  };
  // Four resolutions fill the four contexts. Using 200 again leaves 300 as the oldest, so 600 gets
  // its slot. Slots are compared by address.
  const MpdSlot* at_200 = part_of_store(200);
  const MpdSlot* at_300 = part_of_store(300);
  part_of_store(400);
  part_of_store(500);
  EXPECT_EQ(part_of_store(200), at_200);
  EXPECT_EQ(part_of_store(600), at_300) << "the one that was not used for longest";
  EXPECT_EQ(part_of_store(200), at_200);
  // By now 400 is the oldest, so a new context would take its slot and not the one of 200.
  SettingSet(Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kCoarse));
  EXPECT_EQ(part_of_store(200), at_200) << "after a coarse page";
}

TEST_F(Acquisition, ReadsEveryFormatInPieces) {
  const Bitmap image = RandomImage();
  const Bytes rows = PlainRows(image);
  Bytes bottom_up;
  for (int y = kRows - 1; y >= 0; --y) {
    const auto row = rows.begin() + y * kSourceStride;
    bottom_up.insert(bottom_up.end(), row, row + kSourceStride);
  }
  const auto reverse = [](uint8_t byte) {
    uint8_t reversed = 0;
    for (int bit = 0; bit < 8; ++bit) reversed |= (byte >> bit & 1) << (7 - bit);
    return reversed;
  };
  // A count of 0 still has a value byte. The decoder must step over 0x55 and write nothing, or all
  // that follows is shifted.
  Bytes with_empty_run = CountedRuns(rows);
  with_empty_run.insert(with_empty_run.begin(), {0xC0, 0x55});
  using enum AcqInputFormat;
  const struct {
    const char* name;
    AcquisitionRequest request;
    Bytes data;
  } cases[] = {
      {"rows", Request(), rows},
      {"in deliveries", With([](auto& r) { r.rows_per_delivery = 7; }), rows},
      {"lowest bit first", With([](auto& r) { r.reverses_bits = true; }), Changed(rows, reverse)},
      {"padded far", With([](auto& r) { r.source_stride = 700; }), PlainRows(image, 700)},
      {"bottom up", Request(kRowsBottomUp), bottom_up},
      {"counted runs", Request(kCountedRuns), CountedRuns(rows)},
      {"counted runs, one of them empty", Request(kCountedRuns), with_empty_run},
      {"PackBits", Request(kPackBits), testkit::TiffStrip(image, COMPRESSION_PACKBITS)},
      {"modified Huffman", Request(kModifiedHuffman),
       testkit::TiffStrip(image, COMPRESSION_CCITTRLE)},
      {"Group 3", Request(kFax), testkit::TiffStrip(image, COMPRESSION_CCITTFAX3)},
      {"Group 4", Request(kFaxGroup4), testkit::TiffStrip(image, COMPRESSION_CCITTFAX4)},
      {"Group 4, lowest bit first", With([](auto& r) { r.reverses_bits = true; }, kFaxGroup4),
       Changed(testkit::TiffStrip(image, COMPRESSION_CCITTFAX4), reverse)},
  };
  for (const auto& [name, request, data] : cases) {
    // Single bytes part each count from its value and cut codes anywhere; 13 is no multiple of the
    // 8-byte row, so the cuts wander through the rows.
    for (const size_t piece : {size_t{1}, size_t{13}, SIZE_MAX}) {
      ASSERT_EQ(Load(request, data, piece), 0) << name << " by " << piece;
      EXPECT_TRUE(BitmapEqual(Page(), image)) << name << " by " << piece;
      EXPECT_TRUE(MarginsAreBlank()) << name;
    }
  }
  Delivery more(rows);
  EXPECT_EQ(D_LoadImage(more), Result(EngineError::kImageAlreadyLoaded));
}

TEST_F(Acquisition, ReadsFaxesStripByStrip) {
  constexpr int kStripRows = kRows / 2;
  const Bitmap image = RandomImage(kWidth, kStripRows);
  // Group 4 codes a row by its difference from the one above, and a strip starts from a white row.
  // The same strip gives the same picture twice only if the decoder forgets row 9, which isn't
  // blank, before the second delivery.
  const Bytes strip = testkit::TiffStrip(image, COMPRESSION_CCITTFAX4);
  ASSERT_EQ(D_ResetAcquisition(With([](auto& r) { r.rows_per_delivery = kStripRows; },
                                    AcqInputFormat::kFaxGroup4)),
            0);
  uint32_t flags = 0;
  Delivery first(strip), second(strip);
  // What is missing is counted in bytes of the decoded page, not of the fax data.
  EXPECT_EQ(D_LoadImage(first, &flags), kStripRows * CurrentPage().stride);
  EXPECT_EQ(flags, kDeliveryComplete);
  EXPECT_EQ(D_LoadImage(second, &flags), 0);
  EXPECT_EQ(flags, kDeliveryComplete | kImageComplete);
  Bitmap page = Page();
  for (const int top : {0, kStripRows}) {
    EXPECT_TRUE(BitmapEqual(BitmapCrop(page, top, kStripRows), image));
  }
}

TEST_F(Acquisition, TakesWhatHasArrivedOfACutImage) {
  const Bitmap image = RandomImage(kWidth, 6);
  Bytes fax = testkit::TiffStrip(image, COMPRESSION_CCITTFAX4);
  // In Group 4 a single 1 bit is a valid code, for an edge right below the one above. A decoder
  // that ran on into these bytes would add rows, and the page would be higher than 6.
  fax.resize(fax.size() + 100, 0xFF);  // behind the end of the image
  const struct {
    AcqInputFormat format;
    Bytes data;
  } cases[] = {
      {AcqInputFormat::kRows, PlainRows(image)},
      {AcqInputFormat::kRowsBottomUp, PlainRows(image)},
      {AcqInputFormat::kFaxGroup4, fax},
  };
  for (const auto& [format, data] : cases) {
    ASSERT_EQ(Load(Request(format), data), 0);
    Bitmap page = Page();
    if (format == AcqInputFormat::kRowsBottomUp) {
      ASSERT_EQ(page.height(), 6);
      // The row that arrives first is the lowest, so image row 0 ends as page row 5. Eight bytes
      // include the three bits behind the last pixel.
      for (int y = 0; y < 6; ++y) EXPECT_EQ(std::memcmp(page.Row(y), image.Row(5 - y), 8), 0);
    } else {
      EXPECT_TRUE(BitmapEqual(page, image));
    }
  }
}

TEST_F(Acquisition, EndsWithBrokenData) {
  // As counted runs, 0xFF 0xFF asks for 63 bytes where the single row has 8. In PackBits a leading
  // 8 announces nine literal bytes, one more than a row holds. Format 9, unlike 14 above, passes
  // the request and fails only in loading.
  const Bytes long_run(10, 0xFF);
  const Bytes packed_too_long = {8, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  const struct {
    AcquisitionRequest request;
    Bytes data;
    EngineError expected;
  } cases[] = {
      {Request(), {}, EngineError::kEmptyImage},
      {Request(AcqInputFormat::kPackBits), packed_too_long, EngineError::kUndecodableImage},
      {With([](auto& r) { r.rows = 1; }, AcqInputFormat::kCountedRuns), long_run,
       EngineError::kUndecodableImage},
      {Request(static_cast<AcqInputFormat>(9)), long_run, EngineError::kUndecodableImage},
      {With([](auto& r) { r.stored = 0; }), {1, 2, 3}, EngineError::kEmptyImage},
  };
  for (const auto& [request, data, expected] : cases) {
    EXPECT_EQ(Load(request, data), Result(expected));
    EXPECT_FALSE(StateHasAny(EngineState::kImageLoaded));
  }
  // Data that is no image stays within its room.
  EXPECT_EQ(Load(With([](auto& r) { r.stored = 0; }), Bytes(100'000, 1)), 0);
  EXPECT_TRUE(MarginsAreBlank());
}

TEST_F(Acquisition, TellsWhatItHasAndGivesItUp) {
  const Bytes rows = PlainRows(RandomImage());
  ASSERT_EQ(D_ResetAcquisition(Request()), 0);
  // This is 43 bytes: five rows and a part of the sixth. Only whole rows count as loaded, so 120
  // bytes are still missing.
  Delivery stream(rows, 5 * kSourceStride + 3);
  EXPECT_EQ(D_LoadImage(stream), (kRows - 5) * kSourceStride);
  PropertyRequest answers[] = {PropertyRequest(AcquisitionInfo::kRowsLoaded),
                               PropertyRequest(static_cast<AcquisitionInfo>(11)),
                               PropertyRequest(AcquisitionInfo::kStride)};
  // The unknown id 11 makes the call fail, yet the requests before and behind it are answered.
  EXPECT_EQ(AcquisitionInfoGet(answers), Result(EngineError::kBadArgument));
  EXPECT_EQ(answers[0].value, 5);
  EXPECT_EQ(answers[2].value, 8);

  EXPECT_EQ(D_ResetAcquisition(Request()), Result(EngineError::kNotAllowed));
  // Loading has begun, so this only marks the image. The next D_LoadImage reports kCancelled
  // although all the data is there, and then a new request is accepted.
  EXPECT_EQ(AbortAcquisition(), 0);
  stream.Deliver(rows.size());
  EXPECT_EQ(D_LoadImage(stream), Result(EngineError::kCancelled));
  EXPECT_EQ(Load(Request(), rows), 0);
  EXPECT_EQ(EndPage(), 0);
  EXPECT_EQ(CurrentPage().data, nullptr);
}

}  // namespace
}  // namespace dorvane
