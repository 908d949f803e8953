/*
 * Brings one page at a time from a stream into the current page record. D_ResetAcquisition checks
 * a request, forgets the last page and sets up memory, row input and resolution; D_LoadImage is
 * then called until it answers 0, and the page can be preprocessed, turned or looked at. Progress
 * lives in g_acquisition, in CurrentPage() and in the engine's state flags, which have to change
 * together. Beside that, a small table of contexts ties resolutions to Mpd slots and outlasts the
 * pages.
 */
#include "engine/api/acquisition.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "engine/classify/adaptive_templates.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/page_skew.h"
#include "engine/prep/page_split.h"
#include "engine/prep/page_thumbnail.h"
#include "engine/prep/preparation_scope.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/words/building/word_building.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "ipcore/ip_rotate.h"

namespace dorvane {
namespace {

constexpr int32_t kMaxResolution = 32'767;  // in dots per inch

// Data that is no image: 16 bytes for each row, or a fixed room for the format without rows.
constexpr int32_t kRawItem = 16;
constexpr auto kRowlessFormat = static_cast<AcqInputFormat>(9);
// A multiple of kRawItem, as ReadRaw takes whole items only and could not fill the rest.
constexpr int32_t kRowlessBytes = 1'048'576;

// Those used last are kept.
struct ResolutionContext {
  ResolutionKey key;
  // 0 until the first use, so that unused contexts are taken before used ones.
  uint32_t last_use = 0;
};

// AcqReset drops only the input and the pending abort. The request stays until the next one
// replaces it, and buffer and contexts serve later pages too.
struct AcquisitionState {
  AcquisitionRequest request;
  EngineVector<uint32_t> buffer;     // keeps its size from page to page
  std::optional<AcqRowInput> input;  // while an image is loading
  int32_t raw_bytes = 0;             // read so far of data that is no image
  int32_t rows_left_in_delivery = 0;
  // Set by AbortAcquisition while an image is loading, and acted on in LoadImage.
  bool is_abort_pending = false;

