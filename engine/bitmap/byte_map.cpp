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
  const int rows_per_column = 11 * steady / std::abs(drift);
  const int columns = height / rows_per_column;
  if (16 * columns > width) return {height, 0, 0};
  return {rows_per_column, columns, drift < 0 ? -1 : 1};
}

}  // namespace

uint64_t InkBits(std::span<const uint8_t> pixels) {
  uint64_t bits = 0;
  const auto add_eight = [&](size_t first) {
    uint64_t eight;
    std::memcpy(&eight, &pixels[first], sizeof(eight));
    if constexpr (std::endian::native == std::endian::big) eight = __builtin_bswap64(eight);
    constexpr uint64_t kLow = 0x7f7f'7f7f'7f7f'7f7f;
    const uint64_t ink = (((eight & kLow) + kLow) | eight) >> 7 & 0x0101'0101'0101'0101;
    bits |= (ink * 0x0102'0408'1020'4080) >> 56 << first;
  };
  size_t next = 0;
  for (; next + 8 <= pixels.size(); next += 8) add_eight(next);
  if (pixels.size() >= 8) {
    add_eight(pixels.size() - 8);
  } else {
    for (; next < pixels.size(); ++next) bits |= uint64_t{pixels[next] != 0} << next;
  }
  return bits;
}

void ByteMapPaste(const ByteMap& source, ByteMap& target, int x, int y) {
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
  const auto is_white = [&map](int y) {
    return std::all_of(map.Row(y), map.Row(y) + map.width,
                       [](uint8_t pixel) { return pixel == 0; });
  };
  int first_row = 0, last_row = map.height - 1;
  while (first_row <= last_row && is_white(first_row)) ++first_row;
  if (first_row > last_row) return false;
  while (is_white(last_row)) --last_row;
  // A row matters only where it reaches further than those above it.
  int first_column = map.width - 1, last_column = 0;
  for (int y = first_row; y <= last_row; ++y) {
    const uint8_t* const row = map.Row(y);
    int left_end = 0, right_end = map.width - 1;
    while (left_end < first_column && row[left_end] == 0) ++left_end;
    while (right_end > last_column && row[right_end] == 0) --right_end;
    first_column = left_end;
    last_column = right_end;
  }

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
  const int short_share = (map.height - long_rows) * 100 / 60;

  const Shear shear = MeasureShear(rows, map.width);
  const int width = map.width - shear.columns;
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
