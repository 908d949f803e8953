/*
 * Combines bitmaps 32 pixels at a time. Both ways in, RasterOp for whole buffers and CombineImages
 * for the images alone, bring the source into the destination's pixel order and limit the work to
 * what both have, then leave the words to RasterOpWords. WithOperation picks the code once per
 * call, outside the loop.
 */
#include "engine/bitmap/raster_op.h"

#include <algorithm>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// Hands the code's function of a destination and a source word to `use`, so that each loop over
// words is compiled once for every code.
template <typename Use>
void WithOperation(RasterOpCode code, Use use) {
  using Word = uint32_t;
  // A value outside the enumeration calls nothing, and the destination stays as it is.
  switch (code) {
    case RasterOpCode::kCopy:
      return use([](Word, Word s) { return s; });
    case RasterOpCode::kOr:
      return use([](Word d, Word s) { return d | s; });
    case RasterOpCode::kAnd:
      return use([](Word d, Word s) { return d & s; });
    case RasterOpCode::kNotCopy:
      return use([](Word, Word s) { return ~s; });
    case RasterOpCode::kOrNot:
      return use([](Word d, Word s) { return d | ~s; });
    case RasterOpCode::kAndNot:
      return use([](Word d, Word s) { return d & ~s; });
    case RasterOpCode::kXor:
      return use([](Word d, Word s) { return d ^ s; });
  }
}

void CombineImages(const Bitmap& source, Bitmap& destination, RasterOpCode code) {
  PixelOrderScope order(source, destination.order());
  const int words = std::min(source.words_per_row(), destination.words_per_row());
  for (int y = 0; y < std::min(source.height(), destination.height()); ++y) {
    RasterOpWords(source.Words(y), destination.Words(y), words, code);
  }
}

}  // namespace

void RasterOp(const Bitmap& source, Bitmap& destination, RasterOpCode code) {
  PixelOrderScope order(source, destination.order());
  const int stride = std::min(source.stride(), destination.stride());
  const int row_count = std::min(source.rows(), destination.rows());
  // Equal strides make the common rows one unbroken run of words, so a single call does.
  if (source.stride() == destination.stride()) {
    if (stride > 0) {
      RasterOpWords(source.BufferWords(0), destination.BufferWords(0), stride / 4 * row_count,
                    code);
    }
  } else {
    for (int y = 0; y < row_count; ++y) {
      RasterOpWords(source.BufferWords(y), destination.BufferWords(y), stride / 4, code);
    }
  }
  // Blank combined with blank gives ink under ~S and D | ~S, so the margins are wiped afterwards.
  if (code == RasterOpCode::kNotCopy || code == RasterOpCode::kOrNot ||
      code == RasterOpCode::kXor) {
    BitmapFillMargins(destination, false);
  }
}

// Each word depends on its own index alone, which is why source and destination may be the same
// buffer.
IP_WIDE_LOOPS
void RasterOpWords(const uint32_t* source, uint32_t* destination, int word_count,
                   RasterOpCode code) {
  WithOperation(code, [&](auto operation) {
    for (int i = 0; i < word_count; ++i) destination[i] = operation(destination[i], source[i]);
  });
}

void BitmapCopyWords(const Bitmap& source, Bitmap& destination) {
  CombineImages(source, destination, RasterOpCode::kCopy);
}

// D & ~S: 1100 without 1010 leaves 0100.
void BitmapMaskSubtract(const Bitmap& source, Bitmap& target) {
  CombineImages(source, target, RasterOpCode::kAndNot);
}

}  // namespace dorvane
