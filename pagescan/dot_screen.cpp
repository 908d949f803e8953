#include "pagescan/dot_screen.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "pagescan/dot_pattern.h"
#include "pagescan/dotted_panels.h"
#include "pagescan/grain.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// A cell of the picture is a ground of dots when it and all cells around it are busy, and nothing
// is left of that once it is smoothed a little, or no stroke crosses them. Letters have strokes,
// however small they are, and between them lies clean paper. Cells under letters are known by the
// ground around them.
constexpr int32_t kCell = 8;
constexpr int32_t kBusy = 24;       // greys between the darkest and the brightest pixel of a cell
constexpr int32_t kDark = 80;       // such dots become ink, paler ones don't
constexpr int32_t kLittleLeft = 6;  // what is left of them is less than a sixth
constexpr int32_t kOverGrain = 10;  // dots have as many times the contrast of the page's grain
constexpr int32_t kLetterHeight = 13;  // in cells; the ground between two lines joins over it

// One pixel stands for a cell.
struct DottedGround {
  PixPointer cells;  // all of the ground, with what is printed on it
  PixPointer dots;   // those where nothing is printed
};

class DotFinder {
 public:
  explicit DotFinder(Pix* grey)
      : plain_(PlainGrey(grey)),
        rows_(plain_.get()),
        across_(pixGetWidth(grey) / kCell),
        down_(pixGetHeight(grey) / kCell),
        contrast_(Cells(kLighter)) {
    std::ranges::transform(contrast_, Cells(kDarker), contrast_.begin(), std::minus<uint8_t>());
  }

  // Without cells when no part of the picture stands on dots that matter.
  DottedGround Find() const {
    PixPointer dots = Checked(pixCreate(across_, down_, 1));
    const PixPointer dark_dots = Checked(pixCreate(across_, down_, 1));
    int32_t darkest = 0;
    for (int32_t y = 1; y < down_ - 1; ++y) {
      for (int32_t x = 1; x < across_ - 1; ++x) {
        const int32_t contrast = Contrast(x, y);
        if (!IsAmongBusy(x, y)) continue;
        const bool is_fine = kLittleLeft * SmoothContrast(x, y) < contrast || Repeats(x, y);
        if (!is_fine && IsAmongStrokes(x, y)) continue;
        if (IsAmongLeaders(x, y)) continue;
        pixSetPixel(dots.get(), x, y, 1);
        if (contrast >= kDark) pixSetPixel(dark_dots.get(), x, y, 1);
        darkest = std::max(darkest, contrast);
      }
    }
    if (darkest < kDark || darkest < kOverGrain * GrainOf(plain_.get())) return {};
    RemoveStrayCells(dots.get());
    PixPointer ground =
        Checked(pixCloseSafeBrick(nullptr, dots.get(), kLetterHeight, kLetterHeight));
    AddPrintBeside(dots.get(), ground.get());
    const PixPointer gaps = Gaps();
    ground = Checked(pixSubtract(nullptr, ground.get(), gaps.get()));
    ground = WithMany(dark_dots.get(), ground.get());
    l_int32 is_empty = 0;
    pixZero(ground.get(), &is_empty);
    if (is_empty) return {};
    ground = WithEdge(ground.get(), darkest);
    return {Checked(pixSubtract(nullptr, ground.get(), gaps.get())), std::move(dots)};
  }

 private:
  template <class Choose>
  std::vector<uint8_t> Cells(Choose choose) const {
    return ChosenOfTiles<kCell>(rows_, across_ * kCell, down_ * kCell, choose);
  }

  int32_t Contrast(int32_t x, int32_t y) const {
    return contrast_[static_cast<size_t>(y) * static_cast<size_t>(across_) +
                     static_cast<size_t>(x)];
  }

  int32_t GreyAt(int32_t x, int32_t y) const { return rows_.Plain(y)[x]; }

  // A word may be far longer than its letters are high, and the last thing on its ground. Where
  // that is higher than a line there are dots above or below it, unlike text that stands close
  // beside a picture.
  void AddPrintBeside(Pix* dots, Pix* ground) const {
    constexpr int32_t kHigh = 3 * kLetterHeight / 2;
    const PixPointer near = Dilated(dots, 1, 2 * kLetterHeight + 1);
    PixPointer high = Opened(ground, 1, kHigh);
    high = Checked(pixSeedfillBinary(nullptr, high.get(), ground, 8));  // with all around it
    for (int32_t y = 1; y < down_ - 1; ++y) {
      l_uint32* const row = PixRow(ground, y);
      l_uint32* const high_row = PixRow(high.get(), y);
      const l_uint32* const near_row = PixRow(near.get(), y);
      const auto go_on = [=, this](int32_t from, int32_t to) {
        if (!GET_DATA_BIT(row, from) || GET_DATA_BIT(row, to) || !IsAmongBusy(to, y)) return;
        if (GET_DATA_BIT(high_row, from)) {
          if (!GET_DATA_BIT(near_row, to)) return;
          SET_DATA_BIT(high_row, to);
        }
        SET_DATA_BIT(row, to);
      };
      for (int32_t x = 2; x < across_ - 1; ++x) go_on(x - 1, x);
      for (int32_t x = across_ - 3; x > 0; --x) go_on(x + 1, x);
    }
  }

