// A page of text in each output format, and a whole page as a coded picture.
#include <benchmark/benchmark.h>

#include "bench/full_page.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/page_writers.h"
#include "engine/output/picture_coders.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

// Times two kinds of output over and over on input that is built once. WritePage tells a page of
// 65 lines, finalises it and then writes it as text on each round, with the variants differing
// only in format. CodePicture packs the full page's rows into one block and codes that block on
// each round with the given compression. Both do their setup before the timing loop, so it stays
// out of the measured time.
void WritePage(benchmark::State& state, OutputFormat format) {
  SettingsDefaults();
  testkit::ToldPage page;
  page.Zone(1, {100, 100, 1900, 2900});
  for (int line = 0; line < 65; ++line) {
    // The last line gets 140 + 42 * 64 = 2828, still short of the zone's 2900; more lines or a
    // wider step would run past it.
    page.Line(1, 140 + 42 * line);
    for (int word = 0; word < 14; ++word) page.Word("seven").Gap();
    page.Word("end").EndLine();
  }
  page.End();
  FinalizePageDocument(Finalisation::kAnalysis);
  for (auto _ : state) {
    WritePageText({.format = format});
    // Freed on each round, so every write starts without the text of the one before; the time
    // shown includes this call.
    PageTextBufferFree();
  }
  PageDocumentNewPage();
}
BENCHMARK_CAPTURE(WritePage, Veld, OutputFormat::kVeld)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePage, PostScript, OutputFormat::kPostScript)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePage, Pdf, OutputFormat::kPdf)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePage, Html, OutputFormat::kHtml109)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePage, HtmlWithFixedPlaces, OutputFormat::kHtml108)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePage, PlainText, OutputFormat::kPlainText)->Unit(benchmark::kMillisecond);

void CodePicture(benchmark::State& state, PictureCompression compression) {
  const Bitmap& page = FullPage();
  EngineVector<uint8_t> rows;
  for (int y = 0; y < page.height(); ++y) {
    // Takes only the bytes that hold pixels, rounded up to a whole byte: a width of 17 gives (17 +
    // 7) / 8 = 3. The rows then lie end to end, whatever gap the bitmap keeps between them.
    rows.insert(rows.end(), page.Row(y), page.Row(y) + (page.width() + 7) / 8);
  }
  for (auto _ : state) {
    EngineVector<uint8_t> coded;
    FaxStripEncode({rows.data(), page.width(), page.height()}, compression, coded);
    benchmark::DoNotOptimize(coded.data());
  }
}
BENCHMARK_CAPTURE(CodePicture, ModifiedHuffman, PictureCompression::kModifiedHuffman)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CodePicture, Group4, PictureCompression::kGroup4)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace dorvane
