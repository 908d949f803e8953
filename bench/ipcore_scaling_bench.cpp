// Reduction, rotations, skew detection and run maps on a text-like page, side by side with
// Leptonica where it has the operation.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <numbers>

#include "ipcore/ip_reduce.h"
#include "ipcore/ip_rotate.h"
#include "ipcore/ip_run_maps.h"
#include "ipcore/ip_skew.h"
#include "ipcore/ip_subsample.h"
#include "ipcore/ip_turn.h"
#include "testkit/text_like_page.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// Times scaling, rotation, skew detection and run maps on one generated page, which is made once
// and shared. The engine's benchmarks work on copies of it, while Leptonica's get a picture with
// the same pixels. Where a benchmark has an argument, it picks the threshold, factor, angle or
// direction, and both sides are registered with the same values. Most of the engine's functions
// write into a buffer made before the loop; Leptonica's mostly return a new picture, so its making
// and release are measured too.
constexpr int kWidth = 2480, kHeight = 3508;

IpContext* Context() {
  // A single context, initialized again at every call, also at those inside the measured loops.
  static IpContext context;
  IpContextInit(&context, {});
  return &context;
}

const PackedImage& Page() {
  static const PackedImage page = testkit::TextLikePage(kWidth, kHeight, 1, kIpMargin);
  return page;
}

PIX* LeptonicaPage() {
  static PIX* const pix = [] {
    PIX* made = pixCreate(kWidth, kHeight, 1);
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        // Set pixel by pixel, which needs no knowledge of margins or word layout. pixCreate starts
        // out white, so only black pixels are written.
        if (Page().Get(x, y)) pixSetPixel(made, x, y, 1);
      }
    }
    return made;
  }();
  return pix;
}

// Covers the margins as well, so it goes with FullWidth and FullHeight. Callers that pass the
// plain width and height take Inside() of it.
IpRows BufferOf(PackedImage& image) {
  return {image.Buffer(), image.stride};
}
IpSourceRows SourceBufferOf(PackedImage& image) {
  return {image.Buffer(), image.stride};
}

// Runs `make` over and over; it returns a new picture.
template <typename Make>
void RunLeptonica(benchmark::State& state, Make make) {
  // The picture that `make` returns belongs to this loop, which has to destroy it each round or
  // memory would grow with the number of rounds.
  for (auto _ : state) {
    PIX* made = make(LeptonicaPage());
    pixDestroy(&made);
  }
}

void Reduce2(benchmark::State& state) {
  // The small image is made without a margin argument and is used from Row(0), while the page's
  // rows start one word later, after the left margin.
  PackedImage page = Page(), half(kWidth / 2, kHeight / 2);
  for (auto _ : state) {
    IpScale(Context(), {half.Row(0), half.stride}, half.width, half.height,
            {page.Row(0) + 1, page.stride}, kWidth, static_cast<int>(state.range(0)));
    benchmark::ClobberMemory();
  }
}
void LeptonicaReduce2(benchmark::State& state) {
  const int threshold = static_cast<int>(state.range(0));
  // The threshold says how many of the four pixels in a 2 x 2 square must be black for a black
  // result: with 1 any of them is enough, with 4 all are needed.
  RunLeptonica(state, [=](PIX* pix) { return pixReduceRankBinary2(pix, threshold, nullptr); });
}
BENCHMARK(Reduce2)->DenseRange(1, 4)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaReduce2)->DenseRange(1, 4)->Unit(benchmark::kMicrosecond);

// By 8 with the thresholds 1, 1 and the argument.
void Reduce8(benchmark::State& state) {
  // 2480 / 8 = 310 columns and 3508 / 8 = 438 rows; the four rows left over have no place in the
  // result.
  PackedImage page = Page(), small(kWidth / 8, kHeight / 8);
  for (auto _ : state) {
    IpScaleXYThreshold(Context(), {small.Row(0), small.stride}, small.width, small.height,
                       {page.Row(0) + 1, page.stride}, kWidth, 1, 1,
                       static_cast<int>(state.range(0)));
    benchmark::ClobberMemory();
  }
}
void LeptonicaReduce8(benchmark::State& state) {
  const int last = static_cast<int>(state.range(0));
  // Each threshold stands for one reduction by 2, so three make 8. The 0 ends the cascade.
  RunLeptonica(state, [=](PIX* pix) { return pixReduceRankBinaryCascade(pix, 1, 1, last, 0); });
}
BENCHMARK(Reduce8)->DenseRange(1, 2)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaReduce8)->DenseRange(1, 2)->Unit(benchmark::kMicrosecond);

