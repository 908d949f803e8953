/*
 * Spreads the ink of a glyph over a small grid of grey cells, so that letters can be compared cell
 * by cell. The constructors differ in where the runs of ink come from, what counts as the middle
 * and how large a cell is. Each then feeds its runs to a ShadeMaker, whose Finish must come last,
 * as it turns the sums into the bytes and the weight.
 */
#include "engine/words/page/letter_shade.h"

#include <algorithm>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

struct Place {
  float x, y;
};

// Pixels count from 0, so the middle of 5 is 2, and that of 4 is 1.5.
Place MiddleOf(int width, int height) {
  return {static_cast<float>(width - 1) / 2, static_cast<float>(height - 1) / 2};
}

Place MiddleOfInk(const ByteMap& glyph) {
  Place sum{};
  float count = 0;
  for (int y = 0; y < glyph.height; ++y) {
    ForEachRunOfRow(glyph, y, [&](int first, int last) {
      const auto pixels = static_cast<float>(last - first + 1);
      // A run from 2 to 4 adds 3 * 6 / 2 = 9, as its pixels would one by one.
      sum.x += pixels * static_cast<float>(first + last) / 2;
      sum.y += pixels * static_cast<float>(y);
      count += pixels;
    });
  }
  // A glyph without ink gets 0, 0 instead of a division by zero.
  count = std::max(count, 1.0f);
  return {sum.x / count, sum.y / count};
}

// What lies between two cells counts for both.
struct ShadePlace {
  // With 16 cells of 2 pixels, a pixel 4 to the right of the middle lies at 2 + 7.5 = 9.5, so
  // cells 9 and 10 get half of it each.
  ShadePlace(int at, float middle, float cell_size, int cells) {
    const float place =
        (static_cast<float>(at) - middle) / cell_size + static_cast<float>(cells - 1) / 2;
    // The last cell but one is the highest, as `cell + 1` is written, too. Ink beyond the grid
    // isn't lost but goes wholly to the outermost cell.
    cell = static_cast<size_t>(std::clamp(static_cast<int>(place), 0, cells - 2));
    of_next = std::clamp(place - static_cast<float>(cell), 0.0f, 1.0f);
  }

  size_t cell;
  float of_next;
};

// Takes the ink run by run.
class ShadeMaker {
 public:
  ShadeMaker(int width, Place middle, float cell_size) : middle_(middle), cell_size_(cell_size) {
    solid_.reserve(static_cast<size_t>(width) + 1);
    Row row{};
    solid_.push_back(row);
    for (int x = 0; x < width; ++x) {
      const ShadePlace column(x, middle.x, cell_size, LetterShade::kColumns);
      row[column.cell] += 1 - column.of_next;
      row[column.cell + 1] += column.of_next;
      solid_.push_back(row);
    }
  }

  // The run's share of each column is the difference of two running sums, whatever its length:
  // from 3 to 5, it's solid_[6] less solid_[3]. Both ends must lie within the width.
  void AddRun(int y, int first, int last) {
    const Row& before = solid_[static_cast<size_t>(first)];
    Row ink = solid_[static_cast<size_t>(last) + 1];
    for (size_t i = 0; i < ink.size(); ++i) ink[i] -= before[i];
    const ShadePlace row(y, middle_.y, cell_size_, LetterShade::kRows);
    float* const cells = ink_.data() + row.cell * ink.size();
    AddPart(ink, 1 - row.of_next, cells);
    AddPart(ink, row.of_next, cells + ink.size());
  }

  void Finish(LetterShade& shade) const {
    constexpr float kSolid = 100;
    // A cell full of ink comes to 100 at any size: with cells of 2 pixels, each pixel counts 25.
    // Outer cells may gather more, hence the limit of a byte.
    const float pixel = kSolid / (cell_size_ * cell_size_);
    std::array<int, kCells> cells;
    for (size_t i = 0; i < kCells; ++i) cells[i] = std::min(static_cast<int>(pixel * ink_[i]), 255);
    for (const int cell : cells) shade.weight += cell * cell;
    std::ranges::copy(cells, shade.cells.begin());
  }

 private:
  static constexpr size_t kCells = LetterShade::kColumns * LetterShade::kRows;
  using Row = std::array<float, LetterShade::kColumns>;

  static void AddPart(const Row& ink, float part, float* cells) {
    for (size_t i = 0; i < ink.size(); ++i) cells[i] += ink[i] * part;
  }

  Place middle_;
  float cell_size_;
  EngineVector<Row> solid_;  // a row of nothing but ink, up to each pixel
  std::array<float, kCells> ink_{};
};

}  // namespace

LetterShade::LetterShade(const Letter& letter, float cell_size) {
  const auto [width, height] = LetterGlyphSize(letter);
  ShadeMaker maker(width, MiddleOf(width, height), cell_size);
  ForEachRunOfGlyph(letter, [&](int y, int first, int last) { maker.AddRun(y, first, last); });
  maker.Finish(*this);
}

LetterShade::LetterShade(const Rect& box, float cell_size) {
  ShadeMaker maker(box.Width(), MiddleOf(box.Width(), box.Height()), cell_size);
  const PageRecord& page = CurrentPage();
  // Only ink on the page can be read, but the places still count from the whole box, so that a cut
  // one keeps its middle.
  const Rect seen = RectIntersection(box, page.Box());
  for (int y = seen.top; y <= seen.bottom; ++y) {
    BitRowVisitRuns(page.Row(y), seen.left, seen.right + 1, [&](int first, int last) {
      maker.AddRun(y - box.top, first - box.left, last - box.left);
    });
  }
  maker.Finish(*this);
}

LetterShade::LetterShade(const ByteMap& glyph) {
  // Fewer than the rows of the grid, which leaves room where the ink's middle isn't that of the
  // glyph.
  constexpr float kCells = 15;  // in its height
  ShadeMaker maker(glyph.width, MiddleOfInk(glyph), static_cast<float>(glyph.height) / kCells);
  for (int y = 0; y < glyph.height; ++y) {
    ForEachRunOfRow(glyph, y, [&](int first, int last) { maker.AddRun(y, first, last); });
  }
  maker.Finish(*this);
}

}  // namespace dorvane
