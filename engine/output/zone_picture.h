// The picture of a zone as one stream of bytes, for writers that put it into their pages.
#ifndef DORVANE_ENGINE_OUTPUT_ZONE_PICTURE_H_
#define DORVANE_ENGINE_OUTPUT_ZONE_PICTURE_H_

#include <cstdint>

#include "engine/output/picture_info.h"
#include "engine/runtime/stream.h"

namespace dorvane {

// True when the page has an image that pictures can be cut from.
bool ZonePicturesAreAvailable();

class ZonePicture : public EngineStream {
 public:
  // Black and white, coded as a whole.
  ZonePicture(int zone, PictureCompression compression);

  // Null when there is none.
  const PictureInfo* Info() const { return info_; }

  uint32_t Read(void* buffer, int32_t item_size, int32_t item_count) override;

 private:
  const int zone_;
  const PictureInfo* info_ = nullptr;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_ZONE_PICTURE_H_
