/*
 * Makes images of 8 and 4 bits a pixel from bitmaps by way of the image library. The makers size a
 * buffer that includes the library's border, hold the bitmap in library order during the call and
 * let the library fill the buffer. Run-length maps stay as the library wrote them, ready for the
 * ratio comparison; grey pictures are turned to byte order before they leave.
 */
#include "engine/bitmap/bitmap_depth.h"

#include "engine/bitmap/image_library.h"
#include "ipcore/ip_run_maps.h"

namespace dorvane {
namespace {

using MakeMap = IpStatus (*)(IpContext*, IpSourceRows, int32_t, int32_t, IpRows);

RunLengthMap MapRuns(MakeMap make_map, const Bitmap& bitmap) {
  const auto words = static_cast<size_t>(IpRowWords(BorderedWidth(bitmap), 8));
  RunLengthMap map{bitmap.width(), bitmap.height(), static_cast<uint32_t>(4 * words),
                   EngineVector<uint32_t>(words * static_cast<size_t>(BorderedHeight(bitmap)))};
  // BorderedRows needs real rows to point into, so a bitmap without a buffer leaves before it.
  if (!bitmap) return map;
  PixelOrderScope order(bitmap, PixelOrder::kLibrary);
  IpResult(make_map(EngineIpContext(), BorderedRows(bitmap), BorderedWidth(bitmap),
                    BorderedHeight(bitmap), {map.buffer.data(), map.stride}));
  return map;
}

}  // namespace

RunLengthMap BitmapRowRunLengthMap(const Bitmap& bitmap) {
  return MapRuns(IpRowRunLengthMap, bitmap);
}

RunLengthMap BitmapColumnRunLengthMap(const Bitmap& bitmap) {
  return MapRuns(IpColumnRunLengthMap, bitmap);
}

void RunLengthMapCompareRatio(const RunLengthMap& a, const RunLengthMap& b, uint32_t term_a,
                              uint32_t term_b, Bitmap& destination) {
  // The library is told one size, the destination's, so maps of another size would be read at the
  // wrong places.
  assert(a.width == b.width && a.height == b.height);
  assert(a.width == destination.width() && a.height == destination.height());
  if (!destination) return;
  PixelOrderScope order(destination, PixelOrder::kLibrary);
  IpResult(IpCompareMapsRatio(EngineIpContext(), {a.buffer.data(), a.stride}, term_a,
                              {b.buffer.data(), b.stride}, term_b, BorderedWidth(destination),
                              BorderedHeight(destination), 8, BorderedRows(destination)));
}

GreyPicture BitmapReduceToDepth(const Bitmap& bitmap, int factor) {
  assert(factor > 0);
  // Whole words are reduced, not the exact width: 100 pixels fill 4 words, so factor 2 gives 128 /
  // 2 + 64 = 128 grey pixels, or 64 bytes a row.
  const int full_width = 32 * bitmap.words_per_row() / factor + 2 * kIpMargin;
  const int full_height = bitmap.height() / factor + 2 * kIpMargin;
  const auto words = static_cast<size_t>(IpRowWords(full_width, 4));
  GreyPicture picture{
      static_cast<int>(4 * words),
      EngineVector<uint32_t>(words * static_cast<size_t>(full_height), 0xFFFF'FFFF)};
  const auto reduce = factor == 2   ? IpReduceToGrey2
                      : factor == 4 ? IpReduceToGrey4
                      : factor == 8 ? IpReduceToGrey8
                                    : nullptr;
  if (reduce == nullptr || !bitmap) return picture;
  const IpRows rows{picture.buffer.data(), static_cast<uint32_t>(picture.stride)};
  PixelOrderScope order(bitmap, PixelOrder::kLibrary);
  IpResult(reduce(EngineIpContext(), rows, full_width, full_height, BorderedRows(bitmap)));
  // A GreyPicture does not record its order and Row hands out bytes, so the words are converted
  // here. The early return can do without, as white reads the same in both orders.
  IpConvertRows(EngineIpContext(), rows.first, rows.stride, full_height);
  return picture;
}

}  // namespace dorvane
