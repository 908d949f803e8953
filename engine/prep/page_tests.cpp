#include "engine/prep/page_tests.h"

#include <algorithm>

#include "engine/bitmap/component_stats.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_cells.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// Large enough to close the gaps between the dots of a letter, but not those between letters.
const Strel& DotGapElement(const PageRecord& page) {
  const int32_t x = page.x_resolution, y = page.y_resolution;
  if (x > 350 && y > 350) return kStrelBox6x6;
  if (x > 250 && y > 250) return kStrelBox5x5;
  return x > 150 && y > 150 ? kStrelBox3x3 : kStrelBox2x2;
}

// Dots are of one size; the pieces that letters of light print break into are not.
bool AreDots(const CcRecords& pieces) {
  const CcValues usual = CcStatsMedians(pieces);
  const int64_t x = (usual.width + 3) / 4, y = (usual.height + 3) / 4;
  const CcRecords alike =
      CcStatsFilter(pieces, {.width = usual.width - x, .height = usual.height - y},
                    {.width = usual.width + x, .height = usual.height + y});
  return 2 * alike.size() > pieces.size();
}

// What the cells have shown so far.
struct DotVotes {
  int32_t dotted_cells = 0;
  int64_t components = 0;  // after closing
  int64_t bars = 0;
};

// False when the cell shows something that isn't there in dot-matrix print.
bool VoteOfCell(const Bitmap& image, const Rect& cell, const PageRecord& page, DotVotes& votes) {
  const int64_t x = page.x_resolution, y = page.y_resolution;
  const CcRecords dots = CcStatsCollectList({image, cell});
  const auto is_large = [=](const CcRecord& c) { return 4 * c.width > x || 4 * c.height > y; };
  if (std::ranges::any_of(dots, is_large)) return false;

  Bitmap closed = BitmapCopyArea(image, cell.left, cell.top, cell.Width(), cell.Height());
  MorphClose(closed, closed, DotGapElement(page));
  const CcRecords letters = CcStatsCollectList(closed);
  const auto before = static_cast<int64_t>(dots.size()),
             after = static_cast<int64_t>(letters.size());
  votes.components += after;
  if (3 * before > 5 * after) {
    votes.dotted_cells += AreDots(dots);
  } else if (8 * before < 10 * after) {
    return false;
  }

  // Rows of dots that belong to no letter: rules, shadings, leaders.
  const CcValues bar = {.height = y / 30, .density = 25, .aspect = 240 * x / y};
  const CcValues leader = {.width = x / 4, .aspect = 1000 * x / y};
  const auto bars = static_cast<int64_t>(CcStatsFilter(letters, bar).size() +
                                         CcStatsFilter(letters, leader).size());
  votes.bars += bars;
  return bars < 2 && 8 * votes.bars < votes.components;
}

// Print takes less room than what it stands on, wherever one looks.
bool HasMostlyDarkPrint(const PageRecord& page) {
  constexpr int32_t kCellsPerInch = 8;  // a line of text and what is around it
  const int32_t width = std::max(page.x_resolution / kCellsPerInch, 1);
  const int32_t height = std::max(page.y_resolution / kCellsPerInch, 1);
  const Bitmap image = PageView(page);
  int64_t dark = 0, light = 0;
  for (int32_t top = 0; top < page.height; top += height) {
    for (int32_t left = 0; left < page.width; left += width) {
      const Rect cell = {left, top, std::min(left + width, page.width) - 1,
                         std::min(top + height, page.height) - 1};
      const int64_t ink = RectCountInk(cell, image), white = RectArea(cell) - ink;
      (ink < white ? dark : light) += std::min(ink, white);
    }
  }
  return dark > light;
}

}  // namespace

bool InvertedPageTest(const PageRecord& page) {
  const int64_t ink = RectCountInk(page.Box(), PageView(page));
  const bool is_mostly_ink = 2 * ink > int64_t{page.width} * page.height;
  StatusSet(StatusWord::kPageInverted, is_mostly_ink);
  return is_mostly_ink && !HasMostlyDarkPrint(page);
}

bool DotMatrixTest(const Bitmap& solid_mask) {
  constexpr int32_t kCellUnit = 64;
  constexpr size_t kMostCells = 10;
  const PageRecord& page = CurrentPage();
  const Bitmap image = PageRows(page, 0, page.height);
  const PageCells cells(page, kCellUnit);
  if (cells.count() < 2 || cells.InkIn(solid_mask, cells.area())) return false;

  CellInks inks;
  for (int i = 0; i < cells.count(); ++i) {
    if (const int64_t ink = RectCountInk(cells[i], image)) inks.push_back({i, ink});
  }
  CellInksSort(inks);
  if (inks.size() > kMostCells) inks.resize(kMostCells);
  if (inks.empty() || 5 * inks[0].ink > RectArea(cells[0])) return false;
  DotVotes votes;
  for (const CellInk& cell : inks) {
    if (!VoteOfCell(image, cells[cell.number], page, votes)) return false;
  }
  return 2 * votes.dotted_cells > static_cast<int32_t>(inks.size());
}

}  // namespace dorvane
