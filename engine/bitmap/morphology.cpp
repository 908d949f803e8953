/*
 * Erodes, dilates, opens and closes bitmaps, closes gaps between runs and smooths outlines. Most
 * element operations go through Run, which gives the image library bordered images in its own
 * pixel order and copies when a bitmap doesn't fit. Openings by a full line avoid the library and
 * work on runs of rows or on words of 32 columns. The run filters and the vertical closing are
 * built on such openings, and MorphCompound repeats erosions with numbered elements, adding what
 * they find to the image.
 */
#include "engine/bitmap/morphology.h"

#include <algorithm>

#include "engine/bitmap/image_library.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/run_filter.h"
#include "ipcore/ip_morphology.h"
#include "ipcore/ip_run_filter.h"

namespace dorvane {
namespace {

// An operation of the image library on two bordered images. The sizes count the borders.
using LibraryOperation =
    IpFunctionRef<IpStatus(IpRows destination, IpSourceRows source, int width, int height)>;

Bitmap LibraryBitmap(int width, int height) {
  Bitmap bitmap(width, height);
  bitmap.TurnTo(PixelOrder::kLibrary);
  return bitmap;
}

void Run(const Bitmap& source, Bitmap& destination, LibraryOperation operation) {
  // The operation must not write to pixels it has yet to read, so a source that shares its pixels
  // with the destination is copied as well.
  if (!source.HasLibraryMargins() || source.Words(0) == destination.Words(0)) {
    Bitmap copy = LibraryBitmap(source.width(), source.height());
    BitmapPasteTile(source, copy, 0, 0);
    return Run(copy, destination, operation);
  }
  if (!destination.HasLibraryMargins()) {
    Bitmap result = LibraryBitmap(destination.width(), destination.height());
    Run(source, result, operation);
    BitmapCopyTile(result, destination, 0, 0);
    BitmapFillMargins(destination, false);
    return;
  }
  // Only the area common to both is worked on. A larger destination is cleared first, so nothing
  // old stays beyond that area.
  const int width = std::min(source.width(), destination.width());
  const int height = std::min(source.height(), destination.height());
  if (destination.width() > width || destination.height() > height) BitmapClear(destination);
  // Whatever the destination holds is written over, so it is not turned before, only after.
  Bitmap result(destination.layout(), destination.BufferWords(0), PixelOrder::kLibrary);
  {
    PixelOrderScope order(source, PixelOrder::kLibrary);
    [[maybe_unused]] const int failure = IpResult(operation(
        BorderedRows(result), BorderedRows(source), width + 2 * kIpMargin, height + 2 * kIpMargin));
    assert(failure == 0);
  }
  result.TurnTo(destination.order());
  // The operation ran over the borders too, so whatever it left in the margins is replaced.
  BitmapFillMargins(destination, false);
}

using ElementOperation = IpStatus (*)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t,
                                      const IpStrel&);

void Run(ElementOperation operation, const Bitmap& source, Bitmap& destination,
         const IpStrel& element) {
  Run(source, destination, [&](IpRows to, IpSourceRows from, int width, int height) {
    return operation(EngineIpContext(), to, from, width, height, element);
  });
}

// Only a pointer to the cells is passed on, so they must outlive the result.
IpStrel StrelFor(const Strel& element) {
  return {element.width, element.height, element.origin_x, element.origin_y, element.cells.data()};
}

// A line fits into the runs that are at least as long.
void OpenRows(const Bitmap& source, Bitmap& opened, int length) {
  BitmapRunWalk(source, opened, [length](const IpRun& run) { return run.Length() >= length; });
}

// A run of a column that is long enough crosses one of each `length` rows. So ink is looked for
// only there, in 32 columns at a time, and followed up and down from it.
void OpenColumns(const Bitmap& source, Bitmap& opened, int length) {
  // Words of both images are combined directly below, so they must have the same pixel order.
  const PixelOrderScope order(opened, source.order());
  const ptrdiff_t stride = source.stride() / 4, opened_stride = opened.stride() / 4;
  const int height = source.height(), words = source.words_per_row();
  // Bits of the last word beyond the width are no part of the image. Masking them in the crossed
  // row is enough, because following only ever removes columns.
  const uint32_t last_word = PixelWord(IpLastWordMask(source.width()), source.order());
  // Columns that are black from the row crossed to so many rows above and below it.
  EngineVector<uint32_t> above(static_cast<size_t>(std::min(length, height))), below(above);
  // Entry k of black holds the columns that are black in the crossed row and in all k rows next to
  // it in that direction. The count is checked before the pointer moves, so no row outside the
  // image is read.
  const auto follow = [length](const uint32_t* pixels, uint32_t ink, ptrdiff_t step, int rows,
                               EngineVector<uint32_t>& black) {
    int count = 0;
    for (const int most = std::min(length, rows); ink != 0; ink &= *pixels) {
      black[static_cast<size_t>(count++)] = ink;
      if (count == most) break;
      pixels += step;
    }
    return count;
  };
  // Any `length` adjacent rows hold exactly one of these. For length 5 they are 4, 9, 14 and so
  // on, and a line over rows 5 to 9 is found at row 9.
  for (int y = length - 1; y < height; y += length) {
    for (int i = 0; i < words; ++i) {
      const uint32_t* const pixels = source.Words(y) + i;
      const uint32_t ink = i == words - 1 ? *pixels & last_word : *pixels;
      if (ink == 0) continue;
      const int up = follow(pixels, ink, -stride, y + 1, above);
      const int down = follow(pixels, ink, stride, height - y, below);
      // Both counts include the crossed row, so the stretch has up + down - 1 rows and must have
      // at least `length`.
      if (up + down <= length) continue;
      // Where the line fits that begins so many rows above.
      const auto fits = [&](int rows) {
        const int rest = length - 1 - rows;
        return rows < up && rest < down
                   ? above[static_cast<size_t>(rows)] & below[static_cast<size_t>(rest)]
                   : 0;
      };
      uint32_t* const kept = opened.Words(y) + i;
      uint32_t open = 0;
      // Each line found crosses row y, so one that begins higher up also covers this row, and
      // `open` gathers them on the way down. With length 5 and black from 2 rows above to 2 below,
      // only fits(2) has ink, yet all rows from there to y are set.
      for (int rows = up - 1; rows >= 0; --rows) kept[-rows * opened_stride] |= open |= fits(rows);
      open = 0;
      // The same from the lowest row upwards: a line that ends `rows` below y begins length - 1 -
      // rows above it. Row y itself is done already.
      for (int rows = down - 1; rows > 0; --rows) {
        kept[rows * opened_stride] |= open |= fits(length - 1 - rows);
      }
    }
  }
}

void Open(const Bitmap& source, Bitmap& destination, const IpStrel& element) {
  // An opening doesn't depend on the element's origin, so the shortcut for lines needs only the
  // length. A single cell counts as a line of one row and keeps all runs.
  const bool is_line =
      std::min(element.width, element.height) == 1 &&
      std::all_of(element.cells, element.cells + std::max(element.width, element.height),
                  [](uint8_t cell) { return cell == kIpCellHit; });
  if (is_line) {
    assert(source.width() == destination.width() && source.height() == destination.height());
    // The destination is cleared before the source is read, so an opening in place needs a copy.
    if (source && source.Words(0) == destination.Words(0)) {
      return Open(BitmapClone(source), destination, element);
    }
    BitmapClear(destination);
    return element.height == 1 ? OpenRows(source, destination, element.width)
                               : OpenColumns(source, destination, element.height);
  }
  Bitmap eroded = LibraryBitmap(source.width(), source.height());
  Run(IpErode, source, eroded, element);
  // Where the element fits nowhere there is nothing to dilate.
  if (BitmapIsEmpty(eroded)) return BitmapClear(destination);
  Run(IpDilate, eroded, destination, element);
}

}  // namespace

