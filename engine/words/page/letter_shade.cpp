#include "engine/words/page/letter_shade.h"

#include <algorithm>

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
  for (int x = 0; x < glyph.width; ++x) columns.emplace_back(x, glyph.width, cell_size, kColumns);
  std::array<float, kColumns * kRows> ink{};
  for (int y = 0; y < glyph.height; ++y) {
    const ShadePlace row(y, glyph.height, cell_size, kRows);
    float* upper = ink.data() + row.cell * kColumns;
    for (int x = 0; x < glyph.width; ++x) {
      if (glyph.Row(y)[x] == 0) continue;
      const ShadePlace& column = columns[static_cast<size_t>(x)];
      float* at = upper + column.cell;
      const float right = pixel * column.of_next, left = pixel - right;
      at[0] += left * (1 - row.of_next);
      at[1] += right * (1 - row.of_next);
      at[kColumns] += left * row.of_next;
      at[kColumns + 1] += right * row.of_next;
    }
  }
  for (size_t i = 0; i < cells.size(); ++i) {
    cells[i] = static_cast<uint8_t>(std::min(ink[i], 255.0f));
    weight += cells[i] * cells[i];
  }
}

}  // namespace dorvane
