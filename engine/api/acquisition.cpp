#include "engine/api/acquisition.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/document/emission.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int32_t kMarginRows = 32;
constexpr int32_t kRawItem = 16;  // bytes; images that are kept as they come are read in these
constexpr int32_t kLowResolution = 230;

// Page measures in tenths of a millimetre have 16 bits in stored page text.
constexpr int64_t kLongestMeasure = 32'767;
constexpr int64_t kTenthsOfMillimetre = 254;  // in an inch

// Recognition parameters and learnt templates belong to a resolution. The four used last stay.
struct ResolutionContext {
  int32_t mode = 0;
  int32_t x = 0;
  int32_t y = 0;
  uint32_t last_use = 0;  // 0: free
};

struct AcquisitionState {
  AcquisitionRequest request;
  int32_t x_resolution = 0;  // as delivered
  int32_t y_resolution = 0;
  EngineVector<uint32_t> buffer;
  std::optional<AcqRowInput> input;
  int32_t raw_bytes = 0;  // read so far of an image that is kept as it comes
  int32_t rows_left_in_delivery = 0;
  bool abort_when_loaded = false;
  bool abort_when_recognised = false;

  std::array<ResolutionContext, 4> contexts;
  uint32_t context_uses = 0;
};

AcquisitionState g_acquisition;

bool IsPossible(const AcquisitionRequest& r) {
  const auto format = static_cast<int32_t>(r.format);
  const auto within = [](int32_t value, int32_t low, int32_t high) {
    return low <= value && value <= high;
  };
  return within(r.mode, 0, 1) && within(format, 0, 13) && r.x_resolution > 0 &&
         r.y_resolution > 0 && within(r.rows, 1, kMaxPageSide) &&
         within(r.width, 1, kMaxPageSide) && within(r.x_offset, 0, r.width) &&
         within(r.y_offset, 0, r.rows) && within(r.stored, 0, 1) &&
         r.source_stride >= r.width / 8 && within(r.rows_per_delivery, 0, r.rows) &&
         0 <= r.export_first && r.export_first <= r.export_last;
}

// Lowers resolutions at which the page would measure too much.
void RescaleResolution(int32_t length, int32_t& along, int32_t& across) {
  if (length * kTenthsOfMillimetre / along <= kLongestMeasure) return;
  across = static_cast<int32_t>(std::max<int64_t>(across * kTenthsOfMillimetre / along, 1));
  along = static_cast<int32_t>(kTenthsOfMillimetre);
}

void AcqReset() {
  g_acquisition.input.reset();
  g_acquisition.abort_when_loaded = g_acquisition.abort_when_recognised = false;
  CurrentPage() = {};
  StateClear(EngineState::kPreprocessing | EngineState::kLoadingImage |
             EngineState::kAcquisitionSetUp | EngineState::kImageLoaded);
}

// A margin row is as wide as the page's longer side, so that the image can be turned in place.
void SetUpBuffer(const AcquisitionRequest& request) {
  const int32_t longer = std::max(request.width, request.rows);
  const size_t margin_words = static_cast<size_t>((longer + 31) / 32);
  const size_t row_words =
      request.stored == 1 ? static_cast<size_t>((request.width + 31) / 32) : kRawItem / 4;
  const size_t end_rows = 31;  // rounding up a turned image
  g_acquisition.buffer.assign(
      (2 * kMarginRows + end_rows) * margin_words + static_cast<size_t>(request.rows) * row_words,
      0);

  PageRecord& page = CurrentPage();
  page.data = reinterpret_cast<uint8_t*>(g_acquisition.buffer.data() + kMarginRows * margin_words);
  page.stride = static_cast<int32_t>(row_words * 4);
  page.width = request.width;
  page.height = request.rows;
  page.x_offset = request.x_offset;
  page.y_offset = request.y_offset;
  page.x_resolution = g_acquisition.x_resolution;
  page.y_resolution = g_acquisition.y_resolution;
}

void SelectResolutionContext() {
  auto& contexts = g_acquisition.contexts;
  const ResolutionContext wanted{SettingGet(Setting::kResolutionMode), g_acquisition.x_resolution,
                                 g_acquisition.y_resolution, ++g_acquisition.context_uses};
  auto context = std::ranges::find_if(contexts, [&](const ResolutionContext& c) {
    return c.last_use != 0 && c.mode == wanted.mode && c.x == wanted.x && c.y == wanted.y;
  });
  if (context == contexts.end()) {
    context = std::ranges::min_element(contexts, {}, &ResolutionContext::last_use);
  }
  *context = wanted;
}

