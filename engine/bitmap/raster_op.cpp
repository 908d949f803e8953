#include "engine/bitmap/raster_op.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

// Hands the code's function of a destination and a source word to `use`, so that each loop over
// words is compiled once for every code.
template <typename Use>
void WithOperation(RasterOpCode code, Use use) {
  using Word = uint32_t;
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

// Combines a row that moves dx pixels to the right; white pixels move in.
template <typename Operation>
void CombineShifted(const uint32_t* source, uint32_t* destination, int word_count, int dx,
                    Operation operation) {
  const auto combine = [&](int i, uint32_t word) {
    destination[i] = operation(destination[i], word);
  };
  if (dx > 0) {
    combine(0, source[0] >> dx);
    for (int i = 1; i < word_count; ++i) {
      combine(i, source[i] >> dx | source[i - 1] << (32 - dx));
    }
  } else {
    const int last = word_count - 1;
    for (int i = 0; i < last; ++i) combine(i, source[i] << -dx | source[i + 1] >> (32 + dx));
    combine(last, source[last] << -dx);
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
  RasterOpShifted(source, destination, 0, 0, 8 * std::min(source.stride(), destination.stride()),
                  std::min(source.rows(), destination.rows()), code);
  if (code == RasterOpCode::kNotCopy || code == RasterOpCode::kOrNot ||
      code == RasterOpCode::kXor) {
    BitmapFillMargins(destination, false);
  }
}

void RasterOpShifted(const Bitmap& source, Bitmap& destination, int dx, int dy, int row_width,
                     int row_count, RasterOpCode code) {
  if (std::abs(dx) > 31 || std::abs(dy) > row_count) return;
  const int words = (row_width + 31) / 32;
  if (words == 0) return;
  assert(4 * words <= std::min(source.stride(), destination.stride()));
  assert(row_count <= std::min(source.rows(), destination.rows()));

  const PixelOrder order = dx == 0 ? destination.order() : PixelOrder::kLibrary;
  PixelOrderScope source_order(source, order);
  PixelOrderScope destination_order(destination, order);
  if (dx == 0 && dy == 0 && 4 * words == source.stride() && 4 * words == destination.stride()) {
    RasterOpWords(source.BufferWords(0), destination.BufferWords(0), words * row_count, code);
    return;
  }
  WithOperation(code, [&](auto operation) {
    for (int y = 0; y < row_count; ++y) {
      uint32_t* const row = destination.BufferWords(y);
      if (y < dy || y - dy >= row_count) {
        for (int i = 0; i < words; ++i) row[i] = operation(row[i], 0);
      } else if (dx == 0) {
        const uint32_t* const from = source.BufferWords(y - dy);
        for (int i = 0; i < words; ++i) row[i] = operation(row[i], from[i]);
      } else {
        CombineShifted(source.BufferWords(y - dy), row, words, dx, operation);
      }
    }
  });
}

void RasterOpWords(const uint32_t* source, uint32_t* destination, int word_count,
                   RasterOpCode code) {
  WithOperation(code, [&](auto operation) {
    for (int i = 0; i < word_count; ++i) destination[i] = operation(destination[i], source[i]);
  });
}

void BitmapCopyWords(const Bitmap& source, Bitmap& destination) {
  CombineImages(source, destination, RasterOpCode::kCopy);
}

void BitmapMaskSubtract(const Bitmap& source, Bitmap& target) {
  CombineImages(source, target, RasterOpCode::kAndNot);
}

}  // namespace dorvane
