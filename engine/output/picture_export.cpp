/*
 * Turns the pixels inside a zone's shape into a coded picture, one strip at a time. The set-up
 * attaches a record to the zone with the picture's measures and its shape; each call of the writer
 * takes the next rows from the page, codes them into the record and moves on; reading hands the
 * coded bytes to a stream in pieces. A strip has to be read before the next one is coded, because
 * both use the same buffer. The page image must stay loaded until the last strip, as its pixels
 * are fetched only then.
 */
#include "engine/output/picture_export.h"

#include <algorithm>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_depth.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/output/picture_coders.h"
#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kGreyDepth = 4;

// Picks `count` pixels or rows out of a number of them, the first and the last included.
struct Resampling {
  // Spreads the positions evenly and rounds down. Four pixels enlarged to eight take i * 3 / 7,
  // which is 0 0 0 1 1 2 2 3.
  int32_t Source(int32_t i) const {
    // Being 64 bits wide, this also keeps the product below from overflowing. It is 1 for a single
    // source pixel, and the outer minimum then brings the index back to 0.
    const int64_t last = std::max(source_count - 1, 1);
    return std::min(static_cast<int32_t>(i * last / std::max(count - 1, 1)), source_count - 1);
  }
  bool IsNeeded() const { return count != source_count; }

  int32_t source_count = 0;
  int32_t count = 0;
};

// The set-up fixes the measures and the shape; next_row, coded and read change from strip to
// strip. The record holds a shape of its own, but no pixels.
struct PictureRecord {
  PictureInfo info;
  Rect box;
  OutlineShape shape;
  Resampling columns, rows;
  int32_t grey_factor = 0;  // 0: the picture is black and white
  int32_t next_row = 0;     // of the picture

  EngineVector<uint8_t> coded;  // the strip, and how far it has been read
  size_t read = 0;
};

constinit Pool<PictureRecord> g_pictures{"picture", kPageLifetime, 4};
constexpr ZoneAttachment<PictureRecord> kZonePicture(ZoneProperty::kPictureRecord);

// Given to kZonePicture as its release function, so that a record returns to the pool it was taken
// from.
void PictureRecordRelease(PictureRecord* picture) {
  g_pictures.Free(picture);
}

// ---- Set-up ----

// A picture may be finer or coarser than is useful only if the page is.
int32_t OutputResolution(int32_t wanted, int32_t of_page) {
  // On a page of 300, a wish for 30 becomes 50 and one for 800 becomes 600. On a page of 1200 the
  // 800 stands, since the page is finer still.
  constexpr int32_t kLowest = 50, kHighest = 600;
  if (wanted == -1) return of_page;
  if (wanted < kLowest && wanted < of_page) return kLowest;
  if (wanted > kHighest && wanted > of_page) return kHighest;
  return wanted;
}

// 0 for a picture that would be too large.
int32_t OutputSize(int32_t size, int32_t scale, int32_t resolution, int32_t of_page) {
  constexpr int64_t kLargest = INT16_MAX;
  // The scale is in per cent and fractions are cut off: 100 pixels at 50 instead of 300 give 16.
  // Three pixels at 20 per cent would give 0 and are raised to 1, which keeps 0 free for a size
  // above the limit.
  const int64_t scaled = int64_t{size} * scale * resolution / (int64_t{of_page} * 100);
  return scaled > kLargest ? 0 : static_cast<int32_t>(std::max<int64_t>(scaled, 1));
}

// Grey pictures are the page reduced by one of these, and their rows have only one coder.
bool SetUpGrey(PictureRecord& picture, int32_t scale) {
  const PageRecord& page = CurrentPage();
  const PictureInfo& info = picture.info;
  // Both directions have to agree on one factor. A page of 300 by 300 allows 150 by 150, but not
  // 150 by 75.
  for (const int factor : {2, 4, 8}) {
    if (page.x_resolution == factor * info.x_resolution &&
        page.y_resolution == factor * info.y_resolution) {
      picture.grey_factor = factor;
    }
  }
  return picture.grey_factor != 0 && scale == 100 &&
         info.compression == PictureCompression::kPackBits;
}

