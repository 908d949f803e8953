#include "engine/words/page/letter_shade.h"

#include <algorithm>
#include <numeric>

#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

// What lies between two cells counts for both.
struct ShadePlace {
  ShadePlace(int at, int length, float cell_size, int cells) {
    const float place =
        (static_cast<float>(2 * at + 1 - length) / cell_size + static_cast<float>(cells - 1)) / 2;
    cell = std::clamp(static_cast<int>(place), 0, cells - 2);
    of_next = std::clamp(place - static_cast<float>(cell), 0.0f, 1.0f);
  }

  int cell;
  float of_next;
};

}  // namespace

LetterShade::LetterShade(const ByteMap& glyph, float cell_size) {
  constexpr float kSolid = 100;
  const float pixel = kSolid / (cell_size * cell_size);
  EngineVector<ShadePlace> columns;
  columns.reserve(static_cast<size_t>(glyph.width));
  for (int x = 0; x < glyph.width; ++x) columns.emplace_back(x, glyph.width, cell_size, kColumns);
  std::array<float, kColumns * kRows> ink{};
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const pixels = glyph.Row(y);
    std::array<float, kColumns> of_row{};
    for (size_t x = 0; x < columns.size(); ++x) {
      if (pixels[x] == 0) continue;
      const ShadePlace& column = columns[x];
      float* const at = &of_row[static_cast<size_t>(column.cell)];
      at[0] += 1 - column.of_next;
      at[1] += column.of_next;
    }
    const ShadePlace row(y, glyph.height, cell_size, kRows);
    float *const upper = &ink[static_cast<size_t>(row.cell * kColumns)], *const lower =
                                                                             upper + kColumns;
    const float below = pixel * row.of_next, above = pixel - below;
    for (size_t i = 0; i < of_row.size(); ++i) {
      upper[i] += of_row[i] * above;
      lower[i] += of_row[i] * below;
    }
  }
  for (size_t i = 0; i < cells.size(); ++i) {
    cells[i] = static_cast<uint8_t>(static_cast<int32_t>(std::min(ink[i], 255.0f)));
  }
  weight = std::inner_product(cells.begin(), cells.end(), cells.begin(), 0);
}

}  // namespace dorvane