void MorphErode(const Bitmap& source, Bitmap& destination, const Strel& element) {
  Run(IpErode, source, destination, StrelFor(element));
}

void MorphDilate(const Bitmap& source, Bitmap& destination, const Strel& element) {
  Run(IpDilate, source, destination, StrelFor(element));
}

void MorphOpen(const Bitmap& source, Bitmap& destination, const Strel& element) {
  Open(source, destination, StrelFor(element));
}

void MorphOpenBox(const Bitmap& source, Bitmap& destination, int width, int height) {
  assert(width >= 1 && height >= 1);
  const EngineVector<uint8_t> cells(static_cast<size_t>(width) * static_cast<size_t>(height),
                                    uint8_t{kIpCellHit});
  Open(source, destination, {.width = width, .height = height, .cells = cells.data()});
}

// The dilation needs room beyond the edges, in the directions that the element has.
void MorphClose(const Bitmap& source, Bitmap& destination, const Strel& element) {
  // An element one row high adds no rows, and one a column wide adds no columns: 100 by 40 pixels
  // become 164 by 40 for an element of 5 by 1.
  const int column = element.width > 1, row = element.height > 1;
  Bitmap closed = LibraryBitmap(source.width() + 64 * column, source.height() + 64 * row);
  Bitmap dilated = BitmapCloneBlank(closed);
  BitmapPasteTile(source, closed, column, row);
  // Both images have the same size and library order already, so the copying and turning in Run is
  // not needed.
  const auto apply = [&](ElementOperation operation, const Bitmap& from, Bitmap& to) {
    IpResult(operation(EngineIpContext(), BorderedRows(to), BorderedRows(from), BorderedWidth(from),
                       BorderedHeight(from), StrelFor(element)));
  };
  apply(IpDilate, closed, dilated);
  // Erodes back into the first image, whose pasted pixels are no longer needed.
  apply(IpErode, dilated, closed);
  BitmapCopyTile(closed, destination, column, row);
  BitmapFillMargins(destination, false);
}

