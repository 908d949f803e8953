// Dilation, erosion and quarter turn of a page of text side by side with Leptonica's fastest way to
// the same result.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>
#include <vector>

#include "ipcore/ip_morphology.h"
#include "ipcore/ip_turn.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// An A4 page full of text at 300 dpi, 2480 x 3508 pixels.
const PackedImage& Page() {
  static const PackedImage page = [] {
    std::string text;
    while (text.size() < 8000) text += "The quick brown fox jumps over the lazy dog, twice a day. ";
    return testkit::DrawPage({.width = 595.2, .height = 841.92, .margin = 64}, {{.runs = {{text}}}})
        .image.ToPacked(kIpMargin);
  }();
  return page;
}

// Leptonica packs pixels alike, without margins.
Pix* LeptonicaPage() {
  static Pix* const pix = [] {
    PackedImage page = Page();
    Pix* copy = pixCreate(page.width, page.height, 1);
    for (int y = 0; y < page.height; ++y) {
      // The first word of each of the engine's rows is left margin and is skipped.
      std::copy_n(page.Row(y) + 1, pixGetWpl(copy), pixGetData(copy) + y * pixGetWpl(copy));
    }
    return copy;
  }();
  return pix;
}

// Returned by value: each benchmark has its own context, initialized once before its loop and so
// outside the measured time.
IpContext Context() {
  IpContext context;
  IpContextInit(&context, {});
  return context;
}

using Morphology = IpStatus (*)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t, const IpStrel&);
// Builds a full brick as the structuring element, to match Leptonica's brick operations, which
// take just a width and a height.
void Ours(benchmark::State& state, Morphology operation, int width, int height) {
  IpContext context = Context();
  // The element points into these cells, so they have to live as long as it is in use. A 3 x 3
  // brick has nine of them, all hits.
  const std::vector<uint8_t> cells(static_cast<size_t>(width * height), kIpCellHit);
  // The origin is the middle cell: 15 / 2 = 7 leaves seven cells on either side, and 1 / 2 = 0 is
  // the only cell. With odd sizes the brick is symmetric about it.
  const IpStrel element{width, height, width / 2, height / 2, cells.data()};
  const PackedImage& page = Page();
  // The same margin as the page, so that one full width and height fits both buffers.
  PackedImage result(page.width, page.height, page.margin);
  for (auto _ : state) {
    operation(&context, {result.Buffer(), result.stride}, {page.words.data(), page.stride},
              page.FullWidth(), page.FullHeight(), element);
    benchmark::ClobberMemory();
  }
}

using LeptonicaMorphology = Pix* (*)(Pix*, Pix*, l_int32, l_int32);
// The counterpart of Ours: here too the result is made once and written over each round, so that
// no allocation is measured.
void Leptonica(benchmark::State& state, LeptonicaMorphology operation, int width, int height) {
  Pix* result = pixCreateTemplate(LeptonicaPage());
  for (auto _ : state) {
    operation(result, LeptonicaPage(), width, height);
    benchmark::ClobberMemory();
  }
  pixDestroy(&result);
}

#define COMPARE(name, ours, leptonica, width, height)                                \
  BENCHMARK_CAPTURE(Ours, name, ours, width, height)->Unit(benchmark::kMicrosecond); \
  BENCHMARK_CAPTURE(Leptonica, name, leptonica, width, height)->Unit(benchmark::kMicrosecond)

COMPARE(dilate_3x3, IpDilate, pixDilateBrickDwa, 3, 3);
COMPARE(erode_3x3, IpErode, pixErodeBrickDwa, 3, 3);
COMPARE(dilate_1x15, IpDilate, pixDilateBrickDwa, 1, 15);
COMPARE(erode_1x15, IpErode, pixErodeBrickDwa, 1, 15);
COMPARE(dilate_15x1, IpDilate, pixDilateBrickDwa, 15, 1);
COMPARE(erode_15x1, IpErode, pixErodeBrickDwa, 15, 1);

// Both make the turned image anew.
void OursQuarterTurn(benchmark::State& state) {
  IpContext context = Context();
  const PackedImage& page = Page();
  for (auto _ : state) {
    // Width and height change places: 2480 x 3508 becomes 3508 x 2480. The strides differ with
    // them, so each buffer passes its own.
    PackedImage turned(page.height, page.width, page.margin);
    IpRotate90Cw(&context, {turned.Buffer(), turned.stride}, {page.words.data(), page.stride},
                 page.FullWidth(), page.FullHeight());
    benchmark::DoNotOptimize(turned.words.data());
  }
}
BENCHMARK(OursQuarterTurn)->Unit(benchmark::kMicrosecond);

void LeptonicaQuarterTurn(benchmark::State& state) {
  for (auto _ : state) {
    // 1 stands for clockwise, as in IpRotate90Cw.
    Pix* turned = pixRotate90(LeptonicaPage(), 1);
    benchmark::DoNotOptimize(turned);
    // Belongs in the loop, since every round makes another picture.
    pixDestroy(&turned);
  }
}
BENCHMARK(LeptonicaQuarterTurn)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace dorvane