  // Paper that runs on for longer than a letter is wide parts one ground from another.
  PixPointer Gaps() const {
    PixPointer even = Checked(pixCreate(across_, down_, 1));
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        if (Contrast(x, y) < kBusy) pixSetPixel(even.get(), x, y, 1);
      }
    }
    return Opened(even.get(), 2 * kLetterHeight, 1);
  }

  // Letters have some that look like dots, and would join their words to a picture close beside.
  static void RemoveStrayCells(Pix* dots) {
    constexpr l_int32 kFewest = 3;
    for (const PixPart& shape : ConnectedShapes(dots, 8)) {
      Pix* const mask = shape.mask.get();
      if (CountPixels(mask) >= kFewest) continue;
      pixRasterop(dots, shape.left, shape.top, pixGetWidth(mask), pixGetHeight(mask),
                  PIX_NOT(PIX_SRC) & PIX_DST, mask, 0, 0);
    }
  }

  // Those parts of the ground that hold more than some stray cells.
  static PixPointer WithMany(Pix* cells, Pix* ground) {
    constexpr l_int32 kFewest = 10, kLeastShare = 6;
    PixPointer result = Checked(pixCreateTemplate(ground));
    for (const PixPart& shape : ConnectedShapes(ground, 8)) {
      Pix* const mask = shape.mask.get();
      const int64_t count = CountPixels(Within(shape, cells).get());
      if (count < kFewest || kLeastShare * count < CountPixels(mask)) continue;
      pixRasterop(result.get(), shape.left, shape.top, pixGetWidth(mask), pixGetHeight(mask),
                  PIX_SRC | PIX_DST, mask, 0, 0);
    }
    return result;
  }

  // At the edge of the ground, dots share their cells with paper, but not with letters.
  PixPointer WithEdge(Pix* ground, int32_t darkest) const {
    PixPointer result = Dilated(ground, 5, 5);
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        if (Contrast(x, y) > darkest) pixSetPixel(result.get(), x, y, 0);
      }
    }
    return Checked(pixOr(nullptr, result.get(), ground));
  }

  bool IsAmongBusy(int32_t cell_x, int32_t cell_y) const {
    for (int32_t y = cell_y - 1; y <= cell_y + 1; ++y) {
      for (int32_t x = cell_x - 1; x <= cell_x + 1; ++x) {
        if (Contrast(x, y) < kBusy) return false;
      }
    }
    return true;
  }

  // The dots of a screen stand as far apart down as across. Between the lines of a table of
  // contents there is more paper than between the dots that lead to its page numbers.
  bool IsAmongLeaders(int32_t cell_x, int32_t cell_y) const {
    constexpr int32_t kLeast = 5;
    // The darkest pixels of the rows and columns of the cell, and of as many on both sides.
    std::array<int32_t, size_t{3 * kCell}> rows, columns;
    const int32_t left = cell_x * kCell, top = cell_y * kCell;
    for (int32_t i = 0; i < 3 * kCell; ++i) {
      int32_t in_row = 255, in_column = 255;
      for (int32_t j = 0; j < kCell; ++j) {
        in_row = std::min(in_row, GreyAt(left + j, top - kCell + i));
        in_column = std::min(in_column, GreyAt(left - kCell + i, top + j));
      }
      rows[static_cast<size_t>(i)] = in_row;
      columns[static_cast<size_t>(i)] = in_column;
    }
    const auto [narrower, wider] = std::minmax({WidestGap(rows), WidestGap(columns)});
    return wider >= kLeast && wider > 2 * narrower;
  }

  // How many pixels of paper lie between dots at most.
  static int32_t WidestGap(std::span<const int32_t> darkest) {
    const int32_t paper = *std::ranges::max_element(darkest) - kBusy;
    int32_t widest = 0, gap = 0;
    bool is_behind_dot = false;
    for (const int32_t grey : darkest) {
      if (grey > paper) {
        ++gap;
        continue;
      }
      if (is_behind_dot) widest = std::max(widest, gap);
      is_behind_dot = true;
      gap = 0;
    }
    return widest;
  }

  // Whether what an inner cell holds comes again after the same few pixels to the right and down.
  // Dots that are hardly larger than pixels make a coarser pattern, which smoothing leaves.
  bool Repeats(int32_t cell_x, int32_t cell_y) const {
    const auto is_same_at = [=, this](int32_t right, int32_t down) {
      return IsSameAt(cell_x, cell_y, right, down);
    };
    if (is_same_at(1, 0) || is_same_at(0, 1)) return false;  // lines, as of a frame or a bar code
    for (int32_t step = 2; step <= kCell; ++step) {
      if (is_same_at(step, 0) && is_same_at(0, step)) return true;
    }
    return false;
  }

  // Whether the pixels of an inner cell hardly differ from those so far away.
  bool IsSameAt(int32_t cell_x, int32_t cell_y, int32_t right, int32_t down) const {
    constexpr int32_t kLittle = 16;  // a part of the contrast
    const int32_t contrast = Contrast(cell_x, cell_y);
    int32_t sum = 0;
    for (int32_t y = cell_y * kCell; y < (cell_y + 1) * kCell; ++y) {
      const uint8_t* const row = rows_.Plain(y) + cell_x * kCell;
      const uint8_t* const other = rows_.Plain(y + down) + cell_x * kCell + right;
      for (int32_t x = 0; x < kCell; ++x) sum += std::abs(row[x] - other[x]);
      if (kLittle * (sum / (kCell * kCell)) >= contrast) return false;
    }
    return true;
  }

  // Dots may be coarse, or darker here than there, but each stands alone. Only pale ones run
  // together.
  bool IsAmongStrokes(int32_t cell_x, int32_t cell_y) const {
    constexpr int32_t kDarkShare = 2;     // of the contrast
    constexpr int32_t kFewPixels = 1600;  // a side; strokes of letters may be as short as dots then
    if (std::max(across_, down_) * kCell < kFewPixels) return true;
    const int32_t least = std::max(Contrast(cell_x, cell_y) / kDarkShare, kBusy);
    for (int32_t y = std::max(cell_y - 1, 1); y <= std::min(cell_y + 1, down_ - 2); ++y) {
      for (int32_t x = std::max(cell_x - 1, 1); x <= std::min(cell_x + 1, across_ - 2); ++x) {
        if (StrokeContrast(x, y) >= least) return true;
      }
    }
    return false;
  }

  // How dark the darkest row or column of pixels is that crosses an inner cell.
  int32_t StrokeContrast(int32_t cell_x, int32_t cell_y) const {
    constexpr int32_t kLength = 5;  // of small letters; dots are smaller
    const int32_t left = cell_x * kCell, top = cell_y * kCell;
    int32_t darkest = 255, lightest = 0;
    for (int32_t at = 0; at < kCell; ++at) {
      for (int32_t first = 1 - kLength; first < kCell; ++first) {
        int32_t in_row = 0, in_column = 0;
        for (int32_t i = first; i < first + kLength; ++i) {
          in_row = std::max(in_row, GreyAt(left + i, top + at));
          in_column = std::max(in_column, GreyAt(left + at, top + i));
        }
        darkest = std::min({darkest, in_row, in_column});
        lightest = std::max(lightest, in_row);
      }
    }
    return lightest - darkest;
  }

  // What Smoothed() would leave of the contrast of an inner cell.
  int32_t SmoothContrast(int32_t cell_x, int32_t cell_y) const {
    constexpr std::array kShares = {1, 2, 3, 2, 1};
    constexpr int32_t kAround = 2, kSum = 9 * 9;
    std::array<std::array<int32_t, kCell>, kCell + 2 * kAround> rows;
    for (size_t y = 0; y < rows.size(); ++y) {
      const uint8_t* const row = rows_.Plain(cell_y * kCell + static_cast<int32_t>(y) - kAround) +
                                 cell_x * kCell - kAround;
      for (size_t x = 0; x < kCell; ++x) {
        int32_t sum = 0;
        for (size_t i = 0; i < kShares.size(); ++i) sum += kShares[i] * row[x + i];
        rows[y][x] = sum;
      }
    }
    int32_t least = 255, most = 0;
    for (size_t y = 0; y < kCell; ++y) {
      for (size_t x = 0; x < kCell; ++x) {
        int32_t sum = 0;
        for (size_t i = 0; i < kShares.size(); ++i) sum += kShares[i] * rows[y + i][x];
        least = std::min(least, sum / kSum);
        most = std::max(most, sum / kSum);
      }
    }
    return most - least;
  }

  const PixPointer plain_;
  PixRows rows_;
  int32_t across_, down_;
  std::vector<uint8_t> contrast_;
};

