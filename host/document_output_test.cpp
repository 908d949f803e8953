#include "host/document_output.h"

#include <gtest/gtest.h>

#include <sstream>

#include "engine/api/page_text.h"
#include "engine/classify/languages.h"
#include "testkit/engine_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using DocumentOutputTest = testkit::EngineSessionTest;

// The head names the first page's code page. Vietnamese has codes of its own, though the engine
// calls them Windows-1252, and Romanian s and t have a comma where theirs has a cedilla.
TEST_F(DocumentOutputTest, HtmlHasTheLettersOfEachPage) {
  const struct {
    int code_page, language;
    const char* word;
    const char* expected;
  } pages[] = {
      {1250, 32, "\xB3\xBA", "\xB3\xBA"},
      {1250, kRomanianId, "\xAA\xBA\xDE\xFE\xE3", "&#536;&#537;&#538;&#539;\xE3"},
      {1252, kVietnameseId, "Vi\x1At\xF0\x13o", "Vi&#7879;t\xF0&#7843;o"},
      {1252, 1, "\xE9\xB3", "\xE9&#179;"},
  };
  std::ostringstream stream;
  DocumentOutput document(DocumentFormat::kHtml, stream);
  for (const auto& [code_page, language, word, expected] : pages) {
    SetHostLanguages(false, language == kVietnameseId);
    stream.str({});
    testkit::ToldPage page;
    page.Zone(1, {0, 0, 2000, 3000}).Token('e', {1}).Token('O', {code_page, language});
    page.Line(1, 40).Word(word).EndLine().End();
    EXPECT_EQ(D_AnalyzePageText(), 0);
    EXPECT_EQ(document.WritePage("", false), HostResult::kOk) << document.TakeProblem();
    EXPECT_NE(stream.str().find("\n" + std::string(expected) + "</DIV>"), std::string::npos)
        << stream.str();
  }
  SetHostLanguages(false, false);
}

}  // namespace
}  // namespace dorvane
