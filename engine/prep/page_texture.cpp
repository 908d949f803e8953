#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/morphology.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_cells.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/page_tests.h"

namespace dorvane {
namespace {

std::optional<PageTexture> g_texture;  // of the current page, once it's known

// A step to a neighbour. Directions count counter-clockwise from the right; odd ones are diagonal.
struct Step {
  int x, y;
};
constexpr int kDirections = 8, kUp = 2;
constexpr std::array<Step, kDirections> kSteps = {
    {{1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

// Follows the outlines of the ink in a cell of the page and tells how smooth they are.
//
// An outline is written down as stretches of one direction: a step counts one, and two when the
// outline has just turned left. On smooth curves most diagonal stretches come to two then. Where
// print is ragged there are as many of one and of three.
class CellOutlines {
 public:
  explicit CellOutlines(const Bitmap& cell)
      : cell_(cell),
        row_(cell.width() + 2),
        pixels_(static_cast<size_t>(row_ * (cell.height() + 2)), Pixel::kWhite) {
    for (int y = 0; y < cell.height(); ++y) {
      BitRowVisitRuns(cell.Row(y), 0, cell.width(), [&](int first, int last) {
        std::fill(At(first, y), At(last, y) + 1, Pixel::kInk);
      });
    }
    std::ranges::transform(kSteps, steps_.begin(),
                           [this](Step step) { return step.y * row_ + step.x; });
  }

  int CellContourScore() {
    constexpr int kFewestSteps = 20;  // specks have no shape
    for (int y = 0; y < cell_.height(); ++y) {
      BitRowVisitRuns(cell_.Row(y), 0, cell_.width(), [&](int x, int) {
        Pixel* const start = At(x, y);
        if (*start != Pixel::kSeen && ContourTrace(start) >= kFewestSteps) CountStretches();
      });
    }
    const auto [one, two, three] = counts_;
    return (2 * two - one - three) * 100 / std::max(one + two + three, 1);
  }

 private:
  enum class Pixel : uint8_t { kWhite, kInk, kSeen };

  struct Stretch {
    int direction;
    int length;
  };

  Pixel* At(int x, int y) { return &pixels_[static_cast<size_t>((y + 1) * row_ + x + 1)]; }

  // Goes around with the white on the left, until it leaves the start as it did at first. Answers
  // the number of pixels passed.
  int ContourTrace(Pixel* start) {
    stretches_.clear();
    Pixel* at = start;
    int direction = kUp, first_direction = -1;
    for (int pixels = 1;; ++pixels) {
      *at = Pixel::kSeen;
      // What lies further to the left is known to be white.
      int next = (direction + 1 + direction % 2) % kDirections, tried = 0;
      while (at[steps_[static_cast<size_t>(next)]] == Pixel::kWhite) {
        next = (next + kDirections - 1) % kDirections;
        if (++tried == kDirections) return 1;
      }
      if (at == start && next == first_direction) return pixels;
      if (first_direction < 0) first_direction = next;
      at += steps_[static_cast<size_t>(next)];
      Write(next);
      direction = next;
    }
  }

  void Write(int direction) {
    if (!stretches_.empty() && stretches_.back().direction == direction) {
      ++stretches_.back().length;
      return;
    }
    const int turn = stretches_.empty()
                         ? 0
                         : (direction - stretches_.back().direction + kDirections) % kDirections;
    const bool is_left = 0 < turn && turn < kDirections / 2;
    stretches_.push_back({direction, is_left ? 2 : 1});
  }

  // The outline is closed: its end and its beginning may be one stretch.
  void CountStretches() {
    if (stretches_.size() > 1 && stretches_.front().direction == stretches_.back().direction) {
      stretches_.front().length += stretches_.back().length;
      stretches_.pop_back();
    }
    for (const Stretch& stretch : stretches_) {
      const auto place = static_cast<size_t>(stretch.length - 1);
      if (stretch.direction % 2 == 1 && place < counts_.size()) ++counts_[place];
    }
  }

  const Bitmap& cell_;
  const int row_;                       // pixels from one to the one below
  EngineVector<Pixel> pixels_;          // with white ones around the cell
  std::array<int, kDirections> steps_;  // to the neighbours of one
  EngineVector<Stretch> stretches_;     // of the outline that was followed last
  std::array<int32_t, 3> counts_ = {};  // of diagonal stretches, by length
};

// Solid regions and whatever is as dense, at their scale.
Bitmap DenseMask(const Bitmap& solid_mask, const Bitmap& page_level1) {
  constexpr int kLargestStroke = 8;
  Bitmap mask = MaskReduced(page_level1);
  MorphOpenLine(mask, mask, kLargestStroke);
  MorphOpenVLine(mask, mask, kLargestStroke);
  MaskAdd(mask, solid_mask);
  return mask;
}

// Up to `samples` cells of text. When there are many, they are taken from all over the page.
EngineVector<int> ChooseCells(const PageCells& cells, CellInks& inks, int samples) {
  CellInksSort(inks);
  const auto is_too_light = [&inks](const CellInk& cell) { return 10 * cell.ink <= inks[0].ink; };
  inks.erase(std::ranges::find_if(inks, is_too_light), inks.end());
  const auto wanted = static_cast<size_t>(samples);
  EngineVector<int> chosen;
  if (inks.size() <= wanted) {
    for (const CellInk& cell : inks) chosen.push_back(cell.number);
    return chosen;
  }
  enum class Cell : uint8_t { kOther, kCandidate, kVisited };
  EngineVector<Cell> page(static_cast<size_t>(cells.count()));
  for (const CellInk& cell : std::span(inks).first(std::min(inks.size(), 4 * wanted))) {
    page[static_cast<size_t>(cell.number)] = Cell::kCandidate;
  }
  const auto step =
      static_cast<size_t>(cells.rows() / samples * cells.columns() + cells.columns() / samples);
  size_t place = step % page.size();
  for (size_t visited = 0; visited < page.size() && chosen.size() < wanted; ++visited) {
    while (page[place] == Cell::kVisited) place = (place + 1) % page.size();
    if (page[place] == Cell::kCandidate) chosen.push_back(static_cast<int>(place));
    page[place] = Cell::kVisited;
    place = (place + step) % page.size();
  }
  return chosen;
}

PageTexture TextureOf(const PageRecord& page, const Bitmap& dense, int samples) {
  constexpr int32_t kCellUnit = 8;
  const PageCells cells(page, kCellUnit);
  const Bitmap image = PageRows(page, 0, page.height);
  CellInks inks;
  for (int i = 0; i < cells.count(); ++i) {
    if (cells.InkIn(dense, cells[i])) continue;
    if (const int64_t ink = RectCountInk(cells[i], image)) inks.push_back({i, ink});
  }
  if (inks.empty()) return PageTexture::kClean;
  const EngineVector<int> chosen = ChooseCells(cells, inks, samples);
  int sum = 0;
  for (const int number : chosen) {
    const Rect cell = cells[number];
    const Bitmap part =
        BitmapCopyArea(image, cell.left, cell.top, cell.Width(), cell.Height(), kNoMargins);
    sum += CellOutlines(part).CellContourScore();
  }
  const int mean = sum / static_cast<int>(chosen.size());
  constexpr int kFineResolution = 350, kSmooth = 55;
  const bool is_fine = page.x_resolution >= kFineResolution || page.y_resolution >= kFineResolution;
  if (mean <= (is_fine ? 40 : 30)) return PageTexture::kRough;
  return mean <= kSmooth ? PageTexture::kWorn : PageTexture::kClean;
}

}  // namespace

PageTexture PageTextureTest(const Bitmap& solid_mask, const Bitmap& page_level1, int samples) {
  if (!g_texture) {
    g_texture = TextureOf(CurrentPage(), DenseMask(solid_mask, page_level1), samples);
  }
  return *g_texture;
}

void TextureStateReset() {
  g_texture.reset();
}

bool PageIsKnownClean() {
  return g_texture == PageTexture::kClean;
}

}  // namespace dorvane
