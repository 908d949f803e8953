// The pixels of a zone as a coded picture, strip by strip.
//
//   if (PictureExportSetup(zone) == 0) {
//     PictureInfo info;
//     PictureZoneInfo(zone, info);
//     for (int size; (size = ZonePictureWriter(zone)) > 0;) PictureReadEncoded(zone, size, stream);
//   }
//
// A picture shows what lies inside the zone's shape, and white elsewhere. Its set-up stays with the
// zone until the next one.
#ifndef DORVANE_ENGINE_OUTPUT_PICTURE_EXPORT_H_
#define DORVANE_ENGINE_OUTPUT_PICTURE_EXPORT_H_

#include <cstdint>

#include "engine/output/picture_info.h"

namespace dorvane {

class EngineStream;

struct PictureCoding {
  PictureCompression compression = PictureCompression::kModifiedHuffman;
  int32_t depth = 1;
  int32_t strip_rows = 64;
};

// What the zone's properties ask for.
PictureCoding PictureCodingOf(int zone);

// 0 or an error: kZoneNotReadable without such a zone, kZoneShapeNotReadable without a shape (or a
// page image), kPictureCodingUnsupported for a picture that is too large or has no such coding. A
// polygon has no shape before its page is zoned or recognised. The scale and the resolutions are
// always the zone's own properties.
int PictureExportSetup(int zone, const PictureCoding& coding);
int PictureExportSetup(int zone);  // coded as the zone's properties say

// 0, kNoSuchZone for what is no picture zone, or kNoPictureRecord before the set-up.
int PictureZoneInfo(int zone, PictureInfo& info);

// Null before the set-up. Serves zones of any class.
const PictureInfo* PictureInfoOf(int zone);

// Codes the next strip in place of the last one. Returns its size in bytes, or an error:
// kNothingToOutput behind the last strip, kNoPictureRecord, kOutOfMemory.
int ZonePictureWriter(int zone);

// Hands over at most so many bytes of the strip and returns their number. kShortTransfer when the
// stream takes less than that; the others can still be read. kNothingToOutput when none are left.
int PictureReadEncoded(int zone, int32_t max_bytes, EngineStream& stream);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PICTURE_EXPORT_H_
