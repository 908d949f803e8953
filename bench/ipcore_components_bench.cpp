// Connected components, seed fill and run measures of a page of text, side by side with Leptonica
// where it has the operation.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>
#include <vector>

#include "ipcore/ip_components.h"
#include "ipcore/ip_run_filter.h"
#include "ipcore/ip_run_measures.h"
#include "ipcore/ip_seed_fill.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// An A4 page full of text at 300 dpi, 2480 x 3508 pixels.
PackedImage& Page() {
  static PackedImage page = [] {
    std::string text;
    while (text.size() < 8000) text += "The quick brown fox jumps over the lazy dog, twice a day. ";
    // The size is in points of 1/72 inch: 595.2 * 300 / 72 = 2480 and 841.92 * 300 / 72 = 3508.
    return testkit::DrawPage({.width = 595.2, .height = 841.92, .margin = 64}, {{.runs = {{text}}}})
        .image.ToPacked(kIpMargin);
  }();
  return page;
}

// Every 16th row of the page: a seed for nearly every letter.
PackedImage& Seed() {
  static PackedImage seed = [] {
    PackedImage rows = Page();
    for (int y = 0; y < rows.height; ++y) {
      // The stride is in bytes and a row is made of 32-bit words, hence the division by 4. Rows 0,
      // 16, 32 and so on stay as they are, so every seed pixel is also ink of the page.
      if (y % 16 != 0) std::fill_n(rows.Row(y), rows.stride / 4, 0);
    }
    return rows;
  }();
  return seed;
}

// The caller owns the result and has to destroy it.
PIX* ToPix(PackedImage& image) {
  PIX* pix = pixCreate(image.width, image.height, 1);
  for (int y = 0; y < image.height; ++y) {
    // One word further skips the left margin, which Leptonica's picture doesn't have. At 2480
    // pixels a row is 77.5 words, so 78 are copied.
    std::copy_n(image.Row(y) + 1, pixGetWpl(pix), pixGetData(pix) + y * pixGetWpl(pix));
  }
  return pix;
}

PIX* LeptonicaPage() {
  static PIX* const pix = ToPix(Page());
  return pix;
}

// Starts at the buffer, margins included. Callers either pass the full width and height or step
// over kIpMargin themselves.
IpSourceRows SourceOf(PackedImage& image) {
  return {image.Buffer(), image.stride};
}

// One context for all callers, initialized anew at each call. The benchmarks call this inside
// their loops, so that is part of the measured time.
IpContext* Context() {
  static IpContext context;
  IpContextInit(&context, {});
  return &context;
}

void Components(benchmark::State& state, bool with_runs) {
  PackedImage& page = Page();
  const IpCcRequest request{.row_count = page.height, .with_runs = with_runs};
  int count = 0;
  for (auto _ : state) {
    // Set back each round, so that the counter shows the components of one pass and not their sum.
    count = 0;
    // The span names its last column, hence width - 1. The callback counts and always answers
    // kGoOn, so the extraction is never cut short.
    IpCcExtractImage(Context(), page.Row(0) + 1, page.stride, {0, page.width - 1}, request,
                     [&](const IpFoundComponent&) { return ++count, IpNext::kGoOn; });
  }
  state.counters["components"] = count;
}
BENCHMARK_CAPTURE(Components, boxes, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Components, shapes, true)->Unit(benchmark::kMicrosecond);

void ComponentsLeptonica(benchmark::State& state, bool with_shapes) {
  int count = 0;
  for (auto _ : state) {
    PIXA* shapes = nullptr;
    // Without a place for the shapes, Leptonica finds the boxes alone. The pointer then stays
    // null, which pixaDestroy accepts.
    BOXA* boxes = pixConnComp(LeptonicaPage(), with_shapes ? &shapes : nullptr, 8);
    count = boxaGetCount(boxes);
    boxaDestroy(&boxes);
    pixaDestroy(&shapes);
  }
  state.counters["components"] = count;
}
BENCHMARK_CAPTURE(ComponentsLeptonica, boxes, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ComponentsLeptonica, shapes, true)->Unit(benchmark::kMicrosecond);

