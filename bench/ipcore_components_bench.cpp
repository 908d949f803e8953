// Connected components, seed fill and run measures on a page of text, beside Leptonica's.
#include <benchmark/benchmark.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <memory>
#include <string>

#include "ipcore/ip_components.h"
#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

struct PixFree {
  void operator()(PIX* pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<PIX, PixFree>;

// 2480 x 3508 pixels (A4 at 300 dpi) filled with lines of text.
PIX* TextPage() {
  static const PixPtr page = [] {
    PixPtr pix(pixCreate(2480, 3508, 1));
    L_BMF* font = bmfCreate(nullptr, 10);
    const std::string words = "The quick brown fox jumps over the lazy dog, and 0123456789 more; ";
    for (int line = 0; line < 65; ++line) {
      const std::string text = (words + words + words).substr(static_cast<size_t>(line % 40), 85);
      int width, overflow;
      pixSetTextline(pix.get(), font, text.c_str(), 1, 200, 200 + line * 50, &width, &overflow);
    }
    bmfDestroy(&font);
    return pix;
  }();
  return page.get();
}

PackedImage Packed(PIX* pix, int margin) {
  PackedImage image(pixGetWidth(pix), pixGetHeight(pix), margin);
  for (int y = 0; y < image.height; ++y) {
    const l_uint32* row = pixGetData(pix) + y * pixGetWpl(pix);
    std::copy(row, row + pixGetWpl(pix), image.Row(y) + margin / 32);
  }
  return image;
}

void BM_Components(benchmark::State& state) {
  PackedImage page = Packed(TextPage(), 0);
  IpContext context;
  IpContextInit(&context, {});
  const IpCcRequest request{.row_count = page.height, .with_runs = state.range(0) != 0};
  int64_t count = 0;
  for (auto _ : state) {
    count = 0;
    IpCcExtractImage(&context, page.Buffer(), page.stride, {0, page.width - 1}, request,
                     [&](const IpFoundComponent&) { return ++count, IpNext::kGoOn; });
  }
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(BM_Components)->ArgName("with_runs")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void BM_ComponentsLeptonica(benchmark::State& state) {
  int64_t count = 0;
  for (auto _ : state) {
    PIXA* shapes = nullptr;
    BOXA* boxes = pixConnComp(TextPage(), state.range(0) != 0 ? &shapes : nullptr, 8);
    count = boxaGetCount(boxes);
    boxaDestroy(&boxes);
    pixaDestroy(&shapes);
  }
  state.counters["components"] = static_cast<double>(count);
}
BENCHMARK(BM_ComponentsLeptonica)
    ->ArgName("with_shapes")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace dorvane