// False for a picture that can't be written.
bool PictureEncoderSetup(int zone, PictureRecord& picture) {
  constexpr int32_t kSmallestScale = 20, kLargestScale = 500;
  const PageRecord& page = CurrentPage();
  const int32_t scale =
      std::clamp(ZoneGetInt(zone, ZoneProperty::kPictureScale), kSmallestScale, kLargestScale);
  PictureInfo& info = picture.info;
  info.x_resolution =
      OutputResolution(ZoneGetInt(zone, ZoneProperty::kPictureXResolution), page.x_resolution);
  info.y_resolution =
      OutputResolution(ZoneGetInt(zone, ZoneProperty::kPictureYResolution), page.y_resolution);
  info.width = OutputSize(picture.box.Width(), scale, info.x_resolution, page.x_resolution);
  info.height = OutputSize(picture.box.Height(), scale, info.y_resolution, page.y_resolution);
  // OutputSize has found one of the sides too long.
  if (info.width == 0 || info.height == 0) return false;
  info.bytes_per_row = (info.width + 7) / 8;
  // SetUpGrey compares the resolutions stored above, so it can't be asked any earlier.
  if (info.depth != 1 && (info.depth != kGreyDepth || !SetUpGrey(picture, scale))) return false;

  picture.columns = {picture.box.Width(), info.width};
  picture.rows = {picture.box.Height(), info.height};
  // A strip has to hold all rows that become of one.
  const int32_t enlargement = std::max(info.height - 1, 1) / std::max(picture.box.Height() - 1, 1);
  // Three rows enlarged to six give (6 - 1) / (3 - 1) = 2, so a zone that asks for strips of one
  // row gets strips of two.
  if (picture.rows.IsNeeded()) info.strip_rows = std::max(info.strip_rows, enlargement);
  return true;
}

bool IsRaw(PictureCompression compression) {
  return !IsFaxCompression(compression) && compression != PictureCompression::kPackBits;
}

int SetUp(int zone, const PictureCoding& coding) {
  constexpr int32_t kDefaultStripRows = 64;
  const PageRecord& page = CurrentPage();
  if (ZoneCheck(zone) != zone) return Result(EngineError::kZoneNotReadable);
  if (!StateHasAny(EngineState::kImageLoaded) || zone > kLastHostZone) {
    return Result(EngineError::kZoneShapeNotReadable);
  }
  // The rows below are copied as single bits, which only a page of one bit a pixel has.
  if (page.pixel_depth != 1) return Result(EngineError::kPictureCodingUnsupported);
  RunShape built;
  const ZoneShape shape = ZoneGetRunShape(zone, built);
  const Rect box = ZoneGetBox(zone);
  if (shape.shape == nullptr || box.IsEmpty()) {
    return Result(EngineError::kZoneShapeNotReadable);
  }

  PictureRecord* const picture = g_pictures.New();
  kZonePicture.ReleaseWith<PictureRecordRelease>();
  // Until the zone has accepted the record nobody else would free it, hence the Free on failure.
  // From here on a failure leaves it with the zone, and PictureExportSetup takes it away.
  if (const int error = kZonePicture.Set(zone, picture); error < 0) {
    g_pictures.Free(picture);
    return error;
  }
  // The shape may have been made in the local `built`, which can be moved from. Any other belongs
  // to someone else and is copied.
  picture->shape = {shape.shape == &built ? std::move(built) : *shape.shape, shape.row_shift};
  picture->box = box;
  // Sizes and resolutions are still missing here; PictureEncoderSetup works them out from the box.
  // A strip height of 0 or less means the default.
  picture->info = {.strip_rows = coding.strip_rows > 0 ? coding.strip_rows : kDefaultStripRows,
                   .depth = coding.depth,
                   .export_first = page.export_first,
                   .export_last = page.export_last,
                   .is_filled = coding.depth == kGreyDepth,
                   .is_raw = IsRaw(coding.compression),
                   .compression = coding.compression,
                   .top = box.top,
                   .bottom = box.bottom,
                   .left = box.left,
                   .right = box.right};
  return PictureEncoderSetup(zone, *picture) ? 0 : Result(EngineError::kPictureCodingUnsupported);
}