// What is left of the part without dots that are smaller than this: strokes are longer, at least
// across or down. Its edges may cut through dots.
PixPointer StrokesOf(Pix* part, int32_t size) {
  constexpr l_uint32 kWhite = 255;
  const PixPointer roomy = Checked(pixAddBorder(part, size, kWhite));
  PixPointer strokes = ClosedGrey(roomy.get(), size, 1);
  pixMinOrMax(strokes.get(), strokes.get(), ClosedGrey(roomy.get(), 1, size).get(), L_CHOOSE_MIN);
  return Checked(pixRemoveBorder(strokes.get(), size));
}

// The part without its dots, and white where its grey is pale, as the paper around it. It's
// smoothed until its ground is even, unless that takes too much of the ink: then everything goes
// that is as small as the dots.
PixPointer ClearPart(Pix* part, Pix* mask, Pix* plain, int32_t reach) {
  constexpr float kPale = 128, kWhite = 255, kEven = 32;
  constexpr float kFew = 0.1f, kHardlyAny = 0.02f;  // shares of the ground
  constexpr float kInk = 0.003f, kLeast = 0.7f;     // of the part is ink, and must be left of that
  constexpr int32_t kLargestDot = 9;                // pixels
  const auto ground = [plain](const PixPointer& greys, float share) {
    return GreyUnder(greys.get(), plain, 0, 0, share);
  };
  const auto ink = [mask](Pix* greys) { return kWhite - GreyUnder(greys, mask, 0, 0, kInk); };
  const int32_t furthest = reach + 2;
  PixPointer smooth;
  bool is_even = false;
  do {
    smooth = Checked(pixBlockconvGray(part, nullptr, reach, reach));
    is_even = ground(smooth, 1 - kFew) - ground(smooth, kFew) <= kEven;
  } while (!is_even && ++reach <= furthest);
  const bool has_ink = is_even && ink(smooth.get()) >= kLeast * ink(part);
  for (int32_t size = 3; !has_ink && size <= kLargestDot; size += 2) {
    PixPointer strokes = StrokesOf(part, size);
    const float darkest = ground(strokes, kHardlyAny);
    if (darkest <= kPale || ground(strokes, 0.5f) - darkest > kEven) continue;
    pixMultConstantGray(strokes.get(), kWhite / darkest);
    return strokes;
  }
  const float paper = ground(smooth, 0.5f);
  if (paper > kPale) pixMultConstantGray(smooth.get(), kWhite / paper);
  return smooth;
}