// Up to the end, however many calls that takes.
void SeedFill(benchmark::State& state, decltype(&IpSeedFill4) fill) {
  PackedImage& page = Page();
  // Has the page's size and margins, so the full width and height hold for seed, page and result
  // alike.
  PackedImage filled(page.width, page.height, kIpMargin);
  const IpRows result{filled.Buffer(), filled.stride};
  for (auto _ : state) {
    uint32_t written = 0;
    // Only this first call reads the seeds and passes true. The calls after it go on from what has
    // been filled so far.
    fill(Context(), result, SourceOf(Seed()), SourceOf(page), page.FullWidth(), page.FullHeight(),
         true, &written);
    // A call that writes nothing means that the fill has reached its end. If that is already so
    // after the first call, the loop is skipped.
    while (written != 0) {
      // The result is source and destination at once here.
      fill(Context(), result, SourceOf(filled), SourceOf(page), page.FullWidth(), page.FullHeight(),
           false, &written);
    }
  }
}
BENCHMARK_CAPTURE(SeedFill, four, IpSeedFill4)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SeedFill, eight, IpSeedFill8)->Unit(benchmark::kMicrosecond);

void SeedFillLeptonica(benchmark::State& state, int connectivity) {
  PIX* seed = ToPix(Seed());
  PIX* filled = pixCreateTemplate(seed);
  // Leptonica repeats its sweeps within the call, so no loop is needed here. The result picture is
  // used again each round.
  for (auto _ : state) pixSeedfillBinary(filled, seed, LeptonicaPage(), connectivity);
  pixDestroy(&seed);
  pixDestroy(&filled);
}
BENCHMARK_CAPTURE(SeedFillLeptonica, four, 4)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SeedFillLeptonica, eight, 8)->Unit(benchmark::kMicrosecond);

void CountInk(benchmark::State& state) {
  PackedImage& page = Page();
  for (auto _ : state) {
    // The rows start at the margin, so the count begins kIpMargin pixels in from the left and from
    // the top and covers the page alone.
    benchmark::DoNotOptimize(
        IpCountBits(SourceOf(page), kIpMargin, kIpMargin, page.width, page.height));
  }
}
BENCHMARK(CountInk)->Unit(benchmark::kMicrosecond);

void CountInkLeptonica(benchmark::State& state) {
  for (auto _ : state) {
    int count = 0;
    pixCountPixels(LeptonicaPage(), &count, nullptr);
    benchmark::DoNotOptimize(count);
  }
}
BENCHMARK(CountInkLeptonica)->Unit(benchmark::kMicrosecond);

void RunHistogram(benchmark::State& state, bool columns) {
  PackedImage& page = Page();
  std::vector<uint32_t> histogram(100);
  for (auto _ : state) {
    if (columns) {
      IpColumnRunLengthHistogram(Context(), SourceOf(page), kIpMargin, kIpMargin, page.width,
                                 page.height, {}, histogram);
    } else {
      IpRunLengthHistogram(Context(), SourceOf(page), kIpMargin, kIpMargin, page.width, page.height,
                           1, {}, histogram);
    }
  }
}
BENCHMARK_CAPTURE(RunHistogram, rows, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(RunHistogram, columns, true)->Unit(benchmark::kMicrosecond);

// White gaps of up to 20 pixels become black.
void CloseGaps(benchmark::State& state) {
  PackedImage& page = Page();
  PackedImage closed(page.width, page.height, kIpMargin);
  for (auto _ : state) {
    // Works on the whole buffer with its margins, unlike CountInk, so the full sizes go with it.
    IpEncodeRowRuns(Context(), {closed.Buffer(), closed.stride}, SourceOf(page), page.FullWidth(),
                    page.FullHeight(), {.greatest = 20});
  }
}
BENCHMARK(CloseGaps)->Unit(benchmark::kMicrosecond);

void CloseGapsLeptonica(benchmark::State& state) {
  PIX* closed = pixCreateTemplate(LeptonicaPage());
  // A closing by 21 fills gaps of up to 20 pixels, the same limit as the engine gets in CloseGaps.
  for (auto _ : state) pixCloseCompBrickDwa(closed, LeptonicaPage(), 21, 1);
  pixDestroy(&closed);
}
BENCHMARK(CloseGapsLeptonica)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