void MorphErodeRunsH(const Bitmap& source, Bitmap& destination, int n) {
  assert(n >= 1 && &source != &destination);
  // Clearing comes before the walk, which is why the destination must be another bitmap.
  BitmapClear(destination);
  BitmapRunWalk(source, destination, [n](IpRun& run) {
    if (run.Length() <= n) return false;
    // A run that stays loses its right end: with n of 3, columns 10 to 16 become 10 to 14.
    run.last -= n - 1;
    return true;
  });
}

void MorphDilateRunsH(const Bitmap& source, Bitmap& destination, int n) {
  assert(n >= 1);
  const int last_column = source.width() - 1;
  BitmapRunWalk(source, destination, [&](IpRun& run) {
    // Growth stops at the image's edge: in 20 columns with n of 4, a run from 15 to 18 ends at 19,
    // not 21.
    run.last = std::min(run.last + n - 1, last_column);
    return true;
  });
}

void BitmapRunFilterH(const Bitmap& source, int n, Bitmap& destination) {
  // A line of n + 1 doesn't fit into runs of n or fewer, so those vanish: with n of 3, a run of 4
  // stays. A negative n counts as 0 and removes nothing.
  MorphOpenBox(source, destination, std::max(n, 0) + 1, 1);
}

void BitmapRunFilterV(const Bitmap& source, int n, Bitmap& destination) {
  MorphOpenBox(source, destination, 1, std::max(n, 0) + 1);
}

void RunLengthClose(const Bitmap& source, Bitmap& destination, int longest, EdgeGaps edge_gaps) {
  const IpRunSelection gaps = {.outside_ink = edge_gaps == EdgeGaps::kFill, .greatest = longest};
  Run(source, destination, [&](IpRows to, IpSourceRows from, int width, int height) {
    return IpEncodeRowRuns(EngineIpContext(), to, from, width, height, gaps);
  });
}

