/*
 * Hands out a zone's picture as encoded bytes, in as many reads as the caller's buffer needs. The
 * constructor sets the export up, and Read then passes on what is encoded, running the writer when
 * nothing is waiting.
 */
#include "engine/output/zone_picture.h"

#include "engine/output/picture_export.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

// A page without its pictures would pass for the whole one.
int UnlessOutOfMemory(int result) {
  if (result == Result(EngineError::kOutOfMemory)) throw EngineStop{EngineError::kOutOfMemory};
  return result;
}

}  // namespace

bool ZonePicturesAreAvailable() {
  return StateHasAny(EngineState::kImageLoaded) && ZonesRefreshAfterLoad() == 0;
}

// How many rows there will be is only known after a first set-up.
ZonePicture::ZonePicture(int zone, PictureCompression compression) : zone_(zone) {
  PictureCoding coding = {.compression = compression};
  // The first round learns the height, the second sets up again with strip_rows equal to it, so
  // that one strip holds the whole picture. If either round fails, info_ is null.
  for (int step = 0; step < 2; ++step) {
    const int result = UnlessOutOfMemory(PictureExportSetup(zone, coding));
    info_ = result == 0 ? PictureInfoOf(zone) : nullptr;
    if (info_ == nullptr) return;
    coding.strip_rows = info_->height;
  }
}

uint32_t ZonePicture::Read(void* buffer, int32_t item_size, int32_t item_count) {
  const int32_t room = item_size * item_count;
  MemStream stream({static_cast<uint8_t*>(buffer), static_cast<size_t>(room)});
  int size = PictureReadEncoded(zone_, room, stream);
  // Nothing was waiting, so the writer runs once and the read is tried again. If that gives
  // nothing either, 0 ends the stream.
  if (size <= 0 && UnlessOutOfMemory(ZonePictureWriter(zone_)) > 0) {
    size = PictureReadEncoded(zone_, room, stream);
  }
  return size <= 0 ? 0 : static_cast<uint32_t>(size / item_size);
}

}  // namespace dorvane