int64_t BytesMissing() {
  const AcquisitionRequest& request = g_acquisition.request;
  const int64_t all = int64_t{request.rows} * CurrentPage().stride;
  if (request.stored == 0) return all - g_acquisition.raw_bytes;
  const int64_t rows = g_acquisition.input ? g_acquisition.input->rows_read() : 0;
  return all - rows * CurrentPage().stride;
}

// The data goes into the buffer in whole items, and what doesn't fit is left out.
void ReadRaw(EngineStream& stream) {
  const int64_t missing = BytesMissing();
  const uint32_t items = stream.Read(CurrentPage().data + g_acquisition.raw_bytes, kRawItem,
                                     static_cast<int32_t>(missing / kRawItem));
  g_acquisition.raw_bytes += static_cast<int32_t>(items) * kRawItem;
}

// Returns whether the image is complete, or an error.
int ReadRows(EngineStream& stream, uint32_t& flags) {
  AcqRowInput& input = *g_acquisition.input;
  const bool had_data = !stream.AtEnd();
  const int rows = input.ReadRows(stream, g_acquisition.rows_left_in_delivery);
  if (rows < 0) return rows;
  g_acquisition.rows_left_in_delivery -= rows;
  const bool is_complete = input.rows_read() == g_acquisition.request.rows || !had_data;
  if (is_complete || g_acquisition.rows_left_in_delivery == 0) {
    flags |= kDeliveryComplete;
    const int32_t per_delivery = g_acquisition.request.rows_per_delivery;
    g_acquisition.rows_left_in_delivery =
        per_delivery > 0 ? per_delivery : g_acquisition.request.rows;
    if (!is_complete) input.StartStrip();
  }
  return is_complete;
}

// The image is as high as what has arrived.
int FinishImage() {
  if (g_acquisition.request.stored == 1) CurrentPage().height = g_acquisition.input->rows_read();
  g_acquisition.input.reset();
  StateClear(EngineState::kLoadingImage | EngineState::kAcquisitionSetUp);
  const bool is_empty = CurrentPage().height == 0 ||
                        (g_acquisition.request.stored == 0 && g_acquisition.raw_bytes == 0);
  if (is_empty) {
    AcqReset();
    return Result(EngineError::kEmptyImage);
  }
  StateSet(EngineState::kImageLoaded);
  return 0;
}

}  // namespace

int D_ResetAcquisition(const AcquisitionRequest& request) {
  if (const int refused = ApiStateCheck(ApiCall::kResetAcquisition)) return refused;
  if (!IsPossible(request)) return Result(EngineError::kBadArgument);

  ZonesRemoveImageZones(ZoneClass::kText);
  ZonesRemoveImageZones(ZoneClass::kPicture);
  PageDocumentClear();
  PrepPageDataFree();
  PageLinesFree();
  AcqReset();
  StateClear(EngineState::kPageAutoZoned);
  for (const StatusWord word :
       {StatusWord::kTextDirection, StatusWord::kPageIsHalfSpread, StatusWord::kResolutionDoubled,
        StatusWord::kRunLengthClass, StatusWord::kPageRotation}) {
    StatusSet(word, 0);
  }

  g_acquisition.request = request;
  g_acquisition.x_resolution = request.x_resolution;
  g_acquisition.y_resolution = request.y_resolution;
  RescaleResolution(request.width, g_acquisition.x_resolution, g_acquisition.y_resolution);
  RescaleResolution(request.rows, g_acquisition.y_resolution, g_acquisition.x_resolution);
  g_acquisition.raw_bytes = 0;
  g_acquisition.rows_left_in_delivery =
      request.rows_per_delivery > 0 ? request.rows_per_delivery : request.rows;
  SetUpBuffer(request);
  const PageRecord& page = CurrentPage();
  const RowLayout layout{request.width, request.rows, request.source_stride, page.stride,
                         request.reverses_bits};
  if (request.stored == 1) g_acquisition.input.emplace(request.format, layout, page.data);
  SelectResolutionContext();
  if (const int error = PrepAcquisitionReset()) return error;
  SettingSet(Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kNormal));
  if (request.mode == 0) return Result(EngineError::kAcquisitionDisabled);
  StateSet(EngineState::kAcquisitionSetUp);
  return 0;
}

