// One page through the engine's calls, with somebody standing in for recognition itself.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "engine/api/acquisition.h"
#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/document/pending.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/trace.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_calls.h"
#include "testkit/data_writer.h"
#include "testkit/engine_fixture.h"

namespace dorvane {
namespace {

using testkit::DataStream;

// 61 pixels leave 3 bits of the eighth byte unused. The stride of the page is 8 too, so its rows
// can be compared with the source as they are.
constexpr int kWidth = 61;  // rows of 8 bytes
constexpr int kRows = 20;

// About two bytes in three are zero, which gives the packed formats runs to work on. The fixed
// seed returns the same bytes on each call with the same stride.
std::string RandomRows(int stride) {
  std::mt19937 random(3);
  std::string bytes(static_cast<size_t>(kRows * stride), 0);
  for (char& byte : bytes) byte = random() % 3 == 0 ? static_cast<char>(random()) : 0;
  return bytes;
}

AcquisitionRequest Request(AcqInputFormat format = AcqInputFormat::kRows, int source_stride = 8) {
  return {.format = format,
          .x_resolution = 300,
          .y_resolution = 300,
          .rows = kRows,
          .width = kWidth,
          .source_stride = source_stride};
}

std::string PageRows() {
  const PageRecord& page = CurrentPage();
  std::string rows;
  for (int y = 0; y < page.height; ++y) {
    rows.append(reinterpret_cast<const char*>(page.Row(y)), static_cast<size_t>(page.stride));
  }
  return rows;
}

class Page : public testkit::EngineSessionTest {
 protected:
  void TearDown() override {
    SetRecognitionStandIn(nullptr);
    SetInteractionHook(nullptr);
    EngineSessionTest::TearDown();
  }

