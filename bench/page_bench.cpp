// A page of some 3,000 characters from its image to its text, stage by stage: the best time of each
// stage in milliseconds.
#include <benchmark/benchmark.h>

#include <array>

#include "bench/step_times.h"
#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/api/session.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/engine_reading.h"
#include "testkit/reading_pages.h"

namespace dorvane {
namespace {

// Takes one drawn page through five timed stages, from loading its image to writing its text. The
// values of the enum index kNames, and kStages, which comes last, is their number. The stages hand
// nothing to each other here: they work on the state of the engine, so their order matters, and
// EndPage closes each pass.
enum Stage { kLoad, kPrepare, kRecognise, kAnalyse, kWrite, kStages };
constexpr const char* kNames[kStages] = {"load", "prepare", "recognise", "analyse", "write"};

void PageToText(benchmark::State& state) {
  // Drawn once and before the loop, so that drawing counts for no stage.
  const Bitmap image = testkit::BitmapFromPage(testkit::DrawFullReadingPage().image);
  StepTimes times(kNames);
  if (D_StartupIcr({{StartupProperty::kZoneShapeForm, 2}}) != 0 || D_StartSession() != 0 ||
      testkit::LoadEnglish() != 0) {
    state.SkipWithError("the engine doesn't start");
    return;
  }
  for (auto _ : state) {
    const auto time = [&](Stage stage, auto&& work) {
      // A negative result is reported as an error under the name of its stage.
      if (times(stage, work) < 0) state.SkipWithError(kNames[stage]);
    };
    time(kLoad, [&] { return testkit::LoadPage(image); });
    time(kPrepare, [] { return D_ResetRecognition(1); });
    time(kRecognise, [] { return D_Recognize(); });
    // Overwritten on each pass, so the count shown is that of the last.
    state.counters["characters"] = StatusGet(StatusWord::kItemsRead);
    time(kAnalyse, [] { return D_AnalyzePageText(); });
    time(kWrite, [] {
      // Static, so that this megabyte lies outside the stack and is reused by each pass.
      static std::array<uint8_t, 1 << 20> room;
      MemStream text(room);
      return D_GetPageText(text, {.format = OutputFormat::kVeld, .page = 1});
    });
    EndPage();
  }
  times.Show(state);
  EndSession();
  EngineShutdown();
}
BENCHMARK(PageToText)->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace
}  // namespace dorvane