  std::array<ResolutionContext, kMpdSlots> contexts;
  // Index into contexts and, as the same number, the Mpd slot.
  int current_context = 0;
  uint32_t context_uses = 0;
};

AcquisitionState g_acquisition;

// Later steps lean on these bounds: LimitMeasure divides by the resolutions, so they must be at
// least 1. No rows per delivery is allowed and means all rows in one.
bool IsPossible(const AcquisitionRequest& r) {
  const auto within = [](int32_t value, int32_t low, int32_t high) {
    return low <= value && value <= high;
  };
  return within(r.mode, 0, 1) && within(static_cast<int32_t>(r.format), 0, 13) &&
         within(r.x_resolution, 1, kMaxResolution) && within(r.y_resolution, 1, kMaxResolution) &&
         within(r.rows, 1, kMaxPageSide) && within(r.width, 1, kMaxPageSide) && r.x_offset == 0 &&
         r.y_offset == 0 && within(r.stored, 0, 1) && r.source_stride >= r.width / 8 &&
         within(r.rows_per_delivery, 0, r.rows) && 0 <= r.export_first &&
         r.export_first <= r.export_last;
}

void AcqReset() {
  // The input goes before the page record, whose data it was set up with.
  g_acquisition.input.reset();
  g_acquisition.is_abort_pending = false;
  CurrentPage() = {};
  StateClear(EngineState::kPreprocessing | EngineState::kLoadingImage |
             EngineState::kAcquisitionSetUp | EngineState::kImageLoaded);
}

void ForgetLastPage() {
  ZonesRemoveImageZones(ZoneClass::kText);
  ZonesRemoveImageZones(ZoneClass::kPicture);
  PageDocumentClear();
  PrepPageDataFree();
  PageLinesFree();
  AcqReset();
  StateClear(EngineState::kPageAutoZoned);
  for (const StatusWord word : {StatusWord::kTextDirection, StatusWord::kPageIsHalfSpread,
                                StatusWord::kResolutionDoubled, StatusWord::kRunLengthClass}) {
    StatusSet(word, 0);
  }
}

// Measures of the page in tenths of a millimetre have to fit 16 bits in the page text. Where one
// would not, its resolution is taken as one dot for each.
void LimitMeasure(int32_t length, int32_t& along, int32_t& across) {
  constexpr int64_t kTenthsInInch = 254;
  if (length * kTenthsInInch / along <= INT16_MAX) return;
  // Scales the other resolution alike, so that dots keep their proportions. For example, 20,000
  // dots at 100 an inch are 50,800 tenths of a millimetre, too many; 100 by 200 becomes 254 by
  // 508, and the length 20,000.
  across =
      static_cast<int32_t>(std::clamp<int64_t>(across * kTenthsInInch / along, 1, kMaxResolution));
  along = kTenthsInInch;
}

int32_t RawSize(const AcquisitionRequest& request) {
  return request.format == kRowlessFormat ? kRowlessBytes : request.rows * kRawItem;
}

void SetUpPage(const AcquisitionRequest& request) {
  const bool has_pixels = request.stored != 0;
  PageRecord& page = CurrentPage();
  // Rows of pixels are padded to whole 32-bit words: 100 dots need 13 bytes and get 16.
  page = {.stride = has_pixels ? (request.width + 31) / 32 * 4 : kRawItem,
          .width = request.width,
          .height = request.rows,
          .x_offset = request.x_offset,
          .y_offset = request.y_offset,
          .x_resolution = request.x_resolution,
          .y_resolution = request.y_resolution,
          .pixel_depth = request.stored,
          .export_first = request.export_first,
          .export_last = request.export_last};
  const int32_t size = has_pixels ? request.rows * page.stride : RawSize(request);
  page.data = PageMemoryMake(page, static_cast<size_t>(size), g_acquisition.buffer);
  // The second call starts from what the first has left. If it raises y to 254, it raises x too,
  // which can only make the width's measure smaller.
  LimitMeasure(request.width, page.x_resolution, page.y_resolution);
  LimitMeasure(request.rows, page.y_resolution, page.x_resolution);
}

void SelectResolutionContext(int32_t x, int32_t y) {
  auto& contexts = g_acquisition.contexts;
  // The mode is part of the key, so it has to be set before this is called.
  const ResolutionKey key{SettingGet(Setting::kResolutionMode), x, y};
  auto context = std::ranges::find(contexts, key, &ResolutionContext::key);
  if (context == contexts.end()) {
    // No context fits, so the one whose last use is longest ago gives way.
    context = std::ranges::min_element(contexts, {}, &ResolutionContext::last_use);
  }
  *context = {key, ++g_acquisition.context_uses};
  g_acquisition.current_context = static_cast<int>(context - contexts.begin());
  SetRecognitionResolution(x, y);
  MpdResolutionChanged(g_acquisition.current_context);
  WordBuildSelectContext();
}

void StartDelivery() {
  const AcquisitionRequest& request = g_acquisition.request;
  // With 3,000 rows and 1,000 per delivery, the caller is told three times that one is complete.
  g_acquisition.rows_left_in_delivery =
      request.rows_per_delivery > 0 ? request.rows_per_delivery : request.rows;
}

int SetUpAcquisition(const AcquisitionRequest& request) {
  // Stored first, as StartDelivery and BytesMissing read the request from here. The page has to be
  // set up before the row input, which needs its stride and data.
  g_acquisition.request = request;
  g_acquisition.raw_bytes = 0;
  StartDelivery();
  SetUpPage(request);
  const PageRecord& page = CurrentPage();
  if (request.stored != 0) {
    const RowLayout layout{request.width, request.rows, request.source_stride, page.stride,
                           request.reverses_bits};
    g_acquisition.input.emplace(request.format, layout, page.data);
  }
  // Whether the page before was coarse says nothing of this one.
  SettingSet(Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kNormal));
  // Takes the resolutions from the page and not from the request, as LimitMeasure may have changed
  // them.
  SelectResolutionContext(page.x_resolution, page.y_resolution);
  PageSplitReset();
  PrepAcquisitionReset();
  PageLinesInit();
  // Answered only after the set-up, so the context for the resolution is chosen even then.
  // D_ResetAcquisition drops the page on this error.
  if (request.mode == 0) return Result(EngineError::kAcquisitionDisabled);
  StateSet(EngineState::kAcquisitionSetUp);
  return 0;
}

// Counts bytes as the page stores them, not as the stream brings them: with 1,200 of 3,000 rows
// read and a stride of 160, 288,000 are missing.
int32_t BytesMissing() {
  const AcquisitionRequest& request = g_acquisition.request;
  if (request.stored == 0) return RawSize(request) - g_acquisition.raw_bytes;
  const int rows = g_acquisition.input ? g_acquisition.input->rows_read() : 0;
  return (request.rows - rows) * CurrentPage().stride;
}

// Whole items, as many as there is room for.
void ReadRaw(EngineStream& stream) {
  // A short read doesn't end the loop; one that brings no whole item does.
  for (uint32_t items = 1; items > 0 && BytesMissing() > 0;) {
    items = stream.Read(CurrentPage().data + g_acquisition.raw_bytes, kRawItem,
                        BytesMissing() / kRawItem);
    g_acquisition.raw_bytes += static_cast<int32_t>(items) * kRawItem;
  }
}

// Answers whether the image is complete, or an error.
int ReadRows(EngineStream& stream, uint32_t& flags) {
  AcqRowInput& input = *g_acquisition.input;
  // Has to be asked before reading, which may itself use up the stream. Only a stream that is at
  // its end from the start says that no more rows will come, and so completes a shorter image.
  const bool has_data = !stream.AtEnd();
  const int rows = input.ReadRows(stream, g_acquisition.rows_left_in_delivery);
  if (rows < 0) return rows;
  g_acquisition.rows_left_in_delivery -= rows;
  const bool is_complete = input.IsComplete() || !has_data;
  if (is_complete || g_acquisition.rows_left_in_delivery == 0) {
    flags |= kDeliveryComplete;
    StartDelivery();
    // The next delivery starts a strip of its own; after the last row there is none to start.
    if (!is_complete) input.StartStrip();
  }
  return is_complete;
}

int FinishImage() {
  PageRecord& page = CurrentPage();
  if (g_acquisition.input) {
    // Until now the height was the one requested; fewer rows may have come. Height and first row
    // must be taken before the input is reset.
    page.height = g_acquisition.input->rows_read();
    if (page.height > 0) page.data = g_acquisition.input->FirstRow();
    g_acquisition.input.reset();
  }
  const bool is_empty = page.pixel_depth == 0 ? g_acquisition.raw_bytes == 0 : page.height == 0;
  if (is_empty) return Result(EngineError::kEmptyImage);
  StateClear(EngineState::kLoadingImage | EngineState::kAcquisitionSetUp);
  StateSet(EngineState::kImageLoaded);
  return ZoningLabelTableReset();
}

int LoadImage(EngineStream& stream, uint32_t& flags) {
  // Data that is no image keeps this 1: it counts as complete after a single call, however much
  // the stream held.
  int complete = 1;
  if (!g_acquisition.is_abort_pending) {
    if (g_acquisition.input) {
      complete = ReadRows(stream, flags);
    } else {
      ReadRaw(stream);
    }
  }
  if (complete < 0) return complete;
  // Asked again after reading, so that an abort requested meanwhile counts too. An error in
  // reading goes first.
  if (g_acquisition.is_abort_pending) return Result(EngineError::kCancelled);
  if (complete == 0) return BytesMissing();
  flags |= kImageComplete;
  return FinishImage();
}

}  // namespace

