// The engine calls that bring a page image in.
//
//   D_ResetAcquisition({.x_resolution = 300, .y_resolution = 300, .rows = h, .width = w, ...});
//   while (D_LoadImage(stream) > 0) ...   // once, when all data is there
//
// Afterwards the page stands in CurrentPage(), with blank margin rows above and below, until
// EndPage.
#ifndef DORVANE_ENGINE_API_ACQUISITION_H_
#define DORVANE_ENGINE_API_ACQUISITION_H_

#include <cstdint>
#include <span>

#include "engine/api/row_input.h"
#include "engine/runtime/property.h"

namespace dorvane {

struct PageRecord;
struct PageSkew;
struct ThumbnailStyle;

struct AcquisitionRequest {
  int32_t mode = 1;  // 0: only checks
  AcqInputFormat format = AcqInputFormat::kRows;
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  int32_t x_offset = 0;  // both offsets must be 0
  int32_t y_offset = 0;
  int32_t rows = 0;  // these two from 1 to 31,999
  int32_t width = 0;
  int32_t stored = 1;  // bits a pixel; 0: the data is kept as it comes, and is no image
  int32_t source_stride = 0;
  int32_t rows_per_delivery = 0;  // 0: all
  int32_t export_first = 0;       // passed through to picture output
  int32_t export_last = 0;
  bool reverses_bits = false;
};

// 0 or an error: kBadArgument for an impossible image, which leaves the last one loaded,
// kAcquisitionDisabled in mode 0, kOutOfMemory.
int D_ResetAcquisition(const AcquisitionRequest& request);

// Loads rows as far as the stream goes. 0 when the image is complete, else the bytes that are
// still missing, or an error: kEmptyImage, kUndecodableImage, kCancelled, kImageAlreadyLoaded. A
// stream that has nothing to begin with ends the image: it is as high as what has arrived.
enum LoadFlag : uint32_t { kImageComplete = 1, kDeliveryComplete = 2 };
int D_LoadImage(EngineStream& stream, uint32_t* load_flags = nullptr);

// Prepares the loaded image as the options ask (engine/prep/preprocessing.h).
int D_Preprocess(uint32_t options);

// Gives an unfinished image up: at once, or with the next D_LoadImage when loading has begun.
int AbortAcquisition();

enum class AcquisitionInfo : int {
  kXResolution = 1,
  kYResolution = 2,
  kXOffset = 3,
  kYOffset = 4,
  kStored = 5,
  kWidth = 6,
  kRowsLoaded = 7,
  kBandsLoaded = 8,  // 1 when the image is complete
  kBytesMissing = 9,
  kStride = 10,
};

// Answers what it knows. kBadArgument when one of the ids is unknown.
int AcquisitionInfoGet(std::span<PropertyRequest> requests);

int PageImageGet(PageRecord& page);

// The other calls work on the loaded image. A small picture of it (engine/prep/page_thumbnail.h):
// the bytes written, or an error.
int PageThumbnailGet(const ThumbnailStyle& style, std::span<uint8_t> picture);

// Its skew now (engine/prep/page_skew.h), and its rotation by up to ten degrees. 0 or an error.
int PageSkewGet(PageSkew& skew);
int PageRotateBy(int32_t angle);

// --- Within the engine ---

// What is learnt from the pages of a document holds for one resolution. Four contexts are kept,
// each with its own part of what was learnt (template_store.h).
struct ResolutionKey {
  friend bool operator==(const ResolutionKey&, const ResolutionKey&) = default;

  int32_t mode = 0;  // a ResolutionMode; 0 for a context that no page has used
  int32_t x = 0;
  int32_t y = 0;
};
ResolutionKey CurrentResolutionContext();

// The context for what was learnt elsewhere: the one with this key, or one that has learnt nothing.
// It becomes the current one, unless a page is loaded. Null when all are taken.
struct MpdSlot;
MpdSlot* ResolutionContextRestore(const ResolutionKey& key);

void AcquisitionFree();     // the page is gone, its memory stays for the next one
void AcqImageBufferFree();  // the memory as well

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_ACQUISITION_H_