  // In pieces of any size.
  int Load(const AcquisitionRequest& request, const std::string& bytes, size_t piece = SIZE_MAX) {
    if (const int error = D_ResetAcquisition(request)) return error;
    // Above 0 means that bytes are missing, 0 that the image is complete, and below 0 an error.
    // Starting at 1 lets empty input return 1 without any call.
    int result = 1;
    for (size_t start = 0; start < bytes.size() && result > 0;) {
      const std::string part = bytes.substr(start, piece);
      DataStream stream(part);
      // One call may stop before the piece is used up, so the same stream is offered until it is
      // empty or the image is complete.
      do result = D_LoadImage(stream);
      while (result > 0 && !stream.AtEnd());
      start += part.size();
    }
    return result;
  }
};

TEST_F(Page, ImpossibleImagesAreRefused) {
  const auto with = [](auto change) {
    AcquisitionRequest request = Request();
    change(request);
    return request;
  };
  const AcquisitionRequest impossible[] = {
      with([](auto& r) { r.width = kMaxPageSide + 1, r.source_stride = 4001; }),
      with([](auto& r) { r.rows = kMaxPageSide + 1; }),
      with([](auto& r) { r.rows = 0; }),
      with([](auto& r) { r.x_resolution = 0; }),
      with([](auto& r) { r.source_stride = 6; }),
      with([](auto& r) { r.x_offset = -1; }),
      with([](auto& r) { r.stored = 8; }),
      with([](auto& r) { r.format = static_cast<AcqInputFormat>(14); }),
      with([](auto& r) { r.rows_per_delivery = kRows + 1; }),
  };
  for (const AcquisitionRequest& request : impossible) {
    EXPECT_EQ(D_ResetAcquisition(request), Result(EngineError::kBadArgument));
  }
  AcquisitionRequest wide = with([](auto& r) { r.width = kMaxPageSide, r.source_stride = 4000; });
  wide.x_resolution = 200;
  wide.y_resolution = 100;
  ASSERT_EQ(D_ResetAcquisition(wide), 0);
  // Both resolutions are raised by the same factor of 1.27, which keeps their ratio of 2 to 1: 200
  // becomes 254 and 100 becomes 127.
  EXPECT_EQ(CurrentPage().x_resolution, 254) << "its measures have to fit the page text";
  EXPECT_EQ(CurrentPage().y_resolution, 127);
}

TEST_F(Page, RowsArriveInEveryFormatAndInPieces) {
  const std::string rows = RandomRows(8);
  std::string packed, counted, bottom_up;
  for (int y = 0; y < kRows; ++y) {
    const std::string row = rows.substr(static_cast<size_t>(y) * 8, 8);
    packed += '\x80';  // does nothing
    // In PackBits a count of -7 repeats the next byte 1 + 7 = 8 times, and a count of 7 announces
    // 7 + 1 = 8 bytes as they are. Either way one code fills one row.
    if (row == std::string(8, row[0])) {
      packed += {static_cast<char>(-7), row[0]};
    } else {
      packed += '\x07' + row;
    }
    bottom_up.insert(0, row);
  }
  for (size_t i = 0; i < rows.size();) {
    // The last run has no different byte after it, and the search then gives npos; min turns that
    // into the end of the data.
    const size_t end = std::min(rows.find_first_not_of(rows[i], i), rows.size());
    // The count has the low six bits of its byte, so 63 is the most, and a longer run goes out in
    // several codes. Runs may cross from one row into the next.
    const size_t count = std::min<size_t>(end - i, 63);
    // The values are stored inverted: three zero bytes become C3 FF.
    counted += {static_cast<char>(0xC0 | count), static_cast<char>(~rows[i])};
    i += count;
  }
  std::string reversed = rows;
  for (char& byte : reversed) {
    uint8_t turned = 0;
    // Bit 0 goes to bit 7 and so on, so 0x01 becomes 0x80.
    for (int bit = 0; bit < 8; ++bit) turned |= (byte >> bit & 1) << (7 - bit);
    byte = static_cast<char>(turned);
  }
  AcquisitionRequest reversing = Request();
  reversing.reverses_bits = true;
  AcquisitionRequest in_deliveries = Request();
  in_deliveries.rows_per_delivery = 7;
  const std::pair<AcquisitionRequest, std::string> cases[] = {
      {Request(), rows},
      {in_deliveries, rows},
      {reversing, reversed},
      {Request(AcqInputFormat::kPackBits), packed},
      {Request(AcqInputFormat::kCountedRuns), counted},
      {Request(AcqInputFormat::kRowsBottomUp), bottom_up},
  };
  for (const auto& [request, bytes] : cases) {
    // Pieces of 1 and 5 bytes cut through rows and through codes, so the decoder has to keep its
    // place between calls.
    for (const size_t piece : {size_t{1}, size_t{5}, size_t{8}}) {
      ASSERT_EQ(Load(request, bytes, piece), 0)
          << static_cast<int>(request.format) << " by " << piece;
      EXPECT_EQ(PageRows(), rows) << static_cast<int>(request.format) << " by " << piece;
      DataStream more(bytes);
      EXPECT_EQ(D_LoadImage(more), Result(EngineError::kImageAlreadyLoaded));
    }
  }
}

TEST_F(Page, PaddingOfTheHostStaysOutside) {
  const std::string padded = RandomRows(40);
  ASSERT_EQ(Load(Request(AcqInputFormat::kRows, 40), padded), 0);
  for (int y = 0; y < kRows; ++y) {
    EXPECT_EQ(PageRows().substr(static_cast<size_t>(y) * 8, 8),
              padded.substr(static_cast<size_t>(y) * 40, 8));
  }
}

TEST_F(Page, BrokenDataEndsTheAcquisition) {
  // Load() makes no delivery for empty input and returns its starting 1. The empty stream after it
  // is what ends the acquisition, with no row received.
  EXPECT_EQ(Load(Request(), ""), 1);
  DataStream nothing("");
  EXPECT_EQ(D_LoadImage(nothing), Result(EngineError::kEmptyImage));
  // A count of 8 announces nine bytes, one more than a row holds. The literal is in two parts
  // because the digits would otherwise be read as part of the hex escape.
  EXPECT_EQ(Load(Request(AcqInputFormat::kPackBits),
                 "\x08"
                 "123456789"),
            Result(EngineError::kUndecodableImage));
  EXPECT_EQ(Load(Request(static_cast<AcqInputFormat>(9)), "1"),
            Result(EngineError::kUndecodableImage));
  // 50 bytes are six whole rows and two bytes. Only whole rows count, so 160 - 48 = 112 are still
  // missing. The empty delivery then closes the page at six rows.
  EXPECT_EQ(Load(Request(), RandomRows(8).substr(0, 50)), 8 * kRows - 48) << "more may come";
  DataStream end("");
  EXPECT_EQ(D_LoadImage(end), 0);
  EXPECT_EQ(CurrentPage().height, 6);

  AcquisitionRequest raw = Request();
  raw.stored = 0;
  EXPECT_EQ(Load(raw, std::string(10'000, 'x')), 0) << "only what the buffer holds is taken";
}

TEST_F(Page, ReadsZonesAndWritesItsText) {
  // A run needs a code page: with 0 it ends in kNoRecognitionData, as the last test shows.
  StatusSet(StatusWord::kCodePage, 1252);
  int runs = 0;
  const RecognitionStandIn stand_in{[&] { ++runs; }, "[a;\"VELD.12.0\"]text"};
  SetRecognitionStandIn(&stand_in);

  EXPECT_EQ(D_Recognize(), Result(EngineError::kNotAllowed));
  ASSERT_EQ(Load(Request(), RandomRows(8)), 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  EXPECT_EQ(runs, 1);
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1) << "the whole image";
  EXPECT_EQ(D_Recognize(), Result(EngineError::kNotAllowed)) << "each run has its reset";

  std::vector<uint8_t> block(100);
  MemStream out(block);
  EXPECT_EQ(D_GetPageText(out, {}), Result(EngineError::kNotAllowed));
  EXPECT_EQ(D_AnalyzePageText(), 0);
  EXPECT_EQ(D_GetPageText(out, {static_cast<OutputFormat>(50)}), Result(EngineError::kBadArgument));
  // The small stream takes the first 10 bytes and the rest stays pending. After CloseOutput() the
  // text is analysed again, and the larger stream gets it from its beginning.
  MemStream small({block.data(), 10});
  EXPECT_EQ(D_GetPageText(small, {}), 10);
  EXPECT_EQ(PageTextPending(), static_cast<int>(stand_in.page_text.size()) - 10);
  EXPECT_EQ(CloseOutput(), 0);
  EXPECT_EQ(D_AnalyzePageText(), 0);
  EXPECT_EQ(D_GetPageText(out, {}), static_cast<int>(stand_in.page_text.size()));
  EXPECT_EQ(EndPage(), 0);
  EXPECT_FALSE(StateHasAny(EngineState::kImageLoaded));
}

TEST_F(Page, CoarsePagesAreReadAsSuch) {
  // Mode 1 leaves the choice to the resolution: 200 dots give 3 and 300 give 2. Modes 2 and 3 hold
  // whatever the resolution is.
  for (const auto& [dpi, mode, expected] :
       {std::tuple{200, 1, 3}, {300, 1, 2}, {200, 2, 2}, {300, 3, 3}}) {
    AcquisitionRequest request = Request();
    request.x_resolution = dpi;
    ASSERT_EQ(Load(request, RandomRows(8)), 0);
    ASSERT_EQ(D_ResetRecognition(mode), 0);
    EXPECT_EQ(SettingGet(Setting::kResolutionMode), expected);
    // The run was reset but never recognised, so it is dropped here before the next image is
    // loaded.
    RecognitionTeardown(RunEnd::kDrop);
  }
}

TEST_F(Page, TheHostStopsARunFromWithin) {
  StatusSet(StatusWord::kCodePage, 1252);
  const RecognitionStandIn stand_in{
      [] {
        // Works through up to ten units and looks for the request before each one. The hook asks
        // for the stop in the third, so the count ends at 3.
        for (int unit = 0; unit < 10 && !StateHasAny(EngineState::kCancelRequested); ++unit) {
          TraceStep(TraceStepCode::kWorkUnit);
        }
      },
      ""};
  SetRecognitionStandIn(&stand_in);
  static int units;
  units = 0;
  SetInteractionHook([](TraceStepCode) {
    if (++units == 3) {
      EXPECT_EQ(StopRecognition(), 0);
      EXPECT_EQ(AbortAcquisition(), Result(EngineError::kNotAllowed)) << "the image is complete";
    }
  });
  ASSERT_EQ(Load(Request(), RandomRows(8)), 0);
  // Before the reset there is no run to stop.
  EXPECT_EQ(StopRecognition(), Result(EngineError::kNotAllowed));
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), Result(EngineError::kCancelled));
  EXPECT_EQ(units, 3);
  EXPECT_EQ(EndPage(), 0);

  // The next page knows nothing of it.
  units = 10;
  ASSERT_EQ(Load(Request(), RandomRows(8)), 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(StopRecognition(), 0) << "before the run begins";
  EXPECT_EQ(D_Recognize(), Result(EngineError::kCancelled));
  // A new reset clears the request to stop, which otherwise waits for the next run.
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
}

TEST_F(Page, OnlyTextZonesAreRecognisedByThemselves) {
  StatusSet(StatusWord::kCodePage, 1252);
  ASSERT_EQ(Load(Request(), RandomRows(8)), 0);
  const int text = CreateZone(kNewZone, {}, RectList{{0, 0, 30, 10}});
  const int picture = CreateZone(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
                                 RectList{{0, 12, 30, 19}});
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(RecognizeZone(picture), Result(EngineError::kNoSuchZone));
  EXPECT_EQ(RecognizeZone(text), 0);
  EXPECT_EQ(StatusGet(StatusWord::kZoneInWork), 0);
  ZoneTrial trial;
  EXPECT_TRUE(ZoneTrialRecognize(text, trial));
  // Progress reports must be on again after a trial, whatever the trial does with them meanwhile.
  EXPECT_EQ(SettingGet(Setting::kReportProgress), 1);
  StatusSet(StatusWord::kCodePage, 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), Result(EngineError::kNoRecognitionData));
}

}  // namespace
}  // namespace dorvane