int D_ResetAcquisition(const AcquisitionRequest& request) {
  if (const int refused = ApiStateCheck(ApiCall::kResetAcquisition)) return refused;
  // Checked before the last page is forgotten, so a refused request leaves that page as it was.
  if (!IsPossible(request)) return Result(EngineError::kBadArgument);
  ForgetLastPage();
  const int result = CallResult([&] { return SetUpAcquisition(request); });
  if (result != 0) AcqReset();
  return result;
}

// A positive result is the number of bytes still missing and asks for another call, 0 means that
// the image is loaded, and a negative one is an error, after which the set-up is gone. The flags
// are written in all these cases, but not when the state check refuses the call.
int D_LoadImage(EngineStream& stream, uint32_t* load_flags) {
  uint32_t flags = 0;
  int result = Result(EngineError::kImageAlreadyLoaded);
  if (!StateHasAny(EngineState::kImageLoaded)) {
    if (const int refused = ApiStateCheck(ApiCall::kLoadImage)) return refused;
    // Stays set between calls until the image is finished or dropped, so AbortAcquisition also
    // sees a load that waits for its next delivery.
    StateSet(EngineState::kLoadingImage);
    result = CallResult([&] { return LoadImage(stream, flags); });
    if (result < 0) AcqReset();
  }
  if (load_flags != nullptr) *load_flags = flags;
  return result;
}

int D_Preprocess(uint32_t options) {
  if (const int refused = ApiStateCheck(ApiCall::kPreprocess)) return refused;
  const int result = PreprocessWorker(PrepOption{options});
  const PageRecord& page = CurrentPage();
  // Comparing x is enough: a quarter turn swaps the two resolutions, and if they are equal the
  // context still fits.
  if (page.x_resolution != CurrentResolutionContext().x) {  // turned by a quarter
    SelectResolutionContext(page.x_resolution, page.y_resolution);
  }
  return result;
}

