#include "engine/bitmap/byte_map.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>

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

// Which share of a target pixel must be ink, in thousandths, by the ink percentage of the source.
int InkThreshold(int percent, bool tall) {
  const int k = percent;
  if (tall) {
    if (k <= 25) return k + 5;
    if (k <= 50) return 19 * k - 450;
    if (k <= 70) return 5 * k + 250;
    if (k <= 90) return 10 * k - 100;
    return 19 * k - 910;
  }
  if (k < 40) return (9 * k + 50) / 2;
  if (k < 60) return 9 * k;
  if (k <= 70) return 9 * k + 50;
  return 550 + 4 * k;
}

// Calls use(i, weight) for the source cells under one target cell. With both axes measured in
// units of 1 / (source cells x target cells), a source cell is as long as there are target cells.
template <typename Use>
void ForCellsUnder(int target_cell, int source_cells, int target_cells, Use use) {
  const int64_t begin = int64_t{target_cell} * source_cells;
  const int64_t end = begin + source_cells;
  for (int64_t i = begin / target_cells; i * target_cells < end; ++i) {
    const int64_t overlap =
        std::min(end, (i + 1) * target_cells) - std::max(begin, i * target_cells);
    use(static_cast<int>(i), overlap);
  }
}

}  // namespace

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
  const auto is_ink = [](uint8_t pixel) { return pixel != 0; };
  int first_row = map.height, last_row = -1, first_column = map.width, last_column = -1;
  for (int y = 0; y < map.height; ++y) {
    const uint8_t* row = map.Row(y);
    const uint8_t* first = std::find_if(row, row + map.width, is_ink);
    if (first == row + map.width) continue;
    first_row = std::min(first_row, y);
    last_row = y;
    first_column = std::min(first_column, static_cast<int>(first - row));
    int x = map.width - 1;
    while (row[x] == 0) --x;
    last_column = std::max(last_column, x);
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
  const int64_t area = int64_t{source.width} * source.height;
  const int64_t ink = ByteMapInkCount(source);
  if (ink == 0) return false;

  const int percent = static_cast<int>(std::min<int64_t>((area / 2 + 100 * ink) / area, 99));
  const int64_t threshold = (InkThreshold(percent, source.height >= 50) * area + 500) / 1000;

  // Where each target column ends: in a source column, and after so many target-widths of it.
  struct Edge {
    int32_t column;
    uint32_t part;
  };
  EngineVector<Edge> edges;
  edges.reserve(static_cast<size_t>(target.width));
  for (int x = 1; x <= target.width; ++x) {
    const int64_t edge = int64_t{x} * source.width;
    edges.push_back(
        {static_cast<int32_t>(edge / target.width), static_cast<uint32_t>(edge % target.width)});
  }

  // The weighted ink of each source column under the current target row, at most the source's
  // height; the last edge needs one more.
  EngineVector<uint16_t> column_ink(static_cast<size_t>(source.width) + 1);
  for (int y = 0; y < target.height; ++y) {
    std::fill(column_ink.begin(), column_ink.end(), 0);
    ForCellsUnder(y, source.height, target.height, [&](int source_y, int64_t weight) {
      const uint8_t* row = source.Row(source_y);
      const auto row_weight = static_cast<uint16_t>(weight);
      uint16_t* const ink_below = column_ink.data();
      for (int x = 0; x < source.width; ++x) ink_below[x] += row[x] != 0 ? row_weight : 0;
    });
    uint8_t* target_row = target.Row(y);
    int64_t whole_columns = 0, before = 0;
    int32_t column = 0;
    for (const Edge& edge : edges) {
      while (column < edge.column) whole_columns += column_ink[column++];
      const int64_t up_to_edge =
          target.width * whole_columns + int64_t{edge.part} * column_ink[column];
      *target_row++ = up_to_edge - before >= threshold;
      before = up_to_edge;
    }
  }
  return true;
}

}  // namespace dorvane