void RemoveDots(const DottedGround& ground, int32_t cell, int32_t reach, Pix* grey) {
  for (const PixPart& shape : ConnectedShapes(ground.cells.get(), 8)) {
    const int32_t left = shape.left * cell, top = shape.top * cell;
    const PixPart area = {Checked(pixExpandReplicate(shape.mask.get(), cell)), left, top};
    if (TurnLightPrintOnDots(area, grey)) continue;
    const PixPointer dots = Within(shape, ground.dots.get());
    if (RemoveDotPattern(dots.get(), cell, left, top, grey)) continue;
    const PixPointer plain = Checked(pixExpandReplicate(dots.get(), cell));
    Pix* const mask = area.mask.get();
    const PixPointer part = Clipped(grey, left, top, pixGetWidth(mask), pixGetHeight(mask));
    const PixPointer clear = ClearPart(part.get(), mask, plain.get(), reach);
    pixCombineMaskedGeneral(grey, clear.get(), mask, left, top);
  }
}

}  // namespace

// Fine dots are found as they are, coarse ones on a picture half as large: letters lose least when
// their ground is smoothed no more than it needs. A page may have both.
PixPointer WithoutDots(PixPointer grey) {
  constexpr int32_t kFine = 1, kCoarse = 2;
  constexpr int32_t kFewestCells = 3;  // one with its neighbours
  for (const int32_t reach : {kFine, kCoarse}) {
    if (std::min(pixGetWidth(grey.get()), pixGetHeight(grey.get())) <
        reach * kCell * kFewestCells) {
      break;
    }
    const PixPointer looked_at =
        reach == kFine ? Checked(pixClone(grey.get())) : HalfAsLarge(grey.get());
    const DottedGround ground = DotFinder(looked_at.get()).Find();
    if (!ground.cells) continue;
    grey = Checked(pixCopy(nullptr, grey.get()));
    RemoveDots(ground, kCell * reach, reach, grey.get());
  }
  return grey;
}

}  // namespace dorvane