int AbortAcquisition() {
  if (const int refused = ApiStateCheck(ApiCall::kAbortAcquisition)) return refused;
  if (StateHasAny(EngineState::kLoadingImage)) {
    // The load still needs its input, so nothing is freed here. LoadImage answers kCancelled when
    // it next looks, and D_LoadImage then resets.
    g_acquisition.is_abort_pending = true;
  } else {
    AcqReset();
  }
  return 0;
}

int AcquisitionInfoGet(std::span<PropertyRequest> requests) {
  if (const int refused = ApiStateCheck(ApiCall::kAcquisitionInfoGet)) return refused;
  const PageRecord& page = CurrentPage();
  const bool is_loaded = StateHasAny(EngineState::kImageLoaded);
  const int32_t rows = g_acquisition.input ? g_acquisition.input->rows_read() : 0;
  // The order fixes the ids, which count from 1: 1 is the x resolution and 10 the stride. While
  // loading, the page's height is still the requested one, so the rows read are given instead.
  // Without page data nothing counts as missing, though an old request may remain.
  const int32_t answers[] = {
      page.x_resolution,
      page.y_resolution,
      page.x_offset,
      page.y_offset,
      page.pixel_depth,
      page.width,
      is_loaded ? page.height : rows,
      is_loaded,
      is_loaded || page.data == nullptr ? 0 : BytesMissing(),
      page.stride,
  };
  int result = 0;
  for (PropertyRequest& request : requests) {
    if (request.id >= 1 && request.id <= std::size(answers)) {
      request.value = answers[request.id - 1];
    } else {
      // The other requests are still answered; this one keeps its value.
      result = Result(EngineError::kBadArgument);
    }
  }
  return result;
}

int PageImageGet(PageRecord& page) {
  if (const int refused = ApiStateCheck(ApiCall::kPageImageGet)) return refused;
  // Copies the record but not the pixels: its data pointer still leads to the engine's memory,
  // which the next page may reuse.
  page = CurrentPage();
  return 0;
}

int PageThumbnailGet(const ThumbnailStyle& style, std::span<uint8_t> picture) {
  if (const int refused = ApiStateCheck(ApiCall::kPageThumbnail)) return refused;
  return PageThumbnail(style, picture);
}

int PageSkewGet(PageSkew& skew) {
  if (const int refused = ApiStateCheck(ApiCall::kDetectSkew)) return refused;
  return RunPreparation([&skew] {
    skew = PageSkewDetect();
    return 0;
  });
}

int PageRotateBy(int32_t angle) {
  if (const int refused = ApiStateCheck(ApiCall::kRotatePage)) return refused;
  if (angle < -kIpMaxRotation || angle > kIpMaxRotation) return Result(EngineError::kBadArgument);
  return RunPreparation([angle] {
    if (!PageRotate(angle)) return Result(EngineError::kPreprocessingFailed);
    // Only after a turn that succeeded, as a failed one returns before it.
    PrepPageReplaced();
    return 0;
  });
}

ResolutionKey CurrentResolutionContext() {
  return g_acquisition.contexts[static_cast<size_t>(g_acquisition.current_context)].key;
}

// Finds or makes a context for a key without taking the page's own from it. Unlike
// SelectResolutionContext it doesn't push out the one used longest ago: it takes the first slot
// whose alter_count is 0, and answers null if there is none.
MpdSlot* ResolutionContextRestore(const ResolutionKey& key) {
  const bool has_page = StateHasAny(EngineState::kAcquisitionSetUp | EngineState::kImageLoaded);
  auto& contexts = g_acquisition.contexts;
  auto context = std::ranges::find(contexts, key, &ResolutionContext::key);
  for (int i = 0; i < kMpdSlots && context == contexts.end(); ++i) {
    const bool is_of_page = has_page && i == g_acquisition.current_context;
    if (!is_of_page && MpdSlotAt(i).alter_count == 0) context = contexts.begin() + i;
  }
  if (context == contexts.end()) return nullptr;
  *context = {key, ++g_acquisition.context_uses};
  const int slot = static_cast<int>(context - contexts.begin());
  // With a page, its context stays the current one and the slot is only prepared. Without one, the
  // restored context becomes current.
  if (!has_page) {
    g_acquisition.current_context = slot;
    MpdSelectSlot(slot, key.x, key.y);
  }
  return &MpdPrepareSlot(slot, key.x, key.y);
}

void AcquisitionFree() {
  AcqReset();
}

void AcqImageBufferFree() {
  // The page record goes first, as its data may point into the buffer.
  AcqReset();
  VectorFree(g_acquisition.buffer);
}

}  // namespace dorvane
