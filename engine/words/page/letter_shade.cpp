#include "engine/words/page/letter_shade.h"

#include <algorithm>
#include <bit>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr float kCellsOfFigure = 15;  // in its height

// What lies between two cells counts for both.
struct ShadePlace {
  ShadePlace(int at, float middle, float cell_size, int cells) {
    const float place =
        (static_cast<float>(at) - middle) / cell_size + static_cast<float>(cells - 1) / 2;
    cell = std::clamp(static_cast<int>(place), 0, cells - 2);
    of_next = std::clamp(place - static_cast<float>(cell), 0.0f, 1.0f);
  }

  int cell;
  float of_next;
};

ByteMap InkOnPage(const Rect& box) {
  ByteMap ink(box.Width(), box.Height());
  const PageRecord& page = CurrentPage();
  const Rect seen = RectIntersection(box, page.Box());
  for (int y = seen.top; y <= seen.bottom; ++y) {
    uint8_t* const row = ink.Row(y - box.top) - box.left;
    BitRowVisitRuns(page.Row(y), seen.left, seen.right + 1,
                    [row](int first, int last) { std::fill(row + first, row + last + 1, 1); });
  }
  return ink;
}

}  // namespace

LetterShade::LetterShade(const Rect& box, float cell_size)
    : LetterShade(InkOnPage(box), cell_size) {}

LetterShade::LetterShade(const ByteMap& glyph, float cell_size)
    : LetterShade(
          glyph, cell_size,
          {static_cast<float>(glyph.width - 1) / 2, static_cast<float>(glyph.height - 1) / 2}) {}

LetterShade::LetterShade(const ByteMap& glyph)
    : LetterShade(glyph, static_cast<float>(glyph.height) / kCellsOfFigure, MiddleOfInk(glyph)) {}

LetterShade::Place LetterShade::MiddleOfInk(const ByteMap& glyph) {
  Place sum{};
  float count = 0;
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const row = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (row[x] == 0) continue;
      sum.x += static_cast<float>(x);
      sum.y += static_cast<float>(y);
      ++count;
    }
  }
  count = std::max(count, 1.0f);
  return {sum.x / count, sum.y / count};
}

LetterShade::LetterShade(const ByteMap& glyph, float cell_size, Place middle) {
  EngineVector<ShadePlace> columns;
  columns.reserve(static_cast<size_t>(glyph.width));
  for (int x = 0; x < glyph.width; ++x) columns.emplace_back(x, middle.x, cell_size, kColumns);
  std::array<float, kColumns * kRows> shades{};
  std::array<float, kColumns> of_row{};
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const pixels = glyph.Row(y);
    // Many rows of a stem are the same.
    const bool is_as_above = y > 0 && std::equal(pixels, pixels + glyph.width, glyph.Row(y - 1));
    if (!is_as_above) of_row = {};
    for (size_t first = 0; first < columns.size() && !is_as_above; first += kInkBits) {
      const size_t count = std::min(columns.size() - first, kInkBits);
      for (uint64_t ink = InkBits({pixels + first, count}); ink != 0; ink &= ink - 1) {
        const ShadePlace& column = columns[first + static_cast<size_t>(std::countr_zero(ink))];
        float* at = of_row.data() + column.cell;
        at[0] += 1 - column.of_next;
        at[1] += column.of_next;
      }
    }
    const ShadePlace row(y, middle.y, cell_size, kRows);
    float* upper = shades.data() + row.cell * kColumns;
    float* lower = upper + kColumns;
    for (size_t i = 0; i < of_row.size(); ++i) {
      upper[i] += of_row[i] * (1 - row.of_next);
      lower[i] += of_row[i] * row.of_next;
    }
  }
  constexpr float kSolid = 100;
  const float pixel = kSolid / (cell_size * cell_size);
  int sum = 0;
  for (size_t i = 0; i < cells.size(); ++i) {
    const int cell = static_cast<int>(std::min(pixel * shades[i], 255.0f));
    cells[i] = static_cast<uint8_t>(cell);
    sum += cell * cell;
  }
  weight = sum;
}

}  // namespace dorvane
