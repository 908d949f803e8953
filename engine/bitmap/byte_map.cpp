/*
 * Works on character images of one byte per pixel, where any byte but 0 is ink. InkBits packs up
 * to 64 pixels into a word, and cropping finds the bounds of the ink from such words. Cropping and
 * deslanting rewrite a map in its own memory: rows move towards the front while the old width
 * still tells where they lie, and the size changes after the last move. Deslanting measures every
 * row first, derives one shear from all of them, then shifts and thins the rows in a single pass.
 */
#include "engine/bitmap/byte_map.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "engine/bitmap/ink_grid.h"

namespace dorvane {
namespace {

constexpr int kSlantRows = 10;  // the slant is measured over this many rows

struct RowInk {
  int longest_run = 0;
  int first = -1;  // column, -1 without ink
};

RowInk MeasureRow(const uint8_t* row, int width) {
  RowInk ink;
  int run = 0;
  for (int x = 0; x < width; ++x) {
    run = row[x] != 0 ? run + 1 : 0;
    if (run == 1 && ink.first < 0) ink.first = x;
    ink.longest_run = std::max(ink.longest_run, run);
  }
  return ink;
}

struct Shear {
  int rows_per_column;
  int columns;  // in all
  int direction;
};

// Compares the first ink of rows ten apart; a jump of more than one column is no slant and is left
// out. A shift by one column shows in ten such pairs. With a column every 30 of 100 rows, 90 pairs
// are steady and the drift is 30, so 11 * 90 / 30 gives 33 rows per column, and 100 / 33 gives 3
// columns.
Shear MeasureShear(const EngineVector<RowInk>& rows, int width) {
  const int height = static_cast<int>(rows.size());
  int steady = 0;
  int drift = 0;
  for (int y = kSlantRows; y < height; ++y) {
    const int step = rows[y].first - rows[y - kSlantRows].first;
    if (std::abs(step) > 1) continue;
    ++steady;
    drift += step;
  }
  if (drift == 0) return {height, 0, 0};
  // The drift can't exceed the steady pairs, so this is at least 11 and the next line can't divide
  // by zero.
  const int rows_per_column = 11 * steady / std::abs(drift);
  const int columns = height / rows_per_column;
  if (16 * columns > width) return {height, 0, 0};
  return {rows_per_column, columns, drift < 0 ? -1 : 1};
}

using Pixels = uint8_t __attribute__((vector_size(16)));

uint64_t InkOf(Pixels pixels) {
  const auto is_ink = pixels != 0;
#ifdef __SSE2__
  using Mask = char __attribute__((vector_size(sizeof(Pixels))));
  return static_cast<uint16_t>(__builtin_ia32_pmovmskb128(reinterpret_cast<Mask>(is_ink)));
#else
  uint64_t bits = 0;
  for (size_t i = 0; i < sizeof(Pixels); ++i) bits |= uint64_t{is_ink[i] != 0} << i;
  return bits;
#endif
}

}  // namespace

uint64_t InkBits(std::span<const uint8_t> pixels) {
  const size_t size = pixels.size();
  uint64_t bits = 0;
  if (size >= sizeof(Pixels)) {
    const auto add = [&](size_t first) {
      Pixels some;
      std::memcpy(&some, &pixels[first], sizeof(some));
      bits |= InkOf(some) << first;
    };
    for (size_t next = 0; next + sizeof(Pixels) <= size; next += sizeof(Pixels)) add(next);
    // The last block ends flush with the pixels and may overlap the one before, which ORing makes
    // harmless: 20 pixels are read at 0 and at 4.
    add(size - sizeof(Pixels));
  } else if (size >= sizeof(uint64_t)) {
    using Halves = uint64_t __attribute__((vector_size(sizeof(Pixels))));
    for (const size_t first : {size_t{0}, size - sizeof(uint64_t)}) {
      uint64_t half;
      std::memcpy(&half, &pixels[first], sizeof(half));
      bits |= InkOf(reinterpret_cast<Pixels>(Halves{half})) << first;
    }
  } else {
    for (size_t i = 0; i < size; ++i) bits |= uint64_t{pixels[i] != 0} << i;
  }
  return bits;
}

void ByteMapPaste(const ByteMap& source, ByteMap& target, int x, int y) {
  // The bounds are columns of the source: at x = -1 a source of 2 columns gives its column 1 to
  // column 0 of the target. A source wholly outside leaves an empty range.
  const int left = std::max(0, -x);
  const int right = std::min(source.width, target.width - x);
  const int bottom = std::min(source.height, target.height - y);
  for (int row = std::max(0, -y); row < bottom; ++row) {
    const uint8_t* from = source.Row(row);
    uint8_t* to = target.Row(row + y);
    for (int column = left; column < right; ++column) {
      if (from[column] != 0) to[column + x] = from[column];
    }
  }
}

int64_t ByteMapInkCount(const ByteMap& map) {
  constexpr size_t kMostInByte = 240;  // pixels whose count the compiler may keep in single bytes
  int64_t count = 0;
  for (std::span<const uint8_t> left = map.pixels; !left.empty();) {
    const auto some = left.first(std::min(left.size(), kMostInByte));
    uint8_t ink = 0;
    for (const uint8_t pixel : some) ink += pixel != 0;
    count += ink;
    left = left.subspan(some.size());
  }
  return count;
}

bool ByteMapIsColumnWhite(const ByteMap& map, int x) {
  int y = 0;
  while (y < map.height && map.Row(y)[x] == 0) ++y;
  return y == map.height;
}

bool ByteMapHasWhiteColumn(const ByteMap& map) {
  int x = 0;
  while (x < map.width && !ByteMapIsColumnWhite(map, x)) ++x;
  return x < map.width;
}

bool ByteMapInkBox(ByteMap& map, int& top, int& left) {
  int first_row = map.height, last_row = -1, first_column = map.width, last_column = -1;
  for (int x = 0; x < map.width; x += static_cast<int>(kInkBits)) {
    const size_t columns = std::min(static_cast<size_t>(map.width - x), kInkBits);
    uint64_t all_rows = 0;
    for (int y = 0; y < map.height; ++y) {
      const uint64_t ink = InkBits({map.Row(y) + x, columns});
      if (ink == 0) continue;
      all_rows |= ink;
      first_row = std::min(first_row, y);
      last_row = std::max(last_row, y);
    }
    if (all_rows == 0) continue;
    first_column = std::min(first_column, x + std::countr_zero(all_rows));
    // The strips run from left to right, so the latest one with ink holds the last column.
    last_column = x + std::bit_width(all_rows) - 1;
  }
  if (last_row < 0) return false;

  const int width = last_column - first_column + 1;
  const int height = last_row - first_row + 1;
  for (int y = 0; y < height; ++y) {
    std::memmove(map.pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(width),
                 map.Row(first_row + y) + first_column, static_cast<size_t>(width));
  }
  map.width = width;
  map.height = height;
  map.pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
  top = first_row;
  left = first_column;
  return true;
}

void ByteMapDeslant(ByteMap& map) {
  EngineVector<RowInk> rows(static_cast<size_t>(map.height));
  for (int y = 0; y < map.height; ++y) rows[y] = MeasureRow(map.Row(y), map.width);

  const int long_run = map.width / 2 - map.width / 16;
  const auto is_long = [&](const RowInk& row) { return row.longest_run > long_run; };
  int long_rows = static_cast<int>(std::count_if(rows.begin(), rows.end(), is_long));
  if (3 * long_rows > map.height) long_rows = 0;
  // Long rows count towards the two fifths that stay, so the short ones are thinned more. With 20
  // long rows of 100 the share is 133, and about 60 of the 80 short rows go.
  const int short_share = (map.height - long_rows) * 100 / 60;

  const Shear shear = MeasureShear(rows, map.width);
  const int width = map.width - shear.columns;
  // A slant to the left starts at the far end, so the offset stays between 0 and shear.columns and
  // a row still holds `width` pixels from there.
  int offset = shear.direction < 0 ? shear.columns : 0;
  int rows_left = shear.rows_per_column;
  int balance = map.height;
  int kept = 0;
  for (int y = 0; y < map.height; ++y) {
    if (rows_left < 0) {
      rows_left = shear.rows_per_column;
      offset += shear.direction;
    }
    --rows_left;
    if (!is_long(rows[y])) {
      const bool stays = balance < short_share;
      if (!stays) balance -= short_share;
      balance += map.height;
      if (!stays) continue;
    }
    std::memmove(map.pixels.data() + static_cast<size_t>(kept) * static_cast<size_t>(width),
                 map.Row(y) + offset, static_cast<size_t>(width));
    ++kept;
  }
  map.width = width;
  map.height = kept;
  map.pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(kept));
}

bool ByteMapRescale(const ByteMap& source, ByteMap& target) {
  return InkGrid(source, target.width, target.height).Draw(target);
}

}  // namespace dorvane
