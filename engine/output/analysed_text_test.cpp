// Whatever format analysis makes of a page, each of its characters is written once, in its place.
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <string_view>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/finalisation.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/veld_page_writer.h"
#include "engine/runtime/pool.h"
#include "testkit/page_text_taken.h"
#include "testkit/random_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// One byte for each character, in the order of zones and lines. An unrecognised one becomes 'E',
// which is also what TextOfOutput makes of its record.
std::string TextOfDocument() {
  std::string text;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      for (const DocChar& character : LineCharacters(*line)) {
        text += character.code == kUnrecognisedCode ? 'E' : static_cast<char>(character.code);
      }
    }
  }
  return text;
}

// What stands between the records.
std::string TextOfOutput(std::string_view output) {
  // For example, "[e;5]Ab[Ec[x" before the closing "\n[g;" gives "AbEc": the records with and
  // without fields vanish, and "[E" leaves its letter. Without any "[e;" the loop doesn't run and
  // the text is empty.
  std::string text;
  for (size_t i = output.find("[e;"); i < output.rfind("\n[g;"); ++i) {
    if (output[i] == '\n') continue;
    if (output[i] != '[') {
      text += output[i];
    } else if (output[i + 1] == 'E') {
      // Tested before the semicolon, so that a semicolon right behind an unrecognised character
      // counts as text.
      text += output[++i];
    } else if (output[i + 2] == ';') {
      // The loop's own step then passes the bracket.
      i = output.find(']', i);
    } else {
      ++i;  // a record without fields
    }
  }
  return text;
}

TEST(AnalysedText, EachCharacterIsWrittenOnce) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const unsigned pages = std::getenv("DORVANE_LONG") != nullptr ? 20'000 : 150;
  size_t blocks = 0;
  for (unsigned seed = 0; seed < pages; ++seed) {
    const testkit::RandomPage page(seed);
    FinalizePageDocument(Finalisation::kAnalysis);
    for (const DocZone& zone : CurrentDocument().page.zones) {
      if (zone.blocks != nullptr) blocks += zone.blocks->blocks.size();
    }
    // Taken after analysis, which the writer's output has to match, and before the writer runs.
    const std::string expected = TextOfDocument();
    VeldPageWriter({});
    // Stops at the first page that differs; its seed is enough to draw that page again.
    ASSERT_EQ(TextOfOutput(testkit::TakePageText()), expected) << "page " << seed;
    PageDocumentClear();
  }
  // More than one block for each page on average, or else the comparison would say little about
  // analysed formats.
  EXPECT_GT(blocks, pages);
  // The page and the text buffer are given up first, so that a pool still alive below is a leak.
  PageDocumentNewPage();
  PageTextBufferFree();
  EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
}

}  // namespace
}  // namespace dorvane
