/*
 * Grows seeds through a mask: the marker's pixels within the mask spread over the mask's ink
 * connected to them, and the output collects what was reached. FillByWords does this where mode
 * and margins allow it; otherwise ReconstructPlainly works run by run, or by whole words for
 * vertical runs. Through MorphReconstruct the mask loses what was reached, while BitmapReached
 * hands copies to the plain way to spare its inputs. BitmapFillHoles uses the same growth to flood
 * the background from the border.
 */
#include "engine/bitmap/reconstruct.h"

#include <algorithm>
#include <bit>
#include <cassert>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"
#include "engine/bitmap/raster_op.h"
#include "ipcore/ip_seed_fill.h"

namespace dorvane {
namespace {

// Upper limit for the rounds of FillByWords, whatever the caller asks for. The plain way takes no
// number of rounds and runs until nothing is left to reach.
constexpr int kMostRounds = 4;

// The output is not looked at: BitmapReached derives its own from the mask, and MorphReconstruct
// checks it separately.
bool CanFillByWords(const Bitmap& marker, const Bitmap& mask, ReconstructMode mode) {
  return (mode == ReconstructMode::kFourConnected || mode == ReconstructMode::kEightConnected) &&
         marker.HasLibraryMargins() && mask.HasLibraryMargins();
}

void FillByWords(const Bitmap& marker, const Bitmap& mask, Bitmap& output, ReconstructMode mode,
                 int rounds) {
  PixelOrderScope marker_order(marker, PixelOrder::kLibrary);
  PixelOrderScope mask_order(mask, PixelOrder::kLibrary);
  PixelOrderScope output_order(output, PixelOrder::kLibrary);
  const auto fill = mode == ReconstructMode::kFourConnected ? IpSeedFill4 : IpSeedFill8;
  // Starts at 1 to let the first round run; a round that writes nothing ends the loop.
  uint32_t written = 1;
  for (int round = 0; written > 0 && round < std::min(rounds, kMostRounds); ++round) {
    // Later rounds go on from what the output holds already.
    const Bitmap& seed = round == 0 ? marker : output;
    fill(EngineIpContext(), BorderedRows(output), BorderedRows(seed), BorderedRows(mask),
         BorderedWidth(mask), BorderedHeight(mask), round == 0, &written);
  }
}

// The plain way, for any margins: every run of the mask that is reached moves to the output at
// once and then looks for runs of the rows above and below that touch it. Since the mask loses
// what was reached, nothing is reached twice. Coordinates are the buffer's.
class RunFill {
 public:
  RunFill(Bitmap& mask, Bitmap& output) : mask_(mask), output_(output) {}

  // Everything connected to the mask pixel (x, y). Runs touch when they share a column, or come
  // within `reach` columns of it.
  void FillRegion(int x, int y, int reach) {
    // A run leaves the mask before it is pushed, so no other run can find it again while it waits.
    pending_.push_back(TakeRun(x, y));
    while (!pending_.empty()) {
      const Run run = pending_.back();
      pending_.pop_back();
      // One past the last column to search. A run from 5 to 8 looks at columns 4 to 9 with a reach
      // of 1, and at 5 to 8 with 0.
      const int end = std::min(run.last + reach + 1, Columns());
      for (const int row : {run.y - 1, run.y + 1}) {
        if (row < 0 || row >= mask_.rows()) continue;
        int column = std::max(run.first - reach, 0);
        while (BitRowNextSet(mask_.BufferRow(row), column, end) >= 0) {
          pending_.push_back(TakeRun(column, row));
          // The run just taken may extend past `end`, which then finishes this row.
          column = pending_.back().last + 1;
        }
      }
    }
  }

  void FillRun(int x, int y) { TakeRun(x, y); }

 private:
  struct Run {
    int y, first, last;
  };

  int Columns() const { return 8 * mask_.stride(); }

  // (x, y) must be ink of the mask. The run is measured to both sides before it is cleared, and
  // `last` still belongs to it.
  Run TakeRun(int x, int y) {
    uint8_t* const row = mask_.BufferRow(y);
    int first = x;
    while (first > 0 && BitRowTest(row, first - 1)) --first;
    const int last = BitRowBlackRunEnd(row, x, Columns());
    BitSpanSet(output_.BufferRow(y), first, last);
    BitSpanClear(row, first, last);
    return {y, first, last};
  }

