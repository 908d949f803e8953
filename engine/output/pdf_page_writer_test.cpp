#include "engine/output/pdf_page_writer.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/document/page_document.h"
#include "engine/output/pdf_document.h"
#include "engine/output/pdf_line_writer.h"
#include "engine/runtime/settings.h"
#include "testkit/page_text_taken.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;
using Tell = void (*)(ToldPage&);

class PdfPageWriterTest : public testing::Test {
 protected:
  void SetUp() override { SettingsDefaults(); }
  void TearDown() override {
    PageDocumentNewPage();
    PageTextBufferFree();
    PdfDocumentFree();
    SettingsDefaults();
  }

  // The content of the stream.
  static std::string Write() {
    PdfPageWriter();
    const std::string text = TakePageText();
    constexpr std::string_view kStart = "stream\n", kEnd = "endstream\n";
    const size_t begin = text.find(kStart), end = text.find(kEnd);
    return begin == text.npos ? ""
                              : text.substr(begin + kStart.size(), end - begin - kStart.size());
  }

  static void TellZone(Tell tell) {
    ToldPage page;
    page.Zone(1, {353, 353, 1765, 1765});
    tell(page.Line(1, 706));
    page.EndLine().End();
  }
};

// 706 lies at 650 points. Characters are 5.7 points apart on the page, and 6 in the font.
TEST_F(PdfPageWriterTest, WordsStandAtTheirPlaces) {
  const struct {
    const char* what;
    Tell tell;
    const char* expected;
  } cases[] = {
      {"each word by itself", [](ToldPage& line) { line.Word("ab").Gap(313).Word("cd"); },
       "1 0 0 1 100 650 Tm\n92 Tz\n(ab) Tj\n100 Tz\n1 0 0 1 200 650 Tm\n92 Tz\n(cd) Tj\n100 Tz\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    TellZone(tell);
    const std::string page = std::string("BT\n0 Tr\n/F1 10 Tf\n") + expected + "ET\n";
    EXPECT_EQ(Write(), page) << what << ", before the analysis";
    FinalizePageDocument(Finalisation::kAnalysis);
    EXPECT_EQ(Write(), page) << what;
    EXPECT_EQ(Write(), page) << what << ", once more";
  }
}

}  // namespace
}  // namespace dorvane