// ---- Rows ----

// Adds the pixels of the shape to a white row. Zones may reach beyond the page.
void PictureRowFill(const PictureRecord& picture, int32_t y, uint8_t* row) {
  const PageRecord& page = CurrentPage();
  const Rect& box = picture.box;
  // The caller counts rows from the top of the box, the page from its own top.
  y += box.top;
  if (y < 0 || y >= page.height) return;
  // With a row shift of 1, page rows 6 and 7 both use row 3 of the shape.
  for (const ShapeRun& run : picture.shape.shape.Row(y >> picture.shape.row_shift)) {
    const int32_t first = std::max({run.first, box.left, 0});
    const int32_t last = std::min({run.last, box.right, page.width - 1});
    // Columns in the output count from the left edge of the box: if that is -5, page column 0 goes
    // to bit 5. A run wholly outside the box or the page arrives here with `first` behind `last`.
    BitSpanAdd(page.Row(y), first, last, row, first - box.left);
  }
}

void PixelsScaleRow(const Resampling& columns, const uint8_t* source, uint8_t* row) {
  for (int32_t x = 0; x < columns.count; ++x) {
    // Only black pixels are written, so the row has to come in white. The leftmost pixel is the
    // highest bit: x = 10 sets 0x20 in byte 1.
    if (BitRowTest(source, columns.Source(x))) row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
  }
}

// The rows of the next strip, tightly packed.
EngineVector<uint8_t> PictureBandFill(const PictureRecord& picture, int32_t row_count) {
  const auto row_bytes = static_cast<size_t>(picture.info.bytes_per_row);
  EngineVector<uint8_t> band(row_bytes * static_cast<size_t>(row_count));
  EngineVector<uint8_t> source;
  uint8_t* row = band.data();
  for (int32_t i = 0; i < row_count; ++i, row += row_bytes) {
    const int32_t y = picture.rows.Source(picture.next_row + i);
    // An enlarged picture repeats rows, and a repeated one is copied from the row above. The first
    // row of a strip is always built, since the strip before it is gone.
    if (i > 0 && y == picture.rows.Source(picture.next_row + i - 1)) {
      std::copy_n(row - row_bytes, row_bytes, row);
    } else if (picture.columns.IsNeeded()) {
      // PictureRowFill only adds black, so what the last row left behind has to be cleared.
      source.assign(static_cast<size_t>(picture.columns.source_count + 7) / 8, 0);
      PictureRowFill(picture, y, source.data());
      PixelsScaleRow(picture.columns, source.data(), row);
    } else {
      PictureRowFill(picture, y, row);
    }
  }
  return band;
}

void WriteGreyStrip(PictureRecord& picture, int32_t row_count) {
  const int factor = picture.grey_factor;
  // One row of the picture stands for `factor` rows of the box.
  const int32_t first_row = picture.next_row * factor;
  // At least one whole pixel, also of a zone that is smaller.
  Bitmap band(std::max(picture.box.Width(), factor), row_count * factor);
  // Only a zone lower than the factor falls short here: with 3 rows and a factor of 4, the fourth
  // row of the band stays white.
  const int32_t source_rows = std::min(row_count * factor, picture.box.Height() - first_row);
  for (int32_t y = 0; y < source_rows; ++y) PictureRowFill(picture, first_row + y, band.Row(y));
  const GreyPicture grey = BitmapReduceToDepth(band, factor);
  // Two pixels share a byte, and an odd one gets a byte to itself: 5 pixels make (20 + 7) / 8 = 3.
  const auto row_bytes = static_cast<size_t>(picture.info.width * kGreyDepth + 7) / 8;
  for (int32_t y = 0; y < row_count; ++y) PackBitsRow({grey.Row(y), row_bytes}, picture.coded);
}

