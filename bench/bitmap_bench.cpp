// Work on the bitmap of a page of text.
//
// Reconstruction: from one pixel in every eleventh row and column to the whole letters it meets.
// The plain version goes from pixel to pixel.
//
// Morphology by lines, beside Leptonica's fastest way to the same result.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "bench/full_page.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/bitmap/run_filter.h"

namespace dorvane {
namespace {

// Times operations on one shared page of text: reconstruction from seeds, morphology by lines, and
// copies of letter-sized boxes. The reconstructions share a harness that hands each round fresh
// copies, since the plain fill uses up its mask. The line operations go through function pointers,
// so that one macro can register the engine's way and Leptonica's with equal sizes. Copying words
// to Leptonica and blitting both depend on the page's pixel order, which a scope object takes care
// of. The marker takes its pixels from a grid without asking whether they are ink; the fill sorts
// that out against the mask.
Bitmap Marker(const Bitmap& page) {
  Bitmap marker = BitmapCloneBlank(page);
  for (int y = 0; y < page.height(); y += 11) {
    for (int x = 0; x < page.width(); x += 11) BitSpanSet(marker.Row(y), x, x);
  }
  return marker;
}

// An eight-connected fill with a stack of its own instead of recursion. A pixel leaves the mask as
// it enters the output, so it is taken once at most and the work comes to an end; the mask has
// lost every letter that was reached.
void FloodFill(const Bitmap& marker, Bitmap& mask, Bitmap& output) {
  std::vector<std::pair<int, int>> pending;
  for (int y = 0; y < marker.height(); ++y) {
    for (int x = 0; x < marker.width(); ++x) {
      if (BitmapGetPixel(marker, x, y)) pending.emplace_back(x, y);
      // The stack is emptied before the scan moves on. A later seed in the same letter finds its
      // mask pixel gone and adds nothing.
      while (!pending.empty()) {
        const auto [px, py] = pending.back();
        pending.pop_back();
        // Neighbours are pushed unchecked, so a pixel at x = 0 brings -1 here. This has to come
        // before the mask is read.
        if (px < 0 || py < 0 || px >= mask.width() || py >= mask.height()) continue;
        if (!BitmapGetPixel(mask, px, py)) continue;
        BitSpanClear(mask.Row(py), px, px);
        BitSpanSet(output.Row(py), px, px);
        // The pixel itself is among the nine pushed, and falls out at the mask test because it has
        // just been cleared there.
        for (int dy = -1; dy <= 1; ++dy) {
          for (int dx = -1; dx <= 1; ++dx) pending.emplace_back(px + dx, py + dy);
        }
      }
    }
  }
}

// `reconstruct` takes marker, mask and output.
template <typename Reconstruct>
void Run(benchmark::State& state, const Bitmap& page, Reconstruct reconstruct) {
  const Bitmap marker = Marker(page);
  for (auto _ : state) {
    state.PauseTiming();
    // Without a new mask each round, the plain fill would find the letters already cleared from
    // the second round on. The copying stays outside the measured time.
    Bitmap seeds = BitmapClone(marker), mask = BitmapClone(page), output = BitmapCloneBlank(page);
    state.ResumeTiming();
    reconstruct(seeds, mask, output);
    benchmark::DoNotOptimize(output.Words(0));
  }
}

void ReconstructPlainest(benchmark::State& state) {
  Run(state, FullPage(), FloodFill);
}
BENCHMARK(ReconstructPlainest)->Unit(benchmark::kMicrosecond);

void ReconstructByWords(benchmark::State& state) {
  Run(state, FullPage(), [](Bitmap& marker, Bitmap& mask, Bitmap& output) {
    MorphReconstruct(marker, mask, output, ReconstructMode::kEightConnected, 4);
  });
}
BENCHMARK(ReconstructByWords)->Unit(benchmark::kMicrosecond);

void ReconstructByRuns(benchmark::State& state) {
  // The same call as in ReconstructByWords on the same pixels, but in a bitmap without margins, so
  // the layout alone sets the two apart.
  Bitmap page(FullPage().width(), FullPage().height(), kNoMargins);
  BitmapCopyWords(FullPage(), page);
  Run(state, page, [](Bitmap& marker, Bitmap& mask, Bitmap& output) {
    MorphReconstruct(marker, mask, output, ReconstructMode::kEightConnected, 4);
  });
}
BENCHMARK(ReconstructByRuns)->Unit(benchmark::kMicrosecond);

using LineMorphology = void (*)(const Bitmap&, Bitmap&, int);
// Takes width and height as LeptonicaLines does, though the engine's operations want one length.
// One side is always 1 in the sizes below, so the larger is the length: 1 x 15 gives 15, 40 x 1
// gives 40.
void Lines(benchmark::State& state, LineMorphology operation, int width, int height) {
  Bitmap result = BitmapCloneBlank(FullPage());
  for (auto _ : state) {
    operation(FullPage(), result, std::max(width, height));
    benchmark::ClobberMemory();
  }
}

// Leptonica packs pixels like the image library, without margins.
Pix* LeptonicaPage() {
  static Pix* const page = [] {
    // The words are copied as they lie, so the page must be in the library's order for the whole
    // loop; the scope lives until the lambda returns.
    PixelOrderScope order(FullPage(), PixelOrder::kLibrary);
    Pix* copy = pixCreate(FullPage().width(), FullPage().height(), 1);
    for (int y = 0; y < FullPage().height(); ++y) {
      // Leptonica's words per row set the amount: a row of 2480 pixels takes 78 words of 32 bits.
      std::copy_n(FullPage().Words(y), pixGetWpl(copy), pixGetData(copy) + y * pixGetWpl(copy));
    }
    return copy;
  }();
  return page;
}

using LeptonicaMorphology = Pix* (*)(Pix*, Pix*, l_int32, l_int32);
void LeptonicaLines(benchmark::State& state, LeptonicaMorphology operation, int width, int height) {
  Pix* result = pixCreateTemplate(LeptonicaPage());
  for (auto _ : state) {
    operation(result, LeptonicaPage(), width, height);
    benchmark::ClobberMemory();
  }
  pixDestroy(&result);
}

#define COMPARE_LINES(name, ours, leptonica, width, height)                           \
  BENCHMARK_CAPTURE(Lines, name, ours, width, height)->Unit(benchmark::kMicrosecond); \
  BENCHMARK_CAPTURE(LeptonicaLines, name, leptonica, width, height)->Unit(benchmark::kMicrosecond)

COMPARE_LINES(dilate_1x15, MorphDilateVLine, pixDilateBrickDwa, 1, 15);
COMPARE_LINES(erode_40x1, MorphErodeLine, pixErodeCompBrickDwa, 40, 1);
COMPARE_LINES(open_40x1, MorphOpenLine, pixOpenCompBrickDwa, 40, 1);
COMPARE_LINES(close_40x1, MorphCloseLine, pixCloseCompBrickDwa, 40, 1);
COMPARE_LINES(open_1x30, MorphOpenVLine, pixOpenCompBrickDwa, 1, 30);
COMPARE_LINES(close_1x30, MorphCloseVLine, pixCloseCompBrickDwa, 1, 30);

// By runs of any length. Leptonica has the same pixels but for what lies at the image's edges.
void KeepLongRuns(const Bitmap& source, Bitmap& result, int length) {
  // An opening by 50 keeps runs of 50 pixels and more, so the limit passed on is 49, the longest
  // run to go.
  BitmapRunFilterH(source, length - 1, result);
}
void KeepHighRuns(const Bitmap& source, Bitmap& result, int length) {
  BitmapRunFilterV(source, length - 1, result);
}
void CloseLowGaps(const Bitmap& source, Bitmap& result, int length) {
  // Likewise a closing by 50 fills gaps of up to 49 pixels.
  RunLengthCloseV(source, result, length - 1, EdgeGaps::kFill);
}
COMPARE_LINES(keep_runs_50x1, KeepLongRuns, pixOpenCompBrickDwa, 50, 1);
COMPARE_LINES(keep_runs_1x50, KeepHighRuns, pixOpenCompBrickDwa, 1, 50);
COMPARE_LINES(close_gaps_1x50, CloseLowGaps, pixCloseCompBrickDwa, 1, 50);

// Boxes as large as a letter, from all over a row of the page.
void BlitLetters(benchmark::State& state, PixelOrder order) {
  PixelOrderScope page_order(FullPage(), order);
  Bitmap letter(24, 32);
  // The letter gets the same pixel order as the page, so that the blit has both sides alike.
  letter.TurnTo(order);
  int x = 0;
  for (auto _ : state) {
    // The column goes 37, 74 and so on to 1998, then 35. As 37 and 2000 share no factor, all 2000
    // columns come up before one returns, and with them every position within a word.
    BitmapBlit(FullPage(), x = (x + 37) % 2000, 400, 24, 32, letter, 0, 0, kIpBlitCopy);
    benchmark::ClobberMemory();
  }
}
BENCHMARK_CAPTURE(BlitLetters, engine_order, PixelOrder::kEngine);
BENCHMARK_CAPTURE(BlitLetters, library_order, PixelOrder::kLibrary);

void BlitLettersLeptonica(benchmark::State& state) {
  Pix* letter = pixCreate(24, 32, 1);
  int x = 0;
  for (auto _ : state) {
    // The same boxes in the same sequence as in BlitLetters.
    pixRasterop(letter, 0, 0, 24, 32, PIX_SRC, LeptonicaPage(), x = (x + 37) % 2000, 400);
    benchmark::ClobberMemory();
  }
  pixDestroy(&letter);
}
BENCHMARK(BlitLettersLeptonica);

}  // namespace
}  // namespace dorvane