  Bitmap& mask_;
  Bitmap& output_;
  EngineVector<Run> pending_;
};

// Calls fill(x, y) for each marker pixel that is still in the mask and not yet in the output.
template <typename Fill>
void ForEachSeed(const Bitmap& marker, const Bitmap& mask, const Bitmap& output, Fill fill) {
  for (int y = 0; y < mask.rows(); ++y) {
    const uint32_t* const seeds = marker.BufferWords(y);
    const uint32_t* const open = mask.BufferWords(y);
    const uint32_t* const done = output.BufferWords(y);
    for (int word = 0; word < mask.stride() / 4; ++word) {
      // The words are read anew after each fill, because it changes mask and output. `fill` must
      // take the seed out of the mask, or this would not end.
      while (const uint32_t pixels = seeds[word] & open[word] & ~done[word]) {
        // In engine order the leftmost pixel is the highest bit: five leading zeros in word 2 mean
        // column 64 + 5 = 69.
        fill(32 * word + std::countl_zero(PixelWord(pixels, PixelOrder::kEngine)), y);
      }
    }
  }
}

// Vertical runs need no search: ink runs down and up through all columns of a word together.
void FillVerticalRuns(const Bitmap& marker, Bitmap& mask, Bitmap& output) {
  const int words = mask.stride() / 4;
  Bitmap reached = BitmapClone(marker);
  // Pixels already in the output do not act as seeds, as in ForEachSeed.
  RasterOp(output, reached, RasterOpCode::kAndNot);
  RasterOp(mask, reached, RasterOpCode::kAnd);
  const auto spread = [&](int from, int to) {
    const uint32_t* const ink = reached.BufferWords(from);
    const uint32_t* const open = mask.BufferWords(to);
    uint32_t* const row = reached.BufferWords(to);
    for (int i = 0; i < words; ++i) row[i] |= ink[i] & open[i];
  };
  // Each row must be complete before it passes ink on, hence the order of both loops. If the mask
  // is open in rows 2 to 6 and the seed lies in row 4, the way down reaches 5 and 6 and the way up
  // 3 and 2.
  for (int y = 1; y < mask.rows(); ++y) spread(y - 1, y);
  for (int y = mask.rows() - 1; y > 0; --y) spread(y, y - 1);
  RasterOp(reached, output, RasterOpCode::kOr);
  RasterOp(reached, mask, RasterOpCode::kAndNot);
}

int ReconstructPlainly(Bitmap& marker, Bitmap& mask, Bitmap& output, ReconstructMode mode) {
  // The buffers are walked in parallel by words and rows, so equal widths and heights alone would
  // not do.
  if (marker.layout().stride != mask.stride() || mask.stride() != output.stride() ||
      marker.rows() != mask.rows() || mask.rows() != output.rows()) {
    return -3;
  }
  PixelOrderScope marker_order(marker, PixelOrder::kEngine);
  PixelOrderScope mask_order(mask, PixelOrder::kEngine);
  PixelOrderScope output_order(output, PixelOrder::kEngine);
  // Cuts the caller's marker down to the mask for good.
  RasterOp(mask, marker, RasterOpCode::kAnd);
  // A marker that is also the output would count as reached from the start and seed nothing. The
  // seeds move to a copy, and since that is another bitmap, the second call does not come here
  // again.
  if (&marker == &output) {
    Bitmap seeds = BitmapClone(marker);
    BitmapClear(output);
    return ReconstructPlainly(seeds, mask, output, mode);
  }

  RunFill fill(mask, output);
  switch (mode) {
    case ReconstructMode::kFourConnected:
    case ReconstructMode::kEightConnected: {
      const int reach = mode == ReconstructMode::kEightConnected ? 1 : 0;
      ForEachSeed(marker, mask, output, [&](int x, int y) { fill.FillRegion(x, y, reach); });
      return 0;
    }
    case ReconstructMode::kVerticalRun:
      FillVerticalRuns(marker, mask, output);
      return 0;
    case ReconstructMode::kHorizontalRun:
      ForEachSeed(marker, mask, output, [&](int x, int y) { fill.FillRun(x, y); });
      return 0;
  }
  return -1;
}

}  // namespace

// `rounds` matters for the fill by words alone; below 1 it leaves the result blank there.
Bitmap BitmapReached(const Bitmap& marker, const Bitmap& mask, ReconstructMode mode, int rounds) {
  assert(marker.width() == mask.width() && marker.height() == mask.height());
  Bitmap reached = BitmapCloneBlank(mask);
  if (BitmapIsEmpty(marker)) return reached;
  if (CanFillByWords(marker, mask, mode)) {
    FillByWords(marker, mask, reached, mode, rounds);
  } else {
    Bitmap seeds = BitmapClone(marker), open = BitmapClone(mask);
    ReconstructPlainly(seeds, open, reached, mode);
  }
  return reached;
}

// Returns 0 on success, -3 when sizes or layouts differ and -1 for fewer than one round or an
// unknown mode.
int MorphReconstruct(Bitmap& marker, Bitmap& mask, Bitmap& output, ReconstructMode mode,
                     int rounds) {
  if (marker.width() != mask.width() || mask.width() != output.width() ||
      marker.height() != mask.height() || mask.height() != output.height()) {
    return -3;
  }
  if (rounds < 1) return -1;
  if (CanFillByWords(marker, mask, mode) && output.HasLibraryMargins()) {
    FillByWords(marker, mask, output, mode, rounds);
    // FillByWords leaves the mask's ink alone, so it is taken out here to match the plain way.
    BitmapMaskSubtract(output, mask);
    return 0;
  }
  return ReconstructPlainly(marker, mask, output, mode);
}

// A hole is background that cannot be reached from the border. In a 3 x 3 ring the middle pixel is
// the only background and no border pixel touches it, so nothing is reached and the inverse of
// that is a full square.
int BitmapFillHoles(const Bitmap& source, Bitmap& destination, HoleFill ink) {
  if (source.width() != destination.width() || source.height() != destination.height()) return -3;
  const int width = source.width(), height = source.height();
  Bitmap edge(width, height, source.margins());
  Bitmap open(width, height, source.margins());
  for (int y = 0; y < height && width > 0; ++y) {
    // The seeds form a frame: the whole first and last row, and the two end pixels of the rows
    // between.
    const bool whole_row = y == 0 || y == height - 1;
    BitSpanSet(edge.Row(y), 0, whole_row ? width - 1 : 0);
    BitSpanSet(edge.Row(y), width - 1, width - 1);
  }
  // The destination serves as the mask, now holding the background. The source is not read after
  // this, so both may be the same bitmap.
  RasterOp(source, destination, RasterOpCode::kNotCopy);
  // Background connects the opposite way to ink. Ink that touches at corners closes a ring only if
  // the background cannot slip through diagonally, hence four connections for eight-connected ink.
  const int result =
      MorphReconstruct(edge, destination, open,
                       ink == HoleFill::kEightConnectedInk ? ReconstructMode::kFourConnected
                                                           : ReconstructMode::kEightConnected,
                       4);
  if (result == 0) RasterOp(open, destination, RasterOpCode::kNotCopy);
  return result;
}

}  // namespace dorvane