void WriteStrip(PictureRecord& picture, int32_t row_count) {
  const PictureInfo& info = picture.info;
  const EngineVector<uint8_t> band = PictureBandFill(picture, row_count);
  const PackedRows strip{band.data(), info.width, row_count};
  if (IsFaxCompression(info.compression)) {
    FaxStripEncode(strip, info.compression, picture.coded);
  } else if (info.compression == PictureCompression::kPackBits) {
    for (int32_t y = 0; y < row_count; ++y) {
      PackBitsRow({strip.Row(y), static_cast<size_t>(strip.RowBytes())}, picture.coded);
    }
  } else {
    // Neither coder applies, so the packed rows themselves are the strip.
    picture.coded = band;
  }
}

}  // namespace

PictureCoding PictureCodingOf(int zone) {
  return {
      static_cast<PictureCompression>(ZoneGetInt(zone, ZoneProperty::kPictureCompression)),
      ZoneGetInt(zone, ZoneProperty::kPictureDepth),
      ZoneGetInt(zone, ZoneProperty::kPictureStripRows),
  };
}

int PictureExportSetup(int zone, const PictureCoding& coding) {
  const int result = CallResult([&] { return SetUp(zone, coding); });
  // SetUp attaches the record before its last checks, and a half-made one would pass for a
  // picture. This also removes what an earlier set-up has left, so after a failure the zone has no
  // picture.
  if (result < 0 && ZoneCheck(zone) == zone) kZonePicture.Set(zone, nullptr);
  return result;
}

int PictureExportSetup(int zone) {
  return PictureExportSetup(zone, PictureCodingOf(zone));
}

int PictureZoneInfo(int zone, PictureInfo& info) {
  if (const int refused = ApiStateCheck(ApiCall::kPictureZoneInfo)) return refused;
  if (zone < 1 || ZoneGetClass(zone) != ZoneClass::kPicture) {
    return Result(EngineError::kNoSuchZone);
  }
  const PictureInfo* const known = PictureInfoOf(zone);
  if (known == nullptr) return Result(EngineError::kNoPictureRecord);
  // Written only on success; with any error the caller's structure stays as it was.
  info = *known;
  return 0;
}

const PictureInfo* PictureInfoOf(int zone) {
  const PictureRecord* const picture = kZonePicture.Get(zone);
  // Points into the zone's record, so it must not be used after the next set-up.
  return picture != nullptr ? &picture->info : nullptr;
}

int ZonePictureWriter(int zone) {
  PictureRecord* const picture = kZonePicture.Get(zone);
  if (picture == nullptr) return Result(EngineError::kNoPictureRecord);
  // Bytes of the last strip that haven't been read are lost here, also when no further strip
  // follows.
  picture->coded.clear();
  picture->read = 0;
  // The last strip takes what is left: 135 rows in strips of 64 make 64, 64 and 7.
  const int32_t row_count =
      std::min(picture->info.strip_rows, picture->info.height - picture->next_row);
  if (row_count <= 0 || !StateHasAny(EngineState::kImageLoaded)) {
    return Result(EngineError::kNothingToOutput);
  }
  const int result = CallResult([&] {
    picture->grey_factor != 0 ? WriteGreyStrip(*picture, row_count)
                              : WriteStrip(*picture, row_count);
    return static_cast<int>(picture->coded.size());
  });
  // The position moves only when a strip has come out, so after a failure the next call starts at
  // the same row.
  if (result > 0) picture->next_row += row_count;
  return result;
}

int PictureReadEncoded(int zone, int32_t max_bytes, EngineStream& stream) {
  PictureRecord* const picture = kZonePicture.Get(zone);
  if (picture == nullptr) return Result(EngineError::kNoPictureRecord);
  const auto unread = static_cast<int32_t>(picture->coded.size() - picture->read);
  const int32_t count = std::min(unread, max_bytes);
  // A limit of 0 or less ends here too, even with bytes left to read.
  if (count <= 0) return Result(EngineError::kNothingToOutput);
  const auto taken =
      static_cast<int32_t>(stream.Write(picture->coded.data() + picture->read, 1, count));
  // Counted before a short transfer is reported, so that the next call goes on right behind the
  // last byte the stream took.
  picture->read += static_cast<size_t>(taken);
  return taken < count ? Result(EngineError::kShortTransfer) : taken;
}

}  // namespace dorvane