// Along the rows alone, which Leptonica doesn't do.
void Subsample(benchmark::State& state) {
  const int factor = static_cast<int>(state.range(0));
  // Only the width shrinks: factor 4 gives 620 columns, factor 32 gives 77.
  PackedImage page = Page(), narrow(kWidth / factor, kHeight);
  for (auto _ : state) {
    IpSubsample2(Context(), {narrow.Row(0), narrow.stride}, narrow.width, narrow.height,
                 {page.Row(0) + 1, page.stride}, factor);
    benchmark::ClobberMemory();
  }
}
void SubsamplePlain(benchmark::State& state) {
  const int factor = static_cast<int>(state.range(0));
  PackedImage page = Page();
  for (auto _ : state) {
    PackedImage narrow(kWidth / factor, kHeight);
    for (int y = 0; y < narrow.height; ++y) {
      // The bound is a multiple of the factor, so that x / factor stays below the narrow width.
      // With 32 it would be 77 * 32 = 2464 instead of 2480.
      for (int x = 0; x < narrow.width * factor; ++x) {
        // A result pixel is black if any pixel of its group is: with factor 4, columns 4 to 7 all
        // go to column 1.
        if (page.Get(x, y)) narrow.Set(x / factor, y, 1);
      }
    }
    benchmark::DoNotOptimize(narrow.words.data());
  }
}
BENCHMARK(Subsample)->RangeMultiplier(2)->Range(2, 32)->Unit(benchmark::kMicrosecond);
BENCHMARK(SubsamplePlain)->Arg(4)->Unit(benchmark::kMicrosecond);

// By 1 and 5 degrees.
void Rotate(benchmark::State& state) {
  // The rotation has one buffer for source and result, so it gets a copy and the shared page stays
  // upright. Each round goes on from the result of the last.
  PackedImage page = Page();
  for (auto _ : state) {
    IpRotate(Context(), BufferOf(page).Inside(), page.width, page.height,
             static_cast<int32_t>(state.range(0)), 1, false, 300, 300);
    benchmark::ClobberMemory();
  }
}
float RadiansOf(const benchmark::State& state) {
  // The argument counts 16384 to the half circle: 91 * 180 / 16384 is just under 1 degree, and 455
  // just under 5.
  return static_cast<float>(static_cast<double>(state.range(0)) * std::numbers::pi / 16384);
}
void LeptonicaRotate(benchmark::State& state) {
  // The angle is worked out once, before the loop starts. Every round turns the same upright page
  // into a new picture.
  RunLeptonica(state, [angle = RadiansOf(state)](PIX* pix) {
    return pixRotateShearCenter(pix, angle, L_BRING_IN_WHITE);
  });
}
void LeptonicaRotateInPlace(benchmark::State& state) {
  // Turns its own copy in place, as Rotate does, because the picture from LeptonicaPage is shared
  // by the other benchmarks.
  PIX* page = pixCopy(nullptr, LeptonicaPage());
  for (auto _ : state) {
    pixRotateShearIP(page, kWidth / 2, kHeight / 2, RadiansOf(state), L_BRING_IN_WHITE);
  }
  pixDestroy(&page);
}
BENCHMARK(Rotate)->Arg(91)->Arg(455)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaRotate)->Arg(91)->Arg(455)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaRotateInPlace)->Arg(91)->Arg(455)->Unit(benchmark::kMicrosecond);

void QuarterTurn(benchmark::State& state) {
  // Sides swapped for the quarter turn, with the same margin as the page. The sizes passed on are
  // those of the page before the turn.
  PackedImage page = Page(), turned(kHeight, kWidth, kIpMargin);
  for (auto _ : state) {
    IpRotate90Cw(Context(), BufferOf(turned), SourceBufferOf(page), page.FullWidth(),
                 page.FullHeight());
    benchmark::ClobberMemory();
  }
}
void LeptonicaQuarterTurn(benchmark::State& state) {
  RunLeptonica(state, [](PIX* pix) { return pixRotate90(pix, 1); });
}
BENCHMARK(QuarterTurn)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaQuarterTurn)->Unit(benchmark::kMicrosecond);

