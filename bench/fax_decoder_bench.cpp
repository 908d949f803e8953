// A fax of a page of text, decoded by the engine and by libtiff.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "bench/full_page.h"
#include "engine/runtime/stream.h"
#include "engine/zones/fax_decoder.h"
#include "testkit/tiff_strip.h"

namespace dorvane {
namespace {

// Decodes a fax of the shared page over and over, with the engine from memory and with libtiff
// from a file, in both Group 3 and Group 4 coding. The engine's side makes a new stream and
// decoder each round and asks for rows until the answer is something other than a row. Libtiff's
// side opens its file once and decodes the first strip in a single call.
void FaxEngine(benchmark::State& state, FaxCoding coding, uint16_t compression) {
  const std::vector<uint8_t> strip = testkit::TiffStrip(FullPage(), compression);
  // Rounded up to whole bytes: 2481 pixels would need 311. Each row overwrites the one before.
  std::vector<uint8_t> row(static_cast<size_t>(FullPage().width() + 7) / 8);
  for (auto _ : state) {
    std::vector<uint8_t> data = strip;
    MemStream stream(data, data.size());
    CcittFaxDecoder decoder(coding, FullPage().width(), FullPage().height());
    int rows = 0;
    while (decoder.DecodeRow(stream, row.data(), nullptr) == FaxResult::kRow) ++rows;
    // A decoder that stops early would otherwise look fast.
    if (rows != FullPage().height()) state.SkipWithError("rows are missing");
  }
}
BENCHMARK_CAPTURE(FaxEngine, Group4, FaxCoding::kGroup4, COMPRESSION_CCITTFAX4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FaxEngine, Group3, FaxCoding::kGroup3, COMPRESSION_CCITTFAX3)
    ->Unit(benchmark::kMillisecond);

void FaxLibtiff(benchmark::State& state, uint16_t compression) {
  const testkit::TemporaryFolder folder;
  const std::string path = folder.Path("page.tif");
  testkit::WriteTiff(path, FullPage(), compression);
  TIFF* file = TIFFOpen(path.c_str(), "r");
  std::vector<uint8_t> pixels(static_cast<size_t>(TIFFStripSize(file)));
  for (auto _ : state) {
    TIFFReadEncodedStrip(file, 0, pixels.data(), static_cast<tmsize_t>(pixels.size()));
  }
  TIFFClose(file);
}
BENCHMARK_CAPTURE(FaxLibtiff, Group4, COMPRESSION_CCITTFAX4)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FaxLibtiff, Group3, COMPRESSION_CCITTFAX3)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace dorvane
