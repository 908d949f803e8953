// A host that uses the engine's own calls, in the state in which the engine starts: zones are
// polygons, and its own ones may be read with some characters only. It's the second road by which
// tests read whole pages; the other one goes through the module (read_page.h).
//
//   PrepareAsHost(job);  // host_jobs.h
//   EXPECT_EQ(ReadAsHost()[OutputFormat::kPlainText], ...);
//
// Needs a session and its recognition data (engine_fixture.h, engine_reading.h).
#ifndef DORVANE_TESTKIT_ENGINE_HOST_H_
#define DORVANE_TESTKIT_ENGINE_HOST_H_

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/zones/zone_calls.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/host_jobs.h"
#include "testkit/word_host.h"

namespace dorvane::testkit {

// Those that are written after the analysis.
inline constexpr OutputFormat kAnalysedFormats[] = {
    OutputFormat::kVeld,         OutputFormat::kVeldLayout, OutputFormat::kPostScript,
    OutputFormat::kPlainText,    OutputFormat::kPdf,        OutputFormat::kPlainText105,
    OutputFormat::kPlainText106, OutputFormat::kHtml,       OutputFormat::kHtml108,
    OutputFormat::kHtml109,      OutputFormat::kHtml110};

inline int AddHostZone(const HostZone& zone) {
  ZoneOutline outline = RectList{zone.box};
  if (zone.form == ZoneShapeForm::kPolygon) {
    const auto [left, top, right, bottom] = zone.box;
    EngineVector<Point> corners;
    corners.assign({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
    outline = std::move(corners);
  }
  int32_t set = ZoneGetInt(0, ZoneProperty::kLexiconSet);
  if (!zone.characters.empty()) {
    const LexiconSetEntry filter = {LexiconItem::kCharFilter, CreateCharFilter(zone.characters)};
    set = CreateLexiconSet({&filter, 1}, 1);
  }
  return CreateZone(kNewZone, {{ZoneProperty::kLexiconSet, set}}, std::move(outline));
}

// Puts the next page in the last one's place.
inline void PrepareAsHost(const HostJob& job) {
  EXPECT_EQ(DeleteZone(kAllZones), 0);
  EXPECT_EQ(EndPage(), 0);
  ASSERT_EQ(LoadPage(BitmapFromPage(job.page.image), job.page.dpi), 0);
  for (const HostZone& zone : job.zones) EXPECT_GT(AddHostZone(zone), 0);
  for (const PrepOption options : job.preparations) {
    EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(options)), 0);
  }
}

// The text of the page, or of one zone, in every format.
inline std::map<OutputFormat, std::string> ReadAsHost(int zone = 0) {
  std::map<OutputFormat, std::string> texts;
  EXPECT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(zone == 0 ? D_Recognize() : RecognizeZone(zone), 0);
  EXPECT_EQ(D_AnalyzePageText(), 0);
  for (const OutputFormat format : kAnalysedFormats) {
    std::vector<uint8_t> block(200'000);
    MemStream stream(block);
    const int length = D_GetPageText(stream, {.format = format, .page = 1});
    texts[format].assign(block.begin(), block.begin() + std::max(length, 0));
  }
  return texts;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ENGINE_HOST_H_