void DetectSkew(benchmark::State& state) {
  PackedImage page = Page();
  for (auto _ : state) {
    int32_t angle = 0;
    uint32_t confidence = 0;
    IpSkewDetect(Context(), SourceBufferOf(page).Inside(), page.width, page.height, 4, &angle,
                 &confidence, 300, 300);
    benchmark::DoNotOptimize(angle);
  }
}
void LeptonicaDetectSkew(benchmark::State& state) {
  for (auto _ : state) {
    float angle = 0, confidence = 0;
    pixFindSkew(LeptonicaPage(), &angle, &confidence);
    benchmark::DoNotOptimize(angle);
  }
}
BENCHMARK(DetectSkew)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaDetectSkew)->Unit(benchmark::kMicrosecond);

// 0: along the rows, 1: along the columns.
void RunLengthMap(benchmark::State& state) {
  // The map has 8 bits for each pixel of the page, as Leptonica's gets by the depth of 8 below.
  PackedImage page = Page(), map(kWidth, kHeight, kIpMargin, 8);
  const auto operation = state.range(0) == 0 ? IpRowRunLengthMap : IpColumnRunLengthMap;
  for (auto _ : state) {
    operation(Context(), SourceBufferOf(page), page.FullWidth(), page.FullHeight(), BufferOf(map));
    benchmark::ClobberMemory();
  }
}
void LeptonicaRunLengthMap(benchmark::State& state) {
  const int direction = state.range(0) == 0 ? L_HORIZONTAL_RUNS : L_VERTICAL_RUNS;
  // The 1 asks for the lengths of black runs; 0 would take the white ones.
  RunLeptonica(state, [=](PIX* pix) { return pixRunlengthTransform(pix, 1, direction, 8); });
}
BENCHMARK(RunLengthMap)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaRunLengthMap)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);

void CompareMapsRatio(benchmark::State& state) {
  // `down` starts as a copy of `across` only to get the same size, margin and depth; its content
  // is written below.
  PackedImage page = Page(), across(kWidth, kHeight, kIpMargin, 8), down = across;
  const int32_t width = page.FullWidth(), height = page.FullHeight();
  // Both maps are made before the loop, so the comparison alone is measured. They also have to
  // come first because the comparison writes its result over the page they are made from.
  IpRowRunLengthMap(Context(), SourceBufferOf(page), width, height, BufferOf(across));
  IpColumnRunLengthMap(Context(), SourceBufferOf(page), width, height, BufferOf(down));
  for (auto _ : state) {
    IpCompareMapsRatio(Context(), SourceBufferOf(across), 1, SourceBufferOf(down), 3, width, height,
                       8, BufferOf(page));
    benchmark::ClobberMemory();
  }
}
BENCHMARK(CompareMapsRatio)->Unit(benchmark::kMicrosecond);

void ReduceToGrey(benchmark::State& state) {
  const int factor = static_cast<int>(state.range(0));
  // Any factor but 2 and 4 ends up at 8. The registered range gives exactly 2, 4 and 8.
  const auto operation = factor == 2   ? IpReduceToGrey2
                         : factor == 4 ? IpReduceToGrey4
                                       : IpReduceToGrey8;
  // The engine's grey has 4 bits a pixel, while Leptonica's functions make 8, so the two sides
  // write different amounts.
  PackedImage page = Page(), grey(kWidth / factor, kHeight / factor, kIpMargin, 4);
  for (auto _ : state) {
    operation(Context(), BufferOf(grey), grey.FullWidth(), grey.FullHeight(), SourceBufferOf(page));
    benchmark::ClobberMemory();
  }
}
void LeptonicaReduceToGrey(benchmark::State& state) {
  const int factor = static_cast<int>(state.range(0));
  const auto operation = factor == 2   ? pixScaleToGray2
                         : factor == 4 ? pixScaleToGray4
                                       : pixScaleToGray8;
  // These functions already take a picture and return a new one, so they need no lambda around
  // them.
  RunLeptonica(state, operation);
}
BENCHMARK(ReduceToGrey)->RangeMultiplier(2)->Range(2, 8)->Unit(benchmark::kMicrosecond);
BENCHMARK(LeptonicaReduceToGrey)->RangeMultiplier(2)->Range(2, 8)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