namespace {

// Adds the white that the image's upper and lower edges reach straight down and up.
void AddWhiteAtEdges(const Bitmap& white, Bitmap& kept) {
  const int last = white.height() - 1, words = white.words_per_row();
  EngineVector<uint32_t> open(static_cast<size_t>(words));
  for (const int step : {1, -1}) {
    // Each bit stays set while its column has been white since the edge, so the pass can stop at
    // the first row where none is left.
    std::ranges::fill(open, ~0u);
    for (int y = step > 0 ? 0 : last; y >= 0 && y <= last; y += step) {
      bool is_any = false;
      for (int i = 0; i < words; ++i) {
        uint32_t& pixels = open[static_cast<size_t>(i)];
        pixels &= white.Words(y)[i];
        kept.Words(y)[i] |= pixels;
        is_any |= pixels != 0;
      }
      if (!is_any) break;
    }
  }
}

}  // namespace

// What remains white is white that a line has room in.
void RunLengthCloseV(const Bitmap& source, Bitmap& destination, int longest, EdgeGaps edge_gaps) {
  const int width = source.width(), height = source.height();
  Bitmap white = LibraryBitmap(width, height), kept = LibraryBitmap(width, height);
  // The white becomes the ink, so that an opening can remove short gaps. With a longest gap of 3,
  // the line has 4 rows: gaps of 3 close and gaps of 4 stay.
  BitmapBlit(source, 0, 0, width, height, white, 0, 0, kIpBlitCopyInverted);
  MorphOpenBox(white, kept, 1, std::max(longest, 0) + 1);
  // The opening also drops short white that ends at the upper or lower edge, so it is put back
  // when such gaps are to be kept.
  if (edge_gaps == EdgeGaps::kKeep) AddWhiteAtEdges(white, kept);
  BitmapBlit(kept, 0, 0, width, height, destination, 0, 0, kIpBlitCopyInverted);
  BitmapFillMargins(destination, false);
}

namespace {

// Numbers in the HitMissSet; 0 stands for none. Later steps see what earlier ones have added.
struct SmoothingStep {
  SmoothingGroups group;
  std::array<int, 3> elements;
};
constexpr SmoothingGroups kA = SmoothingGroups::kFirst, kB = SmoothingGroups::kSecond;
// The row is the shape less one. Rows with fewer than eight steps end in zeros, whose group of 0
// matches no groups and is skipped.
constexpr SmoothingStep kSmoothingSteps[][8] = {
    {{kA, {5}}, {kB, {15}}, {kA, {20}}, {kB, {10}}},
    {{kA, {5, 3, 4}}, {kB, {15, 13, 14}}, {kA, {20, 18, 19}}, {kB, {10, 8, 9}}},
    {{kA, {10, 11}}, {kB, {20, 21}}, {kA, {15, 16}}, {kB, {5, 6}}},
    {{kA, {5, 6, 11}}, {kB, {15, 16, 6}}, {kA, {20, 21, 16}}, {kB, {10, 11, 21}}},
    {{kA, {10}}, {kB, {20}}, {kA, {15}}, {kB, {5}}, {kA, {11}}, {kB, {21}}, {kA, {16}}, {kB, {6}}},
};

}  // namespace

void MorphCompound(const Bitmap& source, Bitmap& destination, int shape, SmoothingGroups groups,
                   int rounds) {
  assert(shape >= 1 && shape <= static_cast<int>(std::size(kSmoothingSteps)));
  BitmapCopyWords(source, destination);
  BitmapFillMargins(destination, false);
  PixelOrderScope order(destination, PixelOrder::kLibrary);
  Bitmap found = BitmapCloneBlank(destination), added = BitmapCloneBlank(destination);
  for (int round = 0; round < rounds; ++round) {
    for (const SmoothingStep& step : kSmoothingSteps[shape - 1]) {
      if ((static_cast<int>(step.group) & static_cast<int>(groups)) == 0) continue;
      // Finds of one step are gathered here and added together, so its elements all see the same
      // image and their order doesn't matter. The order of the steps does.
      BitmapClear(added);
      for (const int element : step.elements) {
        if (element == 0) break;
        // The destination is only read here and `found` is written over, so it needs no clearing
        // between elements.
        MorphErode(destination, found, HitMissSet(element));
        RasterOp(found, added, RasterOpCode::kOr);
      }
      RasterOp(added, destination, RasterOpCode::kOr);
    }
  }
}

}  // namespace dorvane
