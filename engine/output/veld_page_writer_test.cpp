#include "engine/output/veld_page_writer.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class VeldPageWriterTest : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    for (const Setting setting : {Setting::kCharacterConfidences, Setting::kWordBoxes,
                                  Setting::kCharacterBoxes, Setting::kBoxesInPixels}) {
      SettingSet(setting, 1);
    }
  }
  void TearDown() override {
    PageDocumentNewPage();
    PageTextBufferFree();
    SettingsDefaults();
  }

  static std::string Write(const PageTextRequest& request = {}) {
    VeldPageWriter(request);
    std::vector<uint8_t> bytes(static_cast<size_t>(PageTextPending()));
    MemStream stream(bytes);
    PageTextCopyTo(stream);
    return {bytes.begin(), bytes.end()};
  }

  // Only the text, without the records of the page.
  static std::string WriteText(const PageTextRequest& request = {}) {
    const std::string text = Write(request);
    const size_t begin = text.find("[e;"), end = text.rfind("\n[g;");
    return text.substr(begin, end - begin);
  }

  static void Finalise() { FinalizePageDocument(Finalisation::kAnalysis); }
};

// What the host gets, to the byte.
TEST_F(VeldPageWriterTest, PageForTheHost) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("a[").Gap().Word("\x02", 0).EndLine();
  page.Line(1, 190).Word("b").EndLine();
  page.End();
  Finalise();
  EXPECT_EQ(Write({.page = 3}), "");
}

}  // namespace
}  // namespace dorvane