int D_LoadImage(EngineStream& stream, uint32_t* load_flags) {
  uint32_t unused = 0;
  uint32_t& flags = load_flags != nullptr ? *load_flags : unused;
  flags = 0;
  if (StateHasAny(EngineState::kImageLoaded)) return Result(EngineError::kImageAlreadyLoaded);
  if (const int refused = ApiStateCheck(ApiCall::kLoadImage)) return refused;
  StateSet(EngineState::kLoadingImage);

  int complete = 1;
  if (!g_acquisition.abort_when_loaded) {
    if (g_acquisition.request.stored == 0) {
      ReadRaw(stream);
    } else {
      complete = ReadRows(stream, flags);
    }
  }
  if (g_acquisition.abort_when_loaded) {
    AcqReset();
    return Result(EngineError::kCancelled);
  }
  if (complete < 0) {
    AcqReset();
    return complete;
  }
  if (complete == 0) return static_cast<int>(std::min<int64_t>(BytesMissing(), INT32_MAX));
  flags |= kImageComplete;
  return FinishImage();
}

int D_Preprocess(uint32_t options) {
  if (const int refused = ApiStateCheck(ApiCall::kPreprocess)) return refused;
  ZoneIterScope walks;
  return PreprocessPage(options);
}

int AbortAcquisition() {
  if (const int refused = ApiStateCheck(ApiCall::kAbortAcquisition)) return refused;
  if (StateHasAny(EngineState::kRecognizing)) {
    g_acquisition.abort_when_recognised = true;
  } else if (StateHasAny(EngineState::kLoadingImage | EngineState::kPreprocessing)) {
    g_acquisition.abort_when_loaded = true;
  } else {
    AcqReset();
  }
  return 0;
}

void AcqFinishAbort() {
  if (g_acquisition.abort_when_recognised) AcqReset();
}

int AcquisitionInfoGet(std::span<AcquisitionInfoRequest> requests) {
  if (const int refused = ApiStateCheck(ApiCall::kAcquisitionInfoGet)) return refused;
  const PageRecord& page = CurrentPage();
  const bool is_loaded = StateHasAny(EngineState::kImageLoaded);
  const int rows = is_loaded             ? page.height
                   : g_acquisition.input ? g_acquisition.input->rows_read()
                                         : 0;
  int result = 0;
  for (AcquisitionInfoRequest& request : requests) {
    switch (request.id) {
      case AcquisitionInfo::kXResolution:
        request.value = page.x_resolution;
        break;
      case AcquisitionInfo::kYResolution:
        request.value = page.y_resolution;
        break;
      case AcquisitionInfo::kXOffset:
        request.value = page.x_offset;
        break;
      case AcquisitionInfo::kYOffset:
        request.value = page.y_offset;
        break;
      case AcquisitionInfo::kStored:
        request.value = g_acquisition.request.stored;
        break;
      case AcquisitionInfo::kWidth:
        request.value = page.width;
        break;
      case AcquisitionInfo::kRowsLoaded:
        request.value = rows;
        break;
      case AcquisitionInfo::kBandsLoaded:
        request.value = is_loaded;
        break;
      case AcquisitionInfo::kBytesMissing:
        request.value = is_loaded ? 0 : static_cast<int32_t>(BytesMissing());
        break;
      case AcquisitionInfo::kStride:
        request.value = page.stride;
        break;
      default:
        result = Result(EngineError::kBadArgument);
    }
  }
  return result;
}

int PageImageGet(PageRecord& page) {
  if (const int refused = ApiStateCheck(ApiCall::kPageImageGet)) return refused;
  page = CurrentPage();
  return 0;
}

bool AcqIsLowResolution() {
  const PageRecord& page = CurrentPage();
  return page.x_resolution < kLowResolution || page.y_resolution < kLowResolution;
}

void AcquisitionFree() {
  AcqReset();
}

void AcqImageBufferFree() {
  AcqReset();
  VectorFree(g_acquisition.buffer);
  g_acquisition.contexts = {};
}

}  // namespace dorvane
